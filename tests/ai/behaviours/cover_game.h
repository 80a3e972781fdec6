// A soldier with a submachine gun at a cover chosen by the test, and an unarmed enemy beyond it.
#pragma once

#include "engine/model.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior.h"
#include "game/core/ai_timer.h"
#include "game/core/events/event_names.h"
#include "game/weapons/weapon.h"
#include "tests/ai/navigation/path_game.h"
#include "tests/ai/squads/squad_game.h"

struct CoverGame : SquadGame {
	static constexpr f32 AWAY = 15000;
	static constexpr char FLOOR[] = "box -100000 -500 -100000  100000 0 100000\n";

	// The cover faces the enemy. It is at the soldier's place, or beside it by this distance.
	explicit CoverGame(u32 tacticFlags, const std::string& solids = "", f32 beside = 0)
		: SquadGame({{0}, {AWAY, "rebel"}}, "", (FLOOR + solids).c_str()), soldier(*actors[0]), enemy(*actors[1]) {
		SquadOf(0).Suspend();
		SquadOf(1).Suspend();
		g_pGroundNodes->ReleaseUsers();
		PathGame::Draw({{0, 300, beside}, {-500, 300, 0}, {AWAY, 300, 0}, {0, 300, -3000}, {0, 300, beside > 0 ? beside / 2 : 1500}},
		               {{0, 4}, {1, 3}, {1, 4}, {2, 4}, {3, 1}, {4, 0}, {4, 1}, {4, 2}});
		PathGame::MakeRoom();
		REQUIRE(g_pGroundNodes->AllocateTactics(1));
		TNavNode& cover = g_pGroundNodes->nodes[0];
		cover.flags |= NNF_COVER;
		cover.tactics = &GetTactic();
		cover.tacticCount = 1;
		GetTactic() = {{1, 0, 0}, 1500, tacticFlags | NTF_ANGLE_45, 0};
		g_pGroundNodes->IndexNodes(false);
		g_pGroundNodes->RestoreUsers();
		for (const char* line : {"bodytype humanlike", "allowduck on", "addweapon mp40"}) {
			soldier.Send(NewEventFromLine(line));
		}
		enemy.SetMaxHitPoints(1'000'000);
		enemy.m_fHealth = 1'000'000;
		for (CActor* actor : actors) {
			actor->AIC_WakeUp();
		}
		RunFrames(50);
		Meet();
	}
	static TNavTactic& GetTactic() { return g_pGroundNodes->tactics[0]; }
	void Meet() {
		CTAIMaster& squad = SquadOf(0);
		const i32 slot = squad.AddEnemy(soldier.m_nMasterSlot, &enemy, 90);
		soldier.SetEnemy(&squad.m_Enemies[slot], slot);
		RunFrames(10);
	}
	void Order(const char* line) {
		REQUIRE(soldier.AIT_SetBehavior(-1, line));
		RunFrames(3);
	}
	// Plays until the test is true, for at most that many seconds.
	template <class Test>
	bool PlayUntil(f32 seconds, Test holds) {
		const i32 frames = i32(seconds * 50);
		for (i32 i = 0; i < frames; i++) {
			RunFrames(1);
			if (holds()) {
				return true;
			}
		}
		return false;
	}
	std::string Playing() const { return soldier.m_pModel->GetAnimationName(i32(soldier.channels[0].animation)); }
	i32 Loaded() const { return soldier.GetCurrentWeapon() ? soldier.GetCurrentWeapon()->GetAmmo() : -1; }

	CActor &soldier, &enemy;
};
