// What an actor knows about the enemy that its squad has chosen for it.
//
// At first the enemy is in sight. Later the actor remembers where he last was. As the memory gets old, the actor begins to
// doubt it and looks at the place; if nobody is there, the enemy is lost. The squad is told of each change, and the actor
// learns from the squad what others have seen.
#include <algorithm>
#include <cmath>

#include "engine/math/angles.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/random.h"
#include "game/core/way_distance.h"
#include "game/effects/monster_sounds.h"
#include "game/scripting/lua/lua_script.h"

static constexpr f32 NEAR_NODE = 3000;
static constexpr f32 RADIUS_SPREAD = 0.165f;

// The last type of the brain is for actors that only obey scripts.
bool CActor::IsScriptedType() const {
	return g_pAIManager && m_nMonsterType >= 0 && m_nMonsterType == g_pAIManager->m_Brain.m_MonsterTypes.GetCount() - 1;
}

// --- Each frame

// The squad keeps the record under the number that it gave; another enemy may have it by now.
CTAIEnemy* CActor::GetEnemyRecord() {
	const i32 slot = m_pMaster && m_nEnemyUID != EntityUid::None ? m_pMaster->FindEnemyByUID(m_nEnemyUID) : -1;
	return slot != -1 ? &m_pMaster->m_Enemies[slot] : nullptr;
}

void CActor::ReportEnemyState(i32 state, f32 time) {
	m_EnemyMemory.m_nEnemyMemoryState = state;
	if (m_pMaster && GetEnemyRecord()) {
		m_pMaster->SetEnemyState(m_nMasterSlot, m_pMaster->FindEnemyByUID(m_nEnemyUID), state, time);
	}
}

// An enemy who has jumped out of sight is heard when he lands.
static bool HasLanded(const CMonster& enemy, const TEnemyMemory& memory) {
	return !(memory.wFlags & EMF_ON_GROUND) && (enemy.m_dwMonsterFlags & MNF_ON_GROUND) && memory.pNode &&
	       !memory.pNode->IsInRadius(memory.vPosition, NEAR_NODE);
}

void CActor::CheckEnemy() {
	static constexpr i32 CERTAIN = 100;
	if (!m_pMaster) {
		return;
	}
	DriftVisibilityFactor();
	CEntity* entity = AIR_GetEnemyPtr();
	CMonster* enemy = entity ? entity->GetMonster() : nullptr;
	i32 visibility = GetEnemyVisibility(enemy);
	if (visibility == 0 && enemy && HasLanded(*enemy, m_EnemyMemory)) {
		visibility = CERTAIN;
	}
	if (visibility < 1) {
		m_EnemyMemory.wFlags &= ~EMF_REACTING;
		RecallEnemy(enemy);
		return;
	}
	const bool isHostile = IsEnemyParty(i32(m_nParty), i32(enemy->m_nParty));
	const bool isDead = enemy->m_dwState & ESB_DYING;
	if (isDead || !isHostile) {
		if (const i32 record = m_pMaster->FindEnemyByUID(enemy->m_nUID); record != -1) {
			m_pMaster->DeleteEnemy(record);
		}
		if (isDead && isHostile) {
			PlayAICry(MST_ENEMY_WAS_DIE, -1);
		}
		return;
	}
	if (m_EnemyMemory.m_nEnemyMemoryState != EMS_SEEN) {
		if (visibility != CERTAIN && !ReactionPassed()) {
			RecallEnemy(enemy);
			return;
		}
		if (m_EnemyMemory.m_nEnemyMemoryState <= EMS_LOST) {
			PlayAICry(MST_SEE_ENEMY, -1);
		}
		m_EnemyMemory.m_nEnemyMemoryState = EMS_SEEN;
		m_EnemyMemory.m_nEnemyStateTime = GetGameTime();
	}
	FollowSeenEnemy(*enemy, visibility);
}

void CActor::FollowSeenEnemy(CMonster& enemy, i32 visibility) {
	TellFriends(enemy, visibility);
	RememberEnemy(&enemy);
	if (const i32 record = m_pMaster->FindEnemyByUID(enemy.m_nUID); record != -1) {
		m_pMaster->UpdateEnemy(m_nMasterSlot, record, visibility);
	}
	m_dwActorState |= AISS_ENEMYDETECTED | AISS_ENEMYCHECKED;
	if (IsScriptedType()) {
		CLuaScript::OnCheckEnemy(dwNumber, enemy.dwNumber, visibility, Distance(enemy.origin, origin));
	}
}

void CActor::RecallEnemy(CMonster* enemy) {
	if (m_dwActorState & AISS_ENEMYCHECKED) {
		m_dwActorState &= ~AISS_ENEMYCHECKED;
		if (IsScriptedType()) {
			CLuaScript::OnLostEnemy(dwNumber);
		}
	}
	TEnemyMemory& memory = m_EnemyMemory;
	if (TakeEnemyFromMaster(enemy)) {
		if (memory.m_nEnemyMemoryState > EMS_DOUBTFUL && memory.fTimeSeen + m_fMemoryTime < g_fAITime) {
			ReportEnemyState(EMS_DOUBTFUL, memory.fTimeSeen);
		}
		if (memory.m_nEnemyMemoryState == EMS_DOUBTFUL) {
			CheckDoubtfulEnemy(enemy);
		} else if (memory.m_nEnemyMemoryState == EMS_SEEN) {
			ReportEnemyState(EMS_REMEMBERED, memory.fTimeSeen);
		}
	}
	if (!AIR_LastEnemyNoDoubt()) {
		memory.m_nEnemyStateTime = NEVER;
	}
}

// An enemy who soon returns into sight is recognised at once; a stranger takes a moment.
bool CActor::ReactionPassed() {
	static constexpr f32 SPREAD = 0.25f;
	TEnemyMemory& memory = m_EnemyMemory;
	if (memory.wFlags & EMF_REACTING) {
		return g_fAITime > memory.fReactionTime;
	}
	memory.wFlags |= EMF_REACTING;
	if (memory.fReactionTime > g_fAITime) {
		return false;
	}
	const f32 unseen = g_fAITime - memory.fTimeSeen;
	const f32 full = m_fReactionFullDelayTime * m_fReactionTimeScale, none = m_fReactionNoDelayTime * m_fReactionTimeScale;
	f32 delay = RandomAround(m_fReactionTime, SPREAD);
	if (unseen < none) {
		delay = 0;
	} else if (unseen <= full && full > 0.0001f) {
		delay *= unseen / full;
	}
	memory.fReactionTime = g_fAITime + delay;
	return false;
}

// --- The memory

// Uses the horizontal speed, and ignores stops.
void CActor::UpdateSpeedEstimate(const QVec3& velocity, f32& estimate) {
	static constexpr f32 STANDS = 10, SLOWER = 0.7f;
	const f32 speed = std::hypot(velocity.x, velocity.z);
	if (speed <= STANDS) {
		return;
	}
	if (estimate <= 0) {
		estimate = speed;
	} else if (speed > SLOWER * estimate) {
		estimate = (estimate + speed) / 2;
	}
}

void CActor::RememberOwnMotion() {
	m_EnemyMemory.vOwnVelocity = Normalized(m_vVelocity) * m_flVelocity;
	m_EnemyMemory.vOwnPosition = origin;
}

void CActor::RememberEnemy(CEntity* entity) {
	static constexpr f32 MOVES = 1, OLD_SHARE = 0.7f, NEW_SHARE = 0.3f, STANDS = 0.000001f;
	CMonster* enemy = entity ? entity->GetMonster() : nullptr;
	if (!enemy) {
		return;
	}
	TEnemyMemory& memory = m_EnemyMemory;
	const QVec3& velocity = enemy->m_vVelocity;
	QVec3 forward;
	enemy->GetForward(forward);
	memory.wHint = 0;
	memory.vFacing = VectorToAngles(forward);
	memory.vPosition = enemy->origin;
	memory.pNode = enemy->GetFrameNode();
	memory.nRoom = enemy->room;
	memory.fTimeSeen = g_fAITime;
	m_fMemoryRadius = RandomAround(m_fMemoryRadiusBase, RADIUS_SPREAD);
	const bool isOnGround = enemy->m_dwMonsterFlags & MNF_ON_GROUND;
	SetBits(memory.wFlags, EMF_ON_GROUND, isOnGround);
	SetBits(memory.wFlags, EMF_FROM_SQUAD, false);

	const f32 speed = VectorLength(velocity);
	const f32 length = OLD_SHARE * VectorLength(memory.vVelocity) + NEW_SHARE * speed;
	memory.vVelocity = length < STANDS ? QVec3{} : Normalized(speed > MOVES ? velocity : memory.vVelocity) * length;
	RememberOwnMotion();
	if (isOnGround) {
		UpdateSpeedEstimate(velocity, memory.fSpeed);
	}
	if (TDetectedEnemy* record = FindDetected(enemy->dwNumber, true)) {
		*record = {0, enemy->dwNumber};
	}
}

// False without a memory to go by.
bool CActor::TakeEnemyFromMaster(CMonster* enemy) {
	TEnemyMemory& memory = m_EnemyMemory;
	const CTAIEnemy* record = memory.m_nEnemyMemoryState != EMS_NONE ? GetEnemyRecord() : nullptr;
	if (!record || record->m_nState == AES_NOT_VALID) {
		return false;
	}
	if ((m_dwActorSettings & AIAP_SUPEREYES) && enemy && enemy->m_dwType == ET_PLAYER) {
		memory.vPosition = enemy->origin;
		memory.vFacing = enemy->angles;
		memory.nRoom = enemy->room;
		memory.pNode = enemy->GetFrameNode();
		RememberOwnMotion();
		UpdateSpeedEstimate(enemy->m_vVelocity, memory.fSpeed);
		return true;
	}
	if (IsNewsFromSquad(*record)) {
		LearnFromSquad(*record);
	}
	return true;
}

bool CActor::IsNewsFromSquad(const CTAIEnemy& record) const {
	static constexpr f32 OLD_DOUBT = 3;
	if (record.m_nSeenBy == m_nUID && (record.m_nState != AES_DOUBT || record.m_fLastSeen + OLD_DOUBT < g_fAITime)) {
		return false; // its own words
	}
	const bool isKnownHint = record.m_nSeenBy == EntityUid::None && (m_EnemyMemory.wFlags & EMF_FROM_NOBODY);
	return record.m_fLastSeen > m_EnemyMemory.fTimeSeen && !isKnownHint;
}

void CActor::LearnFromSquad(const CTAIEnemy& record) {
	TEnemyMemory& memory = m_EnemyMemory;
	memory.vPosition = record.m_vPos;
	memory.vFacing = record.m_ViewAngles;
	memory.nRoom = record.m_nRoom;
	memory.pNode = const_cast<TNavNode*>(record.m_pNode);
	memory.vVelocity = record.m_vVelocity;
	memory.fTimeSeen = record.m_fLastSeen; // otherwise the same news would arrive in every frame, and be doubted in the next
	RememberOwnMotion();
	UpdateSpeedEstimate(record.m_vVelocity, memory.fSpeed);
	SetBits(memory.wFlags, EMF_FROM_SQUAD, true);
	SetBits(memory.wFlags, EMF_FROM_NOBODY, record.m_nSeenBy == EntityUid::None);
	if (record.m_nState == AES_DOUBT || record.m_nState == AES_ACTUAL) {
		memory.m_nEnemyMemoryState = EMS_REMEMBERED;
	} else if (record.m_nState == AES_TRUE) {
		memory.m_nEnemyMemoryState = EMS_SEEN;
		m_fMemoryRadius = RandomAround(m_fMemoryRadiusBase, RADIUS_SPREAD);
		if (record.m_nSeenBy == m_nUID) {
			memory.m_nEnemyStateTime = GetGameTime();
		}
	}
}

// Looks at the place where the enemy should be. The longer nobody shows up there, the less it takes to give him up.
void CActor::CheckDoubtfulEnemy(CMonster* enemy) {
	static constexpr f32 CLOSE = 1750, SPREAD = 500, FORGETTING = 1250, JITTER = 0.1f;
	const QVec3& place = m_EnemyMemory.vPosition;
	if (Dot(GetLookDirection(), AIR_DirToEnemy()) <= m_fViewAngleCos) {
		return;
	}
	const bool isClose = AIR_DistToEnemy() < CLOSE + SPREAD * RandomShare();
	if (!isClose && RandomBelow(10) >= PointVisibilityPercent(place)) {
		return;
	}
	const f32 moved = enemy ? Distance(enemy->origin, place) : 0;
	if (!enemy || moved > m_fMemoryRadius || AIR_DistToEnemy() - moved < RandomAround(m_fMemoryRadiusJitter, JITTER)) {
		if (AIR_LastEnemyActual()) {
			PlayAICry(MST_ENEMY_LOST, -1);
		}
		ReportEnemyState(EMS_LOST, g_fAITime);
		return;
	}
	const f32 loss = g_fAIFrameTime * (FORGETTING + SPREAD * RandomShare());
	m_fMemoryRadius = std::max(m_fMemoryRadius - loss, m_fMinMemoryRadius);
}

// --- Questions; each is worked out once a frame

const QVec3& CActor::AIR_VectorToEnemy() {
	if (!(m_dwFrameCache & AFC_ENEMY_VECTOR)) {
		m_dwFrameCache |= AFC_ENEMY_VECTOR;
		m_vVectorToEnemy = m_EnemyMemory.vPosition - origin;
	}
	return m_vVectorToEnemy;
}

const QVec3& CActor::AIR_DirToEnemy() {
	if (!(m_dwFrameCache & AFC_ENEMY_DIR)) {
		m_dwFrameCache |= AFC_ENEMY_DIR;
		m_vDirToEnemy = Normalized(AIR_VectorToEnemy());
	}
	return m_vDirToEnemy;
}

f32 CActor::AIR_DistToEnemy() {
	if (!(m_dwFrameCache & AFC_ENEMY_DISTANCE)) {
		m_dwFrameCache |= AFC_ENEMY_DISTANCE;
		m_fDistToEnemy = GetWayDistance(m_EnemyMemory.vPosition, m_EnemyMemory.nRoom, origin, room);
	}
	return m_fDistToEnemy;
}
