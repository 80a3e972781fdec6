// The brain itself: numbers, templates, variables and types.
#include <algorithm>

#include "game/ai/ai_manager.h"
#include "game/ai/brain/behavior_command.h"
#include "game/ai/brain/params/tai_param_handlers.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"

static constexpr f32 YES = 100;

namespace TAIParams {
f32 Digit(CTAIMaster& master, u32 number) {
	return f32(number);
}
f32 Random(CTAIMaster& master, u32) {
	return f32(::Random() % 101);
}

// --- Templates ---

// Less when the template has failed lately.
f32 IsCurrentTemplate(CTAIMaster& master, u32 index) {
	if (!master.m_pTemplate || master.m_nTemplate != i32(index & 0xFFFF) || master.m_nCandidate < 0 ||
	    master.m_nCandidate >= MAX_TEMPLATE_CANDIDATES) {
		return 0;
	}
	const TTemplateCandidateState& candidate = master.m_Candidates[master.m_nCandidate];
	return candidate.blockedUntil <= g_fAITime ? YES : YES * candidate.blockedFactor;
}

f32 TemplateTime(CTAIMaster& master, u32) {
	return master.m_pTemplate ? g_fAITime - master.m_fTemplateStartTime : 0;
}

// --- Variables and types ---

f32 Variable(CTAIMaster& master, u32 index) {
	return GetSquadVariable(master, g_pAIManager->m_Brain.m_Variables[i32(index)]);
}

f32 NormalVariable(CTAIMaster& master, u32 index) {
	const bool isPercentage = g_pAIManager->m_Brain.m_Variables[i32(index)].flags & TAIVariable::Percentage;
	const f32 value = Variable(master, index);
	return isPercentage ? value : std::clamp(value, 0.0f, 100.0f);
}

f32 MonsterType(CTAIMaster& master, u32) {
	return f32(master.GetMonsterType());
}
f32 IsCurrentMonsterType(CTAIMaster& master, u32 type) {
	return master.GetMonsterType() == i32(type) ? YES : 0;
}
} // namespace TAIParams

#define ALWAYS_ZERO(name) \
	f32 TAIParams::name(CTAIMaster& master, u32 argument) { \
		return 0; \
	}

// Squads don't count how often they used a template, nor how well it went.
ALWAYS_ZERO(RelativeTemplateSuccess)
ALWAYS_ZERO(AbsoluteTemplateSuccess)
ALWAYS_ZERO(AbsoluteTemplateCounter)
ALWAYS_ZERO(RelativeTemplateCounter)
ALWAYS_ZERO(TemplateCounterRelativeOther)

// Nor do they play for flags.
ALWAYS_ZERO(CTFRoleDistToDropedOwnFlag)
ALWAYS_ZERO(CTFRoleDistToDropedEnemyFlag)
ALWAYS_ZERO(CTFBotPurpose)
ALWAYS_ZERO(CTFRoleHasFlag)
ALWAYS_ZERO(CTFEnemyHasFlag)
ALWAYS_ZERO(CTFFoeFlagOnBase)
ALWAYS_ZERO(CTFOwnFlagOnBase)
ALWAYS_ZERO(CTFHasEnemyWhoIsFlagCarrier)
ALWAYS_ZERO(CTFOwnFlagOnGround)
ALWAYS_ZERO(CTFRoleDistToFriendFlagCarrier)
ALWAYS_ZERO(CTFRoleDistToEnemyFlagCarrier)
ALWAYS_ZERO(CTFRoleDistToEnemyBase)
ALWAYS_ZERO(CTFRolePathLengthToEnemyBase)
ALWAYS_ZERO(CTFRolePathLengthToEnemyFlagCarrier)
