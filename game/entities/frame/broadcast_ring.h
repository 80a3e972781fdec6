// Events on their way to all entities of some types.
#pragma once

#include "engine/types.h"

class CEvent;

// The ring owns its events from the moment they are posted. Receivers only read them, and the end of a frame pass releases
// those that everybody has received.
struct TBroadcastRing {
	static constexpr i32 CAPACITY = 2048;

	struct Entry {
		CEvent* event = nullptr;
		u32 frameTag = 0; // frame in which the event was posted
		u32 typeMask = 0;
	};

	Entry entries[CAPACITY];
	i32 head = 0; // the oldest entry
	i32 tail = 0; // where the next entry goes; equal to head when the ring is empty
};
