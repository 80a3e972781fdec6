#include "game/console/command_tools.h"

#include "engine/game_import.h"
#include "game/clients/client_table.h"
#include "game/entities/manager/entity_manager.h"

bool HasWords(const CVarsContainer& words, i32 needed, const char* usage) {
	if (words.count > needed) {
		return true;
	}
	gm->Printf("%s", usage);
	return false;
}

CEntity* GetCommandEntity() {
	const i32 client = gm->GetCommandClient();
	if (client == -1) {
		gm->Printf("Invalid client");
		return nullptr;
	}
	const TClientRecord* record = g_pEM ? g_pEM->m_pClients->Find(client) : nullptr;
	if (!record || !record->entity) {
		gm->Printf("You're not in game");
		return nullptr;
	}
	return record->entity;
}

CEntity* GetDebugEntity() {
	if (!g_pEM) {
		return nullptr;
	}
	return g_pEM->m_nSelectedEntity == NO_ENTITY ? g_pEM->GetLocalPlayer() : g_pEM->GetEntityAt(g_pEM->m_nSelectedEntity);
}

void PrintNotAvailable(const CVarsContainer& words) {
	gm->Printf("%s is not available", words.GetString(0));
}
