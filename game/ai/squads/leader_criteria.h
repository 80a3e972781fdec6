// The rules that pick one member of a side, such as the weakest enemy.
#pragma once

#include "game/ai/squads/tai_master.h"

void SetupLeaderCriteria(TLeaderCriterionCache (&caches)[LEADER_CRITERIA]);
