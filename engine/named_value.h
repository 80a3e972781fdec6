// Tables of names and numbers, shared by scripts, settings and messages.
#pragma once

#include <iterator>

#include "engine/types.h"

struct NamedValue {
	const char* name;
	i32 value;
};

// For lists of the form FOR_EACH_...(X) with X(id, ...). These make the members of an enumeration and the rows of a table.
#define ENUMERATOR(id, ...) id,
// clang-format off
#define NAMED_VALUE(id) {#id, static_cast<i32>(id)}
#define NAMED_ROW(id, ...) NAMED_VALUE(id),
// clang-format on
