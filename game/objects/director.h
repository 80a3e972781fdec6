// An entity that scripts animate and find by name.
#pragma once

#include "game/entities/entity.h"

// Always active. Its origin stays at the centre of its model, wherever that moves.
class CDirector : public CEntity {
public:
	CDirector();

	void Archive(CMedia& media) override;
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	i32 Update() override;
	void OnPendingAction() override;
};
