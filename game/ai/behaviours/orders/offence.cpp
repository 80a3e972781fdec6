#include "game/ai/behaviours/orders/offence.h"

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/ai_defence.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/text/text_tools.h"

CTAIBOffence::~CTAIBOffence() {
	ReleasePoint();
}

void CTAIBOffence::SetParametrs(const CVarsContainer& words) {
	m_nOffence = FindAIOffence(words.GetString(1));
	const CAIOffence* offence = GetAIOffence(m_nOffence);
	m_bValid = offence;
	if (!offence) {
		return;
	}
	m_bPointNamed = words.count > 2 && !EqualNoCase(words.GetString(2), "null");
	const i32 point = m_bPointNamed ? offence->FindPointByName(words.GetString(2)) : offence->FindNearestFreePoint(m_pActor->origin);
	if (m_bPointNamed && point == -1) {
		gm->Warning(0, "Point '%s' in offence '%s' not exist!", words.GetString(2), offence->m_szName.text);
		m_bValid = false;
		return;
	}
	TakePoint(point);
	FillEventInfo();
}

void CTAIBOffence::FillEventInfo() {
	CTAIBaseBehavior::FillEventInfo();
	const CAIOffence* offence = GetAIOffence(m_nOffence);
	m_EventInfo.pBehavior = GetScriptRef();
	m_EventInfo.scr_name = offence ? offence->m_szName.text : "";
}

// His former behaviour may have held the same place, and has given it back meanwhile.
bool CTAIBOffence::Begin() {
	CAIOffence* offence = GetAIOffence(m_nOffence);
	if (!m_bValid || !offence) {
		return End(ebrResultError);
	}
	const TAIOffencePoint* point = GetPoint();
	if (!m_bPointNamed && (!point || !point->IsFreeFor(m_pActor->dwNumber))) {
		TakePoint(offence->FindNearestFreePoint(m_pActor->origin));
	} else {
		offence->OccupyPoint(m_pActor->dwNumber, m_nPoint);
	}
	return true;
}

void CTAIBOffence::Stop() {
	ReleaseBody();
	ReleasePoint();
}

bool CTAIBOffence::Evaluate() {
	if (!UpdateSubBehavior()) {
		FightHere(); // his behaviour at the place is over, but not the fight
	}
	if (m_eState == TO_AUXILIARY || m_eState == AT_AUXILIARY) {
		const CAIOffence* offence = GetAIOffence(m_nOffence);
		if (const i32 free = offence ? offence->FindFreePoint() : -1; free != -1) {
			TakePoint(free);
		}
	} else if (const TAIOffencePoint* point = GetPoint(); m_eState == AT_MAIN && (!point || !*point->m_szBehavior.text)) {
		return End(ebrGoalReached);
	}
	return true;
}

// --- His place

TAIOffencePoint* CTAIBOffence::GetPoint() const {
	CAIOffence* offence = GetAIOffence(m_nOffence);
	return offence ? offence->GetPoint(m_nPoint) : nullptr;
}

void CTAIBOffence::ReleasePoint() {
	if (CAIOffence* offence = GetAIOffence(m_nOffence)) {
		offence->ReleasePoint(m_pActor->dwNumber, m_nPoint);
	}
}

// Without a place he waits as if he were on the way to an auxiliary one. When his present action can't be interrupted, he stays.
void CTAIBOffence::TakePoint(i32 point) {
	if (!EndSubBehavior(STOP_NOW, false)) {
		return;
	}
	ReleasePoint();
	m_nPoint = point;
	GetAIOffence(m_nOffence)->OccupyPoint(m_pActor->dwNumber, point);
	const TAIOffencePoint* place = GetPoint();
	m_eState = place && !place->m_bAuxiliary ? TO_MAIN : TO_AUXILIARY;
}

// --- The way to the place, and his behaviour there

TText CTAIBOffence::GetWay(CBehavior& behavior) {
	const auto& self = static_cast<CTAIBOffence&>(behavior);
	return MakeText("rerun movetomarker %s %.1f", self.GetPoint()->m_szName.text, f64(GetAIOffence(self.m_nOffence)->m_iDistance));
}

bool CTAIBOffence::CheckSubBehaviors() {
	const TAIOffencePoint* point = GetPoint();
	if (!point) {
		return false;
	}
	if (StartByRules(*this, {{behavior_attacktoposition, GetWay}})) {
		return true;
	}
	if (m_bPointBehaviorPending && *point->m_szBehavior.text) {
		SetSubBehaviorByString(point->m_szBehavior.text);
		m_bPointBehaviorPending = false;
	}
	return false;
}

void CTAIBOffence::RestoreAfterSubBehavior() {
	if (m_eState == TO_MAIN || m_eState == TO_AUXILIARY) {
		m_eState = m_eState == TO_MAIN ? AT_MAIN : AT_AUXILIARY;
		m_bPointBehaviorPending = true;
	}
}

void CTAIBOffence::Archive(CMedia& media) {
	media.Mark("CTAIBOffence");
	media.Archive(m_eState);
	media.ArchiveUnsigned(m_nPoint);
	media.Archive(m_bValid);
	media.Archive(m_bPointBehaviorPending);
	media.ArchiveUnsigned(m_nOffence);
	media.Require(m_eState <= AT_MAIN, "state of an offence");
	CTAIBaseBehavior::Archive(media);
}

void CTAIBOffence::ArchiveLater(CMedia& media) {
	CTAIBaseBehavior::ArchiveLater(media);
	media.Archive(m_bPointNamed);
}
