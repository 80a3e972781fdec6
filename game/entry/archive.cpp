// Saves and loads the game. The order below is that of the file, and also the order of loading.
#include "engine/console.h"
#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/ai/ai_manager.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/ai_timer.h"
#include "game/core/game_clock.h"
#include "game/core/level_memory.h"
#include "game/core/level_state.h"
#include "game/core/random.h"
#include "game/creatures/player/player.h"
#include "game/creatures/player/slow_motion.h"
#include "game/creatures/player/statis_manager.h"
#include "game/editors/navigation/node_editor.h"
#include "game/effects/monster_sounds.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/saved_animation.h"
#include "game/entry/module.h"
#include "game/level/level_managers.h"
#include "game/objects/doors/door_ex.h"
#include "game/objects/items/item_groups.h"
#include "game/physics/forces/force_field.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/world/stepper.h"
#include "game/scripting/lua/lua_script.h"
#include "game/scripting/sm_vars.h"
#include "game/scripting/text_machines/sm_scheduler.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_manager.h"

// A manager that couldn't be made for lack of memory is skipped.
template <auto& manager>
static void ArchiveManager(CMedia& media) {
	if (manager) {
		manager->Archive(media);
	}
}

void ArchiveGame(CMedia* media) {
	if (!g_pEM) {
		gm->Error(1, "No game can be saved or loaded without an entity manager");
		media->failed = true;
		return;
	}
	media->ArchiveParts({
		[](CMedia& stream) { stream.Mark("GAME"); },
		[](CMedia& stream) {
			if (!stream.saving) {
				EndRunningLevel();
			}
		},
		CPhysicThread::LoadStage1,
		ArchiveLevelState,
	});
	bool hasForceField = g_pForceField;
	media->Archive(hasForceField);
	if (!media->saving && !media->failed) {
		MakeLoadedManagers(hasForceField);
		g_LevelMemory.BeginLevel();
	}
	media->ArchiveParts({
		ArchiveManager<g_pLuaScript>,
		ArchiveManager<g_pMonsterSoundProfiles>,
		[](CMedia& stream) { g_pEM->External(stream); },
		ArchiveManager<g_pSMVars>,
		ArchiveManager<g_pSMScheduler>,
		ArchiveManager<g_pWeaponMgr>,
		ArchiveManager<g_pStatisManager>,
	});
	if (hasForceField && !media->failed) {
		ArchiveManager<g_pForceField>(*media);
	}
	// Older saves end at one of these parts, and still load because a new one only ever goes to the end of the list.
	media->ArchiveLaterParts({
		CPlayer::ArchiveShocks,
		CNodeStorage::ArchiveClaims,
		CPlayer::ArchiveQuickActions,
		CWeapon::ArchiveMoments,
		ArchiveMissedAnimations,
		ArchiveSlowMotion,
		CPhysicThread::ArchiveIds,
		CPlayer::ArchivePullers,
		CDoorEx::ArchivePaces,
		CStatisManager::ArchivePending,
		CWeapon::ArchiveShotShapes,
		CMonsterSounds::ArchiveTimes,
		CPlayer::ArchiveViewModes,
		CAIManager::ArchiveLater,
		CMonster::ArchiveTransitions,
		CMonster::ArchiveLostWeapons,
		CAIManager::ArchiveOrders,
		ArchiveManager<g_pItemGroupeStorage>,
		ArchiveAIHold,
		CNodeEditor::ArchiveMarker,
		ArchiveClockWraps,
		CMonster::ArchiveMoments,
		CPlayer::ArchiveGameItems,
		CAIManager::ArchiveTimes,
		CMonster::ArchiveKillers,
		CEntityManager::ArchiveLasting,
		CMonster::ArchiveLiftSpeeds,
	});
	media->Forget([] { SeedRandom(GetGameTime().ToClock()); });
	// An autosave, which nobody has asked for, leaves the game as it is.
	if (gm->pConsole->GetVariableInt("g_need2autosave") == 0) {
		media->ForgetUnsaved();
	}
	// The time until the next autosave counts from the next resume.
	g_bLevelStarted = false;
	if (!media->saving) {
		g_bAutosaveRequested = false;
	}
}
