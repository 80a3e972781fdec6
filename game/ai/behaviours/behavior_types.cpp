#include "game/ai/behaviours/behavior_types.h"

#include <cstring>

#define BEHAVIOR_TYPE_NAME(name, ...) #name,
static constexpr const char* TYPE_NAMES[] = {FOR_EACH_BEHAVIOR_TYPE(BEHAVIOR_TYPE_NAME)};

i32 FindBehaviorType(const char* name) {
	for (i32 type = 0; type < BEHAVIOR_TYPE_COUNT; type++) {
		if (strcmp(TYPE_NAMES[type], name) == 0) {
			return type;
		}
	}
	return -1;
}

const char* GetBehaviorTypeName(i32 type) {
	return type >= 0 && type < BEHAVIOR_TYPE_COUNT ? TYPE_NAMES[type] : nullptr;
}
