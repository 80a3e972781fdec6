#include <string>

#include "game/ai/actor/pain_config.h"
#include "game/creatures/hit_zones.h"
#include "tests/support/test_host.h"

TEST_CASE("Pain settings keep their defaults unless the file changes them") {
	TestFolder folder;
	TestGame game;
	CHECK(std::string(GetPainAnimName(HZT_TORSO)) == "pain_stomach");
	CHECK(std::string(GetPainTableRow(HZT_HEAD)) == "signpain_head");
	CHECK(GetPainAnimCount(HZT_HEAD) == 2);
	CHECK(GetPainAnimCount(HZT_EMPTY) == 0);
	CHECK(std::string(GetPainAnimName(HZT_ITEM)) == "");

	folder.Write("scripts/actorpain.cfg", "head_animcount 3\nhead_signanim \"ouch\"\nsignificant_pain_time_min 7\n");
	game.Restart();
	CHECK(GetPainAnimCount(HZT_HEAD) == 3);
	CHECK(std::string(GetPainAnimName(HZT_HEAD)) == "pain_head");
	CHECK(std::string(GetPainTableRow(HZT_HEAD)) == "ouch");
	CHECK(GetRandomSignificantPainTime() == doctest::Approx(7).epsilon(0.01)); // the end can't come first
}
