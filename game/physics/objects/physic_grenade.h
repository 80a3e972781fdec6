// A thrown grenade.
#pragma once

#include "game/physics/objects/physic_item_base.h"

class CPhysicGrenade : public CPhysicItemBase {
public:
	CPhysicGrenade();
};
