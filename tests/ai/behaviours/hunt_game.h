// An actor who runs a behaviour along a row of nodes, with an enemy at its end.
#pragma once

#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior_registry.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/tagged_memory.h"
#include "tests/ai/navigation/path_game.h"

struct Hunter : CActor {
	CEntity* enemy = nullptr;
	CEntity* AIR_GetEnemyPtr() override { return enemy; }
};

// Eight nodes in a line, with a hunter at the first and his enemy at the last. The test moves the hunter to the places that he heads for.
struct HuntGame : PathGame {
	static constexpr f32 STEP = 3000, BEGIN = -10500;

	Hunter hunter;
	CTAIMaster squad;
	CEntity& enemy = *Add(ET_CUSTOM, {BEGIN + 7 * STEP, 0, 0});
	CBehavior* attack = nullptr;

	explicit HuntGame(const std::string& solids = "") : PathGame(solids) {
		std::vector<QVec3> places;
		std::vector<Link> links;
		for (i32 i = 0; i < 8; i++) {
			places.push_back({BEGIN + f32(i) * STEP, 0, 0});
			for (i32 next : {i - 1, i + 1}) {
				if (next >= 0 && next < 8) {
					links.push_back({i, next});
				}
			}
		}
		places.push_back({0, 0, 9000}); // a graph needs some width to be indexed
		Draw(places, links);
		MakeRoom();
		ground.IndexNodes(false);
		InitBehaviorPools();
		g_fAITime = 10;
		hunter.dwNumber = 100;
		Place(hunter, places[0]);
		if (!hunter.m_pAttackBrain) {
			hunter.m_pAttackBrain = MakeObject<CAttackBrain>(TAG_LEVEL, &hunter);
		}
		hunter.m_LegsYaw.speed = 360;
		hunter.m_pMaster = &squad;
		hunter.m_nMasterSlot = squad.m_Friends.Take();
		squad.m_Friends[hunter.m_nMasterSlot].m_pActor = &hunter;
		hunter.m_nEnemyRecord = squad.m_Enemies.Take();
		hunter.enemy = &enemy;
		hunter.dwFlags &= ~EF_HIDDEN;
		hunter.m_dwMonsterFlags |= MNF_ON_GROUND;
		TellOfEnemy();
	}
	~HuntGame() {
		DeleteBehavior(attack);
		ReleaseBehaviorPools();
		DeleteObject(hunter.m_pAttackBrain);
		hunter.m_pMaster = nullptr;
	}

	void Place(CActor& actor, const QVec3& at) {
		actor.m_vFrameStartOrigin = actor.origin;
		actor.origin = at;
		actor.m_WorldBox = {at - QVec3{300, 0, 300}, at + QVec3{300, 1500, 300}};
		actor.m_dwState |= ESB_WORLD_BOX_VALID;
	}
	void TellOfEnemy() {
		CTAIEnemy& record = squad.m_Enemies[hunter.m_nEnemyRecord];
		record.m_vPos = hunter.m_EnemyMemory.vPosition = enemy.origin;
		hunter.m_EnemyMemory.pNode = ground.FindNode(enemy.origin);
		record.m_pNode = hunter.m_EnemyMemory.pNode;
		hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_SEEN;
		hunter.m_EnemyMemory.wFlags = 0x1;
	}
	// The result of the behaviour after at most that many seconds; 0 if it is still running.
	u32 Run(const char* line, i32 seconds) {
		CVarsContainer words;
		words.Tokenize(line);
		attack = CreateBehavior(FindBehaviorType(words.Get(0).GetString()), &hunter);
		attack->SetParametrs(words);
		return GoOn(seconds, attack->Begin());
	}
	u32 GoOn(i32 seconds, bool runs = true) {
		for (i32 frame = 0; runs && frame < seconds * 20; frame++) {
			g_nAIFrame++;
			g_fAITime += g_fAIFrameTime = 0.05f;
			runs = attack->Evaluate();
			Place(hunter, hunter.origin + Normalized(static_cast<CTAIBaseBehavior*>(attack)->m_vResultForce) * 250);
		}
		return runs ? 0 : attack->TakeResult();
	}
	f32 Walked() { return hunter.origin.x - BEGIN; }
};
