// Joins two physics objects, or one and the world.
#pragma once

#include "game/entities/entity.h"
#include "game/physics/world/physic_base.h"

class CPhysicJoint : public CPhysicBase, public CEntity {
public:
	CPhysicJoint();

	using CEntity::Archive;
	using CEntity::m_nSurface;
	using CEntity::m_pOwner;
};
