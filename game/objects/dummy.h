// A marker that nobody sees.
#pragma once

#include "game/entities/entity.h"

class CDummy : public CEntity {
public:
	CDummy();
};
