// An actor that does only what a test tells it: the AI's frame is switched off, and its last steps run here.
#pragma once

#include "game/ai/squads/tai_master.h"
#include "tests/ai/actor/actor_game.h"

struct IdleMindGame : ActorGame {
	explicit IdleMindGame(const std::string& settings = "", const std::string& solids = "")
		: ActorGame("", "side nazi\nmonstertype soldier\nbodytype humanlike\n" + settings, solids) {
		if (actor->m_pMaster) {
			actor->m_pMaster->ForgetActor(actor); // the squad that the level has given him
		}
		actor->m_pMaster = &squad;
		actor->m_nMasterSlot = squad.m_Friends.Take();
		squad.m_Friends[actor->m_nMasterSlot].SetActor(actor);
		actor->AIC_WakeUp();
		host.console.SetVariableFloat("ai_disable", 1);
		host.RunFrames(1); // the AI's clock begins anew
		Play(60);
	}
	~IdleMindGame() {
		if (actor) {
			actor->m_pMaster = nullptr;
		}
		squad.m_Friends.Reset();
	}
	void Play(i32 frames, u32 control = 0) {
		for (i32 i = 0; i < frames; i++) {
			actor->m_dwActorControl |= control;
			actor->UpdateMoveType();
			actor->AIU_UpdateAnimation();
			host.RunFrames(1);
		}
	}
	std::string Playing() { return actor->GetLowAnimationName(); }

	CTAIMaster squad;
};
