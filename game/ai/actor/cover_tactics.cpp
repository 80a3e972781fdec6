#include "game/ai/actor/cover_tactics.h"

#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_timer.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/squads/tai_master.h"

static constexpr f32 COSINE_45 = 0.7071f;

template <class Accept>
static i32 FindFree(const TNavNode& node, u32 tacticMask, Accept accept) {
	for (i32 i = 0; (node.flags & NNF_COVER) && i < node.tacticCount; i++) {
		const TNavTactic& tactic = node.tactics[i];
		if ((tactic.flags & tacticMask) && tactic.owner <= g_fAITime && accept(tactic)) {
			return i;
		}
	}
	return -1;
}

i32 FindFreeTactic(const TNavNode& node, u32 tacticMask) {
	return FindFree(node, tacticMask, [](const TNavTactic&) { return true; });
}

i32 FindFreeTacticToward(const TNavNode& node, const QVec3& direction, u32 tacticMask) {
	return FindFree(node, tacticMask, [&](const TNavTactic& tactic) { return Dot(tactic.dir, direction) >= COSINE_45; });
}

bool CActor::AIR_IsNodeOccupied(const TNavNode& node) const {
	const TNodeState& state = g_pGroundNodes->states[node.id];
	if (state.owner == dwNumber) {
		return false;
	}
	return (state.flags & NSF_UNPASSABLE) ||
	       (state.owner != NO_ENTITY && state.owner != m_nEnemyIndex && state.until >= g_fAITime);
}

i32 CActor::AIR_FindNodeTactic(const TNavNode& node, i32* score, u32 tacticMask) const {
	return (node.flags & NNF_COVER) && m_pMaster ? m_pMaster->FindNodeTactic(node, score, tacticMask) : -1;
}

i32 CActor::AIR_FindNodeTacticToward(const TNavNode& node, const QVec3& point, u32 tacticMask) const {
	return node.flags & NNF_COVER ? CTAIMaster::FindNodeTacticToward(node, tacticMask, point) : -1;
}
