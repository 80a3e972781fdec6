// A frame of the scheduler with all its threads running: waiting, as most scripts do most of the time, asking
// variables, and changing their state in every frame.
#include <chrono>
#include <cstdio>
#include <string>

#include "game/core/game_clock.h"
#include "game/scripting/sm_vars.h"
#include "game/scripting/text_machines/sm_scheduler.h"
#include "tests/support/test_host.h"

namespace {

constexpr i32 THREADS = 512, FRAMES = 2000;

void Measure(TestGame& game, const TestFolder& folder, const char* name, const char* conditions) {
	std::string script;
	for (const char* state : {"a", "b"}) {
		script += std::string("state ") + state + " { on_entry { var_set ( w 1 ) } states {\n" + conditions + "\n} }\n";
	}
	folder.Write("levels/hall/scripts/script", script);
	const auto seconds = [](auto since) { return std::chrono::duration<f64>(std::chrono::steady_clock::now() - since).count(); };
	auto start = std::chrono::steady_clock::now();
	for (i32 i = 0; i < THREADS; i++) {
		g_pSMScheduler->NewThread("script", "script", NO_ENTITY);
	}
	const f64 compiling = seconds(start);
	start = std::chrono::steady_clock::now();
	for (i32 i = 0; i < FRAMES; i++) {
		game.Advance(16);
		g_pSysTimer->Update(0);
		g_pSMScheduler->Update();
	}
	std::printf("%d threads, %-44s %7.3f ms a frame; started in %.1f ms\n", THREADS, name, seconds(start) / FRAMES * 1e3, compiling * 1e3);
	g_pSMScheduler->KillAllThreads();
}

} // namespace

int main() {
	TestFolder folder;
	TestGame game;
	folder.Write("levels/hall/hall.map", "room hall\nvolume -50000 0 -50000  50000 100000 50000\n");
	if (const std::string error = game.host.StartLevel("hall"); !error.empty()) {
		std::printf("%s\n", error.c_str());
		return 1;
	}
	g_pSMVars->SetVar("v", 1);
	Measure(game, folder, "four transitions that wait", "b time_done\nb triggered anim_done\nb dying\nb !default");
	Measure(game, folder, "two questions about variables", "b var_eq ( v 2 )\nb var_greater ( v 5 )");
	Measure(game, folder, "a new state and a variable set in each frame", "_previous default");
	return 0;
}
