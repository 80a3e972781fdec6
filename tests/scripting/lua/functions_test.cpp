/*
 * Checks the global functions that scripts call, mostly by what leaves the game: lines in the
 * recorder, events at a Listener, effect records for the clients. A case sets up what it needs,
 * runs a script through Run, Send or Warns, and reads the result. Refused calls are tested beside
 * good ones, by their warning or, after the recorder is cleared, by an empty log. NormalizePath at
 * the end is called directly from C++.
 */
#include <doctest/doctest.h>

#include <cstring>

#include "engine/client_effects.h"
#include "game/ai/actor/actor.h"
#include "game/core/means_of_death.h"
#include "game/core/text/path_text.h"
#include "game/creatures/player/player.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_classes.h"
#include "game/weapons/weapon_manager.h"
#include "tests/scripting/lua/script_game.h"

TEST_CASE("Messages show every argument, while scripts are followed") {
	FunctionGame game;
	// The text holds format signs and 2000 characters, so it shows that con_print neither formats
	// its arguments nor cuts them; each is followed by a tab.
	game.Run("con_print(1,nil,\"a\") con_print('%s%n', string.rep('x', 2000), true)");
	CHECK(game.recorder.Has(LogKind::Print, "LUA Message: 1\tnil\ta\t"));
	CHECK(game.recorder.Has(LogKind::Print, ("%s%n\t" + std::string(2000, 'x') + "\ttrue\t").c_str()));
	CHECK(game.Warns("popup('look')", "LUA Popup: [string \"test\"]:1:  look\t"));
	gm->pConsole->SetVariableInt("lua_script_log", 0);
	game.recorder.Clear();
	game.Run("con_print(1) popup(1) free(1, 2)");
	CHECK(game.Lines() == "");
}

TEST_CASE("Scripts send events") {
	FunctionGame game;
	Listener* listener = game.AddListener("ear");
	// Taken before the first event, so the count at the end can show that just the events still
	// held by the listener are out of the pool.
	const i32 used = g_EventPool.GetUsedCount();

	// The seven values after the id become the arguments. Text that reads as a number turns into a
	// float, while the table, nil and boolean keep their places as empty ones, so later arguments
	// don't move up.
	game.Run("ProcessQEvent('ear', '144', 2.5, '7', 'word', QVec3:new(1, 2, 3), {}, nil, true)");
	REQUIRE(listener->heard.size() == 1);
	const CEvent& event = *listener->heard[0];
	CHECK(event.id == ET_SetAnim - 4);
	CHECK(event.source == EVS_CODE);
	static constexpr u16 TYPES[] = {EVT_FLOAT, EVT_FLOAT, EVT_STRING, EVT_VECTOR, EVT_EMPTY, EVT_EMPTY, EVT_EMPTY};
	REQUIRE(event.args.count == 7);
	for (i32 i = 0; i < 7; i++) {
		CHECK(event.args.values[i].type == TYPES[i]);
	}
	CHECK(event.args.GetVector(3).z == 3);
	game.Run("ProcessQEvent('ear', ET_Test, MOD_MP40 + MODF_DISMEMBER)");
	CHECK(listener->heard[1]->args.GetInt(0) == (i32(MOD_MP40) | MODF_DISMEMBER));
	listener->heard.pop_back();
	// Posted events wait for ProcessQueue, so heard stays at 1 until then. Seventeen arguments are
	// given and 16 arrive: the surplus is dropped without losing the event.
	game.Run("PostQEventWithFlag(0, ET_Test, 1,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16,17) PostQEvent(EntityPtr(0, 'CEntity'), ET_Test)");
	CHECK(listener->heard.size() == 1);
	listener->ProcessQueue(true);
	REQUIRE(listener->heard.size() == 3);
	CHECK(listener->heard[1]->args.count == 16);
	CHECK(listener->heard[1]->source == EVS_CHANNEL_TWO);

	CHECK(game.Warns("PostQEventWithFlag(0)", "`PostQEvent' must have more than one parameters"));
	CHECK(game.Warns("PostQEvent(0, 'ET_Test')", "Unknown event type [string \"test\"]:1: "));
	for (const char* id : {"ET_Null", "-1", "1e9", "tostring(ET_NumberOfEvents)"}) {
		CHECK(game.Warns(std::string("PostQEvent(0, ") + id + ")", "does not exist"));
	}
	// An event the listener refuses must go back to the pool, and targets that don't exist must
	// take none and log nothing. The 3 still in use are those kept in heard.
	listener->takes = false;
	game.recorder.Clear();
	game.Run("ProcessQEvent(0, ET_Test) PostQEvent(500, ET_Test) PostQEvent('nobody', ET_Test) PostQEvent({}, ET_Test)");
	CHECK(game.Lines() == "");
	CHECK(g_EventPool.GetUsedCount() == used + 3);
	listener->heard.clear();
}

TEST_CASE("Objects are only given under their own type") {
	FunctionGame game;
	game.Add(ET_DUMMY);
	game.Add(ET_PLAYER)->SetName("hero", false);
	// A player can be had as CPlayer, CMonster or CEntity but not as CActor: a cast goes to the
	// object's own type or a base of it, or gives nil. A const before the name makes no
	// difference.
	static constexpr struct {
		const char* expression;
		const char* result;
	} CASES[] = {
		{"EntityPtr('hero', 'CPlayer'):GetName()", "hero"},
		{"EntityPtr(1, 7):GetName()", "hero"}, // a number names no class
		{"EntityPtr(0, 'CPlayer')", "nil"},
		{"EntityPtr(0, 'QVec3')", "nil"},
		{"EntityPtr(0, 'Nothing')", "nil"},
		{"EntityPtr(7, 'CEntity')", "nil"},
		{"cast_type(EntityPtr(1, 'CEntity'), 'CMonster'):IsAwaken()", "false"},
		{"cast_type(EntityPtr(1, 'CEntity'), 'CActor')", "nil"},
		{"cast_type(QVec3:new(1, 2, 3), 'QVec3').y", "2"},
		{"cast_type(QVec3:new(1, 2, 3), 'const QVec3').y", "2"},
		{"cast_type(QVec3:new(1, 2, 3), 'CEntity')", "nil"},
		{"cast_type(g_vNull, 'QEuler')", "nil"},
		{"cast_type(5, 'CEntity')", "nil"},
	};
	for (const auto& row : CASES) {
		CAPTURE(row.expression);
		CHECK(game.Run(std::string("return (") + row.expression + ")") == row.result);
	}
	CHECK(game.Warns("EntityPtr(0)", "`EntityPtr' must have more than one parameters"));
}

TEST_CASE("Scripts send effects to the clients") {
	FunctionGame game;
	CEntity* fifth = game.Add(ET_DUMMY, 6);
	REQUIRE(fifth->dwNumber == 5);
	fifth->origin = {10, 20, 30};
	auto sent = game.Send("ClientFX({type=EFX_PLAYER_ALARM, entity=5, origin=\"entity\", info=7.9})");
	REQUIRE(sent.size() == 1);
	const ClientFXRecord& record = sent[0].record;
	CHECK(sent[0].client == -1);
	CHECK(record.type == 167);
	// Each field given sets a bit. Entity, origin and info make 7 here; entity, origin, string and
	// auxpos make 0x1D below, so info is 2. The 10 of PrecachedShadersToDD is then info plus 8 for
	// the text, which leaves 16 for auxpos.
	CHECK(record.flags == 7);
	CHECK(record.info == 7);
	CHECK(record.entity == 5);
	CHECK(record.originator == 4095);
	CHECK(record.origin.z == 30);
	// A free slot's index, words of another meaning, and texts of any length.
	sent = game.Send("ClientFX({type='74', entity=99, origin='entity', auxpos=QVec3:new(1, 2, 3), string=string.rep('x', 300)})");
	REQUIRE(sent.size() == 1);
	CHECK(sent[0].record.flags == 0x1D);
	CHECK(sent[0].record.entity == 4095);
	CHECK(sent[0].record.origin.x == 0);
	CHECK(sent[0].record.auxpos.y == 2);
	CHECK(sent[0].record.textLength == 127);
	CHECK(game.Warns("ClientFX()", "`ClientFX' must have more than one parameters"));
	CHECK(game.Warns("ClientFX(5)", "ClientFX must have first parameters - table"));
	CHECK(game.Warns("ClientFX({type='fire'})", "Unknown ClientFX type: [string \"test\"]:1: "));

	// The number 5 is skipped but keeps its place: 'b' is the third argument, so its info is 3.
	sent = game.Send("PrecachedShadersToDD('a', 5, 'b')");
	REQUIRE(sent.size() == 2);
	CHECK(sent[1].record.type == EFX_PRECACHEDSHADERSINDD);
	CHECK(sent[1].record.flags == 10);
	CHECK(sent[1].record.info == 3);
	CHECK(sent[1].record.text == std::string("b"));
}

TEST_CASE("An effect for one client") {
	FunctionGame game;
	game.StartLevel();
	REQUIRE(game.host.ConnectClient(0, "Visitor") == "");
	const std::string player = std::to_string(g_pEM->GetLocalPlayer()->dwNumber);
	const auto sent = game.Send("UniClientFX({type=74}, " + player + ")");
	REQUIRE(sent.size() == 1);
	CHECK(sent[0].client == 0);
	CHECK(game.Warns("UniClientFX({type=74}, " + player + ", 1)", "UniClientFX must have second parameters - entity with client"));
	CHECK(game.recorder.effects.empty());
}

TEST_CASE("Obstacles for strikes and for looks") {
	FunctionGame game;
	game.StartLevel("box 5000 0 -5000  6000 9000 5000 surface 1\n");
	// Sets the world box by hand, marks it valid and links the monster to its room, as no frame is
	// run to do so. The wall from x 5000 to 6000 cuts off just the hidden one at 9000.
	const auto place = [&](u32 type, f32 x, EAIParty party) {
		CMonster* monster = game.Add(type)->GetMonster();
		monster->m_nParty = party;
		monster->origin = {x, 1000, 0};
		monster->room = 0;
		monster->m_WorldBox = {{x - 400, 1000, -400}, {x + 400, 1800, 400}};
		monster->m_dwState |= ESB_WORLD_BOX_VALID;
		g_pEM->LinkToRooms(monster);
		return std::to_string(monster->dwNumber);
	};
	const std::string attacker = place(ET_ACTOR, 0, EAP_NAZI), enemy = place(ET_PLAYER, 2000, EAP_PLAYER);
	const std::string hidden = place(ET_PLAYER, 9000, EAP_PLAYER);
	const auto strikes = [&](const std::string& a, const std::string& b, const char* distance) {
		return game.Run("return SPT_TraceMelee(" + a + ", " + b + ", " + distance + ")");
	};
	CHECK(strikes(attacker, enemy, "3000") == "true");
	CHECK(strikes(attacker, enemy, "500") == "false");
	CHECK(strikes(enemy, attacker, "3000") == "false"); // players don't strike like this
	CHECK(strikes(attacker, "4000", "3000") == "false");
	g_pEM->GetEntityAt(std::stoi(enemy))->GetMonster()->m_nParty = EAP_NAZI;
	CHECK(strikes(attacker, enemy, "3000") == "false");

	const std::string eye = "return EntityPtr(" + attacker + ", 'CEntity'):IsTracedTo(";
	CHECK(game.Run(eye + enemy + ", 3000)") == "true");
	CHECK(game.Run(eye + enemy + ", 1000)") == "false");
	// 30000 is far more than the 9000 between them, so only the wall can make this false.
	CHECK(game.Run(eye + hidden + ", 30000, 1)") == "false");
	CHECK(game.Run(eye + enemy + ", 3000, 1, 1)") == "false"); // five arguments: the number is a name
	g_pEM->GetEntityAt(std::stoi(enemy))->SetName(enemy.c_str(), false);
	CHECK(game.Run(eye + enemy + ", 3000, 1, 1)") == "true");
}

TEST_CASE("Weapons by their names") {
	FunctionGame game;
	const auto& chances = g_pWeaponMgr->m_HitChances;
	// A party name that isn't known goes to EAP_UNKNOWN, and a missing chance counts as 100. The
	// call with a number for the party leaves EAP_NEUTRAL at 0.
	game.Run("SetWeaponHitChance('nazi', 'mp40', 12.5) SetWeaponHitChance('nobody', 'mp40') SetWeaponHitChance(1, 'mp40', 5)");
	CHECK(chances[EAP_NAZI][EWI_MP40] == 12.5f);
	CHECK(chances[EAP_UNKNOWN][EWI_MP40] == 100);
	CHECK(chances[EAP_NEUTRAL][EWI_MP40] == 0);
	game.Run("SetWeaponHitChance('nazi', 'MP40', 1)");
	CHECK(chances[EAP_PLAYER][0] == 0);
	CHECK(game.Warns("PrecacheWeapon('MP40')", "PrecacheWeapon: invalid argument passed"));
	CHECK(game.Warns("RegisterSM(1, 'm')", "RegisterSM: First parameter must be Lua table"));
	CHECK(game.Warns("RegisterUBehavior({}, 5)", "RegisterUBehavior: Second parameter must be string - behavior name"));
	game.recorder.Clear();
	game.Run("PrecacheWeapon('none') CreateItemGroupe('g', 'a b') ApplyGroupeToMonster('g', 'nobody')");
	CHECK(game.Lines() == "warning: Monster with name nobody not exist!!!!\n");

	CActor* actor = static_cast<CActor*>(game.Add(ET_ACTOR));
	game.Run("EntityPtr(0, 'CActor'):AIC_PreferredWeapon('luger')");
	CHECK(actor->m_nPreferredWeapon == EWI_LUGER);
	actor->m_dwActorSettings |= AIAP_NOPREFERREDWEAPON;
	game.Run("EntityPtr(0, 'CActor'):AIC_PreferredWeapon(nil)");
	CHECK(actor->m_nPreferredWeapon == EWI_LUGER);
}

TEST_CASE("File names in one form") {
	// Runs of slashes of either kind become one slash, capitals become small letters and trailing
	// spaces go.
	static constexpr struct {
		const char* before;
		const char* after;
	} CASES[] = {
		{"Models\\\\Box//Big/\\A.MIF  ", "models/box/big/a.mif"},
		{"\\\\Server ", "/server "},
		{".", "."},
		{"", ""},
	};
	for (const auto& row : CASES) {
		// NormalizePath works in place, so each row is copied to a writable buffer; with its
		// closing zero a row must fit in 64 bytes.
		char path[64];
		std::strcpy(path, row.before);
		NormalizePath(path);
		CHECK(path == std::string(row.after));
	}
}
