#include "game/creatures/player/player.h"

#include "game/core/game_cvars.h"
#include "game/creatures/hit_zones.h"
#include "game/entities/manager/entity_manager.h"

CPlayer::CPlayer() {
	m_dwType = ET_PLAYER;
	m_nParty = EAP_PLAYER;
	m_EmotionSystem.m_pPlayer = this;
	m_Contact.SetPlayerOwner(this);
}

void CPlayer::EnsureWeapon(i32 weapon) {}
void CPlayer::SetSpectatorTarget(i32 entity, bool flag) {}
void CPlayer::DumpWeapons() {}

i32 CPlayer::GetCameraEntity() {
	if (g_pEM->m_nCutsceneCamera != NO_ENTITY) {
		return g_pEM->m_nCutsceneCamera;
	}
	return m_nCameraEntity != NO_ENTITY ? m_nCameraEntity : dwNumber;
}

void CPlayer::TraceAgainst(TraceRequest& request) {
	if (g_gamemode && m_pHitZones) {
		m_pHitZones->TraceAgainst(request, false);
	} else {
		CEntity::TraceAgainst(request);
	}
}

BBox CPlayer::GetTraceBounds() {
	return g_gamemode && m_pHitZones ? BBoxMoved(*GetLocalBox(), origin) : CEntity::GetTraceBounds();
}
