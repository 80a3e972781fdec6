#include "game/physics/shadows/physic_shadow.h"

void CPhysicShadow::Archive(CMedia& media) {}

const char* PhysicMoveModeName(const CPhysicShadow& shadow) {
	const i32 mode = shadow.m_nMoveMode;
	return mode >= 0 && mode <= MSJM_TURNINGPASSENGER ? MOVE_MODE_NAMES[mode].name : "<BAD_MOVE_MODE>";
}
