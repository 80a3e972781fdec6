#include "tests/scripting/text_machines/script_game.h"

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "game/core/game_clock.h"
#include "game/scripting/text_machines/state_machine.h"

namespace {

// Notes the events that it gets, as "ET_OpenDoor 1 -1".
class CListener : public CEntity {
public:
	void PostEvent(CEvent* event, bool) override { Note(EventPtr(event)); }
	bool ProcessEvent(CEvent* event, bool) override {
		Note(EventPtr(event), "at once: ");
		return true;
	}

	std::vector<std::string> events;

private:
	void Note(EventPtr event, const char* before = "") {
		std::string line = before + std::string(g_EventInfo[event->id].name);
		for (i32 i = 0; i < event->args.count; i++) {
			static constexpr const char* KINDS[] = {"'", "v", "", "f", "?"};
			const CEventVar& value = event->args.values[i];
			line += std::string(" ") + KINDS[value.type] + value.GetString() + (value.type == EVT_STRING ? "'" : "");
		}
		events.push_back(line);
	}
};

struct CommandGame : ScriptGame {
	CListener self;

	// The events that these commands post to the object that the script drives.
	std::vector<std::string> Exec(const std::string& commands) {
		recorder.Clear();
		self.events.clear();
		CStateMachine machine;
		REQUIRE(machine.LoadStates("state a { on_entry { " + commands + " } }"));
		machine.ProcessState(self);
		return self.events;
	}
	CListener& Add(const char* name) {
		const i32 index = g_pEM->m_Entities.Take();
		CListener* entity = new CListener;
		g_pEM->m_Entities[index] = entity;
		entity->m_dwType = ET_DUMMY;
		entity->dwNumber = index;
		entity->m_nUID = EntityUid(700 + index);
		entity->SetName(name, false);
		return *entity;
	}
};

} // namespace

TEST_CASE("commands post events with these arguments") {
	CommandGame game;
	const CListener& enemy = game.Add("enemy");
	const std::string index = std::to_string(enemy.dwNumber), uid = std::to_string(i32(enemy.m_nUID));
	const std::string none = " v(0.000000, 0.000000, 0.000000)";
	const std::pair<const char*, std::string> cases[] = {
		{"open_self", "ET_OpenDoor 1 -1"},
		{"close_self", "ET_OpenDoor 0 -1"},
		{"unlock_self", "ET_LockDoor 0 -1"},
		{"solid", "ET_Solid 1"},
		{"help_message ( \"Look up\" )", "ET_MsgToLastActivator 182 'Look up'"},
		{"active ( 5 )", "ET_Active 1"},
		{"shoot ( gun 1 2 3 4 5 6 7 8 9 )", "ET_Shoot -1 'gun' f1.000000 f2.000000 f3.000000 f4.000000 f5.000000 f6.000000 "
	                                        "f7.000000 f8.000000 f9.000000"},
		{"hide", "ET_Hide -1 1"},
		{"sound ( 2 horn )", "ET_PlaySound 0 2 'horn'"},
		{"loopsound ( hum )", "ET_Loopsound 0 'hum'"},
		{"damage_activators ( 1 2 3 4 5 )", "ET_DamageActivators f1.000000 f2.000000 v(3.000000, 4.000000, 5.000000)"},
		{"destroy_self", "ET_InflictDamage 4095 4095 10000 0" + none + none + none},
		{"turn_scripted ( 2 )", "ET_ScriptTurnScripted -1 'on'"},
		{"explosion ( big 1 2 3 4 5 6 )", "ET_Explosion 'big' v(1.000000, 2.000000, 3.000000) 4 5 6"},
		{"actor_turn ( left 2 3 )", "ET_ScriptActorTurn 'left' 2 f3.000000"},
		{"selfdamage ( 10 enemy headshot 2 )", "ET_ScriptedDamage " + index + " f10.000000 'headshot' f2.000000"},
		{"selfdamage ( 10 nobody headshot 2 )", "ET_ScriptedDamage 4095 f10.000000 'headshot' f2.000000"},
		{"deleteenemy ( enemy )", "ET_DeleteEnemy " + uid},
		{"deleteallenemy", "ET_DeleteEnemy 0"},
		{"unlocknodes", "ET_LockUnlockNodes 1"},
		{"casteffect_here ( smoke )", "ET_CastEffect 'casteffect_here' 'smoke'"},
		{"casteffect_tag ( smoke hand )", "ET_CastEffectTag 'casteffect_tag' 'smoke' 'hand'"},
		{"take_weapon ( mp40 5 20 )", "ET_TakeWeapon 'mp40' f0.500000 f2.000000"},
		{"actor_shoot ( 250 500 2 )", "ET_ActorShoot f0.250000 f0.500000 2"},
		{"stop_entity_sounds", "ET_Effect 70"},
		{"corpse ( 1 )", "at once: ET_ScriptTurnCorpse 1"},
		{"wake_up ( $self )", "ET_ForceWakeUp"},
		{"postevent ( settexbits \"3, four\" )", "ET_SetTexBits '3' 'four'"},
		{"initservercommand ( \"settexbits 3\" )", "ET_SetTexBits 'settexbits' '3'"},
	};
	for (const auto& [command, event] : cases) {
		CAPTURE(command);
		CHECK(game.Exec(command) == std::vector<std::string>{event});
	}
}

TEST_CASE("commands for others than the script's own object") {
	CommandGame game;
	CListener& door = game.Add("door");
	CHECK(game.Exec("entity_cmd ( door ) open_self hide") == std::vector<std::string>{"ET_Hide -1 1"});
	CHECK(door.events == std::vector<std::string>{"ET_OpenDoor 1 -1"});

	// Commands for a missing entity are skipped.
	CHECK(game.Exec("entity_cmd ( gate ) sound ( 1 x ) hide") == std::vector<std::string>{"ET_Hide -1 1"});
	CHECK(game.Printed("[Warning] Entity \"gate\" not found!"));
	CHECK(game.Exec("hide entity_cmd ( gate )").size() == 1);

	door.events.clear();
	game.Exec("wake_up ( door ) damage ( door 5 nobody legsshot 1 )");
	CHECK(door.events == std::vector<std::string>{"ET_ForceWakeUp", "ET_ScriptedDamage 4095 f5.000000 'legsshot' f1.000000"});
	game.Exec("wake_up ( gate ) damage ( gate 5 nobody legsshot 1 ) deleteenemy ( gate )");
	CHECK(game.Printed("Can't find monster 'gate' to wake up"));
	CHECK(game.Printed("Can't find entity 'gate' to damage it"));
	CHECK(game.Printed("Can't find entity 'gate' to delete it"));

	door.events.clear();
	door.room = 0;
	g_pEM->LinkToRooms(&door);
	game.Exec("posteventtoroom ( hall settexbits \"dummy nothing\" 5 ) posteventtoroom ( hall settexbits \"\" 5 ) "
	          "posteventtoroom ( attic settexbits dummy 5 )");
	CHECK(door.events == std::vector<std::string>{"ET_SetTexBits '5'"});
	CHECK(game.Printed("SM command 'posteventtoroom' error: room 'attic' does not exist"));
}

TEST_CASE("commands that clients see") {
	struct Case {
		const char* command;
		i32 type, originator;
		u32 flags;
		i32 info;
		f32 x;
		const char* text;
	};
	const Case cases[] = {
		{"fade ( 7 1500 )", EFX_FADEIN, 4095, 3, 3, 1.5f, ""},
		{"fade ( -4 100 )", EFX_FADEOUT, 4095, 3, -2, 0.1f, ""},
		{"total_fade ( 3 )", EFX_FADETOTAL, 3, 0, 0, 0, ""},
		{"start_stream ( tune 4 )", EFX_STREAMCTRL, 1, 10, 4, 0, "tune"},
		{"unload_stream ( march )", EFX_STREAMCTRL, 3, 8, 0, 0, "march"},
		{"pause_track ( 0 )", EFX_AUDIOCTRL, 1, 0, 0, 0, ""},
		{"unhidebrush ( wall )", EFX_HIDEBRUSH, 0, 8, 0, 0, "wall"},
		{"hideroom ( hall )", EFX_HIDEROOM, 0, 2, 1, 0, ""},
		{"scripttext ( Paris )", EFX_SCRIPT_PLACE_MSG, 4095, 8, 0, 0, "paris"},
	};
	CommandGame game;
	for (const Case& c : cases) {
		CAPTURE(c.command);
		game.Exec(c.command);
		REQUIRE(game.recorder.effects.size() == 1);
		CHECK(game.recorder.effects[0].client == -1);
		const ClientFXRecord& fx = game.recorder.effects[0].record;
		CHECK(fx.type == c.type);
		CHECK(fx.originator == c.originator);
		CHECK(fx.flags == c.flags);
		CHECK(fx.info == c.info);
		CHECK(fx.origin.x == c.x);
		CHECK(fx.entity == 4095);
		CHECK(fx.text == std::string(c.text));
		CHECK(fx.textLength == i32(std::string(c.text).size()));
	}
	game.Exec("hideroom ( attic )");
	CHECK(game.recorder.effects.empty());
	CHECK(game.Printed("Error!!! HIDEROOM: room 'attic' not found"));

	// Who joins later hears the streams that haven't been stopped.
	game.Exec("start_stream ( march 1 ) stop_stream ( march )");
	game.recorder.effects.clear();
	game.host.ConnectClient(0, "Ann");
	std::string heard;
	for (const SentEffect& effect : game.recorder.effects) {
		heard += effect.record.type == EFX_STREAMCTRL ? effect.record.text : "";
	}
	CHECK(heard == "tune");
}

TEST_CASE("commands of a script reach the console") {
	CommandGame game;
	game.Exec("levelresult ( 3 ) setcvar ( game_temp 12 ) setcvar ( nothing 1 ) execute ( \"game_type 7\" )");
	CHECK(game.host.console.GetVariableInt("sv_levelresult") == 3);
	CHECK(game.host.console.GetVariableInt("game_temp") == 12);
	CHECK(game.host.console.GetVariableInt("game_type") == 7);
	CHECK(game.Printed("SetCVar: nothing is not a valid var name"));

	game.host.ConnectClient(0, "Ann");
	game.host.console.SetVariableInt("g_gamemode", 2);
	game.Exec("game_over ( Done )");
	CHECK(game.Printed("GameOver sm command can only be used in single-player mode"));
	CHECK(game.host.console.GetVariableString("game_endmessage") == std::string("SYS_gameover"));
	game.host.console.SetVariableInt("g_gamemode", 0);
	game.Exec("game_over ( Done )");
	CHECK(game.host.console.GetVariableString("game_endmessage") == std::string("done"));
}

TEST_CASE("scripts without an entity still reach the local player, a frame later") {
	ScriptGame game;
	game.host.ConnectClient(0, "Ann");
	game.Run("state a { on_entry { help_message ( Jump ) play_wave ( horn ) radio_sound ( bell ) open_self } }");
	const auto sent = [&game](i32 type) {
		i32 count = 0;
		for (const SentEffect& effect : game.recorder.effects) {
			count += effect.client == 0 && effect.record.type == type;
		}
		return count;
	};
	game.Frame();
	CHECK(sent(EFX_HELP_MESSAGE) == 0);
	CHECK(sent(EFX_RADIO) == 1);
	game.Frame();
	CHECK(sent(EFX_HELP_MESSAGE) == 1);
	CHECK(sent(EFX_RADIO) == 1);
	game.Frame();
	CHECK(sent(EFX_HELP_MESSAGE) + sent(EFX_RADIO) == 0);
	// Only the player's own events are left.
	CHECK(g_EventPool.GetUsedCount() == g_pEM->GetLocalPlayer()->GetQueuedCount());
}
