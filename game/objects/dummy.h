// An invisible marker.
#pragma once

#include "game/entities/entity.h"
#include "game/objects/node_lock.h"

// Scripts find it by name and read its place. It can block the ways of the AI under its box.
class CDummy : public CEntity {
public:
	CDummy();

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	i32 Update() override;
	virtual void LockUnlockNodes(CEvent* event) { m_NodeLock.Answer(*this, *event); }

private:
	static const EventTable<CDummy> s_Events;

	void EH_LockUnlockNodes(CEvent* event) { LockUnlockNodes(event); }

	CNodeLock m_NodeLock;
};
