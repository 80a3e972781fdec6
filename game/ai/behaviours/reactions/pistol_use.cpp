#include "game/ai/behaviours/reactions/pistol_use.h"

#include <cstring>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior_events.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/ai_timer.h"
#include "game/core/events/event.h"
#include "game/core/text/text_tools.h"
#include "game/weapons/weapon.h"

void CTAIBPistolUse::SetParametrs(const CVarsContainer& words) {
	m_bLose |= std::strcmp(words.GetString(1), "loseweapon") == 0;
}

static bool HoldsPistol(CActor& actor) {
	CWeapon* weapon = actor.GetCurrentWeapon();
	return weapon && weapon->GetWeaponType() == EWT_PISTOL;
}

bool CTAIBPistolUse::Begin() {
	if (m_pActor->m_nMoveType == EMT_MOVE_ROPEDOWN || !m_pActor->FindWeaponByType(EWT_PISTOL)) {
		return End(ebrResultError);
	}
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	m_nWeaponId = u32(m_pActor->GetCurrentWeaponId());
	m_MoveType.Keep(u32(m_pActor->m_nMoveType));
	m_nAttackType = u32(brain.m_nAttackType);
	m_pActor->AIC_CancelAttack();
	if (m_bLose) {
		m_pActor->m_nShellShockKind = 0; // otherwise he would soon lose the pistol for the same hit
		if (!HoldsPistol(*m_pActor)) {
			m_pActor->DropWeapon();
		}
	} else {
		m_pActor->CMonster::SetAttackType(i32(m_nAttackType));
	}
	m_bCheckAnimDone = false;
	m_fEndTime += g_fAITime;
	m_EnabledTypes.Keep(brain.m_dwEnabledTypes);
	brain.m_dwEnabledTypes |= 1u << EAT_PISTOL;
	return true;
}

void CTAIBPistolUse::Stop() {
	if (!m_MoveType.IsKept()) {
		return;
	}
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	brain.m_dwFlags &= ~ABF_HOLD_FIRE;
	m_pActor->CMonster::SetAttackType(EAT_UNDEFINED);
	m_pActor->AIC_ForceAnimation("");
	m_pActor->SetPreferredWeaponID(EWI_TOTAL);
	m_EnabledTypes.PutBack(brain.m_dwEnabledTypes);
	m_pActor->AIC_SetMoveType(i32(m_MoveType.Get()));
	m_MoveType.Forget();
}

void CTAIBPistolUse::EndWith(u32 result) {
	m_nEndResult = result;
	m_nState = eEndBehavior;
}

// --- Questions

static bool IsSwitching(CWeapon& weapon) {
	const i32 state = weapon.GetState();
	return state == EWST_ACTIVATING || state == EWST_DEACTIVATING || state == EWST_JAMMED;
}

// He doesn't let himself be interrupted. So if he waited for the end of the fight, another order would never reach him.
bool CTAIBPistolUse::IsTimeUp() const {
	return !m_bLose && (g_fAITime > m_fEndTime || !m_pActor->AIR_LastEnemyActual() || m_pActor->m_pPostponedBehavior);
}

bool CTAIBPistolUse::CanChangeWeapon() const {
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	return !(m_pActor->m_dwActorControl & AICS_ATTACKING) && !(weapon && IsSwitching(*weapon));
}

// Who has lost his gun keeps the pistol in his hand afterwards. Here he doesn't go to where he can see or hit his enemy.
bool CTAIBPistolUse::CanStop(i32 reason) {
	return m_bLose && m_nState == eUsePistol && (!m_pActor->AIR_LastEnemyTrue() || IsAttackBlockedTooLong()) && CanChangeWeapon();
}

bool CTAIBPistolUse::SubCondition_CTAIBFleeFromProjectile(u32 permission) {
	return m_nState == eUsePistol && CTAIBaseBehavior::SubCondition_CTAIBFleeFromProjectile(permission);
}

bool CTAIBPistolUse::SubCondition_CTAIBShellShock(u32 permission) {
	return m_nState == eUsePistol && CTAIBaseBehavior::SubCondition_CTAIBShellShock(permission);
}

bool CTAIBPistolUse::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_altstayattack},
	                            {behavior_deathshock},
	                            {behavior_shellshock},
	                            {behavior_firing},
	                            {behavior_movetosaferexact, [](CBehavior& behavior) -> TText {
									 const QVec3& here = behavior.m_pActor->origin;
									 return MakeText("1 (%f %f %f) 0 20000 reload", f64(here.x), f64(here.y), f64(here.z));
								 }}});
}

// --- A frame

bool CTAIBPistolUse::Evaluate() {
	LookForLongGun();
	if (m_nState == eUsePistol) {
		WatchFight();
	}
	if (UpdateSubBehavior()) {
		return true;
	}
	switch (m_nState) {
	case eGetPistol: GetPistol(); break;
	case eHidePistol: HidePistol(); break;
	case eEndBehavior: return !TakeFormerWeapon();
	default: break;
	}
	return true;
}

// When he finds one, he puts the pistol away.
void CTAIBPistolUse::LookForLongGun() {
	if (!m_bLose) {
		return;
	}
	CWeapon* gun = m_pActor->FindWeaponByType(EWT_MGUN);
	if (!gun) {
		gun = m_pActor->FindWeaponByType(EWT_RIFLE);
	}
	if (gun && !IsSwitching(*gun)) {
		m_bLose = false;
		m_fEndTime = g_fAITime - 1;
	}
}

void CTAIBPistolUse::WatchFight() {
	if (!m_pActor->m_pAttackBrain->IsTypeReady(EAT_PISTOL)) { // he has lost it, or has no more ammunition for it
		if (EndSubBehavior(STOP_NOW, false)) {
			EndWith(ebrResultError);
		}
		return;
	}
	m_pActor->CMonster::SetAttackType(EAT_UNDEFINED);
	m_pActor->SetAttackType(EAT_PISTOL);
	if (m_pActor->m_pRootBehavior != this && CanStop(STOP_NOW)) {
		EndSubBehavior(STOP_NOW, false); // he goes on with what he did before, with the pistol
		return;
	}
	if (m_bLose || !m_pActor->IsCurrentWeaponSpecial() || !CanChangeWeapon() || (!IsTimeUp() && !m_bGoToCover)) {
		return;
	}
	if (m_pSubBehavior && m_pSubBehavior->GetType() == behavior_altstayattack) {
		EndSubBehavior(STOP_NOW, false);
	} else if (!m_bGoToCover) {
		m_nState = eHidePistol;
	}
}

void CTAIBPistolUse::GetPistol() {
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	brain.m_dwFlags |= ABF_HOLD_FIRE;
	if (CanChangeWeapon()) {
		m_pActor->AIC_ForceAnimation(m_bLose ? "get_pistol" : "change_to_pistol");
		if (m_bCheckAnimDone && m_pActor->IsAnimDone()) {
			m_pActor->CMonster::SetAttackType(EAT_PISTOL);
			m_pActor->AIC_ForceAnimation("");
			if (IsTimeUp()) {
				m_nState = eHidePistol;
			} else {
				m_nState = eUsePistol;
				brain.m_dwFlags &= ~ABF_HOLD_FIRE;
				if (HoldsPistol(*m_pActor)) {
					m_pActor->GetCurrentWeapon()->SetClipAmmoOrFill(-1);
				}
			}
		}
	}
	if (m_pActor->AIR_GetEnemyPtr()) {
		m_pActor->AIC_LegsYawToEnemy();
		m_pActor->AIC_BodyYawToEnemy();
	}
	UpdateAttack(0);
}

void CTAIBPistolUse::HidePistol() {
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	if (m_bLose) {
		gm->Warning(0, "There is 'eHidePistol' state in 'm_bLose' mode");
	}
	m_pActor->SetPreferredWeaponID(EWI_TOTAL);
	brain.m_dwFlags |= ABF_HOLD_FIRE;
	if (m_pActor->m_dwActorControl & AICS_ATTACKING) {
		return;
	}
	if (m_pActor->m_nAttackType == EAT_UNDEFINED && brain.IsTypeReady(EAT_PISTOL)) {
		m_pActor->CMonster::SetAttackType(EAT_PISTOL);
	}
	m_pActor->AIC_ForceAnimation("hide_pistol");
	UpdateAttack(0);
	if (m_bCheckAnimDone && m_pActor->IsAnimDone()) {
		EndWith(ebrReady);
	}
}

// True when it is over: he has it, or can't have it any more.
bool CTAIBPistolUse::TakeFormerWeapon() {
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	const bool isGone = m_nWeaponId >= u32(EWI_TOTAL) || !CanUseWeapon(i32(m_nWeaponId));
	m_pActor->CMonster::SetAttackType(isGone ? i32(EAT_UNDEFINED) : i32(m_nAttackType));
	brain.Update();
	const bool isBack = u32(brain.m_nAttackType) == m_nAttackType && u32(m_pActor->GetCurrentWeaponId()) == m_nWeaponId;
	if (isGone ? m_pActor->AIR_ProcessAttacking() : !isBack) {
		return false;
	}
	SetResult(m_nEndResult);
	return true;
}

// --- The marks of the animations

void CTAIBPistolUse::SignalStopActionEvent(i32 kind, const CEvent& event) {
	CBehavior::SignalStopActionEvent(kind, event);
	if (!(event.source & EVS_CHANNEL_TWO)) {
		return;
	}
	const char* what = GetSignalWord(event, 0).GetString();
	if (EqualNoCase(what, "hide")) {
		m_bCheckAnimDone = true;
		m_pActor->CMonster::SetAttackType(EAT_NONE); // empty hands
	} else if (EqualNoCase(what, "get") && m_nState == eGetPistol) {
		m_bCheckAnimDone = true; // a soldier who has lost his weapon needn't put it away first
		m_pActor->CMonster::SetAttackType(EAT_PISTOL);
		m_pActor->AIC_MoveType(EMT_MOVE_ALTERNATIVE);
	} else if (EqualNoCase(what, "get") && m_nState == eHidePistol) {
		m_pActor->CMonster::SetAttackType(i32(m_nAttackType));
	}
}

// --- Sub-behaviours, and requests of the parent

void CTAIBPistolUse::OnSubBehaviorStart() {
	m_pActor->AIC_ForceAnimation("");
}

void CTAIBPistolUse::SignalAttemptToForceEndBehavior(i32 reason) {
	if (reason == STOP_FOR_WEAPON || reason == STOP_TO_STRIKE) {
		m_fEndTime = 0;
	}
	m_bGoToCover |= reason == STOP_FOR_COVER;
}

void CTAIBPistolUse::WarnOfState(const char* state) {
	gm->Warning(0, "%s in 'm_bLose' mode (RestoreAfterSubBehavior after '%s')", state, m_pSubBehavior->GetName());
}

void CTAIBPistolUse::RestoreAfterSubBehavior() {
	const i32 type = m_pSubBehavior->GetType();
	m_pActor->m_pAttackBrain->m_dwEnabledTypes |= 1u << EAT_PISTOL;
	switch (m_nState) {
	case eGetPistol:
	case eHidePistol:
		if (m_bLose && type != behavior_deathshock && type != behavior_firing) {
			WarnOfState("'eEndBehavior' was set");
		}
		EndWith(ebrResultError);
		break;
	case eUsePistol:
		if (type != behavior_altstayattack) {
			if (!m_bLose) {
				EndWith(ebrResultError);
			}
		} else if (m_bLose) {
			EndWith(ebrReady);
		} else {
			m_nState = m_bGoToCover ? eMoveToSafer : eHidePistol;
			m_bCheckAnimDone = m_bCheckAnimDone && m_bGoToCover;
		}
		break;
	case eMoveToSafer: {
		static constexpr f32 LONG = 10000;
		if (m_bLose) {
			WarnOfState("There is 'eMoveToSafer' state");
		}
		const bool isThere = m_pSubBehavior->m_dwResult == ebrGoalReached;
		m_nState = isThere ? eHidePistol : eUsePistol;
		m_bCheckAnimDone = m_bCheckAnimDone && !isThere;
		if (isThere) {
			m_fEndTime = g_fAITime + LONG;
		}
		m_bGoToCover = false;
		break;
	}
	default: break;
	}
}

// --- Debugging and saving

TText CTAIBPistolUse::GetDebugInfo() {
	static constexpr const char* STATES[] = {"eGetPistol", "eUsePistol", "eHidePistol", "eMoveToSafer", "eReloading", "eEndBehavior"};
	const auto word = [](bool flag) { return flag ? "true" : "false"; };
	return MakeText("%s\n%s:%s, %s\n%.2f, m_bCheckAnimDone = %s, m_bLose = %s",
	                m_nState < std::size(STATES) ? STATES[m_nState] : "<unknownstate>", GetAttackTypeName(i32(m_nAttackType)),
	                GetWeaponNameById(i32(m_nWeaponId)), GetBodyModeName(i32(m_MoveType.Get())), f64(m_fEndTime), word(m_bCheckAnimDone),
	                word(m_bLose));
}

void CTAIBPistolUse::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_nState);
	media.Archive(m_nAttackType);
	media.Archive(m_fEndTime);
	media.Archive(m_nWeaponId);
	m_MoveType.Archive(media, *this);
	media.Archive(m_bCheckAnimDone);
	media.Archive(m_bLose);
	media.Archive(m_nEndResult);
	m_EnabledTypes.Archive(media, *this, &CMedia::ArchiveSigned);
	media.Archive(m_bGoToCover);
	media.Require(m_nAttackType <= u32(EAT_UNDEFINED) && m_nWeaponId <= u32(EWI_TOTAL), "weapon of a behaviour");
}
