#include "game/ai/behaviours/calm/smoking.h"

#include <algorithm>

#include "engine/event_args.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior_events.h"
#include "game/ai/behaviours/cover/cover_fight.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/events/event.h"
#include "game/core/parties.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"
#include "game/weapons/weapon.h"

CTAIBSmoking::CTAIBSmoking() {
	static constexpr const char* NAMES[ANIMATION_COUNT] = {"stay_noweapon_fun1",  "stay_noweapon_fun2", "stay_noweapon",
	                                                       "click_shutter1",      "click_shutter2",     "change_to_pistol",
	                                                       "get_weapon_from_back"};
	IModel* model = m_pActor->m_pModel;
	std::transform(std::begin(NAMES), std::end(NAMES), m_nAnimations,
	               [&](const char* name) { return model ? model->FindAnimation(name) : -1; });
}

void CTAIBSmoking::SetParametrs(const CVarsContainer& words) {
	m_Marker = ReadNumberedMarker(words, 1);
	m_dwFlags |= EqualNoCase(words.GetString(2), "stay") ? STAYS : 0;
	ReadNumber(words, 3, m_fRadius, 200, 2000);
	m_dwFlags |= EqualNoCase(words.GetString(4), "noalarm") ? NO_ALARM : 0;
}

// The attack type determines what is in his hands.
void CTAIBSmoking::TakeGun() {
	if (const i32 gun = FindReadyGun(*m_pActor->m_pAttackBrain); gun != EAT_UNDEFINED) {
		m_pActor->CMonster::SetAttackType(gun);
	}
}

// --- States

void CTAIBSmoking::ChangeState(State state) {
	if (HasForcedAnimation()) {
		m_pActor->AIC_ForceAnimation(-1);
	}
	if (state == PREPARE_WEAPON) {
		if (m_pActor->m_pAttackBrain->m_nAttackType == EAT_NONE) {
			state = GET_WEAPON;
		} else if (Random() % 100 < 50) {
			state = BREECHBLOCK;
		} else {
			return; // he will ask again
		}
	}
	switch (state) {
	case STAY:
		m_pActor->AIC_StopMove(); // an alarm may have ended his way
		m_fPrepareTime = -1;
		if (m_pActor->m_nAttackType == EAT_NONE || m_eState == HIDE_WEAPON) {
			m_pActor->AIC_ForceAnimation(m_nAnimations[IDLE]);
		}
		break;
	case GET_WEAPON: m_pActor->AIC_ForceAnimation(m_nAnimations[TAKE_FROM_BACK]); break;
	case BREECHBLOCK: m_pActor->AIC_ForceAnimation(m_nAnimations[Random() & 1 ? BREECH_2 : BREECH_1]); break;
	case HIDE_WEAPON: m_pActor->CMonster::SetAttackType(EAT_NONE); break;
	default: break;
	}
	m_eState = state;
}

bool CTAIBSmoking::Begin() {
	m_dwFlags |= m_Marker.Get() ? 0 : STAYS;
	if (CWeapon* weapon = m_pActor->GetCurrentWeapon()) {
		weapon->SetClipAmmoOrFill(-1);
	}
	// Some soldiers don't have "empty hands" among their weapons.
	const bool isArmed = m_pActor->m_nAttackType != EAT_NONE && m_pActor->m_pAttackBrain->IsTypeReady(EAT_NONE);
	if (isArmed && m_pActor->m_EnemyMemory.m_nEnemyMemoryState == EMS_NONE && !ReactToAlarm() && Random() % 100 > 50) {
		ChangeState(HIDE_WEAPON);
	}
	if (m_eState == STAY) {
		ChangeState((m_dwFlags & STAYS) && !IsFar() ? STAY : MOVE);
	}
	return true;
}

void CTAIBSmoking::Stop() {
	m_pActor->m_pAttackBrain->m_dwFlags &= ~ABF_HOLD_FIRE;
	m_pActor->CMonster::SetAttackType(EAT_UNDEFINED);
	if (HasForcedAnimation()) {
		m_pActor->AIC_ForceAnimation(-1);
	}
}

bool CTAIBSmoking::IsFar() const {
	const CEntity* marker = m_Marker.Get();
	return marker && IsAwayFrom(*m_pActor, *marker, m_fRadius);
}

// --- Alarms

// True when there is nothing more to be done about one.
bool CTAIBSmoking::ReactToAlarm() {
	QVec3 alarm;
	i32 type = eatNone;
	if ((m_dwFlags & NO_ALARM) || !m_pActor->AIR_AlarmInFrame(alarm, type)) {
		return false;
	}
	if (type == eatFriendShots && !(m_dwFlags & STAYS) && IsFar()) {
		return false; // a fight elsewhere doesn't keep him from his place
	}
	if (type <= eatNone || type >= eatAlarmCount || type == eatFriendShots || m_pActor->m_EnemyMemory.m_nEnemyMemoryState != EMS_NONE) {
		return true;
	}
	if (type == eatSteps || type == eatDoor || type == eatReload) {
		return ReactToNoise(alarm);
	}
	if (m_eState == STAY) {
		ChangeState(PREPARE_WEAPON);
	}
	return true;
}

// He turns to it, and takes his weapon when he looks there already. Friends may make noise.
bool CTAIBSmoking::ReactToNoise(const QVec3& alarm) {
	static constexpr f32 AHEAD = 0.5f;
	CEntity* source = m_pActor->GetLinkedEntity();
	const CMonster* creature = source ? source->GetMonster() : nullptr;
	if (creature && !IsEnemyParty(m_pActor->m_nParty, creature->m_nParty)) {
		return false;
	}
	if (m_eState != MOVE) {
		TurnTo(alarm);
		QVec3 aim;
		m_pActor->GetAimDirection(aim);
		if (CosineBetween(aim, alarm - m_pActor->origin) > AHEAD) {
			ChangeState(PREPARE_WEAPON);
		}
	}
	return true;
}

// --- A frame

void CTAIBSmoking::PrepareAttack(i32 moveType, u32 aimMode) {
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_HOLD_FIRE;
	m_pActor->m_pAttackBrain->m_nAimModeRequest = aimMode;
	m_pActor->AIC_MoveType(moveType);
}

bool CTAIBSmoking::Evaluate() {
	if (m_eState == MOVE) {
		WalkOrReturn();
	}
	if (UpdateSubBehavior()) {
		return true;
	}
	switch (m_eState) {
	case HIDE_WEAPON:
		if (m_pActor->AIR_LastEnemyActual()) {
			return End(ebrReady); // before an enemy nobody puts his weapon away
		}
		if (m_pActor->m_pAttackBrain->m_nAttackType == EAT_NONE) {
			ChangeState(STAY);
		}
		PrepareAttack(EMT_MOVE_WALK, 1);
		break;
	case STAY: Idle(); break;
	case GET_WEAPON:
		if (!TakeWeapon()) {
			return End(ebrReady);
		}
		TurnToThreat();
		PrepareAttack(EMT_MOVE_WARY, 1);
		break;
	case BREECHBLOCK:
		if (m_pActor->IsAnimDone()) {
			return End(ebrReady);
		}
		TurnToThreat();
		PrepareAttack(EMT_MOVE_WARY, 1);
		break;
	case PREPARE_WEAPON: return End(ebrReady);
	default: break;
	}
	m_pActor->m_pAttackBrain->Update();
	return true;
}

void CTAIBSmoking::WalkOrReturn() {
	if (m_pActor->AIR_LastEnemyActual() || ReactToAlarm()) {
		if (m_pSubBehavior) {
			EndSubBehavior(STOP_TO_FIGHT, false);
		} else {
			ChangeState(STAY);
		}
	}
	PrepareAttack(EMT_MOVE_WALK, 2);
}

// He needs a moment to react to an enemy.
void CTAIBSmoking::Idle() {
	if (m_pActor->AIR_LastEnemyActual()) {
		if (m_fPrepareTime < 0) {
			m_fPrepareTime = g_fAITime + 0.5f * RandomShare();
		}
		if (m_fPrepareTime < g_fAITime) {
			ChangeState(PREPARE_WEAPON);
		}
	} else if (!ReactToAlarm()) {
		IdleAtMarker();
	}
	if (m_eState == STAY) {
		PrepareAttack(EMT_MOVE_WALK, 1);
	}
}

void CTAIBSmoking::IdleAtMarker() {
	static constexpr i32 PASTIMES = 20; // one chance out of this many
	if (const CEntity* marker = m_Marker.Get()) {
		FaceLike(marker->angles);
	}
	if (m_pActor->m_pAttackBrain->m_nAttackType == EAT_NONE && !m_pActor->IsAnimDone()) {
		return; // a pastime
	}
	if (!(m_dwFlags & STAYS) && IsFar()) {
		ChangeState(MOVE);
	} else if (m_pActor->m_pAttackBrain->m_nAttackType == EAT_NONE) {
		const i32 animation = m_nAnimations[std::min(Random() % PASTIMES, i32(IDLE))];
		m_pActor->AIC_ForceAnimation(animation);
		for (const u32 channel : {0u, 1u}) { // otherwise one that has ended wouldn't begin again
			m_pActor->AnimControl(animation, channel);
		}
	}
}

void CTAIBSmoking::TurnToThreat() {
	QVec3 alarm;
	i32 type;
	if (m_pActor->AIR_GetEnemyPtr()) {
		m_pActor->AIC_LegsYawToEnemy();
		m_pActor->AIC_BodyYawToEnemy();
	} else if (m_pActor->AIR_AlarmInFrame(alarm, type)) {
		TurnToPoint(alarm, type != eatNone);
	}
}

// False when he already has it and needn't do anything else with it.
bool CTAIBSmoking::TakeWeapon() {
	if (!m_pActor->IsCurrentWeaponSwitching() || !m_pActor->IsAnimDone()) {
		return true;
	}
	TakeGun();
	if (Random() % 100 > 50) {
		return false;
	}
	ChangeState(BREECHBLOCK);
	return true;
}

// Marks in the animations tell when the weapon changes.
void CTAIBSmoking::SignalStopActionEvent(i32 kind, const CEvent& event) {
	CBehavior::SignalStopActionEvent(kind, event);
	const char* what = GetSignalWord(event, 0).GetString();
	if (m_eState == GET_WEAPON && EqualNoCase(what, "get")) {
		TakeGun();
	} else if (m_eState == HIDE_WEAPON && EqualNoCase(what, "hide")) {
		m_pActor->CMonster::SetAttackType(EAT_NONE);
	}
}

// --- Sub-behaviours

bool CTAIBSmoking::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_attacktoposition,
	                             [](CBehavior& behavior) -> TText {
									 const CEntity* marker = static_cast<CTAIBSmoking&>(behavior).m_Marker.Get();
									 return MakeText("walk movetomarker %s", marker ? marker->GetPrintName() : "UNNAMED");
								 }},
	                            {behavior_deathshock},
	                            {behavior_shellshock},
	                            {behavior_firing},
	                            {behavior_fleefromprojectile}});
}

bool CTAIBSmoking::SubCondition_CTAIBFleeFromProjectile(u32 permission) {
	return !IsTakingWeapon() && m_eState != HIDE_WEAPON && CTAIBaseBehavior::SubCondition_CTAIBFleeFromProjectile(permission);
}

// A shock or a flight has ended the animation that he was to finish.
void CTAIBSmoking::RestoreAfterSubBehavior() {
	if (IsTakingWeapon()) {
		TakeGun();
		m_eState = PREPARE_WEAPON;
	} else if (m_eState == STAY || m_pSubBehavior->GetType() == behavior_attacktoposition) {
		ChangeState(STAY);
	}
}

// --- Debugging and saving

TText CTAIBSmoking::GetDebugInfo() {
	static constexpr const char* STATES[] = {"Stay", "GetWeapon", "Breechblock", "PrepareWeapon", "Move", "HideWeapon"};
	return MakeText("%s\nState: %s\n%s, %s", CTAIBaseBehavior::GetDebugInfo().text, m_eState < std::size(STATES) ? STATES[m_eState] : "X3",
	                m_dwFlags & STAYS ? "stay" : "move", m_dwFlags & NO_ALARM ? "noalarm" : "alarm");
}

// ArchiveLater saves the values of the base class, because they came later.
void CTAIBSmoking::Archive(CMedia& media) {
	media.Archive(m_eState);
	media.Archive(m_dwFlags);
	ArchiveUnsignedIndex(m_Marker, media);
	media.Archive(m_fRadius);
	for (i32 animation : m_nAnimations) { // the model determines them again
		media.ArchiveUnsigned(animation);
	}
	media.Require(m_eState <= HIDE_WEAPON, "state of a smoker");
}

void CTAIBSmoking::ArchiveLater(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	CTAIBaseBehavior::ArchiveLater(media);
}
