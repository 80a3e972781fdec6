// An object that only plays animations.
#pragma once

#include "game/entities/entity.h"

class CAnimObject : public CEntity {
public:
	CAnimObject();
};
