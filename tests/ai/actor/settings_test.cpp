// The settings of an actor, and their defaults.
#include "game/ai/squads/tai_master.h"
#include "game/core/random.h"
#include "tests/ai/actor/actor_game.h"

TEST_CASE("An actor without settings says what it lacks, and stands there asleep") {
	ActorGame game("", "", "", "players/player");
	const CActor& actor = *game.actor;
	CHECK_MESSAGE(game.Count("Monster type for actor not set") == 1, game.Lines());
	CHECK(std::string(actor.m_pszName) == "ACTOR#" + std::to_string(i32(actor.m_nUID)));
	CHECK(!actor.m_pMaster);
	CHECK(actor.m_nAIIndex == -1);
	CHECK((actor.dwFlags & EF_NOT_COUNTED) == EF_NOT_COUNTED);
	CHECK(actor.m_JumpParameters[0] == 8000);
	CHECK((actor.m_dwActorState & (AISS_INITIALIZED | AISS_REVIVED)) == AISS_INITIALIZED);
}

TEST_CASE("Settings are brought into their ranges") {
	ActorGame game;
	CActor& actor = *game.actor;
	game.recorder.Clear();
	game.Set("sensitivity 50 50 30 30");
	CHECK(actor.m_nVisibilityHigh == 51);
	CHECK(actor.m_nVisibilityLow == 50);
	CHECK(actor.m_fHearHigh == doctest::Approx(0.31));
	CHECK(actor.m_fHearLow == doctest::Approx(0.30));
	game.Set("sensitivity 100 100 300 -5");
	CHECK(actor.m_nVisibilityHigh == 100);
	CHECK(actor.m_nVisibilityLow == 99);
	CHECK(actor.m_fHearHigh == 1);
	CHECK(actor.m_fHearLow == 0);
	game.Set("memorysettings 1 2 3 5 6 7 9");
	CHECK(actor.m_fReactionFullDelayTime == 5);
	CHECK(actor.m_fKeepSeeingDistance == 9);
	CHECK(actor.m_fMemoryRadiusJitter == 0);
	game.Set("yawrotatelimit -5 120");
	CHECK(actor.m_fYawRotateLimit[0] == 0);
	CHECK(actor.m_fYawRotateLimit[1] == 90);
	game.Set("toprotatelimit 200");
	CHECK(actor.m_fTopRotateLimit[0] == 180);
	CHECK(actor.m_fTopRotateLimit[1] == 90);
	CHECK(actor.m_fTopRotateLimit3 == 20);
	game.Set("setammo <all> 7");
	game.Set("setammo 9mm_ammo -3");
	CHECK(actor.m_nAmmo[AMMO_9MM] == 0);
	CHECK(actor.m_nAmmo[AMMO_K98] == 7);
	game.Set("meleedistances 3000 6000 2000 9000");
	CHECK(game.Count("[m_fExitDist > m_fSwitchDist]") == 1);
	CHECK(game.Count("[m_fExitDist > m_fSwitchOutOfAmmoDist]") == 1);
	CHECK(game.Count("inconsistent") == 2);
	game.Set("alarmdistance steps 0");
	REQUIRE(actor.m_pHearingDistances);
	CHECK(actor.m_pHearingDistances[eatSteps] == 0);
	CHECK(actor.m_pHearingDistances[eatDoor] == -1);
	CHECK_MESSAGE(game.Count("Actor setting") == 0, game.Lines());
}

TEST_CASE("A wrong line gives its message and changes nothing") {
	ActorGame game;
	static constexpr struct {
		const char* line;
		const char* message;
	} ROWS[] = {
		{"sensitivity 50 50 30", "Incorrect arguments count in Actor setting 'Sensitivity'"},
		{"memorysettings 1 2 3 4 5 6", "Incorrect arguments count in Actor setting 'MemorySettings'"},
		{"turnspeed 1 2", "Incorrect arguments count in Actor setting 'TurnSpeed'"},
		{"tex_bits_random_count 0", "Incorrect arguments count in Actor setting 'TexBitsRandomCount'"},
		{"allowjump On", "Unknown switcher in Actor setting 'AllowJump', allowed only [on|off]"},
		{"alarmdistance step 100", "Incorrect alarm type name in Actor setting 'AlarmDistance'"},
		{"setammo stones 4", "Incorrect arguments ammo type in Actor setting 'SetAmmo'"},
		{"monstermetatype nobody soldier", "Unknown meta monster type in Actor setting 'MonsterMetaType'"},
		{"manualwakeup on", "Incorrect parameter in Actor setting 'ManualWakeUp'"},
		{"actorscript nobody", "Unable to open file 'scripts/nazi/nobody.ai' in Actor setting 'ActorScript'"},
		{"actorscript circle", "File 'scripts/nazi/circle.ai' calls itself in Actor setting 'ActorScript'"},
	};
	game.folder.Write("scripts/nazi/circle.ai", "initserver\n{\n\tactorscript circle\n}\n");
	CActor& actor = *game.actor;
	const f32 turnSpeed = actor.m_AimPitch.speed;
	const u32 settings = actor.m_dwActorSettings;
	for (const auto& row : ROWS) {
		CAPTURE(std::string(row.line));
		game.recorder.Clear();
		game.Set(row.line);
		CHECK_MESSAGE(game.Count(row.message) == 1, game.Lines());
	}
	CHECK(actor.m_AimPitch.speed == turnSpeed);
	CHECK(actor.m_dwActorSettings == settings);
	// An unknown party only resets the party.
	game.Set("side nobody");
	CHECK(actor.m_nParty == EAP_UNKNOWN);
	game.Set("addweapon mp40");
	CHECK(game.Count("Undefined actors party before execute Actor setting 'AddWeapon'") == 1);
}

TEST_CASE("The first behaviour settings are the actor's own, later ones add to them") {
	ActorGame game("", "side nazi\nmonstertype soldier\nbehaviorsettings noclimb nofiring");
	CActor& actor = *game.actor;
	// Without a pistol or an mp40 there is no weapon to lose.
	const u32 own = AIAP_NOCLIMB | AIAP_NOFIRING | AIAP_DISABLELOSEWEAPON;
	const u32 usual = AIAP_ENEMYDETECTOR | AIAP_ALLOWSPEED;
	CHECK(actor.m_dwActorSettings == (own | usual));
	game.Set("behaviorsettings nosmoking");
	CHECK(actor.m_dwActorSettings == (own | usual));
	CHECK(actor.m_dwActorSettingsEx == AIAPX_NOSMOKING);
	game.Set("behaviorsettings");
	CHECK(actor.m_dwActorSettings == (own | usual));
	CHECK(actor.m_dwActorSettingsEx == 0);
	game.Set("behaviorsettings nofiring reinit noclimb");
	CHECK(actor.m_dwActorSettings == (AIAP_NOCLIMB | usual));
	game.Set("behaviorsettings nofiring");
	game.Set("behaviorsettings");
	CHECK(actor.m_dwActorSettings == (AIAP_NOCLIMB | usual));
}

TEST_CASE("An actor has its own value of a variable of the brain, within the variable's bounds, and its own type") {
	ActorGame game;
	TAIVariable distance;
	distance.name.Set("stop_distance", TAG_LEVEL);
	distance.value = 3000;
	distance.highest = 20000;
	const auto decidesBy = [&] { return ReadParam(*game.actor->m_pMaster, param_Variable, 0); };
	CHECK(game.actor->GetVariable(distance) == 3000);
	CHECK(decidesBy() == 18000);
	game.Set("setvariable stop_distance 5000");
	CHECK(game.actor->GetVariable(distance) == 5000);
	CHECK(decidesBy() == 5000);
	game.Set("monstertype recruit");
	game.actor->m_pMaster->Update();
	CHECK(game.actor->m_pMaster->m_szTypeName == std::string("recruit"));
	game.Set("setvariable stop_distance 25000");
	CHECK(game.actor->GetVariable(distance) == 3000);
	distance.flags = TAIVariable::Clamp;
	CHECK(game.actor->GetVariable(distance) == 20000);
}

TEST_CASE("A body type takes most of the earlier flags away") {
	ActorGame game;
	CActor& actor = *game.actor;
	game.Set("bodytype humanlike removeondie motionblur noblood ignoremonstershadow");
	CHECK(actor.m_nBodyType == ABT_HUMANLIKE);
	CHECK(bool(actor.m_dwActorSettings & AIAP_MOTIONBLUR));
	game.Set("bodytype starlike nodismember shiny");
	CHECK(game.Count("Bad value in Actor setting 'BodyType' - starlike") == 1);
	CHECK(game.Count("Incorrect body type flag 'shiny'") >= 1);
	CHECK(actor.m_nBodyType == ABT_HUMANLIKE);
	CHECK((actor.m_dwActorSettings & (AIAP_MOTIONBLUR | AIAP_REMOVEONDIE)) == AIAP_REMOVEONDIE);
	CHECK(!(actor.m_dwState & ESB_NO_BLOOD));
	const u32 flags = MNF_NEVER_DISMEMBER | MNF_IGNORES_CREATURES;
	CHECK((actor.m_dwMonsterFlags & flags) == flags);
}
