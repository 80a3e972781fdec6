// Small services of the entity manager for scripts, the console and entities.
#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "game/core/game_cvars.h"
#include "game/core/level_state.h"
#include "game/core/text/text_tools.h"
#include "game/creatures/monster.h"
#include "game/effects/sound_cache.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"
#include "game/scripting/text_machines/sm_scheduler.h"

// --- Events to the manager itself

void CEntityManager::EH_PrecacheSound(CEvent* event) {
	g_CommonSoundCache.Precache(event->args.GetString(1));
}

// Weapon events name the client whose body they are meant for. That body gets a copy, because the event is deleted once it
// has been handled.
void CEntityManager::PostToClient(const CEvent& event) {
	const TClientRecord* client = m_pClients->Find(event.args.GetInt(0));
	if (client && client->entity) {
		client->entity->Post(event.Clone());
	}
}

// --- Console and scripts

void CEntityManager::ListClients() {
	for (i32 client = 0; client < sv_maxclients.Int(); client++) {
		if (const TClientRecord* record = m_pClients->Find(client)) {
			gm->Printf("%d : %s", client, record->name.text);
		}
	}
}

void CEntityManager::ClearLevel() {
	static constexpr u32 LOOSE_OBJECTS = ET_ODEPHYSIC | ET_PROJECTILE;
	gm->SendClientFX(ClientFXRecord(EFX_CLEARLEVEL));
	for (CEntity* entity : m_Entities) {
		if ((entity->m_dwState & ESB_FROM_SCRIPT) || (entity->m_dwType & LOOSE_OBJECTS)) {
			entity->Send(NewEvent(ET_Delete));
			// The deleted entity still exists for a while, but its name is for the one that the script makes now.
			if (entity->m_dwState & ESB_DELETED) {
				entity->SetName(nullptr, false);
			}
		}
	}
	if (g_pLuaScript) {
		g_pLuaScript->RunFile(MakeText("%s/lua/%s_obj.lua", GetMapDirectory(), GetMapName()).text);
	}
}

// Weapons of one set share their parameters, so it is enough to reload them for the first creature that carries one.
void CEntityManager::ResetWeaponConfigs() {
	bool isReloaded[EAP_COUNT][EWI_TOTAL] = {};
	i32 count = 0;
	const auto reload = [&](CMonster& creature) {
		for (i32 weapon = 0; creature.m_nParty < EAP_COUNT && weapon < EWI_TOTAL; weapon++) {
			bool& isDone = isReloaded[creature.m_nParty][weapon];
			if (!(creature.m_dwWeaponMask & 1u << weapon) || isDone) {
				continue;
			}
			isDone = creature.ReloadWeaponParameters(weapon);
			count += isDone;
			gm->Printf(isDone ? "Ok" : "Failed");
		}
	};
	for (i32 room = 0; room < m_nRooms; room++) {
		for (CEntity* entity = m_Rooms[room].m_pFirstEntity; entity; entity = entity->m_pRoomNext) {
			CMonster* creature = entity->m_dwType & ET_MONSTER ? entity->GetMonster() : nullptr;
			if (creature) {
				reload(*creature);
			}
		}
	}
	if (count == 0) {
		gm->Warning(0x10, "Failure to reset weapon files, no walid weapons found in entities");
	} else {
		gm->Printf("Reset weapon config called %d times", count);
	}
}

// --- The threads of entities

i32 CEntityManager::StartEntityThread(CEntity* entity, const char* script) {
	TShortString name;
	name.Set(script);
	return g_pSMScheduler ? g_pSMScheduler->NewThread(name.text, name.text, entity->dwNumber) : -1;
}

void CEntityManager::KillEntityThread(i32 thread) {
	if (g_pSMScheduler) {
		g_pSMScheduler->KillThread(thread);
	}
}

const char* CEntityManager::GetEntityThreadScript(i32 thread) {
	return g_pSMScheduler ? g_pSMScheduler->GetThreadScriptName(thread) : "";
}
