// How a player handles events. Events from settings have their keyword as argument 0.
#include <cstring>

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "game/clients/notices.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/creatures/player/player.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/event_arguments.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_manager.h"

constinit const EventTable<CPlayer> CPlayer::s_Events{
	{ET_UserInput, &CPlayer::EH_UserInput},
	{ET_Die, &CPlayer::EH_Die},
	{ET_MountTechnics, &CPlayer::EH_MountTechnics},
	{ET_DismountTechnics, &CPlayer::EH_DismountTechnics},
	{ET_InflictDamage, &CPlayer::EH_InflictDamage},
	{ET_Incarnate, &CPlayer::EH_Incarnate},
	{ET_Untie, &CPlayer::EH_Untie},
	{ET_SetUpperAnim, &CPlayer::EH_SetUpperAnim},
	{ET_KickAngle, &CPlayer::EH_KickAngle},
	{ET_KickCamera, &CPlayer::EH_KickCamera},
	{ET_Weapon, &CPlayer::EH_Weapon},
	{ET_AddWeapon, &CPlayer::EH_AddWeapon},
	{ET_ForceMount, &CPlayer::EH_ForceMount},
	{ET_ShockStatesTime, &CPlayer::EH_ShockStatesTime},
	{ET_DropWeapon, &CPlayer::EH_DropWeapon},
	{ET_SetAmmo, &CPlayer::EH_SetAmmo},
	{ET_InflictShockWave, &CPlayer::EH_InflictShockWave},
	{ET_Healths, &CPlayer::EH_Healths},
	{ET_Teleport, &CPlayer::EH_Teleport},
	{ET_SetPosition, &CPlayer::EH_SetPosition},
	{ET_StartShield, &CPlayer::EH_StartShield},
	{ET_LoadPhysicFile, &CPlayer::EH_LoadPhysicFile},
	{ET_AnimGroup, &CPlayer::EH_AnimGroup},
	{ET_StopAction, &CPlayer::EH_StopAction},
	{ET_ChangeWeaponType, &CPlayer::EH_ChangeWeaponType},
	{ET_SetSpectatorMode, &CPlayer::EH_SetSpectatorMode},
	{ET_UpdateEmotionStatus, &CPlayer::EH_UpdateEmotionStatus},
	{ET_BlockMount, &CPlayer::EH_BlockMount},
	{ET_SetScanItemRay, &CPlayer::EH_SetScanItemRay},
	{ET_WeaponLock, &CPlayer::EH_WeaponLock},
	{ET_SetDamageMult, &CPlayer::EH_SetDamageMult},
	{ET_TeamSide, &CPlayer::EH_TeamSide},
};

// --- Other bodies

void CPlayer::EH_Incarnate(CEvent* event) {
	m_nCameraEntity = TEntityRef::At(event->args.GetInt(0));
	const CEntity* creature = m_nCameraEntity.Get();
	if (creature && (creature->m_dwType & ET_MONSTER)) {
		PrintNotice("SYS_incarnatedto", {GetPrintName(), creature->GetPrintName()});
	} else {
		gm->Printf("Can't incarnate");
	}
}

void CPlayer::EH_Untie(CEvent* event) {
	if (m_nCameraEntity.IsEmpty()) {
		gm->Printf("Already untied");
		return;
	}
	PrintNotice("SYS_untied", {GetPrintName()});
	m_nCameraEntity = {};
	if (!IsDying()) { // otherwise no key could bring him back
		m_pShadow->SetMoveMode(MSJM_GROUND_MOVING);
	}
}

void CPlayer::EH_SetSpectatorMode(CEvent* event) {
	if (HasLeastArguments(*event, 1, 1, "Player", "EH_SetSpectatorMode")) {
		SetSpectatorTarget(event->args.GetInt(0), false);
	}
}

void CPlayer::EH_TeamSide(CEvent* event) {
	if (g_gamemode) {
		m_nTeam = event->args.GetInt(0);
	}
}

// --- View

void CPlayer::EH_SetUpperAnim(CEvent* event) {
	SetAnim(event->args.GetString(0), 1);
}

// A view that is forced on the client takes effect first, because a kick would undo it.
void CPlayer::EH_KickAngle(CEvent* event) {
	if (m_nViewOffsetMode == VOM_FORCED) {
		return;
	}
	const CVarsContainer& args = event->args;
	m_ViewKick.m_Target.elevation = m_ForcedViewAngles.elevation + args.GetFloat(0);
	m_ViewKick.m_Target.heading = m_ForcedViewAngles.heading + args.GetFloat(1);
	m_nViewOffsetMode = VOM_KICK;
	for (i32 axis = 0; axis < 2; axis++) {
		m_ViewKick.m_fLimit[axis] = args.GetFloat(2 + axis);
		m_ViewKick.m_fSpeed[axis] = args.GetFloat(4 + axis);
		m_ViewKick.m_fReturnSpeed[axis] = args.GetFloat(6 + axis);
		m_ViewKick.m_fReturnAccel[axis] = args.GetFloat(8 + axis);
	}
	m_dwPlayerFlags &= ~(PLF_PITCH_RETURNS | PLF_YAW_RETURNS);
}

// When two kicks overlap, the larger limits count.
void CPlayer::EH_KickCamera(CEvent* event) {
	if (m_nViewOffsetMode == VOM_FORCED) {
		return;
	}
	const CVarsContainer& args = event->args;
	TCameraKick& kick = m_CameraKick;
	kick.m_vDirection = Normalized(args.GetVector(0));
	kick.m_fTarget = kick.m_fAmount + args.GetFloat(1);
	kick.m_fSpeed = args.GetFloat(2);
	kick.m_fAccel = args.GetFloat(3);
	kick.m_fReturnSpeed = args.GetFloat(4);
	kick.m_fReturnAccel = args.GetFloat(5);
	kick.m_fLimit = std::max(kick.m_fLimit, args.GetFloat(6));
	kick.m_fAngleSpeed = args.GetFloat(7);
	kick.m_fAngleAccel = args.GetFloat(8);
	kick.m_fAngleReturnSpeed = args.GetFloat(9);
	kick.m_fAngleReturnAccel = args.GetFloat(10);
	kick.m_fAngleLimit = std::max(kick.m_fAngleLimit, args.GetFloat(11));
	m_nViewOffsetMode = VOM_KICK;
	QVec3 forward, side;
	AngleVectors(angles, &forward, nullptr, &side);
	kick.m_fPitchFactor = Dot(kick.m_vDirection, forward);
	kick.m_fRollFactor = -Dot(kick.m_vDirection, side);
	m_dwPlayerFlags &= ~PLF_CAMERA_RETURNS;
}

void CPlayer::EH_ShockStatesTime(CEvent* event) {
	const i32 count = event->args.count;
	m_nShellShockTime = GetGameTime() - 1;
	if (count > SHOCK_STAGES && g_developer) {
		gm->Warning(0, "EH_ShockStatesTime: Bad count of params!!!");
	}
	for (i32 i = 0; i < std::min(count, SHOCK_STAGES); i++) {
		g_ShockStages[i].fDuration = event->args.GetFloat(i);
		SetPlayerFlag(PLF_SHOCK_TIMES_CHANGED, true);
	}
}

// --- Weapons

void CPlayer::EH_Weapon(CEvent* event) {
	if (!HasPlayerFlag(PLF_WEAPON_LOCKED)) {
		CMonster::EH_Weapon(event);
	}
}

void CPlayer::EH_AddWeapon(CEvent* event) {
	const char* name = event->args.GetString(0);
	const i32 weapon = g_pWeaponMgr ? g_pWeaponMgr->GetWeaponIdByName(name) : -1;
	if (weapon >= 0 && weapon < EWI_TOTAL) {
		AddWeapon(weapon);
	} else {
		gm->Warning(0, "CPlayer::EH_AddWeapon(%s), weapon can not be added.", name);
	}
}

void CPlayer::EH_DropWeapon(CEvent* event) {
	// Asked only once, because the weapon in the hand is still being put away when the others go.
	if (event->args.count > 0 || !CanReplaceSlotWeapon(m_nCurrentWeapon)) {
		return;
	}
	for (i32 slot = EWS_PISTOL; slot <= EWS_GRENADE; slot++) {
		const i32 id = m_nSlotWeapon[slot];
		CWeapon* weapon = id != EWI_TOTAL ? GetWeapon(id) : nullptr;
		if (weapon) {
			ThrowWeaponItem(id, weapon->GetModeAmmo(1));
			RemoveWeapon(id);
		}
	}
}

void CPlayer::EH_SetAmmo(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (args.count < 3) {
		gm->Warning(0, "Incorrect arguments count in Player setting 'SetAmmo'");
		return;
	}
	const char* name = args.GetString(1);
	if (!std::strcmp(name, "<all>")) {
		std::fill(std::begin(m_nAmmo), std::end(m_nAmmo), args.GetInt(2));
	} else if (const TAmmoRecord* ammo = g_pWeaponMgr ? g_pWeaponMgr->FindAmmoRecordByName(name) : nullptr) {
		m_nAmmo[ammo->type] = args.GetInt(2);
	} else {
		gm->Warning(0, "Incorrect arguments ammo type in Player setting 'SetAmmo'");
	}
}

void CPlayer::EH_WeaponLock(CEvent* event) {
	if (event->args.count < 2) {
		const bool isLocked = event->args.GetInt(0) != 0;
		SendToClient(ClientFXRecord(EFX_ALLOW_SELECT_WEAPON, !isLocked));
		SetPlayerFlag(PLF_WEAPON_LOCKED, isLocked);
	}
}

// --- Health, energy, place

void CPlayer::EH_Healths(CEvent* event) {
	if (event->args.count < 2) {
		gm->Error(1, "Incorrect arguments count in Player setting 'Healths'");
		return;
	}
	const f32 health = event->args.GetFloat(1);
	if (health < 0) {
		m_fHealth = m_fMaxHealth;
		return;
	}
	m_fHealth = health;
	if (event->args.count > 2) {
		SetMaxHitPoints(event->args.GetFloat(2));
	}
}

void CPlayer::EH_UpdateEmotionStatus(CEvent* event) {
	if (HasLeastArguments(*event, 1, 1, "Player", "EH_UpdateEmotionStatus")) {
		m_EmotionStatus.m_nPsychicEnergy += f32(event->args.GetInt(0));
	}
}

void CPlayer::EH_StartShield(CEvent* event) {
	const f32 energy = event->args.GetFloat(0);
	if (!g_pStatisManager) {
		return;
	}
	if (energy <= 0) {
		g_pStatisManager->StopFor(this);
		return;
	}
	m_EmotionStatus.m_nPsychicEnergy = std::min(energy, m_EmotionStatus.m_nMaxPsychicEnergy);
	g_pStatisManager->Start(this, GetFieldParameters());
}

// His vehicle would take him back at once, but leave him in the other room.
void CPlayer::EH_Teleport(CEvent* event) {
	Dismount();
	CEntity::EH_Teleport(event);
}

void CPlayer::EH_SetPosition(CEvent* event) {
	Dismount();
	CEntity::EH_SetPosition(event);
}

void CPlayer::EH_SetScanItemRay(CEvent* event) {
	m_fScanItemRayLength = event->args.count > 0 ? event->args.GetFloat(0) : game_scan_item_ray_length.Float();
}

// --- Vehicles

void CPlayer::EH_BlockMount(CEvent* event) {
	SetPlayerFlag(PLF_MOUNT_BLOCKED, event->args.count == 0 || event->args.GetInt(0) != 0);
}

void CPlayer::EH_ForceMount(CEvent* event) {
	if (!m_nVehicle.IsEmpty()) {
		Dismount();
		m_dwState &= ~ESB_SPECTATOR;
		return;
	}
	CEntity* vehicle = g_pEM->FindEntityByName(event->args.GetString(0));
	if (!vehicle || vehicle->m_dwType != ET_TECHNICS || (m_dwState & ESB_DYING)) {
		return;
	}
	EnterVehicle(*static_cast<CTechnics*>(vehicle));
}
