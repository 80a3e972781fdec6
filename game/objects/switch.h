// A model that is either on or off.
#pragma once

#include "game/entities/entity.h"

// The level's scripts read its state, animate it and give it a meaning. It is switched by ET_Active, or by a trigger that
// controls it through a script.
class CSwitch : public CEntity {
public:
	CSwitch();

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	i32 Update() override;
	void OnPendingAction() override;

private:
	static const EventTable<CSwitch> s_Events;

	void EH_Active(CEvent* event);
	void EH_Delete(CEvent*) {} // it exists as long as the level
};
