#include "game/ai/behaviours/reactions/shell_shock.h"

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/actor/pain_config.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/ai_timer.h"
#include "game/core/events/event.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"

// Kinds of shell shock, as the actor names them.
enum ShockKind : i32 { FALLS_AND_STAGGERS = 1, FALLS, ONLY_STAGGERS, SIGNIFICANT_PAIN };

void CTAIBShellShock::SetParametrs(const CVarsContainer& words) {
	static constexpr struct {
		const char* word;
		i32 kind;
	} KINDS[] = {{"anim", ONLY_STAGGERS}, {"ragdoll", FALLS}, {"ragdollanim", FALLS_AND_STAGGERS}};
	if (words.count < 2) {
		return;
	}
	for (const auto& row : KINDS) {
		if (EqualNoCase(row.word, words.GetString(1))) {
			m_pActor->AIC_ShellShock(row.kind);
			return;
		}
	}
	gm->Warning(0, "CTAIBShellShock::SetParametrs: unknown parameter '%s'", words.GetString(1));
}

bool CTAIBShellShock::Begin() {
	static constexpr i32 CRY = 10, FULL_CRY = 11;
	if (m_pActor->m_dwActorSettings & AIAP_NOSHELLSHOCK) {
		return false;
	}
	m_pActor->AIC_CancelAttack();
	m_nKind = m_pActor->m_nShellShockKind;
	if (m_nKind == 0) {
		return End(ebrReady);
	}
	m_pActor->AIC_Humor(0);
	m_pActor->CountAsStanding();
	m_pActor->AIC_StandUp();
	m_SignificantPain.Keep(m_pActor->AIC_DisablePain(true, true));
	m_Pain.Keep(m_pActor->AIC_DisablePain(false, true));
	switch (m_nKind) {
	case FALLS_AND_STAGGERS:
	case FALLS:
		FallDown();
		m_pActor->PlayAICry(FULL_CRY, -1);
		break;
	case ONLY_STAGGERS:
		BeginStaggering();
		m_pActor->PlayAICry(CRY, -1);
		break;
	case SIGNIFICANT_PAIN:
		m_pActor->m_nPainWobbleKind = 0;
		m_fEndTime = g_fAITime + GetRandomSignificantPainTime();
		m_nState = IN_PAIN;
		break;
	default: break;
	}
	m_pActor->AIC_CancelAttack();
	return true;
}

void CTAIBShellShock::Stop() {
	if (m_SignificantPain.IsKept()) {
		m_pActor->AIC_DisablePain(true, m_SignificantPain.Get());
		m_pActor->AIC_DisablePain(false, m_Pain.Get());
	}
	m_pActor->m_nShellShockKind = 0;
	m_pActor->AIC_ForceAnimation("");
}

// --- A frame. Another shock may come meanwhile.

bool CTAIBShellShock::Evaluate() {
	m_pActor->AIC_StopMove();
	if (IsUpright() && UpdateSubBehavior()) {
		return true;
	}
	switch (m_nState) {
	case GETS_UP:
		m_pActor->CountAsStanding();
		if (IsThrownDown()) {
			FallDown();
		}
		break;
	case STAGGERS: Stagger(); break;
	case IN_PAIN: ShowPain(); break;
	case FINISHED: SetResult(ebrReady); return false;
	default: break;
	}
	return true;
}

bool CTAIBShellShock::IsThrownDown() const {
	return m_pActor->m_nShellShockKind == FALLS_AND_STAGGERS || m_pActor->m_nShellShockKind == FALLS;
}

void CTAIBShellShock::FallDown() {
	m_nKind = m_pActor->m_nShellShockKind;
	m_pActor->AIC_EndShellShock();
	m_nState = LIES;
}

// He writhes first, if his model can.
void CTAIBShellShock::BeginStaggering() {
	static constexpr i32 HEAD = 1;
	const bool isFirst = m_nState == CREATED;
	const i32 count = GetSignificantPainAnimCount(HEAD);
	const f32 shock = m_pActor->GetShellShockTime();
	m_pActor->m_dwActorState |= AISS_SHELLSHOCKED;
	m_pActor->m_nShellShockKind = 0;
	m_nState = STAGGERS;
	m_fAgonyEnd = g_fAITime + 0.2f + 2.8f * RandomShare();
	m_fEndTime = m_fAgonyEnd + shock;
	if (isFirst && TossCoin() && (m_pActor->m_dwAnimAvailability & AIAA_HASPAINPARTS) && count > 0) {
		m_pActor->AIC_ForceAnimation(MakeText("%s%d", GetPainTableRow(HEAD), 1 + Random() % count).text);
	} else if (m_pActor->m_dwAnimAvailability & AIAA_HASAGONIA) {
		m_pActor->AIC_ForceAnimation("agonia");
	} else {
		m_fAgonyEnd = 0;
		m_fEndTime = g_fAITime + shock;
	}
}

void CTAIBShellShock::Stagger() {
	m_pActor->CountAsStanding();
	if (IsThrownDown()) {
		FallDown();
		return;
	}
	if (m_pActor->m_nShellShockKind == ONLY_STAGGERS) {
		BeginStaggering();
	}
	if (g_fAITime > m_fAgonyEnd) {
		m_pActor->AIC_ForceAnimation("shell_shock");
	}
	m_pActor->AIC_BodyYawToLegs();
	m_pActor->AIC_SetAimPitch(0);
	m_pActor->m_dwActorControl |= AICS_HOLDSHADOW;
	if (g_fAITime > m_fEndTime) {
		m_nState = FINISHED;
	}
}

void CTAIBShellShock::ShowPain() {
	if (IsThrownDown()) {
		if (g_fAITime > m_fEndTime) {
			FallDown();
		}
		return;
	}
	if (m_pActor->m_nShellShockKind == ONLY_STAGGERS) {
		BeginStaggering();
		m_nKind = ONLY_STAGGERS;
		return;
	}
	if (m_pActor->m_nShellShockKind == SIGNIFICANT_PAIN) {
		m_fEndTime = g_fAITime + GetRandomSignificantPainTime();
	}
	m_pActor->AIC_ForceAnimation(m_pActor->m_nSignificantPainAnim);
	m_pActor->AIC_BodyYawToLegs();
	m_pActor->AIC_SetAimPitch(0);
	m_pActor->m_nShellShockKind = 0;
	if (g_fAITime > m_fEndTime) {
		m_nState = FINISHED;
	}
}

// --- Getting up

void CTAIBShellShock::SignalGetUpStart() {
	CBehavior::SignalGetUpStart();
	if (m_nState == LIES) {
		m_nState = GETS_UP;
	}
}

void CTAIBShellShock::SignalGetUpComplete() {
	CBehavior::SignalGetUpComplete();
	GetUp();
}

// The animation plays on both halves of the body: only one of them counts.
void CTAIBShellShock::SignalStopActionEvent(i32 kind, const CEvent& event) {
	CBehavior::SignalStopActionEvent(kind, event);
	if (!(event.source & EVS_CHANNEL_TWO)) {
		GetUp();
	}
}

void CTAIBShellShock::GetUp() {
	if (m_nState != GETS_UP) {
		return;
	}
	if (m_nKind == FALLS_AND_STAGGERS) {
		BeginStaggering();
	} else if (m_nKind == FALLS) {
		m_pActor->m_dwActorState |= AISS_SHELLSHOCKED;
		m_nState = FINISHED;
	}
}

// --- What may come between

bool CTAIBShellShock::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_deathshock}, {behavior_firing}});
}

bool CTAIBShellShock::SubCondition_CTAIBFiring(u32 permission) {
	return IsUpright() && m_pActor->AIR_IsBurning();
}

bool CTAIBShellShock::SubCondition_CTAIBDeathShock(u32 permission) {
	const i32 state = m_pActor->GetDeathShockState();
	return IsUpright() && state != 0 && state != 3;
}

void CTAIBShellShock::Archive(CMedia& media) {
	CBehavior::Archive(media);
	media.ArchiveUnsigned(m_nKind);
	media.ArchiveUnsigned(m_nState);
	media.Archive(m_fEndTime);
	media.Archive(m_fAgonyEnd);
	m_SignificantPain.Archive(media, *this);
	m_Pain.Archive(media, *this);
	if (m_nState < CREATED || m_nState > FINISHED) {
		m_nState = FINISHED;
	}
}
