// The start and the end of the game.
#include "engine/game_import.h"
#include "game/ai/ai_manager.h"
#include "game/console/game_commands.h"
#include "game/core/events/event_names.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/actor_move.h"
#include "game/creatures/player/player.h"
#include "game/editors/host_tools/editor_interface.h"
#include "game/editors/physics/physic_editor.h"
#include "game/effects/effects_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entry/module.h"
#include "game/objects/items/game_items_manager.h"
#include "game/objects/items/item_groups.h"
#include "game/objects/items/items_table.h"
#include "game/physics/files/physic_loader_cache.h"
#include "game/physics/library/error.h"
#include "game/scripting/lua/lua_script.h"
#include "game/scripting/sm_vars.h"
#include "game/scripting/text_machines/sm_scheduler.h"
#include "game/weapons/weapon_manager.h"

static constexpr size_t LEVEL_MEMORY = 64 << 20;
static constexpr i32 NORMAL_TAG = 1;
static constexpr i32 PHYSICS_BUILD = 80;

static void MakeWeaponManager() {
	g_pWeaponMgr = MakeObject<CWeaponManager>(TAG_PERMANENT);
	im->Checkpoint("after NEW CWeaponManager()");
	g_pGameExport->pWeaponManager = g_pWeaponMgr;
	if (g_pWeaponMgr) {
		g_pWeaponMgr->Initialize();
	}
	im->Checkpoint("after g_pWeaponMgr->Initialize()");
}

static void MakeItemManagers() {
	g_pItemsMgr = MakeObject<CGameItemsMgr>(TAG_PERMANENT);
	im->Checkpoint("after NEW CGameItemsMgr()");
	if (g_pItemsMgr) {
		g_pItemsMgr->Load();
	}
	g_pGameExport->pGameItems = g_pItemsMgr;
	im->Checkpoint("after g_pItemsMgr->Init()");
	g_pItemGroupeStorage = MakeObject<CItemGroupeStorage>(TAG_PERMANENT);
	im->Checkpoint("after NEW CItemGroupeStorage()");
	g_pItemstableMgr = MakeObject<CItemstableMgr>(TAG_PERMANENT);
	im->Checkpoint("after NEW CItemstableMgr( )");
	g_pGameExport->pItemsTable = g_pItemstableMgr;
}

// Makes the managers that live as long as the game. One that can't be made stays null, and all code copes with that.
void InitGame() {
	im->Checkpoint("BEGIN InitGame");
	im->AllocateTag(TAG_LEVEL, LEVEL_MEMORY, NORMAL_TAG, "server level tag");
	if (physics::dGetLibraryBuildId() != PHYSICS_BUILD) {
		gm->Error(2, "Error physic library compiler inconsistent to sv compiler");
	}
	im->Checkpoint("after im->AllocateTag");
	ImportHostCvars();

	g_pSysTimer = MakeObject<CSysTimer>(TAG_PERMANENT, gm->pClock);
	g_pPhysicLoaderCache = MakeObject<CPhysicLoaderCache>(TAG_LEVEL);
	im->Checkpoint("after NEW CSysTimer");
	g_pEventNames = MakeObject<EventNameRegistry>(TAG_PERMANENT);
	g_pGameExport->pEventNames = g_pEventNames;
	if (g_pEventNames) {
		RegisterEventKeywords(g_pEventNames);
	}
	im->Checkpoint("after register events");
	g_pSMScheduler = MakeObject<CSMScheduler>(TAG_PERMANENT);
	im->Checkpoint("after NEW CSMScheduler");
	g_pEM = MakeObject<CEntityManager>(TAG_PERMANENT);
	im->Checkpoint("after NEW CEntityManager");
	g_pGameExport->pEntityManager = g_pEM;
	g_pGameExport->GetPhysicWorld = GetPhysicWorld;
	MakeWeaponManager();
	MakeItemManagers();
	CPlayer::ForgetCarriedState();
	g_pEffMgr = nullptr;
	g_pActorMove = MakeObject<CActorMove>(TAG_PERMANENT);
	im->Checkpoint("after NEW CActorMove");
	InitializeAI();
	im->Checkpoint("after InitializeAI()");
	Cmd_RegisterGameCommands();
	im->Checkpoint("after Cmd_RegisterGameCommands()");
	g_pGameExport->pEntityEditor = &g_EntityEditorInterface;
	im->Checkpoint("END InitGame");
	gm->DPrintf("Game initialized");
}

void ShutdownGame() {
	EndRunningLevel();
	DeleteObject(g_pPhysicEditor);
	DeleteObject(g_pActorMove);
	DeleteObject(g_pEM);
	DeleteObject(g_pSMScheduler);
	DeleteObject(g_pSMVars);
	DeleteObject(g_pEventNames);
	ShutdownAI();
	DeleteObject(g_pSysTimer);
	DeleteObject(g_pLuaScript);
	DeleteObject(g_pEffMgr);
	DeleteObject(g_pWeaponMgr);
	g_pGameExport->pWeaponManager = nullptr;
	DeleteObject(g_pItemsMgr);
	g_pGameExport->pGameItems = nullptr;
	DeleteObject(g_pPhysicLoaderCache);
	DeleteObject(g_pItemGroupeStorage);
	DeleteObject(g_pItemstableMgr);
	gm->DPrintf("Game deinitialized");
}
