// The settings of an actor that are values: each line of its object, its model or its AI script is an event with the
// keyword as argument 0. A wrong line is reported and changes nothing. Flags are in actor_switches.cpp.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <utility>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/game_cvars.h"
#include "game/core/random.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/script_cache.h"
#include "game/core/text/tokenizer.h"
#include "game/weapons/weapon_manager.h"

static void ReportCount(const char* setting) {
	gm->Error(1, "Incorrect arguments count in Actor setting '%s'", setting);
}

// Values behind the keyword; reports a line with fewer.
static bool HasValues(const CEvent& event, i32 count, const char* setting) {
	if (event.args.count > count) {
		return true;
	}
	ReportCount(setting);
	return false;
}

static f32 ReadPositive(const CEvent& event, i32 value) {
	return std::max(event.args.GetFloat(value), 0.0f);
}

static f32 ReadClamped(const CEvent& event, i32 value, f32 low, f32 high) {
	return std::clamp(event.args.GetFloat(value), low, high);
}

template <size_t count>
static void ReadFloats(const CEvent& event, f32 (&out)[count]) {
	for (size_t i = 0; i < count; i++) {
		out[i] = event.args.GetFloat(i32(i) + 1);
	}
}

// --- Perception

// Reads two limits in per cent. The first must be higher than the second.
static void ReadBounds(const CEvent& event, i32 first, i32& upper, i32& lower) {
	upper = std::clamp(event.args.GetInt(first), 0, 100);
	lower = std::clamp(event.args.GetInt(first + 1), 0, 100);
	if (upper <= lower) {
		lower = std::min(lower, 99);
		upper = lower + 1;
	}
}

void CActor::EH_Sensitivity(CEvent* event) {
	if (!HasValues(*event, 4, "Sensitivity")) {
		return;
	}
	i32 upper, lower;
	ReadBounds(*event, 1, upper, lower);
	m_nVisibilityHigh = u32(upper);
	m_nVisibilityLow = u32(lower);
	ReadBounds(*event, 3, upper, lower);
	m_fHearHigh = f32(upper) * 0.01f;
	m_fHearLow = f32(lower) * 0.01f;
}

void CActor::EH_MemorySettings(CEvent* event) {
	if (!HasValues(*event, 7, "MemorySettings")) {
		return;
	}
	m_fReactionTime = ReadPositive(*event, 1);
	m_fMemoryTime = ReadPositive(*event, 2);
	m_fReactionNoDelayTime = ReadPositive(*event, 4);
	m_fReactionFullDelayTime = std::max(ReadPositive(*event, 3), m_fReactionNoDelayTime);
	m_fMemoryRadiusBase = ReadPositive(*event, 5);
	m_fMinMemoryRadius = ReadPositive(*event, 7);
	m_fKeepSeeingDistance = std::max(ReadPositive(*event, 6), m_fMinMemoryRadius);
	m_fMemoryRadiusJitter = ReadPositive(*event, 8);
}

void CActor::EH_VisibilitySettings(CEvent* event) {
	if (!HasValues(*event, 6, "VisibilitySettings")) {
		return;
	}
	SetViewHalfAngle(ReadClamped(*event, 1, 0, 180));
	for (i32 i = 0; i < i32(std::size(m_fVisibilityParameters)); i++) {
		m_fVisibilityParameters[i] = ReadPositive(*event, 2 + i);
	}
}

void CActor::SetViewHalfAngle(f32 angle) {
	m_fViewAngle = m_fViewHalfAngle = angle;
	m_fViewAngleCos = f32(std::cos(angle * RADIANS_PER_DEGREE));
}

void CActor::EH_AlarmDistance(CEvent* event) {
	if (!HasValues(*event, 2, "AlarmDistance")) {
		return;
	}
	const i32 type = GetAlarmTypeByName(event->args.GetString(1));
	const f32 distance = event->args.GetFloat(2);
	if (type == eatNone) {
		gm->Error(1, "Incorrect alarm type name in Actor setting 'AlarmDistance'");
	} else if (distance < 0) {
		gm->Error(1, "Alarm distance should be great or equal zero in Actor setting 'AlarmDistance'");
	} else {
		if (!m_pHearingDistances) {
			m_pHearingDistances = MakeArray<f32>(TAG_LEVEL, eatAlarmCount);
			if (!m_pHearingDistances) {
				return;
			}
			std::fill_n(m_pHearingDistances, i32(eatAlarmCount), -1.0f); // which means the value of the monster type
		}
		m_pHearingDistances[type] = distance;
	}
}

// --- Turning

void CActor::EH_YawRotateLimit(CEvent* event) {
	if (HasValues(*event, 2, "YawRotateLimit")) {
		m_fYawRotateLimit[0] = ReadClamped(*event, 1, 0, 90);
		m_fYawRotateLimit[1] = ReadClamped(*event, 2, 0, 90);
	}
}

void CActor::EH_TopRotateLimit(CEvent* event) {
	if (!HasValues(*event, 1, "TopRotateLimit")) {
		return;
	}
	const f32 first = ReadClamped(*event, 1, 0, 180);
	m_fTopRotateLimit[0] = first;
	m_fTopRotateLimit[1] = event->args.count > 2 ? ReadClamped(*event, 2, 0, first) : first * 0.5f;
	const f32 third = event->args.count > 3 ? event->args.GetFloat(3) : m_fTopRotateLimit3;
	m_fTopRotateLimit3 = std::clamp(third, 0.0f, first);
}

void CActor::EH_TurnSpeed(CEvent* event) {
	if (HasValues(*event, 3, "TurnSpeed")) {
		m_AimPitch.speed = ReadPositive(*event, 1);
		m_BodyYaw.speed = ReadPositive(*event, 2);
		m_LegsYaw.speed = ReadPositive(*event, 3);
	}
}

void CActor::EH_MoveStopAngle(CEvent* event) {
	if (HasValues(*event, 1, "MoveStopAngle")) {
		m_fMoveStopAngle = ReadClamped(*event, 1, 0.5f, 180);
	}
}

// --- Squad, type and script

void CActor::EH_Side(CEvent* event) {
	m_nParty = GetPartyByName(event->args.GetString(1));
	if (m_nParty == EAP_UNKNOWN) {
		gm->Error(1, "Incorrect value in Actor setting 'Side'");
	} else if (IsEnemyParty(i32(m_nParty), EAP_PLAYER)) {
		dwFlags &= ~EF_TEAMMATE;
	} else {
		dwFlags |= EF_TEAMMATE;
	}
	if (m_pMaster && m_pMaster->m_Friends.GetCount() == 1) {
		m_pMaster->m_nParty = i32(m_nParty); // an actor who changes sides takes his squad with him
	}
}

void CActor::EH_MonsterType(CEvent* event) {
	if (!g_pAIManager) {
		return; // a level without AI knows no types
	}
	const char* name = event->args.GetString(1);
	const i32 type = g_pAIManager->m_Brain.FindMonsterType(name);
	if (type == -1) {
		gm->Error(1, "Bad monster type %s", name);
	} else if (m_pMaster && type != m_nMonsterType) {
		m_pMaster->RequestFriendType(m_nMasterSlot, type); // during the game, squads decide by their type
		return;
	}
	m_nMonsterType = type;
}

void CActor::EH_MonsterMetaType(CEvent* event) {
	if (!HasValues(*event, 2, "MonsterMetaType") || !g_pAIManager) {
		return;
	}
	const CTAIBrain& brain = g_pAIManager->m_Brain;
	const i32 metaType = i32(brain.m_MetaMonsterTypeNames.Find(event->args.GetString(1), -1));
	const i32 type = brain.FindMonsterType(event->args.GetString(2));
	if (!m_pMetaTypeMonsterTypes || metaType < 0 || metaType >= m_nMetaTypes) {
		gm->Error(1, "Unknown meta monster type in Actor setting 'MonsterMetaType'");
	} else if (type == -1) {
		gm->Error(1, "Unknown monster type in Actor setting 'MonsterMetaType'");
	} else {
		m_pMetaTypeMonsterTypes[metaType] = i16(type);
	}
}

void CActor::EH_BossPriority(CEvent* event) {
	m_nBossPriority = event->args.GetInt(1);
}

// The script's lines are further settings. Scripts that call themselves or each other would never end.
void CActor::EH_ActorScript(CEvent* event) {
	static constexpr i32 DEEPEST = 8;
	static i32 depth = 0;
	if (m_nParty == EAP_UNKNOWN) {
		gm->Error(1, "Undefined actors party before execute Actor setting 'ActorScript'");
		return;
	}
	char path[260];
	std::snprintf(path, sizeof path, "scripts/%s/%s.ai", GetPartyName(i32(m_nParty)), event->args.GetString(1));
	CScript script;
	if (depth >= DEEPEST) {
		gm->Error(1, "File '%s' calls itself in Actor setting 'ActorScript'", path);
	} else if (!g_ScriptCache.Get(path, script)) {
		gm->Error(1, "Unable to open file '%s' in Actor setting 'ActorScript'", path);
	} else {
		if (g_developer) {
			gm->DPrintf("execute ai script : '%s'", path);
		}
		depth++;
		ReadInitServer(&script);
		depth--;
	}
}

void CActor::EH_PathfinderSettings(CEvent* event) {
	if (HasValues(*event, 2, "PathfinderSettings")) {
		m_PathfinderSettings[1] = event->args.GetFloat(1);
		m_PathfinderSettings[0] = event->args.GetFloat(2);
	}
}

// Sets the variable of the state machines, as for every creature, and this actor's own value of the brain's variable with
// that name.
void CActor::EH_SetVariable(CEvent* event) {
	CMonster::EH_SetVariable(event);
	if (event->args.count != 3) {
		return;
	}
	const char* name = event->args.GetString(1);
	TActorVariable* variable = m_pVariables;
	while (variable && std::strcmp(variable->pszName, name) != 0) {
		variable = variable->pNext;
	}
	if (!variable) {
		variable = MakeObject<TActorVariable>(TAG_LEVEL);
		if (!variable) {
			return;
		}
		AssignOwnedText(variable->pszName, name, TAG_LEVEL);
		if (!variable->pszName) {
			DeleteObject(variable);
			return;
		}
		variable->pNext = std::exchange(m_pVariables, variable);
	}
	variable->fValue = event->args.GetFloat(2);
	if (m_pMaster) {
		m_pMaster->ForgetVariables();
	}
}

// --- Body and movement

void CActor::EH_Mass(CEvent* event) {
	if (HasValues(*event, 1, "Mass")) {
		m_fMass = ReadPositive(*event, 1);
	}
}

// The line must have a fourth value, which isn't used.
void CActor::EH_JumpParameters(CEvent* event) {
	if (HasValues(*event, 4, "JumpParameters")) {
		ReadFloats(*event, m_JumpParameters);
	}
}

void CActor::EH_VelocityKoeff(CEvent* event) {
	if (event->args.count > 1) {
		m_fSpeedFactor = event->args.GetFloat(1);
	}
}

void CActor::EH_TexBitsRandomCount(CEvent* event) {
	const i32 count = event->args.GetInt(1); // 0 without a value
	if (count > 0) {
		SetTexBits(Random() % count);
	} else {
		ReportCount("TexBitsRandomCount");
	}
}

// --- Weapons, cover and pain

void CActor::EH_AddWeapon(CEvent* event) {
	if (!HasValues(*event, 1, "AddWeapon")) {
		return;
	}
	if (m_nParty == EAP_UNKNOWN) {
		gm->Error(1, "Undefined actors party before execute Actor setting 'AddWeapon'");
	} else {
		AIU_AddWeapon(event->args.GetString(1), event->args.count > 2 ? event->args.GetString(2) : nullptr);
	}
}

void CActor::EH_SetAmmo(CEvent* event) {
	if (!HasValues(*event, 2, "SetAmmo")) {
		return;
	}
	const char* name = event->args.GetString(1);
	const i32 amount = std::max(event->args.GetInt(2), 0);
	if (!std::strcmp(name, "<all>")) {
		std::fill(std::begin(m_nAmmo), std::end(m_nAmmo), amount);
		return;
	}
	const i32 type = g_pWeaponMgr->GetAmmoTypeByName(name);
	if (type < 0 || type >= AMMO_TOTAL) {
		gm->Error(1, "Incorrect arguments ammo type in Actor setting 'SetAmmo'");
	} else {
		m_nAmmo[type] = amount;
	}
}

void CActor::EH_MeleeDistances(CEvent* event) {
	if (!HasValues(*event, 4, "MeleeDistances")) {
		return;
	}
	ReadFloats(*event, m_MeleeDistances);
	const auto [switchTo, switchWithoutAmmo, leave, leaveWithoutAmmo] = m_MeleeDistances;
	const struct {
		bool isGood;
		const char* rule;
	} RULES[] = {
		{leave > switchTo, "m_fExitDist > m_fSwitchDist"},
		{leaveWithoutAmmo > switchWithoutAmmo, "m_fExitDistOutOfAmmoDist > m_fSwitchOutOfAmmoDist"},
		{leave > switchWithoutAmmo, "m_fExitDist > m_fSwitchOutOfAmmoDist"},
	};
	for (const auto& row : RULES) {
		if (!row.isGood) {
			gm->Warning(0, "MeleeDistances inconsistent parameters [%s]", row.rule);
		}
	}
}

void CActor::EH_MeleePositions(CEvent* event) {
	if (HasValues(*event, 2, "MeleePositions")) {
		m_fMeleeHeightLow = event->args.GetFloat(1);
		m_fMeleeHeight = event->args.GetFloat(2);
	}
}

void CActor::EH_SaferBoundValues(CEvent* event) {
	static constexpr i32 COUNT = 4;
	if (!HasValues(*event, COUNT, "SaferBoundValues")) {
		return;
	}
	if (!m_pSaferBounds) {
		m_pSaferBounds = MakeArray<f32>(TAG_LEVEL, COUNT);
	}
	for (i32 i = 0; m_pSaferBounds && i < COUNT; i++) {
		m_pSaferBounds[i] = event->args.GetFloat(i + 1);
	}
}

void CActor::EH_CriticalDamage(CEvent* event) {
	if (HasValues(*event, 2, "CriticalDamage")) {
		ReadFloats(*event, m_CriticalDamage);
	}
}

void CActor::EH_ShellShockParameters(CEvent* event) {
	if (!HasValues(*event, 7, "ShellShockParameters")) {
		return;
	}
	f32 values[7];
	ReadFloats(*event, values);
	m_fShellShockPause = values[0];
	m_fShellShockThreshold = values[1];
	m_fPainDecay = values[2];
	m_fShellShockMinTime = values[3];
	m_fPainThreshold = values[4];
	m_fSignificantPainChance = values[5];
	m_fLoseWeaponChance = values[6];
}
