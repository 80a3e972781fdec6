#include "game/ai/behaviours/attack/contact_main.h"

#include <cmath>

#include "engine/event_args.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/ai/navigation/graph/node_records.h"
#include "game/core/ai_timer.h"
#include "game/core/text/text_tools.h"

void CTAIBContactMain::SetParametrs(const CVarsContainer& words) {
	ReadNumber(words, 1, m_fMaxDistance);
}

bool CTAIBContactMain::Begin() {
	static constexpr i32 MELEE_CRY = 19;
	static constexpr u32 BLOWS = 1u << EAT_MELEE | 1u << EAT_POWERMELEE | 1u << EAT_BUTTOFWEAPON;
	const bool isRoping = m_pActor->m_nMoveType == EMT_MOVE_ROPEDOWN;
	if (isRoping || !m_pActor->AIR_LastEnemyActual()) {
		return End(isRoping ? ebrResultError : ebrEnemyDisappear);
	}
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	const i32 weapon = m_pActor->GetCurrentWeaponId();
	m_MoveType.Keep(u32(m_pActor->m_nMoveType));
	m_nWeaponId = u32(weapon != EWI_NONE && brain.IsWeaponEnabled(weapon) ? weapon : i32(EWI_TOTAL));
	m_eState = ChooseState();
	brain.m_dwFlags |= ABF_RECHOOSE;
	TakeMeleeWeapon();
	m_pActor->PlayAICry(MELEE_CRY, -1);
	m_EnabledTypes.Keep(brain.m_dwEnabledTypes);
	brain.m_dwEnabledTypes |= BLOWS;
	return true;
}

void CTAIBContactMain::Stop() {
	if (!m_MoveType.IsKept()) {
		return;
	}
	m_pActor->SetPreferredWeaponID(EWI_TOTAL);
	m_EnabledTypes.PutBack(m_pActor->m_pAttackBrain->m_dwEnabledTypes);
	m_pActor->AIC_SetMoveType(i32(m_MoveType.Get()));
	m_MoveType.Forget();
}

void CTAIBContactMain::TakeMeleeWeapon() {
	for (i32 weapon : {EWI_MELEE, EWI_BLUDGEON, EWI_BUTTOFWEAPON}) {
		if (m_pActor->m_dwWeaponMask & (1u << weapon)) {
			m_pActor->SetPreferredWeaponID(weapon);
			return;
		}
	}
}

bool CTAIBContactMain::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_rush}, {behavior_contactattack}, {behavior_contactstayattack}});
}

// --- A frame

void CTAIBContactMain::EndFight() {
	EndSubBehavior(STOP_NOW, false);
	m_eState = ecmsIdle;
}

bool CTAIBContactMain::Evaluate() {
	if (!m_pActor->AIR_LastEnemyActual()) {
		EndFight();
	}
	WatchFleeingPlayer();
	m_pActor->StartDelay1();
	if (m_eState == ecmsIdle || HasEnemyGoneTooFar()) {
		EndFight();
	} else {
		TakeMeleeWeapon();
		const State state = ChooseState();
		const bool isThere = m_eState == ecmsStay && state == ecmsRush && IsEnemyWithinReach(); // the rush would end at once
		if (state != m_eState && !isThere && (!m_pSubBehavior || m_pSubBehavior->CanBeInterrupted(STOP_NOW))) {
			EndSubBehavior(STOP_NOW, false);
			EnterState(state);
		}
	}
	return UpdateSubBehavior() || m_eState != ecmsIdle || !TakeFormerWeapon();
}

// Gives up on a player who runs away faster than he can follow.
void CTAIBContactMain::WatchFleeingPlayer() {
	static constexpr f32 FAST = 2000, AWAY = 1400, PATIENCE = 7;
	const bool flees = IsEnemyPlayer() && VectorLength(m_pActor->m_EnemyMemory.vVelocity) >= FAST && m_pActor->AIR_DistToEnemy() >= AWAY;
	if (!flees) {
		m_fFarEnemyTime = -1;
	} else if (m_fFarEnemyTime < 0) {
		m_fFarEnemyTime = g_fAITime;
	} else if (g_fAITime - m_fFarEnemyTime > PATIENCE) {
		m_pActor->DisableContactAttack(-1);
		EndFight();
	}
}

bool CTAIBContactMain::HasEnemyGoneTooFar() {
	return m_fMaxDistance >= 0 && m_pActor->AIR_DistToEnemy() > m_fMaxDistance && m_pSubBehavior &&
	       m_pSubBehavior->CanBeInterrupted(STOP_NOW);
}

// True when he has it, or can't have it any more.
bool CTAIBContactMain::TakeFormerWeapon() {
	const i32 weapon = i32(m_nWeaponId);
	const bool isGone = weapon != EWI_TOTAL && !CanUseWeapon(weapon);
	m_pActor->AIC_StopMove();
	LookStraight();
	m_pActor->SetPreferredWeaponID(isGone ? i32(EWI_TOTAL) : weapon);
	if (isGone) {
		m_pActor->CMonster::SetAttackType(EAT_UNDEFINED);
	}
	UpdateAttack(2);
	const bool isDone = isGone ? !m_pActor->AIR_ProcessAttacking() : weapon == EWI_TOTAL || weapon == m_pActor->GetCurrentWeaponId();
	if (isDone) {
		SetResult(m_eEndResult);
	}
	return isDone;
}

// --- How to fight now

CTAIBContactMain::State CTAIBContactMain::ChooseState() {
	static constexpr f32 BEYOND_REACH = 1500, SLOW = 1000;
	if (!m_pActor->AIR_LastEnemyActual()) {
		return ecmsIdle;
	}
	CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	if (!enemy) {
		return ecmsRun;
	}
	if (!IsEnemyAtNode()) {
		return ecmsIdle;
	}
	const bool isAtSameNode = enemy->GetFrameNode() == m_pActor->GetFrameNode(); // then there is no way to run along
	if (!CanReachEnemyDirectly()) {
		return isAtSameNode ? ecmsIdle : ecmsRun;
	}
	const f32 distance = m_pActor->AIR_DistToEnemy(), reach = m_pActor->GetCurrentWeaponValue(1);
	if (distance > reach + BEYOND_REACH && !isAtSameNode) {
		return ecmsRun;
	}
	const QVec3& velocity = m_pActor->m_EnemyMemory.vVelocity;
	const bool isSlow = std::hypot(velocity.x, velocity.z) < SLOW;
	return (distance < reach && isSlow) || IsEnemyLow() || !m_pActor->AIR_LastEnemyNoDoubt() ? ecmsStay : ecmsRush;
}

bool CTAIBContactMain::IsEnemyWithinReach() {
	return LevelDistance(m_pActor->origin, m_pActor->AIR_LastEnemyPos()) < m_pActor->GetCurrentWeaponValue(1);
}

// Who strikes doesn't run on into his enemy, which would push that away.
void CTAIBContactMain::EnterState(State state) {
	m_eState = state;
	if (state == ecmsStay) {
		Halt();
	}
}

void CTAIBContactMain::RestoreAfterSubBehavior() {
	const u32 result = m_pSubBehavior->m_dwResult;
	if (!m_pActor->AIR_LastEnemyActual()) {
		m_eState = ecmsIdle;
	} else if (m_eState == ecmsRun && (result == ebrResultError || result == ebrPathNotFound)) {
		m_eEndResult = result;
		m_eState = ecmsIdle;
	} else if (m_eState == ecmsRun) {
		// Where he has run to, nobody is: he can only run on while he knows better.
		const State state = ChooseState(), runsOn = m_pActor->AIR_LastEnemyNoDoubt() ? ecmsRush : ecmsIdle;
		EnterState(state == ecmsRun ? runsOn : state);
	} else if (m_eState == ecmsRush) {
		EnterState(ecmsStay);
	} else if (m_eState == ecmsStay) {
		m_eState = ChooseState();
	}
}

void CTAIBContactMain::SignalAttemptToForceEndBehavior(i32 reason) {
	EndSubBehavior(reason, false);
	m_eState = ecmsIdle;
}

// --- Debugging and saving

TText CTAIBContactMain::GetDebugInfo() {
	static constexpr const char* STATES[] = {"ecmsIdle", "ecmsRun", "ecmsRush", "ecmsStay"};
	return MakeText("%s\nstate '%s'\nmax distance %.0f", CTAIBaseBehavior::GetDebugInfo().text,
	                m_eState < std::size(STATES) ? STATES[m_eState] : "unknow", f64(m_fMaxDistance));
}

void CTAIBContactMain::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_eState);
	media.Archive(m_fMaxDistance);
	m_EnabledTypes.Archive(media, *this, &CMedia::ArchiveSigned);
	media.Archive(m_nWeaponId);
	m_MoveType.Archive(media, *this);
	media.Archive(m_eEndResult);
	media.Archive(m_fFarEnemyTime);
	media.Require(m_nWeaponId <= u32(EWI_TOTAL), "weapon of a behaviour");
	if (m_eState > ecmsStay) {
		m_eState = ecmsIdle;
	}
}
