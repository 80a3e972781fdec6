// The memory for squads, and the handles of the values that their decisions use.
#pragma once

#include <optional>

#include "game/ai/brain/params/tai_params.h"
#include "game/core/index_list.h"

class CMedia;
class CTAIMaster;

// Blocks of handles for one scope, each for one squad, friend or enemy.
class CParamBlockPool {
public:
	// Without memory the pool stays empty. The blocks of the previous pool must have been returned.
	void Create(i32 capacity, i32 handlesInBlock);
	void Destroy();

	// Handles are clear at first; a full pool gives none.
	TAIParamBlockRef Alloc();
	// Releases its handles; nothing happens without a block.
	void Free(TAIParamBlockRef& block);

	i32 GetBytes(i32 blocks) const { return i32(sizeof(*this)) + blocks * (m_nHandles * i32(sizeof(TAIParamHandle)) + i32(sizeof(i32))); }
	i32 GetTotalBytes() const { return GetBytes(m_nCapacity); }
	i32 GetUsedBytes() const { return GetBytes(m_nUsed); }

private:
	TAIParamHandle* m_pHandles = nullptr;
	i32* m_pNextFree = nullptr; // for each free block; the capacity ends the chain
	i32 m_nHandles = 0;
	i32 m_nCapacity = 0;
	i32 m_nUsed = 0;
	i32 m_nFreeHead = 0;
};

// A slot keeps its place in the order, and an id is never given again.
class CTAIMasterPool {
public:
	void Create(i32 capacity);
	void Destroy(); // deletes all squads

	CTAIMaster* AllocMaster(); // null when the pool is full
	void FreeMaster(CTAIMaster* master);
	CTAIMaster* GetMaster(i32 slot) const; // null when the slot isn't used
	CTAIMaster* FindMasterById(i32 id) const;
	i32 GetCount() const { return m_Slots ? m_Slots->GetCount() : 0; }
	// Each squad keeps its slot. To be read when the entities are made, but haven't read their own values.
	void Archive(CMedia& media);

	i32 GetTotalBytes() const;
	i32 GetUsedBytes() const;

	// Calls visit with every squad. It may free the one that it was called with.
	template <class Visit>
	void ForEach(Visit visit) {
		if (m_Slots) {
			for (i32 slot : *m_Slots) {
				visit(*(*m_Slots)[slot]);
			}
		}
	}

	i32 m_nLastId = 0;
	i32 m_nFirstWaiting = -1; // slot of the first squad that decides in the next frame, because this one has no time left; -1 for none
	CParamBlockPool m_GlobalBlocks; // one for each squad
	CParamBlockPool m_FriendBlocks; // one for each friend slot
	CParamBlockPool m_EnemyBlocks;

private:
	CTAIMaster* MakeMaster(i32 slot); // in a slot that has just been taken
	void LoadMaster(CMedia& media);

	std::optional<TIndexList<CTAIMaster*>> m_Slots; // null in a slot that isn't used
	void* m_pPlaces = nullptr;
};

extern CTAIMasterPool g_MasterPool;
