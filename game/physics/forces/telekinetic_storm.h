// The storm that lifts and throws the objects around an actor.
#pragma once

#include "game/entities/entity_ref.h"

// Owned by the creature that has called it up (CMonster::m_pStorm).
class CTelekineticStorm {
public:
	explicit CTelekineticStorm(const CEntity* owner);

	// The settings of all storms, read anew at every level start.
	static void ReadSettings();
	// The creature that the storm belongs to, or null when it is gone.
	CEntity* GetTarget() const;
	// How fast the carried objects circle.
	f32 GetLiftFactor() const;

	bool m_bFastSpin = false;
	QVec3 m_vOrigin; // the centre
	TEntityRef m_Owner;
};
