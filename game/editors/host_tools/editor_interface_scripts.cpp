// The level's sound script, the object that the entity editor works on, and the script debugger.
#include <cstring>
#include <string>

#include "engine/file_writer.h"
#include "engine/game_import.h"
#include "engine/model.h"
#include "game/core/level_state.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/text_tools.h"
#include "game/editors/entities/entity_editor.h"
#include "game/editors/entities/fake_object.h"
#include "game/editors/entities/spawn_calls.h"
#include "game/editors/host_tools/editor_interface.h"
#include "game/effects/effects_manager.h"
#include "game/effects/std_effect.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/sound.h"
#include "game/scripting/lua/lua_debugger.h"

// --- The sound script

void CEntityEditorInterface::ExportSounds() {
	const std::string name = std::string(GetMapDirectory()) + "/lua/" + GetMapName() + "_snd.lua";
	CFileWriter file;
	if (!file.Open(name.c_str())) {
		gm->Warning(0x30, "Can't open file '%s'", name.c_str());
		return;
	}
	for (CEntity* entity : g_pEM->m_Entities) {
		if ((entity->m_dwState & (ESB_FROM_SCRIPT | ESB_DELETED)) == ESB_FROM_SCRIPT && (entity->m_dwType & ET_SOUND)) {
			const std::string line = MakeSoundCall(static_cast<CSound&>(*entity));
			file.Write(line.data(), line.size());
		}
	}
	file.Close();
}

i32 CEntityEditorInterface::ExportScripts() {
	if (m_nExportMode == 1 && g_pEM) {
		ExportSounds();
	} else if (m_nExportMode == 2 && g_pEntityEditor) {
		g_pEntityEditor->WriteSpawnCalls(nullptr);
	}
	return 1;
}

// --- The chosen object

CEntity* CEntityEditorInterface::GetChosenEntity() {
	return g_pEntityEditor ? g_pEntityEditor->GetCurrent() : nullptr;
}

const char* CEntityEditorInterface::GetChosenPropertyText() {
	const CEntity* chosen = GetChosenEntity();
	return chosen ? chosen->m_pszPropertyText : nullptr;
}

void CEntityEditorInterface::SetChosenPropertyText(const char* text) {
	if (CEntity* chosen = GetChosenEntity()) {
		chosen->SetPropertyText(text);
	}
}

bool CEntityEditorInterface::IsEditorState3() {
	return GetChosenEntity() && g_pEntityEditor->m_nMode == EEM_SELECT;
}

i32 CEntityEditorInterface::GetChosenModelValue() {
	const CEntity* chosen = GetChosenEntity();
	return chosen && chosen->m_pModel ? chosen->m_pModel->GetEditorValue() : 0;
}

void CEntityEditorInterface::RunChosenCommand(const char* command) {
	if (CEntity* chosen = GetChosenEntity()) {
		TShortString text;
		text.Set(command);
		chosen->RunInitServer(text);
	}
}

void CEntityEditorInterface::SetChosenAnimation(const char* name) {
	if (GetChosenEntity()) {
		GetChosenEntity()->Post(MakeEvent(ET_SetAnim, name));
	}
}

// While an object is being edited, a placeholder represents it. The mask contains the kinds of entities that have this
// setting.
static CFakeObject* GetFake(CEntity* entity, u32 realTypes) {
	CEntityEditorInterface& tools = g_EntityEditorInterface;
	if (!tools.GetChosenEntity() || !tools.IsValidEntity(entity) || entity->m_dwType != ET_FAKE_TYPE) {
		return nullptr;
	}
	CFakeObject* fake = static_cast<CFakeObject*>(entity);
	return fake->m_dwRealType & realTypes ? fake : nullptr;
}

// Copies names into an array. The host frees both, so they can't be in the level's memory: the host doesn't know the blocks in there.
template <class GetName>
static i32 CopyNames(i32 count, char*** list, GetName getName) {
	char** names = static_cast<char**>(TaggedNew(sizeof(char*) * size_t(count), TAG_PERMANENT));
	if (!names) {
		return 0;
	}
	for (i32 i = 0; i < count; i++) {
		const char* name = getName(i);
		names[i] = nullptr;
		AssignOwnedText(names[i], name ? name : "", TAG_PERMANENT);
	}
	*list = names;
	return count;
}

i32 CEntityEditorInterface::GetModelNames(CEntity* entity, char*** list, const char** current) {
	CFakeObject* fake = GetFake(entity, ET_ANIMOBJECT | ET_RAGDOLL | ET_ACTOR);
	if (!fake) {
		return 0;
	}
	*current = fake->GetModelName();
	return CopyNames(fake->GetModelCount(), list, [fake](i32 index) { return fake->GetModelNameOf(index); });
}

static constexpr u32 EFFECT_HOLDERS = ET_PIROPATRON | ET_TRIGGER;

i32 CEntityEditorInterface::GetEffectNames(CEntity* entity, char*** list, const char** current) {
	const CFakeObject* fake = g_pEffMgr ? GetFake(entity, EFFECT_HOLDERS) : nullptr;
	if (!fake) {
		return 0;
	}
	*current = g_pEffMgr->GetEffectName(fake->m_nEffectId);
	return CopyNames(g_pEffMgr->GetEffectCount(), list, [](i32 id) { return g_pEffMgr->GetEffectName(id); });
}

void CEntityEditorInterface::SetEntityEffect(CEntity* entity, const char* name) {
	if (CFakeObject* fake = g_pEffMgr ? GetFake(entity, EFFECT_HOLDERS) : nullptr) {
		fake->m_nEffectId = g_pEffMgr->GetEffectId(name);
	}
}

void CEntityEditorInterface::CastEffect(CEntity* entity, const char* name) {
	if (!IsValidEntity(entity) || !g_pEffMgr || !g_pEffMgr->IsEffectRegistered(name)) {
		return;
	}
	CStdEffect* effect = g_pEffMgr->GetEffect(g_pEffMgr->GetEffectId(name));
	if (effect && !effect->m_bPrecached) {
		effect->m_Levels = {};
		effect->Precache(nullptr, nullptr);
	}
	entity->Post(MakeEvent(ET_CastEffect, "", name));
}

// --- The script debugger

void CEntityEditorInterface::ToggleBreakpoint(i32 line, const char* file) {
	if (g_pLuaDebugger) {
		g_pLuaDebugger->ToggleBreakpoint(line, file);
	}
}

void CEntityEditorInterface::DebugStep() {
	if (g_pLuaDebugger) {
		g_pLuaDebugger->StepOn();
	}
}

void CEntityEditorInterface::DebugContinue() {
	if (g_pLuaDebugger) {
		g_pLuaDebugger->Continue();
	}
}

const char* CEntityEditorInterface::EvalWatch(const char* expression) {
	return g_pLuaDebugger ? g_pLuaDebugger->EvalWatch(expression) : nullptr;
}

const BreakpointList* CEntityEditorInterface::GetBreakpoints() {
	static constexpr BreakpointList NONE = {-1, -1, 0, 0, 0, nullptr};
	return g_pLuaDebugger ? g_pLuaDebugger->GetBreakpoints() : &NONE;
}

u8 CEntityEditorInterface::GetDebuggerState() {
	return g_pLuaDebugger ? g_pLuaDebugger->m_bBroken : 0;
}
