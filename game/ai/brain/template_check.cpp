// Checks that need the whole brain. A template that fails is never chosen.
#include <algorithm>

#include "game/ai/brain/tai_brain.h"

// Jumps must stay inside: with 3 steps, GotoStep takes 0 to 2, while Jump counts the instructions
// of its own step. Codes that belong to variants end in the default and are refused.
static bool IsStepOpSound(const CTAIBrain& brain, const TAITemplate& plan, const TAITemplateStep& step, const TAIProgramOp& op) {
	const auto isBelow = [&](i32 count) { return op.argument >= 0 && op.argument < count; };
	switch (op.code) {
	case TAIProgramOp::GotoStep: return isBelow(plan.steps.GetCount());
	case TAIProgramOp::Jump: return isBelow(step.program.GetCount());
	case TAIProgramOp::SetMonsterType: return isBelow(brain.m_MonsterTypes.GetCount());
	case TAIProgramOp::SetMetaMonsterType: return isBelow(brain.m_nMetaMonsterTypes);
	case TAIProgramOp::ForgetEnemies: return op.argument == -1;
	case TAIProgramOp::EndTemplate:
	case TAIProgramOp::Rechoose:
	case TAIProgramOp::ReassignRoles: return true;
	default: return false;
	}
}

// The term must provide exactly those to whom the expression refers.
static bool IsExpressionTermSound(const TAITemplate& plan, const TAITestTerm& term) {
	if (!plan.expressionTests.Has(term.argument)) {
		return false;
	}
	const CTAIExprComposite& test = plan.expressionTests[term.argument];
	const bool needsRole = test.NeedsRole(), needsEnemy = test.NeedsEnemy();
	const u32 context = (needsRole ? EXPR_ROLE : 0u) | (needsEnemy ? EXPR_ENEMY : 0u);
	// An enemy is accepted only together with a friend, and the term names a role exactly when the
	// expression needs one.
	return needsRole == bool(term.flags & TAITestTerm::WithRole) && needsEnemy == bool(term.flags & TAITestTerm::WithEnemy) &&
	       (needsRole || !needsEnemy) && (term.role >= 0) == needsRole && test.IsApplicable(context);
}

// Takes the terms that the test can visit from those that are left: a test that contains itself uses them up.
static bool FitsBudget(const TAITemplate& plan, i32 index, i32& termsLeft) {
	// The index needs no bounds check, because callers first ask IsTestStart, which has found a
	// Last term ahead. The counter is shared with the recursion: a test whose second term contains
	// the test itself takes 2 terms a round, and uses up 4096 after 2048 rounds.
	while (--termsLeft >= 0) {
		const TAITestTerm& term = plan.testTerms[index++];
		if (term.kind == TAITestTerm::SubTest && (!plan.IsTestStart(term.argument) || !FitsBudget(plan, term.argument, termsLeft))) {
			return false;
		}
		if (term.flags & TAITestTerm::Last) {
			return true;
		}
	}
	return false;
}

static bool IsTermSound(const TAITemplate& plan, const TAITestTerm& term) {
	static constexpr i32 MOST_TERMS = 4096;
	// From here on a role is either -1 or a valid index, so the cases below need to look only at
	// its sign.
	if (term.role != -1 && !plan.roles.Has(term.role)) {
		return false;
	}
	switch (term.kind) {
	case TAITestTerm::RoleSignal: return term.role >= 0;
	case TAITestTerm::Expression: return IsExpressionTermSound(plan, term);
	case TAITestTerm::SubTest: {
		i32 termsLeft = MOST_TERMS;
		return term.role == -1 && plan.IsTestStart(term.argument) && FitsBudget(plan, term.argument, termsLeft);
	}
	case TAITestTerm::Behavior: {
		if (term.role < 0) {
			return false;
		}
		const TTaggedArray<TAIRoleBehavior>& behaviors = plan.roles[term.role].behaviors;
		return behaviors.Has(term.behavior) && behaviors[term.behavior].variants.Has(term.variant);
	}
	case TAITestTerm::Step: return term.role == -1 && plan.steps.Has(term.argument);
	case TAITestTerm::RoleFilled: return term.role >= 0 && term.argument == -1;
	default: return false;
	}
}

// Runs after all records are read. The tests that programs refer to were already checked while
// reading; what remains is the arguments of step programs and the terms themselves.
bool TAITemplate::Check(const CTAIBrain& brain) const {
	for (const TAITemplateStep& step : steps) {
		if (!std::all_of(step.program.begin(), step.program.end(),
		                 [&](const TAIProgramOp& op) { return IsStepOpSound(brain, *this, step, op); })) {
			return false;
		}
	}
	const i32 termCount = testTerms.GetCount();
	// Without a Last flag on the final term, a walk through the last test could run past the end
	// of the array.
	return (termCount == 0 || testTerms[termCount - 1].flags & TAITestTerm::Last) &&
	       std::all_of(testTerms.begin(), testTerms.end(), [&](const TAITestTerm& term) { return IsTermSound(*this, term); });
}
