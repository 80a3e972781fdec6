// Facts about alarms that the squad has noticed. Some take an EAIAlarmType. An alarm that is over but still known has a
// negative remaining time.
#include "game/ai/brain/params/member_values.h"
#include "game/ai/brain/params/tai_param_handlers.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"

static f32 TimeLeft(const TAIAlarm& alarm) {
	return alarm.m_fEndTime - g_fAITime;
}

static auto OfType(u32 type) {
	return [=](const TAIAlarm& alarm) { return alarm.m_nType == i32(type); };
}

static constexpr auto DISTANCE = &TAIAlarm::m_fValue;

namespace TAIParams {
f32 AlarmCount(CTAIMaster& master, u32) {
	return f32(master.m_Alarms.GetCount());
}
f32 AvgAlarmTime(CTAIMaster& master, u32) {
	return GetAverage(master.m_Alarms, TimeLeft);
}
f32 MaxAlarmTime(CTAIMaster& master, u32) {
	return GetHighest(master.m_Alarms, TimeLeft);
}
f32 MinAlarmTime(CTAIMaster& master, u32) {
	return GetLowest(master.m_Alarms, TimeLeft);
}
f32 AvgAlarmDistance(CTAIMaster& master, u32) {
	return GetAverage(master.m_Alarms, DISTANCE);
}
f32 MaxAlarmDistance(CTAIMaster& master, u32) {
	return GetHighest(master.m_Alarms, DISTANCE);
}
f32 MinAlarmDistance(CTAIMaster& master, u32) {
	return GetLowest(master.m_Alarms, DISTANCE);
}

f32 AlarmTypeCount(CTAIMaster& master, u32 type) {
	return GetSum(master.m_Alarms, OfType(type));
}
f32 AvgAlarmTypeTime(CTAIMaster& master, u32 type) {
	return GetAverageOf(master.m_Alarms, TimeLeft, OfType(type));
}
f32 MaxAlarmTypeTime(CTAIMaster& master, u32 type) {
	return GetHighestOf(master.m_Alarms, TimeLeft, OfType(type));
}
f32 MinAlarmTypeTime(CTAIMaster& master, u32 type) {
	return GetLowestOf(master.m_Alarms, TimeLeft, OfType(type));
}
f32 AvgAlarmTypeDistance(CTAIMaster& master, u32 type) {
	return GetAverageOf(master.m_Alarms, DISTANCE, OfType(type));
}
f32 MaxAlarmTypeDistance(CTAIMaster& master, u32 type) {
	return GetHighestOf(master.m_Alarms, DISTANCE, OfType(type));
}
f32 MinAlarmTypeDistance(CTAIMaster& master, u32 type) {
	return GetLowestOf(master.m_Alarms, DISTANCE, OfType(type));
}
} // namespace TAIParams
