#include "game/ai/behaviours/move/find_items.h"

#include "engine/event_args.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/core/attach_slots.h"

void CTAIBFindItems::SetParametrs(const CVarsContainer& words) {
	ReadNumber(words, 1, m_fMaxDistance, 1000, 35000);
}

bool CTAIBFindItems::Begin() {
	if (m_pActor->HasSecondGun()) {
		return End(ebrReady);
	}
	return GetWantedWeapon() == EWI_TOTAL ? End(ebrResultError) : CTAIBTraveling::Begin();
}

i32 CTAIBFindItems::GetWantedWeapon() const {
	const i32 weapon = m_pActor->GetItemSlotWeaponId(eAttSlotSecondGun);
	return weapon == EWI_TOTAL ? m_pActor->GetItemSlotWeaponId(eAttSlotBackPrimary) : weapon;
}

bool CTAIBFindItems::Evaluate() {
	if (!m_nPicksUp) {
		return UpdateSubBehavior() || CTAIBTraveling::Evaluate();
	}
	return (m_eMode != OBTAINED && !m_pActor->IsAnimDone()) || TakeTarget();
}

bool CTAIBFindItems::OnTargetReached() {
	if (!CanTakeTarget()) {
		m_pMoveGoal = nullptr;
		return End(ebrResultError);
	}
	m_nPicksUp = 1;
	m_pActor->AIC_StopMove();
	TurnTo(m_Target.Get()->origin);
	for (const char* animation : {"get_second_gun", "get_machinegun"}) {
		if (m_pActor->HasAnimation(animation)) {
			PlayBoth(animation);
			return true;
		}
	}
	SignalObtainedItemEvent();
	return true;
}

void CTAIBFindItems::SignalObtainedItemEvent() {
	m_eMode = OBTAINED;
}

void CTAIBFindItems::PlayBoth(const char* animation) {
	m_pActor->AIC_ForcePlayAnimationHI(animation, false);
	m_pActor->AIC_ForcePlayAnimationLO(animation, false);
}

// The behaviour that started it continues the fight.
void CTAIBFindItems::Stop() {
	if (m_nPicksUp) {
		PlayBoth("");
	}
}

void CTAIBFindItems::Archive(CMedia& media) {
	CTAIBTraveling::Archive(media);
	media.Archive(m_nPicksUp);
}
