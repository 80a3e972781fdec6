// What alarms an actor who doesn't see the enemy: damage, noises, and damage to friends.
//
// An actor remembers one alarm, and the squad a few. Each kind of noise is heard at most about twice a second.
#include <algorithm>
#include <cfloat>

#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/random.h"
#include "game/core/way_distance.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"

// --- Alarms

void CActor::RaiseAlarm(const QVec3& position, i32 type, CEntity* source, f32 value) {
	const bool isNew = !(m_dwActorState & AISS_ALARM);
	m_dwActorState |= AISS_ALARM;
	m_dwActorState &= ~AISS_ALARMCHANGED;
	f32 duration;
	i32 rank, lastRank = 0;
	if (!GetAlarmTypeInfo(type, &duration, &rank)) {
		return;
	}
	GetAlarmTypeInfo(m_nAlarmType, nullptr, &lastRank);
	const TEntityRef sourceRef = source ? source->GetRef() : TEntityRef();
	const f32 expiry = g_fAITime + duration;
	if (m_nAlarmType == eatNone || expiry > m_fAlarmExpiry) {
		if (type != m_nAlarmType) {
			m_dwActorState |= AISS_ALARMCHANGED;
		}
		m_LinkedEntity = sourceRef;
		m_nAlarmType = m_nRaisedAlarmType = type;
		m_vAlarmPos = position;
		m_fAlarmValue = value;
		m_fAlarmExpiry = expiry;
	} else if (source && m_LinkedEntity.uid == sourceRef.uid) {
		m_vAlarmPos = position;
		m_fAlarmValue = value;
		if (type != m_nRaisedAlarmType && (isNew || rank >= lastRank)) { // who has just been hit hears the shot, too
			m_dwActorState |= AISS_ALARMCHANGED;
			m_nAlarmType = m_nRaisedAlarmType = type;
		}
	}
	if (m_pMaster) {
		m_pMaster->AddAlarm(position, type, value, sourceRef.uid, m_nMasterSlot);
	}
	m_fLastAlarmTime = g_fAITime;
	if (IsScriptedType()) {
		CLuaScript::OnAlarm(dwNumber, sourceRef.GetIndex(), type, value);
	}
}

// Its own alarm while that lasts. Afterwards the squad's strongest alarm, which it takes over for a while.
bool CActor::AIR_HasAlarm() {
	static constexpr f32 SHARE_OF_TIME = 0.4f;
	if (m_nAlarmType != eatNone) {
		if (m_fAlarmExpiry > g_fAITime) {
			return true;
		}
		ResetAlarmState();
		return false;
	}
	if (!m_pMaster) {
		return false;
	}
	QVec3 position;
	i32 type = eatNone;
	f32 value = 0;
	m_fAlarmExpiry = m_pMaster->GetTopAlarm(&position, &type, &value);
	if (m_fAlarmExpiry <= g_fAITime) {
		return false;
	}
	m_fAlarmExpiry = g_fAITime + (m_fAlarmExpiry - g_fAITime) * SHARE_OF_TIME;
	m_vAlarmPos = position;
	m_nAlarmType = type;
	m_fAlarmValue = value;
	return true;
}

bool CActor::AIR_AlarmInFrame(QVec3& position, i32& type) {
	if (!AIR_HasAlarm()) {
		return false;
	}
	position = m_vAlarmPos;
	type = m_nAlarmType;
	return true;
}

// --- Noises

f32 CActor::GetHearingDistance(i32 type) const {
	if (m_pHearingDistances && m_pHearingDistances[type] >= 0) {
		return m_pHearingDistances[type];
	}
	if (!g_pAIManager || m_nMonsterType < 0 || m_nMonsterType >= g_pAIManager->m_Brain.m_MonsterTypes.GetCount()) {
		return GetDefaultAlarmDistance(type);
	}
	return g_pAIManager->m_Brain.m_MonsterTypes[m_nMonsterType].alarmDistances[type];
}

bool CActor::CanHearAgain(i32 type) const {
	return g_fAITime > m_fNextHearTime[type];
}

void CActor::Hear(const QVec3& position, i32 type, CEntity* source, f32 distance) {
	m_fNextHearTime[type] = g_fAITime + 0.5f + 0.2f * RandomShare();
	RaiseAlarm(position, type, source, distance);
}

f32 CActor::GetLoudness(i32 type, f32 distance) const {
	const f32 reach = GetHearingDistance(type);
	return distance < reach ? 1 - distance / reach : 0;
}

// Compares the volume with a random threshold.
bool CActor::IsLoudEnough(i32 type, f32 distance) const {
	return GetLoudness(type, distance) > m_fHearLow + (m_fHearHigh - m_fHearLow) * RandomShare();
}

void CActor::HearEntitySound(CMonster* source, i32 type) {
	if (!CanHearAgain(type) || !IsEnemyParty(i32(m_nParty), i32(source->m_nParty))) {
		return;
	}
	const f32 distance = GetWayDistance(source->origin, source->room, origin, room);
	if (IsLoudEnough(type, distance)) {
		Hear(BBoxCenter(*source->GetWorldBoxCached()), type, source, distance);
	}
}

void CActor::HearPointSound(CMonster* source, const QVec3& position, i32 type) {
	if (!CanHearAgain(type) || !IsEnemyParty(i32(m_nParty), i32(source->m_nParty))) {
		return;
	}
	const f32 distance = Distance(position, origin);
	if (IsLoudEnough(type, distance)) {
		Hear(BBoxCenter(*source->GetWorldBoxCached()), type, source, distance);
	}
}

// The actor notices the attacker of a friend by the noise, or by seeing him.
void CActor::HearDamage(CMonster* attacker) {
	if (!CanHearAgain(eatOtherDamage) || !IsEnemyParty(i32(m_nParty), i32(attacker->m_nParty))) {
		return;
	}
	const f32 distance = GetWayDistance(attacker->origin, attacker->room, origin, room);
	if (IsLoudEnough(eatOtherDamage, distance) || AIT_EvalVisibility(attacker) >= GetVisibilityThreshold()) {
		Hear(BBoxCenter(*attacker->GetWorldBoxCached()), eatOtherDamage, attacker, distance);
	}
}

// A door that moves near the actor, or where somebody stands who isn't his enemy, is no surprise. A parked car is nobody.
bool CActor::IsSurprisingDoor(CEntity& door) const {
	static constexpr f32 LEAST_RADIUS = 7000;
	if (!(door.m_dwType & (ET_DOOR | ET_DOOREX))) {
		return false;
	}
	const f32 distance = Distance(door.origin, origin);
	door.GetWorldBoxCached(); // which renews the radius
	const f32 radius = std::max(door.m_fWorldRadius, LEAST_RADIUS);
	if (distance < radius || distance >= GetHearingDistance(eatDoor)) {
		return false;
	}
	for (i32 slot : g_pAIManager->m_Monsters) {
		const CMonster& other = *g_pAIManager->m_Monsters[slot];
		if (&other != this && other.m_dwType != ET_TECHNICS && !IsEnemyParty(i32(m_nParty), i32(other.m_nParty)) &&
		    Distance(other.origin, door.origin) <= radius) {
			return false;
		}
	}
	return true;
}

void CActor::HearDoor(CEntity* door) {
	if (CanHearAgain(eatDoor) && IsSurprisingDoor(*door)) {
		Hear(door->origin, eatDoor, door, Distance(door->origin, origin));
	}
}

void CActor::HearExplosion(const QVec3& position, CEntity* source) {
	const f32 distance = Distance(position, origin);
	if (CanHearAgain(eatBoom) && distance < GetHearingDistance(eatBoom)) {
		Hear(position, eatBoom, source, distance);
	}
}

// --- Events that it would ignore, which needn't be sent

// The alarm type under which the actor hears the sound; eatNone when it doesn't reveal an enemy. A friend's shots count as
// shots at his enemy.
i32 CActor::GetHeardType(const CVarsContainer& args, CEntity& source) const {
	const i32 type = args.GetInt(1);
	if (type <= eatNone || type >= eatAlarmCount) {
		return eatNone;
	}
	const auto isHostile = [this](const CMonster* creature) { return creature && IsEnemyParty(i32(m_nParty), i32(creature->m_nParty)); };
	CMonster* creature = source.GetMonster();
	if (type == eatDoor || type == eatBoom || isHostile(creature)) {
		return type;
	}
	CEntity* target = type == eatShots && creature ? creature->AIR_GetEnemyPtr() : nullptr;
	return target && isHostile(target->GetMonster()) ? eatFriendShots : eatNone;
}

// In a fight dozens of shots may be fired in one frame. Of each kind only those count that are nearer than all before them.
// The actor would hear another one only if he had missed the nearer ones by chance, and they would use up events.
bool CActor::WouldIgnoreSound(const CVarsContainer& args) {
	CEntity* source = IsDeaf() ? nullptr : g_pEM->GetEntityAt(args.GetInt(0));
	const i32 type = source && source != this ? GetHeardType(args, *source) : i32(eatNone);
	if (type == eatNone || !CanHearAgain(type)) {
		return true;
	}
	if (m_nNoiseFrame != g_nAIFrame) {
		m_nNoiseFrame = g_nAIFrame;
		std::fill(std::begin(m_fNearestNoise), std::end(m_fNearestNoise), FLT_MAX);
	}
	const bool hasPlace = args.count > 2 && args.Get(2).type == EVT_VECTOR;
	const auto isInVain = [&](f32 distance) { return distance >= m_fNearestNoise[type] || IsNeverHeard(type, distance, *source); };
	f32 distance = Distance(hasPlace ? args.GetVector(2) : source->origin, origin);
	if (isInVain(distance)) {
		return true;
	}
	// Quiet sounds such as steps take the way through rooms and doors. So they may come from farther away than the straight distance.
	const bool isStraight = type == eatDoor || type == eatBoom || type == eatFriendShots || (type == eatShots && hasPlace);
	if (!isStraight && source->room != room) {
		distance = GetWayDistance(source->origin, source->room, origin, room);
		if (isInVain(distance)) {
			return true;
		}
	}
	m_fNearestNoise[type] = IsAlwaysHeard(type, distance, hasPlace) ? 0 : distance;
	return false;
}

// Ways through rooms are never shorter than the straight line.
bool CActor::IsNeverHeard(i32 type, f32 distance, CEntity& source) const {
	switch (type) {
	case eatDoor: return !IsSurprisingDoor(source);
	case eatBoom: return distance >= GetHearingDistance(type);
	case eatOtherDamage: return false; // it may also be seen
	default: return GetLoudness(type, distance) <= std::min(m_fHearLow, m_fHearHigh);
	}
}

// The distance must be the one by which the actor hears.
bool CActor::IsAlwaysHeard(i32 type, f32 distance, bool hasPlace) const {
	return type == eatBoom ||
	       ((type == eatFriendShots || (type == eatShots && hasPlace)) && GetLoudness(type, distance) > std::max(m_fHearLow, m_fHearHigh));
}
