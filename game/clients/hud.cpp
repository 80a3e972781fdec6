// What players see and hear apart from the world: compass, messages, music.
#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/resources.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/clients/hud_constants.h"
#include "game/core/game_cvars.h"
#include "game/effects/flame.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

// Sends the composed message to the entity's client, or to all clients without an entity.
void CEntityManager::SendMessage(const CEntity* entity, bool reliable) {
	static constexpr i32 EVERYBODY = 2, RELIABLE = 0x80;
	if (entity) {
		gm->Unicast(entity->m_pClientRecord->clientNumber, reliable);
		return;
	}
	const QVec3 nowhere;
	gm->Multicast(reliable ? EVERYBODY | RELIABLE : EVERYBODY, &nowhere);
}

void CEntityManager::ControlHud(CEntity* entity, const bool& reliable, const char* a, const char* b, const char* c) {
	if (entity && !entity->m_pClientRecord) {
		gm->Warning(0, "Tries to control hud for non-client entity!!");
		return;
	}
	gm->WriteHudMessage(entity ? entity->m_pClientRecord->clientNumber : -1, a, b, c);
	SendMessage(entity, reliable);
}

// --- What lasts

static CEntity* FindShown(const TLastingFX& shown) {
	CEntity* entity = shown.entity.Get();
	return entity && !(entity->m_dwState & ESB_DELETED) ? entity : nullptr;
}

void CEntityManager::SendLasting(const TLastingFX& shown, bool isEnd) {
	gm->SendClientFX(shown.fx);
	KeepLasting(shown, isEnd);
}

void CEntityManager::KeepLasting(const TLastingFX& shown, bool isEnd) {
	std::erase_if(m_Lasting, [&](const TLastingFX& old) {
		return (old.kind == shown.kind && old.entity == shown.entity && old.number == shown.number) ||
		       (!old.entity.IsEmpty() && !FindShown(old));
	});
	if (!isEnd) {
		m_Lasting.push_back(shown);
	}
}

void CEntityManager::SendAllLasting(i32 client, bool isLoaded) {
	CFlame::ShowBurning(client);
	for (TLastingFX& shown : m_Lasting) {
		const CEntity* entity = FindShown(shown);
		// A stream may have come to its end.
		const bool isKept = isLoaded && (shown.kind == LFX_FIRE || shown.fx.type == EFX_STREAMCTRL);
		if ((!entity && !shown.entity.IsEmpty()) || isKept) {
			continue;
		}
		if (entity) {
			shown.fx.origin = entity->origin;
		}
		if (entity && shown.kind == LFX_ENTITY_EFFECT) {
			entity->SendEffectTo(client, shown.number);
		} else {
			gm->SendUniClientFX(client, shown.fx);
		}
	}
}

// Loading has taken the old level from the players' display, so that they are shown everything again, except for fires on the
// ground: each client gets these once.
void CEntityManager::ArchiveLasting(CMedia& media) {
	media.Mark("Lasting");
	std::vector<TLastingFX>& all = g_pEM->m_Lasting;
	if (!media.saving) {
		all.clear();
	}
	for (size_t i = 0; !media.failed; i++) {
		bool hasNext = i < all.size();
		media.Archive(hasNext);
		if (!hasNext) {
			break;
		}
		if (!media.saving) {
			all.emplace_back();
		}
		auto& [kind, entity, number, fx] = all[i];
		TShortString text;
		text.Set(fx.text);
		media.Archive(kind);
		ArchiveRef(entity, media);
		media.Archive(number);
		media.Archive(fx.originator);
		media.Archive(fx.type);
		media.Archive(fx.flags);
		media.Archive(fx.info);
		media.Archive(fx.origin);
		media.Archive(fx.entity);
		media.Archive(text);
		if (!text.IsEmpty()) {
			fx.SetText(text.text);
		}
	}
	if (!media.saving && !media.failed) {
		for (const CEntity* player : g_pEM->m_pClients->GetPlayers()) {
			g_pEM->SendAllLasting(player->GetClientNum(), true);
		}
	}
}

void CEntityManager::UpdateCompasData(f32 x, f32 y, f32 z, EntityUid uid, i32 entityIndex, i32 kind) {
	const ClientFXRecord fx =
		ClientFXRecord(EFX_UPDATE_COMPAS_DATA, entityIndex).SetInfo(kind).SetOrigin({x, y, z}).SetEntity(i32(uid), FXF_ENTITY);
	SendLasting({LFX_COMPAS_MARK, {entityIndex, uid}, 0, fx}, kind == ECT_REMOVE);
	if (CEntity* entity = GetEntity(entityIndex, uid)) {
		entity->SetCompasMark(kind);
	}
}

void CEntityManager::SetTrackOnClient(const char* track, bool flag) {
	static constexpr i32 SET_TRACK = 2;
	const ClientFXRecord fx = ClientFXRecord(EFX_AUDIOCTRL, SET_TRACK).SetInfo(flag).SetText(track);
	SendLasting({LFX_MUSIC, {}, 0, fx});
}

void CEntityManager::EndTrackOnClient() {
	static constexpr i32 END_TRACK = 3;
	const ClientFXRecord fx(EFX_AUDIOCTRL, END_TRACK);
	SendLasting({LFX_MUSIC, {}, 0, fx}, true);
}

void CEntityManager::ClearHUDQueue(const char* queue, i32 originator) {
	SendHudClearQueue(CallLevelStrings(queue), originator);
}

void CEntityManager::SendHudClearQueue(i32 queue, i32 originator) {
	gm->SendClientFX(ClientFXRecord(EFX_HUD_CLEAR_QUEUE, originator).SetInfo(queue));
}

void CEntityManager::UpdateHUDInfo(const char* text, const char* queue, const char* entityName, CEntity* client) {
	static constexpr i32 NO_QUEUE = 5;
	const i32 number = CallLevelStrings(queue);
	SendHudMessage(text, number == NO_QUEUE ? 0 : number, FindEntityIndexByName(entityName), client);
}

void CEntityManager::SendHudMessage(const char* text, i32 queue, i32 originator, CEntity* client) {
	const CEntity* player = GetLocalPlayer();
	if (!g_gamemode && (!player || (player->m_dwState & ESB_DYING))) {
		return;
	}
	const ClientFXRecord fx = ClientFXRecord(EFX_HUD_MESSAGES_CONTROL, originator).SetInfo(queue).SetText(text);
	if (client && client->m_pClientRecord) {
		gm->SendUniClientFX(client->m_pClientRecord->clientNumber, fx);
	} else {
		gm->SendClientFX(fx);
	}
}

void CEntityManager::RadioSound(const char* name) {
	ResName file;
	file.Set(name);
	const i32 sound = gm->pCM->RegisterSound(&file);
	if (sound != -1) {
		const QVec3 nowhere;
		gm->WriteEventMessage(3, 4, sound, 0, 0);
		gm->Multicast(1, &nowhere);
	}
}

void CEntityManager::GetLocalPlayerAngles(QEuler* out) {
	if (CEntity* player = GetLocalPlayer()) {
		QVec3 forward;
		player->GetForward(forward);
		*out = VectorToAngles(forward);
	}
}
