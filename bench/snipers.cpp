// Eight snipers at windows with a free line of fire, and eight who only see a wall and search for a line of fire at three windows each.
#define DOCTEST_CONFIG_IMPLEMENT_WITH_MAIN
#include <doctest/doctest.h>

#include <chrono>
#include <cstdio>

#include "game/ai/behaviours/behavior.h"
#include "game/core/events/event.h"
#include "tests/ai/actor/actor_game.h"

static constexpr i32 SNIPERS = 8, SECONDS = 20;
static constexpr i32 APART = 8000, BASES = 3;

static std::string MakeRow() {
	std::string objects;
	char text[400];
	for (i32 i = 0; i < SNIPERS; i++) {
		for (i32 base = 0; base < BASES; base++) {
			std::snprintf(text, sizeof text,
			              "}\nend\nobject window%d%d %d\nat 0 0 %d\nproperties\nentity_type custom\nname 'window%d%d'\ninitserver\n{\n", i,
			              base, 200 + i * BASES + base, i * APART + base * 2500, i, base);
			objects += text;
		}
		std::snprintf(
			text, sizeof text,
			"}\nend\nobject sniper%d %d\nat 0 20 %d\nproperties\nentity_type monster\nname 'sniper%d'\nmodel 'models/mifs/characters/soldier.mif'\ninitserver\n{\nside nazi\nmonstertype soldier\nbodytype humanlike\naddweapon k98\n",
			i, 100 + i, i * APART, i);
		objects += text;
	}
	return objects;
}

static void Measure(const char* what, const std::string& solids) {
	ActorGame game("", "side nazi\nmonstertype soldier\n" + MakeRow(), solids);
	game.host.ConnectClient(0, "Visitor");
	CEntity* player = nullptr;
	for (CEntity* entity : g_pEM->m_Entities) {
		player = entity->m_dwType == ET_PLAYER ? entity : player;
	}
	REQUIRE(player);
	player->SetOrigin({40000, 20, SNIPERS * APART / 2});
	player->m_dwState |= ESB_INVULNERABLE;
	std::vector<CActor*> snipers;
	for (i32 i = 0; i < SNIPERS; i++) {
		char text[300];
		std::snprintf(text, sizeof text, "sniper%d", i);
		auto& sniper = static_cast<CActor&>(*g_pEM->FindEntityByName(text));
		if (EventPtr event = NewEvent(ET_SetMonsterType)) {
			event->args.AddString("<scripted>"); // his squad has no plans of its own
			sniper.Send(std::move(event));
		}
		sniper.AIC_WakeUp();
		std::snprintf(text, sizeof text, "windowsniper window%d0 window%d0 1600 window%d1 window%d1 1600 window%d2 window%d2 1600", i, i, i,
		              i, i, i);
		sniper.AIT_SetBehavior(-1, text);
		snipers.push_back(&sniper);
	}
	f64 total = 0, first = 0;
	const i32 firstFrames = 1500 / game.host.frameMilliseconds; // in each of these, the snipers without a line of fire search
	const i32 frames = SECONDS * 1000 / game.host.frameMilliseconds;
	for (i32 i = 0; i < frames; i++) {
		for (CActor* sniper : snipers) {
			if (EventPtr event = i % 60 == 0 ? NewEvent(ET_SetEnemy) : nullptr) {
				event->args.AddInt(player->dwNumber);
				sniper->Send(std::move(event));
			}
		}
		const auto start = std::chrono::steady_clock::now();
		game.host.RunFrames(1);
		const f64 time = std::chrono::duration<f64, std::milli>(std::chrono::steady_clock::now() - start).count();
		total += time;
		first += i < firstFrames ? time : 0;
	}
	for (const CActor* sniper : snipers) {
		REQUIRE(sniper->m_pRootBehavior);
		REQUIRE(sniper->m_pRootBehavior->GetType() == behavior_windowsniper);
	}
	std::printf("%-26s %7.3f ms a frame, %.3f while they go to their windows\n", what, total / frames, first / firstFrames);
}

TEST_CASE("snipers") {
	Measure("8 with a line of fire", "");
	Measure("8 before a wall", "box 2000 0 -20000  2500 5000 100000\n");
}
