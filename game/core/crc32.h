// The common CRC-32, as in zip archives, over any number of blocks.
#pragma once

#include "engine/types.h"

// The caller sets the register to 0xFFFFFFFF before the first block and inverts it after the last.
class CCrc32 {
public:
	void InitTable();
	void FreeTable() { table = nullptr; }
	// False without a table.
	bool Update(const void* data, i32 length, u32& crcRegister) const;

private:
	const u32* table = nullptr;
};
