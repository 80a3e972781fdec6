// What a player's client is told about him after each frame: body, view, weapon, display.
//
// A spectator gets the record of the player he watches. Kicks and cameras advance with the first query in a frame. Further
// queries get the same record.
#include <cstring>
#include <utility>

#include "engine/math/angles.h"
#include "engine/number_text.h"
#include "game/core/game_clock.h"
#include "game/core/means_of_death.h"
#include "game/creatures/player/player.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/weapon.h"

// PlayerStateRecord::moveType.
enum ShownMove : i32 {
	SHM_NORMAL = 0,
	SHM_CREW = 1,
	SHM_PASSENGER = 2,
	SHM_SPECTATOR = 3,
	SHM_CARRIED = 5,
	SHM_DEAD = 7,
	SHM_GIB = 8,
	SHM_CUTSCENE = 9,
	SHM_OTHER_EYES = 10,
	SHM_FROZEN = 11
};

// Bits of PlayerStateRecord::state.
enum ShownState : u16 {
	SHB_NONE = 0,
	SHB_ON_GROUND = 0x1,
	SHB_DUCKED = 0x2,
	SHB_VIEW_SECOND = 0x4,
	SHB_VIEW_FORCED = 0x8,
	SHB_VIEW_KICK = 0x10,
	SHB_TELEPORTED = 0x20
};

// A player who has left stays in the table for a while.
static bool IsPlayer(const CEntity* entity) {
	return entity && entity->m_dwType == ET_PLAYER && !(entity->m_dwState & ESB_DELETED);
}

void CPlayer::FillPlayerState(PlayerStateRecord* out) {
	if (!m_nSpectatorTarget.IsEmpty() && m_nSpectatorTarget != GetRef()) {
		CEntity* other = m_nSpectatorTarget.Get();
		CPlayer* followed = IsPlayer(other) ? static_cast<CPlayer*>(other) : nullptr;
		if (followed && followed->m_nSpectatorTarget.IsEmpty()) {
			followed->FillPlayerState(out);
			out->moveType = SHM_SPECTATOR;
			return;
		}
		// He isn't watching anybody, or only himself.
		if (followed) {
			SetPosition(followed->origin, followed->angles, followed->room);
		}
		SetSpectatorTarget(dwNumber, false);
	}
	const i32 frame = i32(g_pEM->m_nFrameCounter);
	if (m_nShownFrame != frame) {
		m_nShownFrame = frame;
		UpdateSpectatorCamera();
		m_ShownState = {};
		CEntity* seen = m_nCameraEntity.Get();
		if (!m_nCameraEntity.IsEmpty() && !(seen && (seen->m_dwType & ET_MONSTER))) {
			m_nCameraEntity = {};
			seen = nullptr;
			if (!IsDying()) {
				m_pShadow->SetMoveMode(MSJM_GROUND_MOVING);
			}
		}
		if (seen) {
			FillCameraView(m_ShownState, *seen);
		} else {
			FillOwnView(m_ShownState);
		}
		if (frame != m_nLoadedFrame) {
			AdvanceKicks();
		}
	}
	*out = m_ShownState;
}

static i32 GetShownMove(const CPlayer& player) {
	switch (player.m_pShadow->m_nMoveMode) {
	case MSJM_FREE_MOVING: return player.m_nSpectatorTarget == player.GetRef() ? SHM_SPECTATOR : SHM_NORMAL;
	case MSJM_MOVEDBYENTITY: return SHM_CARRIED;
	case MSJM_CREW: return SHM_CREW;
	case MSJM_PASSENGER:
	case MSJM_AIMINGPASSENGER: return SHM_PASSENGER;
	case MSJM_DEAD: return SHM_DEAD;
	case MSJM_GIB: return SHM_GIB;
	case MSJM_FREEZE: return SHM_FROZEN;
	default: return SHM_NORMAL;
	}
}

static u16 GetShownViewMode(i32 mode) {
	return mode == VOM_FORCED ? SHB_VIEW_FORCED : mode == VOM_SECOND ? SHB_VIEW_SECOND : mode == VOM_KICK ? SHB_VIEW_KICK : SHB_NONE;
}

// There are constants between the fields, which clients expect there.
template <size_t size>
static void PutWords(u8 (&bytes)[size], size_t offset, std::initializer_list<f32> words) {
	static_assert(size % 4 == 0 || size == 50);
	std::memcpy(bytes + offset, words.begin(), words.size() * sizeof(f32));
}

static void FillConstants(PlayerStateRecord& out) {
	PutWords(out.constants30, 2, {1});
	PutWords(out.constants30, 26, {1, 1, 1});
	PutWords(out.constants104, 4, {0, 1, 0});
	std::memcpy(out.constants144, &NO_ENTITY, sizeof(i32));
	PutWords(out.constants172, 0, {0, 1, 0, 0, 1, 0});
}

void CPlayer::FillMoveState(PlayerStateRecord& out) {
	FillConstants(out);
	out.moveType = GetShownMove(*this);
	out.origin = origin;
	out.velocity = m_vVelocity;
	out.state = u16(GetShownViewMode(m_nViewOffsetMode) | (m_pShadow->m_dwContacts & SHC_ON_GROUND ? SHB_ON_GROUND : 0) |
	                (m_pShadow->m_dwState & SHS_DUCKED ? SHB_DUCKED : 0));
	out.duckedBox = m_DuckedBox;
	out.localBox = localBox;
	out.groundEntity = m_pShadow->m_nGroundEntity.GetIndex();
	out.groundSurface = m_pShadow->m_nSurface;
}

static i32 GetClip(CPlayer& player, i32 weapon) {
	CWeapon* object = player.GetWeapon(weapon);
	return object ? object->GetClipAmmo() : 0;
}

void CPlayer::FillWeapons(PlayerStateRecord& out) {
	static constexpr u32 NEVER_EMPTY = 0x1E; // ids 1 to 4
	GetWeaponHudInfo(&out.weapon);
	out.weapon.clipM39 = GetClip(*this, EWI_GRENADE_M39);
	out.weapon.clipStun = GetClip(*this, EWI_GRENADE_STUN);
	out.weapon.clipMolotov = GetClip(*this, EWI_MOLOTOV);
	out.weapon.quickGrenade = m_nQuickGrenadeId;
	for (i32 id = 0; id < EWI_TOTAL; id++) {
		CWeapon* weapon = GetWeapon(id);
		if (weapon && (weapon->m_nWeaponSlot != EWS_GRENADE || id == m_nQuickGrenadeId)) {
			(weapon->GetAmmo() != 0 || weapon->GetClipAmmo() != 0 ? out.weaponsWithAmmo : out.weaponsWithoutAmmo) |= 1u << id;
		}
	}
	out.weaponsWithoutAmmo &= ~NEVER_EMPTY;
	if ((m_dwState & ESB_DYING) || !m_nVehicle.IsEmpty() || g_pEM->IsCutsceneCameraActive()) {
		out.weapon.visible = 0;
	}
}

void CPlayer::FillStatus(PlayerStateRecord& out) {
	static_assert(sizeof m_EmotionStatus == sizeof out.energy + sizeof out.hudValues);
	std::memcpy(out.gameItems, m_GameItems, sizeof m_GameItems);
	std::memcpy(&out.energy, &m_EmotionStatus, sizeof m_EmotionStatus);
	out.statisEnergy = g_pStatisManager ? FloatToInt(m_EmotionStatus.m_nPsychicEnergy) : -1;
	out.health = FloatToInt(m_fHealth);
	out.maxHealth = FloatToInt(m_fMaxHealth);
	out.armor = FloatToInt(m_fArmor);
	out.vehicle = m_nVehicle.GetIndex();
	out.viewEntity = dwNumber;
	CWeapon* weapon = GetCurrentWeapon();
	out.fov = weapon ? weapon->m_fFov : m_fFov;
	out.cameraRoom = m_SpectatorCamera.m_nRoom;
	out.cameraPosition = m_SpectatorCamera.m_vPosition;
	out.cameraAngles = m_SpectatorCamera.m_Angles;
	out.cameraFov = m_SpectatorCamera.m_fFov;
	out.cameraValid = m_SpectatorCamera.m_bValid;
	out.cameraFlag = m_SpectatorCamera.m_bFlag;
	out.cameraMode = m_SpectatorCamera.m_nMode;
}

void CPlayer::FillOwnView(PlayerStateRecord& out) {
	QVec3 look;
	GetForward(look);
	out.viewAngles = VectorToAngles(look);
	GetCenterOffset(out.eyeOffset);
	out.eyeOffset += m_CameraKick.m_vEyeOffset;
	out.viewKick = m_ForcedViewAngles;
	if (m_nViewOffsetMode == VOM_KICK) {
		out.viewKick.elevation += m_Sway.m_Offset.y;
		out.viewKick.heading += m_Sway.m_Offset.x;
	}
	FillMoveState(out);
	if (std::exchange(m_bTellsView, false)) {
		out.viewKick = {m_fLastPitch, m_fLastYaw, 0}; // the body may be turned elsewhere
		out.state = u16((out.state & ~SHB_VIEW_KICK) | SHB_VIEW_FORCED);
	} else if (m_nViewOffsetMode == VOM_FORCED) { // his client looks there now, also in a game that is saved before it answers
		m_fLastPitch = m_ForcedViewAngles.elevation;
		m_fLastYaw = m_ForcedViewAngles.heading;
	}
	FillWeapons(out);
	FillStatus(out);
	out.teleportRoom = -1;
	if (dwFlags & EF_TELEPORTED) {
		const bool wasCounted = m_nShownFrame == m_nLoadedFrame && HasJumped();
		m_nTeleportFrames -= m_nTeleportFrames > 0 && !wasCounted;
		out.teleportRoom = room;
		out.state |= SHB_TELEPORTED;
	}
	if (g_pEM->IsCutsceneCameraActive()) {
		out.viewEntity = g_pEM->m_nCutsceneCamera;
		out.moveType = SHM_CUTSCENE;
	}
	if (!m_QuickGrenades.IsActive()) {
		m_QuickKnife.FillView(out);
	}
	if (!m_QuickKnife.IsActive()) {
		m_QuickGrenades.FillView(out);
	}
}

// The view through another creature's eyes.
void CPlayer::FillCameraView(PlayerStateRecord& out, CEntity& seen) {
	static constexpr f32 FOV = 90;
	QVec3 look;
	seen.GetForward(look);
	out.viewAngles = VectorToAngles(look);
	seen.GetCenterOffset(out.eyeOffset);
	out.origin = seen.origin;
	out.fov = FOV;
	out.moveType = SHM_OTHER_EYES;
	seen.GetWeaponHudInfo(&out.weapon);
	out.health = FloatToInt(seen.GetHealth());
	out.cameraValid = 0;
	out.vehicle = NO_ENTITY;
	out.viewEntity = seen.dwNumber;
	out.teleportRoom = seen.room;
}

// --- Watching

void CPlayer::SetSpectatorTarget(i32 entity, bool still) {
	const TEntityRef previous = m_nSpectatorTarget;
	m_nSpectatorTarget = TEntityRef::At(entity);
	if (m_nSpectatorTarget == previous) {
		return;
	}
	m_nShownFrame = -1;
	if (entity == NO_ENTITY) {
		m_dwState &= ~ESB_SPECTATOR;
		// A player who stayed alive while he watched continues to play. A dead one has to press a key to return.
		const bool isDead = m_dwState & ESB_DYING;
		if (isDead) {
			m_pShadow->DisablePhysic();
		}
		m_pShadow->SetMoveMode(isDead ? MSJM_GIB : MSJM_GROUND_MOVING);
		return;
	}
	if (entity == dwNumber) {
		DieAtOnce(still ? MOD_STILL_SUICIDE : MOD_SUICIDE, false);
	}
	if (previous.IsEmpty()) {
		m_pShadow->CreatePhysic(this);
		m_pShadow->SetMoveMode(MSJM_FREE_MOVING);
		m_pShadow->EnablePhysic();
		m_dwState |= ESB_SPECTATOR;
	}
}
