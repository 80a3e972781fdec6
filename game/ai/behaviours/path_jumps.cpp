// How an actor jumps on his path: over links that ask for it, and at random on long straight ways.
#include <algorithm>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_records.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"

// From standing, or before he has come to the gap, he would leap too short. On the other side he doesn't leap again, but he does out of a
// ditch.
static bool LeapsNow(const CActor& actor, const TNavNode& from, const TNavNode& to) {
	static constexpr f32 STANDING = 700, IN_A_DITCH = 700, FRAMES = 3; // until he is in the air
	const QVec3 &here = actor.origin, takeoff = here + actor.m_vVelocity * (FRAMES * g_fAIFrameTime);
	const bool isAtGap = Dot(takeoff - from.pos, to.pos - from.pos) > 0 && Distance(here, from.pos) < Distance(here, to.pos);
	return (isAtGap && VectorLength(actor.m_vVelocity) > STANDING) || to.pos.y > here.y + IN_A_DITCH;
}

void CTAIBaseBehavior::UpdateJumps() {
	static constexpr f32 LEAP = 2000;
	if (!(m_pActor->m_dwActorSettings & AIAP_ALLOWJUMP)) {
		return;
	}
	if (m_pLink && (m_pLink->flags & NLF_JUMP)) {
		if (GetTurnLeft() <= MOST_TURN_TO_LEAP && m_pPrevious && LeapsNow(*m_pActor, *m_pPrevious, *m_pCurrent)) {
			DoJump();
		}
		return;
	}
	if (!m_pPath || !m_pLink || !m_pCurrent || !m_pPrevious || !(m_dwState & AIBS_JUMPALLOWED) || !m_pActor->AIR_CanJump() ||
	    m_pCurrent->flags & NNF_EXACT || LeadsToSteps(*m_pCurrent)) {
		return;
	}
	if (m_eMoveDir != emdForward) {
		return; // a leap leads to where he looks, off his way and perhaps to his enemy
	}
	const bool isRested = m_flNextJumpTime < g_fAITime;
	const bool wants = WantsToJump();
	if (m_nJumpRun == 0 && isRested && m_pPath->m_fTotalLength - m_pPath->m_fTravelled > 2500 + 1000 * RandomShare()) {
		BeginJumpRun();
	}
	const QVec3 landing = m_pActor->origin + m_pActor->m_vForward * LEAP;
	if ((m_nJumpRun > 0 || (wants && isRested)) && !IsInTheAir(landing)) {
		DoJump();
	}
}

bool CTAIBaseBehavior::WantsToJump() {
	static constexpr f32 HIGH = 300, SHORT_LINK = 700, STRAIGHT = 7;
	const bool isHigh = m_pCurrent->pos.y > m_pActor->origin.y + HIGH;
	if (!isHigh && (Random() < 16384 || m_pPath->m_nCursor < 3 || m_pPath->m_nCount < 4 || m_pPath->m_nCount - m_pPath->m_nCursor < 2 ||
	                m_pLink->length < SHORT_LINK)) {
		return false;
	}
	return GetTurnLeft() <= STRAIGHT;
}

// Makes several jumps in a row, as long as the nodes are ahead of him.
void CTAIBaseBehavior::BeginJumpRun() {
	static constexpr f32 AHEAD = 0.9f;
	const i32 most = m_pPath->m_nCount - m_pPath->m_nCursor - 1;
	if (most < 2) {
		return;
	}
	const i32 limit = std::min(most, 7 + Random() % 3);
	const QVec3& origin = m_pActor->origin;
	i32 count = 0;
	while (count < limit) {
		const TNavNode& node = *m_pPath->m_ppNodes[m_pPath->m_nCursor + count];
		if ((node.flags & NNF_EXACT) || CosineBetween(node.pos - origin, m_pCurrent->pos - origin) < AHEAD) {
			break;
		}
		count++;
	}
	m_nJumpRun = count >= 2 ? count : 0;
}

void CTAIBaseBehavior::DoJump() {
	m_pActor->AIC_Jump();
	m_flNextJumpTime = g_fAITime + 2 + 3 * RandomShare();
	if (m_nJumpRun > 0 && --m_nJumpRun == 0) {
		m_flNextJumpTime = g_fAITime + 4 + 4 * RandomShare();
	}
}
