// The values that a squad keeps for its decisions.
#include "game/ai/squads/tai_master.h"

f32 CTAIMaster::GetRoleParam(i32 slot) { return 0; }
f32 CTAIMaster::GetRoleAvgDistToFriend(i32 slot) { return 0; }
f32 CTAIMaster::GetRoleMaxDistToFriend(i32 slot) { return 0; }
void CTAIMaster::InvalidateRoleAmmo(i32 slot) {}
void CTAIMaster::BindAllParamHandles() {}
void CTAIMaster::InitEnemyParamBlock(i32 slot) {}
void CTAIMaster::InitRoleParamBlock(i32 slot) {}
void CTAIMaster::ReleaseAllParamHandles() {}
void CTAIMaster::RebindBrain() {}
