#include "game/physics/shadows/physic_shadow.h"

#include "engine/stream/media.h"
#include "game/physics/world/stepper.h"

void CPhysicShadow::Archive(CMedia& media) {
	PhysicArchiveBodyPtr(m_pBody, media);
	PhysicArchiveJointPtr(m_pJoint, media);
	for (QVec3* vector : {&m_vReserved0, &m_vReserved1, &m_vOrigin, &m_vVelocity, &m_vOffset}) {
		media.Archive(*vector);
	}
	media.ArchiveUnsigned(m_nMoveMode);
	media.ArchiveUnsigned(m_nShadowKind);
}

const char* PhysicMoveModeName(const CPhysicShadow& shadow) {
	const i32 mode = shadow.m_nMoveMode;
	return mode >= 0 && mode <= MSJM_TURNINGPASSENGER ? MOVE_MODE_NAMES[mode].name : "<BAD_MOVE_MODE>";
}
