// A solid part of the level that scripts animate and move.
#pragma once

#include "game/entities/entity.h"
#include "game/physics/world/physic_geom.h"

class CCustom : public CEntity {
public:
	CCustom();

	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	// Something of the physics world may have touched it since the last frame.
	void OnPhysicTouch();

	CPhysicGeom m_Contact{POK_CUSTOM, this, PBF_STATIC};
};
