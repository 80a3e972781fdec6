// What a squad has heard without seeing an enemy: the four longest alarms.
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/behavior_results.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"

static void ForgetAlarmParams(CTAIMaster& master) {
	static constexpr ETAIParam ABOUT_ALARMS[] = {param_AlarmCount,       param_AlarmTypeCount,  param_AvgAlarmTime,
	                                             param_MaxAlarmTime,     param_MinAlarmTime,    param_AvgAlarmTypeTime,
	                                             param_MaxAlarmTypeTime, param_MinAlarmTypeTime};
	for (ETAIParam param : ABOUT_ALARMS) {
		ForgetParam(master, param);
	}
}

// A source has one alarm. When all places are taken, a later end replaces the earliest one. -1 when the alarm must yield.
static i32 FindAlarmPlace(TFixedIndexList<TAIAlarm, MAX_SQUAD_ALARMS>& alarms, EntityUid source, f32 endTime) {
	i32 earliest = -1;
	f32 earliestEnd = endTime;
	for (i32 slot : alarms) {
		if (alarms[slot].m_nSource == source) {
			return slot;
		}
		if (alarms[slot].m_fEndTime < earliestEnd) {
			earliest = slot;
			earliestEnd = alarms[slot].m_fEndTime;
		}
	}
	const i32 taken = alarms.Take();
	return taken == -1 ? earliest : taken;
}

bool CTAIMaster::AddAlarm(const QVec3& pos, i32 type, f32 value, EntityUid source, i32 friendSlot) {
	static constexpr f32 DURATION_SPREAD = 0.1f, LEAST_SIGNAL_PERIOD = 1, PERIOD_SPREAD = 0.5f;
	f32 duration;
	if (!m_Friends.IsUsed(friendSlot) || !GetAlarmTypeInfo(type, &duration, nullptr)) {
		return false;
	}
	const f32 endTime = g_fAITime + RandomAround(duration, DURATION_SPREAD);
	const i32 slot = FindAlarmPlace(m_Alarms, source, endTime);
	if (slot == -1) {
		return false;
	}
	ForgetAlarmParams(*this);
	TAIAlarm& alarm = m_Alarms[slot];
	// Who is hit hears the shot a moment later, and then others that miss. They only tell him where the shooter is.
	if (type != eatDamage && alarm.m_nType == eatDamage && alarm.m_nSource == source && alarm.m_fEndTime > g_fAITime) {
		alarm.m_vPos = pos;
	} else {
		alarm = {type, friendSlot, endTime, value, source, pos};
	}
	if (m_fAlarmSignalTime < g_fAITime) {
		m_fAlarmSignalTime = g_fAITime + LEAST_SIGNAL_PERIOD + PERIOD_SPREAD * RandomShare();
		SignalRole(friendSlot, ebrAlarm);
	}
	return true;
}

f32 CTAIMaster::GetTopAlarm(QVec3* pos, i32* type, f32* value) const {
	const TAIAlarm* top = nullptr;
	for (i32 slot : m_Alarms) {
		if (!top || m_Alarms[slot].m_fEndTime > top->m_fEndTime) {
			top = &m_Alarms[slot];
		}
	}
	if (!top) {
		return -1;
	}
	*pos = top->m_vPos;
	*type = top->m_nType;
	*value = top->m_fValue;
	return top->m_fEndTime;
}

// The friends forget theirs, too.
void CTAIMaster::OnEnemiesChanged() {
	for (i32 slot : m_Friends) {
		m_Friends[slot].m_pActor->ResetAlarmState();
	}
	if (m_Alarms.GetCount() > 0) {
		m_Alarms.Reset();
	}
	ForgetAlarmParams(*this);
}
