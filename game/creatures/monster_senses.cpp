// How much creatures see of one another.
#include "game/creatures/monster.h"

void CMonster::NextTargetPoint(i32* iterator) {
	CEntity::NextTargetPoint(iterator);
}

void CMonster::GetOrigin(QVec3& out, i32 point) {
	out = origin;
}

f32 CMonster::EvaluateVisibility(CEntity* target, TVisibilityResult& result) {
	return 0;
}

i32 CMonster::GetSeenEntityInfo(CEntity* target, i32& visible, i32& flags) {
	visible = flags = 0;
	return 0;
}
