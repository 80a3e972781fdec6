#include "game/clients/player_messages.h"

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "game/core/resource_handles.h"
#include "game/entities/entity.h"
#include "game/entities/manager/client_table.h"
#include "game/entities/manager/entity_manager.h"

void SendMessageTo(const CEntity& player, i32 kind, const char* text) {
	ClientFXRecord message;
	message.originator = player.dwNumber;
	message.type = kind;
	message.SetText(text);
	gm->SendUniClientFX(player.GetClientNum(), &message);
}

void SendRadioTo(const CEntity& player, const char* sound, i32 info) {
	ClientFXRecord radio;
	radio.originator = RegisterSound(sound);
	radio.type = EFX_RADIO;
	radio.flags = FXF_INFO;
	radio.info = info;
	gm->SendUniClientFX(player.GetClientNum(), &radio);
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
