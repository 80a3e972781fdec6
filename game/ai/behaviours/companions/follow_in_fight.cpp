// Which fight he takes part in, and who else follows his leader.
#include <algorithm>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/companions/follow.h"
#include "game/ai/navigation/search/finding_criteria.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/parties.h"
#include "game/weapons/weapon.h"

// A leader who sidesteps while he shoots stays, too: his companions would lose their places with each of his steps.
bool CTAIBFollow::IsStaying(const CEntity& leader) const {
	static constexpr f32 WALKS = 1000; // faster than he pushes his leader when he goes round him
	static constexpr f32 SIDESTEPS = 2500;
	return VectorLength(leader.m_vVelocity - GetDeckSpeed(leader)) < WALKS || Distance(m_vLeader, m_vLeaderPlace) < SIDESTEPS;
}

// Whether an enemy hit him a moment ago. He may have flinched since then.
static bool WasHit(const CActor& actor) {
	static constexpr f32 MOMENT = 1;
	f32 lasts = 0;
	GetAlarmTypeInfo(eatDamage, &lasts, nullptr);
	return actor.m_nAlarmType == eatDamage && actor.m_fAlarmExpiry > g_fAITime + lasts - MOMENT;
}

// Players tell nobody whom they shoot at. So while his leader shoots and he sees no enemy himself, he thinks of whoever is before his
// leader's gun. Otherwise he would stay behind the wall beside his leader's doorway, and think of somebody far away whom he once saw. But
// first he turns to whoever hits him. Only friends help.
bool CTAIBFollow::HelpsLeader(const CEntity& leader) {
	static constexpr f32 SAME_FIGHT = 0.5f, TURN = 2, PAUSE = 3.5f; // seconds
	CMonster* player = leader.m_dwType == ET_PLAYER ? m_Leader.Get()->GetMonster() : nullptr;
	CWeapon* weapon = player && IsFriendParty(i32(m_pActor->m_nParty), i32(player->m_nParty)) ? player->GetCurrentWeapon() : nullptr;
	if (g_fAITime < m_fHelpsUntil && WasHit(*m_pActor)) {
		m_vFight = m_pActor->m_vAlarmPos - CHEST;
		m_fHelpsUntil = g_fAITime + TURN + PAUSE;
	} else if (weapon && weapon->IsFiring() && g_fAITime > m_fHelpsUntil - PAUSE && FindTargetOf(*player)) {
		m_fHelpsUntil = g_fAITime + SAME_FIGHT + PAUSE;
	}
	CWeapon* own = m_pActor->GetCurrentWeapon();
	return g_fAITime < m_fHelpsUntil && !m_pActor->AIR_LastEnemyTrue() && (m_pActor->m_dwActorSettings & AIAP_ENEMYDETECTOR) && own &&
	       !own->IsMelee();
}

// The enemy at whom the player aims, or else a place before him.
bool CTAIBFollow::FindTargetOf(CMonster& player) {
	static constexpr f32 AIMED = 0.99f, AHEAD = 5000;
	const QVec3 eyes = player.GetEyePosition(); // on stairs they are just above the upper floor
	QVec3 forward;
	player.GetForward(forward);
	f32 best = AIMED;
	for (i32 slot : g_pAIManager->m_Monsters) {
		const CMonster& other = *g_pAIManager->m_Monsters[slot];
		const f32 cosine = Dot(Normalized(other.origin + CHEST - eyes), forward);
		if (cosine > best && IsEnemyParty(i32(other.m_nParty), i32(player.m_nParty)) &&
		    TStrafeMovement::IsLineFree(nullptr, eyes, other.origin + CHEST)) {
			best = cosine;
			m_vFight = other.origin;
		}
	}
	if (best == AIMED && TStrafeMovement::IsLineFree(nullptr, eyes, eyes + forward * AHEAD)) {
		m_vFight = eyes + forward * AHEAD - CHEST;
		return true;
	}
	return best > AIMED;
}

// --- The other companions

const CTAIBFollow* CTAIBFollow::GetFollowing(const CEntity& other) {
	const CBehavior* behavior = other.m_dwType == ET_ACTOR ? static_cast<const CActor&>(other).GetRunningBehavior() : nullptr;
	return behavior && behavior->GetType() == behavior_follow ? static_cast<const CTAIBFollow*>(behavior) : nullptr;
}

bool CTAIBFollow::HasCompanion(const CMonster& other) const {
	const CEntity* leader = &other != m_pActor ? CActor::FindLeaderOf(other) : nullptr;
	return leader && leader == m_Leader.Get();
}

bool CTAIBFollow::IsTaken(const QVec3& place) const {
	static constexpr f32 BODY = 700;
	const CMonster* known[] = {m_pActor, m_Leader.Get()->GetMonster()};
	return LevelDistance(m_pActor->origin, place) > BODY && g_pAIManager->FindMonsterNear(known, 2, place, BODY);
}
