// Lets a creature catch a physics object from afar and draw it near.
#pragma once

#include "game/entities/entity_ref.h"

class CEntity;
class CPhysic;

// Owned by the creature. The hold ends when it isn't renewed in every frame.
class CPhysicPuller {
public:
	// Pulls the held object towards the end point. If there is none, first catches the nearest object on the way. False
	// when there is nothing to pull.
	bool CatchPhysic(const CEntity* ignored, const QVec3& start, const QVec3& end);
	CPhysic* GetHeld() const;
	bool Pull(const QVec3& target);

	TEntityRef m_Held;
	i32 m_nBody = 0; // which of its bodies (physic_ids.h)
	u32 m_nLastFrame = 0;
};
