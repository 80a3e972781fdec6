// The shots on their way.
#pragma once

#include "game/core/index_list.h"
#include "game/weapons/shots/shot.h"

inline constexpr i32 LEAD_SHOT_SLOTS = 1024;
using TLeadShotList = TIndexList<TLeadShot>;

// All weapons share it. It lives as long as the weapon manager. Use the operations of CWeapon.
extern TLeadShotList* g_pLeadShots;
