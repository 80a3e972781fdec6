// Tables that tie a name to its number: scripts, settings and messages read the same rows.
#pragma once

#include <iterator>

#include "engine/types.h"

struct NamedValue {
	const char* name;
	i32 value;
};

// For lists of the form FOR_EACH_...(X) with X(id, ...): the enumeration's members and the table's rows.
#define ENUMERATOR(id, ...) id,
// clang-format off
#define NAMED_VALUE(id) {#id, static_cast<i32>(id)}
#define NAMED_ROW(id, ...) NAMED_VALUE(id),
// clang-format on
