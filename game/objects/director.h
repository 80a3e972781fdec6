// An entity that scripts animate and address by name.
#pragma once

#include "game/entities/entity.h"

// Always active. Its origin stays in the middle of its model, however that moves.
class CDirector : public CEntity {
public:
	CDirector();

	void Archive(CMedia& media) override;
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	i32 Update() override;
	void OnPendingAction() override;
};
