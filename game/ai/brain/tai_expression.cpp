/*
 * Loads and evaluates the inner nodes of the rating trees. Load reads a node and then creates its
 * children, each of which loads itself, so the recursion follows the tree. Children receive their
 * parent's context and belong to the parent, which deletes them. Evaluate a node only after its
 * Load succeeded, since the walks expect each child to exist.
 */
#include "game/ai/brain/tai_expression.h"

#include <algorithm>

#include "game/ai/brain/brain_reader.h"

CTAIExprComposite::~CTAIExprComposite() {
	for (CTAIExpression*& child : m_Children) {
		DeleteObject(child);
	}
}

bool CTAIExprComposite::Test(CTAIMaster& master) const {
	const auto holds = [&](const CTAIExpression* child) { return child->Test(master); };
	switch (m_nOperator) {
	case All: return std::all_of(m_Children.begin(), m_Children.end(), holds);
	case Any: return std::any_of(m_Children.begin(), m_Children.end(), holds);
	case NoneOf:
	case AlsoNoneOf: return std::none_of(m_Children.begin(), m_Children.end(), holds);
	case NotAll:
	case AlsoNotAll: return !std::all_of(m_Children.begin(), m_Children.end(), holds);
	default: return false;
	}
}

f32 CTAIExprComposite::GetValue(CTAIMaster& master) const {
	if (m_nOperator < WeightedSum) {
		return 0;
	}
	f64 result = 0;
	// Only WeightedSum uses the weights of the children. Composites worth 40 and 80 with weights
	// 0.5 and 2 give 20 + 160 = 180, but their Average is 60.
	for (i32 i = 0; i < m_Children.GetCount(); i++) {
		if (m_nOperator == WeightedSum) {
			result += m_Children[i]->GetWeightedValue(master);
			continue;
		}
		const f64 value = m_Children[i]->GetValue(master);
		if (m_nOperator == Average) {
			result += value;
		} else if (i == 0) {
			// The first child replaces the initial 0, which would otherwise win each Minimum of
			// positive values.
			result = value;
		} else {
			result = m_nOperator == Minimum ? std::min(result, value) : std::max(result, value);
		}
	}
	return f32(m_nOperator == Average ? result / m_Children.GetCount() : result);
}

bool CTAIExprComposite::IsApplicable(u32 context) const {
	return KnowsThem(context, NeedsRole(), NeedsEnemy()) &&
	       std::all_of(m_Children.begin(), m_Children.end(), [&](const CTAIExpression* child) { return child->IsApplicable(context); });
}

bool CTAIExprComposite::FitsBudget(i32& nodesLeft) const {
	// The node pays for itself first; all children then draw on the same counter.
	return CTAIExpression::FitsBudget(nodesLeft) &&
	       std::all_of(m_Children.begin(), m_Children.end(), [&](const CTAIExpression* child) { return child->FitsBudget(nodesLeft); });
}

// --- Loading ---

bool CTAIExprComposite::Load(CBrainReader& reader) {
	u32 fileContext;
	i32 childCount;
	if (!reader.ReadTag("VEXO") || !reader.Read(fileContext)) {
		return false;
	}
	// Only a root can have this flag. It is cleared before the children are created, so composites
	// below must store 0 as their context.
	if (m_dwContext & EXPR_TOLD_BY_FILE) {
		if (!(fileContext & EXPR_TOLD_BY_FILE)) {
			return false;
		}
		m_dwContext = (m_dwContext | fileContext) & ~u32(EXPR_TOLD_BY_FILE);
	} else if (fileContext != 0) {
		return false;
	}
	if (!reader.Read(m_nOperator) || m_nOperator == None || m_nOperator >= OperatorCount) {
		return false;
	}
	// Operators before WeightedSum give a truth value and the others a number, so Any is refused
	// in a purely numeric context.
	if (!(m_dwContext & (m_nOperator < WeightedSum ? EXPR_BOOLEAN : EXPR_NUMERIC))) {
		return false;
	}
	if (!reader.Read(m_fWeight) || !reader.Read(childCount) || childCount < 1) {
		return false;
	}
	// Lives until the function returns, and so spans the loading of all children.
	CBrainReader::Nesting nesting(reader);
	static constexpr i32 SMALLEST_CHILD = 8;
	return nesting.IsAllowed() && reader.Allocate(m_Children, childCount, SMALLEST_CHILD) &&
	       std::all_of(m_Children.begin(), m_Children.end(), [&](CTAIExpression*& child) { return LoadChild(reader, child); });
}

bool CTAIExprComposite::LoadChild(CBrainReader& reader, CTAIExpression*& child) {
	u8 number;
	if (!reader.ReadTag("EXP") || !reader.Read(number)) {
		return false;
	}
	const TAIExprKind* kind = FindExprKind(number);
	if (!kind || !(m_dwContext & EXPR_BOOLEAN ? kind->canTest : kind->hasValue)) {
		return false;
	}
	child = kind->create(m_dwContext);
	return child && reader.ReadText(child->m_Name) && child->Load(reader);
}
