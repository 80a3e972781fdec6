// The nodes that read facts. A rating reads one to three terms and gives a number; a test compares them.
#include <algorithm>
#include <cmath>
#include <functional>

#include "game/ai/brain/brain_reader.h"
#include "game/ai/brain/params/tai_params.h"
#include "game/ai/brain/tai_brain.h"

static constexpr f32 LEAST_RATING = 0, HIGHEST_RATING = 100;

// In the file the terms come first, followed by the numbers.
template <i32 TERM_COUNT, i32 NUMBER_COUNT = 0>
class TTermLeaf : public CTAIExpression {
public:
	bool IsApplicable(u32 context) const override {
		return std::all_of(std::begin(m_Terms), std::end(m_Terms), [&](const TAITerm& term) {
			const TAIParamScope scope = TAIParamTable[term.row].scope;
			return KnowsThem(context, scope == TAIParamScope::Role, scope == TAIParamScope::Enemy);
		});
	}
	bool Load(CBrainReader& reader) override {
		return std::all_of(std::begin(m_Terms), std::end(m_Terms), [&](TAITerm& term) { return reader.ReadTerm(term); }) &&
		       std::all_of(m_Numbers.begin(), m_Numbers.end(), [&](f32& number) { return reader.Read(number); });
	}

protected:
	f32 Evaluate(i32 term, CTAIMaster& master) const { return EvaluateTerm(m_Terms[term], master); }

	TAITerm m_Terms[TERM_COUNT];
	std::array<f32, NUMBER_COUNT> m_Numbers{};
};

// --- Ratings ---

// A rating has a weight behind its numbers, for weighted sums. Without one nothing is measured.
template <i32 TERM_COUNT, i32 NUMBER_COUNT = 0>
class TRating : public TTermLeaf<TERM_COUNT, NUMBER_COUNT> {
public:
	f32 GetWeightedValue(CTAIMaster& master) const override { return m_fWeight == 0 ? 0 : this->GetValue(master) * m_fWeight; }
	bool Load(CBrainReader& reader) override { return TTermLeaf<TERM_COUNT, NUMBER_COUNT>::Load(reader) && reader.Read(m_fWeight); }

private:
	f32 m_fWeight = 1;
};

class CTAIExprTerm : public TRating<1> {
public:
	f32 GetValue(CTAIMaster& master) const override { return Evaluate(0, master); }
};

class CTAIExprInvTerm : public TRating<1> {
public:
	f32 GetValue(CTAIMaster& master) const override { return HIGHEST_RATING - Evaluate(0, master); }
};

// Rises from the lower edge to the upper one. Equal edges make a step.
class CTAIExprRamp : public TRating<1, 2> {
public:
	f32 GetValue(CTAIMaster& master) const override {
		const auto [upper, lower] = m_Numbers;
		const f32 value = Evaluate(0, master);
		if (value <= lower) {
			return LEAST_RATING;
		}
		return value >= upper ? HIGHEST_RATING : (value - lower) * (1 / (upper - lower) * HIGHEST_RATING);
	}
};

class CTAIExprInvRamp : public CTAIExprRamp {
public:
	f32 GetValue(CTAIMaster& master) const override { return HIGHEST_RATING - CTAIExprRamp::GetValue(master); }
};

// The first term as a share of the second.
class CTAIExprRatio : public TRating<2> {
public:
	f32 GetValue(CTAIMaster& master) const override {
		static constexpr f32 NOTHING = 0.00001f;
		const f32 whole = Evaluate(1, master);
		if (whole > -NOTHING && whole < NOTHING) {
			return HIGHEST_RATING;
		}
		const f32 part = Evaluate(0, master);
		if (part >= whole) {
			return HIGHEST_RATING;
		}
		return part <= 0 ? LEAST_RATING : HIGHEST_RATING * part / whole;
	}
};

class CTAIExprInvRatio : public CTAIExprRatio {
public:
	f32 GetValue(CTAIMaster& master) const override { return HIGHEST_RATING - CTAIExprRatio::GetValue(master); }
};

// The position of the first term between the third and the second.
class CTAIExprBetween : public TRating<3> {
public:
	f32 GetValue(CTAIMaster& master) const override {
		const f32 value = Evaluate(0, master);
		const f32 lower = Evaluate(2, master);
		if (value <= lower) {
			return LEAST_RATING;
		}
		const f32 upper = Evaluate(1, master);
		return value >= upper ? HIGHEST_RATING : HIGHEST_RATING * (value - lower) / (upper - lower);
	}
};

class CTAIExprInvBetween : public CTAIExprBetween {
public:
	f32 GetValue(CTAIMaster& master) const override { return HIGHEST_RATING - CTAIExprBetween::GetValue(master); }
};

// --- Tests ---

enum class RangeRule {
	InsideOpen,
	InsideClosed,
	OutsideClosed, // includes the bounds themselves
	OutsideOpen
};

static bool IsInRange(RangeRule rule, f32 value, f32 upper, f32 lower) {
	switch (rule) {
	case RangeRule::InsideOpen: return lower < value && value < upper;
	case RangeRule::InsideClosed: return lower <= value && value <= upper;
	case RangeRule::OutsideClosed: return value > upper || value < lower;
	default: return value >= upper || value <= lower;
	}
}

template <RangeRule rule>
class TRangeTest : public TTermLeaf<1, 2> {
public:
	bool Test(CTAIMaster& master) const override { return IsInRange(rule, Evaluate(0, master), m_Numbers[0], m_Numbers[1]); }
};

template <RangeRule rule>
class TTermRangeTest : public TTermLeaf<3> {
public:
	bool Test(CTAIMaster& master) const override {
		const f32 value = Evaluate(0, master);
		const f32 upper = Evaluate(1, master);
		return IsInRange(rule, value, upper, Evaluate(2, master));
	}
};

struct NearlyEqual {
	bool operator()(f32 a, f32 b) const { return std::fabs(b - a) < 0.001f; }
};

template <class Comparison>
class TTermsTest : public TTermLeaf<2> {
public:
	bool Test(CTAIMaster& master) const override {
		const f32 value = Evaluate(0, master);
		return Comparison()(value, Evaluate(1, master));
	}
};

template <class Comparison>
class TConstantTest : public TTermLeaf<1, 1> {
public:
	bool Test(CTAIMaster& master) const override { return Comparison()(Evaluate(0, master), m_Numbers[0]); }
};

// --- Conditions as parts of others ---

class CTAIExprConditionRef : public CTAIExpression {
public:
	f32 GetWeightedValue(CTAIMaster& master) const override { return m_fWeight == 0 ? 0 : GetValue(master) * m_fWeight; }
	f32 GetValue(CTAIMaster& master) const override { return m_pCondition->GetValue(master); }
	bool Test(CTAIMaster& master) const override { return m_pCondition->precondition.Test(master); }
	bool IsApplicable(u32 context) const override { return m_pCondition->IsApplicable(context); }
	bool FitsBudget(i32& nodesLeft) const override { return CTAIExpression::FitsBudget(nodesLeft) && m_pCondition->FitsBudget(nodesLeft); }

	// The condition may stand later in the file.
	bool Load(CBrainReader& reader) override {
		i32 index;
		const TTaggedArray<TAICondition>& conditions = reader.GetBrain().m_Conditions;
		if (!reader.Read(index, m_fWeight) || !conditions.Has(index)) {
			return false;
		}
		m_pCondition = &conditions[index];
		return true;
	}

private:
	const TAICondition* m_pCondition = nullptr;
	f32 m_fWeight = 1;
};

// --- The numbers of the kinds in brain files ---

template <class Node>
static CTAIExpression* Create(u32 context) {
	if constexpr (std::is_constructible_v<Node, u32>) {
		return MakeObject<Node>(TAG_AI, context);
	} else {
		return MakeObject<Node>(TAG_AI);
	}
}

template <class Node>
static constexpr TAIExprKind RATING = {Create<Node>, false, true};
template <class Node>
static constexpr TAIExprKind TEST = {Create<Node>, true, false};
template <class Node>
static constexpr TAIExprKind BOTH = {Create<Node>, true, true};

const TAIExprKind* FindExprKind(u8 number) {
	static constexpr TAIExprKind KINDS[] = {
		BOTH<CTAIExprComposite>,
		RATING<CTAIExprTerm>,
		RATING<CTAIExprInvTerm>,
		RATING<CTAIExprRamp>,
		RATING<CTAIExprInvRamp>,
		RATING<CTAIExprRatio>,
		RATING<CTAIExprInvRatio>,
		RATING<CTAIExprBetween>,
		RATING<CTAIExprInvBetween>,
		TEST<TRangeTest<RangeRule::InsideOpen>>,
		TEST<TRangeTest<RangeRule::InsideClosed>>,
		TEST<TRangeTest<RangeRule::OutsideClosed>>,
		TEST<TRangeTest<RangeRule::OutsideOpen>>,
		TEST<TTermRangeTest<RangeRule::InsideOpen>>,
		TEST<TTermRangeTest<RangeRule::InsideClosed>>,
		TEST<TTermRangeTest<RangeRule::OutsideClosed>>,
		TEST<TTermRangeTest<RangeRule::OutsideOpen>>,
		TEST<TTermsTest<std::greater<>>>,
		TEST<TTermsTest<std::greater_equal<>>>,
		TEST<TTermsTest<std::less<>>>,
		TEST<TTermsTest<std::less_equal<>>>,
		TEST<TTermsTest<NearlyEqual>>,
		TEST<TConstantTest<std::greater<>>>,
		TEST<TConstantTest<std::greater_equal<>>>,
		TEST<TConstantTest<std::less<>>>,
		TEST<TConstantTest<std::less_equal<>>>,
		TEST<TConstantTest<NearlyEqual>>,
		BOTH<CTAIExprConditionRef>,
	};
	return number < std::size(KINDS) ? &KINDS[number] : nullptr;
}
