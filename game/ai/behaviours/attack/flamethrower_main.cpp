#include "game/ai/behaviours/attack/flamethrower_main.h"

#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/text/text_tools.h"

bool CTAIBFlameThrowerMain::Begin() {
	if (!(m_pActor->m_dwWeaponMask & (1u << EWI_PHENIX))) {
		return End(ebrResultError);
	}
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	brain.m_dwFlags |= ABF_RECHOOSE;
	m_EnabledTypes.Keep(brain.m_dwEnabledTypes);
	brain.m_dwEnabledTypes |= 1u << EAT_FLAMETHROWER;
	return true;
}

void CTAIBFlameThrowerMain::Stop() {
	if (m_EnabledTypes.IsKept()) {
		m_pActor->SetPreferredWeaponID(EWI_TOTAL);
		m_EnabledTypes.PutBack(m_pActor->m_pAttackBrain->m_dwEnabledTypes);
	}
}

bool CTAIBFlameThrowerMain::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_contactattack, "notcontrolmovetype"}, {behavior_contactstayattack}});
}

// --- A frame

bool CTAIBFlameThrowerMain::Evaluate() {
	static constexpr f32 CLOSE = 2000, NEARLY_IN_REACH = 0.9f;
	TakeState(ChooseState());
	const f32 distance = Distance(m_pActor->origin, m_pActor->AIR_LastEnemyPos());
	if (m_eState == eftsRun) {
		const bool isNear = distance < NEARLY_IN_REACH * m_pActor->GetCurrentWeaponValue(1);
		m_pActor->AIC_MoveType(isNear ? EMT_MOVE_RERUN : EMT_MOVE_RUN);
	} else if (m_eState == eftsStay && distance < CLOSE) {
		m_pActor->StartDelay1();
	}
	if (!UpdateSubBehavior() && m_eState == eftsIdle) {
		m_pActor->AIC_StopMove(); // after running to the enemy he would otherwise keep running
		TurnToVisibleAlarm();
	}
	return true;
}

void CTAIBFlameThrowerMain::TakeState(State state) {
	if (state != m_eState && CanBeInterrupted(STOP_NOW)) {
		EndSubBehavior(STOP_NOW, false);
		m_eState = state;
	}
}

CTAIBFlameThrowerMain::State CTAIBFlameThrowerMain::ChooseState() {
	static constexpr f32 GOOD_REACH = 0.7f, NEAR = 3000;
	if (m_pActor->m_EnemyMemory.m_nEnemyMemoryState == EMS_NONE) {
		return eftsIdle;
	}
	const f32 distance = m_pActor->AIR_DistToEnemy();
	const bool isLost = !m_pActor->AIR_LastEnemyNoDoubt() && distance > NEAR;
	return distance > GOOD_REACH * m_pActor->GetCurrentWeaponValue(1) || isLost || IsAttackBlockedTooLong() ? eftsRun : eftsStay;
}

// After an unsuccessful run he stays for at least a frame.
void CTAIBFlameThrowerMain::RestoreAfterSubBehavior() {
	const u32 result = m_pSubBehavior->m_dwResult;
	const bool hasFailed = m_eState == eftsRun && (result == ebrResultError || result == ebrPathNotFound);
	if (m_pActor->m_EnemyMemory.m_nEnemyMemoryState == EMS_NONE || hasFailed) {
		m_eState = eftsIdle;
	} else if (m_eState != eftsIdle) {
		const State state = ChooseState();
		m_eState = m_eState == eftsRun && state == eftsRun ? eftsStay : state;
	}
}

// --- Debugging and saving

TText CTAIBFlameThrowerMain::GetDebugInfo() {
	static constexpr const char* STATES[] = {"eftsIdle", "eftsRun", "eftsStay"};
	return MakeText("%s\nstate '%s'\nIsAttackBlocked %s", CTAIBaseBehavior::GetDebugInfo().text,
	                m_eState < std::size(STATES) ? STATES[m_eState] : "unknow", IsAttackBlockedTooLong() ? "true" : "false");
}

void CTAIBFlameThrowerMain::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_eState);
	media.Archive(m_fReserved);
	m_EnabledTypes.Archive(media, *this, &CMedia::ArchiveSigned);
	media.Require(m_eState <= eftsStay, "state of a behaviour");
}
