// A door that its animations open and close.
#pragma once

#include "game/entities/entity.h"
#include "game/physics/world/physic_geom.h"

// Opens and closes the portals of the world that it stands in.
class CDoor : public CEntity {
public:
	CDoor();

	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	// Something of the physics world may have touched it since the last frame.
	void OnPhysicTouch();

	void TraceAgainst(TraceRequest& request) override;
	BBox GetTraceBounds() override { return m_pModel ? GetModelReach() : m_WorldBox; }

	CPhysicGeom m_Contact{POK_DOOR, this, PBF_STATIC};
	i32 m_nOpenSound = -1;
	i32 m_nCloseSound = -1;
	i32 m_aPortals[4] = {-1, -1, -1, -1};
	i32 m_nPortals = 0;
};
