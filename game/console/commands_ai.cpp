// Debugging of the AI.
#include "engine/game_import.h"
#include "game/ai/ai_manager.h"
#include "game/ai/ai_timer.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/tai_debugger.h"
#include "game/console/command_tools.h"
#include "game/core/tagged_memory.h"

// Kept for the scripts that name it.
void Cmd_svbreak(CVarsContainer& words) {}

COMMAND_NOT_AVAILABLE(testmoveheuristics)
COMMAND_NOT_AVAILABLE(entitytomy)
COMMAND_NOT_AVAILABLE(addactorgroup)
COMMAND_NOT_AVAILABLE(addtaiparam)
COMMAND_NOT_AVAILABLE(deltaiparam)
COMMAND_NOT_AVAILABLE(selectmaster)
COMMAND_NOT_AVAILABLE(selectactor)
COMMAND_NOT_AVAILABLE(setnavigatornode)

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
