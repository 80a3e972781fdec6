// How an actor gets on by lifts, boats and drawbridges, for which he may have to wait.
#include <algorithm>
#include <cmath>

#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "engine/world.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/ai_timer.h"
#include "game/physics/shadows/monster_shadow.h"

static constexpr u8 SHUNNED = 255; // a detour of so many times its length is better than the link

// Only lifts have such steep links.
bool CTAIBaseBehavior::LeadsUpByLift(const TNavNode& from, const TNavNode& to) {
	static constexpr f32 STEEPEST_SLOPE = 45;
	const TNavLink* link = VectorPitch(to.pos - from.pos) > STEEPEST_SLOPE ? from.FindLink(to.id) : nullptr;
	return link && (link->flags & NLF_COOL) && !(link->flags & (NLF_CLIMB | NLF_JUMP));
}

bool CTAIBaseBehavior::IsCarriedByLift() const {
	static constexpr f32 BOBS = 150; // as a boat does
	return m_pActor->m_pShadow && std::fabs(m_pActor->m_pShadow->GetLiftRise()) > BOBS;
}

// The node on a lift, on which he waits until that has taken him to the height of the next one, or down to this one.
const TNavNode* CTAIBaseBehavior::GetLiftNode() const {
	static constexpr f32 STEP = 400;
	if (!m_pLink || !m_pPrevious) {
		return nullptr;
	}
	const f32 rise = m_pCurrent->pos.y - NODE_HEIGHT - m_pActor->origin.y;
	if (rise > STEP && LeadsUpByLift(*m_pPrevious, *m_pCurrent)) {
		return m_pPrevious;
	}
	return rise < -STEP && LeadsUpByLift(*m_pCurrent, *m_pPrevious) ? m_pCurrent : nullptr;
}

// Perhaps nobody starts it. Once somebody has found that out, the others soon look for another way, too. While it carries him, he can wait.
void CTAIBaseBehavior::WaitForLift() {
	static constexpr f32 PATIENCE = 15, SHORT = 3, CARRIES = 300;
	UpdateNodeTime();
	const bool isCarried = IsCarriedByLift() || Distance(m_pActor->origin, m_pActor->m_vFrameStartOrigin) > CARRIES * g_fAIFrameTime;
	m_flLiftWait = isCarried ? 0 : m_flLiftWait + g_fAIFrameTime;
	const bool leadsDown = LeadsUpByLift(*m_pCurrent, *m_pPrevious); // then they shun it anyway
	if (m_flLiftWait > (leadsDown || !IsShunned(*m_pLink) ? PATIENCE : SHORT)) {
		m_flLiftWait = 0;
		ShunLift();
	}
}

// Whether he has come to a gap that a boat, lift or drawbridge is to close. He may always walk down from a ledge, and step over a chink,
// such as the one between a quay and a boat that lies there.
bool CTAIBaseBehavior::IsPlatformAway() const {
	static constexpr f32 AHEAD = 700, STEP = 100, CHINK = 800, LEDGE = 600, HIGHER = 500;
	if (!m_pLink || !m_pPrevious || (m_pLink->flags & (NLF_COOL | NLF_CLIMB | NLF_JUMP)) != NLF_COOL) {
		return false;
	}
	const QVec3 &here = m_pActor->origin, &next = m_pCurrent->pos, onLink = GetPlaceOnLink(here);
	if (LeadsUpByLift(*m_pCurrent, *m_pPrevious)) {
		return IsInTheAir({next.x, here.y + HIGHER, next.z}); // a lift that sinks is soon too low to step onto
	}
	const f32 left = std::max(LevelDistance(onLink, next), 1.0f);
	const auto isGap = [&](f32 ahead) {
		const f32 share = std::min(ahead / left, 1.0f);
		const QVec3 place = onLink + (next - onLink) * share;
		return IsInTheAir({place.x, here.y + (next.y - here.y) * share, place.z}); // a gangway may be steep
	};
	f32 edge = 0;
	while (edge < AHEAD && !isGap(edge)) {
		edge += STEP;
	}
	return isGap(edge) && isGap(edge + CHINK) && (next.y > here.y - LEDGE || IsInTheAir(next));
}

bool CTAIBaseBehavior::IsShunned(const TNavLink& link) {
	return link.badCount == SHUNNED;
}

// Everybody takes another way from now on, if there is one.
void CTAIBaseBehavior::ShunLift() {
	m_pLink->badCount = SHUNNED;
	SetState(AIBS_REPATH, true);
}

// Beside a wagon he hops off, as it may never stop, but he doesn't wade ashore from a boat.
static bool IsDeepOrWet(const QVec3& place) {
	static constexpr QVec3 DROP = {0, 1350, 0}, DEEPER = {0, 450, 0};
	return IsInTheAir(place) && (NavTrace(place, place - DROP, {}, TRACE_WATER_SURFACES).fraction < 1 || IsInTheAir(place - DEEPER));
}

bool CTAIBaseBehavior::LeadsOffMovingDeck(const QVec3& place) const {
	static constexpr f32 AHEAD = 700; // nearer to the bank he steps over the gap
	const QVec3 &here = m_pActor->origin, way = Horizontal(place - here);
	return m_pActor->m_pShadow && m_pActor->m_pShadow->IsUnderWay() &&
	       IsDeepOrWet(here + Normalized(way) * std::min(VectorLength(way), AHEAD));
}

// From the height at which he boarded late, or has got his order, he would step over its edge. Above he looks for his way again. But he hops
// off a lift that has just begun to take him away from his goal. From a boat that has cast off he would step into the water.
bool CTAIBaseBehavior::StaysOnMovingLift() {
	static constexpr f32 STEP = 400, HOP = 900;
	const bool isCarried = IsCarriedByLift();
	const f32 feet = m_pActor->origin.y + NODE_HEIGHT, height = feet - m_pCurrent->pos.y;
	const bool isTakenAway = isCarried && m_pMoveGoal && m_pMoveGoal->pos.y < feet && m_pActor->m_pShadow->GetLiftRise() > 0;
	const bool isTooHigh = height < -STEP || height > (isTakenAway ? HOP : STEP);
	const bool stays = isCarried ? isTooHigh : LeadsOffMovingDeck(m_pCurrent->pos);
	if (stays) {
		UpdateNodeTime();
		m_nWayOut = isCarried ? m_nWayOut : NO_NODE; // on the other bank he doesn't go back to it
		SetState(AIBS_REPATH, true);
	}
	return stays;
}

// Whether the lift for which he waits below comes down, not one that turns round and takes him down again. It would press him into the ground,
// so he first needs a way out of its shaft, unless he is beside it.
bool CTAIBaseBehavior::IsLiftComingDown(const TNavNode*& wayOut) const {
	static constexpr f32 BODY = 600, STEP = 400;
	const TNavNode *next = GetNextNode(), *lift = GetLiftNode(), *stop = lift == m_pPrevious ? lift : nullptr;
	if (stop) {
		next = m_pCurrent;
	} else if (next && LeadsUpByLift(*m_pCurrent, *next)) {
		stop = m_pCurrent;
	}
	CEntity* above = stop ? FindSinkingLift(stop->pos, next->pos.y) : nullptr;
	if (!above || m_pActor->origin.y > above->GetWorldBoxCached()->min.y) {
		return false;
	}
	const BBox& box = *above->GetWorldBoxCached();
	const auto isUnder = [&box](const QVec3& place, f32 body) {
		return place.x > box.min.x - body && place.x < box.max.x + body && place.z > box.min.z - body && place.z < box.max.z + body;
	};
	wayOut = nullptr;
	for (i32 i = 0; i < stop->linkCount && isUnder(m_pActor->origin, BODY); i++) {
		const TNavNode& node = g_pGroundNodes->nodes[stop->links[i].target];
		const auto getWay = [&](const TNavNode& to) { return LevelDistance(m_pActor->origin, to.pos); };
		if (std::fabs(node.pos.y - stop->pos.y) < STEP && !isUnder(node.pos, 0) && (!wayOut || getWay(node) < getWay(*wayOut))) {
			wayOut = &node;
		}
	}
	return true;
}
