// "looktomark [ENTITY] [ducked]": stands there and looks at the entity, or at the first player.
#pragma once

#include "game/ai/behaviours/behavior.h"
#include "game/entities/entity_ref.h"

class CTAIBLookToMark : public CBehavior {
public:
	CTAIBLookToMark();
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Archive(CMedia& media) override;
	TText GetDebugInfo() override { return ""; }

private:
	TEntityRef m_Marker;
	bool m_bDucked = false;
};
