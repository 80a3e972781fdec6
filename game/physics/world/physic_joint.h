// Joins two physics objects, or one and the world.
#pragma once

#include "game/entities/entity.h"
#include "game/physics/world/physic_base.h"
#include "game/physics/world/physic_joint_desc.h"

namespace physics {
struct dxJoint;
}

class CPhysicJoint : public CPhysicBase, public CEntity {
public:
	CPhysicJoint();

	// Takes the entity out of the level, and its joints out of the physics world at once.
	void Delete();
	// The library is about to destroy a joint of this entity.
	void OnJointDestroyed(physics::dxJoint* joint);

	using CEntity::Archive;
	using CEntity::m_nSurface;
	using CEntity::m_pOwner;

	PhysicJointDesc m_Desc;          // body1 and body2 are the indices of the joined entities
};
