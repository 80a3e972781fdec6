// How brains rate and test a situation: trees that weigh the facts about a squad.
//
// Most ratings go from 0 to 100. A composite joins other nodes by an operator; leaves read terms, or refer to a
// whole condition.
#pragma once

#include "game/core/owned_text.h"
#include "game/core/tagged_array.h"

class CBrainReader;
class CTAIMaster;

// The purpose of an expression, which determines what it can refer to.
enum ExprContext : u32 {
	EXPR_NUMERIC = 0x1,
	EXPR_BOOLEAN = 0x2,
	EXPR_ROLE = 0x4, // a friend is known
	EXPR_ENEMY = 0x8,
	EXPR_TOLD_BY_FILE = 0x20 // the file adds to the context
};

class CTAIExpression {
public:
	virtual ~CTAIExpression() = default;

	virtual f32 GetWeightedValue(CTAIMaster& master) const { return 0; }
	virtual f32 GetValue(CTAIMaster& master) const { return 0; }
	virtual bool Test(CTAIMaster& master) const { return false; }

	// Whether everybody to whom it refers is known in this context. A known friend implies a known enemy.
	virtual bool IsApplicable(u32 context) const = 0;
	// Takes the nodes that one evaluation can visit from those that are left. False when they don't suffice: that
	// also finds conditions that refer to themselves.
	virtual bool FitsBudget(i32& nodesLeft) const { return --nodesLeft >= 0; }

	// False when the file breaks a rule.
	virtual bool Load(CBrainReader& reader) = 0;

	COwnedText m_Name;
};

class CTAIExprComposite : public CTAIExpression {
public:
	explicit CTAIExprComposite(u32 context) : m_dwContext(context) {}
	~CTAIExprComposite() override;

	f32 GetWeightedValue(CTAIMaster& master) const override { return GetValue(master) * m_fWeight; }
	f32 GetValue(CTAIMaster& master) const override;
	bool Test(CTAIMaster& master) const override;
	bool IsApplicable(u32 context) const override;
	bool FitsBudget(i32& nodesLeft) const override;
	bool Load(CBrainReader& reader) override;

	bool NeedsRole() const { return m_dwContext & EXPR_ROLE; }
	bool NeedsEnemy() const { return m_dwContext & EXPR_ENEMY; }

private:
	enum Operator : u8 {
		None,
		All,
		Any,
		NoneOf,
		NotAll,
		AlsoNotAll, // two names for the same
		AlsoNoneOf,
		WeightedSum,
		Minimum,
		Maximum,
		Average,
		OperatorCount
	};

	bool LoadChild(CBrainReader& reader, CTAIExpression*& child);

	u32 m_dwContext;
	u8 m_nOperator = None;
	f32 m_fWeight = 1;
	TTaggedArray<CTAIExpression*> m_Children;
};

// A kind of node has a number in the file.
struct TAIExprKind {
	CTAIExpression* (*create)(u32 context); // null without memory
	bool canTest;
	bool hasValue;
};
const TAIExprKind* FindExprKind(u8 number); // null for none

// Whether an evaluation of the expression, or condition, comes to an end, and soon.
template <class Rated>
bool IsBounded(const Rated& rated) {
	static constexpr i32 MOST_NODES = 4096;
	i32 nodesLeft = MOST_NODES;
	return rated.FitsBudget(nodesLeft);
}

// Whether the context knows the friend or enemy to which something refers.
inline bool KnowsThem(u32 context, bool needsRole, bool needsEnemy) {
	return (!needsRole || context & EXPR_ROLE) && (!needsEnemy || context & (EXPR_ROLE | EXPR_ENEMY));
}
