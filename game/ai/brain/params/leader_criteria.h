// One member of a squad's side, or of its enemies, that stands out: the weakest enemy, say.
//
// Facts about leaders name a criterion by its number. Criteria 0 to 21 come in pairs of the lowest and the highest value of
// something; from criterion 4 on, the highest comes first.
#pragma once

#include "engine/types.h"

class CTAIMaster;

bool PicksFriend(i32 criterion); // otherwise it selects an enemy

// The slot, or -1. The result is kept for a short time, as long as its slot is in use.
i32 GetLeader(CTAIMaster& master, i32 criterion);
// The same for the squad's current friend: where it makes a difference, enemies are compared only in relation to him. The
// result isn't kept.
i32 FindLeaderForFriend(const CTAIMaster& master, i32 criterion);
