// A bullet that hangs in a creature's shield.
#pragma once

#include "game/physics/objects/simple_physic.h"

// The level's bullets are made ahead; the shield's manager keeps them.
class CPhysicBullet : public CSimplePhysic {
public:
	CPhysicBullet();
};
