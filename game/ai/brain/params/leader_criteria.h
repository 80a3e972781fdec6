// One member of a squad's side, or of its enemies, that stands out: the weakest enemy, say.
//
// Facts about leaders name a criterion by its number: criteria 0 to 21 come in pairs of the lowest and the highest
// value of something.
#pragma once

#include "engine/types.h"

class CTAIMaster;

bool PicksFriend(i32 criterion); // else an enemy

// The slot, or -1. An answer holds for a short time, as long as its slot is in use.
i32 GetLeader(CTAIMaster& master, i32 criterion);
// The same as the squad's current friend sees it: enemies are measured against that one alone, where this makes a
// difference. Nothing is kept.
i32 FindLeaderForFriend(const CTAIMaster& master, i32 criterion);
