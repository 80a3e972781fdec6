// The host's handles for sounds and models.
#pragma once

#include "engine/types.h"

// -1 for an empty name, and when the host refuses the file. Names longer than 259 characters are cut.
i32 RegisterSound(const char* name);
i32 RegisterModel(const char* name);
