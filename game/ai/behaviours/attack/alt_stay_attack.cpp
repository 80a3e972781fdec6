#include "game/ai/behaviours/attack/alt_stay_attack.h"

#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/ai_timer.h"
#include "game/core/text/text_tools.h"

bool CTAIBAltStayAttack::Begin() {
	m_fItemCheckTime = g_fAITime + 15;
	SetMoveType(EMT_MOVE_ALTERNATIVE);
	return CTAIBStayAttack::Begin();
}

bool CTAIBAltStayAttack::Evaluate() {
	return CTAIBStayAttack::Evaluate() && !m_bHasResult;
}

void CTAIBAltStayAttack::SetMoveType(i32 type) {
	m_pActor->AIC_MoveType(EMT_MOVE_ALTERNATIVE);
}

bool CTAIBAltStayAttack::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_deathshock},
	                            {behavior_shellshock},
	                            {behavior_fleefromprojectile},
	                            {behavior_firing},
	                            {behavior_contactmain, ExitDistLine},
	                            {behavior_finditems},
	                            {behavior_attacktoposition, RUN_TO_ENEMY}});
}

bool CTAIBAltStayAttack::SubCondition_CTAIBContactMain(u32 permission) {
	static constexpr u32 HAS_BUTT_KICK = 0x1;
	return (m_pActor->m_dwAltAttackAnims & HAS_BUTT_KICK) && CTAIBStayAttack::SubCondition_CTAIBContactMain(permission);
}

// A soldier without a long gun looks for one.
bool CTAIBAltStayAttack::SubCondition_CTAIBFindItems(u32 permission) {
	static constexpr f32 PERIOD = 5;
	if (m_pActor->FindWeaponByType(EWT_MGUN) || m_pActor->FindWeaponByType(EWT_RIFLE)) {
		return false;
	}
	if (!m_bItemSearchFailed && m_pActor->IsCurrentWeaponOutOfAmmo()) {
		return true;
	}
	if (g_fAITime - m_fItemCheckTime < PERIOD) {
		return false;
	}
	m_fItemCheckTime = g_fAITime;
	return true;
}

void CTAIBAltStayAttack::RestoreAfterSubBehavior() {
	CTAIBStayAttack::RestoreAfterSubBehavior();
	if (m_pSubBehavior->GetType() == behavior_finditems) {
		m_fItemCheckTime = g_fAITime + 10;
		if (m_pParent && m_pParent->GetType() == behavior_pistoluse && m_pSubBehavior->m_dwResult == ebrGoalReached) {
			SetResult(ebrReady);
		}
	}
}

// --- With two guns

bool CTAIBTwoGunStayAttack::Begin() {
	if (!m_pActor->HasSecondGun()) {
		return End(ebrReady);
	}
	const bool begins = CTAIBAltStayAttack::Begin();
	m_fItemCheckTime = g_fAITime + 7;
	return begins;
}

bool CTAIBTwoGunStayAttack::Evaluate() {
	if (!m_pActor->HasSecondGun() && EndSubBehavior(STOP_NOW, false)) {
		return End(ebrReady);
	}
	return CTAIBAltStayAttack::Evaluate();
}

// Without an enemy nothing else would ever end it.
bool CTAIBTwoGunStayAttack::CanStop(i32 reason) {
	return !m_pActor->HasSecondGun() || !m_pActor->AIR_LastEnemyActual();
}

bool CTAIBTwoGunStayAttack::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_deathshock},
	                            {behavior_shellshock},
	                            {behavior_firing},
	                            {behavior_contactmain, ExitDistLine},
	                            {behavior_directattack, [](CBehavior& behavior) -> TText {
									 return MakeText("head %f", f64(static_cast<CTAIBTwoGunStayAttack&>(behavior).m_fDirectDistance));
								 }}});
}

bool CTAIBTwoGunStayAttack::SubCondition_CTAIBDirectAttack(u32 permission) {
	return g_fAITime > m_fNextDirectAttack && m_pActor->AIR_LastEnemyNoDoubt() && m_pActor->AIR_DistToEnemy() > m_fDirectDistance;
}

// Shoots for a while before he runs at his enemy again. He may be at his goal, the enemy's node, and the enemy still far away.
void CTAIBTwoGunStayAttack::RestoreAfterSubBehavior() {
	const bool isNear = m_pSubBehavior->m_dwResult == ebrGoalReached && m_pActor->AIR_DistToEnemy() <= m_fDirectDistance;
	if (m_pSubBehavior->GetType() == behavior_directattack && !isNear) {
		m_fNextDirectAttack = g_fAITime + 5;
	}
	CTAIBAltStayAttack::RestoreAfterSubBehavior();
}

void CTAIBTwoGunStayAttack::Archive(CMedia& media) {
	CTAIBAltStayAttack::Archive(media);
	media.Archive(m_fDirectDistance);
	media.Archive(m_fNextDirectAttack);
}
