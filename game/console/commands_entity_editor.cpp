// The entity editor.
#include "engine/game_import.h"
#include "game/console/command_tools.h"
#include "game/editors/entities/entity_editor.h"
#include "game/editors/entities/fake_object.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"

static CEntityEditor* GetOpenEntityEditor() {
	if (!g_pEntityEditor) {
		gm->Printf("Non edit mode");
	}
	return g_pEntityEditor;
}

// For commands that use the designer's place, or that need somebody to look at the objects.
static CEntityEditor* GetEditorWithDesigner() {
	CEntityEditor* editor = GetOpenEntityEditor();
	return editor && FindDebugEntity() ? editor : nullptr;
}

// --- Open and closed

void Cmd_begineditentities(CVarsContainer& words) {
	if (g_pEntityEditor) {
		gm->Printf("Already edited");
	} else if (!CreateEntityEditor()) {
		gm->Printf("Cant start entity editor");
	} else {
		g_pEntityEditor->DeleteAllEntities();
	}
}

void Cmd_endeditentities(CVarsContainer& words) {
	if (CEntityEditor* editor = GetOpenEntityEditor()) {
		editor->DeleteAllEntities();
		DeleteEntityEditor();
	}
}

static const char* GetPathWord(const CVarsContainer& words) {
	return words.count > 1 ? words.GetString(1) : nullptr;
}

PLAIN_COMMAND(saveeditorsentities, GetOpenEntityEditor(), SaveEntities(GetPathWord(words)))

// Without the editor the script would make real objects.
void Cmd_loadeditorsentities(CVarsContainer& words) {
	const char* word = GetPathWord(words);
	const std::string path = word ? word : CEntityEditor::ObjFilePath();
	if (g_pEntityEditor) {
		g_pEntityEditor->LoadEntities(path.c_str());
	} else if (g_pLuaScript) {
		g_pLuaScript->RunFile(path.c_str());
	}
}

// --- Objects

void Cmd_addentity(CVarsContainer& words) {
	CEntityEditor* editor = GetOpenEntityEditor();
	if (editor && words.count < 2) {
		PrintLines({"Usage: addentity <entity type>", "\t\t\t\t\tactor", "\t\t\t\t\titem"});
	} else if (editor) {
		editor->AddEntity(words.GetString(1), words.GetString(2));
	}
}

void Cmd_delentity(CVarsContainer& words) {
	CEntityEditor* editor = GetEditorWithDesigner();
	if (const CFakeObject* hovered = editor ? editor->GetHovered() : nullptr) {
		editor->DeleteEntity(hovered->dwNumber);
	}
}

PLAIN_COMMAND(moveentity, GetEditorWithDesigner(), MoveEntity(*GetDebugEntity()))
PLAIN_COMMAND(copyentities, GetOpenEntityEditor(), CopyEntities())
PLAIN_COMMAND(pasteentities, GetOpenEntityEditor(), PasteEntities())
PLAIN_COMMAND(entityundo, GetOpenEntityEditor(), Undo())
PLAIN_COMMAND(entityredo, GetOpenEntityEditor(), Redo())

// --- Choosing

void Cmd_setcurentity(CVarsContainer& words) {
	CEntityEditor* editor = GetOpenEntityEditor();
	if (!editor || words.count < 2 || !FindDebugEntity() || editor->m_nMode != EEM_SELECT) {
		return;
	}
	const bool first = IsWord(words, 1, "first");
	if (first || IsWord(words, 1, "second")) {
		editor->SetCurEntity(first);
	}
}

void Cmd_selectentities(CVarsContainer& words) {
	if (IsWord(words, 1, "unselectall")) {
		CEntityEditor::SelectEntities();
	}
}

void Cmd_selectentitybyname(CVarsContainer& words) {
	CEntityEditor* editor = GetOpenEntityEditor();
	if (editor && words.count > 1) {
		editor->SelectEntityByName(words.GetString(1));
	}
}

void Cmd_setselentityname(CVarsContainer& words) {
	CEntityEditor* editor = GetOpenEntityEditor();
	if (editor && HasWords(words, 1, "Usage: setselentityname <name>")) {
		editor->SetSelEntityName(words.GetString(1));
	}
}

void Cmd_alloweditorsentities(CVarsContainer& words) {
	CEntityEditor* editor = words.count > 1 ? GetOpenEntityEditor() : nullptr;
	if (editor) {
		editor->AllowEditorsEntities(words.GetString(1));
	}
}

// --- Settings

PLAIN_COMMAND(setentitytype, GetEditorWithDesigner(), SetEntityType())
PLAIN_COMMAND(setentityflag, GetEditorWithDesigner(), SetEntityFlag())
PLAIN_COMMAND(setentitiesfilter, GetOpenEntityEditor(), SetEntitiesFilter())

void Cmd_editentityparameters(CVarsContainer& words) {
	static constexpr struct {
		const char* name;
		EntityEditorMode mode;
	} MODES[] = {{"origin", EEM_MOVE}, {"bbox", EEM_RESIZE}, {"direction", EEM_ROTATE}};
	CEntityEditor* editor = GetOpenEntityEditor();
	if (!editor || words.count < 2) {
		return;
	}
	for (const auto& [name, mode] : MODES) {
		if (IsWord(words, 1, name)) {
			editor->EditEntityParameters(mode);
			return;
		}
	}
	gm->Printf("Unknown edit mode '%s'", words.GetString(1));
}

void Cmd_setentityparam(CVarsContainer& words) {
	CEntityEditor* editor = GetOpenEntityEditor();
	if (editor && words.count > 2) {
		editor->SetEntityParam(words.GetString(1), words.GetFloat(2));
	}
}

PLAIN_COMMAND(entitiesinfo, GetOpenEntityEditor(), EntitiesInfo())
