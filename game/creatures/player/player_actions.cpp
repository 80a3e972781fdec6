// Keys with an immediate effect: shield, push, use, and returning to life.
#include <cstdlib>
#include <utility>

#include "engine/game_import.h"
#include "engine/trace_records.h"
#include "game/core/ai_cvars.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/creatures/hit_zones.h"
#include "game/creatures/player/player.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/forces/telekinetic_storm.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/world/physic_cvars.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/shots/weapon_traces.h"

void CPlayer::HandleActionButtons() {
	if (m_pStorm) {
		m_pStorm->Enable(false);
	}
	const u32 pressed = m_dwButtons & ~m_dwPrevButtons, released = m_dwPrevButtons & ~m_dwButtons;
	const bool isAlive = m_fHealth >= 1;
	if ((released & UB_USE) && isAlive) {
		UseThings(false); // also when a script lets him see through a camera as long as he holds the key
	}
	if (!m_nCameraEntity.IsEmpty()) {
		return;
	}
	if (m_pShadow->m_nMoveMode == MSJM_GIB || !m_nSpectatorTarget.IsEmpty()) {
		TryRespawn(pressed);
		return;
	}
	if (m_pShadow->m_nMoveMode == MSJM_FREEZE) {
		if (!g_gamemode && !(m_dwState & ESB_DYING)) {
			DieAtOnce(MOD_SUICIDE, true);
		}
		return;
	}
	if (pressed & UB_SHIELD) {
		HandleShieldButton();
	}
	if ((pressed & UB_USE) && isAlive) {
		UseThings(true);
		if (CEntity* item = m_ScanItem.Get()) {
			TryPickUp(item, false); // he wants this weapon instead of the one that he carries
		}
		MountOrDismount();
	}
}

// --- Shield

CStatisParameters CPlayer::GetFieldParameters() {
	static constexpr f32 RADIUS = 100;
	CStatisParameters field;
	field.m_fSumWeight = 1;
	field.m_fMaxRadius = m_EmotionSystem.m_fFactorMaxRadius * RADIUS;
	field.m_fMinRadius = m_EmotionSystem.m_fFactorMinRadius * RADIUS;
	field.m_fKick = m_EmotionStatus.m_nMaxPsychicEnergy * m_EmotionSystem.m_fFactorKick;
	field.m_nLevel = 1;
	field.m_fHealths = 0;
	field.m_fEnergyPerSecond = 1;
	field.m_fEnergyForReturn = f32(m_EmotionStatus.m_nEnergyForReturn);
	field.m_pOwner = GetShieldOwnerInterface();
	return field;
}

// The same key ends an emotion, and switches the field on and off.
void CPlayer::HandleShieldButton() {
	for (i32 emotion : {EET_BERSERK, EET_SNIPER}) {
		if (IsEmotional(emotion)) {
			m_EmotionSystem.DeActivateEmotion(emotion);
			return;
		}
	}
	if (!m_nVehicle.IsEmpty() || HasPlayerFlag(PLF_MANUAL_STATIS_BLOCKED) || !g_pStatisManager) {
		return;
	}
	if (g_pStatisManager->IsOn()) {
		g_pStatisManager->StopFor(this);
	} else if (!HasPlayerFlag(PLF_ABILITIES_BLOCKED)) {
		g_pStatisManager->Start(this, GetFieldParameters());
	}
}

// --- Pushing

// Runs once in a frame, however many commands arrive: a held object falls in a frame without a pull.
void CPlayer::PushOrPull() {
	static constexpr i32 DRAWS_ACTORS = 2, PULLS = 0, MEASURES = 10;
	static constexpr f32 FARTHEST = 40000;
	const i32 mode = m_pShadow->m_nMoveMode;
	if (!m_nCameraEntity.IsEmpty() || !m_nSpectatorTarget.IsEmpty() || mode == MSJM_GIB || mode == MSJM_FREEZE) {
		return;
	}
	if (ai_drawhitboxes.Int() >= DRAWS_ACTORS) {
		MarkAimedActor();
		return;
	}
	QVec3 start, direction;
	switch (game_physic_push_mode.Int()) {
	case PULLS:
		GetAttackStartPosition(start);
		GetAimDirection(direction);
		m_Puller.CatchPhysic(this, start, start + direction * game_physic_pull_distance.Float());
		break;
	case MEASURES: {
		TraceResult hit{};
		GetCenter(start);
		GetForward(direction);
		TraceSight(hit, start, start + direction * FARTHEST);
		gm->Printf("STOP %d %f", hit.entity, f64(hit.fraction * FARTHEST));
		break;
	}
	default: PushPhysicsAhead();
	}
}

// Draws the zone that a shot would hit in white.
void CPlayer::MarkAimedActor() {
	static constexpr f32 REACH = 10000;
	QVec3 start, direction;
	GetAttackStartPosition(start);
	GetAimDirection(direction);
	TraceResult hit{};
	WeaponTraceLine(hit, this, start, start + direction * REACH, {});
	CEntity* aimed = g_pEM->GetEntityAt(hit.entity);
	const CMonster* actor = aimed && aimed->m_dwType == ET_ACTOR ? aimed->GetMonster() : nullptr;
	if (actor && actor->m_pHitZones) {
		actor->m_pHitZones->MarkZone(hit.zone);
	}
}

// --- Using

void CPlayer::UseThings(bool begins) {
	g_pEM->PostEventInBox(AddPlayerReach(*GetWorldBoxCached()), ET_TRIGGER, MakeEvent(ET_ManualControl, dwNumber, begins), EF_HIDDEN);
}

void CPlayer::MountOrDismount() {
	if (HasPlayerFlag(PLF_MOUNT_BLOCKED)) {
		return;
	}
	if (m_nVehicle.IsEmpty()) {
		TryMount();
		return;
	}
	if (CEntity* vehicle = m_nVehicle.Get()) {
		vehicle->m_vVelocity = {};
	}
	Dismount();
}

void CPlayer::TryMount() {
	CTechnics* vehicle = FindMountableVehicle();
	if (vehicle) {
		EnterVehicle(*vehicle);
	}
}

void CPlayer::EnterVehicle(CTechnics& vehicle) {
	MountVehicle(vehicle.dwNumber);
	m_EmotionSystem.EndAllEmotions(); // a berserk player couldn't fire the gun
	m_pLastCmd = nullptr;
	if (g_pStatisManager) {
		g_pStatisManager->StopFor(this);
	}
	// The client counts these angles differently from SetViewAngles.
	m_ForcedViewAngles.elevation = 0;
	m_ForcedViewAngles.heading = vehicle.m_eTechKind == ETK_STATIONARY ? vehicle.m_fLR : -vehicle.m_fLR;
	m_nViewOffsetMode = VOM_FORCED;
	dwFlags |= EF_TELEPORTED;
	NotifyPositionJump(JUMP_FRAMES);
}

void CPlayer::Dismount() {
	if (m_nVehicle.IsEmpty()) {
		return;
	}
	CMonster::Dismount();
	m_nCameraMode = PCM_OWN;
	m_pLastCmd = nullptr;
	SetViewAngles({0, m_aViewAngles.heading, 0}); // the last direction of the vehicle's camera
}

// --- Coming back

void CPlayer::TryRespawn(u32 pressed) {
	static constexpr u32 MILLISECONDS = 1000;
	if (!(pressed & (UB_FIRE | UB_USE))) {
		const char* forced = g_pEM->GetServerConfigVar("force_respawn");
		const u32 delay = u32(game_autorespawn.Int()) * MILLISECONDS;
		if (!forced || std::atoi(forced) == 0 || delay == 0 || GetGameTime() - m_nDeathTime <= delay) {
			return;
		}
	}
	// The script only lets him play in the next frame, and more commands of this frame may ask for it.
	if (std::exchange(m_nRespawnFrame, g_pEM->m_nFrameCounter) == g_pEM->m_nFrameCounter) {
		return;
	}
	if (g_gamemode) {
		CLuaScript::OnPlayerRespawnCommand(dwNumber, m_dwButtons);
	} else if (g_developer) {
		g_pEM->SpawnMonster(this);
	}
}
