// A physics object of one shape.
#pragma once

#include "game/physics/world/physic.h"

class CSimplePhysic : public CPhysic {
public:
	CSimplePhysic();

	void TraceAgainst(TraceRequest& request) override;
	physics::dxGeom* GetGeom() override { return m_pGeom; }

	physics::dxGeom* m_pGeom = nullptr;
	QVec3 m_mRotation[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
	QVec3 m_vGeomPos;
	BBox m_Box;                      // of the shape, round its own centre
};
