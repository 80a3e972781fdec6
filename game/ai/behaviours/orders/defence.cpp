#include "game/ai/behaviours/orders/defence.h"

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/ai_defence.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/ai_timer.h"
#include "game/core/text/text_tools.h"

CTAIBDefence::~CTAIBDefence() {
	if (CAIDefence* defence = GetAIDefence(m_nDefence)) {
		defence->ReleasePoint(m_pActor->dwNumber, m_nPoint);
	}
}

void CTAIBDefence::SetParametrs(const CVarsContainer& words) {
	m_szDefenceName.Set(words.GetString(1));
	FillEventInfo();
	m_nDefence = FindAIDefence(m_szDefenceName.text);
	const CAIDefence* defence = GetAIDefence(m_nDefence);
	m_bDefenceValid = defence;
	if (!defence) {
		return;
	}
	m_bPointNamed = words.count > 2 && !EqualNoCase(words.GetString(2), "null");
	const i32 point =
		m_bPointNamed ? defence->FindPointByName(words.GetString(2)) : defence->FindNearestFreePoint(m_pActor->dwNumber, m_pActor->origin);
	if (m_bPointNamed && point == -1) {
		gm->Warning(0, "Not found point '%s' in defence '%s'", words.GetString(2), defence->m_szName.text);
	}
	TakePoint(point);
}

void CTAIBDefence::FillEventInfo() {
	CTAIBaseBehavior::FillEventInfo();
	m_EventInfo.pBehavior = GetScriptRef();
	m_EventInfo.scr_name = m_szDefenceName.text;
}

// His former behaviour may have held the same place, and has given it back meanwhile.
bool CTAIBDefence::Begin() {
	CAIDefence* defence = GetAIDefence(m_nDefence);
	if (!m_bDefenceValid || !defence) {
		gm->Warning(0, "Defence '%s' not exist", m_szDefenceName.text);
		return End(ebrResultError);
	}
	const TAIDefencePoint* point = GetPoint();
	if (point && !m_bPointNamed && !point->IsFreeFor(m_pActor->dwNumber)) {
		TakePoint(defence->FindNearestFreePoint(m_pActor->dwNumber, m_pActor->origin));
	} else {
		defence->OccupyPoint(m_pActor->dwNumber, m_nPoint);
	}
	return true;
}

bool CTAIBDefence::Evaluate() {
	if (!UpdateSubBehavior()) {
		FightHere(); // his behaviour at the place is over, but not the fight
	}
	if (CAIDefence* defence = GetAIDefence(m_nDefence)) {
		UpdatePoint(*defence);
	}
	return true;
}

// --- His place

TAIDefencePoint* CTAIBDefence::GetPoint() const {
	CAIDefence* defence = GetAIDefence(m_nDefence);
	return defence ? defence->GetPoint(m_nPoint) : nullptr;
}

// When his present action can't be interrupted, he stays.
void CTAIBDefence::TakePoint(i32 point) {
	CAIDefence* defence = GetAIDefence(m_nDefence);
	if (!defence || !EndSubBehavior(STOP_NOW, false)) {
		return;
	}
	defence->ReleasePoint(m_pActor->dwNumber, m_nPoint);
	m_nPoint = point;
	defence->OccupyPoint(m_pActor->dwNumber, point);
	m_eDefenceState = MOVES;
}

void CTAIBDefence::UpdatePoint(CAIDefence& defence) {
	const i32 self = m_pActor->dwNumber;
	if (m_pActor->AIR_LastEnemyNoDoubt()) {
		m_fTimeOnPoint += g_fAIFrameTime;
		defence.m_vThreat = m_pActor->AIR_LastEnemyPos();
		defence.m_bThreat = true;
		const TAIDefencePoint* point = GetPoint();
		const bool isTired = point && m_eDefenceState == STANDS_THERE && point->m_fTime < m_fTimeOnPoint;
		if (point && !isTired && point->AcceptsThreat(self, defence.m_vThreat)) {
			return;
		}
	}
	const i32 better = defence.m_bThreat ? defence.FindFreePoint(self, defence.m_vThreat) : -1;
	if (better != -1 && better != m_nPoint) {
		TakePoint(better);
	}
}

// --- The way to the place, and his behaviour there

TText CTAIBDefence::GetWay(CBehavior& behavior) {
	const auto& self = static_cast<CTAIBDefence&>(behavior);
	return MakeText("rerun movetomarker %s %.1f", self.GetPoint()->m_szName.text, f64(GetAIDefence(self.m_nDefence)->m_iDistance));
}

bool CTAIBDefence::CheckSubBehaviors() {
	const TAIDefencePoint* point = GetPoint();
	if (!point) {
		return false;
	}
	if (StartByRules(*this, {{behavior_attacktoposition, GetWay}})) {
		return true;
	}
	if (m_bPointBehaviorPending) {
		SetSubBehaviorByString(point->m_szBehavior.text);
		m_bPointBehaviorPending = false;
	}
	return false;
}

void CTAIBDefence::RestoreAfterSubBehavior() {
	if (m_eDefenceState == MOVES) {
		m_eDefenceState = STANDS_THERE;
		m_fTimeOnPoint = 0;
		m_bPointBehaviorPending = true;
	}
}

void CTAIBDefence::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_eDefenceState);
	media.Archive(m_szDefenceName);
	media.ArchiveUnsigned(m_nPoint);
	media.Archive(m_bDefenceValid);
	media.Archive(m_bPointBehaviorPending);
	media.Archive(m_vSpare);
	media.ArchiveUnsigned(m_nDefence);
	media.Archive(m_fTimeOnPoint);
}

void CTAIBDefence::ArchiveLater(CMedia& media) {
	CTAIBaseBehavior::ArchiveLater(media);
	media.Archive(m_bPointNamed);
}
