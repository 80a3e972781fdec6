#include "game/ai/behaviours/cover/leaving_cover.h"

#include <algorithm>
#include <cmath>

#include "engine/math/angles.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_records.h"
#include "game/ai/navigation/search/path_length.h"
#include "game/core/ai_timer.h"

QVec3 GetLeftOf(const TNavTactic& tactic) {
	return AngleSideVector(VectorToAngles(tactic.dir));
}

f32 GetBodyRadius(CEntity& entity) {
	const BBox& box = *entity.GetLocalBox();
	return std::max({std::fabs(box.min.x), std::fabs(box.max.x), std::fabs(box.min.z), std::fabs(box.max.z)});
}

bool IsCarriedOff(const CActor& actor, const TNavNode& cover) {
	static constexpr f32 FARTHEST_STEP = 3000;
	return LevelDistance(actor.origin, cover.pos) > FARTHEST_STEP;
}

// --- Running at the enemy

bool StartFromLowCover(CBehavior& behavior) {
	return StartByRules(behavior, {{behavior_deathshock},
	                               {behavior_shellshock},
	                               {behavior_firing},
	                               {behavior_fleefromprojectile},
	                               {behavior_attacktoposition, "melee movetoenemy ? 9999999999"}});
}

// A soldier who can't shoot tries this from farther away.
bool ShouldRushFromCover(CTAIBaseBehavior& behavior, TNavNode* node, f32& nextTest) {
	static constexpr f32 PAUSE = 0.5f, DETOUR = 1.5f;
	CActor& actor = *behavior.m_pActor;
	const bool isEmpty = actor.IsCurrentWeaponOutOfAmmo();
	const bool isHelpless = isEmpty || (actor.m_pAttackBrain->m_dwFlags & ABF_NO_LINE);
	const f32 limit = actor.m_MeleeDistances[isHelpless ? 1 : 0];
	if (!actor.AIR_LastEnemyNoDoubt() || actor.AIR_DistToEnemy() >= limit || (nextTest > g_fAITime && !isEmpty)) {
		return false;
	}
	nextTest = g_fAITime + PAUSE;
	const f32 way = PathLength(node, actor.AIR_LastEnemyNode(), true);
	return way >= 0 && way < DETOUR * limit && !behavior.IsPointApproached() && actor.AIR_CanMeleeAttack() && behavior.IsEnemyAtNode();
}

void WatchRushFromCover(CBehavior& behavior, f32 deadline, bool& hasFought) {
	const CBehavior* rush = behavior.m_pSubBehavior;
	if (!rush || rush->GetType() != behavior_attacktoposition) {
		return;
	}
	if (rush->m_pSubBehavior && rush->m_pSubBehavior->GetType() == behavior_contactmain) {
		hasFought = true;
	} else if (hasFought || g_fAITime > deadline) {
		behavior.EndSubBehavior(STOP_NOW, false);
	}
}
