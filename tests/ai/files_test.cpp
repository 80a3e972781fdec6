// The files and settings lines that the AI reads.
#include "game/ai/ai_difficulty.h"
#include "game/ai/behaviours/behavior_results.h"
#include "game/core/alarm_types.h"
#include "game/core/events/event.h"
#include "game/core/level_state.h"
#include "game/creatures/monster_records.h"
#include "game/weapons/ai_item_info.h"
#include "game/weapons/weapon_ids.h"
#include "tests/support/test_host.h"

TEST_CASE("Difficulty files change the values that they name, and contradictions are reported but kept") {
	TestFolder folder;
	folder.Write("scripts/nazi/hard.dfl", "Aiming_ConvergenceMax 0.2\n");
	folder.Write("scripts/player/hard.dfl", "MOD_K98 0.5 2.0\nDamageRatio 3\n");
	TestGame game;
	SetDifficultyLevel(2);
	game.recorder.Clear();
	TAIDifficulty parties[EAP_COUNT];
	parties[EAP_NAZI].fFailTime = 7;
	LoadDifficulty(parties);
	CHECK(game.recorder.Texts(LogKind::Error) ==
	      std::vector<std::string>{"Error 'Aiming_ConvergenceMax < Aiming_ConvergenceMin' in level file nazi/hard"});
	CHECK(parties[EAP_NAZI].fConvergenceMax == 0.2f);
	CHECK(parties[EAP_NAZI].fConvergenceMin == 0.5f);
	CHECK(parties[EAP_NAZI].fFailTime == 3);
	CHECK(parties[EAP_PLAYER].fDamageRatio == 3);
	CHECK(parties[EAP_PLAYER].fDamageTaken[MOD_K98] == 0.5f);
	CHECK(parties[EAP_PLAYER].fDamageDealt[MOD_K98] == 2);
	CHECK(parties[EAP_PLAYER].fDamageDealt[MOD_LUGER] == 1);
	CHECK(parties[EAP_REBEL].fConvergenceMax == 0.6f);
}

TEST_CASE("Settings lines describe an item") {
	struct Info final : CAIItemInfo {};
	TestGame game;
	static constexpr struct {
		const char* type;
		const char* subType;
		i32 wantedType, wantedSubType;
		const char* complaint;
	} CASES[] = {{"health", "", AIT_HEALTH, 1, nullptr},
	             {"Health", "", AIT_MARKER, 1, "Unknown item type Health"},
	             {"infinitywpn", "", AIT_INFINITY_WEAPON, 1, nullptr},
	             {"weapon", "k98", AIT_WEAPON, EWI_K98, nullptr},
	             {"weapon", "bow", AIT_WEAPON, EWI_TOTAL, "Unknown weapon type bow"},
	             {"ammo", "arrows", AIT_AMMO, 1, "Unknown ammo type arrows"},
	             {"powerup", "shocker", AIT_POWERUP, PUT_SHOCKER, nullptr},
	             {"powerup", "tail", AIT_POWERUP, 1, "Unknown powerup type tail"}};
	for (const auto& [type, subType, wantedType, wantedSubType, complaint] : CASES) {
		CAPTURE(type);
		CAPTURE(subType);
		EventPtr event = NewEvent(ET_ItemParms);
		event->args.AddString("ItemParms");
		event->args.AddString(type);
		event->args.AddInt(25);
		event->args.AddInt(0);
		event->args.AddString(subType);
		game.recorder.Clear();
		Info info;
		info.ReadType(event.get());
		CHECK(info.m_nItemType == wantedType);
		CHECK(info.m_nSubType == wantedSubType);
		CHECK(info.m_nInitialValue == 25);
		CHECK(!info.m_bFlag);
		CHECK(game.recorder.Texts(LogKind::Warning).size() == (complaint ? 1 : 0));
		CHECK((!complaint || game.Printed(complaint)));
	}
}

TEST_CASE("Alarms have rules by their type") {
	TestGame game;
	f32 duration = -1;
	i32 rank = -1;
	CHECK(GetAlarmTypeInfo(eatBoom, &duration, nullptr));
	CHECK(duration == 25);
	CHECK(!GetAlarmTypeInfo(eatAlarmCount, &duration, &rank));
	CHECK(duration == 25);
	CHECK(rank == -1);
	CHECK(GetAlarmTypeByName("shots") == eatShots);
	CHECK(GetAlarmTypeByName("yell") == eatNone);
	game.host.console.SetVariableString("ai_alarmdistancefactor", "2");
	CHECK(GetDefaultAlarmDistance(eatShots) == 200000);
	game.host.console.SetVariableString("ai_alarmdistancefactor", "-1");
	CHECK(GetDefaultAlarmDistance(eatShots) == 100000);
}

TEST_CASE("Results of behaviours are told by their names") {
	CHECK(GetBehaviorResultText(0) == std::string("unused (0x00000000)"));
	CHECK(GetBehaviorResultText(0x80000023) == std::string("processing templatestarted ctfsignal bit31 (0x80000023)"));
}
