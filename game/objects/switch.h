// A model that is on or off.
#pragma once

#include "game/entities/entity.h"

class CSwitch : public CEntity {
public:
	CSwitch();

	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
};
