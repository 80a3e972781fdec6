// The shots that are on their way.
#pragma once

#include "game/core/index_list.h"
#include "game/weapons/shots/shot.h"

inline constexpr i32 LEAD_SHOT_SLOTS = 1024;
using TLeadShotList = TIndexList<TLeadShot>;

// All weapons share it, and it exists as long as the weapon manager. Other code uses the operations of CWeapon instead.
extern TLeadShotList* g_pLeadShots;
