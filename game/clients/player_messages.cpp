#include "game/clients/player_messages.h"

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "game/core/resource_handles.h"
#include "game/entities/entity.h"
#include "game/entities/manager/client_table.h"
#include "game/entities/manager/entity_manager.h"

void SendMessageTo(const CEntity& player, i32 kind, const char* text) {
	gm->SendUniClientFX(player.GetClientNum(), ClientFXRecord(kind, player.dwNumber).SetText(text));
}

void SendRadioTo(const CEntity& player, const char* sound, i32 info) {
	gm->SendUniClientFX(player.GetClientNum(), ClientFXRecord(EFX_RADIO, RegisterSound(sound)).SetInfo(info));
}

void SendMessageToPlayers(i32 kind, const char* text) {
	for (const CEntity* player : g_pEM->m_pClients->GetPlayers()) {
		SendMessageTo(*player, kind, text);
	}
}

void SendRadioToPlayers(const char* sound, i32 info) {
	for (const CEntity* player : g_pEM->m_pClients->GetPlayers()) {
		SendRadioTo(*player, sound, info);
	}
}
