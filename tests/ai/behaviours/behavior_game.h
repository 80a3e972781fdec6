// An actor whose behaviours are run step by step by the test.
#pragma once

#include <string>

#include "engine/event_args.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/behaviours/behavior_registry.h"
#include "game/core/ai_timer.h"
#include "tests/scripting/lua/script_game.h"

struct BehaviorGame : ScriptGame {
	CActor& actor = static_cast<CActor&>(*g_pEM->Create(ET_ACTOR));

	BehaviorGame() {
		actor.SetName("guard", false);
		if (!actor.m_pAttackBrain) {
			actor.m_pAttackBrain = MakeObject<CAttackBrain>(TAG_LEVEL, &actor);
		}
		InitBehaviorPools();
		g_fAIMoment = g_fAITime = 1;
	}
	~BehaviorGame() {
		EndRoot();
		ReleaseBehaviorPools();
		DeleteObject(actor.m_pAttackBrain);
	}

	// Makes the line's behaviour the actor's root, and begins it.
	CBehavior& Start(const char* line) {
		EndRoot();
		CVarsContainer words;
		words.Tokenize(line);
		CBehavior* root = CreateBehavior(FindBehaviorType(words.Get(0).GetString()), &actor);
		REQUIRE(root);
		actor.m_pRootBehavior = root;
		root->SetParametrs(words);
		isRunning = root->Begin();
		return *root;
	}
	// Plays AI frames of a tenth of a second until the root ends, up to the given number. Returns how many were needed.
	i32 Play(i32 frames) {
		i32 played = 0;
		for (; played < frames && isRunning; played++) {
			NextFrame();
			isRunning = actor.m_pRootBehavior->Evaluate();
		}
		return played;
	}
	void NextFrame() {
		g_nAIFrame++;
		g_fAIMoment = g_fAITime = f32(++tenths) / 10;
	}
	void EndRoot() {
		if (CBehavior* root = std::exchange(actor.m_pRootBehavior, nullptr)) {
			root->StopChain();
			DeleteBehavior(root);
		}
	}

	bool isRunning = false;
	i32 tenths = 10;
};
