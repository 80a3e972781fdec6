#include "game/ai/squads/cover_search.h"

#include <algorithm>

#include "game/ai/actor/actor.h"
#include "game/ai/navigation/search/tactic_angle.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"

namespace {
// The result for a node. It is valid while its stamp is the current one.
struct KeptTactic {
	u32 stamp = 0;
	i16 tactic = -1;
	i16 score = 0;
};
} // namespace

static KeptTactic g_Kept[MAX_NODES + 1];
static u32 g_nKeptStamp = 1;
CCoverSearch::Threats CCoverSearch::s_KeptFor;

void ForgetCovers() {
	g_nKeptStamp++;
}

// --- Against whom

// Enemies of whom the squad isn't certain only count if they concern its senior friend.
static bool IsThreat(const CTAIEnemy& enemy, const CMonster& creature, CActor& senior) {
	const bool isNear = creature.room == senior.room || creature.dwNumber == senior.GetCurrentEnemyIndex();
	switch (enemy.m_nState) {
	case AES_TRUE: return true;
	case AES_ACTUAL: return isNear || enemy.m_nSeenBy == senior.m_nUID;
	case AES_DOUBT: return isNear;
	default: return false;
	}
}

bool CCoverSearch::AreSame(const Threats& a, const Threats& b) {
	return a.frame == b.frame && a.count == b.count && a.share == b.share && a.tacticMask == b.tacticMask &&
	       std::equal(a.places, a.places + a.count, b.places);
}

CCoverSearch::CCoverSearch(const CTAIMaster& master, u32 tacticMask) {
	if (master.m_nSeniorFriend == -1 || master.m_Enemies.GetCount() == 0) {
		return;
	}
	m_Threats.tacticMask = tacticMask;
	m_Threats.frame = g_nAIFrame;
	m_Threats.share = 1.0f / f32(master.m_Enemies.GetCount());
	CActor& senior = *master.m_Friends[master.m_nSeniorFriend].m_pActor;
	for (i32 slot : master.m_Enemies) {
		const CTAIEnemy& enemy = master.m_Enemies[slot];
		const CMonster* creature = enemy.GetCreature();
		if (creature && !(creature->m_dwState & ESB_DYING) && IsThreat(enemy, *creature, senior)) {
			m_Threats.places[m_Threats.count++] = enemy.m_vPos;
		}
	}
	if (!AreSame(m_Threats, s_KeptFor)) {
		s_KeptFor = m_Threats;
		g_nKeptStamp++;
	}
	m_nStamp = g_nKeptStamp;
}

// --- How well

// A single enemy against whom it doesn't protect makes a tactic worthless. Most tactics fail this way, before any angle is
// measured.
static i32 ScoreTactic(const TNavTactic& tactic, const QVec3* directions, i32 count, f32 share) {
	const f32 edge = GetTacticEdge(tactic.flags);
	f32 cosines[MAX_SQUAD_ENEMIES];
	for (i32 i = 0; i < count; i++) {
		cosines[i] = Dot(tactic.dir, directions[i]);
		if (!(cosines[i] > edge)) {
			return 0;
		}
	}
	i32 sum = 0;
	for (i32 i = 0; i < count; i++) {
		const i32 score = IsInTacticAngle(cosines[i], tactic.flags);
		if (score <= 0) {
			return 0;
		}
		sum += score;
	}
	return i32(f32(sum) * share);
}

i32 CCoverSearch::SearchTactic(const TNavNode& node, i32& bestScore) const {
	static constexpr f32 ON_THE_NODE = 0.0001f;
	QVec3 directions[MAX_SQUAD_ENEMIES]; // with length 1, or 0 for an enemy on the node
	for (i32 i = 0; i < m_Threats.count; i++) {
		const QVec3 way = m_Threats.places[i] - node.pos;
		const f32 distance = VectorLength(way);
		directions[i] = distance < ON_THE_NODE ? QVec3() : way * (1 / distance);
	}
	i32 best = -1;
	bestScore = 0;
	for (i32 i = 0; i < node.tacticCount; i++) {
		const TNavTactic& tactic = node.tactics[i];
		if (!(tactic.flags & m_Threats.tacticMask) || tactic.owner > g_fAITime) {
			continue;
		}
		if (const i32 score = ScoreTactic(tactic, directions, m_Threats.count, m_Threats.share); score > bestScore) {
			best = i;
			bestScore = score;
		}
	}
	return best;
}

// Somebody may have taken a tactic since.
i32 CCoverSearch::FindTactic(const TNavNode& node, i32& bestScore) const {
	bestScore = 0;
	if (!HasThreats()) {
		return -1;
	}
	KeptTactic& kept = g_Kept[node.id];
	const bool isTaken = kept.stamp == m_nStamp && kept.tactic != -1 && node.tactics[kept.tactic].owner > g_fAITime;
	if (kept.stamp != m_nStamp || isTaken) {
		i32 score;
		const i32 tactic = SearchTactic(node, score);
		kept = {m_nStamp, i16(tactic), i16(score)};
	}
	bestScore = kept.score;
	return kept.tactic;
}
