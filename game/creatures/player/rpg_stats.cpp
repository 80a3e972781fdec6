#include "game/creatures/player/rpg_stats.h"

void CRPGStats::Set(i32 skill, f32 value) {}
void CRPGStats::SetAll(const f32 values[RPG_TOTAL]) {}
void CRPGStats::Archive(CMedia& media) {}
