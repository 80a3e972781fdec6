// A solid object that blocks the way until it is destroyed.
#pragma once

#include "game/entities/entity.h"
#include "game/physics/world/physic_geom.h"

class CDestructible : public CEntity {
public:
	CDestructible();

	CPhysicGeom m_Contact{POK_DESTRUCTIBLE, this, PBF_STATIC};
};
