// How a creature handles events. An event made from a line of text has its keyword as argument 0, so settings read from
// argument 1 on (monster_settings.cpp), and all other handlers from 0 on.
#include <cmath>
#include <cstring>
#include <strings.h>

#include "engine/game_import.h"
#include "game/ai/ai_manager.h"
#include "game/core/ai_timer.h"
#include "game/core/bits.h"
#include "game/core/means_of_death.h"
#include "game/core/text/text_tools.h"
#include "game/creatures/monster.h"
#include "game/entities/event_arguments.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/shots/radius_damage.h"
#include "game/weapons/weapon.h"

constinit const EventTable<CMonster> CMonster::s_Events{
	{ET_Teleport, &CMonster::EH_Teleport},
	{ET_ForceMove, &CMonster::EH_ForceMove},
	{ET_InflictDamage, &CMonster::EH_InflictDamage},
	{ET_DuckedBoundBox, &CMonster::EH_DuckedBoundBox},
	{ET_ViewOffset, &CMonster::EH_ViewOffset},
	{ET_DuckedViewOffset, &CMonster::EH_DuckedViewOffset},
	{ET_WeaponOffset, &CMonster::EH_WeaponOffset},
	{ET_DuckedWeaponOffset, &CMonster::EH_DuckedWeaponOffset},
	{ET_NextWeapon, &CMonster::EH_NextWeapon},
	{ET_PrevWeapon, &CMonster::EH_PrevWeapon},
	{ET_Weapon, &CMonster::EH_Weapon},
	{ET_AddSound, &CMonster::EH_AddSound},
	{ET_AddSoundProfile, &CMonster::EH_AddSoundProfile},
	{ET_DropMode, &CMonster::EH_DropMode},
	{ET_BuiltInWeapon, &CMonster::EH_BuiltInWeapon},
	{ET_FleshHitSound, &CMonster::EH_FleshHitSound},
	{ET_ScriptedDamage, &CMonster::EH_ScriptedDamage},
	{ET_LoadPhysicFile, &CMonster::EH_LoadPhysicFile},
	{ET_PushPhysics, &CMonster::EH_PushPhysics},
	{ET_VisibilityDistance, &CMonster::EH_VisibilityDistance},
	{ET_Splinter, &CMonster::EH_Splinter},
	{ET_PushSplinters, &CMonster::EH_PushSplinters},
	{ET_VisibleWeapons, &CMonster::EH_VisibleWeapons},
	{ET_HiddenWeapons, &CMonster::EH_HiddenWeapons},
	{ET_SetTimer, &CMonster::EH_SetTimer},
	{ET_StopTimer, &CMonster::EH_StopTimer},
	{ET_PhysicShadowTemplate, &CMonster::EH_PhysicShadowTemplate},
	{ET_EnablePhysic, &CMonster::EH_EnablePhysic},
	{ET_Healths, &CMonster::EH_Healths},
	{ET_SetMoveMode, &CMonster::EH_SetMoveMode},
	{ET_RemoveWeapon, &CMonster::EH_RemoveWeapon},
	{ET_SpyMode, &CMonster::EH_SpyMode},
	{ET_StartShield, &CMonster::EH_StartShield},
	{ET_Respawn, &CMonster::EH_Respawn},
	{ET_IgnoreStatis, &CMonster::EH_IgnoreStatis},
	{ET_SetDamageFactor, &CMonster::EH_SetDamageFactor},
	{ET_NotDropAttachedItems, &CMonster::EH_NotDropAttachedItems},
	{ET_CustomEvent, &CMonster::OnCustomEvent},
	{ET_AllowedItemGroups, &CMonster::EH_AllowedItemGroups},
	{ET_Undead, &CMonster::EH_Undead},
	{ET_FootStep, &CMonster::EH_FootStep},
	{ET_WeaponTiming, &CMonster::EH_WeaponTiming},
	{ET_DisableAttackType, &CMonster::EH_DisableAttackType},
	{ET_EnableAttackType, &CMonster::EH_EnableAttackType},
	{ET_DisableAttacking, &CMonster::EH_DisableAttacking},
	{ET_EnableAttacking, &CMonster::EH_EnableAttacking},
	{ET_SetForcedAttack, &CMonster::EH_SetForcedAttack},
	{ET_EnableAiming, &CMonster::EH_EnableAiming},
};

void CMonster::ClearAllQueues() {
	ClearQueue();
	if (CWeapon* weapon = GetCurrentWeapon()) {
		weapon->ClearQueue();
	}
}

// --- Movement and place

void CMonster::EH_Teleport(CEvent* event) {
	if (!(m_dwState & ESB_DYING)) {
		CEntity::EH_Teleport(event);
	}
}

// The body must get the push too, because physics moves the creature and would forget the change at once.
void CMonster::AddVelocity(const QVec3& change) {
	if (!std::isfinite(change.x + change.y + change.z)) {
		gm->Warning(0, "%s: nobody can be pushed by (%f %f %f)", GetPrintName(), change.x, change.y, change.z);
		return;
	}
	m_vVelocity = m_vVelocity + change;
	if (m_pShadow) {
		m_pShadow->AddVelocity(change);
	}
}

void CMonster::EH_ForceMove(CEvent* event) {
	const QVec3& velocity = event->args.GetVector(0);
	AddVelocity(event->args.GetInt(1) == 0 ? velocity : velocity - m_vVelocity);
}

void CMonster::EH_SetMoveMode(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (!m_pShadow || (m_dwState & ESB_DYING)) { // a dead player who moves can't return to life
		return;
	}
	const char* otherName = args.GetString(1);
	CEntity* other = args.count > 1 ? g_pEM->FindEntityByName(otherName) : nullptr;
	if (args.count > 2) {
		const char* collide = args.GetString(2);
		if (!strcasecmp(collide, "collide")) {
			m_pShadow->SetCollide(true);
		} else if (!strcasecmp(collide, "notcollide")) {
			m_pShadow->SetCollide(false);
		}
	}
	const auto follow = [&](i32 mode, f32 speed, const char* className) {
		if (!other) {
			gm->Warning(0x10, "%s::EH_SetMoveMode(%s) '%s' entity is not exist", className, GetPrintName(), otherName);
			return;
		}
		m_dwState &= ~ESB_SPECTATOR;
		m_pShadow->SetMoveModeWithEntity(mode, other, speed);
	};
	const char* mode = args.GetString(0);
	if (!strcasecmp(mode, "normal")) {
		m_pShadow->SetMoveMode(MSJM_GROUND_MOVING);
		m_pShadow->SetCollide(true);
	} else if (!strcasecmp(mode, "movetoentity")) {
		follow(MSJM_MOVEDBYENTITY, m_fMoveToEntitySpeed, "CMonster");
	} else if (!strcasecmp(mode, "passenger")) {
		follow(MSJM_PASSENGER, -1, "CActor");
	} else if (!strcasecmp(mode, "spectator")) {
		m_pShadow->SetMoveMode(MSJM_FREE_MOVING);
	} else {
		gm->Printf("CActor::EH_SetMoveMode : Unknown moving mode '%s'", mode);
	}
}

// A creature that is awake already only has to stand up again.
void CMonster::EH_Respawn(CEvent* event) {
	if (m_nAIIndex == -1) {
		g_pEM->SpawnMonster(this);
	} else if (m_pShadow) {
		m_pShadow->SetMoveMode(MSJM_GROUND_MOVING);
	}
}

void CMonster::UnregisterFromAI() {
	if (m_nAIIndex != -1 && g_pAIManager) {
		g_pAIManager->UnregisterMonster(this);
	}
}

// --- Ragdoll and splinters

CRagdollPhysic* CMonster::GetSplinterRagdoll() const {
	CEntity* ragdoll = m_pSplinter ? m_pSplinter->Ragdoll.Get() : nullptr;
	return ragdoll && ragdoll->m_dwType == ET_RAGDOLL ? static_cast<CRagdollPhysic*>(ragdoll) : nullptr;
}

// While a creature lies knocked down, its body takes the push.
void CMonster::EH_PushPhysics(CEvent* event) {
	if (m_pRagdollForBackUp) {
		m_pRagdollForBackUp->Post(event->Clone());
		return;
	}
	const CVarsContainer& args = event->args;
	if (!g_pEM->GetEntityAt(args.GetInt(0))) {
		return;
	}
	for (CRagdollPhysic* ragdoll : {m_pRagdoll, GetSplinterRagdoll()}) {
		if (ragdoll) {
			ragdoll->AddImpulse(args.GetVector(3), args.GetVector(2), 0, args.GetFloat(1), false);
		}
	}
}

void CMonster::EH_PushSplinters(CEvent* event) {
	static constexpr f32 RADIUS = 2000, DAMAGE = 100, PUSH = 4500;
	if (CRagdollPhysic* splinters = GetSplinterRagdoll()) {
		RadiusDamageAtEntity(RADIUS, DAMAGE, PUSH, MOD_HAZARDOUS_ENVIRONMENT, this, NO_ENTITY, -1, -1, -1);
		splinters->ReleaseChain(BBoxCenter(*GetWorldBoxCached()), *this);
		m_pSplinter->Ragdoll = {};
	}
}

// --- Weapons

// Removes all weapons, or the one with that name.
void CMonster::EH_RemoveWeapon(CEvent* event) {
	if (event->args.count == 0) {
		m_nCurrentWeapon = EWI_TOTAL;
		m_nWantedWeaponSlot = EWS_NONE;
		for (i32 weapon = 0; weapon < EWI_TOTAL; weapon++) {
			RemoveWeapon(weapon);
		}
	} else {
		RemoveWeapon(FindWeaponId(event->args.GetString(0)));
	}
}

// --- Timers of level scripts

static bool IsLocalTimer(i32 index) {
	return index >= 0 && index < LOCAL_TIMER_COUNT;
}

void CMonster::EH_SetTimer(CEvent* event) {
	const i32 index = event->args.GetInt(0);
	if (HasLeastArguments(*event, 2, 0, "Monster", "SetTimer") && IsLocalTimer(index)) {
		TLocalTimer& timer = m_LocalTimers[index];
		timer.fDuration = event->args.GetFloat(1);
		timer.fStart = g_fAITime;
		timer.bRunning = true;
	}
}

void CMonster::EH_StopTimer(CEvent* event) {
	const i32 index = event->args.GetInt(0);
	if (HasLeastArguments(*event, 1, 0, "Monster", "StopTimer") && IsLocalTimer(index)) {
		m_LocalTimers[index].bRunning = false;
	}
}

void CMonster::UpdateLocalTimers() {
	for (TLocalTimer& timer : m_LocalTimers) {
		if (timer.bRunning && g_fAITime - timer.fStart > timer.fDuration) {
			timer.bRunning = false;
			CLuaScript::OnLocalTimerEnd(dwNumber, i32(&timer - m_LocalTimers));
		}
	}
}

void CMonster::OnCustomEvent(CEvent* event) {
	CLuaScript::CustomEvent(dwNumber, event->args.count > 1 ? event->args.GetString(1) : nullptr);
}

// --- Protection and invisibility

void CMonster::EH_SpyMode(CEvent* event) {
	if (event->args.count == 0) {
		SetMonsterFlag(MNF_SPY, false);
	} else if (event->args.GetInt(0) != 0) {
		SetMonsterFlag(MNF_SPY, true);
	}
}

void CMonster::EH_IgnoreStatis(CEvent* event) {
	SetMonsterFlag(MNF_IGNORES_STATIS, event->args.GetInt(0) != 0);
}

void CMonster::EH_NotDropAttachedItems(CEvent* event) {
	SetMonsterFlag(MNF_KEEPS_ATTACHMENTS, event->args.GetInt(0) != 0);
}

// Only one bullet-catching field exists: its holder must release it before another creature can raise it.
void CMonster::EH_StartShield(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (!g_pStatisManager) {
		return;
	}
	if (args.GetInt(0) <= 0) {
		g_pStatisManager->StopFor(this);
		return;
	}
	CStatisParameters field;
	field.m_fMaxRadius = field.m_fMinRadius = args.GetFloat(2);
	field.m_fKick = 1000;
	field.m_fEnergyForReturn = args.GetFloat(1);
	field.m_pOwner = GetShieldOwnerInterface();
	CEntity* owner = g_pStatisManager->GetOwner();
	if (!owner) {
		g_pStatisManager->Start(this, field);
	} else if (owner != this) {
		g_pStatisManager->StopFor(owner);
		g_pStatisManager->QueueStart(this, field);
	}
}
