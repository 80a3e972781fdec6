// Commands of templates with the squad's own numbers in them.
#pragma once

#include "engine/types.h"

class CTAIMaster;
struct TAIBehaviorCommand;
struct TAIVariable;

// The command with the value in place of each "{variable}". The next call overwrites it. A command with a mistake
// comes back as it was written, and the developers are told.
const char* ParseBehaviorCommand(const TAIBehaviorCommand& command, const CTAIMaster& master);
// That of the squad's senior friend; the default when there is none.
f32 GetSquadVariable(const CTAIMaster& master, const TAIVariable& variable);
