// Debugging of the AI.
#include <cfloat>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "engine/text.h"
#include "game/ai/ai_manager.h"
#include "game/ai/ai_timer.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/tai_debugger.h"
#include "game/console/command_tools.h"
#include "game/core/tagged_memory.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

// Kept for the scripts that name it.
void Cmd_svbreak(CVarsContainer& words) {}

COMMAND_NOT_AVAILABLE(testmoveheuristics)
COMMAND_NOT_AVAILABLE(entitytomy)
COMMAND_NOT_AVAILABLE(addactorgroup)
COMMAND_NOT_AVAILABLE(addtaiparam)
COMMAND_NOT_AVAILABLE(deltaiparam)
COMMAND_NOT_AVAILABLE(selectmaster)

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
	g_bAIPaused ? ContinueAI() : PauseAI();
}

void Cmd_framepause(CVarsContainer& words) {
	SetAIFramePause();
}

// --- The actor and the node of the debugger

// The nearest actor in the player's line of sight, or null.
static CEntity* FindActorOnGlance(CEntity& player) {
	static constexpr f32 REACH = 30001;
	QVec3 eye, look;
	player.GetCenterOffset(eye);
	eye += player.origin;
	player.GetForward(look);
	CEntity* nearest = nullptr;
	f32 nearestDistance = FLT_MAX;
	for (i32 index : g_pEM->m_Entities) {
		CEntity* entity = g_pEM->GetEntityAt(index);
		if (!entity || entity->m_dwType != ET_ACTOR) {
			continue;
		}
		const BBox box = BBoxMoved(*entity->GetLocalBox(), entity->origin);
		const f32 distance = VectorLengthSquared(entity->origin - eye);
		if (distance < nearestDistance && !BBoxContainsPoint(box, eye) && BBoxIntersectsSegment(box, eye, eye + look * REACH)) {
			nearest = entity;
			nearestDistance = distance;
		}
	}
	return nearest;
}

void Cmd_selectactor(CVarsContainer& words) {
	if (!g_pTAIDebugger) {
		gm->Printf("Not in debug mode");
		return;
	}
	CEntity* actor = nullptr;
	if (EqualNoCase(words.GetString(1), "onglance")) {
		CEntity* viewer = GetDebugEntity();
		if (!viewer) {
			gm->Printf("Debugged entity is not set");
		} else if (viewer->m_dwType == ET_PLAYER) {
			actor = FindActorOnGlance(*viewer);
		}
	} else {
		actor = g_pEM->GetEntityAt(words.GetInt(1));
	}
	if (actor && actor->m_dwType == ET_ACTOR) {
		g_pTAIDebugger->m_nSelectedActor = actor->m_nUID;
	}
}

void Cmd_setnavigatornode(CVarsContainer& words) {
	if (words.count > 1) {
		g_nNavigatorNode = words.GetInt(1);
	} else if (CEntity* entity = GetDebugEntity()) {
		const TNavNode* node = entity->GetNearestNodeCached();
		g_nNavigatorNode = node ? node->id : g_nNavigatorNode;
	}
	gm->Printf("Navigator node is %d", g_nNavigatorNode);
}
