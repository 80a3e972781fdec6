#include "game/ai/actor/actor.h"

#include <algorithm>
#include <cstring>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/quaternion.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "engine/render.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/brain/brain_records.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/attach_slots.h"
#include "game/core/events/event.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/hit_zones.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/weapons/ai_item_info.h"
#include "game/weapons/limits.h"

// --- Body

CEntity* CActor::GetAnimStateOwner() {
	return m_pRagdollForBackUp && m_nRagdollBlend == 0 ? static_cast<CEntity*>(m_pRagdollForBackUp) : this;
}

// Arms and legs may reach out of the box with which it walks.
BBox* CActor::GetWorldBox() {
	if (!(m_dwActorState & AISS_INITIALIZED)) {
		return CMonster::GetWorldBox();
	}
	BBox box = BBoxMoved(*GetLocalBox(), origin);
	if (m_pHitZones) {
		m_pHitZones->UpdateBounds();
		const BBox& zones = m_pHitZones->m_Bounds;
		m_fHitZoneHeight = zones.max.y - zones.min.y;
		BBoxAddBox(box, m_pHitZones->m_Bounds);
	}
	return TakeWorldBox(box);
}

// The place where the animation holds that part of the body.
void CActor::GetOrigin(QVec3& out, i32 point) {
	const bool isPart = m_pHitZones && point >= 0 && point < i32(std::size(m_pHitZones->m_aNamedZones));
	const i32 zone = isPart ? m_pHitZones->m_aNamedZones[point] : -1;
	if (zone >= 0 && zone < m_pHitZones->m_nZones) {
		m_pHitZones->UpdateBounds();
		out = m_pHitZones->m_pZones[zone].vCentre;
	} else {
		CMonster::GetOrigin(out, point);
	}
}

i32 CActor::GetHitZoneModFlags(const QVec3& point, i32 zone) {
	return m_pHitZones ? i32(m_pHitZones->GetZoneMask(zone)) : 0;
}

i32 CActor::GetHitZoneMask(i32 zone) {
	return m_pHitZones ? m_pHitZones->GetZoneBodyRegion(zone) : 0;
}

void CActor::GetOrientationAngles(QEuler& out) {
	const auto [x, y, z, w] = m_qOrientation;
	out = Matrix3ToAngles(QuaternionToMatrix({x, y, z, w}));
}

void CActor::DebugDraw() {
	static constexpr f32 RADIUS = 100;
	CMonster::DebugDraw();
	if (!gm->pRender || !(game_debugentities || game_draworigins || game_drawdynamiccollision)) {
		return;
	}
	if (m_pModel) {
		for (const auto& [tag, colour] : {std::pair{"tag_origin", 0xFFFF00FFu}, {"footsteps", 0xFF00FF00u}}) {
			QVec3 place;
			GetTagPos(place, tag, false);
			gm->pRender->DrawSphere(&place, RADIUS, colour);
		}
	}
	if (m_pHitZones) {
		m_pHitZones->DebugDraw();
	}
}

// --- In the level

// An actor who is controlled by a trigger waits for it.
void CActor::ReadTriggerLink(CScript* script) {
	m_dwActorSettings |= AIAP_MANUALWAKEUP;
	CMonster::ReadTriggerLink(script);
}

void CActor::SetTriggered(CEntity* by, bool triggered) {
	CMonster::SetTriggered(by, triggered);
	if (triggered) {
		Send(NewEvent(ET_ForceWakeUp));
	}
}

void CActor::PrepareDelete() {
	AIT_EndBehavior();
	CMonster::PrepareDelete();
}

void CActor::PrepareRemoval() {
	AIT_EndBehavior();
	CMonster::PrepareRemoval();
}

void CActor::OnDeath(CEntity* killer, i32 mod) {
	static constexpr i32 CRY_CHANNEL = 6, WITHOUT_MARKS = 1;
	static constexpr i32 DEATH_TIME = 1000; // milliseconds; each step of its death prolongs it
	g_pEM->WakeEntity(this, DEATH_TIME);    // it must run even where nobody looks, because the AI's frame skips the dying
	PlaySound(CRY_CHANNEL, -1);
	if (g_pStatisManager) {
		g_pStatisManager->StopFor(this);
	}
	const i32 plainMod = mod & ~i32(MODF_MASK);
	if (plainMod == WITHOUT_MARKS) {
		MarkDead();
	} else {
		CMonster::OnDeath(killer, plainMod);
	}
}

f32 CActor::GetDamageTakenCoeff() {
	const f32 ratio = g_pAIManager && m_nParty < EAP_COUNT ? g_pAIManager->m_Difficulty[m_nParty].fDamageRatio : 1;
	return ratio * GetPlayerDamageTakenCoeff();
}

// An alarm that a script has asked about is over with the answer.
bool CActor::HearSound(const char* name, f32 least) {
	if (!AIR_HasAlarm() || m_nAlarmType != GetAlarmTypeByName(name) || m_fAlarmValue < least) {
		return false;
	}
	ResetAlarmState();
	return true;
}

// --- Things

CEntity* CActor::DropAttachedItem(i32 slot) {
	if ((m_dwActorSettingsEx & AIAPX_NOTDROPITEM) || slot == eAttSlotBackSecondary || slot == eAttSlotBackPrimary) {
		return nullptr;
	}
	if (m_pRootBehavior) {
		ChainCall call(*this);
		m_pRootBehavior->SignalDropAttachedItem(slot);
	}
	return CMonster::DropAttachedItem(slot);
}

bool CActor::CanPickUpItem(CEntity* item, bool forced) {
	return (m_dwActorState & AISS_REVIVED) && CMonster::CanPickUpItem(item, forced);
}

bool CActor::PickUpItem(CEntity* item, bool forced) {
	if (!CMonster::PickUpItem(item, forced)) {
		return false;
	}
	const CAIItemInfo* info = item->GetItemInfo();
	if (!info) {
		return true;
	}
	const i32 kind = info->m_nItemType;
	const bool changesAmmo = kind == AIT_WEAPON || kind == AIT_AMMO || kind == AIT_INFINITY_WEAPON || kind == AIT_INFINITY_AMMO;
	if (changesAmmo && m_pMaster) {
		m_pMaster->InvalidateRoleAmmo(m_nMasterSlot);
	}
	if (m_pRootBehavior) {
		ChainCall call(*this);
		m_pRootBehavior->SignalObtainItem(item);
	}
	return true;
}

// An actor without hit zones is judged by his stance.
bool CActor::IsHitZoneBoxLow() {
	const BBox& box = *GetLocalBox();
	return m_fHitZoneHeight > 0 && (box.max.y - box.min.y) / 2 > m_fHitZoneHeight;
}

void CActor::OnRagdollLoaded(const PhysicSystemScript& description, CRagdollPhysic* ragdoll) {
	DeleteObject(m_pHitZones);
	m_pHitZones = MakeObject<CHitZoneSet>(TAG_LEVEL);
	if (m_pHitZones) {
		m_pHitZones->m_pOwner = this;
		m_pHitZones->Build(description, ragdoll);
	}
}

void CActor::TraceAgainst(TraceRequest& request) {
	if (m_pHitZones && !(request.kind == TRK_LOW_CREATURES && IsHitZoneBoxLow())) {
		m_pHitZones->TraceAgainst(request, false);
	}
}

// Shots must meet his world box before they can hit a zone.
BBox CActor::GetTraceBounds() {
	return BBoxMoved(*GetLocalBox(), origin);
}

f32 CActor::AIR_YawToPoint(const QVec3& point) {
	return WrapDegrees(VectorYaw(point - origin));
}

f32 CActor::AIR_PitchToPoint(const QVec3& point) {
	return WrapDegrees(VectorPitch(point - GetEyePosition()));
}

void CActor::Turn(const char* mode, i32 relative, f32 angle) {
	if (EventPtr event = NewEvent(ET_ScriptActorTurn)) {
		event->args.AddString(mode);
		event->args.AddInt(relative);
		event->args.AddFloat(angle);
		Post(std::move(event));
	}
}

void CActor::SetDummy(bool on) {
	if (EventPtr event = NewEvent(ET_ScriptTurnScripted)) {
		event->args.AddInt(-1);
		event->args.AddString(on ? "on" : "off");
		Post(std::move(event));
	}
}

void CActor::SetPreferredWeaponID(i32 weapon) {
	if (!(m_dwActorSettings & AIAP_NOPREFERREDWEAPON)) {
		m_nPreferredWeapon = weapon;
	}
}

void CActor::ForgetNodes() {
	m_EnemyMemory.pNode = nullptr;
	m_pObstacleNode = nullptr;
}

f32 CActor::GetVariable(const TAIVariable& variable) {
	const TActorVariable* own = m_pVariables;
	while (own && strcmp(own->pszName, variable.name.Text()) != 0) {
		own = own->pNext;
	}
	if (own && own->fValue >= variable.lowest && own->fValue <= variable.highest) {
		return own->fValue;
	}
	return own && variable.flags & TAIVariable::Clamp ? std::clamp(own->fValue, variable.lowest, variable.highest) : variable.value;
}

// --- Dangers

// The actor ignores that danger for a while.
void CActor::ArmDangerRecordTimer(i32 record) {
	static constexpr f32 PAUSE = 1.5f;
	if (record >= 0 && record < DANGER_RECORD_COUNT && m_DangerRecords.records[record].nFreeLink == -1) {
		m_DangerRecords.records[record].fIgnoreUntil = g_fAITime + PAUSE + PAUSE * RandomShare();
	}
}

bool CActor::AIR_IsBurning() {
	return !(m_dwMonsterFlags & MNF_UNDEAD) && (m_dwAnimAvailability & AIAA_HASFIRING) && !(m_dwActorSettings & AIAP_NOFIRING) &&
	       IsOnFire();
}
