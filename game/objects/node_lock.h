// Closes the ways of the AI under an entity.
#pragma once

#include "engine/types.h"

class CEntity;
class CEvent;
class CLinkLocker;
class CMedia;

// Owned by a dummy or a custom object, and made when it is needed first. It locks nodes, too: a locked link alone only makes
// a way longer.
class CNodeLock {
public:
	CNodeLock() = default;
	~CNodeLock();
	CNodeLock(const CNodeLock&) = delete;
	CNodeLock& operator=(const CNodeLock&) = delete;

	// Under the entity's world box, in the graph of that kind (NodeStorageKind).
	void Lock(CEntity& entity, u32 storeKind);
	void Unlock();
	bool Exists() const { return m_pLocker; }
	void Archive(CMedia& media);
	// ET_LockUnlockNodes: 0 locks the ways on the ground, or those that were locked before; anything else gives them back.
	void Answer(CEntity& entity, const CEvent& event);

private:
	bool Make();

	CLinkLocker* m_pLocker = nullptr;
};
