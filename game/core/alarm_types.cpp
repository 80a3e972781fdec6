#include "game/core/alarm_types.h"

#include "engine/text.h"
#include "game/core/ai_cvars.h"

struct AlarmRules {
	const char* name;
	f32 duration; // seconds
	i32 rank;
	f32 distance;
};

static constexpr AlarmRules RULES[] = {{"None", 0, 0, 0},        {"Damage", 60, 6, 0},           {"Steps", 20, 2, 9000},
                                       {"Shots", 30, 5, 100000}, {"FriendShots", 60, 6, 100000}, {"Door", 20, 1, 15000},
                                       {"Boom", 25, 3, 150000},  {"Reload", 30, 4, 15000},       {"OtherDamage", 60, 6, 50000}};
static_assert(std::size(RULES) == eatAlarmCount);

static const AlarmRules* FindRules(i32 type) {
	return type >= 0 && type < eatAlarmCount ? &RULES[type] : nullptr;
}

bool GetAlarmTypeInfo(i32 type, f32* duration, i32* rank) {
	const AlarmRules* rules = FindRules(type);
	if (rules && duration) {
		*duration = rules->duration;
	}
	if (rules && rank) {
		*rank = rules->rank;
	}
	return rules != nullptr;
}

f32 GetDefaultAlarmDistance(i32 type) {
	const AlarmRules* rules = FindRules(type);
	const f32 factor = ai_alarmdistancefactor.Float();
	return !rules ? 0 : factor > 0 ? rules->distance * factor : rules->distance;
}

i32 GetAlarmTypeByName(const char* name) {
	for (i32 type = 0; type < eatAlarmCount; type++) {
		if (EqualNoCase(RULES[type].name, name)) {
			return type;
		}
	}
	return eatNone;
}

const char* GetAlarmTypeName(i32 type) {
	const AlarmRules* rules = FindRules(type);
	return rules ? rules->name : "<alarmtyperror>";
}
