/*
 * Runs short Lua scripts against entities set up in C++ and checks both what the scripts read and
 * what they change in the objects. Each case builds a FunctionGame, reaches entities through
 * EntityPtr or a global, and compares the text of an expression with the expected one, tables of
 * them through AskAll. Lua globals set by Run last until the case ends, so later questions rest on
 * the lines before them.
 */
#include <doctest/doctest.h>

#include "game/ai/actor/actor.h"
#include "game/creatures/player/player.h"
#include "game/objects/items/item.h"
#include "game/scripting/lua/lua_classes.h"
#include "game/scripting/sm_vars.h"
#include "tests/scripting/lua/script_game.h"

struct Question {
	const char* expression;
	const char* result;
};

// The array reference lets the compiler deduce count. CAPTURE names the expression when a check
// fails, as all rows share one line.
template <size_t count>
static void AskAll(FunctionGame& game, const Question (&questions)[count]) {
	for (const Question& row : questions) {
		CAPTURE(row.expression);
		CHECK(game.Ask(row.expression) == row.result);
	}
}

// At a place, with a box of a metre.
static CEntity* Place(CEntity* entity, QVec3 place) {
	entity->origin = place;
	entity->localBox = {{-500, -500, -500}, {500, 500, 500}};
	return entity;
}

TEST_CASE("Scripts ask entities about their place and their view") {
	FunctionGame game;
	game.StartLevel();
	const i32 first = Place(game.Add(ET_DUMMY), {0, 1000, 0})->dwNumber;
	Place(game.Add(ET_DUMMY), {5000, 1000, 0})->SetName("east", false);
	Place(game.Add(ET_DUMMY), {0, 1000, -5000})->SetName("north", false);
	game.Run(
		"function go(i) e, east, north = EntityPtr(i, 'CEntity'), EntityPtr('east', 'CEntity'), EntityPtr('north', 'CEntity') end go(" +
		std::to_string(first) + ")");
	// GetDistanceTo measures between boxes: 5000 less 500 on each side gives 4000, and a point
	// inside gives 0. IsLookOn measures between origins with an exclusive limit, so 5001 passes
	// and 5000 fails. GetDirAngle gives a cosine: 1 ahead, -1 with the view turned by 180.
	static constexpr Question QUESTIONS[] = {
		{"e:GetDistanceTo(east:ID())", "4000"},
		{"e:GetDistanceTo(tostring(east:ID()), nil)", "4000"},
		{"e:GetDistanceTo(east)", "4000"},
		{"e:GetDistanceTo(e)", "0"},
		{"e:GetDistanceTo(QVec3:new(1500, 1000, 0))", "1000"},
		{"e:GetDistanceTo(QVec3:new(100, 1100, 0))", "0"},
		{"e:GetDistanceTo(east:ID(), 1)", "nil"}, // only the last form takes more, and wants an entity
		{"e:IsLookOn('east', 0, 5001)", "true"},
		{"e:IsLookOn('east', 0, 5000)", "false"},
		{"e:IsLookOn(east:ID(), 5, 6000, false)", "true"},
		{"e:IsLookOn('north', 80, 6000)", "false"},
		{"e:IsLookOn('nobody', 180, 60000)", "false"},
		{"e:GetDirAngle('east', 0)", "1"},
		{"e:GetDirAngle(east:ID(), 180)", "-1"},
		{"math.abs(e:GetDirAngle('north', 90) - 1) < 0.0001", "true"},
		{"e:GetDirAngle('nobody', 0)", "1"},
		{"e:GetName() .. tostring(e:IsNamed())", "UNNAMEDfalse"},
		{"east:GetName() .. tostring(east:IsNamed())", "easttrue"},
		{"e:GetRoom() .. '[' .. e:GetRoomName() .. ']'", "-1[]"},
		{"e:GetClientNum()", "999"},
		{"e:GetType() == ET_DUMMY", "true"},
		{"e:FindTag(nil)", "false"},
		{"e:GetTagPos('hand').y", "0"},
		{"e:GetTagOrient('hand', true).yaw", "0"},
		{"e:entity_ptr():ID() == e:ID()", "true"},
		{"e:active()", "false"},
	};
	AskAll(game, QUESTIONS);
	game.Run("east:SetName('') north:SetName()");
	CHECK(game.Ask("tostring(east:IsNamed()) .. north:GetName()") == "falseUNNAMED");
	// A missing entity gives a warning and the largest 32-bit float, so the script still gets a
	// number it can compare.
	CHECK(game.Warns("far = e:GetDistanceTo(4000)", "CEntity::GetDistanceTo: Entity 4000 not exist"));
	CHECK(game.Ask("string.format('%.7e', far)") == "3.4028235e+38");
}

TEST_CASE("Script values of an entity become null when it is deleted") {
	FunctionGame game;
	game.StartLevel();
	CEntity* entity = game.Add(ET_DUMMY);
	const i32 index = entity->dwNumber;
	entity->SetName("lamp", false);
	entity->origin = {1, 2, 3};
	// GetOrigin and GetEuler give views into the entity, so these writes reach the C++ object,
	// while GetTagPos gives a separate value. The script's pitch lands in heading.
	game.Run("e = EntityPtr('lamp', 'CEntity') v = e:GetOrigin() copy = e:GetTagPos('hand') v.y = 20 e:GetEuler().pitch = 90");
	CHECK(entity->origin.y == 20);
	CHECK(entity->angles.heading == 90);
	entity->origin.x = 10;
	CHECK(game.Ask("v.x") == "10");
	CHECK(game.Ask("e == EntityPtr('lamp', 'CEntity')") == "false");

	game.Run("PostQEvent(e, ET_Delete)");
	game.host.RunFrames(100);
	REQUIRE(!g_pEM->GetEntityAt(index));
	// A new entity must take the freed slot, or the case proves nothing: the old values have to
	// answer nil though their number is in use again.
	REQUIRE(game.Add(ET_DUMMY)->dwNumber == index);
	static constexpr Question GONE[] = {
		{"(e:GetName())", "nil"},
		{"v.x", "nil"},
		{"(e:GetDistanceTo(5))", "nil"},
		{"(e:GetVar('a'))", "nil"},
		{"g_pEM:GetEntity(g_pEM:First()):GetDistanceTo(e)", "nil"},
		{"copy.y", "0"},
	};
	AskAll(game, GONE);
	game.Run("v.x = 5 e:SetName('ghost') e:SetVar('a', 1)");
	CHECK(g_pEM->GetEntityAt(index)->origin.x == 0);
	// Messages to its client then reach nobody.
	CHECK(game.Send("g_pEM:HUDControl(e, true, 'a', 'b', 'c')").empty());
	CHECK(game.recorder.messages.empty());
}

TEST_CASE("An entity holds four variables, each a number and a text") {
	FunctionGame game;
	game.Add(ET_DUMMY);
	game.Run("e = EntityPtr(0, 'CEntity')");
	CHECK(game.Ask("e:GetVar('a') .. tostring(e:GetStringVar('a'))") == "0nil");
	// Names ignore case, so k and K share one variable. A number sets only the number, 5.9 cut to
	// 5, and a text only the text, so '7' leaves the number at 0. k, b, c and d fill the four
	// places, c even without a value, and the fifth name is dropped.
	game.Run("e:SetVar('k', 5.9) e:SetVar('K', 'word') e:SetVar('b', '7') e:SetVar('c') e:SetVar('d', 1) e:SetVar('e', 1)");
	CHECK(game.Ask("e:GetVar('K') .. e:GetStringVar('k')") == "5word");
	CHECK(game.Ask("e:GetVar('b') .. e:GetStringVar('b')") == "07");
	CHECK(game.Ask("e:GetVar('d') .. e:GetVar('e')") == "10");
}

TEST_CASE("Scripts ask and command creatures") {
	FunctionGame game;
	CActor* actor = static_cast<CActor*>(game.Add(ET_ACTOR));
	game.Run("a = EntityPtr(0, 'CActor')");
	for (const auto& [health, shown] : {std::pair{100.9f, "100"}, {0.9f, "0"}, {57.8f, "57"}, {-5.0f, "0"}}) {
		actor->m_fHealth = health;
		CHECK(game.Ask("a:Healths()") == shown);
	}
	// AIC_IgnoredFriends returns nothing, so the "or" goes on to read the state just set. As in
	// Lua itself, 0 counts as true.
	static constexpr Question QUESTIONS[] = {
		{"a:GetCurrentWeaponSlot()", "7"},
		{"tostring(a:GetBehaviorName()) .. tostring(a:AIT_BehaviorExist())", "nilfalse"},
		{"a:AIT_IsScripted()", "false"},
		{"a:IsPassenger(4095)", "false"},
		{"a:AIR_GetEnemyPtr()", "nil"},
		{"a:AIR_LastEnemyPos().x", "0"},
		{"a:AIC_IgnoredFriends(0) or a:AIR_IsIgnoredFriends()", "true"},
		{"a:AIC_IgnoredFriends(false) or a:AIR_IsIgnoredFriends()", "false"},
		{"a:AIR_RotateLegComplete()", "true"},
		{"a:GetDamageMult()", "1"},
	};
	AskAll(game, QUESTIONS);
	game.Run("a:AIR_LastEnemyPos().x = 5 a:DisableBodySound()");
	CHECK(game.Ask("a:AIR_LastEnemyPos().x") == "5");
	CHECK(actor->m_nBodySoundTime == NEVER);

	// Items come back only where the model has them.
	actor->m_dwParsedItemSlots = 1u << 1;
	game.Add(ET_PLAYER);
	// Bit 1 is the actor's sole slot, so only item 1 is attached and the mask becomes 2. Numbers
	// 32 and -1 lie outside the mask's bits and must change nothing.
	game.Run("SetAllMonstersItem(1) SetAllMonstersItem(2) SetAllMonstersItem(32) SetAllMonstersItem(-1)");
	CHECK(actor->dwAttachedItems == 2);
	CHECK(g_pEM->GetEntityAt(1)->dwAttachedItems == 0);
}

TEST_CASE("Scripts steer the player") {
	FunctionGame game;
	CPlayer* player = static_cast<CPlayer*>(game.Add(ET_PLAYER));
	game.Run(
		"p = EntityPtr(0, 'CPlayer') p:SetVyrnDamageMode() p:BlockSpecialAbilities(0) p:BlockManualStatis(true) p:SetOrigin(QVec3:new(7))");
	// The low bits, 3, must outlast all the switching. A missing argument turns SetVyrnDamageMode
	// on but BlockSpecialAbilities off, as the next run shows, and 0 counts as true.
	CHECK(player->m_dwPlayerFlags == (3 | 0x4000 | 0x40 | 0x1000));
	CHECK(player->origin.z == 7);
	game.Run("p:SetVyrnDamageMode(1) p:BlockSpecialAbilities() p:BlockManualStatis(nil) p:SetSpeedKoef(0.5)");
	CHECK(player->m_dwPlayerFlags == (3 | 0x4000));
	game.Run("p:SetVyrnDamageMode(false)");
	CHECK(player->m_dwPlayerFlags == 3);
	CHECK(game.Ask("p:GetSpeedKoef()") == "0.5");
	CHECK(game.Ask("p:AIT_EvalVisibility(p)") == "100");
	game.Run("p:SetSpeedKoef('fast')");
	CHECK(player->m_fSpeedKoef == 0);

	// Values are converted to the field's C++ type: 2.9 becomes 2 in an integer, and a table
	// becomes 0.
	game.Run("s = p:GetEmotionSystem() s.m_fBerserkTime = 0.1 s.m_nPerLevelBonusPoints = 2.9 s.m_fSniperTime = {}");
	CHECK(player->m_EmotionSystem.m_fBerserkTime == 0.1f);
	CHECK(player->m_EmotionSystem.m_nPerLevelBonusPoints == 2);
	static constexpr Question QUESTIONS[] = {
		{"s.m_fSniperTime", "0"},
		{"s:ActivateEmotion(6, 1)", "nil"},
		{"s:ActivateEmotion(-1, 1)", "nil"},
		{"s:GetEmotionTimeLeft(99)", "0"},
		{"s:GetPlayer():ID()", "0"},
		{"s:GetPlayer().SetSpeedKoef", "nil"}, // it comes as a plain entity
	};
	AskAll(game, QUESTIONS);
}

TEST_CASE("Scripts share the level's variables") {
	FunctionGame game;
	game.StartLevel();
	// SetVar keeps the type it gets and GetVarN converts on reading, 2.5 to 2 and '12' to 12.
	// AddVar on a name in use leaves its value.
	game.Run("v = g_pSMVars v:SetVar('f', 2.5) v:SetVar('t', '12') v:SetVar('n') v:AddVar('new') v:AddVar('f')");
	static constexpr Question QUESTIONS[] = {
		{"v:GetVarF('f') .. ' ' .. v:GetVarN('f')", "2.5 2"},
		{"SMVarsTable.t == '12' and v:GetVarN('t')", "12"},
		{"v:GetVarN('n') .. v:GetVarN('new')", "00"},
		{"tostring(v:VarExists('new')) .. tostring(v:VarExists('other'))", "truefalse"},
		{"g_pSMVars ~= g_pSMVars", "true"},
	};
	AskAll(game, QUESTIONS);
	static_cast<CItem*>(game.Add(ET_ITEM))->m_PowerUpName.Set("shocker");
	CHECK(game.Ask("EntityPtr(" + std::to_string(g_pEM->GetEntityCount() - 1) + ", 'CItem'):GetPowerUpType()") == "shocker");
}
