// Locks the links that an object blocks.
#pragma once

#include "engine/types.h"

class CLinkLocker {
public:
	// For a store whose graph is about to go: all lockers let go of it, and later lock the new one as far
	// as they held locks before.
	static void UnlockAll(i32 storeKind);
	static void LockAll(i32 storeKind);
};
