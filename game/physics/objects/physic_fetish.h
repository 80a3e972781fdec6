// Loose debris that disappears when nobody looks.
#pragma once

#include "game/physics/objects/physic_item_base.h"

class CPhysicFetish : public CPhysicItemBase {
public:
	CPhysicFetish();

	// Lets it disappear when the viewer won't notice, or also when he may. True when it goes.
	bool PoolUpdate(CEntity* viewer, bool force);
};
