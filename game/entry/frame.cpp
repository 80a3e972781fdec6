// What the host calls in every frame, and when the game pauses.
//
// A frame runs in this order:
// 1. the clock, then the state machines written as texts
// 2. the mission's end and timer, then the events that wait for the entity manager
// 3. the choice of the entities that run: those that players see, the soldiers, and those that something has happened to
//    (frame_gather.cpp)
// 4. the poses of all models at once, then the squads' plans and the soldiers' senses (ai_frame.cpp)
// 5. each chosen entity: its events, its animation, its Update (frame_pass.cpp)
// 6. the shots that were fired, then the state machines and timers written in Lua
// 7. physics, which the host starts with a call of its own: PhysicFrame
#include "engine/game_import.h"
#include "engine/render.h"
#include "engine/text.h"
#include "game/ai/ai_manager.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/tai_debugger.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/level_state.h"
#include "game/core/must.h"
#include "game/creatures/player/player.h"
#include "game/editors/entities/entity_editor.h"
#include "game/editors/navigation/node_editor.h"
#include "game/editors/physics/physic_editor.h"
#include "game/entities/manager/entity_list_check.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entry/module.h"
#include "game/physics/forces/force_field.h"
#include "game/physics/library/error.h"
#include "game/physics/library/world.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/shadows/physic_shadow.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/stepper.h"
#include "game/scripting/lua/lua_script.h"
#include "game/scripting/text_machines/sm_scheduler.h"

static constexpr f32 AUTOSAVE_DELAY = 1.0f;     // seconds after a level's start
static constexpr i32 PRINT_STEP_STATISTICS = 8; // bit of game_physic_disable_update
static constexpr u32 DEBUG_PATH_COLOUR = 0xFFFF0000;

// Asks the host to save shortly after the level's start, if it wants such saves.
static void RequestAutosave() {
	if (g_bAutosaveRequested || g_pSysTimer->f - g_fLevelStartTime <= AUTOSAVE_DELAY) {
		return;
	}
	if (g_stickyclient && g_autosave) {
		gm->pConsole->SetVariableInt("g_need2autosave", 1);
	}
	g_bAutosaveRequested = true;
}

static void PrintStepStatistics() {
	TPhysicStepStats stats;
	if (!(game_physic_disable_update.Int() & PRINT_STEP_STATISTICS) || !g_pPhysicThread || !g_pPhysicThread->GetStepStats(&stats)) {
		return;
	}
	const f64 steps = u32(stats.steps);
	char line[256];
	FormatText(line, sizeof line, "cmn: %f(%f);  cld: %f(%f);  wrd: %f(%f);  cnt: %d; spf: %d; (%f); %d %d", stats.totalTime,
	           stats.totalTime / steps, stats.collideTime, stats.collideTime / steps, stats.worldTime, stats.worldTime / steps,
	           stats.contacts, stats.steps, u32(stats.contacts) / steps, physics::dWorldGetEnabledBodyCount(g_pPhysicThread->m_pWorld),
	           physics::dWorldGetActiveGeomCount(g_pPhysicThread->m_pWorld));
	gm->Printf("%s", line);
	physics::dLog("%s", line);
}

// Checks the lists and links of entities, bodies and joints after each frame of a test.
static void CheckWhole() {
	if (!StopsWhenBroken()) {
		return;
	}
	MUST(AreEntityListsWhole(*g_pEM));
	if (g_pPhysicThread && g_pPhysicThread->m_pWorld) {
		physics::dWorldCheck(g_pPhysicThread->m_pWorld);
	}
}

void GameFrame() {
	// Both are missing only when there was no memory to start the game.
	if (!g_pSysTimer || !g_pEM) {
		return;
	}
	RequestAutosave();
	gm->ProfileBegin("SERVER: GameFrame");
	g_pSysTimer->Update(0);
	if (g_pEM->IsPausedMP()) {
		g_nPausedTime += g_pSysTimer->dt;
	}
	if (g_pSMScheduler) {
		g_pSMScheduler->Update();
	}
	g_pEM->Think();
	CPhysic::ExpireHitEffects();
	PrintStepStatistics();
	if (g_pLuaScript) {
		g_pLuaScript->Update();
	}
	gm->ProfileEnd();
	CheckWhole();
}

void PhysicFrame() {
	gm->ProfileBegin("PhysicFrame");
	if (g_pForceField) {
		g_pForceField->WakeBlown();
	}
	if (g_pPhysicThread) {
		g_pPhysicThread->Frame();
	}
	gm->ProfileEnd();
}

void PauseGame() {
	if (g_pSysTimer) {
		g_pSysTimer->Pause();
	}
	PauseAI();
	if (g_pPhysicThread) {
		g_pPhysicThread->Pause();
	}
}

void ResumeGame() {
	if (g_pSysTimer) {
		g_pSysTimer->Resume();
	}
	if (!g_bAIHeld) {
		ContinueAI();
	}
	if (sv_localhost && g_pPhysicThread) {
		g_pPhysicThread->Continue();
	}
	if (!g_bLevelStarted && g_pSysTimer) {
		g_fLevelStartTime = g_pSysTimer->f;
	}
	g_bLevelStarted = true;
	if (g_pLuaScript) {
		g_pLuaScript->OnLevelStart();
	}
}

void FinishVideo() {
	gm->pInput->SetInputMode(0);
	if (g_level_start_video) {
		g_level_start_video.Record()->SetInt(0);
	}
	CLuaScript::OnFinishVideo();
}

void SetPhysicThreadRunning(bool running) {
	if (g_pPhysicThread) {
		g_pPhysicThread->Start(!running);
	}
	if (g_pEM) {
		g_pEM->UpdateRoomActivation();
	}
}

// --- Debug drawing

static void DumpPlayerWeapons() {
	CEntity* player = g_pEM->GetLocalPlayer();
	if (player && game_print_player_wpn_info && player->m_dwType == ET_PLAYER) {
		static_cast<CPlayer*>(player)->DumpWeapons();
	}
}

static void DrawShadows() {
	if (!game_physic_draw_shadow) {
		return;
	}
	const i32 wanted = game_debug_entity_id.Int();
	for (CEntity* entity : g_pEM->m_Entities) {
		CPhysicShadow* shadow = entity->GetMover();
		if (shadow && (entity->m_dwType & u32(game_debugentitiesfilter.Int())) && (wanted == -1 || wanted == entity->dwNumber)) {
			shadow->DebugDraw();
		}
	}
}

static void DrawPhysics() {
	if (!g_pPhysicThread) {
		return;
	}
	if (game_physic_draw_collision) {
		g_pPhysicThread->DrawSpace();
	}
	if (game_physic_draw_constructions) {
		g_pPhysicThread->DrawConstructions();
	}
	if (game_physic_debug_print_body) {
		g_pPhysicThread->DebugDump();
		g_pPhysicThread->DebugRender();
	}
	if (game_physic_draw_active_aabb) {
		g_pPhysicThread->DrawWorldBounds();
	}
}

static void DrawAI() {
	if (!g_pAIManager || !ai_drawdbginfo) {
		return;
	}
	if (nd_nodeeditor && g_pNodeEditor) {
		g_pNodeEditor->Render();
	} else {
		for (CNodeStorage* nodes : {g_pGroundNodes, g_pFlyNodes}) {
			if (nodes) {
				nodes->Render();
			}
		}
	}
	if (g_pDebugPath) {
		g_pDebugPath->Print(DEBUG_PATH_COLOUR);
	}
	if (g_pTAIDebugger) {
		g_pTAIDebugger->Render();
	}
	g_pAIManager->Render();
}

void CustomRender() {
	gm->ProfileBegin("CustomRender");
	// The physics world exists as long as the level.
	if (g_pPhysicThread) {
		g_pEM->DrawDebugStats();
		if (g_pPhysicEditor) {
			g_pPhysicEditor->Frame();
		}
		g_pEM->DumpRooms();
		CPhysic::DrawDebugLines();
		DumpPlayerWeapons();
		DrawShadows();
		DrawPhysics();
		if (game_debug_ef_showstat) {
			g_pEM->DrawClientFilterStats();
		}
		if (g_pEntityEditor) {
			g_pEntityEditor->Draw();
		}
		DrawAI();
	}
	gm->ProfileEnd();
}
