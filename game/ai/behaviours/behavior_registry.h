// Makes and deletes behaviours. Each kind has a pool of its own. When that is full, behaviours use the common overflow
// memory.
#pragma once

#include "game/ai/behaviours/behavior_types.h"

class CActor;
class CBehavior;

// A fixed number of places for one kind of object, allocated once for a level.
class CBehaviorPool {
public:
	// False without memory; the pool is always full then.
	bool Init(i32 capacity, size_t objectSize);
	void Release(); // when nothing in it lives any more

	// The place that was given back last; null when all are taken.
	void* Alloc(i32* slot);
	void Free(i32 slot);

	i32 GetCount() const { return m_nInUse; }
	bool IsFull() const { return m_nFreeHead == m_nCapacity; }
	size_t GetReservedSize() const;

private:
	i32* m_pNextFree = nullptr; // for each slot, before the places; the capacity ends the chain
	u8* m_pPlaces = nullptr;
	size_t m_nPlaceSize = 0;
	i32 m_nFreeHead = 0;
	i32 m_nCapacity = 0;
	i32 m_nInUse = 0;
};

// Everything about a kind.
struct TBehaviorRow {
	const char* name;
	i32 type; // EBehaviorType
	i32 capacity;
	size_t size; // size of an object; 0 when the kind has no class
	CBehavior* (*construct)(void* place);
	CBehaviorPool* pool;
};

// Null for an id that is none.
const TBehaviorRow* GetBehaviorRow(i32 type);
// Whether that kind can run at all.
bool HasBehaviorClass(i32 type);

// Null for an unknown type, for a kind without a class, and without memory. The caller has to report this.
CBehavior* CreateBehavior(i32 type, CActor* owner);
// For the constructor of CBehavior: the owner of the behaviour that is being made.
CActor* GetBehaviorOwner();
// Also deletes all its sub-behaviours.
void DeleteBehavior(CBehavior* behavior);

// Called at the start of a level's AI, and at its end, when no behaviour is left.
void InitBehaviorPools();
void ReleaseBehaviorPools();
size_t GetBehaviorPoolSize();
