// Finds places for players, bots and creatures that return to the game.
#include <iterator>

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/damage_event.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"

// Prints a line for developers. The values of the position follow the given numbers.
template <class... Numbers>
static void PrintPosition(const char* format, const TSpawnPosition& at, Numbers... numbers) {
	gm->DPrintf(format, numbers..., at.origin.x, at.origin.y, at.origin.z, at.angles.elevation, at.angles.heading, at.angles.roll, at.room,
	            at.flags & SPF_NO_TEAM0 ? "noteam0" : "", at.flags & SPF_NO_TEAM1 ? "noteam1" : "");
}

void CEntityManager::AddSpawnPosition(CScript& settings, IModel* object) {
	TSpawnPosition position;
	object->GetTransform(&position.origin, &position.angles);
	position.room = object->GetRoom();
	if (settings.FindKeyword("nosingleplayer", true)) {
		position.flags |= SPF_NO_SINGLE_PLAYER;
	}
	if (m_nSpawnPositions < i32(std::size(m_SpawnPositions))) {
		m_SpawnPositions[m_nSpawnPositions++] = position;
	}
	if (g_developer) {
		const i32 last = m_nSpawnPositions - 1;
		PrintPosition("Created spawn position %d: org %f %f %f ang %f %f %f room %d (team flags: %s %s)", m_SpawnPositions[last], last);
	}
}

QVec3& CEntityManager::GetRandomSpawnOrigin(QVec3& out) {
	// The last position is never chosen.
	const i32 index = m_nSpawnPositions < 3 ? 0 : Random() % (m_nSpawnPositions - 1);
	return out = m_SpawnPositions[index].origin;
}

i32 CEntityManager::PickSpawnPosition(CEntity* entity) {
	if (m_nSpawnPositions == 1) {
		return 0;
	}
	if (g_developer) {
		gm->DPrintf("Picking spawn position for '%s' (team %d gamemode %d)", entity->GetPrintName(), -1, g_gamemode.Int());
	}
	return ChooseSpawnPosition(entity, entity->origin, 0);
}

// Whether another entity is in the way at that place, and which one.
static bool IsOccupied(CEntity* entity, const QVec3& place, TraceResult& found) {
	g_pEM->Trace(&found, entity, ET_MONSTER, &place, &place, entity->GetLocalBox(), 0);
	return found.allSolid || found.startSolid;
}

// The free position farthest from the point, or the last occupied one when none is free.
i32 CEntityManager::ChooseSpawnPosition(CEntity* entity, const QVec3& point, u32 exclusionMask) {
	i32 best = -1, occupied = -1;
	f32 bestDistance = -1;
	for (i32 i = 0; i < m_nSpawnPositions; i++) {
		const TSpawnPosition& position = m_SpawnPositions[i];
		if (position.flags & exclusionMask) {
			if (g_developer) {
				gm->DPrintf("%08X & %08X : Spawn position %d skipped, not allowed to spawn here", position.flags, exclusionMask, i);
			}
			continue;
		}
		TraceResult found;
		if (IsOccupied(entity, position.origin, found)) {
			occupied = i;
			continue;
		}
		const f32 distance = VectorLengthSquared(position.origin - point);
		if (distance > bestDistance) {
			best = i;
			bestDistance = distance;
		}
	}
	if (best == -1 && g_developer) {
		gm->DPrintf("%s", occupied != -1 ? "Spawning to occupied position and possibly telefragging someone"
		                                 : "Choosing any position - can't find the furthest(0 is fine)");
	}
	const i32 chosen = best != -1 ? best : occupied != -1 ? occupied : 0;
	if (g_developer) {
		PrintPosition("Selected spawn position %d, at %f %f %f with %f %f %f in room %d (team flags: %s %s)", m_SpawnPositions[chosen],
		              chosen);
	}
	return chosen;
}

// The entity where the level's script wants the creature to appear, or null.
static CEntity* GetScriptedPlace(CEntity* entity) {
	const TText name = CLuaScript::GetSpawnPosition(entity);
	CEntity* place = *name.text ? g_pEM->GetEntityAt(g_pEM->FindEntityIndexByName(name.text)) : nullptr;
	if (place && g_developer) {
		gm->DPrintf("Selected lua spawn position %s", name.text);
	}
	return place;
}

// Kills whoever stands where the entity appears.
static void Telefrag(CEntity* entity) {
	static constexpr i32 MEANS = i32(MOD_HAZARDOUS_ENVIRONMENT) | MODF_DISMEMBER;
	TraceResult found;
	const QVec3 place = entity->origin;
	CEntity* victim = IsOccupied(entity, place, found) ? g_pEM->GetEntityAt(found.entity) : nullptr;
	if (victim) {
		victim->Send(NewDamage(NO_ENTITY, entity->dwNumber, -1, MEANS));
	}
}

static constexpr u32 FORMER_LIFE = 0x30000; // flags for clients and others that end with a new life

void CEntityManager::SpawnMonster(CEntity* entity) {
	if (g_developer) {
		gm->DPrintf("CEntityManager::SpawnMonster");
	}
	if (const CEntity* place = GetScriptedPlace(entity)) {
		entity->SetPosition(place->origin, place->angles, place->room);
	} else {
		const i32 index = PickSpawnPosition(entity);
		const TSpawnPosition& position = m_SpawnPositions[index];
		if (g_developer) {
			gm->DPrintf("Selected random spawn position %d", index);
			PrintPosition("Properties: org %f %f %f ang %f %f %f room %d (team flags: %s %s)", position);
		}
		entity->SetPosition(position.origin, position.angles, position.room);
	}
	if (!(entity->m_dwState & ESB_SPECTATOR)) {
		Telefrag(entity);
	}
	entity->Revive();
	for (i32 effect : {ENTITY_FX_CODE_ENDED, ENTITY_FX_NEW_LIFE, ENTITY_FX_CHANGED}) {
		entity->SendEffect(effect, -1);
	}
	entity->dwFlags &= ~FORMER_LIFE;
	entity->RescanTriggers();
}
