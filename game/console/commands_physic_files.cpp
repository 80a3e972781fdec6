// Physics files: what the level has read of them, and the editor that writes them.
#include <string_view>

#include "game/console/command_tools.h"
#include "game/editors/physics/physic_editor.h"
#include "game/physics/files/physic_loader_cache.h"

// --- Files that the level has read

void Cmd_physic_loadercache_printall(CVarsContainer& words) {
	if (g_pPhysicLoaderCache) {
		g_pPhysicLoaderCache->PrintAll();
	}
}

void Cmd_physic_resaveall_composites(CVarsContainer& words) {
	if (g_pPhysicLoaderCache) {
		g_pPhysicLoaderCache->ResaveComposites();
	}
}

void Cmd_physic_resaveall_systems(CVarsContainer& words) {
	if (g_pPhysicLoaderCache) {
		g_pPhysicLoaderCache->ResaveSystems();
	}
}

// --- The editor

// The editor, when the command has the name of a file; else null after a message.
static CPhysicEditor* GetEditorForFile(const CVarsContainer& words, const char* usage) {
	CPhysicEditor* editor = PhysicGetEditor();
	return editor && HasWords(words, 1, usage) ? editor : nullptr;
}

void Cmd_physic_editor_clear(CVarsContainer& words) {
	if (CPhysicEditor* editor = PhysicGetEditor()) {
		editor->Clear();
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
