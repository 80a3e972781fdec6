// What a squad has heard without seeing an enemy.
#include "game/ai/squads/tai_master.h"

bool CTAIMaster::AddAlarm(const QVec3& pos, i32 type, f32 value, EntityUid source, i32 friendSlot) { return false; }
f32 CTAIMaster::GetTopAlarm(QVec3* pos, i32* type, f32* value) const { return -1; }
