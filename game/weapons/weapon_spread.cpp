// How far the shots of a standard weapon stray. The spread approaches the value for the owner's stance. Each bullet widens
// it, and so does turning the weapon.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/math/vector.h"
#include "game/core/game_clock.h"
#include "game/creatures/player/emotion_types.h"
#include "game/creatures/player/player.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/standard_weapon.h"

static f32 GetMovementFactor(const TShotInfo& info, i32 movement) {
	if (movement & PMV_IN_AIR) {
		return info.m_fSpreadFly;
	}
	if (movement & PMV_RUNS) {
		return info.m_fSpreadRun;
	}
	if (movement & PMV_DUCKED) {
		return movement & PMV_WALKS ? info.m_fSpreadWalkDucked : info.m_fSpreadDucked;
	}
	return movement & PMV_WALKS ? info.m_fSpreadWalk : 1.0f;
}

f32 CWeaponStd::GetStanceFactor(const TShotInfo& info) {
	f32 factor = GetMovementFactor(info, m_pOwner->GetMovementFlags());
	if (m_pOwner->m_dwType == ET_PLAYER) {
		CPlayer& player = static_cast<CPlayer&>(*m_pOwner);
		if (player.m_EmotionSystem.IsEmotionActive(EET_SNIPER)) {
			factor *= info.m_fSpreadVyrnSniper;
		}
		factor *= player.m_fAccuracyKoef;
	}
	return factor;
}

// Several commands of a player may arrive in one frame, or none for some frames.
void CWeaponStd::UpdateSpread() {
	const i32 frame = i32(g_pEM->m_nFrameCounter), frames = std::max(frame - m_nSpreadFrame, 1);
	if (m_nSpreadFrame == frame) {
		return;
	}
	m_nSpreadFrame = frame;
	m_fSpreadMultiplier = 1;
	if (!m_pOwner) {
		return;
	}
	const TShotInfo& info = m_ShotInfo[m_nFireMode];
	if (m_pOwner->m_dwType == ET_ACTOR) {
		m_fCurrentSpread = info.m_fSpread; // hits are decided at random for each bullet instead
		return;
	}
	m_fSpreadMultiplier = GetStanceFactor(info);
	QVec3 aim;
	m_pOwner->GetAimDirection(aim);
	const f32 cosine = std::clamp(Dot(aim, m_vLastAimDirection), -1.0f, 1.0f);
	m_vLastAimDirection = aim;
	if (m_fCurrentSpread < info.m_fMaxSpread * m_fSpreadMultiplier) {
		m_fCurrentSpread += info.m_fMouseSpreadIncSpeed * std::acos(cosine) * 180 / std::numbers::pi_v<f32>;
	}
	MoveSpread(info, m_fSpreadMultiplier * info.m_fSpread, g_pSysTimer->df * f32(frames));
}

void CWeaponStd::MoveSpread(const TShotInfo& info, f32 goal, f32 time) {
	const f32 before = m_fCurrentSpread;
	if (std::fabs(before - goal) < 0.0001f) {
		return;
	}
	if (before > goal) {
		if (m_fSpreadVelocity >= 0) {
			m_fSpreadVelocity = -info.m_fSpreadDecSpeed;
		}
		m_fCurrentSpread += m_fSpreadVelocity * time;
		if (m_dwState != EWST_RECHARGING) {
			m_fSpreadVelocity -= time * info.m_fSpreadDecAccel;
		}
	} else {
		if (m_fSpreadVelocity <= 0) {
			m_fSpreadVelocity = info.m_fSpreadStateSpeed;
		}
		if (before < info.m_fMaxSpread * m_fSpreadMultiplier) {
			m_fCurrentSpread += m_fSpreadVelocity * time;
		}
	}
	if ((before > goal) != (m_fCurrentSpread > goal)) {
		m_fCurrentSpread = goal;
		m_fSpreadVelocity = 0;
	}
	m_fCurrentSpread = std::min(m_fCurrentSpread, info.m_fMaxSpreadAbsolute);
}
