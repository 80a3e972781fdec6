#include "game/ai/behaviours/move/activate_light.h"

#include <algorithm>
#include <cstring>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/stream/media.h"

void CTAIBActivateLight::SetParametrs(const CVarsContainer& words) {
	static constexpr f32 FARTHEST = 50000;
	if (words.count > 1) {
		m_fDistance = std::min(words.GetFloat(1), FARTHEST);
	}
	if (words.count <= 2) {
		return;
	}
	const bool isOn = std::strcmp(words.GetString(2), "on") == 0;
	if (isOn || std::strcmp(words.GetString(2), "off") == 0) {
		m_bSwitchOn = isOn;
	} else {
		gm->Printf("ActivateLight error: {on|off} allowed");
	}
}

void CTAIBActivateLight::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.ArchiveUnsigned(m_nLightEntity);
	media.Archive(m_vLightPosition);
	media.Archive(m_fDistance);
	media.Archive(m_bSwitchOn);
}
