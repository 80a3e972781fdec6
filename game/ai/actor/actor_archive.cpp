// Actors in saved games. The creature itself, with its weapons and its body, comes first because the behaviours need it.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/model.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/archive_values.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/behaviours/behavior_registry.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/archive_owned.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/hit_zones.h"
#include "game/weapons/scripted_weapon.h"

void CActor::Archive(CMedia& media) {
	if (g_developer) {
		gm->DPrintf("CActor::Archive");
	}
	media.Mark("<begin_actor>");
	CMonster::Archive(media);
	ArchiveSettings(media);
	ArchiveEnemyMemory(media);
	ArchivePerception(media);
	ArchiveSensors(media);
	ArchiveCapabilities(media);
	ArchiveMovement(media);
	ArchivePain(media);
	ArchiveHitZones(media);
	ArchiveOwnValues(media);
	ArchiveVariables(media);
	ArchiveMaster(media);
	ArchiveTypes(media);
	CheckLoaded(media);
	ArchiveBehavior(media, m_pRootBehavior, "Load error: bad behavior id");
	ArchiveBehavior(media, m_pPostponedBehavior, "Load error: bad postponed behavior id");
	media.Forget([this] {
		ResetSeenEntities();
		m_nNoiseFrame = m_nReportFrame = -1;
	});
	ArchiveShadow(media); // saves hold it twice: the creature has already archived it
	ArchiveDangers(media);
	ArchiveLastValues(media);
	if (!media.saving) {
		ForgetUnknownAnimations();
	}
	media.Mark("<end_actor>");
}

// --- Settings, enemy and senses

void CActor::ArchiveSettings(CMedia& media) {
	ArchiveEachSigned(media, m_dwActorState, m_dwAnimAvailability, m_dwActorControl, m_dwActorSettings, m_dwReserved, m_dwActorSettingsEx,
	                  m_dwAltAttackAnims, m_dwInitialSettingsEx, m_dwInitialSettings);
	m_BodyYaw.Archive(media);
	m_LegsYaw.Archive(media);
	m_AimPitch.Archive(media);
	ArchiveEach(media, m_fTopRotateLimit[0], m_fTopRotateLimit3, m_fTopRotateLimit[1]);
}

static void ArchiveShort(CMedia& media, u16& value) {
	i16 saved = i16(value);
	media.Archive(saved);
	value = u16(saved);
}

void CActor::ArchiveEnemyMemory(CMedia& media) {
	media.ArchiveUnsigned(m_nEnemyIndex);
	ArchiveUid(m_nEnemyUID, media);
	media.ArchiveUnsigned(m_nEnemyRecord);
	char seen = char(m_nSeenState);
	media.Archive(seen);
	m_nSeenState = i8(seen);

	TEnemyMemory& memory = m_EnemyMemory;
	ArchiveEach(media, memory.vPosition, memory.vFacing, memory.fTimeSeen, memory.fReactionTime);
	media.ArchiveUnsigned(memory.m_nEnemyMemoryState);
	ArchiveEach(media, memory.vVelocity, memory.vOwnVelocity, memory.vOwnPosition, memory.fSpeed);
	ArchiveShort(media, memory.wFlags);
	media.ArchiveUnsigned(memory.nRoom);
	ArchiveShort(media, memory.wHint);
	ArchiveGameTime(media, memory.m_nEnemyStateTime);
	g_pGroundNodes->ArchiveNodeRef(media, memory.pNode);
}

void CActor::ArchivePerception(CMedia& media) {
	media.Archive(m_fMoveStopAngle);
	media.ArchiveSigned(m_dwFrameCache);
	ArchiveEach(media, m_ServiceAngles, m_fDistToEnemy, m_fYawToEnemy);
	media.ArchiveUnsigned(m_nDangerousRecord);
	ArchiveEach(media, m_vAimDir, m_vAttackStart, m_vDirToEnemy, m_vEyePos, m_vLookDir, m_vObstacleAvoid, m_vVectorToEnemy,
	            m_fMemoryRadius);
	i32 masterSlot = m_nMasterSlot; // the squad has told it already
	media.ArchiveUnsigned(masterSlot);
	ArchiveEach(media, m_fMemoryTime, m_fReactionTime);
	ArchiveEachUnsigned(media, m_nVisibilityHigh, m_nVisibilityLow);
	ArchiveEach(media, m_fVisibilityFactor, m_fVisibilityGoal, m_fHearHigh, m_fHearLow, m_flVelocity, m_fSpeedDropTime,
	            m_fOwnSpeedEstimate);
	ArchiveEachUnsigned(media, m_nHumorIndex, m_nPainIndex, m_nHumorCount, m_nDuckDeathCount, m_nFrontDeathCount, m_nBackDeathCount,
	                    m_nPainCount, m_nBodyType, m_nBossPriority, m_nJumpState);
	media.Archive(m_vFrameStartOrigin);
	media.ArchiveUnsigned(m_nMonsterType);
	ArchiveUidFirst(m_LinkedEntity, media);
	media.Archive(m_fAlarmValue);
	ArchiveEachUnsigned(media, m_nAlarmType, m_nRaisedAlarmType);
	ArchiveEach(media, m_vAlarmPos, m_fAlarmExpiry, m_fLastAlarmTime, m_fCorpseTimer, m_fHumorTime);
	static_assert(sizeof m_fNextHearTime == 36);
	media.ArchiveRaw(m_fNextHearTime, sizeof m_fNextHearTime);
	ArchiveEach(media, m_fSleepCandidateTime, m_fWakeUpStart, m_nPrevWeaponInput);
	media.ArchiveUnsigned(m_nTurnPhase);
	ArchiveEach(media, m_fYawRotateLimit[0], m_fYawRotateLimit[1]);
}

void CActor::ArchiveSensors(CMedia& media) {
	u16 count = u16(m_nObstacleSensors);
	ArchiveEach(media, count, m_nObstacleSensorCur);
	ArchiveEach(media, m_fScriptedWeaponWindow[0], m_fScriptedWeaponWindow[1], m_fScriptedWeaponWindow[2]);
	if (!media.Require(m_pScriptedWeapon && i16(count) >= 0 && m_nObstacleSensorCur <= count, "sensors of an actor")) {
		return;
	}
	m_pScriptedWeapon->Archive(media);
	if (!media.saving) {
		m_pScriptedWeapon->m_pOwner = this;
		TaggedDelete(m_pObstacleSensors);
		m_pObstacleSensors = MakeArray<TObstacleSensor>(TAG_LEVEL, count);
		m_nObstacleSensors = m_pObstacleSensors ? i16(count) : 0;
		media.Require(m_nObstacleSensors == i16(count), "memory for sensors of an actor");
	}
	for (i32 i = 0; i < m_nObstacleSensors && !media.failed; i++) {
		m_pObstacleSensors[i].Archive(media);
	}
}

// --- Abilities, movement and pain

void CActor::ArchiveCapabilities(CMedia& media) {
	ArchiveEach(media, m_ObstacleParameters[0], m_ObstacleParameters[1], m_ObstacleParameters[2], m_nVisibilityWork[0]);
	ArchiveEachSigned(media, m_nVisibilityWork[1], m_nVisibilityWork[2]);
	ArchiveEach(media, m_fKeepSeeingDistance, m_fEnemyHoldTime, m_fMemoryRadiusBase, m_fMinMemoryRadius, m_fMemoryRadiusJitter,
	            m_fReactionNoDelayTime, m_fReactionFullDelayTime, m_fReactionTimeScale, m_fReachValue, m_JumpParameters[0],
	            m_JumpParameters[1], m_JumpParameters[2], m_fObstacleValue, m_vAimPoint[0], m_vAimPoint[1], m_fReserved1, m_fReserved2,
	            m_vSwayAngles, m_vSwayRates, m_fReserved4);
	media.ArchiveUnsigned(m_nShotableTarget);
	ArchiveEach(media, m_fShotableTime, m_CriticalDamage[0], m_CriticalDamage[1], m_PathfinderSettings[0], m_PathfinderSettings[1],
	            m_fRunTime);
	ArchiveEachUnsigned(media, m_iForcedAnimIndexHi, m_iForcedAnimIndexLo);
	ArchiveEach(media, m_fMeleeHeight, m_fMeleeHeightLow);
	for (TDetectedEnemy& detected : m_EnemyDetector) {
		ArchiveEach(media, detected.nEntity, detected.fTime);
	}
}

void CActor::ArchiveMovement(CMedia& media) {
	ArchiveEachUnsigned(media, m_nLastAnimIndexHi, m_nLastAnimIndexLo);
	ArchiveEach(media, m_fAnimChangeTimeoutHi, m_fAnimChangeTimeoutLo, m_fAttackHoldTime);
	ArchiveEachUnsigned(media, m_nMoveType, m_nWishedMoveType);
	ArchiveEach(media, m_fTopRotateLimit3, m_qOrientation);
	g_pGroundNodes->ArchiveNodeRef(media, m_pObstacleNode);
	media.Archive(m_vObstaclePoint);
	ArchiveEachUnsigned(media, m_nReloadPosture, m_nReportedReloadPosture);
	media.Archive(m_fAttackAfterMoveTime);
	media.ArchiveUnsigned(m_nEyeTag);
	ArchiveEach(media, m_fViewHalfAngle, m_fAimErrorAngle, m_fExactRunWindow[0], m_fExactRunWindow[1], m_fReloadDistance, m_fDelay1End,
	            m_fDelay2End, m_fDelay3End, m_vPrevFireDir, m_fAimSwingUntil);
}

void CActor::ArchivePain(CMedia& media) {
	ArchiveEach(media, m_fShellShockAllowedTime, m_fShellShockPause, m_fPainLevel, m_fShellShockThreshold, m_fPainDecay, m_fPainThreshold,
	            m_fSignificantPainChance, m_fLoseWeaponChance);
	ArchiveEachUnsigned(media, m_nSignificantPainAnim, m_nShellShockKind, m_nDeathShockState);
	ArchiveEach(media, m_fShellShockStart, m_fShellShockMinTime);
	ArchiveEach(media, m_MeleeDistances[2], m_MeleeDistances[3], m_MeleeDistances[0], m_MeleeDistances[1]);
	ArchiveEachUnsigned(media, m_nMainGunId, m_nSecondGunId, m_nMoveSector);
	ArchiveEach(media, m_fMoveSectorHold, m_fMoveSectorRefresh, m_fLastAnimChangeTimeout);
}

void CActor::ArchiveHitZones(CMedia& media) {
	CHitZoneSet::ArchiveOwned(media, m_pHitZones, *this);
}

// --- Values that only some actors have

static void ArchiveOptionalValues(CMedia& media, f32*& values, i32 count) {
	bool exists = values;
	media.Archive(exists);
	if (!media.saving) {
		TaggedDelete(values);
		values = exists && !media.failed ? MakeArray<f32>(TAG_LEVEL, count) : nullptr;
	}
	if (exists && media.Require(values, "memory for settings of an actor")) {
		std::for_each(values, values + count, [&media](f32& value) { media.Archive(value); });
	}
}

void CActor::ArchiveOwnValues(CMedia& media) {
	ArchiveEach(media, m_fLastCryTime, m_fReserved6);
	if (!media.Require(m_pSubBehaviorEnabled, "permissions of an actor")) {
		return;
	}
	media.ArchiveUnsignedRows({m_pSubBehaviorEnabled, size_t(BEHAVIOR_TYPE_COUNT)});
	if (!media.saving) {
		m_nReserved3 = 0;
	}
	ArchiveOptionalValues(media, m_pHearingDistances, eatAlarmCount);
	ArchiveOptionalValues(media, m_pSaferBounds, 4);
}

// Loading reverses their order, which has no meaning.
void CActor::ArchiveVariables(CMedia& media) {
	u32 count = 0;
	for (const TActorVariable* variable = m_pVariables; variable; variable = variable->pNext) {
		count++;
	}
	media.Archive(count);
	if (media.saving) {
		for (TActorVariable* variable = m_pVariables; variable; variable = variable->pNext) {
			media.Archive(variable->fValue);
			media.ArchiveBuffer(TAG_LEVEL, variable->pszName);
		}
		return;
	}
	for (; count > 0 && !media.failed; count--) {
		TActorVariable* variable = MakeObject<TActorVariable>(TAG_LEVEL);
		if (!media.Require(variable, "memory for variables of an actor")) {
			return;
		}
		variable->pNext = m_pVariables;
		m_pVariables = variable;
		media.Archive(variable->fValue);
		media.ArchiveBuffer(TAG_LEVEL, variable->pszName);
		if (!variable->pszName) { // how the stream returns an empty name
			AssignOwnedText(variable->pszName, "", TAG_LEVEL);
		}
	}
}

// --- Squad and behaviours

// Loaded squads already know their actors. An actor that names a squad other than his own gets none.
void CActor::ArchiveMaster(CMedia& media) {
	const i32 known = m_pMaster ? m_pMaster->m_nPoolIndex : -1;
	i32 index = known;
	media.ArchiveUnsigned(index);
	if (index != known && m_pMaster) {
		m_pMaster->ForgetActor(this);
	}
}

void CActor::ArchiveTypes(CMedia& media) {
	if (!media.Require(m_pMetaTypeMonsterTypes || m_nMetaTypes == 0, "monster types of an actor")) {
		return;
	}
	media.ArchiveRaw(m_pMetaTypeMonsterTypes, u32(m_nMetaTypes) * sizeof(i16));
	if (media.saving || !g_pAIManager) {
		return;
	}
	const i32 types = g_pAIManager->m_Brain.m_MonsterTypes.GetCount(); // the brain may be a different one by now
	m_nMonsterType = m_nMonsterType >= types ? 0 : std::max(m_nMonsterType, -1);
	for (i32 i = 0; i < m_nMetaTypes; i++) {
		m_pMetaTypeMonsterTypes[i] = m_pMetaTypeMonsterTypes[i] >= types ? i16(0) : std::max(m_pMetaTypeMonsterTypes[i], i16(-1));
	}
}

// Checks the values that other code uses without checking.
void CActor::CheckLoaded(CMedia& media) {
	const auto isIn = [](i32 value, i32 first, i32 count) { return value >= first && value < first + count; };
	media.Require(isIn(m_nMoveType, 0, EMT_MOVE_COUNT) && isIn(m_nWishedMoveType, 0, EMT_MOVE_COUNT) && isIn(m_nMoveSector, 0, 5),
	              "gait of an actor");
	media.Require(isIn(m_nAlarmType, 0, eatAlarmCount) && isIn(m_nRaisedAlarmType, 0, eatAlarmCount), "alarm of an actor");
	media.Require(isIn(m_nMainGunId, 0, EWI_TOTAL + 1) && isIn(m_nSecondGunId, 0, EWI_TOTAL + 1), "gun of an actor");
	media.Require(isIn(m_EnemyMemory.m_nEnemyMemoryState, EMS_NONE, EMS_SEEN - EMS_NONE + 1), "enemy of an actor");
	media.Require(isIn(m_nDangerousRecord, -1, DANGER_RECORD_COUNT + 1), "danger of an actor");
}

// The model may be another one by now.
void CActor::ForgetUnknownAnimations() {
	const i32 count = m_pModel ? m_pModel->GetPartCount(1) : 0;
	for (i32* animation : {&m_iForcedAnimIndexHi, &m_iForcedAnimIndexLo, &m_nLastAnimIndexHi, &m_nLastAnimIndexLo, &m_nSignificantPainAnim,
	                       &m_nPainWobbleAnim}) {
		if (*animation < 0 || *animation >= count) {
			*animation = -1;
		}
	}
}

// Makes the behaviour of the saved kind and reads it. Without the behaviour its values would be mistaken for the next ones.
void CActor::ArchiveBehavior(CMedia& media, CBehavior*& behavior, const char* complaint) {
	i32 type = behavior ? behavior->GetType() : -1;
	media.ArchiveUnsigned(type);
	if (media.failed || type == -1) {
		return;
	}
	if (!media.saving) {
		behavior = CreateBehavior(type, this);
		if (!behavior) {
			gm->Error(1, "%s", complaint);
			media.failed = true;
			return;
		}
	}
	behavior->Archive(media);
	behavior->FillEventInfo(); // now that its values are complete
}

void CActor::ArchiveBehaviorsLater(CMedia& media) {
	for (CBehavior* behavior : {m_pRootBehavior, m_pPostponedBehavior}) {
		if (behavior) {
			behavior->ArchiveLater(media);
		}
	}
}

void CActor::ArchiveOrders(CMedia& media) {
	for (CBehavior* behavior : {m_pRootBehavior, m_pPostponedBehavior}) {
		for (; behavior; behavior = behavior->m_pSubBehavior) {
			if (QVec3* place = behavior->GetPlaceToSave()) {
				media.Archive(*place);
			}
		}
	}
	f32 none = 0;
	media.Archive(m_pMaster ? m_pMaster->m_Friends[m_nMasterSlot].m_fVariantMark : none);
}

// --- Body, dangers and the rest

static void ArchiveDanger(CMedia& media, TDangerRecord& record) {
	ArchiveUid(record.nUid, media);
	media.ArchiveUnsigned(record.nEntity);
	ArchiveEach(media, record.fExpiryTime, record.fIgnoreUntil, record.vPosition, record.vVelocity);
	media.ArchiveUnsigned(record.nKind);
}

void CActor::ArchiveDangers(CMedia& media) {
	TDangerPool& pool = m_DangerRecords;
	u32 count = u32(pool.nCount);
	media.Archive(count);
	if (media.saving) {
		for (i32 i = pool.nHead; i != -1; i = pool.records[i].nNext) {
			i32 index = i;
			media.ArchiveUnsigned(index);
			ArchiveDanger(media, pool.records[i]);
		}
		media.Forget([&pool] { pool.SortFree(); });
		return;
	}
	while (pool.Alloc() != -1) {
	}
	for (TDangerRecord& record : pool.records) {
		record.nUid = EntityUid::None;
	}
	for (; count > 0 && !media.failed; count--) {
		i32 index = -1;
		media.ArchiveUnsigned(index);
		if (media.Require(index >= 0 && index < DANGER_RECORD_COUNT, "danger of an actor")) {
			ArchiveDanger(media, pool.records[index]);
			pool.records[index].pszTest = nullptr;
		}
	}
	for (i32 i = DANGER_RECORD_COUNT - 1; i >= 0; i--) {
		if (pool.records[i].nUid == EntityUid::None) {
			pool.Free(i);
		}
	}
}

void CActor::ArchiveLastValues(CMedia& media) {
	ArchiveEach(media, m_fHitZoneHeight, m_fFriendNearCheckTime, m_fCryMuteTime, m_fContactAttackBlock, m_fKind1Start[0], m_fKind1Start[1],
	            m_fTurnFreezeTime);
	media.ArchiveUnsigned(m_nPainWobbleAnim);
	media.Archive(m_fPainWobbleStart);
	ArchiveEachUnsigned(media, m_nPainWobbleAnimSet, m_nPainWobbleKind);
	ArchiveEach(media, m_fClimbTimeout, m_fMoveDirTimeout, m_fSpeedFactor);
	ArchiveLookLimits(media);
	media.Archive(m_fShellShockTime);
}

void CActor::ArchiveLookLimits(CMedia& media) {
	if (!ArchiveOwned(media, m_pLookLimits, "memory for the head of an actor")) {
		return;
	}
	TLookLimits& limits = *m_pLookLimits;
	ArchiveRef(limits.Target, media);
	ArchiveEach(media, limits.fSmoothing, limits.fYawMin, limits.fYawMax, limits.fPitchMin, limits.fPitchMax);
}
