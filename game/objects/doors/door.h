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

	// --- For the AI's movers ---
	// Whether one can go through now.
	virtual bool IsPassable();
	// Lets one pass at a time: who is near and gets false has to wait. To be asked in each frame.
	bool RequestPassage(const CEntity* mover);

	void TraceAgainst(TraceRequest& request) override;
	BBox GetTraceBounds() override { return m_pModel ? GetModelReach() : m_WorldBox; }

	CPhysicGeom m_Contact{POK_DOOR, this, PBF_STATIC};
	i32 m_nOpenSound = -1;
	i32 m_nCloseSound = -1;
	i32 m_aPortals[4] = {-1, -1, -1, -1};
	i32 m_nPortals = 0;
	i32 m_nPasser = NO_ENTITY; // who may pass
	f32 m_fPassGrantEnd = 0;   // AI time
	f32 m_fPassRadius = 2500;  // round the centre: who is there asks
	QVec3 m_vCentre;
};
