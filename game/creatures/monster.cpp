#include "game/creatures/monster.h"

CMonster::CMonster() {}

bool CMonster::ReloadWeaponParameters(i32 weapon) {
	return false;
}
