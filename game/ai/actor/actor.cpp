#include "game/ai/actor/actor.h"

#include <algorithm>
#include <cstring>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "game/ai/behaviours/behavior_registry.h"
#include "game/ai/brain/brain_records.h"
#include "game/core/events/event.h"
#include "game/creatures/hit_zones.h"
#include "game/entities/traces/trace_request.h"

constinit const EventTable<CActor> CActor::s_Events{
#define ACTOR_EVENT_ROW(name) {ET_##name, &CActor::EH_##name},
	FOR_EACH_ACTOR_EVENT(ACTOR_EVENT_ROW)
#undef ACTOR_EVENT_ROW
};

bool CActor::ProcessEvent(CEvent* event, bool keep) {
	return s_Events.Dispatch(this, event, keep) || CMonster::ProcessEvent(event, keep);
}

CActor::~CActor() {
	AIT_EndBehavior();
	DeleteBehavior(std::exchange(m_pPostponedBehavior, nullptr));
	DeleteBehavior(std::exchange(m_pRootBehavior, nullptr)); // the wish of a script that heard of the end
}

CActor::CActor() {
	m_dwType = ET_ACTOR;
	m_Contact.SetMonsterOwner(this);
}

bool CActor::IsHitZoneBoxLow() {
	return false;
}

// The crouching animations hold one gun that isn't a launcher.
bool CActor::AIR_CanDuck() const {
	return (m_dwActorSettings & AIAP_ALLOWDUCK) && m_nCurrentWeapon != EWI_PANZERSHREK && !HasSecondGun() &&
	       m_nMoveType != EMT_MOVE_ALTERNATIVE && m_nWishedMoveType != EMT_MOVE_ALTERNATIVE;
}

void CActor::TraceAgainst(TraceRequest& request) {
	if (m_pHitZones && !(request.kind == TRK_LOW_CREATURES && IsHitZoneBoxLow())) {
		m_pHitZones->TraceAgainst(request, false);
	}
}

BBox CActor::GetTraceBounds() {
	return BBoxMoved(*GetLocalBox(), origin);
}

i32 CActor::AIR_CheckDangerestProjectile() {
	return -1;
}

bool CActor::AIR_IsAttackBlockedBySomeThings() {
	return false;
}

f32 CActor::AIR_DistToEnemy() {
	return 0;
}

bool CActor::AIR_ProcessAttacking() {
	return false;
}

bool CActor::AIR_ProcessReloading() {
	return false;
}

void CActor::ClearAlarm() {}

f32 CActor::AIR_YawToPoint(const QVec3& point) {
	return WrapDegrees(VectorYaw(point - origin));
}

f32 CActor::AIR_PitchToPoint(const QVec3& point) {
	return WrapDegrees(VectorPitch(point - GetEyePosition()));
}

void CActor::AIC_SetLegsYaw(f32 yaw, f32 velocity) {
	static constexpr f32 TURNING = 0.1f, SMALL_CHANGE = 90;
	const bool isTurning = std::fabs(m_LegsYaw.velocity) >= TURNING;
	if (!isTurning || std::fabs(WrapDegreesSigned(yaw - m_LegsYaw.target)) > SMALL_CHANGE) {
		m_LegsYaw.velocity = velocity;
	}
	m_LegsYaw.target = yaw;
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

bool CActor::HasAnimation(const char* name) {
	return m_pModel && name && m_pModel->FindAnimation(name) != -1;
}
