// The automatic builder of navigation graphs, and the doors that links lead through.
#include <chrono>
#include <cstring>
#include <ctime>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "game/console/node_edit_command.h"
#include "game/entities/entity_list.h"
#include "game/entities/manager/entity_manager.h"

void Cmd_analizeworld(CVarsContainer& words) {
	// In the order of AnalysisMode.
	static constexpr const char* MODES[] = {"relax", "spawn", "align", "digup", "link", "recalclinks", "spawnflynodes"};
	EditNodesHere([&](CNodeEditor& editor, CEntity&) {
		const i32 mode = FindWord(MODES, words.count > 1 ? words.GetString(1) : "align");
		if (mode == -1) {
			PrintLines(
				{"", "", "Allowed switches:", "  relax", "  spawn", "  align", "  digup", "  link", "  recalclinks", "  spawnflynodes"});
		} else {
			editor.StartAnalysis(AnalysisMode(mode));
		}
	});
}

static void PrintTimeOf(const char* what) {
	using namespace std::chrono;
	const auto now = system_clock::now();
	const std::time_t seconds = system_clock::to_time_t(now);
	const i32 milliseconds = i32(duration_cast<std::chrono::milliseconds>(now.time_since_epoch()).count() % 1000);
	std::tm local{};
	localtime_r(&seconds, &local);
	gm->Printf("Initialization of nodes %s time:  %02d.%02d.%02d  %02d:%02d:%02d,%d", what, local.tm_mday, local.tm_mon + 1,
	           local.tm_year + 1900, local.tm_hour, local.tm_min, local.tm_sec, milliseconds);
}

void Cmd_initpaths(CVarsContainer& words) {
	EditNodes([](CNodeEditor& editor) {
		PrintTimeOf("start");
		editor.InitPaths();
		PrintTimeOf("end");
	});
}

PLAIN_COMMAND(lowernodes, GetOpenNodeEditor(), LowerNodes())
PLAIN_COMMAND(deletebadnodes, GetOpenNodeEditor(), DeleteBadNodes())
PLAIN_COMMAND(setroomradius, GetNodeEditorHere(), SetRoomRadius(GetDebugEntity()->origin))
PLAIN_COMMAND(calcroomradius, GetOpenNodeEditor(), CalcRoomRadius())
PLAIN_COMMAND(addcorrectingnodes, GetOpenNodeEditor(), AddCorrectingNodes())

// --- Doors

// The doors near the designer, or the one with that name. False, after a message, when there is no such door or no
// designer.
static bool FindDoors(const char* name, TEntityList& doors) {
	static constexpr QVec3 REACH = {1000, 1000, 1000};
	if (!std::strcmp(name, "<auto>")) {
		CEntity* here = FindDebugEntity();
		if (here) {
			const BBox box = BBoxMoved(*here->GetLocalBox(), here->origin);
			g_pEM->GetEntitiesInBox({box.min - REACH, box.max + REACH}, ET_DOOR, 0, &doors);
		}
		return here != nullptr;
	}
	CEntity* door = g_pEM ? g_pEM->FindEntityByName(name) : nullptr;
	if (!door || door->m_dwType != ET_DOOR) {
		gm->Printf("Bad entity name");
		return false;
	}
	doors.entities[doors.count++] = door;
	return true;
}

void Cmd_doormanipulate(CVarsContainer& words) {
	TEntityList doors;
	if (!HasWords(words, 2, "Too small parameters") || !FindDoors(words.GetString(1), doors)) {
		return;
	}
	const bool locks = IsWord(words, 2, "lock");
	const bool isKnown = locks || IsWord(words, 2, "unlock");
	for (CEntity* entity : doors) {
		if (!isKnown) {
			gm->Printf("Bad door operation");
			return;
		}
		entity->Send(MakeEvent(ET_LockDoor, locks, -1));
	}
}
