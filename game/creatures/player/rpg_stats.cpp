#include "game/creatures/player/rpg_stats.h"

#include <algorithm>

#include "engine/number_text.h"
#include "engine/stream/media.h"
#include "game/creatures/player/player.h"
#include "game/scripting/lua/lua_script.h"

// The value after a script has changed it.
static void ApplySkill(CPlayer& player, i32 skill, f32 amount) {
	TEmotionStatus& status = player.m_EmotionStatus;
	switch (skill) {
	case RPG_HEALTH: player.SetMaxHitPoints(amount); break;
	case RPG_ENERGY: {
		const f32 old = status.m_nMaxPsychicEnergy, share = old != 0 ? f32(status.m_nEnergyForReturn) / old : 0;
		status.m_nMaxPsychicEnergy = f32(FloatToInt(amount));
		status.m_nEnergyForReturn = FloatToInt(share * status.m_nMaxPsychicEnergy);
		break;
	}
	case RPG_SHIELD: status.m_nEnergyForReturn = FloatToInt(status.m_nMaxPsychicEnergy * amount); break;
	case RPG_SPEED: player.m_fSpeedKoef = amount; break;
	case RPG_ACCURACY: player.m_fAccuracyKoef = amount; break;
	case RPG_EMOTION_TIME: status.m_fBerserkTimeMultiplier = status.m_fSniperTimeMultiplier = amount; break;
	}
}

void CRPGStats::Set(i32 skill, f32 value) {
	if (skill < 0 || skill >= RPG_TOTAL) {
		return;
	}
	m_Values[skill] = std::clamp(value, 0.0f, 1.0f);
	f32 amount;
	if (m_pOwner && CLuaScript::ApplySkill(RPG_SKILL_NAMES[skill], m_Values[skill], &amount)) {
		ApplySkill(*m_pOwner, skill, amount);
	}
}

// In the order of their ids. The cost of the shield is a share of the energy.
void CRPGStats::SetAll(const f32 values[RPG_TOTAL]) {
	for (i32 skill = 0; skill < RPG_TOTAL; skill++) {
		Set(skill, values[skill]);
	}
}

void CRPGStats::Archive(CMedia& media) {
	for (f32& value : m_Values) {
		media.Archive(value);
	}
}
