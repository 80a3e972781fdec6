// Keeps the AI's paths away from obstacles.
#pragma once

#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/linked_list.h"

class CMedia;

// Owned by entities that block a way. It locks the navigation links that cross a box, and if asked the
// nodes in it. Links and nodes count their locks, so that any number of lockers may overlap.
class CLinkLocker {
public:
	CLinkLocker();
	~CLinkLocker();
	CLinkLocker(const CLinkLocker&) = delete;
	CLinkLocker& operator=(const CLinkLocker&) = delete;

	// Enlarges the box by the margin on every side. Previous locks are released.
	void Lock(const BBox& box, const QVec3& margin);
	void Unlock();
	// Sets whether nodes are locked too, and renews the present locks.
	void Update(bool locksNodes);
	bool IsLocked() const { return m_bLocked; }
	void Archive(CMedia& media);

	// For a store whose graph is about to go: all lockers let go of it, and later lock the new one as far
	// as they held locks before.
	static void UnlockAll(i32 storeKind);
	static void LockAll(i32 storeKind);

	bool m_bMode = false; // locks nodes, too
	bool m_bLocked = false;
	BBox m_Box;
	QVec3 m_vMargin;
	i32 m_nOwner = NO_ENTITY;      // the entity that occupies the nodes
	u32 m_nStoreKind = NSK_GROUND; // change it only while unlocked

private:
	CNodeStorage* GetStore() const { return GetNodeStorage(i32(m_nStoreKind)); }
	void TakeLocks();
	void ReleaseLocks();
	void FindLinks(CNodeStorage& store, const BBox& box);

	TLockList<TNavLink*> m_Links;
	// Links in a larger box, among which a slowly moving object finds its own. Not used when the graph is so dense that the
	// list is full.
	TLockList<TLinkIndex> m_Near;
	BBox m_NearBox = {};
	bool m_bNearKnown = false;
	TLockList<i32> m_Nodes;
	CLinkLocker* m_pNext = nullptr;
	CLinkLocker* m_pPrevious = nullptr;
	using AllLockers = TLinkedList<CLinkLocker, &CLinkLocker::m_pNext, &CLinkLocker::m_pPrevious>;
};
