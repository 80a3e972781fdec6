#include "game/ai/behaviours/attack/rush.h"

#include <algorithm>
#include <cmath>

#include "engine/event_args.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/ai_timer.h"

void CTAIBRush::SetParametrs(const CVarsContainer& words) {
	ReadNumber(words, 1, m_fReserved, 0);
	ReadNumber(words, 2, m_fEndTime, 1);
}

bool CTAIBRush::Begin() {
	static constexpr f32 FAR = 3000;
	UpdateJumpAllowed();
	m_dwState = (m_dwState & ~AIBS_FACELOOKPOINT) | AIBS_GLANCECROUCHOK;
	m_pActor->AIC_StandUp();
	m_fEndTime += g_fAITime;
	const bool isFar = Distance(m_pActor->origin, m_pActor->AIR_LastEnemyPos()) > FAR;
	m_pActor->AIC_MoveType(IsEnemyPlayer() || (isFar && !IsEnemyLow()) ? EMT_MOVE_MELEE : EMT_MOVE_RERUN);
	UpdateAttack(0);
	return true;
}

void CTAIBRush::ChooseGait() {
	const bool runsOn = m_pActor->m_nMoveType == EMT_MOVE_MELEE && !IsEnemyLow();
	m_pActor->AIC_MoveType(IsEnemyPlayer() || runsOn ? EMT_MOVE_MELEE : EMT_MOVE_RERUN);
}

bool CTAIBRush::Evaluate() {
	static constexpr f32 SQUARE = 5, TURNS = 45, REACH = 1.7f; // degrees; diagonals of his body
	if (UpdateSubBehavior()) {
		return true;
	}
	if (!m_pActor->AIR_LastEnemyNoDoubt()) {
		return End(ebrResultError);
	}
	ChooseGait();
	if (g_fAITime > m_fEndTime) {
		SetResult(ebrTimeLeave);
		m_fEndTime = g_fAITime + 1;
	}
	const QVec3& enemy = m_pActor->AIR_LastEnemyPos();
	SetMovePoint(enemy);
	UpdateLookPoint();
	const f32 turn = GetTurnLeft();
	if (turn > SQUARE || std::fabs(WrapDegreesSigned(m_pActor->AIR_YawToEnemy() - m_pActor->angles.heading)) > SQUARE) {
		m_pActor->AIC_MoveType(EMT_MOVE_RERUN);
	}
	SteerToPoint(enemy);
	m_pActor->AIC_BodyYawToEnemy();
	// So near that he can strike.
	const BBox& body = *m_pActor->GetLocalBox();
	if (MovePointApproached(std::min(REACH * Distance(body.min, body.max), m_pActor->GetCurrentWeaponValue(1)))) {
		m_pActor->AIC_StopMove();
		return End(ebrGoalReached);
	}
	if (turn < TURNS) {
		ApplyMoveDirectionBits();
	}
	m_pActor->AIC_SetAimPitch(0);
	// His legs keep the way that leads round a friend.
	UpdateAttack(2);
	m_pActor->StartDelay3();
	return true;
}

bool CTAIBRush::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_deathshock}, {behavior_shellshock}, {behavior_firing}});
}

void CTAIBRush::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_fEndTime);
	media.Archive(m_fReserved);
}
