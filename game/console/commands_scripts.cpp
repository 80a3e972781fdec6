// State-machine scripts and the variables that scripts share.
#include "engine/game_import.h"
#include "engine/text.h"
#include "game/console/command_tools.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/sm_vars.h"
#include "game/scripting/text_machines/sm_scheduler.h"

// --- Threads

static bool IsAll(const CVarsContainer& words) {
	return EqualNoCase(words.GetString(1), "all");
}

static bool IsOn(const CVarsContainer& words) {
	return IsWord(words, 2, "on");
}

void Cmd_thread_list(CVarsContainer& words) {
	if (g_pSMScheduler) {
		g_pSMScheduler->ListThreads();
	} else {
		gm->Printf("Scheduler has not started");
	}
}

void Cmd_thread_run(CVarsContainer& words) {
	if (!g_pSMScheduler || !HasWords(words, 1, "thread_run <script_name> [entity name] [thread_name]")) {
		return;
	}
	TShortString script;
	script.Set(words.GetString(1));
	const i32 entity = words.count > 2 ? g_pEM->FindEntityIndexByName(words.GetString(2)) : NO_ENTITY;
	g_pSMScheduler->NewThread(script.text, words.count > 3 ? words.GetString(3) : script.text, entity);
}

void Cmd_thread_kill(CVarsContainer& words) {
	if (!g_pSMScheduler) {
		return;
	}
	if (IsAll(words)) {
		g_pSMScheduler->KillAllThreads();
	} else if (HasNumber(words, "thread_kill { <TID> | all }")) {
		g_pSMScheduler->KillThread(words.GetInt(1));
	}
}

void Cmd_thread_suspend(CVarsContainer& words) {
	static constexpr char USAGE[] = "thread_suspend { <TID> | all } <on/off>";
	if (!g_pSMScheduler || !HasWords(words, 2, USAGE)) {
		return;
	}
	if (IsAll(words)) {
		g_pSMScheduler->SuspendAllThreads(IsOn(words));
	} else if (HasNumber(words, USAGE)) {
		g_pSMScheduler->SuspendThread(words.GetInt(1), IsOn(words));
	}
}

void Cmd_thread_debug(CVarsContainer& words) {
	static constexpr char USAGE[] = "thread_debug <TID> <on/off>";
	if (g_pSMScheduler && HasWords(words, 2, USAGE) && HasNumber(words, USAGE)) {
		g_pSMScheduler->DebugThread(words.GetInt(1), IsOn(words));
	}
}

// --- Variables

void Cmd_setvar(CVarsContainer& words) {
	if (MayReachOthers() && HasWords(words, 2, "setvar <smvar> <value>") && g_pSMVars) {
		g_pSMVars->SetVar(words.GetString(1), words.GetString(2));
	}
}

void Cmd_smvar_value(CVarsContainer& words) {
	if (words.count < 2 || !g_pSMVars) {
		return;
	}
	const char* name = words.GetString(1);
	if (g_pSMVars->HasNumber(name)) {
		gm->Printf("%s:  %s \t= %d", "SMVarsTable", name, g_pSMVars->GetVarN(name));
	} else {
		gm->Printf("%s:  variable '%s' does not exist", "SMVarsTable", name);
	}
}

void Cmd_list_smvars(CVarsContainer& words) {
	if (g_pSMVars) {
		g_pSMVars->ListVars();
	} else {
		gm->Printf("No SMVars storage exists");
	}
}
