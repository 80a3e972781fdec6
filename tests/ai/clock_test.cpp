// The AI's clock, its pauses and its music, in the running sample level.
#include <algorithm>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "game/ai/ai_manager.h"
#include "game/core/ai_timer.h"
#include "tests/ai/ai_level.h"

TEST_CASE("AI time stands still in a pause, and goes on where it stopped") {
	AILevel level;
	level.RunFrames(2);
	const f32 before = g_fAITime;
	const i32 frame = g_nAIFrame;
	// It can begin in a pause of the whole game, and outlasts that and a load.
	level.host.Pause();
	level.Command("pause");
	level.host.Resume();
	level.RunFrames(10);
	REQUIRE(level.host.Save("paused") == "");
	REQUIRE(level.host.Load("paused") == "");
	level.RunFrames(10);
	CHECK(g_fAITime == before);
	CHECK(g_nAIFrame == frame);
	level.Command("pause");
	for (i32 i = 1; i <= 5; i++) {
		level.RunFrames(1);
		CHECK(g_fAITime == doctest::Approx(before + 0.02f * f32(i)).epsilon(1e-4));
		CHECK(g_fAIFrameTime == doctest::Approx(0.02f).epsilon(1e-2));
	}
}

TEST_CASE("Two frames at least pass from pause to pause") {
	AILevel level;
	PauseAI();
	level.host.console.SetVariableInt("ai_framepausedelay", 0);
	const i32 frame = g_nAIFrame;
	level.Command("framepause");
	level.RunFrames(10);
	CHECK(g_nAIFrame == frame + 2);
	CHECK(g_bAIPaused);
	ContinueAI();
}

TEST_CASE("A long frame moves the time as far as it was, but counts as a short step") {
	AILevel level;
	level.RunFrames(1);
	const f32 before = g_fAITime;
	level.host.frameMilliseconds = 100;
	level.RunFrames(1);
	CHECK(g_fAIFrameTime == 0.05f);
	CHECK(g_fAITime == doctest::Approx(before + 0.1f).epsilon(1e-4));
}

static i32 CountAudioEffects(const Recorder& recorder, i32 originator) {
	return i32(std::ranges::count_if(recorder.effects, [&](const SentEffect& effect) {
		return effect.record.type == EFX_AUDIOCTRL && effect.record.originator == originator;
	}));
}

TEST_CASE("Music for calm hours comes once, later than its delay, and ends once") {
	static constexpr i32 SET_TRACK = 2, END_RELAX_MUSIC = 3;
	AILevel level;
	g_pAIManager->SetRelaxMusic(true, "calm", 5);
	const f32 wished = g_fAITime;
	level.recorder.Clear();
	while (CountAudioEffects(level.recorder, SET_TRACK) == 0 && g_fAITime < wished + 10) {
		level.RunFrames(1);
	}
	CHECK(g_fAITime > wished + 5);
	CHECK(g_fAITime < wished + 5.03f);
	level.RunFrames(20);
	CHECK(CountAudioEffects(level.recorder, SET_TRACK) == 1);
	g_pAIManager->SetRelaxMusic(false, nullptr, 0);
	CHECK(CountAudioEffects(level.recorder, END_RELAX_MUSIC) == 1);
	g_pAIManager->SetRelaxMusic(false, nullptr, 0);
	CHECK(CountAudioEffects(level.recorder, END_RELAX_MUSIC) == 1);
}
