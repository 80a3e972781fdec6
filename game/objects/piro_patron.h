// A charge that a trigger or an event fires.
#pragma once

#include "game/entities/entity.h"

class CPiroPatron : public CEntity {
public:
	CPiroPatron();

	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
};
