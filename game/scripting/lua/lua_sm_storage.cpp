/*
 * Keeps the script state it is bound to and creates that state's global table "lua_sm_storage", so
 * binding needs a state whose global table already exists.
 */
#include "game/scripting/lua/lua_sm_storage.h"

#include "game/scripting/lua/lua_state.h"

CLuaSMStorage* g_pLuaSMStorage = nullptr;

CLuaSMStorage::CLuaSMStorage() {}
CLuaSMStorage::~CLuaSMStorage() {}

void CLuaSMStorage::BindToState(CLuaState& state) {
	m_pState = &state;
	state.globals.CreateTable("lua_sm_storage");
}

i32 CLuaSMStorage::CreateMachine(CEntity* entity, const char* text) {
	return -1;
}

void CLuaSMStorage::PostScriptEvent(CEntity* entity, const CLuaSMEvent& event) {}
void CLuaSMStorage::Update() {}
void CLuaSMStorage::Archive(CMedia& media) {}
