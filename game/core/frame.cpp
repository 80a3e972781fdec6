#include "engine/game_import.h"
#include "game/core/game_clock.h"
#include "game/core/module.h"

void GameFrame() {
	gm->ProfileBegin("SERVER: GameFrame");
	if (g_pSysTimer) {
		g_pSysTimer->Update(0);
	}
	gm->ProfileEnd();
}

void PhysicFrame() {
	gm->ProfileBegin("PhysicFrame");
	gm->ProfileEnd();
}

void CustomRender() {
	gm->ProfileBegin("CustomRender");
	gm->ProfileEnd();
}

void PauseGame() {
	if (g_pSysTimer) {
		g_pSysTimer->Pause();
	}
}

void ResumeGame() {
	if (g_pSysTimer) {
		g_pSysTimer->Resume();
	}
}

void FinishVideo() {}

void SetPhysicThreadRunning(bool running) {}
