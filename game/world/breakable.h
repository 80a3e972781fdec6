// Something that breaks: a pane, a crate, a lamp.
#pragma once

#include "game/entities/entity.h"
#include "game/physics/world/physic_geom.h"

class CBreakable : public CEntity {
public:
	CBreakable();

	CPhysicGeom m_Contact{POK_BREAKABLE, this, PBF_STATIC};
};
