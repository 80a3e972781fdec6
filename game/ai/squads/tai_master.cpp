#include "game/ai/squads/tai_master.h"

#include "engine/math/vector.h"
#include "game/ai/navigation/search/tactic_angle.h"

i32 CTAIMaster::CountFriendsNearNode(i32 friendSlot, const TNavNode& node) const {
	return 0;
}

i32 CTAIMaster::FindNodeTactic(const TNavNode& node, i32* score, u32 tacticMask) const {
	if (score) {
		*score = 0;
	}
	return -1;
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

CTAIMaster* GetPooledMaster(i32 index) {
	return nullptr;
}

void ReleaseMasterHandles() {}
void RebindMasters() {}
