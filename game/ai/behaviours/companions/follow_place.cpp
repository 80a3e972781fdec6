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

// Where his leader has lately been, on average.
void CTAIBFollow::NotePlaceOf(const CEntity& leader) {
	static constexpr f32 LAG = 1.5f; // seconds by which the place is behind his leader, who runs on
	static constexpr f32 ELSEWHERE = 10000;
	if (Distance(m_vLeader, m_vLeaderPlace) > ELSEWHERE) { // not yet known, or a script has moved him
		m_fLeaderWalked = m_vLeaderPlace == QVec3{} ? m_fLeaderWalked : g_fAITime;
		m_vLeaderPlace = m_vLeader;
	}
	m_vLeaderPlace += GetDeckSpeed(leader) * g_fAIFrameTime + (m_vLeader - m_vLeaderPlace) * std::min(g_fAIFrameTime / LAG, 1.0f);
}

// His place behind or beside his leader goes by the heading in which that one walks or, once he stands, goes on looking. He follows only one
// such turn: whoever looks about would have his companions run round him with each glance, and whoever keeps an eye on one of them for ever.
// A soldier who speaks to him, or keeps an eye on him, has him before him from the beginning.
void CTAIBFollow::NoteCourseOf(const CEntity& leader) {
	static constexpr f32 SAME = 30, AWAY = 700;
	static constexpr f32 GLANCE = 2;                           // seconds
	const f32 stops = leader.m_dwType == ET_PLAYER ? 0.2f : 1; // seconds after his last step
	const f32 look = leader.angles.heading;
	const auto isAside = [look](f32 heading) { return std::fabs(WrapDegreesSigned(look - heading)) > SAME; };
	if (IsWalking(leader) && Distance(m_vLeader, m_vLeaderPlace) > AWAY) {
		m_fLeaderWalked = g_fAITime;
	}
	if (g_fAITime - m_fLeaderWalked <= stops || !IsPerson(leader)) {
		m_flLeaderCourse = look;
		m_bCameRound = false;
	}
	if (isAside(m_fLeaderLook)) {
		m_fLeaderLook = look;
		m_fLooksSince = g_fAITime;
	}
	const bool isSpokenTo = leader.m_dwType == ET_ACTOR && IsLookedAt(leader);
	if (!m_bCameRound && isAside(m_flLeaderCourse) && g_fAITime - m_fLooksSince > GLANCE && !isSpokenTo) {
		m_flLeaderCourse = look;
		m_bCameRound = true;
	}
}

bool CTAIBFollow::IsLookedAt(const CEntity& leader) const {
	static constexpr f32 AHEAD = 0.3f; // he may still be turning
	const QVec3 way = m_pActor->origin - m_vLeader;
	return IsPerson(leader) && !m_pActor->AIR_GetEnemyPtr() && Dot(AngleForward(leader.angles), Normalized(Horizontal(way))) > AHEAD;
}

QVec3 CTAIBFollow::GetSpot(const CEntity& leader) const {
	const QEuler course = IsPerson(leader) ? QEuler{0, m_flLeaderCourse, 0} : leader.angles;
	const QVec3 left = AngleSideVector(course), back = -AngleForward(course);
	const QVec3 behind = m_pActor->AIR_GetEnemyPtr() ? back * 0.75f : back; // in a fight far enough aside to shoot past him
	const QVec3 ways[] = {back, left, -left, back, Normalized(behind + left), Normalized(behind - left)};
	return m_vLeader + ways[m_nReserved16] * GetDistanceFrom(leader);
}

// Whether another companion goes to that place, too, and rests there or has less far to go. On stairs a place beside their leader is in the
// air, and the same one may be far below it.
bool CTAIBFollow::IsAnothers(const QVec3& place) const {
	static constexpr f32 SAME = 600;
	if (!g_pAIManager) {
		return false;
	}
	for (i32 slot : g_pAIManager->m_Monsters) {
		const CMonster& other = *g_pAIManager->m_Monsters[slot];
		const CTAIBFollow* follower = HasCompanion(other) ? GetFollowing(other) : nullptr;
		const f32 lead = LevelDistance(GetFrameStart(*m_pActor), place) - LevelDistance(GetFrameStart(other), place);
		const bool isNearer = lead > 0 || (lead == 0 && m_pActor->dwNumber > other.dwNumber);
		const bool isAhead = follower && (follower->m_bHolding == m_bHolding ? isNearer : follower->m_bHolding);
		if (isAhead && LevelDistance(place, follower->m_vSpot) < SAME && std::fabs(place.y - follower->m_vSpot.y) < STOREY) {
			return true;
		}
	}
	return false;
}

// Whether the way there leads round the edge of a doorway that his leader fills. He would push against the two for ever.
bool CTAIBFollow::IsBarred(const QVec3& place, const CEntity& leader) const {
	static constexpr f32 ASIDE = 800, BODY = 300;
	const QVec3 &here = m_pActor->origin, &at = m_vLeader;
	if (!HasBody(leader) || LevelDistance(here, at) > FAR || !IsCutOff(here, place) || IsCutOff(at, here)) {
		return false;
	}
	const QVec3 right = Normalized(QVec3{place.z - here.z, 0, here.x - place.x}) * ASIDE;
	const auto leadsPast = [&](const QVec3& step) {
		const bool isThroughHim = PointSegmentDistance(at, here, step) < BODY;
		return !isThroughHim && !IsCutOff(here, step) && !IsCutOff(step, place);
	};
	return !leadsPast(at + right) && !leadsPast(at - right);
}

// Whether the way from one to the other leads through a doorway. Who rests in or beyond it keeps the others out of the room.
bool CTAIBFollow::IsBeyondDoorway(const QVec3& from, const QVec3& to) {
	static constexpr f32 ASIDE = 700;
	const QVec3 right = Normalized(QVec3{to.z - from.z, 0, from.x - to.x}) * ASIDE;
	return IsCutOff(from + right, to + right) && IsCutOff(from - right, to - right);
}

// What his leader stands on, if it may take him away: a boat or a lift.
const CEntity* CTAIBFollow::FindPlatform(const CEntity& leader) {
	const CMonsterShadow* body = GetBody(leader);
	return body && (body->m_dwContacts & SHC_ON_LIFT) ? body->m_nGroundEntity.Get() : nullptr;
}

// Far enough from its edge that nobody slips off.
bool CTAIBFollow::IsAboard(const QVec3& place, const CEntity& platform) const {
	static constexpr f32 EDGE = 400;
	return IsOnPlatform(place + Normalized(place - m_vLeader) * EDGE, platform);
}

// While his leader walks, his place goes along. When that one stops or turns he chooses one, and keeps it. While a boat drives nobody
// steps from the quay over the gap.
void CTAIBFollow::ChoosePlace(const CEntity& leader) {
	static constexpr f32 HOP = 1500;
	const f32 same = HasBody(leader) ? 300 : 1; // nobody stands quite still, but a marker may be carried along
	if (!IsBeside()) {
		ChooseSideBehind(leader);
	}
	const CEntity* platform = FindPlatform(leader);
	const QVec3 usual = GetSpot(leader), &here = m_pActor->origin;
	const QVec3 deck = GetDeckSpeed(*m_pActor) * g_fAIFrameTime; // level
	m_vUsual += deck;
	m_vSpot += deck;
	if (platform && platform == FindPlatform(*m_pActor)) {
		m_vUsual.y = m_vSpot.y = usual.y; // a lift
	}
	if (IsWalking(leader)) {
		m_bChosen = m_bHolding = false;
		m_vSpot = usual;
		return;
	}
	const bool isSame = LevelDistance(usual, m_vUsual) <= same && std::fabs(usual.y - m_vUsual.y) <= HOP;
	const bool isBarred = !m_bHolding && IsBarred(m_vSpot, leader);
	const bool isTaken = isBarred || (!m_bHolding && (IsAnothers(m_vSpot) || m_pActor->AIR_IsPlaceTaken(m_vSpot)));
	const bool mayBoard = m_vLeader.y < std::max(here.y + STOREY, m_fFloor + HOP); // else the lift has gone up without him
	const bool isAboard = platform && IsOnPlatform({m_vSpot.x, m_vLeader.y, m_vSpot.z}, *platform);
	if (m_bChosen && isSame && !isTaken && (!platform || isAboard == mayBoard)) {
		return;
	}
	const QVec3 before = m_vSpot;
	const bool staysBehind = m_bChosen && isSame && isBarred && !platform; // else he would try one side of his leader after the other
	m_bChosen = true;
	m_vUsual = usual;
	m_vSpot = staysBehind ? FindPlaceInLine(leader) : FindPlaceBeside(leader, platform, mayBoard);
	m_bHolding = m_bHolding && Distance(m_vSpot, before) <= same; // without any room he chooses the same one again
	const QVec3 way = m_vSpot - here;
	if (platform && IsUnderWay(leader) && VectorLength(way) < FAR && !IsOnPlatform(here, *platform) && LeadsOverEdge(here, way)) {
		m_vSpot = here;
	}
}

// Whether there is a boat or lift, on which he would be taken away from his leader ashore.
static bool IsOnLift(const QVec3& place) {
	static constexpr f32 KNEE = 500;
	CEntity* ground = TEntityRef::At(CTAIBFollow::TraceDown(place + QVec3{0, KNEE, 0}, 2 * KNEE, ET_CUSTOM).entity).Get();
	CPhysicShadow* body = ground && ground->m_dwType == ET_CUSTOM ? ground->GetMover() : nullptr;
	return body && body->IsLift();
}

// Whether he can stand there: aboard his leader's platform, or on the ground, but not under it. The centre is his leader's place, at the height
// at which he looks.
bool CTAIBFollow::IsFree(const QVec3& place, const QVec3& centre, const CEntity& leader, const CEntity* platform, bool aboard) const {
	static constexpr f32 CLEAR = 400; // of a lift that comes down, or leaves
	if (IsAnothers(place)) {
		return false;
	}
	if (platform && aboard) {
		return IsAboard(place, *platform);
	}
	const QVec3 aside = Normalized(place - centre) * CLEAR, edge = place - aside;
	const bool isAtLift =
		platform ? IsOnPlatform({edge.x, m_vLeader.y, edge.z}, *platform) : IsOnLift(place + aside) && !IsOnLift(m_vLeader);
	const bool isVehicle = leader.m_dwType == ET_TECHNICS; // nobody steps out of its middle
	return !isAtLift && !IsCutOff(centre, place) && (isVehicle || CanStandAt(*m_pActor, place, centre)) && !IsBarred(place, leader);
}

// Beside a leader on stairs or before them the ground is a few steps higher or lower.
static QVec3 GetGroundAt(const QVec3& place) {
	static constexpr f32 HEIGHT = 900;
	const TraceResult ground = CTAIBFollow::TraceDown(place + QVec3{0, HEIGHT, 0}, 2 * HEIGHT, ET_CUSTOM);
	return ground.startSolid || ground.fraction == 1 ? place : ground.end;
}

// Whether there is a ledge between the two, as at the bank of a ditch.
static bool IsAcrossEdge(const QVec3& from, const QVec3& to) {
	static constexpr QVec3 NODE = {0, NODE_HEIGHT, 0};
	return IsLedgeBetween(from, to + NODE) || IsLedgeBetween(to, from + NODE);
}

// His usual place, or where he stands, or else the nearest one beside his leader. Behind one who has just gone on board is the quay, and the
// boat would leave without his companions. If that has no room they wait before it, each in a place of his own.
QVec3 CTAIBFollow::FindPlaceBeside(const CEntity& leader, const CEntity* platform, bool aboard) const {
	static constexpr f32 IN_LINE = 5000, TOO_CLOSE = 10000, OUTSIDE = 20000; // only where there is no room beside each other
	static constexpr f32 ROUND = 8000;                                       // the way down a steep bank may be long
	const QVec3& here = m_pActor->origin;
	const bool waits = platform && !aboard;
	const QVec3 centre = {m_vLeader.x, waits ? here.y : m_vLeader.y, m_vLeader.z};
	const auto isFree = [&](const QVec3& place) { return IsFree(place, centre, leader, platform, aboard); };
	const bool isExact = !HasBody(leader); // a marker is often close to a wall, and he is wanted just there
	const auto groundAt = [&](const QVec3& place) { return isExact || platform ? place : GetGroundAt(place); };
	const QVec3 usual = groundAt(m_vUsual);
	if (isExact ? !IsAnothers(usual) : isFree(usual) && !IsBeyondDoorway(centre, usual) && !IsAcrossEdge(centre, usual)) {
		return usual;
	}
	const QVec3 ahead = AngleForward(leader.angles);
	const bool isGuard = IsBeside() && !IsAnothers(m_vUsual); // a wall is there: he stays on that side if he can
	const QVec3 from = isGuard ? m_vUsual : here;
	const f32 shyness = isGuard ? 1 : 3, turn = isGuard ? 22.5f : 45; // about his leader's eyes, and between two places
	QVec3 best = waits ? here : m_vUsual;
	f32 least = std::numeric_limits<f32>::max();
	const auto consider = [&](const QVec3& level, f32 cost) {
		const QVec3 place = groundAt(level);
		cost += LevelDistance(from, place) + shyness * std::max(0.0f, Dot(place - centre, ahead));
		if (cost < least && isFree(place)) {
			cost += std::fabs(place.y - here.y) < GetStepHeight() || CanLeavePath(place) ? 0 : ROUND;
			cost += IsAcrossEdge(centre, place) ? ROUND : 0;
			cost += IsBeyondDoorway(centre, place) ? OUTSIDE : 0;
			best = cost < least ? place : best;
			least = std::min(cost, least);
		}
	};
	const f32 distance = GetDistanceFrom(leader), now = LevelDistance(here, centre);
	if (now >= CLOSEST && now <= distance + FAR) {
		consider(here, now <= distance + NEAR ? 0 : IN_LINE);
	}
	for (f32 aside = 0; aside < 360; aside += turn) {
		const QVec3 way = AngleForward({0, leader.angles.heading + aside, 0});
		consider(centre + way * distance, 0);
		consider(centre + way * (distance + CLOSEST), CLOSEST);
		consider(centre + way * CLOSEST, TOO_CLOSE);
	}
	if (least < std::numeric_limits<f32>::max() || waits) {
		return best;
	}
	if (platform) {
		return FindPlaceBeside(leader, platform, false);
	}
	return now <= distance + FAR ? FindPlaceInLine(leader) : best;
}

// Where there is no room beside his leader, as on narrow stairs, he waits where he is, or behind the others if he is among them.
QVec3 CTAIBFollow::FindPlaceInLine(const CEntity& leader) const {
	static constexpr f32 STRIDE = 300;
	static constexpr f32 HIGH = 1700; // a little farther down he would be cut off, and try to go on for ever
	static constexpr QVec3 RISE = {0, 600, 0}, DROP = {0, 900, 0};
	const QVec3 &here = m_pActor->origin, back = Normalized(here - m_vLeader);
	for (f32 way = 0; way < 2 * CLOSEST; way += STRIDE) {
		const QVec3 step = here + back * way, place = NavTrace(step + RISE, step - DROP, {}, GROUND_MASK).end;
		const bool isInSight = std::fabs(place.y - m_vLeader.y) < HIGH && !IsCutOff(m_vLeader, place);
		if (isInSight && !IsAnothers(place) && !m_pActor->AIR_IsPlaceTaken(place) && CanStepFrom(here, place)) {
			return place;
		}
	}
	return m_vUsual;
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
		m_nReserved16 = IsStanding(leader) ? m_nReserved16 : BEHIND;
	} else if (PointSegmentDistance(m_vLeader, GetSpot(leader), danger) < std::min(WIDTH, m_fFollowDistance / 2)) {
		m_nReserved16 = Dot(danger - m_vLeader, AngleSideVector(leader.angles)) > 0 ? BEHIND_LEFT : BEHIND_RIGHT;
	}
}
