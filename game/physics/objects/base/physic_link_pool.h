// Small records that physics objects chain into queues.
#pragma once

#include <type_traits>

#include "engine/types.h"

// The user decides what a record contains: a plain type of at most nine words.
struct CPhysicLink {
	static constexpr i32 WORDS = 9;

	// Null when all are in use.
	static CPhysicLink* Alloc();
	// Gives back every record behind this one, and with giveBack this one, too.
	static void Delete(CPhysicLink* link, bool giveBack);

	template <class T>
	T& As() {
		static_assert(std::is_trivially_copyable_v<T> && sizeof(T) <= sizeof payload && alignof(T) <= alignof(CPhysicLink));
		return *reinterpret_cast<T*>(payload);
	}

	u32 payload[WORDS];
	CPhysicLink* next; // next record in the user's chain
	i32 index;
	i32 nextFree; // -1 while in use
};

// There is one, while a level runs. The record given back last is taken next.
class CPhysicLinkPool {
public:
	static constexpr i32 CAPACITY = 512;

	void Create();
	void Free();
	void Free(i32 index);
	i32 GetUsedCount() const { return m_nUsed; }

private:
	friend CPhysicLink;

	CPhysicLink* m_pRecords = nullptr;
	i32 m_nCapacity = 0;
	i32 m_nFreeHead = 0;
	i32 m_nUsed = 0;
};

extern CPhysicLinkPool g_PhysicLinks;
