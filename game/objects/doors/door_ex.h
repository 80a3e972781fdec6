// A door that moves by itself.
#pragma once

#include "game/objects/doors/door.h"

class CDoorEx : public CDoor {
public:
	CDoorEx();
};
