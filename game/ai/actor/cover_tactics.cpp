#include "game/ai/actor/cover_tactics.h"

#include "engine/math/vector.h"
#include "engine/trace_records.h"
#include "game/ai/actor/actor.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/physics/shadows/monster_shadow.h"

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

u32 GetPossibleSafers(const CActor& actor) {
	const bool hasWall = actor.m_dwAnimAvailability & AIAA_HASWALLSTAY;
	return NTF_DUCK_SAFER | (hasWall ? u32(NTF_WALL_SAFER) : 0u) | (actor.AIR_CanDuck() ? u32(NTF_LOW_SAFER) : 0u);
}

u32 GetImpossibleSafers(const CActor& actor) {
	return actor.AIR_CanDuck() && (actor.m_dwAnimAvailability & AIAA_HASTRICK) ? 0u : u32(NTF_DUCK);
}

bool CActor::AIR_IsNodeOccupied(const TNavNode& node) const {
	const TNodeState& state = g_pGroundNodes->states[node.id];
	if (state.owner == dwNumber) {
		return false;
	}
	return (state.flags & NSF_UNPASSABLE) ||
	       (state.owner != NO_ENTITY && state.until >= g_fAITime && state.owner != GetCurrentEnemyIndex());
}

i32 CActor::AIR_FindNodeTactic(const TNavNode& node, i32* score, u32 tacticMask) const {
	return (node.flags & NNF_COVER) && m_pMaster ? m_pMaster->FindNodeTactic(node, score, tacticMask) : -1;
}

i32 CActor::AIR_FindNodeTacticToward(const TNavNode& node, const QVec3& point, u32 tacticMask) const {
	return node.flags & NNF_COVER ? CTAIMaster::FindNodeTacticToward(node, tacticMask, point) : -1;
}

// --- Where to stand at a wall

QVec3 ComputeWallShift(const QVec3& direction, const QVec3& start) {
	const f32 reach = ai_wallsafer_shift_tracedist.Float();
	const TraceResult hit = NavTrace(start, start + Horizontal(direction) * reach, {}, 0);
	if (hit.startSolid || hit.fraction >= 1) {
		return {};
	}
	const QVec3 shift = hit.end + hit.normal * ai_wallsafer_shift_correct.Float() - start;
	return Horizontal(shift);
}

void CActor::AIC_SetTacticDirection(const TNavNode* node, i32 tactic) {
	if (!m_pShadow) {
		return;
	}
	const bool isAtWall = node && tactic >= 0 && tactic < node->tacticCount;
	m_pShadow->m_vShiftTarget = isAtWall ? ComputeWallShift(node->tactics[tactic].dir, node->pos) : QVec3{};
}

const f32* CActor::GetSaferBoundValues() {
	static f32 usual[4];
	if (m_pSaferBounds) {
		return m_pSaferBounds;
	}
	usual[0] = ai_safer_dangerdistlimit_min.Float();
	usual[1] = ai_safer_dangerdistlimit_extention.Float();
	usual[2] = ai_safer_sidemovelimit.Float();
	usual[3] = ai_safer_distlimit.Float();
	return usual;
}
