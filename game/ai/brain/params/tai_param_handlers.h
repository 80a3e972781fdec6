// The measurement of each fact, named like the fact.
#pragma once

#include "game/ai/brain/params/tai_params.h"

namespace TAIParams {
#define DECLARE_HANDLER(name, ...) f32 name(CTAIMaster& master, u32 argument);
FOR_EACH_TAI_PARAM(DECLARE_HANDLER)
#undef DECLARE_HANDLER
} // namespace TAIParams
