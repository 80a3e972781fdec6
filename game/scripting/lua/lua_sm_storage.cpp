#include "game/scripting/lua/lua_sm_storage.h"

CLuaSMStorage* g_pLuaSMStorage = nullptr;

CLuaSMStorage::CLuaSMStorage() {}
CLuaSMStorage::~CLuaSMStorage() {}

i32 CLuaSMStorage::CreateMachine(CEntity* entity, const char* text) {
	return -1;
}

void CLuaSMStorage::PostScriptEvent(CEntity* entity, const CLuaSMEvent& event) {}
void CLuaSMStorage::Update() {}
void CLuaSMStorage::Archive(CMedia& media) {}
