// A model that is on or off.
#pragma once

#include "game/entities/entity.h"

// The level's scripts read its state, animate it and give it a meaning. ET_Active switches it, or a trigger that controls it
// through a script.
class CSwitch : public CEntity {
public:
	CSwitch();

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override;
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	i32 Update() override;
	void OnPendingAction() override;

private:
	static const EventTable<CSwitch> s_Events;

	void EH_Active(CEvent* event);
	void EH_Delete(CEvent*) {} // it stays for the whole level
};
