// An entity that scripts animate and address by name.
#pragma once

#include "game/entities/entity.h"

class CDirector : public CEntity {
public:
	CDirector();

	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
};
