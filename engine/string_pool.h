// Slots for the texts of event arguments. The module manages buffer and capacity; a freed slot keeps both.
#pragma once

#include "engine/types.h"

struct StringSlot {
	char* buffer;
	i32 capacity;
};

class IStringPool {
public:
	virtual StringSlot* AllocString() = 0;       // or null
	virtual u32 GetHandle(StringSlot* slot) = 0; // never 0xFFFFFFFF
	virtual StringSlot* GetString(u32 handle) = 0;
	virtual void FreeString(u32 handle) = 0;
};

static_assert(sizeof(StringSlot) == 16);
