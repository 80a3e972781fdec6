// Something that breaks: a pane, a crate, a lamp.
#pragma once

#include "game/entities/entity.h"
#include "game/physics/world/physic_geom.h"

class CBreakable : public CEntity {
public:
	CBreakable();

	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	// Turns the hardest hit by a physics object since the last frame into damage.
	void ApplyPhysicHit();

	CPhysicGeom m_Contact{POK_BREAKABLE, this, PBF_STATIC};
};
