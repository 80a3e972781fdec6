// Small questions that several behaviours ask: about the enemy, the actor's weapons, and places.
#include <algorithm>
#include <cmath>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"

// Whether the enemy aims at him or close by. He counts as there for a moment longer.
bool CTAIBaseBehavior::IsOnEnemyFireLine() {
	static constexpr f32 AFTERWARDS = 0.5f;
	if (m_dwFireLineFrame == g_nAIFrame) {
		return m_dwState & AIBS_ONFIRELINE;
	}
	m_dwFireLineFrame = g_nAIFrame;
	if (m_pActor->m_EnemyMemory.m_nEnemyMemoryState == EMS_NONE) {
		SetState(AIBS_ONFIRELINE, false);
		return false;
	}
	if (DoesEnemyAimAtMe()) {
		m_flFireLineUntil = g_fAITime + AFTERWARDS;
	}
	const bool isThere = g_fAITime < m_flFireLineUntil;
	SetState(AIBS_ONFIRELINE, isThere);
	return isThere;
}

bool CTAIBaseBehavior::DoesEnemyAimAtMe() const {
	static constexpr i32 SEEN_WELL = 70;
	static constexpr f32 ROOM = 500;
	if (GetVisibilityToEnemy() <= SEEN_WELL) {
		return false;
	}
	const BBox& body = *m_pActor->GetLocalBox();
	const QVec3 half = (body.max - body.min) / 2;
	QVec3 centre;
	m_pActor->GetCenterOffset(centre);
	const QVec3 way = m_pActor->origin + half - (m_pActor->AIR_LastEnemyPos() + centre);
	const f32 radius = VectorLength(half) + ROOM, distance = VectorLength(way);
	const f32 measured = distance / std::hypot(distance, radius);
	const f32 limit = std::fabs(m_flFireLineCosine) <= 1 ? m_flFireLineCosine : measured;
	return CosineBetween(way, AngleForward(m_pActor->m_EnemyMemory.vFacing)) > limit;
}

bool CTAIBaseBehavior::CanReachEnemyDirectly() {
	static constexpr u32 IN_THE_WAY = ET_AIVISABLE | ET_DESTRUCTIBLE | ET_COMPOSITEPHYSIC;
	static constexpr f32 MOST_OF_THE_WAY = 0.95f;
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	return enemy && CanWalkStraight(enemy->origin, IN_THE_WAY, MOST_OF_THE_WAY);
}

bool CTAIBaseBehavior::AreActorAndEnemyOnNodes() {
	static constexpr u16 ON_GROUND = 0x1;
	const auto isOn = [](const TNavNode* node, const QVec3& point) { return node && node->IsInRadius(point, node->radius); };
	const TEnemyMemory& enemy = m_pActor->m_EnemyMemory;
	if (m_pActor->HasEnemy() && !(enemy.wFlags & ON_GROUND) && !isOn(enemy.pNode, enemy.vPosition)) {
		return false;
	}
	return (m_pActor->m_dwMonsterFlags & MNF_ON_GROUND) || isOn(m_pActor->GetFrameNode(), m_pActor->origin);
}

// Worth a rush. Without a path the gait decides.
bool CTAIBaseBehavior::IsLongRun() {
	static constexpr f32 SHORT = 5000;
	const i32 gait = m_pActor->CalcMoveType();
	if (gait == EMT_MOVE_RUSH || gait == EMT_MOVE_RUSHNOHACK) {
		return true;
	}
	return m_pPath && m_pPath->m_fTotalLength >= SHORT && !(m_pMoveGoal && m_pMoveGoal->IsInRadius(m_pActor->origin, SHORT));
}

bool CTAIBaseBehavior::IsAttackBlockedTooLong() {
	static constexpr f32 TOO_LONG = 1;
	if (!m_pActor->AIR_LastEnemyTrue() || !(m_pActor->m_pAttackBrain->m_dwFlags & ABF_BLOCKED)) {
		m_flAttackBlockedSince = std::numeric_limits<f32>::max();
		return false;
	}
	m_flAttackBlockedSince = std::min(m_flAttackBlockedSince, g_fAITime);
	return g_fAITime - m_flAttackBlockedSince > TOO_LONG;
}

bool CTAIBaseBehavior::HasDamageAlarm() {
	return m_pActor->m_nAlarmType == eatDamage && (m_pActor->m_dwActorState & AISS_ALARM);
}

const CTAIEnemy* CTAIBaseBehavior::GetEnemyRecord() const {
	const CTAIMaster* master = m_pActor->m_pMaster;
	return master && master->m_Enemies.IsUsed(m_pActor->m_nEnemyRecord) ? &master->m_Enemies[m_pActor->m_nEnemyRecord] : nullptr;
}

QVec3 CTAIBaseBehavior::GetDangerPoint() const {
	CTAIMaster* squad = m_pActor->GetMaster();
	if (!squad) {
		return m_pActor->AIR_LastEnemyPos();
	}
	if (squad->m_EnemyCenter.refreshTime < g_fAITime) {
		squad->UpdateEnemyGroupCenter();
	}
	return squad->m_EnemyCenter.pos;
}

i32 CTAIBaseBehavior::GetVisibilityToEnemy() const {
	const CTAIEnemy* enemy = GetEnemyRecord();
	return enemy && m_pActor->m_nMasterSlot >= 0 ? enemy->m_EVis[m_pActor->m_nMasterSlot] : 0;
}

bool CTAIBaseBehavior::KnowsEnemyPlace() const {
	return m_pActor->AIR_LastEnemyNoDoubt() && !m_pActor->m_EnemyMemory.IsFromSquad();
}

bool CTAIBaseBehavior::IsEnemyAtNode() const {
	static constexpr f32 SAME_HEIGHT = 750;
	CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	const TNavNode* node = enemy ? enemy->GetFrameNode() : nullptr;
	return node && std::fabs(std::trunc(enemy->origin.y - node->pos.y)) <= SAME_HEIGHT &&
	       (node->IsInRadius(enemy->origin, 2 * f32(node->radius)) || g_pGroundNodes->IsInStraightReach(*enemy, *node));
}

// By himself: friends and scripts may have told him more than he sees.
bool CTAIBaseBehavior::SeesEnemy() const {
	return m_pActor->AIR_LastEnemyTrue() && m_pActor->AIT_EvalVisibility(m_pActor->AIR_GetEnemyPtr()) != 0;
}

bool CTAIBaseBehavior::IsAttackBusy() {
	return m_pActor->AIR_IsAttackBusy();
}

bool CTAIBaseBehavior::IsEnemyPlayer() const {
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	return enemy && enemy->m_dwType == ET_PLAYER;
}

bool CTAIBaseBehavior::IsEnemyLow() const {
	CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	CMonster* creature = enemy ? enemy->GetMonster() : nullptr;
	return creature && creature->IsBodyLow();
}

bool CTAIBaseBehavior::CanUseWeapon(i32 weapon) const {
	return m_pActor->IsWeaponReady(weapon, 1) || m_pActor->IsWeaponReady(weapon, 2) || m_pActor->IsWeaponReady(weapon, 3);
}

void CTAIBaseBehavior::SetMovePoint(const QVec3& point) {
	m_vMovePoint = point;
	m_flMovePointDistance = std::hypot(point.x - m_pActor->origin.x, point.z - m_pActor->origin.z);
}

// Or passed: then he moves away from it.
bool CTAIBaseBehavior::MovePointApproached(f32 radius) {
	const f32 before = m_flMovePointDistance;
	SetMovePoint(m_vMovePoint);
	return m_flMovePointDistance < radius || m_flMovePointDistance > before + radius / 2;
}

bool CTAIBaseBehavior::CanUseGunAttack() {
	const CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	for (i32 type : {EAT_SUBMACHINE, EAT_RIFLE, EAT_PISTOL}) {
		if (brain.IsTypeReady(type)) {
			return brain.IsTypeEnabled(type);
		}
	}
	return false;
}

bool CTAIBaseBehavior::CanUseGrenadeAttack() {
	const CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	return brain.IsTypeReady(EAT_GRENADE) && brain.IsTypeEnabled(EAT_GRENADE);
}
