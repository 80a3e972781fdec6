// Loose debris that disappears when nobody looks.
#pragma once

#include "game/physics/objects/physic_item_base.h"

class CPhysicFetish : public CPhysicItemBase {
public:
	CPhysicFetish();

	// Lets it disappear when the viewer won't notice, or also when he may. True when it goes.
	bool PoolUpdate(CEntity* viewer, bool force);
	// Goes after so many milliseconds, seen or not.
	void SetLifeTime(u32 time) { m_dwLifeTime = time; }

	u32 m_dwLifeTime = 0; // 0 for none
};
