#include "game/ai/navigation/link_locker.h"

#include "game/core/stream/media.h"

CLinkLocker::~CLinkLocker() {
	Unlock();
}

void CLinkLocker::Lock(const BBox& box, const QVec3& margin) {
	m_Box = box;
	m_vMargin = margin;
	m_bLocked = true;
}

void CLinkLocker::Unlock() {
	m_bLocked = false;
}

void CLinkLocker::Update(bool locksNodes) {
	m_bMode = locksNodes;
	if (m_bLocked) {
		Unlock();
		Lock(m_Box, m_vMargin);
	}
}

void CLinkLocker::Archive(CMedia& media) {
	media.Archive(m_bMode);
	media.Archive(m_bLocked);
	media.Archive(m_Box);
	media.Archive(m_vMargin);
	u32 owner = u32(m_nOwner);
	media.Archive(owner);
	m_nOwner = i32(owner);
	media.Archive(m_nStoreKind);
	if (!media.saving && m_bLocked) {
		Lock(m_Box, m_vMargin);
	}
}

void CLinkLocker::UnlockAll(i32 storeKind) {}
void CLinkLocker::LockAll(i32 storeKind) {}
