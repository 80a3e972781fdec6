#include "game/scripting/lua_machines/lua_sm_desc.h"

#include <cstring>

#include "engine/text.h"
#include "game/core/tagged_memory.h"
#include "game/scripting/lua/lua_state.h"

static constexpr const char* SMHandlerNames[] = {
#define SM_HANDLER_NAME(id, name) name,
	FOR_EACH_SM_HANDLER(SM_HANDLER_NAME)
#undef SM_HANDLER_NAME
};

static constexpr char USER_DATA[] = "user_data";

void CLuaHandlers::ReadHandlers(const CLuaValue& table) {
	for (i32 handler = 0; handler < SMH_TOTAL; handler++) {
		if (const CLuaValue function = table.GetField(SMHandlerNames[handler]); function.IsFunction()) {
			m_Functions[handler] = function;
		}
	}
}

std::string CLuaHandlers::Call(CLuaState& state, SMHandler handler, const LuaArgument& info, const LuaArgument& arguments) const {
	CLuaValue answer;
	if (HasHandler(handler)) {
		state.Call(m_Functions[handler], {info, arguments}, &answer);
	}
	// "condition and 'state'" may give false, which names no state either.
	return answer.IsNil() || answer.GetType() == LT_BOOLEAN ? std::string() : answer.ToString();
}

CLuaSMDesc::~CLuaSMDesc() {
	for (CLuaScriptState*& state : m_pStates) {
		DeleteObject(state);
	}
}

void CLuaSMDesc::Build(const CLuaValue& table, const CLuaSMDesc* base) {
	m_Table = table;
	m_pBase = base;
	if (base) {
		static_cast<CLuaHandlers&>(*this) = *base;
		for (i32 i = 0; i < base->m_nStates; i++) {
			if (CLuaScriptState* state = FindOrAddState(base->m_pStates[i]->m_Name.text)) {
				static_cast<CLuaHandlers&>(*state) = *base->m_pStates[i];
			}
		}
	}
	BuildUserData();
	ReadHandlers(table);
	CLuaValue key, value;
	while (m_State.Next(table, key, value)) {
		const char* name = key.ToString();
		if (value.IsTable() && std::strcmp(name, USER_DATA) != 0) {
			if (CLuaScriptState* state = FindOrAddState(name)) {
				state->m_Table = value;
				state->ReadHandlers(value);
			}
		}
	}
	m_nEndState = FindState("end");
}

// Machines have their own copy of the base's data, but share the functions in it.
void CLuaSMDesc::BuildUserData() {
	CLuaValue data = m_Table.GetField(USER_DATA);
	if (!data.IsTable()) {
		data = m_Table.CreateTable(USER_DATA);
	}
	const CLuaValue inherited = m_pBase ? m_pBase->m_Table.GetField(USER_DATA) : CLuaValue();
	for (CLuaValue key, value; m_State.Next(inherited, key, value);) {
		if (value.IsFunction() && data.GetField(key).IsNil()) {
			data.SetField(key, value);
		}
	}
}

CLuaScriptState* CLuaSMDesc::FindOrAddState(const char* name) {
	TShortString cut;
	cut.Set(name);
	if (const i32 known = FindState(cut.text); known != -1) {
		return m_pStates[known];
	}
	CLuaScriptState* state = m_nStates < MAX_STATES ? MakeObject<CLuaScriptState>(TAG_LEVEL) : nullptr;
	if (state) {
		state->m_Name = cut;
		m_pStates[m_nStates++] = state;
	}
	return state;
}

i32 CLuaSMDesc::FindState(const char* name) const {
	for (i32 i = 0; i < m_nStates; i++) {
		if (EqualNoCase(m_pStates[i]->m_Name.text, name)) {
			return i;
		}
	}
	return -1;
}

const CLuaScriptState* CLuaSMDesc::GetState(i32 index) const {
	return index >= 0 && index < m_nStates ? m_pStates[index] : nullptr;
}

const CLuaSMDesc* CLuaSMDesc::FindBase(const char* name) const {
	const CLuaSMDesc* base = m_pBase;
	while (base && std::strcmp(base->m_Name.text, name) != 0) {
		base = base->m_pBase;
	}
	return base;
}
