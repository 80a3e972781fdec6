// Debugging of the AI.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/near_tp_criteria.h"
#include "game/ai/tai_debugger.h"
#include "game/console/command_tools.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/core/tagged_memory.h"
#include "game/entities/entity.h"
#include "game/entities/entity_settings.h"
#include "game/entities/manager/entity_manager.h"

// Does nothing, but scripts use it.
void Cmd_svbreak(CVarsContainer& words) {}

void Cmd_startdebug(CVarsContainer& words) {
	if (g_pTAIDebugger) {
		gm->Printf("Alredy in debug mode");
		return;
	}
	gm->Printf("=====> Game debug started");
	if (g_pGroundNodes) {
		g_pGroundNodes->LoadMarkerTextures();
	}
	if (g_pAIManager) {
		g_pAIManager->LoadDebugMarkers();
		g_pTAIDebugger = MakeObject<CTAIDebugger>(TAG_LEVEL);
	}
}

void Cmd_pause(CVarsContainer& words) {
	HoldAI(!g_bAIHeld); // also while the whole game is paused
}

void Cmd_framepause(CVarsContainer& words) {
	SetAIFramePause();
}

// --- What the debugger shows

static bool IsDebugging(const char* complaint) {
	if (!g_pTAIDebugger) {
		gm->Printf("%s", complaint);
	}
	return g_pTAIDebugger != nullptr;
}

void Cmd_selectmaster(CVarsContainer& words) {
	if (IsDebugging("Not in debug mode")) {
		g_pTAIDebugger->SelectMaster(words.GetInt(1));
	}
}

void Cmd_selectactor(CVarsContainer& words) {
	if (!IsDebugging("Not in debug mode")) {
		return;
	}
	if (EqualNoCase(words.GetString(1), "onglance")) {
		g_pTAIDebugger->SelectActorInView();
	} else {
		g_pTAIDebugger->SelectActor(words.GetInt(1));
	}
}

void Cmd_addtaiparam(CVarsContainer& words) {
	if (!IsDebugging("Debugger not inited")) {
		return;
	}
	if (words.count < 2) {
		gm->Printf("Parametr name needed");
		return;
	}
	const i32 friendSlot = words.count > 3 ? words.GetInt(3) : -1, enemySlot = words.count > 4 ? words.GetInt(4) : -1;
	gm->Printf("Added debug slot %d", g_pTAIDebugger->AddParam(words.GetString(1), words.GetInt(2), friendSlot, enemySlot));
}

void Cmd_deltaiparam(CVarsContainer& words) {
	if (!IsDebugging("Debugger not inited")) {
		return;
	}
	if (words.count < 2) {
		gm->Printf("Debug slot id needed");
	} else if (!g_pTAIDebugger->DelParam(words.GetInt(1))) {
		gm->Printf("Bad debug slot id");
	}
}

void Cmd_anim_debug(CVarsContainer& words) {
	if (IsDebugging("Debugger is not present!") && words.count > 1 && g_pTAIDebugger->CheckAnimations(words.GetString(1))) {
		gm->Printf("Anim Exist!!");
	}
}

// --- Nodes and places

void Cmd_setnavigatornode(CVarsContainer& words) {
	if (words.count > 1) {
		g_nNavigatorNode = words.GetInt(1);
	} else if (CEntity* entity = GetDebugEntity()) {
		const TNavNode* node = entity->GetNearestNodeCached();
		if (node) {
			g_nNavigatorNode = node->id;
		}
	}
	gm->Printf("Navigator node is %d", g_nNavigatorNode);
}

static bool HasNodes() {
	const bool isLoaded = g_pGroundNodes && g_pGroundNodes->loaded;
	if (!isLoaded) {
		gm->Printf("Node system not loaded!");
	}
	return isLoaded;
}

void Cmd_entitytomy(CVarsContainer& words) {
	const CEntity* target = words.count > 1 ? FindDebugEntity() : nullptr;
	if (!target) {
		return;
	}
	CEntity* entity = g_pEM->GetEntityAt(words.GetInt(1));
	if (!entity) {
		gm->Printf("Entity not exist");
		return;
	}
	entity->SetOrigin(target->origin);
	entity->m_pNearestNode = nullptr;
}

void Cmd_testmoveheuristics(CVarsContainer& words) {
	CEntity* threat = GetDebugEntity();
	if (!threat) {
		gm->Printf("There is no debug entity");
		return;
	}
	if (!HasNodes()) {
		return;
	}
	CActor* actor = g_pTAIDebugger ? g_pTAIDebugger->GetSelectedActor() : nullptr;
	if (!actor) {
		gm->Printf("No debug actor");
		return;
	}
	TNodeSearch<TNearTPMovement> search;
	search.m_pActor = actor;
	search.m_pStartNode = actor->GetNearestNodeCached();
	search.m_wOptions |= NSO_GOAL_ONLY;
	search.m_wForbiddenLinks |= NLF_JUMP;
	search.m_nTacticMask = NTF_WALL_SAFER | NTF_DUCK_SAFER | NTF_LEFT | NTF_RIGHT;
	search.m_vFrom = actor->origin;
	search.m_vThreat = threat->origin;
	if (const f32* bounds = actor->GetSaferBoundValues()) {
		search.m_fKeepDist = bounds[0];
		search.m_fBackLimit = bounds[1];
		search.m_fHalfWidth = bounds[2];
		search.m_fMaxTravel = bounds[3];
	}
	search.SetActorBounds(*actor);
	if (search.m_pStartNode) {
		search.Search(nullptr);
	}
	if (search.m_fResultLength < 0) {
		gm->Printf("Can't find safer");
	} else {
		gm->Printf("Target node is %d", search.m_pStartNode->id);
	}
}

// --- A group of actors

// A random free node near the start. Null after too many failed attempts. Nodes that were returned earlier are held by
// their new users.
static TNavNode* DrawFreeNode(const TNavNode& start) {
	static constexpr i32 RANGE = 200, MOST_DRAWS = 2000;
	for (i32 draw = 0; draw < MOST_DRAWS; draw++) {
		const i32 id = start.id - RANGE / 2 + Random() % RANGE;
		if (id >= 0 && id < g_pGroundNodes->nodeCount && id != start.id && g_pGroundNodes->states[id].until <= g_fAITime) {
			return &g_pGroundNodes->nodes[id];
		}
	}
	return nullptr;
}

// False when there is no room for another actor.
static bool AddActorAt(TNavNode& node, const std::string& file, CEntity& neighbour) {
	static constexpr f32 RAISE = 10, HOLD = 5;
	CEntity* actor = g_pEM->Create(ET_ACTOR);
	if (!actor) {
		return false;
	}
	actor->SetOrigin(node.pos + QVec3{0, RAISE, 0});
	ReadModelSetting(*actor, file.c_str());
	gm->Printf("Actor %d has been added", actor->dwNumber);
	g_pGroundNodes->states[node.id].SetOccupant(actor->dwNumber, HOLD);
	actor->room = neighbour.TraceFromCenter(actor->origin);
	g_pEM->LinkToRooms(actor);
	return true;
}

void Cmd_addactorgroup(CVarsContainer& words) {
	static constexpr char DEFAULT_MODEL[] = "deu_sold_1_1";
	static constexpr i32 MOST = 6;
	CEntity* center = HasNodes() ? FindDebugEntity() : nullptr;
	if (!center) {
		return;
	}
	const char* model = words.count > 1 ? words.GetString(1) : DEFAULT_MODEL;
	if (words.count < 2) {
		gm->Printf("Create %d default Actor %s", 1, model);
	}
	const std::string file = std::string("models/mifs/monsters/") + model + ".mif";
	const TNavNode* start = center->GetNearestNodeCached();
	if (!start) {
		gm->Printf("Error node request");
		return;
	}
	if (!HasModel(file)) {
		return;
	}
	const i32 count = words.count > 2 ? std::min(words.GetInt(2), MOST) : 1;
	for (i32 i = 0; i < count; i++) {
		TNavNode* node = DrawFreeNode(*start);
		if (!node || !AddActorAt(*node, file, *center)) {
			break;
		}
	}
	if (g_pAIManager) {
		g_pAIManager->AssignMasters();
	}
}
