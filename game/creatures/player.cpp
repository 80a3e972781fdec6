#include "game/creatures/player.h"

#include "game/entities/entity_manager.h"

CPlayer::CPlayer() {
	m_dwType = ET_PLAYER;
	m_nParty = EAP_PLAYER;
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
