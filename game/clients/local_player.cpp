#include "game/clients/local_player.h"

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/resources.h"
#include "game/clients/client_table.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

static const CEntity* FindLocalPlayer() {
	const CEntity* player = g_pEM ? g_pEM->GetLocalPlayer() : nullptr;
	return player && player->m_pClientRecord ? player : nullptr;
}

void SendMessageToLocalPlayer(i32 kind, const char* text) {
	const CEntity* player = FindLocalPlayer();
	if (!player) {
		return;
	}
	ClientFXRecord message;
	message.originator = player->dwNumber;
	message.type = kind;
	message.SetText(text);
	gm->SendUniClientFX(player->m_pClientRecord->clientNumber, &message);
}

void SendRadioToLocalPlayer(const char* sound, i32 info) {
	const CEntity* player = FindLocalPlayer();
	if (!player) {
		return;
	}
	ResName file;
	file.Set(sound);
	ClientFXRecord radio;
	radio.originator = gm->pCM->RegisterSound(&file);
	radio.type = EFX_RADIO;
	radio.flags = FXF_INFO;
	radio.info = info;
	gm->SendUniClientFX(player->m_pClientRecord->clientNumber, &radio);
}
