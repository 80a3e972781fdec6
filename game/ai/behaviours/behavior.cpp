#include "game/ai/behaviours/behavior.h"

#include <algorithm>
#include <cassert>
#include <utility>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/globals.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/behavior_registry.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/scripting/lua/lua_script.h"

void ReadNumber(const CVarsContainer& words, i32 index, f32& value, f32 least, f32 most) {
	value = words.count > index ? std::clamp(words.GetFloat(index), least, most) : value;
}

void ReadNumber(const CVarsContainer& words, i32 index, i32& value, i32 least, i32 most) {
	value = words.count > index ? std::clamp(words.GetInt(index), least, most) : value;
}

CBehavior::CBehavior() : m_pActor(GetBehaviorOwner()) {}

CBehavior::~CBehavior() {
	DeleteBehavior(std::exchange(m_pSubBehavior, nullptr));
}

const char* CBehavior::GetName() {
	return m_pRow ? m_pRow->name : "";
}

i32 CBehavior::GetType() const {
	return m_pRow ? m_pRow->type : -1;
}

bool CBehavior::HasBegun() const {
	return m_pParent || (m_pActor->m_pRootBehavior == this && !(m_pActor->m_dwActorState & AISS_NEWBEHAVIOR));
}

// --- Results

void CBehavior::SetResult(u32 result) {
	m_dwResult = result;
	m_bHasResult = true;
	FillEventInfo();
}

u32 CBehavior::TakeResult() {
	return std::exchange(m_bHasResult, false) ? m_dwResult : 0;
}

void CBehavior::FillEventInfo() {
	m_EventInfo.self_ID = m_pActor->dwNumber;
	m_EventInfo.beh_name = CBehavior::GetName();
	m_EventInfo.beh_res = i32(m_dwResult);
}

void CBehavior::LeavePose() {
	switch (GetType()) {
	case behavior_script:
	case behavior_composite:
	case behavior_universal:
	case behavior_checkalarm:
	case behavior_none:
	case behavior_sleep: break;
	default:
		if (m_pActor->m_dwActorState & AISS_SCENEPOSE) {
			m_pActor->m_dwActorState &= ~AISS_SCENEPOSE;
			m_pActor->AIC_ForceAnimation(-1);
		}
	}
}

// --- The chain. Scripts that it calls may want to end it; the actor does that when the chain has returned.

bool CBehavior::UpdateSubBehavior() {
	m_dwUpdateFrame = g_nAIFrame;
	if (m_pSubBehavior) {
		if (m_pSubBehavior->Evaluate()) {
			return true;
		}
		m_pSubBehavior->WarnOfIdleSubBehavior("parent");
		CLuaScript::OnSubBStart(m_pActor->dwNumber, nullptr, m_pSubBehavior->GetName());
		m_pSubBehavior->StopChain();
		OnSubBehaviorEnd();
		RemoveSubBehavior();
		return true;
	}
	if (*ai_forcebehavior.Text() == '\0') {
		CheckSubBehaviors();
	}
	return m_pSubBehavior && StartSubBehavior();
}

// Always true: even a refused start takes the frame.
bool CBehavior::StartSubBehavior() {
	OnSubBehaviorStart();
	if (m_pSubBehavior->Begin()) {
		CLuaScript::OnSubBStart(m_pActor->dwNumber, m_pSubBehavior->GetName(), nullptr);
		return true;
	}
	m_pSubBehavior->WarnOfIdleSubBehavior("parent");
	OnSubBehaviorFailed(m_pSubBehavior->m_bHasResult ? m_pSubBehavior->m_dwResult : 0);
	m_pSubBehavior->StopChain();
	OnSubBehaviorEnd();
	RemoveSubBehavior();
	return true;
}

// The parent may still ask the sub-behaviour how it ended, so it is deleted last.
void CBehavior::RemoveSubBehavior() {
	RestoreAfterSubBehavior();
	DeleteBehavior(std::exchange(m_pSubBehavior, nullptr));
}

void CBehavior::WarnOfIdleSubBehavior(const char* place) {
	if (m_pSubBehavior && m_dwUpdateFrame < g_nAIFrame) {
		gm->Warning(0, "Subbehavior '%s' didn't update before exit of %s behavior '%s' (ACTOR %d[%d]%s)", m_pSubBehavior->GetName(), place,
		            GetName(), i32(m_pActor->m_nUID), m_pActor->dwNumber, m_pActor->GetPrintName());
	}
}

bool CBehavior::EndSubBehavior(i32 reason, bool force) {
	if (!m_pSubBehavior) {
		return true;
	}
	const bool agrees = m_pSubBehavior->CanBeInterrupted(reason);
	if (!agrees && !force) {
		m_pSubBehavior->SignalAttemptToForceEndBehavior(reason);
		return false;
	}
	m_pSubBehavior->SetResult(agrees ? ebrForcedEnd : ebrForcedEndWithIgnore);
	m_pSubBehavior->EndSubBehavior(reason, force);
	m_pSubBehavior->Stop();
	RemoveSubBehavior();
	return true;
}

bool CBehavior::CanBeInterrupted(i32 reason) {
	return (!m_pSubBehavior || m_pSubBehavior->CanBeInterrupted(reason)) && CanStop(reason);
}

void CBehavior::StopChain() {
	if (m_pSubBehavior) {
		m_pSubBehavior->StopChain();
	}
	Stop();
}

// --- Starting sub-behaviours

static const char* TextOrEmpty(const char* text) {
	return text ? text : "";
}

void CBehavior::AttachSubBehavior(CBehavior* behavior) {
	assert(!m_pSubBehavior);
	m_pSubBehavior = behavior;
	if (behavior) {
		behavior->m_pParent = this;
	}
}

// The line may be a temporary text, and a new behaviour takes such texts itself. So it is read first.
void CBehavior::SetSubBehavior(i32 type, const char* parameters) {
	const TBehaviorRow* row = GetBehaviorRow(type);
	CVarsContainer words;
	if (row && *TextOrEmpty(parameters)) {
		words.AddString(row->name);
		words.Tokenize(parameters);
	}
	AttachSubBehavior(CreateBehavior(type, m_pActor));
	if (!m_pSubBehavior) {
		gm->Error(2, "%s - %s : Can't create behavior by id %d, input string '%s'", m_pActor->GetPrintName(), GetName(), type,
		          TextOrEmpty(parameters));
	} else if (words.count > 0) {
		m_pSubBehavior->SetParametrs(words);
	}
}

void CBehavior::SetSubBehaviorByString(const char* line) {
	const char* actor = m_pActor->GetPrintName();
	if (*TextOrEmpty(line) == '\0') {
		gm->Error(2, "%s - %s : Attempt to create behavior with empty input string", actor, GetName());
		return;
	}
	CVarsContainer words;
	words.Tokenize(line);
	const char* name = words.Get(0).GetString();
	const i32 type = FindBehaviorType(name);
	if (type == -1) {
		gm->Error(2, "%s - %s : Attempt to create unknow behavior '%s', input string '%s'", actor, GetName(), name, line);
	}
	AttachSubBehavior(CreateBehavior(type, m_pActor));
	if (m_pSubBehavior) {
		m_pSubBehavior->SetParametrs(words);
	} else {
		gm->Error(2, "%s - %s : Can't create behavior '%s', input string '%s'", actor, GetName(), name, line);
	}
}

// --- Signals

void CBehavior::SignalGetUpComplete() {
	if (m_pSubBehavior) {
		m_pSubBehavior->SignalGetUpComplete();
	}
}

void CBehavior::SignalGetUpStart() {
	if (m_pSubBehavior) {
		m_pSubBehavior->SignalGetUpStart();
	}
}

void CBehavior::SignalStopActionEvent(i32 kind, const CEvent& event) {
	if (m_pSubBehavior) {
		m_pSubBehavior->SignalStopActionEvent(kind, event);
	}
}

void CBehavior::SignalEnemyChanged() {
	if (m_pSubBehavior) {
		m_pSubBehavior->SignalEnemyChanged();
	}
}

void CBehavior::SignalObtainItem(CEntity* item) {
	if (m_pSubBehavior) {
		m_pSubBehavior->SignalObtainItem(item);
	}
}

void CBehavior::SignalMasterDisconnected(CTAIMaster* master) {
	if (m_pSubBehavior) {
		m_pSubBehavior->SignalMasterDisconnected(master);
	}
}

void CBehavior::SignalAttemptToForceEndBehavior(i32 reason) {
	if (m_pSubBehavior && CanStop(reason)) {
		m_pSubBehavior->SignalAttemptToForceEndBehavior(reason);
	}
}

void CBehavior::SignalDropAttachedItem(i32 slot) {
	if (m_pSubBehavior) {
		m_pSubBehavior->SignalDropAttachedItem(slot);
	}
}

void CBehavior::SignalObtainedItemEvent() {
	if (m_pSubBehavior) {
		m_pSubBehavior->SignalObtainedItemEvent();
	}
}

void CBehavior::DelayReloading() {
	if (m_pParent) {
		m_pParent->DelayReloading();
	}
}

// --- Debugging

CBehavior* CBehavior::GetDebugBehavior() {
	CBehavior* behavior = this;
	for (i32 level = ai_subbehaviordebuglevel.Int(); level > 0 && behavior->m_pSubBehavior; level--) {
		behavior = behavior->m_pSubBehavior;
	}
	return behavior;
}

i32 CBehavior::CountParentBehaviors() const {
	i32 count = 0;
	for (const CBehavior* parent = m_pParent; parent; parent = parent->m_pParent) {
		count++;
	}
	return count;
}

// --- Saving

static constexpr i32 MAX_CHAIN = 32; // far more than any chain has; a damaged save could hold an endless one

void CBehavior::Archive(CMedia& media) {
	MarkClass(media, "CBehavior");
	g_pGroundNodes->ArchiveNodeRef(media, m_pMoveGoal);
	media.Archive(m_bHasResult);
	media.Archive(m_dwResult);
	media.Archive(m_dwUpdateFrame);
	FillEventInfo();
	u32 type = u32(m_pSubBehavior ? m_pSubBehavior->GetType() : -1);
	media.Archive(type);
	if (media.failed) {
		return;
	}
	if (!media.saving && i32(type) != -1) {
		AttachSubBehavior(CountParentBehaviors() < MAX_CHAIN ? CreateBehavior(i32(type), m_pActor) : nullptr);
		if (!m_pSubBehavior) {
			gm->Error(1, "Load error: bad behavior id");
			media.failed = true;
		}
	}
	if (m_pSubBehavior) {
		m_pSubBehavior->Archive(media);
		m_pSubBehavior->FillEventInfo(); // now that its values are complete
	}
}

void CBehavior::ArchiveLater(CMedia& media) {
	if (m_pSubBehavior) {
		m_pSubBehavior->ArchiveLater(media);
	}
}
