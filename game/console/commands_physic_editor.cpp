// The physics editor: its files, and commands for the current body. Everything else is done with keys.
#include <string_view>

#include "game/console/command_tools.h"
#include "game/editors/physics/physic_editor.h"

// The editor, if the command names a file. Otherwise null, after a message.
static CPhysicEditor* GetEditorForFile(const CVarsContainer& words, const char* usage) {
	CPhysicEditor* editor = PhysicGetEditor();
	return editor && HasWords(words, 1, usage) ? editor : nullptr;
}

void Cmd_physic_editor_clear(CVarsContainer& words) {
	if (CPhysicEditor* editor = PhysicGetEditor()) {
		editor->Clear();
	}
}

void Cmd_physic_editor_adjust_mo(CVarsContainer& words) {
	if (CPhysicEditor* editor = PhysicGetEditor()) {
		editor->AdjustModel();
	}
}

void Cmd_physic_savebody(CVarsContainer& words) {
	if (CPhysicEditor* editor = PhysicGetEditor()) {
		editor->SaveBody(words.count > 1 ? words.GetString(1) : nullptr);
	}
}

void Cmd_physic_loadbody(CVarsContainer& words) {
	if (CPhysicEditor* editor = GetEditorForFile(words, "Usage: physic_loadbody <filename>")) {
		editor->LoadBody(words.GetString(1));
	}
}

void Cmd_physic_savesystem(CVarsContainer& words) {
	if (CPhysicEditor* editor = GetEditorForFile(words, "Usage: physic_savesystem <filename> [no_save_cph|one_file]")) {
		const std::string_view option = words.count > 2 ? words.GetString(2) : "";
		const bool oneFile = option == "one_file";
		editor->SaveSystem(words.GetString(1), !oneFile && option != "no_save_cph", oneFile);
	}
}

void Cmd_physic_saveragdoll(CVarsContainer& words) {
	if (CPhysicEditor* editor = GetEditorForFile(words, "Usage: physic_savesystem <filename>")) {
		editor->SaveSystem(words.GetString(1), false, true);
	}
}

void Cmd_physic_loadsystem(CVarsContainer& words) {
	if (CPhysicEditor* editor = GetEditorForFile(words, "Usage: physic_loadsystem <filename>")) {
		editor->LoadSystem(words.GetString(1));
	}
}

void Cmd_physic_mergejoints(CVarsContainer& words) {
	if (CPhysicEditor* editor = GetEditorForFile(words, "Usage: physic_mergejoints <filename>")) {
		editor->MergeJoints(words.GetString(1));
	}
}

// --- Exports of a modelling tool

static constexpr const char* IMPORT_USAGE = "Usage: physic_import_scene <filename>";

void Cmd_physic_import_scene(CVarsContainer& words) {
	if (CPhysicEditor* editor = GetEditorForFile(words, IMPORT_USAGE)) {
		editor->ImportScene(words.GetString(1));
	}
}

void Cmd_physic_import_body(CVarsContainer& words) {
	if (CPhysicEditor* editor = GetEditorForFile(words, IMPORT_USAGE)) {
		editor->ImportBody(words.GetString(1));
	}
}

void Cmd_physic_import_ragdoll(CVarsContainer& words) {
	if (CPhysicEditor* editor = GetEditorForFile(words, IMPORT_USAGE)) {
		editor->ImportRagdoll(words.GetString(1));
	}
}
