// A physics object of several shapes on one body.
#pragma once

#include "game/physics/objects/physic_geom_record.h"
#include "game/physics/world/physic.h"

class CCompositePhysic : public CPhysic {
public:
	CCompositePhysic();

	void TraceAgainst(TraceRequest& request) override;

	// Refreshes where the parts stand; needed when m_nPartsFrame is older than the frame.
	void UpdatePartTransforms();

	PhysicGeomRecord* m_pParts = nullptr;
	i32 m_nParts = 0;
	i32 m_nPartsFrame = -1;

protected:
	// With a factor other than 1 the parts count as so much larger.
	void TraceParts(TraceRequest& request, f32 growth);
};
