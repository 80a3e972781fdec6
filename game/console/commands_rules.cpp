// Rules and objectives of the game.
#include <algorithm>
#include <chrono>
#include <cstring>
#include <string>
#include <thread>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "game/clients/notices.h"
#include "game/clients/player_messages.h"
#include "game/console/command_tools.h"
#include "game/core/game_cvars.h"
#include "game/core/text/text_tools.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/level/objectives.h"

// These do nothing, but configurations use them.
void Cmd_join(CVarsContainer& words) {}
void Cmd_setteamname(CVarsContainer& words) {}
void Cmd_restart(CVarsContainer& words) {}

void Cmd_good_night(CVarsContainer& words) {
	gm->Printf("Good night, baby!");
	std::this_thread::sleep_for(std::chrono::milliseconds(750));
}

// --- Limits of a match

static void SetLimit(const char* variable, i32 now, i32 limit, const char* notice) {
	limit = std::clamp(limit, 0, 999);
	PrintNotice(notice, {MakeText("%d", now).text, MakeText("%d", limit).text});
	gm->pConsole->SetVariableInt(variable, limit);
}

void Cmd_timelimit(CVarsContainer& words) {
	if (words.count < 2) {
		gm->Printf("%s <min> [invert: {1 | 0}]", words.GetString(0));
		return;
	}
	if (!g_gamemode && g_pEM->GetLocalPlayer()) {
		gm->Printf("Can't change timelimit in single player game");
		return;
	}
	SetLimit("game_timelimit", game_timelimit.Int(), words.GetInt(1), "SYS_timelimitchange");
	gm->pConsole->SetVariableInt("game_timelimit_invert", words.GetInt(2) != 0);
}

void Cmd_fraglimit(CVarsContainer& words) {
	if (words.count < 2) {
		gm->Printf("%s <frags>", words.GetString(0));
		return;
	}
	if (!g_gamemode) {
		gm->Printf("Frag limit makes no sense in single player hame");
		return;
	}
	SetLimit("game_fraglimit", game_fraglimit.Int(), words.GetInt(1), "SYS_fraglimitchange");
}

// --- Objectives

static bool HasObjective(const CVarsContainer& words) {
	const std::string_view name = words.GetString(1);
	const bool isNamed = !name.empty() && name != "?";
	if (!isNamed) {
		gm->Printf("%s <book_entry>", words.GetString(0));
	}
	return isNamed;
}

static void TellObjective(i32 objective) {
	const ClientFXRecord shown(EFX_OBJECTIVES_SHOW, i32(1u << objective));
	for (const CEntity* player : g_pEM->m_pClients->GetPlayers()) {
		SendMessageTo(*player, EFX_HELP_MESSAGE, "objectives_updated");
		gm->SendUniClientFX(player->GetClientNum(), shown);
	}
}

// Each done objective is a bit, numbered by its place in the list. A name that the list would split or cut would shift the
// others.
static bool FitsList(const char* name) {
	static constexpr const char* MARKS = " \t\n\r,()\"";
	const size_t length = std::strlen(game_objectives.Text());
	return !std::strpbrk(name, MARKS) && length + (length ? 1 : 0) + std::strlen(name) < sizeof TShortString::text;
}

void Cmd_objective_add(CVarsContainer& words) {
	if (!HasObjective(words)) {
		return;
	}
	const char* name = words.GetString(1);
	const TObjectives objectives;
	if (objectives.count == TObjectives::CAPACITY) {
		gm->Printf("There cannot be more than 32 mission objective");
		return;
	}
	if (objectives.Find(name) != -1) {
		return;
	}
	if (!FitsList(name)) {
		gm->Printf("%s <book_entry>", words.GetString(0));
		return;
	}
	const i32 place = objectives.count;
	const std::string list = game_objectives.Text();
	gm->pConsole->SetVariableString("game_objectives", (list + (list.empty() ? "" : " ") + name).c_str());
	gm->Printf("Objective added");
	TellObjective(place);
}

void Cmd_objective_accomplish(CVarsContainer& words) {
	static constexpr i32 AUTOSAVE = 2;
	if (!HasObjective(words)) {
		return;
	}
	const TObjectives objectives;
	const i32 objective = objectives.Find(words.GetString(1));
	if (objective == -1) {
		gm->Printf("Can't accomplish objective '%s' - no such objective", words.GetString(1));
		return;
	}
	gm->pConsole->SetVariableInt("game_objectives_acmpl", i32(objectives.done | 1u << objective));
	gm->Printf("Objectives updated");
	TellObjective(objective);
	if (gm->pConsole->GetVariableInt("g_checkpoint_autosave")) {
		gm->pConsole->SetVariableInt("g_need2autosave", AUTOSAVE);
	}
}
