// Rates the nodes around a squad by their protection against its enemies.
#include <algorithm>
#include <iterator>

#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/tactic_angle.h"
#include "game/ai/squads/cover_search.h"
#include "game/ai/squads/node_surroundings.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"

i32 CTAIMaster::FindNodeTactic(const TNavNode& node, i32* score, u32 tacticMask) const {
	i32 bestScore;
	const i32 best = CCoverSearch(*this, tacticMask).FindTactic(node, bestScore);
	if (score) {
		*score = bestScore;
	}
	return best;
}

i32 CTAIMaster::FindNodeTacticToward(const TNavNode& node, u32 tacticMask, const QVec3& point) {
	i32 best = -1, bestScore = 0;
	for (i32 i = 0; i < node.tacticCount; i++) {
		const TNavTactic& tactic = node.tactics[i];
		if (!(tactic.flags & tacticMask)) {
			continue;
		}
		const i32 score = IsInTacticAngle(CosineBetween(tactic.dir, point - node.pos), tactic.flags);
		if (score <= 0) {
			break;
		}
		if (score > bestScore) {
			best = i;
			bestScore = score;
		}
	}
	return best;
}

// --- Around a place

static f32 GetGroupRoomRadius(CTAIMaster& master) {
	static constexpr f32 METRE = 1000;
	if (!master.m_pGroupNode || master.m_nGroupNodeFrame != g_nAIFrame) {
		master.m_pGroupNode = master.GetGroupCenterNode();
		master.m_nGroupNodeFrame = g_nAIFrame;
	}
	return master.m_pGroupNode ? f32(master.m_pGroupNode->roomRadius) * METRE : 0;
}

// The mean score, which was summed up.
static u16 GetMean(i32 sum, i32 count) {
	return count > 0 ? u16(f32(sum) * (1.0f / f32(count))) : u16(0);
}

void TNodeStats::Update(const TNavNode* node, CTAIMaster& master) {
	static constexpr f32 PERIOD = 0.5f;
	static constexpr u32 TO_SHOOT_FROM = NTF_DUCK_SAFER | NTF_LEFT | NTF_RIGHT;
	std::fill(std::begin(bands), std::end(bands), Band());
	if (!node) {
		return;
	}
	const TNodeSurroundings& around = GetNodeSurroundings(g_pGroundNodes->nodes[node->id]);
	const CCoverSearch search(master, NTF_SAFERS);
	i32 scores[BANDS] = {}, attackScores[BANDS] = {};
	for (i32 i = 0; search.HasThreats() && i < around.coverCount; i++) {
		const TNavNode& cover = g_pGroundNodes->nodes[around.covers[i].node];
		i32 score;
		const TNavTactic* tactic = cover.GetTactic(search.FindTactic(cover, score));
		for (i32 band = around.covers[i].band; tactic && band < BANDS; band++) {
			bands[band].safers++;
			scores[band] += score;
			if (tactic->flags & TO_SHOOT_FROM) {
				bands[band].attackSafers++;
				attackScores[band] += score;
			}
		}
	}
	for (i32 i = 0; i < BANDS; i++) {
		bands[i].saferScore = GetMean(scores[i], bands[i].safers);
		bands[i].attackSaferScore = GetMean(attackScores[i], bands[i].attackSafers);
		bands[i].camps = around.bands[i].camps;
		bands[i].flees = around.bands[i].flees;
		bands[i].doors = around.bands[i].doors;
		bands[i].ducks = around.bands[i].ducks;
	}
	roomRadius = GetGroupRoomRadius(master);
	refreshTime = g_fAITime + PERIOD;
}

// --- The way to an enemy

void CTAIFriend::UpdateReachment(CTAIMaster& master, i32 enemy) {
	static constexpr f32 PERIOD = 0.1f, SPREAD = 0.05f;
	if (m_fReachTime[enemy] <= g_fAITime) {
		CountSquadSearch();
		m_pActor->AIR_CanReach(m_Reach[enemy], master.m_Enemies[enemy]);
		m_fReachTime[enemy] = g_fAITime + PERIOD + SPREAD * RandomShare();
	}
}
