#include "game/objects/node_lock.h"

#include "engine/stream/media.h"
#include "game/ai/navigation/obstacles/link_locker.h"
#include "game/core/events/event.h"
#include "game/core/tagged_memory.h"
#include "game/entities/entity.h"

CNodeLock::~CNodeLock() {
	DeleteObject(m_pLocker);
}

bool CNodeLock::Make() {
	if (!m_pLocker) {
		m_pLocker = MakeObject<CLinkLocker>(TAG_LEVEL);
		if (m_pLocker) {
			m_pLocker->Update(true);
		}
	}
	return m_pLocker != nullptr;
}

void CNodeLock::Lock(CEntity& entity, u32 storeKind) {
	static constexpr QVec3 MARGIN = {100, 100, 100};
	if (!Make()) {
		return;
	}
	if (m_pLocker->m_nStoreKind != storeKind) {
		m_pLocker->Unlock();
		m_pLocker->m_nStoreKind = storeKind;
	}
	m_pLocker->Lock(*entity.GetWorldBoxCached(), MARGIN);
}

void CNodeLock::Unlock() {
	if (m_pLocker) {
		m_pLocker->Unlock();
	}
}

void CNodeLock::Answer(CEntity& entity, const CEvent& event) {
	if (event.args.GetInt(0)) {
		Unlock();
	} else {
		Lock(entity, m_pLocker ? m_pLocker->m_nStoreKind : i32(NSK_GROUND));
	}
}

void CNodeLock::Archive(CMedia& media) {
	bool exists = media.saving && m_pLocker;
	media.Archive(exists);
	if (exists && !media.failed && media.Require(Make(), "memory for locked nodes")) {
		m_pLocker->Archive(media);
	}
}
