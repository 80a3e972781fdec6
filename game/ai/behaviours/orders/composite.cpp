#include "game/ai/behaviours/orders/composite.h"

#include <strings.h>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/globals.h"
#include "engine/stream/media.h"
#include "game/core/ai_timer.h"
#include "game/scripting/lua/lua_script.h"

void CTAIBComposite::SetParametrs(const CVarsContainer& words) {
	m_sName.Set(words.Get(1).GetString());
	FillEventInfo();
	m_bScriptFound = CLuaScript::CompositeBehavior(m_EventInfo);
	m_bLoop |= strcasecmp(words.Get(2).GetString(), "loop") == 0;
}

void CTAIBComposite::AddCompositeState(const char* command, f32 duration) {
	if (m_nStates == MAX_STATES) {
		gm->Warning(0, "Composite behavior '%s' has %u states already, '%s' is ignored", m_sName.text, MAX_STATES, command ? command : "");
		return;
	}
	State& state = m_States[m_nStates++];
	state.duration = duration;
	state.command.Set(command);
}

void CTAIBComposite::FillEventInfo() {
	CTAIBaseBehavior::FillEventInfo();
	m_EventInfo.pBehavior = GetScriptRef();
	m_EventInfo.scr_name = m_sName.text;
}

bool CTAIBComposite::Begin() {
	if (m_nStates == 0 || !m_bScriptFound) {
		return End(ebrReady);
	}
	BeginState();
	return true;
}

bool CTAIBComposite::Evaluate() {
	UpdateSubBehavior();
	return !IsStateOver() || NextState();
}

void CTAIBComposite::BeginState() {
	m_fStateStartTime = g_fAITime;
	m_dwStateFlags |= STATE_PENDING;
}

// Called after the sub-behaviour's frame. If the step is pending then, its sub-behaviour has just ended.
bool CTAIBComposite::IsStateOver() const {
	if ((m_dwStateFlags & STATE_PENDING) || m_nCurrentState >= m_nStates) {
		return true;
	}
	const f32 duration = m_States[m_nCurrentState].duration;
	return duration != 0 && g_fAITime - m_fStateStartTime > duration;
}

// False behind the last step. A behaviour that refuses to end is asked again in the next frame.
bool CTAIBComposite::NextState() {
	if (!EndSubBehavior(STOP_NOW, false)) {
		return true;
	}
	if (++m_nCurrentState >= m_nStates) {
		if (!m_bLoop) {
			return End(ebrReady);
		}
		m_nCurrentState = 0;
	}
	BeginState();
	return true;
}

bool CTAIBComposite::CheckSubBehaviors() {
	if ((m_dwStateFlags & STATE_PENDING) && m_nCurrentState < m_nStates) {
		SetSubBehaviorByString(m_States[m_nCurrentState].command.text);
		m_dwStateFlags &= ~STATE_PENDING;
	}
	return true;
}

void CTAIBComposite::RestoreAfterSubBehavior() {
	m_dwStateFlags |= STATE_PENDING;
	CLuaScript::OnBehaviorEnd(m_pSubBehavior->m_EventInfo);
}

void CTAIBComposite::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_sName);
	media.Archive(m_bScriptFound);
	media.Archive(m_nCurrentState);
	media.Archive(m_bLoop);
	media.Archive(m_fStateStartTime);
	media.ArchiveSigned(m_dwStateFlags);
	ArchiveStates(media);
}

void CTAIBComposite::ArchiveStates(CMedia& media) {
	u32 count = m_nStates;
	media.Archive(count);
	if (!media.Require(count <= MAX_STATES, "number of composite states")) {
		return;
	}
	m_nStates = count;
	for (u32 i = 0; i < count && !media.failed; i++) {
		u32 place = i;
		media.Archive(place);
		media.Require(place == i, "place of a composite state");
		media.Mark("CBCompositeState");
		media.Archive(m_States[i].duration);
		media.Archive(m_States[i].command);
	}
}
