#include "game/ai/navigation/obstacles/link_locker.h"

#include "engine/math/box.h"
#include "engine/stream/media.h"
#include "game/core/ai_cvars.h"
#include "game/core/tagged_memory.h"

static CLinkLocker* s_pFirstLocker = nullptr;
static CLinkLocker* s_pLastLocker = nullptr;

template <class T>
static void MakeList(TLockList<T>& list) {
	list.items = MakeArray<T>(TAG_LEVEL, ai_maxlinklockerlinks.Int());
	list.capacity = list.items ? ai_maxlinklockerlinks.Int() : 0;
}

CLinkLocker::CLinkLocker() {
	AllLockers::Prepend(s_pFirstLocker, s_pLastLocker, *this);
	MakeList(m_Links);
	MakeList(m_Nodes);
	MakeList(m_Near);
}

CLinkLocker::~CLinkLocker() {
	Unlock();
	TaggedDelete(m_Links.items);
	TaggedDelete(m_Nodes.items);
	TaggedDelete(m_Near.items);
	AllLockers::Remove(s_pFirstLocker, s_pLastLocker, *this);
}

// Burning and blocking objects request this in every frame, but most of them don't move.
void CLinkLocker::Lock(const BBox& box, const QVec3& margin) {
	if (m_bLocked && BBoxEquals(m_Box, box) && m_vMargin == margin) {
		return;
	}
	ReleaseLocks();
	m_Box = box;
	m_vMargin = margin;
	m_bLocked = true;
	TakeLocks();
}

void CLinkLocker::Unlock() {
	ReleaseLocks();
	m_bLocked = m_bNearKnown = false;
}

void CLinkLocker::Update(bool locksNodes) {
	m_bMode = locksNodes;
	if (m_bLocked) {
		ReleaseLocks();
		TakeLocks();
	}
}

void CLinkLocker::FindLinks(CNodeStorage& store, const BBox& box) {
	static constexpr QVec3 REACH = {1000, 1000, 1000};
	if (!m_bNearKnown || !BBoxInsideWithMargin(box, m_NearBox, {})) {
		m_NearBox = {box.min - REACH, box.max + REACH};
		m_Near.count = 0;
		store.CollectLinkEnds(m_Near, m_NearBox);
		m_bNearKnown = true;
	}
	if (m_Near.IsFull()) {
		store.CollectBoxLinks(m_Links, box, true);
		return;
	}
	for (const TLinkIndex& near : m_Near) {
		if (BBoxIntersectsSegment(box, store.nodes[near.source].pos, store.nodes[near.target].pos)) {
			m_Links.Add(&store.links[near.link]);
		}
	}
}

void CLinkLocker::TakeLocks() {
	CNodeStorage* store = GetStore();
	if (!store) {
		return;
	}
	const BBox box = {m_Box.min - m_vMargin, m_Box.max + m_vMargin};
	if (m_bMode) {
		store->CollectBoxNodesAndLinks(m_Nodes, m_Links, box, true);
	} else {
		FindLinks(*store, box);
	}
	for (const i32 node : m_Nodes) {
		TNodeState& state = store->states[node];
		if (m_nOwner != NO_ENTITY) {
			state.SetOccupant(m_nOwner, 0);
		}
		state.Lock();
	}
	for (TNavLink* link : m_Links) {
		store->LockLink(*link);
	}
}

// The nodes' occupation needs no end: its time was over when it began.
void CLinkLocker::ReleaseLocks() {
	if (CNodeStorage* store = GetStore()) {
		for (TNavLink* link : m_Links) {
			store->UnlockLink(*link);
		}
		for (const i32 node : m_Nodes) {
			store->states[node].Unlock();
		}
	}
	m_Links.count = m_Nodes.count = 0;
}

// The locked links aren't saved. They are found again in the graph that is loaded with the game.
void CLinkLocker::Archive(CMedia& media) {
	if (!media.saving) {
		Unlock();
	}
	media.Archive(m_bMode);
	media.Archive(m_bLocked);
	media.Archive(m_Box);
	media.Archive(m_vMargin);
	u32 owner = u32(m_nOwner);
	media.Archive(owner);
	m_nOwner = i32(owner);
	media.Archive(m_nStoreKind);
	if (!media.saving && m_bLocked) {
		TakeLocks();
	}
}

void CLinkLocker::UnlockAll(i32 storeKind) {
	for (CLinkLocker* locker = s_pFirstLocker; locker; locker = locker->m_pNext) {
		if (locker->GetStore() == GetNodeStorage(storeKind)) {
			locker->ReleaseLocks();
			locker->m_bNearKnown = false;
		}
	}
}

void CLinkLocker::LockAll(i32 storeKind) {
	for (CLinkLocker* locker = s_pFirstLocker; locker; locker = locker->m_pNext) {
		if (locker->GetStore() == GetNodeStorage(storeKind) && locker->m_bLocked) {
			locker->TakeLocks();
		}
	}
}
