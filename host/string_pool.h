// The slots for the texts of event arguments.
#pragma once

#include "engine/string_pool.h"

#include <vector>

class Recorder;

class StringPool final : public IStringPool {
public:
	explicit StringPool(Recorder& recorder);

	StringSlot* AllocString() override;
	u32 GetHandle(StringSlot* slot) override;
	StringSlot* GetString(u32 handle) override;
	void FreeString(u32 handle) override;

	u32 InUse() const { return inUse; }
	// Forgets all slots together with their buffers. Their memory is released with its tag.
	void Reset();

private:
	static constexpr u32 CAPACITY = 65536;
	static constexpr u32 END = 0xFFFFFFFE;
	static constexpr u32 TAKEN = 0xFFFFFFFF;

	Recorder& recorder;
	std::vector<StringSlot> slots;
	std::vector<u32> next; // next free slot, or TAKEN
	u32 firstFree = 0;
	u32 inUse = 0;
};
