// The managers that live as long as a level: making them for a new level or a saved game, and deleting them.
#include "game/level/level_managers.h"

#include "engine/game_import.h"
#include "game/ai/ai_manager.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/game_cvars.h"
#include "game/core/level_state.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/script_cache.h"
#include "game/creatures/player/statis_manager.h"
#include "game/editors/entities/entity_editor.h"
#include "game/effects/effects_manager.h"
#include "game/effects/flame.h"
#include "game/effects/monster_sounds.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entry/module.h"
#include "game/physics/files/physic_loader_cache.h"
#include "game/physics/forces/force_field.h"
#include "game/physics/forces/telekinetic_storm.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/world/stepper.h"
#include "game/scripting/lua/lua_script.h"
#include "game/scripting/sm_vars.h"
#include "game/weapons/weapon.h"

// LevelEnd has deleted the last level's managers. Something is left to replace only after a failed start.
template <class T>
static void MakeNew(T*& manager) {
	DeleteObject(manager);
	manager = MakeObject<T>(TAG_LEVEL);
}

// Makes everything that doesn't depend on the level's entities. Later parts need the earlier ones.
void MakeFirstManagers() {
	CTelekineticStorm::ReadSettings();
	MakeNew(g_pStatisManager);
	im->Checkpoint("BEGIN SpawnEntities");
	CMonsterSounds::Initialize();
	im->Checkpoint("after CMonsterSounds::Initialize()");
	CFlame::Initialize();
	im->Checkpoint("after CFlame::Initialize()");
	CreatePhysic();
	CPhysic::InitializePhysicSounds();
	im->Checkpoint("after CPhysic::InitializePhysicSounds()");
	SetDifficultyLevel(game_difficulty_level.Int());
	Create_AI();
	im->Checkpoint("after Create_AI()");
	for (CNodeStorage* nodes : {g_pGroundNodes, g_pFlyNodes}) {
		if (nodes) {
			nodes->LoadLevelGraph();
		}
	}
	im->Checkpoint("after nodes->LoadStorage()");
	CForceField::ReadScript();
}

// Makes what the entities need.
void MakeLevelServices(CEntityManager& em) {
	em.m_pTemplates = std::make_unique<TTemplateCache>();
	CWeapon::ClearFireLead();
	im->Checkpoint("after CWeapon::ClearFireLead()");
	MakeNew(g_pEffMgr);
	im->Checkpoint("after NEW_L CEffectsManager");
	MakeNew(g_pLuaScript);
	im->Checkpoint("after NEW_L CLuaScript");
	if (g_pLuaScript) {
		g_pLuaScript->Init();
	}
	im->Checkpoint("after g_pLuaScript->Init()");
	if (g_pLuaScript) {
		g_pLuaScript->RegFuncInLua();
	}
	im->Checkpoint("after g_pLuaScript->RegFuncInLua");
	MakeNew(g_pSMVars);
	im->Checkpoint("after NEW_L CSMVars");
	if (g_pPhysicLoaderCache) {
		g_pPhysicLoaderCache->Clear();
	}
	DeleteEntityEditor();
	im->Checkpoint("after DeleteEntityEditor");
	FlushEntities();
	im->Checkpoint("after FlushEntities");
	MakeNew(g_pMonsterSoundProfiles);
	im->Checkpoint("after NEW CMonsterSoundProfileManager");
}

// Makes everything that the start of a level would have made. Each part then loads itself from the save.
void MakeLoadedManagers(bool hasForceField) {
	if (hasForceField) {
		MakeNew(g_pForceField);
	}
	g_ScriptCache.Clear();
	CTelekineticStorm::ReadSettings();
	DeleteEntityEditor();
	g_pEM->m_bStartScene = false;
	g_pEM->ReadServerConfig();
	MakeNew(g_pEffMgr);
	if (g_pEffMgr) {
		g_pEffMgr->Init();
		g_pEffMgr->PrecacheEffects(GetMapName(), nullptr);
	}
	MakeNew(g_pStatisManager);
	CPhysic::InitializePhysicSounds();
	CMonsterSounds::Initialize();
	CFlame::Initialize();
	MakeNew(g_pLuaScript);
	if (g_pLuaScript) {
		g_pLuaScript->Init();
	}
	MakeNew(g_pSMVars);
	MakeNew(g_pMonsterSoundProfiles);
}

// The script state holds the values of the script variables, and deletes everything that depends on it.
void DeleteScriptManagers() {
	DeleteObject(g_pLuaScript);
	DeleteObject(g_pSMVars);
	DeleteObject(g_pEffMgr);
}
