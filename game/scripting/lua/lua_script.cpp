#include "game/scripting/lua/lua_script.h"

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/core/tagged_memory.h"
#include "game/editors/entities/entity_editor.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_bindings.h"
#include "game/scripting/lua/lua_debugger.h"
#include "game/scripting/lua/lua_serializer.h"
#include "game/scripting/lua_machines/lua_sm_storage.h"

CLuaScript* g_pLuaScript = nullptr;

CLuaScript::CLuaScript() {
	g_pLuaSMStorage = MakeObject<CLuaSMStorage>(TAG_PERMANENT);
	g_pLuaDebugger = MakeObject<CLuaDebugger>(TAG_PERMANENT);
}

CLuaScript::~CLuaScript() {
	DeleteObject(g_pLuaSMStorage);
	CLuaScript::Close();
}

void CLuaScript::Init() {
	Open();
	RegisterFunctions();
	for (const char* name : {"lua_sm_storage", "lua_universal_beh_storage", "LuaNameTable"}) {
		globals.CreateTable(name);
	}
	if (g_pLuaDebugger) {
		g_pLuaDebugger->Attach(*this);
	}
	if (g_pLuaSMStorage) {
		g_pLuaSMStorage->BindToState(*this);
	}
}

void CLuaScript::Close() {
	DeleteObject(g_pLuaDebugger);
	CLuaState::Close();
}

void CLuaScript::RegisterFunctions() {
	RegisterScriptBindings(*this);
	RememberNativeFunctions(*this);
}

bool CLuaScript::CloseFile(bool isWhole) {
	if (!isWhole) {
		m_File.Abandon();
	}
	return m_File.Close();
}

LuaStatus CLuaScript::RunFile(const char* fileName) {
	const LuaStatus status = CLuaState::RunFile(fileName);
	if (status == LS_DONE) {
		gm->Printf("LUA: file '%s' was successfully loaded", fileName);
	} else {
		gm->Printf("LUA Error: can't load file '%s'", fileName ? fileName : "");
	}
	return status;
}

i32 CLuaScript::Message(const char* text) {
	if (m_bMessages) {
		gm->Warning(0, "%s\n", text);
	}
	return 0;
}

i32 CLuaScript::Error(const char* text) {
	gm->Warning(0, "%s: %s", Where(1), text);
	return 0;
}

void CLuaScript::CreateNameTable() {
	const CLuaValue names = globals.CreateTable("NameTable");
	for (i32 index = g_pEM->GetFirstEntity(); index != -1; index = g_pEM->GetNextEntity(index)) {
		const CEntity* entity = g_pEM->GetEntityAt(index);
		if (entity && entity->m_pszName && *entity->m_pszName) {
			names.SetField(entity->m_pszName, index);
		}
	}
}

void CLuaScript::Update() {
	if (g_pEntityEditor) {
		return;
	}
	if (g_pLuaSMStorage) {
		g_pLuaSMStorage->Update();
	}
	CollectGarbage();
}

// The scripts' values are in a file of their own beside the save.
void CLuaScript::Archive(CMedia& media) {
	media.Mark("CLuaScript");
	media.Archive(m_bLevelStarted);
	if (media.failed) {
		return;
	}
	const std::string file = media.GetPath() + ".kls";
	if (media.saving) {
		media.failed = !SaveState(file.c_str());
	} else {
		if (RunFile(file.c_str()) != LS_DONE) {
			gm->Error(1, "The scripts of the saved game can't be read from '%s'", file.c_str());
			media.failed = true;
			return;
		}
		// The file doesn't hold libraries and bindings. These replace the file's values with the same names.
		OpenLibraries();
		RegisterFunctions();
	}
	if (g_pLuaSMStorage) {
		g_pLuaSMStorage->Archive(media);
	}
}
