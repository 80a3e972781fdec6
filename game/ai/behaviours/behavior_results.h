// Why a behaviour has ended, or what it has noticed. Each reason is a bit, so that they can be combined.
#pragma once

#include "engine/named_value.h"

enum EBehaviorResult : i32 {
	ebrUnused = 0,
	ebrProcessing = 0x1,
	ebrTemplateStarted = 0x2,
	ebrResultError = 0x4,
	ebrEnemyDisappear = 0x8,
	ebrNodeNotSafe = 0x10,
	ebrCTFSignal = 0x20,
	ebrPerish = 0x40,
	ebrGoalReached = 0x80,
	ebrTimeLeave = 0x100,
	ebrAlarm = 0x200,
	ebrEnemyDetected = 0x400,
	ebrEnemyGetingAway = 0x800,
	ebrInflictedDamage = 0x1000,
	ebrEnemyIsNear = 0x2000,
	ebrBaseLeave = 0x4000,
	ebrForcedEndWithIgnore = 0x8000,
	ebrPathNotFound = 0x10000,
	ebrNeedReload = 0x20000,
	ebrEnemyMemoryChanged = 0x40000,
	ebrReady = 0x80000,
	ebrStateTimeout = 0x100000,
	ebrOnFireLine = 0x200000,
	ebrForcedEnd = 0x400000,
	ebrTargetBeyondReach = 0x800000,
	ebrMemberRemoved = 0x1000000,
	ebrDangerestProjectile = 0x2000000,
	ebrMaxValue = 26 // the number of bits
};

inline constexpr NamedValue BEHAVIOR_RESULT_CONSTANTS[] = {
	NAMED_VALUE(ebrUnused),
	NAMED_VALUE(ebrProcessing),
	NAMED_VALUE(ebrTemplateStarted),
	NAMED_VALUE(ebrResultError),
	NAMED_VALUE(ebrEnemyDisappear),
	NAMED_VALUE(ebrNodeNotSafe),
	NAMED_VALUE(ebrCTFSignal),
	NAMED_VALUE(ebrPerish),
	NAMED_VALUE(ebrGoalReached),
	NAMED_VALUE(ebrTimeLeave),
	NAMED_VALUE(ebrAlarm),
	NAMED_VALUE(ebrEnemyDetected),
	NAMED_VALUE(ebrEnemyGetingAway),
	NAMED_VALUE(ebrInflictedDamage),
	NAMED_VALUE(ebrEnemyIsNear),
	NAMED_VALUE(ebrBaseLeave),
	NAMED_VALUE(ebrForcedEndWithIgnore),
	NAMED_VALUE(ebrPathNotFound),
	NAMED_VALUE(ebrNeedReload),
	NAMED_VALUE(ebrEnemyMemoryChanged),
	NAMED_VALUE(ebrReady),
	NAMED_VALUE(ebrStateTimeout),
	NAMED_VALUE(ebrOnFireLine),
	NAMED_VALUE(ebrForcedEnd),
	NAMED_VALUE(ebrTargetBeyondReach),
	NAMED_VALUE(ebrMemberRemoved),
	NAMED_VALUE(ebrDangerestProjectile),
	NAMED_VALUE(ebrMaxValue),
};

// The names of the bits and the number, for developers. The next call overwrites the text.
const char* GetBehaviorResultText(u32 results);
