#include "game/physics/world/physic_joint.h"

CPhysicJoint::CPhysicJoint() : CPhysicBase(PBF_STATIC) {
	m_nKind = POK_JOINT;
	CPhysicBase::m_pOwner = this;
	m_dwType = ET_PHYSICJOINT;
}

void CPhysicJoint::Delete() {
	CEntity::Delete();
}

void CPhysicJoint::OnJointDestroyed(physics::dxJoint* joint) {}
