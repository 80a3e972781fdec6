#include "game/physics/objects/base/physic_link_pool.h"

#include <utility>

#include "game/core/tagged_memory.h"

CPhysicLinkPool g_PhysicLinks;

void CPhysicLinkPool::Create() {
	Free();
	m_pRecords = static_cast<CPhysicLink*>(TaggedNew(sizeof(CPhysicLink) * CAPACITY, TAG_LEVEL));
	m_nCapacity = m_pRecords ? CAPACITY : 0;
	for (i32 i = 0; i < m_nCapacity; i++) {
		m_pRecords[i] = {{}, nullptr, i, i + 1};
	}
}

void CPhysicLinkPool::Free() {
	TaggedDelete(std::exchange(m_pRecords, nullptr));
	m_nCapacity = m_nFreeHead = m_nUsed = 0;
}

void CPhysicLinkPool::Free(i32 index) {
	while (index != -1) {
		CPhysicLink& record = m_pRecords[index];
		CPhysicLink* next = std::exchange(record.next, nullptr);
		record.nextFree = std::exchange(m_nFreeHead, index);
		m_nUsed--;
		index = next ? next->index : -1;
	}
}

CPhysicLink* CPhysicLink::Alloc() {
	CPhysicLinkPool& pool = g_PhysicLinks;
	if (pool.m_nFreeHead == pool.m_nCapacity) {
		return nullptr;
	}
	CPhysicLink* link = &pool.m_pRecords[pool.m_nFreeHead];
	pool.m_nFreeHead = std::exchange(link->nextFree, -1);
	pool.m_nUsed++;
	link->next = nullptr;
	return link;
}

void CPhysicLink::Delete(CPhysicLink* link, bool giveBack) {
	if (giveBack) {
		g_PhysicLinks.Free(link->index);
	} else if (CPhysicLink* next = std::exchange(link->next, nullptr)) {
		g_PhysicLinks.Free(next->index);
	}
}
