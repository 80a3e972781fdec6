#include "game/creatures/monster.h"

#include "game/physics/objects/monster_shadow.h"

CMonster::CMonster() {}

CPhysicShadow* CMonster::GetMover() {
	return m_pShadow;
}

bool CMonster::ReloadWeaponParameters(i32 weapon) {
	return false;
}
