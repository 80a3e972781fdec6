#include <doctest/doctest.h>

#include "engine/client_effects.h"
#include "game/scripting/lua/lua_script.h"
#include "game/scripting/sm_vars.h"
#include "game/weapons/ai_item_info.h"
#include "tests/console/asking.h"
#include "tests/creatures/player_game.h"

struct PlayConsole : Asking<PlayerGame> {
	using Asking::Asking;

	ClientFXRecord LastEffect(i32 type) const {
		ClientFXRecord found;
		for (const SentEffect& effect : host.recorder.effects) {
			found = effect.record.type == type ? effect.record : found;
		}
		return found;
	}
};

TEST_CASE("a client without a body is told so, by each command in its own words") {
	PlayConsole console;
	console.Check(-1, {{"damage nobody", "No such entity"},
	                   {"suicide", "You're not in game"},
	                   {"playerpos", "You're not in game"},
	                   {"fly", "Invalid client"},
	                   {"weapon", "Invalid client"},
	                   {"drop", "Invalid client"},
	                   {"addwpn", "addwpn { <weapon_id> | all }"},
	                   {"addwpn 1", "Invalid client"},
	                   {"spawn a b", "Invalid client"},
	                   {"spawn_marker (1 2 3) 0", "Error: some arguments were not defined"},
	                   {"spawn_physic a", "can't find debug entity"},
	                   {"setcamera 3p", "You're not in game"},
	                   {"setcamera", "setcamera { none | 3p | follow }"}});
	console.Check(0, {{"weapon", "No arguments"}, {"weapon 3", "You're not in game"}, {"spawn a b", "Client has not been spawned"}});
	CHECK(console.Ask(-1, "addammo ?").find("0 = 'ampules'") != std::string::npos);
}

TEST_CASE("a player's life, place and eyes from the console") {
	PlayConsole console;
	CPlayer* player = console.Join();
	player->SetOrigin({10, 20, 30});
	console.Check(0, {{"playerpos -monsteradd mifs/characters/soldier",
	                   "spawn_monster (mifs/characters/soldier) (10.00000 20.00000 30.00000) 0 () ()"},
	                  {"playerpos -disttoent 4000", "Room: 0 Origin: 10.000000 20.000000 30.000000; distance <noentity>"},
	                  {"playerpos -nothing 1", ""},
	                  {"setdbgent Ann0", "Entity has been successfully set"},
	                  {"setdbgent nobody", "Can't set nobody"},
	                  {"incarnate Ann0 nobody", "Incorrect name"},
	                  {"setcamera follow", "setcamera follow <entity_name>"},
	                  {"setcamera follow nobody", "No entity 'nobody' exist"},
	                  {"setcamera 3P", "Unknown subcommand '3P', command ignored"},
	                  {"setcamera 3p", "Third person mode on"}});
	CHECK(g_pEM->m_nSelectedEntity == NO_ENTITY);
	CHECK(player->m_nCameraMode == PCM_ORBIT);

	console.Ask(0, "fly");
	CHECK(console.host.recorder.Texts(LogKind::Notice) == std::vector<std::string>{"*Ann0* fly on"});
	CHECK((player->m_dwState & ESB_SPECTATOR) != 0);
	console.Ask(0, "fly");
	CHECK((player->m_dwState & ESB_SPECTATOR) == 0);
	console.Ask(0, "damage Ann0 30");
	console.host.RunFrames(2);
	CHECK(player->m_fHealth == doctest::Approx(70));
	console.Ask(0, "suicide");
	console.host.RunFrames(2);
	CHECK((player->m_dwState & ESB_DYING) != 0);
	console.Check(0, {{"fly", ""}, {"nextweapon", ""}, {"addammo all", "EFL_CORPSE flag set"}});
}

TEST_CASE("weapons and ammunition from the console") {
	PlayConsole console;
	CPlayer* player = console.Join();
	console.Check(0, {{"weapon 9", "Can't select weapon slot #9"},
	                  {"weapon 40", "Invalid Weapon Type '40'"},
	                  {"weapon nothing", "Can't select weapon slot #31"},
	                  {"addwpn mp40", "Incorrect number. Use addwpn ? to list available numbers"},
	                  {"selwpn 15", "Player has no weapon 15 (mp40)"},
	                  {"selwpn 31", "Incorrect number. Use addwpn ? to list available numbers"},
	                  {"addammo 21", "Incorrect number. Use addammo ? to list available numbers"}});
	console.Ask(0, "addwpn 15");
	CHECK((player->m_dwWeaponMask >> EWI_MP40 & 1) == 1);
	const i32 before = player->GetAmmo(AMMO_9MM);
	console.Ask(0, "addammo 1");
	CHECK(player->GetAmmo(AMMO_9MM) == before + 5000);
	// The name of weapon 3 selects slot 3, where the submachine gun is.
	console.Ask(0, "weapon grenade");
	CHECK(player->m_nPlayerSlot == EWS_MGUN);

	console.Ask(0, "weapon_hit_chance nazi mp40 0.5");
	console.Check(0, {{"weapon_hit_chance nazi mp40", "Party: nazi, Weapon: mp40, Chance: 0.50"},
	                  {"weapon_hit_chance nazi spoon", "weapon_hit_chance <party_name> <weapon_name> [<value>]"},
	                  {"update_game_item nobody key 6", "assuming default client\nError !, unrecognized command."}});
}

TEST_CASE("objectives keep their places") {
	PlayConsole console;
	CPlayer* player = console.Join();
	console.Check(-1, {{"objective_add bridge", "Objective added"},
	                   {"objective_add tower", "Objective added"},
	                   {"objective_add bridge", ""},
	                   {"objective_add ?", "objective_add <book_entry>"},
	                   {"objective_add \"two words\"", "objective_add <book_entry>"},
	                   {"objective_accomplish moat", "Can't accomplish objective 'moat' - no such objective"},
	                   {"objective_accomplish tower", "Objectives updated"}});
	CHECK(std::string(game_objectives.Text()) == "bridge tower");
	CHECK(game_objectives_acmpl.Int() == 2);
	CHECK(console.LastEffect(EFX_HELP_MESSAGE).originator == player->dwNumber);
	CHECK(console.LastEffect(EFX_OBJECTIVES_SHOW).originator == 2);
	// Names that no longer fit are refused whole.
	const std::string longName(110, 'x');
	CHECK(console.Ask(-1, "objective_add " + longName) == "Objective added\n");
	CHECK(console.Ask(-1, "objective_add gate") == "objective_add <book_entry>\n");
	CHECK(std::string(game_objectives.Text()) == "bridge tower " + longName);
	gm->pConsole->SetVariableString("game_objectives", "");
	gm->pConsole->SetVariableInt("game_objectives_acmpl", 0);
}

TEST_CASE("limits of a match, and who may throw out whom") {
	{
		PlayConsole alone;
		alone.Join();
		alone.Check(-1, {{"timelimit 5", "Can't change timelimit in single player game"},
		                 {"fraglimit 5", "Frag limit makes no sense in single player hame"}});
	}
	PlayConsole console(1);
	for (i32 client = 0; client < 3; client++) {
		console.Join(client);
	}
	console.Ask(-1, "timelimit 1500 1");
	CHECK(game_timelimit.Int() == 999);
	CHECK(game_timelimit_invert.Int() == 1);
	console.Ask(-1, "fraglimit -5");
	CHECK(game_fraglimit.Int() == 0);
	console.Check(1, {{"kick_id 2", "You can't kick other players."}, {"kick Ann2", "You can't kick other players."}});
	for (const char* line : {"incarnate Ann2 Ann1", "untie Ann2", "setvar alarm 1", "spawn_physic crate"}) {
		CHECK(console.Ask(1, line) == "That needs the rights of the server.\n");
	}
	CHECK(console.Ask(0, "untie Ann2") == "");
	// What the level's scripts do for him needs no rights.
	REQUIRE(g_pLuaScript->DoBuffer("function OnClientCommand() ExecCmd('setvar alarm 1') end", "test") == LS_DONE);
	CHECK(console.Ask(1, "alarm") == "");
	CHECK(g_pSMVars->GetVarN("alarm") == 1);
	REQUIRE(g_pLuaScript->DoBuffer("function OnClientCommand() ExecCmd_Append('setvar alarm 2') end", "test") == LS_DONE);
	console.Ask(1, "alarm");
	console.host.RunFrames(2);
	CHECK(g_pSMVars->GetVarN("alarm") == 2);
	CHECK(console.Ask(1, "setvar alarm 3") == "That needs the rights of the server.\n");
	console.Check(-1, {{"kick Ann2", "Invalid client"}, {"set_server_cfg_var a", "usage : set_server_cfg_var <var_name> <var_value>"}});
	console.Check(0, {{"kick_id 0", "You cannot kick host player"},
	                  {"kick_id Ann2", "kick <player id>. See command: show_players_id"},
	                  {"kick nobody", "Unknown player name"},
	                  {"kick Ann0", "You cannot kick host player"}});
	CHECK(console.host.IsClientConnected(2));
	console.Ask(0, "kick_id 2");
	console.host.RunFrames(2);
	CHECK_FALSE(console.host.IsClientConnected(2));
	CHECK(console.host.IsClientConnected(1));
}

TEST_CASE("effects for the clients are sent as they are typed") {
	PlayConsole console;
	console.Ask(-1, "dbg_fade_ctrl 1 500 2000");
	const ClientFXRecord fade = console.LastEffect(EFX_FADE_CTRL);
	CHECK(fade.flags == 0x46);
	CHECK(fade.info == 1);
	CHECK(fade.entity == 131072500);
	console.Ask(-1, "test_tutorial " + std::string(200, 'a'));
	CHECK(console.LastEffect(EFX_HUD_SHOW_TUTORIAL).textLength == 127);
	console.Check(-1, {{"test_effect", "Effect name needed"}, {"test_effect any", "Can't trace to entity"}});
}

TEST_CASE("clearing a level marks its items at once and spares players, and markers unless it is for them") {
	PlayConsole console;
	const CPlayer* player = console.Join();
	CEntity *marker = g_pEM->Create(ET_ITEM), *medikit = g_pEM->Create(ET_ITEM);
	medikit->GetItemInfo()->m_nItemType = AIT_HEALTH;
	const auto isMarked = [](const CEntity* entity) { return (entity->m_dwState & ESB_DYING) != 0; };
	console.Check(-1, {{"killentities Item", "killentities [actor|mark|destructible|technics|projectile]"}, {"killentities", ""}});
	CHECK(isMarked(medikit));
	CHECK_FALSE(isMarked(marker));
	console.Ask(-1, "killentities mark");
	CHECK(isMarked(marker));
	console.host.RunFrames(2);
	CHECK(player->m_fHealth == 100);
}

TEST_CASE("events go to whoever is named, with texts as arguments") {
	PlayConsole console;
	const CPlayer* player = console.Join();
	const std::string index = std::to_string(player->dwNumber), uid = std::to_string(i32(player->m_nUID));
	console.Check(-1, {{"send_event_to_entity nobody healths", "Error ! Entity with name 'nobody' not found."},
	                   {"send_event_to_entity Ann0 nonsense", "Error ! Invalid Event Name 'nonsense'."},
	                   {"send_event_to_entity_by_id 5000 healths", "Error ! Entity with id 5000 not found."},
	                   {"send_event_to_entity_by_uid 5000 healths", "Error ! Entity with uid 5000 not found."}});
	const std::pair<std::string, f32> cases[] = {
		{"send_event_to_entity Ann0", 50}, {"send_event_to_entity_by_id " + index, 40}, {"send_event_to_entity_by_uid " + uid, 30}};
	for (const auto& [command, health] : cases) {
		CHECK(console.Ask(-1, command + " healths healths " + std::to_string(health)) == "");
		console.host.RunFrames(2);
		CHECK(player->m_fHealth == health);
	}
}
