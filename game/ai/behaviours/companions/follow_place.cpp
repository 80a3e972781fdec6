// Where his place beside or behind his leader is.
#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/companions/follow.h"
#include "game/ai/behaviours/move/way_round_people.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/ai_timer.h"
#include "game/creatures/vehicles/technics.h"
#include "game/physics/shadows/monster_shadow.h"

f32 CTAIBFollow::GetDistance() const {
	return LevelDistance(m_pActor->origin, m_vSpot);
}

// Whether a wall or a floor is between the two places. The edge of a doorway and a wall with a window would hold him up, too.
bool CTAIBFollow::IsCutOff(const QVec3& from, const QVec3& to) {
	static constexpr f32 STOREY = 1900; // on stairs the two are nearer in height
	static constexpr BBox BODY = {{-250, 800, -250}, {250, 1300, 250}};
	const TraceResult way = NavTrace(from, to, BODY, GROUND_MASK);
	return !way.startSolid && (way.fraction < 1 || std::fabs(from.y - to.y) > STOREY);
}

// Round a vehicle there has to be more room than round a person.
f32 CTAIBFollow::GetGirth(const CEntity& leader) {
	static constexpr f32 PERSON = 300;
	const BBox& box = leader.localBox;
	return leader.m_dwType == ET_TECHNICS ? std::max(box.max.x, box.max.z) - PERSON : 0;
}

f32 CTAIBFollow::GetDistanceFrom(const CEntity& leader) const {
	const f32 girth = GetGirth(leader);
	return girth > 0 ? std::max(m_fFollowDistance, CLOSEST + girth) : m_fFollowDistance;
}

// How far his leader has turned since he stopped.
void CTAIBFollow::NoteTurnsOf(const CEntity& leader) {
	static constexpr f32 SWAYS = 30;
	const f32 stops = leader.m_dwType == ET_PLAYER ? 0 : 1; // seconds after his last step
	if (!IsStanding(leader)) {
		m_fLeaderWalked = g_fAITime;
	}
	const bool hasStopped = g_fAITime - m_fLeaderWalked > stops;
	const f32 heading = VectorYaw(AngleForward(leader.angles)), turn = std::fabs(WrapDegreesSigned(heading - m_fLeaderHeading));
	if (!hasStopped || turn > SWAYS) {
		m_fLeaderTurned = hasStopped ? m_fLeaderTurned + turn : 0;
		m_fLeaderHeading = heading;
	}
}

// Who speaks to him, or keeps an eye on him, turns with him. His place behind or beside him would turn, too, and he would circle about him
// for ever. A soldier who only stops, or stands guard, looks ahead; a player may turn round once for other reasons.
bool CTAIBFollow::IsLookedAt(const CEntity& leader) const {
	static constexpr f32 ONCE = 200;
	static constexpr f32 AHEAD = 0.3f; // he may still be turning
	const QVec3 way = m_pActor->origin - leader.origin;
	return (leader.m_dwType & (ET_ACTOR | ET_PLAYER)) && m_fLeaderTurned > (leader.m_dwType == ET_PLAYER ? ONCE : 0) &&
	       !m_pActor->AIR_GetEnemyPtr() && Dot(AngleForward(leader.angles), Normalized({way.x, 0, way.z})) > AHEAD;
}

// On the side from which he comes.
QVec3 CTAIBFollow::GetNearestSpot(const CEntity& leader) const {
	const QVec3 way = m_pActor->origin - leader.origin;
	return leader.origin + Normalized({way.x, 0, way.z}) * GetDistanceFrom(leader);
}

QVec3 CTAIBFollow::GetSpot(const CEntity& leader) const {
	if (IsLookedAt(leader)) {
		return GetNearestSpot(leader);
	}
	const QVec3 left = AngleSideVector(leader.angles), back = -AngleForward(leader.angles);
	const QVec3 behind = m_pActor->AIR_GetEnemyPtr() ? back * 0.75f : back; // in a fight far enough aside to shoot past him
	const QVec3 ways[] = {back, left, -left, back, Normalized(behind + left), Normalized(behind - left)};
	return leader.origin + ways[m_nReserved16] * GetDistanceFrom(leader);
}

// The nearest one of the companions who go to that place, too, and have less far to go.
const CTAIBFollow* CTAIBFollow::FindNextInLine(const QVec3& place, f32 room) const {
	const CTAIBFollow* next = nullptr;
	if (!g_pAIManager) {
		return next;
	}
	f32 least = std::numeric_limits<f32>::max();
	for (i32 slot : g_pAIManager->m_Monsters) {
		const CMonster& other = *g_pAIManager->m_Monsters[slot];
		const CTAIBFollow* follower = HasCompanion(other) ? GetFollowing(other) : nullptr;
		const f32 distance = Distance(m_pActor->origin, other.origin);
		const f32 lead = LevelDistance(m_pActor->origin, place) - LevelDistance(other.origin, place);
		const bool isAhead = lead > 0 || (lead == 0 && m_pActor->dwNumber > other.dwNumber);
		if (follower && isAhead && distance < least && Distance(place, follower->m_vSpot) < room) {
			next = follower;
			least = distance;
		}
	}
	return next;
}

// Behind a leader who stands, the second and third companion stand beside the first, and the others behind him.
void CTAIBFollow::SpreadOut(const CEntity& leader) {
	if (!FindNextInLine(GetSpot(leader))) {
		return;
	}
	for (Side side : {BEHIND, BEHIND_LEFT, BEHIND_RIGHT}) {
		m_nReserved16 = side;
		const QVec3 place = GetSpot(leader);
		if (LevelDistance(m_pActor->origin, place) <= FAR && !FindNextInLine(place) && !IsCutOff(leader.origin, place) &&
		    !IsInTheAir(place)) {
			m_bHolding = false;
			return;
		}
	}
	m_nReserved16 = BEHIND;
}

// What his leader stands on, if it may take him away: a boat or a lift. Who only walks over a drawbridge is followed as elsewhere.
const CEntity* CTAIBFollow::FindPlatform(const CEntity& leader) {
	static constexpr f32 WALKS = 100;
	const CMonsterShadow* body = HasBody(leader) ? static_cast<const CMonster&>(leader).m_pShadow : nullptr;
	const bool stays = std::hypot(leader.m_vVelocity.x, leader.m_vVelocity.z) < WALKS || GetDeckSpeed(leader) != QVec3{};
	return body && (body->m_dwContacts & SHC_ON_LIFT) && stays ? body->m_nGroundEntity.Get() : nullptr;
}

// His place, or where he stands, or else the nearest one beside his leader.
template <class Condition>
void CTAIBFollow::TakeFreePlace(const CEntity& leader, const QVec3& place, Condition isFree) {
	const f32 distance = GetDistanceFrom(leader), now = LevelDistance(m_pActor->origin, leader.origin);
	m_vSpot = place;
	if (isFree(place)) {
		return;
	}
	if (m_eState == WAIT && now >= CLOSEST && now <= distance + NEAR && isFree(m_pActor->origin)) {
		m_vSpot = m_pActor->origin;
		return;
	}
	const QVec3 left = AngleSideVector(leader.angles), back = -AngleForward(leader.angles);
	const QVec3 ways[] = {left, -left, back, -back, Normalized(back + left), Normalized(back - left)};
	f32 least = std::numeric_limits<f32>::max();
	for (f32 away : {distance, CLOSEST, distance + CLOSEST}) {
		for (const QVec3& way : ways) {
			const QVec3 other = leader.origin + way * away;
			const f32 steps = LevelDistance(m_pActor->origin, other);
			if (steps < least && isFree(other)) {
				m_vSpot = other;
				least = steps;
			}
		}
	}
}

// Behind a leader who has just gone on board is the quay, and the boat would leave without his companions. So they come on board, too, and
// stay there. While it moves nobody steps from the quay over the gap.
void CTAIBFollow::StayAboard(const CEntity& leader, const CEntity& platform) {
	static constexpr f32 EDGE = 400; // as far from there nobody slips off
	TakeFreePlace(leader, GetSpot(leader), [&](const QVec3& place) {
		return IsOnPlatform(place + Normalized(place - leader.origin) * EDGE, platform) && !FindNextInLine(place);
	});
	const QVec3 &here = m_pActor->origin, way = m_vSpot - here;
	if (GetDeckSpeed(leader) != QVec3{} && VectorLength(way) < FAR && !IsOnPlatform(here, platform) && LeadsOverEdge(here, way)) {
		m_vSpot = here;
	}
}

// Behind a leader who stands may be a wall, or somebody who stays there. He would come to rest inside one of the two.
void CTAIBFollow::StandBeside(const CEntity& leader) {
	const QVec3 place = GetSpot(leader);
	const bool stays = (leader.m_dwType & (ET_ACTOR | ET_PLAYER)) && IsStanding(leader) && !m_pActor->AIR_GetEnemyPtr();
	if (!stays || (FindNextInLine(place) && CanStepFrom(leader.origin, place))) {
		m_vSpot = place;
		return;
	}
	static constexpr f32 ROOM = 700;
	const auto isFree = [&](const QVec3& spot) { return CanStandAt(*m_pActor, spot, leader.origin) && !FindNextInLine(spot, ROOM); };
	const QVec3 left = AngleSideVector(leader.angles), side = Dot(m_pActor->origin - leader.origin, left) < 0 ? -left : left;
	const bool isPlayer = leader.m_dwType == ET_PLAYER; // he would stand before that one's gun
	const QVec3 other = isPlayer ? leader.origin + side * GetDistanceFrom(leader) : GetNearestSpot(leader);
	TakeFreePlace(leader, isFree(place) ? place : other, isFree);
}

// Straight behind his leader, or a little aside when there is an enemy or an alarm ahead: in a doorway he would never see past him.
void CTAIBFollow::ChooseSideBehind(const CEntity& leader) {
	static constexpr f32 WIDTH = 450;
	static constexpr f32 PEEK = 1; // seconds in which a leader looks out of a doorway, and steps back
	if (IsStanding(leader)) {
		m_fLeaderStood = g_fAITime;
	}
	QVec3 danger = m_pActor->AIR_LastEnemyPos();
	i32 kind = 0;
	if (!m_pActor->AIR_GetEnemyPtr() && (g_fAITime - m_fLeaderStood > PEEK || !m_pActor->AIR_AlarmInFrame(danger, kind))) {
		if (IsStanding(leader)) {
			SpreadOut(leader);
		} else {
			m_nReserved16 = BEHIND;
		}
	} else if (PointSegmentDistance(leader.origin, GetSpot(leader), danger) < std::min(WIDTH, m_fFollowDistance / 2)) {
		m_nReserved16 = Dot(danger - leader.origin, AngleSideVector(leader.angles)) > 0 ? BEHIND_LEFT : BEHIND_RIGHT;
	}
}
