// A door that moves by itself.
#pragma once

#include "game/world/door.h"

class CDoorEx : public CDoor {
public:
	CDoorEx();
};
