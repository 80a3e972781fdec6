// A menu of choices that the host shows for the module.
#pragma once

#include "engine/types.h"

struct PopupMenuRecord {
	const char* const* keys = nullptr; // or null
	const char* const* items = nullptr;
	i32 count = 0;                            // 0 closes the open menu
	void (*release)(intptr_t user) = nullptr; // called once when the menu is gone; or null
	i32 (*callback)(i32 item, intptr_t user) = nullptr;
	intptr_t user = 0;
	i32 left = 0;
	i32 top = 0;
	u8 one = 1;
	i32 zero = 0;
};
using TPopupMenu = PopupMenuRecord;

static_assert(sizeof(PopupMenuRecord) == 64);
