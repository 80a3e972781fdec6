// The kinds of alarm that a creature can notice.
#pragma once

#include "engine/named_value.h"

enum EAIAlarmType : i32 {
	eatNone,
	eatDamage,
	eatSteps,
	eatShots,
	eatFriendShots,
	eatDoor,
	eatBoom,
	eatReload,
	eatOtherDamage,
	eatAlarmCount
};

inline constexpr NamedValue ALARM_CONSTANTS[] = {
	NAMED_VALUE(eatNone), NAMED_VALUE(eatDamage), NAMED_VALUE(eatSteps),  NAMED_VALUE(eatShots),       NAMED_VALUE(eatFriendShots),
	NAMED_VALUE(eatDoor), NAMED_VALUE(eatBoom),   NAMED_VALUE(eatReload), NAMED_VALUE(eatOtherDamage), NAMED_VALUE(eatAlarmCount),
};

// How long an alarm of this type lasts, in seconds, and how important it is. Either pointer may be null. False, with
// nothing written, for an unknown type.
bool GetAlarmTypeInfo(i32 type, f32* duration, i32* rank);
// How far away an alarm of the type is heard by default.
f32 GetDefaultAlarmDistance(i32 type);
// Ignores case; eatNone for an unknown name.
i32 GetAlarmTypeByName(const char* name);
const char* GetAlarmTypeName(i32 type);
