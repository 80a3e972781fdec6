#include "game/ai/squads/master_pool.h"

#include <algorithm>

#include "game/ai/squads/tai_master.h"
#include "game/core/must.h"
#include "game/core/tagged_memory.h"

CTAIMasterPool g_MasterPool;

// --- Blocks

void CParamBlockPool::Create(i32 capacity, i32 handlesInBlock) {
	Destroy();
	m_nHandles = handlesInBlock;
	m_pHandles = MakeArray<TAIParamHandle>(TAG_LEVEL, capacity * handlesInBlock);
	m_pNextFree = MakeArray<i32>(TAG_LEVEL, capacity);
	if (!m_pHandles || !m_pNextFree) {
		Destroy();
		return;
	}
	m_nCapacity = capacity;
	for (i32 block = 0; block < capacity; block++) {
		m_pNextFree[block] = block + 1;
	}
}

void CParamBlockPool::Destroy() {
	MUST(m_nUsed == 0);
	TaggedDelete(m_pHandles);
	TaggedDelete(m_pNextFree);
	m_pHandles = nullptr;
	m_pNextFree = nullptr;
	m_nCapacity = m_nFreeHead = 0;
}

TAIParamBlockRef CParamBlockPool::Alloc() {
	if (m_nFreeHead == m_nCapacity) {
		return {};
	}
	const i32 block = m_nFreeHead;
	m_nFreeHead = m_pNextFree[block];
	m_nUsed++;
	TAIParamHandle* handles = m_pHandles + block * m_nHandles;
	std::fill_n(handles, m_nHandles, TAIParamHandle());
	return {handles, block};
}

void CParamBlockPool::Free(TAIParamBlockRef& block) {
	if (!block.handles) {
		return;
	}
	for (i32 i = 0; i < m_nHandles; i++) {
		ReleaseParamHandle(block.handles[i]);
	}
	m_pNextFree[block.index] = m_nFreeHead;
	m_nFreeHead = block.index;
	m_nUsed--;
	block = {};
}

// --- Squads

void CTAIMasterPool::Create(i32 capacity) {
	Destroy();
	m_nFirstWaiting = -1;
	m_pPlaces = TaggedNew(sizeof(CTAIMaster) * size_t(capacity), TAG_LEVEL);
	if (!m_pPlaces) {
		return;
	}
	m_Slots.emplace(capacity, TAG_LEVEL);
	m_GlobalBlocks.Create(capacity, SQUAD_PARAM_COUNT);
	m_FriendBlocks.Create(capacity * MAX_SQUAD_FRIENDS, ROLE_PARAM_COUNT);
	m_EnemyBlocks.Create(capacity * MAX_SQUAD_ENEMIES, ENEMY_PARAM_COUNT);
}

void CTAIMasterPool::Destroy() {
	ForEach([this](CTAIMaster& master) { FreeMaster(&master); });
	m_Slots.reset();
	TaggedDelete(m_pPlaces);
	m_pPlaces = nullptr;
	m_GlobalBlocks.Destroy();
	m_FriendBlocks.Destroy();
	m_EnemyBlocks.Destroy();
}

CTAIMaster* CTAIMasterPool::AllocMaster() {
	const i32 slot = m_Slots ? m_Slots->Take() : -1;
	if (slot == -1) {
		return nullptr;
	}
	CTAIMaster* master = MakeMaster(slot);
	master->m_nId = ++m_nLastId;
	return master;
}

CTAIMaster* CTAIMasterPool::MakeMaster(i32 slot) {
	CTAIMaster* master = new (static_cast<CTAIMaster*>(m_pPlaces) + slot) CTAIMaster();
	(*m_Slots)[slot] = master;
	master->m_nPoolIndex = slot;
	return master;
}

void CTAIMasterPool::FreeMaster(CTAIMaster* master) {
	const i32 slot = master->m_nPoolIndex;
	MUST(GetMaster(slot) == master);
	master->~CTAIMaster();
	(*m_Slots)[slot] = nullptr;
	m_Slots->Release(slot);
}

CTAIMaster* CTAIMasterPool::GetMaster(i32 slot) const {
	return m_Slots && m_Slots->IsUsed(slot) ? (*m_Slots)[slot] : nullptr;
}

CTAIMaster* CTAIMasterPool::FindMasterById(i32 id) const {
	if (m_Slots) {
		for (i32 slot : *m_Slots) {
			if ((*m_Slots)[slot]->m_nId == id) {
				return (*m_Slots)[slot];
			}
		}
	}
	return nullptr;
}

i32 CTAIMasterPool::GetTotalBytes() const {
	return i32(sizeof(*this)) + (m_Slots ? m_Slots->GetCapacity() : 0) * i32(sizeof(CTAIMaster)) + m_GlobalBlocks.GetTotalBytes() +
	       m_FriendBlocks.GetTotalBytes() + m_EnemyBlocks.GetTotalBytes() + GetParamPoolsTotalBytes();
}

i32 CTAIMasterPool::GetUsedBytes() const {
	return i32(sizeof(*this)) + GetCount() * i32(sizeof(CTAIMaster)) + m_GlobalBlocks.GetUsedBytes() + m_FriendBlocks.GetUsedBytes() +
	       m_EnemyBlocks.GetUsedBytes() + GetParamPoolsUsedBytes();
}

// --- What everybody asks

CTAIMaster* GetPooledMaster(i32 index) {
	return g_MasterPool.GetMaster(index);
}
