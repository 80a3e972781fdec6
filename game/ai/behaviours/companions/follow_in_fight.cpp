// Where he stands while he or his leader fights.
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/companions/follow.h"
#include "game/ai/navigation/search/finding_criteria.h"
#include "game/core/ai_timer.h"
#include "game/core/parties.h"
#include "game/weapons/weapon.h"

static constexpr f32 STEPS = 3000; // of his leader, with which he doesn't go along

// A leader who sidesteps while he shoots stays, too: of several companions, all but the first would lose their places with each of his steps.
// A single one would push him out of a doorway.
bool CTAIBFollow::IsStaying(const CEntity& leader) {
	static constexpr f32 WALKS = 1000; // faster than he pushes his leader when he goes round him
	static constexpr f32 SIDESTEPS = 2500;
	static constexpr f32 SOON = 1; // seconds, in which who runs on has left that place
	if (Distance(leader.origin, m_vLeaderPlace) > SIDESTEPS) {
		m_vLeaderPlace = leader.origin;
		m_fLeaderCame = g_fAITime;
	}
	return VectorLength(leader.m_vVelocity) < WALKS || (g_fAITime - m_fLeaderCame > SOON && FindCompany(leader).count > 0);
}

// Players tell nobody whom they shoot at. So while his leader shoots and he sees no enemy himself, he behaves as if one stood before his leader.
// Otherwise he would stay behind the wall beside his leader's doorway, and think of somebody far away whom he once saw. Only friends help.
bool CTAIBFollow::HelpsLeader(const CEntity& leader) {
	static constexpr f32 AHEAD = 5000, SAME_FIGHT = 2, PAUSE = 2; // seconds
	CMonster* player = leader.m_dwType == ET_PLAYER ? m_Leader.Get()->GetMonster() : nullptr;
	CWeapon* weapon = player && IsFriendParty(i32(m_pActor->m_nParty), i32(player->m_nParty)) ? player->GetCurrentWeapon() : nullptr;
	const QVec3 eyes = player ? player->GetEyePosition() : leader.origin; // on stairs they are just above the upper floor
	const QVec3 ahead = eyes + AngleForward(leader.angles) * AHEAD;
	if (weapon && weapon->IsFiring() && g_fAITime > m_fHelpsUntil - PAUSE && TStrafeMovement::IsLineFree(nullptr, eyes, ahead)) {
		m_vFight = ahead - CHEST;
		m_fHelpsUntil = g_fAITime + SAME_FIGHT + PAUSE;
	}
	CWeapon* own = m_pActor->GetCurrentWeapon();
	return g_fAITime < m_fHelpsUntil && !m_pActor->AIR_LastEnemyTrue() && (m_pActor->m_dwActorSettings & AIAP_ENEMYDETECTOR) && own &&
	       !own->IsMelee();
}

// --- The other companions

const CTAIBFollow* CTAIBFollow::GetFollowing(const CEntity& other) {
	const CBehavior* behavior = other.m_dwType == ET_ACTOR ? static_cast<const CActor&>(other).GetRunningBehavior() : nullptr;
	return behavior && behavior->GetType() == behavior_follow ? static_cast<const CTAIBFollow*>(behavior) : nullptr;
}

// Whom the other one follows, if he does.
const CEntity* CTAIBFollow::FindLeaderOf(const CEntity& other) {
	const CTAIBFollow* following = GetFollowing(other);
	return following ? following->m_Leader.Get() : nullptr;
}

bool CTAIBFollow::HasCompanion(const CMonster& other) const {
	const CEntity* leader = &other != m_pActor ? FindLeaderOf(other) : nullptr;
	return leader && leader == m_Leader.Get();
}

CTAIBFollow::Company CTAIBFollow::FindCompany(const CEntity& leader) const {
	Company company;
	for (i32 slot : g_pAIManager->m_Monsters) {
		const CMonster* monster = g_pAIManager->m_Monsters[slot];
		if (HasCompanion(*monster) && Distance(leader.origin, monster->origin) <= GetDistanceFrom(leader) + STEPS) {
			company.last = monster;
			company.count++;
		}
	}
	return company;
}

// Of two companions, each takes the side on which he is from the other. Of more, those told a side take that one; the others, and who is
// alone, take the nearer side.
bool CTAIBFollow::TakesLeft(const CEntity& leader, const QVec3& left, const Company& others) const {
	if (others.count > 1 && IsBeside()) {
		return m_nReserved16 == LEFT;
	}
	return Dot(left, m_pActor->origin - (others.count == 1 ? others.last->origin : leader.origin)) >= 0;
}

bool CTAIBFollow::IsTaken(const QVec3& place) const {
	static constexpr f32 BODY = 700;
	const CMonster* known[] = {m_pActor, m_Leader.Get()->GetMonster()};
	return LevelDistance(m_pActor->origin, place) > BODY && g_pAIManager->FindMonsterNear(known, 2, place, BODY);
}

// --- His place

// Behind his leader he would neither see nor shoot past him. So he goes to a side of him as seen towards the enemy, and a little ahead,
// wherever his leader looks.
void CTAIBFollow::FindSpotInFight(const CEntity& leader, const QVec3& enemy) {
	static constexpr f32 AHEAD = 0.4f, ASIDE = 0.7f;
	const QEuler line = {0, VectorYaw(enemy - leader.origin), 0};
	const QVec3 left = AngleSideVector(line), ahead = AngleForward(line) * AHEAD;
	const f32 distance = GetDistanceFrom(leader);
	const auto isOpen = [&](const QVec3& side) {
		const QVec3 place = leader.origin + Normalized(side + ahead) * distance;
		return !IsCutOff(leader.origin, place) && CanShoot(place, enemy);
	};
	const Company others = FindCompany(leader);
	const QVec3 nearer = TakesLeft(leader, left, others) ? left : -left;
	const bool isNearerOpen = isOpen(nearer), isOtherOpen = !isNearerOpen && isOpen(-nearer);
	const QVec3 side = others.count == 0 && isOtherOpen ? -nearer : nearer; // his leader may stand beside a gatepost

	// From beyond his leader he goes there in an arc. The straight way would push his leader ahead.
	const QVec3 way = m_pActor->origin - leader.origin, here = Normalized({way.x, 0, way.z}), there = Normalized(side + ahead);
	const bool goesRound = Dot(here, there) < ASIDE;
	const QVec3 place = leader.origin + (goesRound ? Normalized(here + Normalized(here + there)) : there) * distance;

	const bool isShut = goesRound && IsCutOff(leader.origin, place); // by the wall in whose gateway his leader stands
	const bool isCrowded = others.count > 1 && !IsLineFree(m_pActor->origin, enemy);
	ChoosePost(leader, (isNearerOpen || isOtherOpen) && !isShut && !isCrowded, others.count == 0, enemy);
	m_vSpot = m_bPosted ? m_vPost : place;
}

// Players sidestep while they shoot. If he went along with each of their steps he would hardly shoot, and with a rifle never.
// He only leaves for a post when a wall or another companion is before his gun.
bool CTAIBFollow::CanFightFromHere(const CEntity& leader) const {
	static constexpr f32 LINE = 1050, ASIDE = 700; // from his own line of fire, and from his leader's
	static constexpr f32 SIDESTEP = 950;           // instead of LINE, while his leader moves
	static constexpr QVec3 HEAD = {0, 450, 0};     // above his enemy's chest; a wall may hide the one, and a lintel the other
	const QVec3 &here = m_pActor->origin, &enemy = m_pActor->AIR_LastEnemyPos();
	const f32 girth = GetGirth(leader);
	return HasBody(leader) && m_pActor->AIR_LastEnemyTrue() && Distance(here, leader.origin) <= GetDistanceFrom(leader) + STEPS &&
	       PointSegmentDistance(leader.origin, here, enemy) >= (IsStanding(leader) ? LINE : SIDESTEP) + girth &&
	       PointSegmentDistance(here, leader.origin, enemy) >= ASIDE + girth && !IsCutOff(leader.origin, here) &&
	       (CanShoot(here, enemy) || CanShoot(here, enemy + HEAD)) && // his eyes may be above a hedge, and his gun behind it
	       (!m_bPosted || (IsLineFree(here, enemy) && CanShoot(here, enemy)));
}

// Whether his enemy has gone to where his leader, who stands, is before his gun.
bool CTAIBFollow::AimsInVain() const {
	static constexpr f32 SIDESTEP = 1.5f; // seconds in which his leader may be there
	return m_fFought >= 0 && g_fAITime - m_fFought > SIDESTEP && m_pActor->AIR_LastEnemyTrue();
}
