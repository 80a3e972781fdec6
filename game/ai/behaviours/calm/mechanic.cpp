#include "game/ai/behaviours/calm/mechanic.h"

#include "engine/event_args.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"

// --- Parameters

void CTAIBMechanic::SetParametrs(const CVarsContainer& words) {
	const auto read = [&](i32 index, const char* on, const char* off, i32 option) {
		if (EqualNoCase(words.GetString(index), on)) {
			m_dwOptions |= option;
		} else if (EqualNoCase(words.GetString(index), off)) {
			m_dwOptions &= ~option;
		}
	};
	if (words.count > 1) {
		m_Marker = TEntityRef(FindNamedMarker(words, 1));
	}
	read(2, "plen", "noplen", CAPTIVE);
	read(3, "shotback", "noshotback", SHOOTS_BACK);
}

// --- What he does

void CTAIBMechanic::SetState(State state) {
	if (m_nState == WORK) {
		m_pActor->AIC_ForceAnimation("");
	}
	m_nState = state;
	switch (state) {
	case WORK: m_pActor->AIC_ForceAnimation("stay"); break;
	case FIGHT:
		if (m_dwOptions & CAPTIVE) {
			m_pActor->AIC_ForceAnimation("");
		}
		m_pActor->m_pAttackBrain->m_dwFlags &= ~ABF_HOLD_FIRE;
		m_pActor->CMonster::SetAttackType(EAT_UNDEFINED); // so that he chooses again
		m_dwOptions |= HAS_FOUGHT;
		break;
	case ALERT: m_fAlertTime = g_fAITime; break;
	}
}

bool CTAIBMechanic::Begin() {
	m_pActor->AIC_StopMove(); // he may have been on his way, and would go on when he is disturbed
	SetState(WORK);
	return true;
}

void CTAIBMechanic::Stop() {
	m_pActor->AIC_ForceAnimation("");
	CTAIBaseBehavior::Stop();
}

bool CTAIBMechanic::Evaluate() {
	if (UpdateSubBehavior()) {
		return true;
	}
	if (m_nState == WORK) {
		Work();
	} else if (m_nState == ALERT) {
		Watch();
	}
	UpdateAttack(2);
	return true;
}

bool CTAIBMechanic::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_deathshock},
	                            {behavior_shellshock},
	                            {behavior_firing},
	                            {behavior_simpleattack, "enemyattack standed"},
	                            {behavior_climb, ClimbLine}});
}

void CTAIBMechanic::RestoreAfterSubBehavior() {
	if (m_nState == FIGHT) {
		SetState(WORK);
	}
}

void CTAIBMechanic::HoldFire() {
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_HOLD_FIRE;
}

i32 CTAIBMechanic::GetVisibleAlarm(QVec3& point) {
	i32 type = eatNone;
	return IsAlarmPointVisible(&point, &type) ? type : i32(eatNone);
}

// --- At work. Without his marker he stays as he stands

void CTAIBMechanic::Work() {
	HoldFire();
	const CEntity* marker = m_Marker.Get();
	TurnToYaw(marker ? marker->angles.heading : m_pActor->angles.heading);
	if (m_pActor->AIR_LastEnemyNoDoubt()) {
		m_vAlertPoint = m_pActor->AIR_LastEnemyPos();
		SetState(ALERT);
		return;
	}
	QVec3 alarm;
	const i32 type = GetVisibleAlarm(alarm);
	if (type == eatDamage || type == eatSteps || type == eatShots) {
		m_vAlertPoint = alarm;
		SetState(ALERT);
	}
}

// --- When somebody is there

void CTAIBMechanic::Watch() {
	static constexpr f32 LONG_GONE = 10;
	HoldFire();
	CEntity* enemy = m_pActor->AIR_LastEnemyNoDoubt() ? m_pActor->AIR_GetEnemyPtr() : nullptr;
	if (enemy) {
		if (!WatchEnemy(*enemy)) {
			return;
		}
	} else {
		m_pActor->AIC_ForceAnimation("");
		if (g_fAITime - m_fAlertTime > LONG_GONE) {
			SetState(WORK);
			return;
		}
	}
	QVec3 alarm;
	if (GetVisibleAlarm(alarm) == eatDamage) {
		SetState(FIGHT);
	} else {
		TurnTo(m_vAlertPoint);
	}
}

bool CTAIBMechanic::WatchEnemy(CEntity& enemy) {
	m_vAlertPoint = m_pActor->AIR_LastEnemyPos();
	m_fAlertTime = g_fAITime;
	const f32 facing = m_pActor->AIR_FacingCosine(&enemy);
	if (m_dwOptions & CAPTIVE) {
		ShowFear(facing);
	}
	const bool looksAway = facing < 0;
	if ((m_dwOptions & HAS_FOUGHT) || ((m_dwOptions & SHOOTS_BACK) && looksAway)) {
		SetState(FIGHT);
		return false;
	}
	return true;
}

// He shows one pose for a frame at least. Between the two limits he keeps it.
void CTAIBMechanic::ShowFear(f32 facing) {
	static constexpr f32 LOOKED_AT = 0.9f, NOT_LOOKED_AT = 0.83f, DUCKS = 5;
	static constexpr u32 SHOOTING = 1u << eatShots | 1u << eatBoom | 1u << eatFriendShots;
	static constexpr const char* ANIMATIONS[] = {"fear", "fear_dck", "surrender"};
	m_pActor->AIC_ForceAnimation(ANIMATIONS[m_nFearPose]);
	if (m_nFearPose == SURRENDER && facing > LOOKED_AT) {
		m_nFearPose = FEAR;
	} else if (m_nFearPose == FEAR && facing < NOT_LOOKED_AT) {
		m_nFearPose = SURRENDER;
	} else if (m_nFearPose == FEAR_DUCKED && g_fAITime - m_fDuckFearTime > DUCKS) {
		m_nFearPose = FEAR;
	}
	QVec3 alarm;
	if (SHOOTING & 1u << GetVisibleAlarm(alarm)) {
		m_fDuckFearTime = g_fAITime;
		m_nFearPose = FEAR_DUCKED;
	}
}

void CTAIBMechanic::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	ArchiveUnsignedIndex(m_Marker, media);
	media.Archive(m_nState);
	media.Archive(m_nFearPose);
	media.Archive(m_dwOptions);
	media.Archive(m_fAlertTime);
	media.Archive(m_vAlertPoint);
	media.Archive(m_fDuckFearTime);
	media.Require(m_nState <= ALERT && m_nFearPose <= SURRENDER, "state of a mechanic");
}
