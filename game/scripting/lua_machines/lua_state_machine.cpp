#include "game/scripting/lua_machines/lua_state_machine.h"

#include "engine/stream/media.h"
#include "game/entities/entity.h"
#include "game/scripting/lua/lua_state.h"
#include "game/scripting/lua_machines/lua_sm_storage.h"

std::string CLuaStateMachine::CallHandler(const CLuaHandlers& handlers, SMHandler handler, const CLuaSMEvent* event) {
	if (!handlers.HasHandler(handler)) {
		return {};
	}
	CLuaState& state = m_pDesc->m_State;
	if (m_Info.IsNil()) {
		m_Info = state.NewValue(CLuaSMInfo{GetScriptRef(), m_Entity.GetIndex(), {}});
		m_ArgumentsForScript = state.NewValue(ViewOf<&CLuaStateMachine::m_Arguments>(*this));
	}
	const CLuaValue info = event ? state.NewValue(CLuaSMInfo{GetScriptRef(), m_Entity.GetIndex(), *event}) : m_Info;
	const bool isCommon = &handlers == m_pDesc;
	return handlers.Call(state, handler, info, isCommon ? CLuaValue() : m_ArgumentsForScript);
}

void CLuaStateMachine::SetDescription(const char* name) {
	m_pDesc = g_pLuaSMStorage ? g_pLuaSMStorage->FindDesc(name) : nullptr;
}

void CLuaStateMachine::SetEntity(CEntity* entity) {
	if (entity) {
		m_Entity = entity->GetRef();
	}
}

CEntity* CLuaStateMachine::GetEntity() const {
	CEntity* entity = m_Entity.Get();
	return entity && !entity->IsDying() && !entity->IsDead() ? entity : nullptr;
}

void CLuaStateMachine::Start() {
	m_nPreviousState = m_nState;
	SetState("init");
}

void CLuaStateMachine::Update() {
	if (!GetEntity()) {
		SetState("end");
	} else if (!EvaluateStates()) {
		CheckTimer();
	}
}

// The state is told twice that it is being left: once for the result, and once for the change.
bool CLuaStateMachine::EvaluateStates() {
	const CLuaScriptState* state = GetState();
	const std::string answer = state ? CallHandler(*state, SMH_STATES, nullptr) : std::string();
	if (answer.empty()) {
		return false;
	}
	CallHandler(*GetState(), SMH_EXIT, nullptr);
	return SetState(answer.c_str());
}

void CLuaStateMachine::Archive(CMedia& media) {
	CLuaSMRunner::Archive(media);
	ArchiveRef(m_Entity, media);
	media.Archive(m_bReserved);
}
