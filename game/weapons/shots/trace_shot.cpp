#include "game/weapons/weapon.h"

bool CWeapon::TraceShot(CEntity* shooter, const QVec3& start, const QVec3& direction, const TShotValues& shot,
                        QVec3* hitPoint, CEntity* alsoIgnored, const TCameraKickInfo* kick) {
	return false;
}
