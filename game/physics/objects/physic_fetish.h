// Loose debris that disappears when nobody looks.
#pragma once

#include "game/physics/objects/physic_item_base.h"

class CPhysicFetish : public CPhysicItemBase {
public:
	CPhysicFetish();
};
