// The memory for the squads' stored values of one fact.
#pragma once

#include "game/ai/brain/params/tai_params.h"

// A fixed number of elements in one block of the level's memory. An element holds a value for each argument of
// the fact. The one given back last is taken first.
class CTAIParamPool {
public:
	// Up to 32767 elements. Without memory the pool stays empty.
	void Init(i32 slots, i32 capacity);
	void Term(); // every handle has been released before

	// A full pool leaves the handle without values.
	void Alloc(TAIParamHandle& handle);
	void Free(u16 element);

	i32 GetUsedBytes() const { return m_nUsed * GetElementSize() + i32(sizeof(*this)); }
	i32 GetTotalBytes() const { return m_nCapacity * GetElementSize() + i32(sizeof(*this)); }

private:
	static constexpr u16 InUse = 0xFFFF;

	i32 GetElementSize() const { return m_nSlots * i32(sizeof(TAIParamValue)) + i32(sizeof(u16)); }

	TAIParamValue* m_pValues = nullptr; // the elements one behind the other
	u16* m_pLinks = nullptr;            // for each element the next free one, behind the values in the same block
	i32 m_nSlots = 0;
	i32 m_nCapacity = 0;
	i32 m_nHead = 0; // the first free element; the capacity when none is
	i32 m_nUsed = 0;
};
