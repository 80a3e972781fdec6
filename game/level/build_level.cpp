// Builds a level: its services, scripts and map objects, and the connections between them.
#include <algorithm>
#include <cstring>

#include "engine/file_system.h"
#include "engine/game_import.h"
#include "engine/level_info.h"
#include "engine/model.h"
#include "engine/resources.h"
#include "engine/world.h"
#include "game/ai/ai_manager.h"
#include "game/core/bits.h"
#include "game/core/game_cvars.h"
#include "game/core/level_memory.h"
#include "game/core/level_state.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/player/statis_manager.h"
#include "game/effects/effects_manager.h"
#include "game/effects/sound_cache.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/level/level_managers.h"
#include "game/objects/items/item_helpers.h"
#include "game/physics/files/physic_loader_cache.h"
#include "game/physics/objects/base/physic_pool.h"
#include "game/physics/shadows/common_shadow.h"
#include "game/physics/systems/physic_system.h"
#include "game/physics/world/physic_geom.h"
#include "game/physics/world/stepper.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/limits.h"
#include "game/weapons/weapon.h"

static constexpr i32 SINGLE_PLAYER = 0, SCENARIOS = 2; // values of g_gamemode

static constexpr char AFTER_FILE[] = "after g_pLuaScript->RunFile('%s')";

static void RunGameScript(const char* file) {
	if (g_pLuaScript) {
		g_pLuaScript->RunFile(file);
	}
	im->Checkpoint(AFTER_FILE, file);
}

// All scripts of a level are optional. The format gives the file's name, and the checkpoint's text is a format for that
// name.
template <class... Words>
static void RunLevelScript(const char* checkpoint, const char* format, Words... words) {
	static constexpr i32 ANYWHERE = 3;
	char file[1024];
	FormatText(file, sizeof file, format, words...);
	if (g_pLuaScript && gm->pFS->Exists(file, ANYWHERE)) {
		g_pLuaScript->RunFile(file);
	}
	im->Checkpoint(checkpoint, file);
}

static void InitPortals(CEntityManager& em) {
	em.m_nPortals = gm->pWorld->GetPortalCount();
	em.m_pPortalCounters = std::make_unique<i32[]>(size_t(em.m_nPortals));
	std::fill_n(em.m_pPortalCounters.get(), em.m_nPortals, -1);
}

static void PrepareWorld(CEntityManager& em) {
	em.m_nTriggerPairs = 0;
	im->AllocatedInTag(TAG_LEVEL);
	im->Checkpoint("after im->AllocatedInTag( CMM_SV_LEVEL_TAG )");
	InitPortals(em);
	im->Checkpoint("after init portals");
	InitializeAllRooms();
	im->Checkpoint("after InitializeAllRooms");
	if (g_pEffMgr) {
		g_pEffMgr->Init();
	}
	im->Checkpoint("after g_pEffMgr->Init");
	if (g_pEffMgr) {
		g_pEffMgr->PrecacheEffects(GetMapName(), nullptr);
	}
	im->Checkpoint("after g_pEffMgr->PrecacheEffects");
	if (!g_pPhysicPool) {
		g_pPhysicPool = MakeObject<CPhysicPool>(TAG_LEVEL);
	}
	if (g_pPhysicPool) {
		g_pPhysicPool->AllocateEntities();
	}
	im->Checkpoint("after GetPhysicPool()->AllocateEntities()");
	if (!em.m_bStartScene) {
		if (g_pStatisManager) {
			g_pStatisManager->AllocateBullets();
		}
		im->Checkpoint("after GetStatis()->AllocateBullets()");
	}
}

static i32 ReadMapObjects(CEntityManager& em) {
	i32 created = 0;
	for (i32 i = 0; IModel* object = gm->pWorld->GetLevelObject(i); i++) {
		if (const char* text = object->GetPropertyText()) {
			CScript settings(text);
			created += em.ParseMapObject(settings, object);
		}
	}
	im->Checkpoint("after create entities");
	return created;
}

// Scripts may make entities too. Those of the "obj" scripts come before the map's.
static i32 CreateEntities(CEntityManager& em) {
	const char* folder = GetMapDirectory();
	const char* map = GetMapName();
	RunLevelScript(AFTER_FILE, "%s/lua/init.lua", folder);
	RunLevelScript(AFTER_FILE, "%s/lua/%s_obj.lua", folder, map);
	const char* scenario = gm->GetLevelInfo()->scenario;
	if (g_gamemode.Int() == SINGLE_PLAYER) {
		RunGameScript("scripts/emotion_system.lua");
		RunGameScript("scripts/rpg_system.lua");
	} else if (*scenario) {
		RunLevelScript(AFTER_FILE, "%s/lua/%s_obj_%s.lua", folder, map, scenario);
	}
	const i32 created = ReadMapObjects(em);
	RunLevelScript(AFTER_FILE, "%s/lua/%s_snd.lua", folder, map);
	return created;
}

static void InitSpawnPositions(CEntityManager& em) {
	if (em.m_nSpawnPositions == 0) {
		static const char WARNING[] = "WARNING: spawn positions not found, using defaults";
		gm->Printf("%s", WARNING);
		gm->DPrintf("%s", WARNING);
		em.m_SpawnPositions[0] = {{0, 0, 0}, {}, 0, 0};
		em.m_SpawnPositions[1] = {{0, 10000, 0}, {}, 0, 0};
		em.m_nSpawnPositions = 2;
	}
	im->Checkpoint("after init spawn positions");
}

static void FinishEntities(CEntityManager& em) {
	for (CEntity* entity : em.m_Entities) {
		entity->PostInitialize();
		g_nCreatedEntities[LowestSetBit(entity->m_dwType)]++;
	}
	for (i32 room = 0; room < em.m_nRooms; room++) {
		em.m_Boxes.Sort(room);
	}
	CPhysicSystem::RegisterConstructionJoints();
	im->Checkpoint("after PostInitialize of all entities");
	im->AllocatedInTag(TAG_LEVEL);
	CCommonShadow::OptimizeLinked();
	im->Checkpoint("after CCommonShadow::OptimizeLinked");
}

static void PrintUsage(CEntityManager& em) {
	gm->DPrintf("%s", "");
	gm->DPrintf("TriggerBuffer usage: %f %% ( %d pairs )", em.m_nTriggerPairs * 100.0 / MAX_ENTITIES, em.m_nTriggerPairs);
	gm->DPrintf("%s", "");
	em.DumpEntityStatistics();
}

static void RunMainScripts() {
	RunLevelScript("after if( g_pLuaScript->RunFile( '%s' ) )", "%s/lua/main.lua", GetMapDirectory());
	if (g_gamemode.Int() != SCENARIOS) {
		return;
	}
	const LevelInfo* level = gm->GetLevelInfo();
	if (*level->scenario) {
		RunLevelScript(AFTER_FILE, "%s/lua/main_%s.lua", GetMapDirectory(), level->scenario);
	}
	if (*level->extraScript && g_pLuaScript) {
		g_pLuaScript->RunFile(level->extraScript);
	}
}

i32 ParseSpawnPoints() {
	CEntityManager& em = *g_pEM;
	g_bBuildingLevel = true;
	em.ReadServerConfig(); // before the level's memory, because it outlives the level
	g_LevelMemory.BeginLevel();
	im->Checkpoint("BEGIN ParseSpawnPoints");
	MakeLevelServices(em);
	PrepareWorld(em);
	const i32 created = sv_localhost ? CreateEntities(em) : 0;
	LinkTriggers();
	im->Checkpoint("after LinkTriggers");
	InitSpawnPositions(em);
	// Portals that no door controls stay open.
	std::replace(em.m_pPortalCounters.get(), em.m_pPortalCounters.get() + em.m_nPortals, -1, 1);
	CLimits::Init();
	im->Checkpoint("after CLimits::Init");
	if (g_pAIManager) {
		g_pAIManager->InitializeLevel();
	}
	im->Checkpoint("after g_pAIManager->InitializeLevel");

	FinishEntities(em);
	PrintUsage(em);
	em.BroadcastEvent(NewEvent(ET_RescanActivators), ET_RESCANACTIVATORS);
	g_bBuildingLevel = false;
	im->Checkpoint("after BroadcastEvent( pEv, ET_RESCANACTIVATORS )");
	if (g_pLuaScript) {
		g_pLuaScript->CreateNameTable();
	}
	im->Checkpoint("after g_pLuaScript->CreateNameTable()");
	if (sv_localhost) {
		RunMainScripts();
	}
	if (g_pPhysicPool) {
		g_pPhysicPool->InitializePools();
	}
	im->Checkpoint("after GetPhysicPool()->InitializePools()");
	em.DumpEntityStatistics();
	im->Checkpoint("END ParseSpawnPoints");
	em.ReadDoorSounds();
	PhysicMakeWaitingGeoms();
	if (g_pPhysicThread) {
		g_pPhysicThread->LevelStartSteps();
	}
	em.m_pTemplates.reset();
	em.m_bPausedMP = false;
	return created;
}

// "areas/" followed by the map's name, or only the folder when that would be too long.
static void MakeItemsFolder(char (&out)[128]) {
	if (FormatText(out, sizeof out, "areas/%s", GetMapName()) == sizeof out - 1) {
		CopyText(out, "areas/");
	}
}

void CEntityManager::PrecacheLevel() {
	g_CommonSoundCache.Clear();
	g_WeaponSoundCache.Clear();
	gm->pCM->SetPrecacheMode(true);
	GM_PrecacheFXSounds();
	im->Checkpoint("after GM_PrecacheFXSounds");
	CWeapon::PrecacheWeaponry();
	im->Checkpoint("after CWeapon::PrecacheWeaponry");
	gm->pCM->SetPrecacheMode(false);
	char folder[128];
	MakeItemsFolder(folder);
	GM_LoadAndRegisterItemsTable(folder);
	im->Checkpoint("after GM_LoadAndRegisterItemsTable");
}
