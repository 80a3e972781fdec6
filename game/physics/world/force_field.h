// The wind or current that pushes a level's physics objects.
#pragma once

#include "engine/types.h"

class CMedia;

// Optional: g_pForceField is null in a level without the file "forcefield.cfg".
class CForceField {
public:
	CForceField();
	~CForceField();

	static void ReadScript();
	static void Shutdown();
	// Finds the entities that the file names.
	void BindEntities();
	// Whether the field works on what stands in that box.
	bool Apply(const BBox& box);
	void Archive(CMedia& media);

	QVec3 m_vForce;
	QVec3 m_vVelocity;           // of the flow, in game units a second
	QVec3 m_vDirection;
	f32 m_fSpeed = 0;
	bool m_bHoldVelocity = false;
	f32 m_fSmoothFactor = 0.1f;
};

extern CForceField* g_pForceField;
