// "activatelight [DISTANCE] [on|off]": should walk to a light and switch it. Nothing tells him which light yet, so he ends at once.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBActivateLight : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override { return End(ebrUnused); }
	void Archive(CMedia& media) override;

private:
	i32 m_nLightEntity = -1;
	QVec3 m_vLightPosition;
	f32 m_fDistance = 20000;
	bool m_bSwitchOn = true;
};
