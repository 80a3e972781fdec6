// The host's clients: how they connect, get a body, and leave.
#include <cstring>

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "engine/memory_manager.h"
#include "engine/text.h"
#include "game/clients/notices.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/level_state.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/core/resource_handles.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/damage_event.h"
#include "game/creatures/player/player.h"
#include "game/effects/effects_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/physic_shadow.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/weapon_manager.h"

static bool IsSinglePlayer() {
	return g_gamemode.Int() == 0;
}

// When the text doesn't have the key, the gender stays unchanged.
static void ReadGender(TClientRecord& record, const char* info) {
	CScript script(info ? info : "");
	if (script.FindKeyword("gender", true)) {
		script.ReadQuoted(record.gender, '\'');
	}
}

static void SetPlayerText(TShortString& out, const char* text) {
	out.Set(text);
	MakePrintable({out.text, size_t(out.length)});
}

// What the client tells others of himself.
static void SetPlayerTexts(TClientRecord& record, const char* name, const char* model, const char* extra) {
	SetPlayerText(record.name, name);
	SetPlayerText(record.model, model);
	SetPlayerText(record.extraText, extra);
}

bool CEntityManager::ClientConnect(i32 client, const char* name, const char* model, const char* extra, const char* info) {
	if (client < 0 || client >= MAX_ENTITIES) {
		gm->Printf("Can't connect client %d", client);
		return false;
	}
	if (client >= m_pClients->GetCount()) {
		m_pClients->Grow(client + 5);
	}
	TClientRecord& record = m_pClients->GetRecord(client);
	record.Reset();
	SetPlayerTexts(record, name, model, extra);
	record.clientNumber = client;
	ReadGender(record, info);
	m_pClients->SetInUse(client, true);
	PrintNotice("SYS_connected_msg", {record.name.text});
	return true;
}

static void LinkBody(TClientRecord& record, i32 client, CEntity* body) {
	body->m_pClientRecord = &record;
	body->nClient = client;
	record.entity = body;
	record.entityIndex = body->dwNumber;
}

static void DressBody(const TClientRecord& record, CEntity* body) {
	body->SetName(record.name.text, false);
	body->SetGender(record.GetGenderCode());
}

static void PlaceBody(CEntity* body) {
	QVec3 origin;
	body->SetOrigin(g_pEM->GetRandomSpawnOrigin(origin));
	g_pEM->SpawnMonster(body);
}

// The player that is part of the level itself, or null.
static CEntity* FindLevelPlayer() {
	for (CEntity* entity : g_pEM->m_Entities) {
		if ((entity->m_dwType & ET_PLAYER) && !(entity->dwFlags & EF_HIDDEN) && !(entity->m_dwState & ESB_DELETED)) {
			return entity;
		}
	}
	return nullptr;
}

static CEntity* MakePlayer(TClientRecord& record, i32 client) {
	SeedRandom(GetGameTime().ToClock());
	CEntity* body = g_pEM->Create(ET_PLAYER);
	if (!body) {
		return nullptr;
	}
	LinkBody(record, client, body);
	TShortString model;
	model.Set(game_cfg_single_playermodel.Text());
	body->RunInitServer(model);
	DressBody(record, body);
	if (g_spectators_only || !IsSinglePlayer()) { // new players watch first
		body->m_dwState |= ESB_SPECTATOR;
	}
	PlaceBody(body);
	CPhysicShadow* shadow = IsSinglePlayer() && g_pEM->m_bLevelStartFreeze ? body->GetMover() : nullptr;
	if (shadow) {
		shadow->SetMoveMode(MSJM_FREEZE);
	}
	return body;
}

// Tells clients in other processes about effects and weapons.
static void SendPrecached(const TClientRecord& record) {
	if (g_pEffMgr) {
		g_pEffMgr->PrecacheEffects(GetMapName(), &record);
	}
	for (i32 weapon = EWI_FIRST; g_pWeaponMgr && weapon < EWI_TOTAL; weapon++) {
		if (g_pWeaponMgr->IsWeaponPrecached(weapon)) {
			gm->SendUniClientFX(record.clientNumber, ClientFXRecord(EFX_SYNC_WEAPON, weapon));
		}
	}
}

static void BeginPlaying(TClientRecord& record, CEntity* body) {
	if (gm->pConsole->GetVariableInt("sv_dedicated") || record.clientNumber != 0) {
		SendPrecached(record);
	}
	g_pEM->SendAllLasting(record.clientNumber);
	if (IsSinglePlayer()) {
		body->Post(NewEvent(ET_Respawn));
		return;
	}
	CLuaScript::OnPlayerConnect(body);
	CPlayer* player = static_cast<CPlayer*>(body);
	for (i32 weapon = EWI_FIRST; weapon < EWI_TOTAL; weapon++) {
		player->EnsureWeapon(weapon);
	}
	// He begins to watch from his own body.
	player->SetSpectatorTarget(record.entityIndex, true);
}

static CEntity* SpawnBot(TClientRecord& record, i32 client, i32 bodyIndex) {
	CEntity* body = g_pEM->GetEntityAt(bodyIndex);
	if (!body) {
		gm->Error(1, "Fake client does not have body");
		return nullptr;
	}
	LinkBody(record, client, body);
	DressBody(record, body);
	PlaceBody(body);
	return body;
}

static CEntity* SpawnPlayer(TClientRecord& record, i32 client) {
	CEntity* body = IsSinglePlayer() && client == 0 ? FindLevelPlayer() : nullptr;
	if (body) {
		LinkBody(record, client, body);
	} else {
		body = MakePlayer(record, client);
	}
	if (body) {
		BeginPlaying(record, body);
	}
	return body;
}

void CEntityManager::ClientSpawn(i32 client, i32 bodyIndex) {
	im->Checkpoint("ClientSpawn");
	if (g_developer) {
		gm->DPrintf("CEntityManager::ClientSpawn(%d)", client);
	}
	TClientRecord* record = m_pClients->Find(client);
	if (!record) {
		gm->Printf("Can't spawn non-connected client %d", client);
		return;
	}
	CEntity* body = nullptr;
	if (bodyIndex == NO_ENTITY && record->entity) {
		gm->Printf("%s(%d) already spawned", record->name.text, client);
	} else {
		body = bodyIndex == NO_ENTITY ? SpawnPlayer(*record, client) : SpawnBot(*record, client, bodyIndex);
		if (!body) {
			gm->Warning(0, "%s(%d) can't play: the level has no place for another body", record->name.text, client);
			return;
		}
	}
	PrintNotice("SYS_entered_msg", {record->name.text});
	if (g_developer && body) {
		gm->DPrintf("Client %d spawned at %f %f %f in room %d for team %d", client, body->origin.x, body->origin.y, body->origin.z,
		            body->room, -1);
	}
}

// When a client changes his model, his old body dies. Others must be able to see and hit him, so he keeps his model when the
// new one is missing or a piece of the level.
static void ChangeModel(CEntity* body, const TShortString& model) {
	if (model.text[0] == '*' || RegisterModel(model.text) == -1) {
		gm->Printf("%s can't have the model \"%s\"", body->GetPrintName(), model.text);
		return;
	}
	const f32 health = body->m_fHealth; // the model's own would bring a dead player back to life
	body->RunInitServer(model);
	body->m_fHealth = health;
	body->Post(NewDamage(-1, body->dwNumber, -1, MOD_SUICIDE));
}

void CEntityManager::ChangeClientInfo(i32 client, const char* name, const char* model, const char* extra, const char* info) {
	TClientRecord* record = m_pClients->Find(client);
	if (!record) {
		gm->DPrintf("WARNING: ChangeClientInfo() with invalid index %d", client);
		return;
	}
	const TShortString oldName = record->name, oldModel = record->model;
	SetPlayerTexts(*record, name, model, extra);
	if (std::strcmp(oldName.text, record->name.text) != 0) {
		PrintNotice("SYS_changename", {oldName.text, record->name.text});
	}
	if (CEntity* body = record->entity) {
		if (std::strcmp(oldModel.text, record->model.text) != 0) {
			ChangeModel(body, record->model);
		}
		body->SetName(record->name.text, false);
	}
	ReadGender(*record, info);
}

void CEntityManager::ClientDisconnect(i32 client) {
	TClientRecord* record = m_pClients->Find(client);
	if (!record) {
		return;
	}
	if (!IsSinglePlayer() && record->entity && record->entity->m_dwType == ET_PLAYER) {
		CLuaScript::OnPlayerDisconnect(record->entity);
	}
	PrintNotice("SYS_left_msg", {record->name.text});
	if (record->entity) {
		record->entity->Send(MakeEvent(ET_Die, 1, "world"));
	}
	// The body remains until the next frame removes it, but lifts no longer count it, and the others no longer see it highlighted.
	if (record->entity) {
		if (record->entity->m_dwType == ET_PLAYER) {
			CPlayer& player = *static_cast<CPlayer*>(record->entity);
			player.m_EmotionSystem.EndAllEmotions();
			if (CEntity* ground = player.m_nWalkEntity.Get()) {
				ground->Send(NewEvent(ET_WalkingOff));
			}
		}
		record->entity->m_pClientRecord = nullptr;
		record->entity = nullptr;
		record->entityIndex = NO_ENTITY;
	}
	m_pClients->SetInUse(client, false);
}

void CEntityManager::UserInput(i32 client, const UserCmd* command) {
	TClientRecord* record = m_pClients->Find(client);
	if (!record || !record->entity) {
		gm->Printf("UserInput for either non-existing or non-spawned client %d", client);
		return;
	}
	record->lastCommandWord = command->word;
	if (IsPausedMP()) {
		return; // otherwise all shots that he has tried during the pause would follow it
	}
	if (EventPtr event = MakeEvent(ET_UserInput, client)) {
		// An event can't hold an address, so the command is kept beside it.
		m_nInputClient = client;
		m_pUserInput = command;
		record->entity->Send(std::move(event));
		m_pUserInput = nullptr;
		m_nInputClient = -1;
	}
}

bool CEntityManager::GetClientInfo(i32 client, ClientInfoRecord* out) {
	const TClientRecord* record = m_pClients->Find(client);
	if (!record) {
		gm->DPrintf("WARNING: GetClientInfo() with invalid index %d", client);
		return false;
	}
	out->name = record->name;
	out->gender = record->gender;
	out->reserved = -1;
	out->valueOne = record->valueOne;
	out->model = record->entity ? record->entity->nModel : -1;
	out->valueThree = record->valueThree;
	out->valueTwo = record->valueTwo;
	return true;
}

void CEntityManager::ClientCommand(i32 client, const char* text) {
	const TClientRecord* record = m_pClients->Find(client);
	if (record && text) {
		std::string line = text;
		MakePrintable(line);
		CLuaScript::OnClientCommand(record->entityIndex, line.c_str());
	}
}
