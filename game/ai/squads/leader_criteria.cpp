#include "game/ai/squads/leader_criteria.h"

void SetupLeaderCriteria(TLeaderCriterionCache (&caches)[LEADER_CRITERIA]) {}
