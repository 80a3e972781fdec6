#include "game/clients/local_player.h"

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "game/core/resource_handles.h"
#include "game/entities/entity.h"
#include "game/entities/manager/client_table.h"
#include "game/entities/manager/entity_manager.h"

static const CEntity* FindLocalPlayer() {
	const CEntity* player = g_pEM ? g_pEM->GetLocalPlayer() : nullptr;
	return player && player->m_pClientRecord ? player : nullptr;
}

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

void SendMessageToLocalPlayer(i32 kind, const char* text) {
	if (const CEntity* player = FindLocalPlayer()) {
		SendMessageTo(*player, kind, text);
	}
}

void SendRadioToLocalPlayer(const char* sound, i32 info) {
	if (const CEntity* player = FindLocalPlayer()) {
		SendRadioTo(*player, sound, info);
	}
}
