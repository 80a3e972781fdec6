// The sound channels of an entity: a new sound ends the one on its channel.
#pragma once

#include "engine/named_value.h"

enum SoundChannel : i32 { CHAN_AUTO, CHAN_WEAPON, CHAN_VOICE, CHAN_ITEM, CHAN_BODY, CHAN_FOOTSTEPS, CHAN_TALK, TOTAL_CHANS };

inline constexpr NamedValue SOUND_CHANNEL_CONSTANTS[] = {
	NAMED_VALUE(CHAN_AUTO), NAMED_VALUE(CHAN_WEAPON),    NAMED_VALUE(CHAN_VOICE), NAMED_VALUE(CHAN_ITEM),
	NAMED_VALUE(CHAN_BODY), NAMED_VALUE(CHAN_FOOTSTEPS), NAMED_VALUE(CHAN_TALK),  NAMED_VALUE(TOTAL_CHANS),
};
