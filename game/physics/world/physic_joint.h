// Joins two physics objects, or one and the world.
#pragma once

#include "game/entities/entity.h"
#include "game/physics/world/physic_base.h"

namespace physics {
struct dxJoint;
}

class CPhysicJoint : public CPhysicBase, public CEntity {
public:
	CPhysicJoint();

	// The library is about to destroy a joint of this entity.
	void OnJointDestroyed(physics::dxJoint* joint);

	using CEntity::Archive;
	using CEntity::m_nSurface;
	using CEntity::m_pOwner;
};
