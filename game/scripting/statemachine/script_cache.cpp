#include "game/scripting/statemachine/script_cache.h"

CScriptCache g_ScriptCache;

CScript* CScriptCache::Get(const char* fileName) {
	return nullptr;
}

void CScriptCache::Clear() {}
void CScriptCache::Dump() {}
