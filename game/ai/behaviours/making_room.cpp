// How an actor gets past somebody in a narrow place, for example between two doors.
//
// Elsewhere his feelers lead him round others. Here he walks beside the middle of the link while somebody comes towards him or
// stands there, as far as the width of the link allows. When two actors meet, each steps to his right, by half of the distance
// that they need.
#include <algorithm>
#include <cmath>

#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_records.h"
#include "game/ai/navigation/obstacles/nav_trace.h"

namespace {
// Measures places along a link, and from its middle to the right.
class LinkView {
public:
	LinkView(const QVec3& from, const QVec3& to) : m_vFrom(from), m_vAlong(Normalized(QVec3{to.x - from.x, 0, to.z - from.z})) {}
	f32 Along(const QVec3& point) const { return Dot(point - m_vFrom, m_vAlong); }
	f32 Aside(const QVec3& point) const { return Dot(point - m_vFrom, Right()); }
	bool LeadsLike(const QVec3& velocity) const { return Dot(velocity, m_vAlong) > 0; }
	QVec3 Right() const { return {m_vAlong.z, 0, -m_vAlong.x}; }
	const QVec3& Ahead() const { return m_vAlong; }

private:
	QVec3 m_vFrom, m_vAlong;
};
} // namespace

static f32 GetWidth(CMonster& creature) {
	const BBox& box = *creature.GetLocalBox();
	return box.max.x - box.min.x;
}

// The distance between their middles at which they just don't touch.
static f32 GetDistanceBeside(CMonster& one, CMonster& other) {
	static constexpr f32 GAP = 40;
	return (GetWidth(one) + GetWidth(other)) / 2 + GAP;
}

// The nearest creature on the link that stands or comes towards him, including one that he has just passed. Creatures that go
// the same way don't hinder him.
static CMonster* FindOncoming(CActor& actor, const LinkView& link) {
	static constexpr f32 FAR = 3000, SAME_FLOOR = 1000;
	CMonster* found = nullptr;
	f32 nearest = FAR;
	for (i32 slot : g_pAIManager->m_Monsters) {
		CMonster& other = *g_pAIManager->m_Monsters[slot];
		const f32 distance = std::fabs(link.Along(other.origin) - link.Along(actor.origin));
		if (distance < nearest && &other != &actor && &other != actor.AIR_GetEnemyPtr() && !link.LeadsLike(other.m_vVelocity) &&
		    std::fabs(link.Aside(other.origin)) < GetDistanceBeside(actor, other) &&
		    std::fabs(other.origin.y - actor.origin.y) < SAME_FLOOR) {
			nearest = distance;
			found = &other;
		}
	}
	return found;
}

static constexpr f32 GROUND_STEP = 500;

// Moves the place up or down to the ground, as on stairs; false when there is none near.
static bool FindGround(QVec3& place) {
	const QVec3 step = {0, GROUND_STEP, 0};
	const TraceResult ground = NavTrace(place + step, place - step, {}, GROUND_MASK);
	place.y += ground.startSolid ? GROUND_STEP : GROUND_STEP * (1 - 2 * ground.fraction);
	return ground.startSolid || ground.fraction < 1;
}

// The width of a link only says how far its walls are apart, and a bridge has no walls. So he tests the ground beside his way,
// as far ahead as he needs to get back to the middle.
static bool HasGroundAside(const QVec3& origin, const LinkView& link, f32 aside) {
	static constexpr f32 WAY_BACK = 2; // for each step aside
	QVec3 place = origin + link.Right() * (aside - link.Aside(origin));
	bool hasGround = FindGround(place);
	for (f32 left = WAY_BACK * std::fabs(aside); hasGround && left > 0; left -= GROUND_STEP) {
		place += link.Ahead() * std::min(left, GROUND_STEP);
		hasGround = FindGround(place);
	}
	return hasGround;
}

QVec3 CTAIBaseBehavior::MakeRoom() {
	static constexpr f32 ABOUT_AHEAD = 40;
	static constexpr f32 NEAR_NODE = 1300; // too near to return to the middle before it without stopping to turn
	CActor& actor = *m_pActor;
	const bool hasWidth = m_pPrevious && m_pCurrent && m_pLink && !(m_pLink->flags & NLF_COOL);
	const f32 room = hasWidth ? (f32(m_pLink->passableWidth) - GetWidth(actor)) / 2 : 0;
	if (room <= 0 || !g_pAIManager) {
		return {};
	}
	const LinkView link(m_pPrevious->pos, m_pCurrent->pos);
	CMonster* other = FindOncoming(actor, link);
	if (!other) {
		return {};
	}
	const f32 own = link.Aside(actor.origin), theirs = link.Aside(other->origin), beside = GetDistanceBeside(actor, *other);
	f32 aside = theirs > own + ABOUT_AHEAD ? theirs - beside : theirs + beside;
	if (link.Along(actor.origin) - link.Along(other->origin) > beside) { // they have passed each other
		aside = link.Along(m_pCurrent->pos) - link.Along(actor.origin) < NEAR_NODE ? own : own / 2;
	}
	aside = std::clamp(aside, -room, room);
	return HasGroundAside(actor.origin, link, aside) ? link.Right() * aside : QVec3{};
}
