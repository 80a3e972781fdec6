// Blocks the ways of the AI under an entity.
#pragma once

#include "engine/types.h"

class CEntity;
class CEvent;
class CLinkLocker;
class CMedia;

// Belongs to a dummy or a custom object, which makes it when it is first needed. It also locks nodes, because a locked link
// alone only makes a way longer.
class CNodeLock {
public:
	CNodeLock() = default;
	~CNodeLock();
	CNodeLock(const CNodeLock&) = delete;
	CNodeLock& operator=(const CNodeLock&) = delete;

	// Locks everything under the entity's world box in the graph of that kind (NodeStorageKind).
	void Lock(CEntity& entity, u32 storeKind);
	void Unlock();
	bool Exists() const { return m_pLocker != nullptr; }
	void Archive(CMedia& media);
	// Handles ET_LockUnlockNodes. 0 locks the ways on the ground, or those that were locked before; any other value unlocks
	// them.
	void Answer(CEntity& entity, const CEvent& event);

private:
	bool Make();

	CLinkLocker* m_pLocker = nullptr;
};
