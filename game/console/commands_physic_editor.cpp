// The physics editor: its files, and commands for the current body. Everything else is done with keys.
#include <string_view>

#include "game/console/command_tools.h"
#include "game/editors/physics/physic_editor.h"

// The editor, if the command names a file. Otherwise null, after a message.
static CPhysicEditor* GetEditorForFile(const CVarsContainer& words, const char* usage) {
	CPhysicEditor* editor = PhysicGetEditor();
	return editor && HasWords(words, 1, usage) ? editor : nullptr;
}

PLAIN_COMMAND(physic_editor_clear, PhysicGetEditor(), Clear())
PLAIN_COMMAND(physic_editor_adjust_mo, PhysicGetEditor(), AdjustModel())
PLAIN_COMMAND(physic_savebody, PhysicGetEditor(), SaveBody(words.count > 1 ? words.GetString(1) : nullptr))
PLAIN_COMMAND(physic_loadbody, GetEditorForFile(words, "Usage: physic_loadbody <filename>"), LoadBody(words.GetString(1)))

void Cmd_physic_savesystem(CVarsContainer& words) {
	if (CPhysicEditor* editor = GetEditorForFile(words, "Usage: physic_savesystem <filename> [no_save_cph|one_file]")) {
		const std::string_view option = words.count > 2 ? words.GetString(2) : "";
		const bool oneFile = option == "one_file";
		editor->SaveSystem(words.GetString(1), !oneFile && option != "no_save_cph", oneFile);
	}
}

PLAIN_COMMAND(physic_saveragdoll, GetEditorForFile(words, "Usage: physic_savesystem <filename>"),
              SaveSystem(words.GetString(1), false, true))
PLAIN_COMMAND(physic_loadsystem, GetEditorForFile(words, "Usage: physic_loadsystem <filename>"), LoadSystem(words.GetString(1)))
PLAIN_COMMAND(physic_mergejoints, GetEditorForFile(words, "Usage: physic_mergejoints <filename>"), MergeJoints(words.GetString(1)))

// --- Exports of a modelling tool

static constexpr const char* IMPORT_USAGE = "Usage: physic_import_scene <filename>";

PLAIN_COMMAND(physic_import_scene, GetEditorForFile(words, IMPORT_USAGE), ImportScene(words.GetString(1)))
PLAIN_COMMAND(physic_import_body, GetEditorForFile(words, IMPORT_USAGE), ImportBody(words.GetString(1)))
PLAIN_COMMAND(physic_import_ragdoll, GetEditorForFile(words, IMPORT_USAGE), ImportRagdoll(words.GetString(1)))
