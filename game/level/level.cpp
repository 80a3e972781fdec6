// Starts and ends levels.
#include <utility>

#include "engine/console.h"
#include "engine/game_import.h"
#include "engine/text.h"
#include "game/ai/ai_manager.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/ai_timer.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/level_memory.h"
#include "game/core/level_state.h"
#include "game/core/random.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/script_cache.h"
#include "game/creatures/player/statis_manager.h"
#include "game/editors/entities/entity_editor.h"
#include "game/effects/flame.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entry/module.h"
#include "game/level/level_managers.h"
#include "game/objects/items/item_groups.h"
#include "game/physics/files/physic_loader_cache.h"
#include "game/physics/forces/force_field.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/world/stepper.h"
#include "game/scripting/lua/lua_script.h"
#include "game/scripting/text_machines/sm_scheduler.h"
#include "game/weapons/weapon.h"

static void NoteStartScene() {
	g_pEM->m_bStartScene = EqualNoCase(GetMapName(), g_startscene.Text());
}

// Names and timers of scripts end with their level.
static void ForgetLastLevel() {
	g_ScriptCache.Clear();
	if (g_pSMScheduler) {
		g_pSMScheduler->DeleteAllTimers();
	}
}

// After some days a float can no longer tell one frame from the next, and soldiers would hardly move. A part of the time is
// kept, so that random numbers differ from level to level.
static void SetOldClockBack() {
	static constexpr u32 DAY = 24 * 60 * 60, LEFT = 100000;
	if (GetGameMoment() < DAY) {
		return;
	}
	SetGameTime(g_pSysTimer->t % LEFT);
	ResetAITimer();
	g_pEM->m_fMissionNextSend = 0;
}

static void BeginLevelTime() {
	g_bLevelStarted = g_bAutosaveRequested = false;
	g_fLevelStartTime = g_pSysTimer->f;
	// 2 means a save that somebody has asked for.
	if (gm->pConsole->GetVariableInt("g_need2autosave") != 2) {
		gm->pConsole->SetVariableInt("g_need2autosave", 0);
	}
}

void SpawnEntities(const char* level, const char* folder, const char* mapFile) {
	if (!g_pEM) {
		gm->Error(1, "No level can start without an entity manager");
		return;
	}
	if (!level && !folder) {
		SetMapName(mapFile);
		NoteStartScene();
		g_pEM->PrecacheLevel();
		return;
	}
	EndRunningLevel();
	SetOldClockBack();
	SeedRandom(GetGameTime().ToClock() + 1); // otherwise soldiers would wear the same in the first level of every game
	SetLevelNames(level, folder, mapFile);
	ForgetLastLevel();
	NoteStartScene();
	MakeFirstManagers();
	const i32 spawned = ParseSpawnPoints();
	im->Checkpoint("END SpawnEntities");
	if (g_pForceField) {
		g_pForceField->BindEntities();
	}
	if (g_pGroundNodes) {
		g_pGroundNodes->CheckDoorLinks();
	}
	BeginLevelTime();
	gm->DPrintf("Spawning entities for level %s from file %s", GetMapFileName(), GetMapName());
	gm->DPrintf("%d entities spawned", spawned);
}

void EndRunningLevel() {
	if (g_pPhysicThread || g_pStatisManager) {
		LevelEnd();
	}
}

static void EmptyLevel() {
	FlushEntities();
	if (g_pSMScheduler) {
		g_pSMScheduler->KillAllThreads();
	}
	g_bAIHeld = false;
}

void LevelEnd() {
	if (g_pEM) {
		g_pEM->SetMissionTimer(0, 0);
	}
	CForceField::Shutdown();
	if (g_pPhysicThread) {
		g_pPhysicThread->StopThread();
	}
	EmptyLevel();
	if (g_pItemGroupeStorage) {
		g_pItemGroupeStorage->Clear();
	}
	CLuaScript::OnLevelEnd();
	// A script may have made entities even now, and they need the physics world that is deleted next.
	if (g_pEM && g_pEM->GetEntityCount() > 0) {
		EmptyLevel();
	}
	DeleteEntityEditor();
	CAIManager::Shutdown();
	CFlame::ReleaseAll();
	CPhysic::ClearGlobalLists();
	DeleteObject(g_pPhysicThread);
	DeleteScriptManagers();
	DeleteObject(g_pStatisManager);
	CWeapon::ClearFireLead();
	if (g_pPhysicLoaderCache) {
		g_pPhysicLoaderCache->Clear();
	}
	g_LevelMemory.EndLevel();
	g_nPausedTime = 0;
}

// Only one stepper can exist at a time, and entities need theirs until they are deleted.
void CreatePhysic() {
	if (g_pPhysicThread) {
		FlushEntities();
		DeleteObject(g_pPhysicThread);
	}
	g_pPhysicThread = MakeObject<CPhysicThread>(TAG_LEVEL);
	im->Checkpoint("after CreatePhysic()");
}

IPhysicSurfaces* GetPhysicWorld() {
	return g_pPhysicThread ? g_pPhysicThread->m_pSurfaces : nullptr;
}
