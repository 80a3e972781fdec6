#include <doctest/doctest.h>

#include "game/core/ai_timer.h"
#include "game/core/tagged_memory.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/script_vars.h"
#include "game/scripting/lua_machines/lua_sm_storage.h"
#include "game/scripting/lua_machines/lua_state_machine.h"
#include "tests/scripting/lua/script_game.h"

// Machines of one entity. Handlers made by "note" add their name to "log" and answer with the given text.
struct MachineGame : ScriptGame {
	CEntity* door = Add("door");

	MachineGame() {
		Run(R"(log = ''
			function note(name, answer)
				return function(info, args) log = log .. name .. ' ' return answer end
			end)");
	}

	static CEntity* Add(const char* name) {
		CEntity* entity = g_pEM->Create(ET_CUSTOM);
		REQUIRE(entity);
		entity->SetName(name, false);
		return entity;
	}
	CLuaStateMachine* Start(const char* text) { return g_pLuaSMStorage->GetMachine(g_pLuaSMStorage->CreateMachine(door, text)); }
	// The names that the handlers have left since the last time.
	std::string TakeLog() { return Run("local l = log log = '' return l"); }
	static std::string StateOf(const CLuaStateMachine* machine) {
		const CLuaScriptState* state = machine ? machine->GetState() : nullptr;
		return state ? state->m_Name.text : "none";
	}
	std::string Frame() {
		g_pLuaSMStorage->Update();
		return TakeLog();
	}
};

TEST_CASE("Handlers lead a machine from state to state") {
	MachineGame game;
	game.Run(R"(RegisterSM({
		init = {on_entry = note('i+'), on_exit = note('i-'), states = function() log = log .. 'i? ' return go end},
		Back = {on_entry = note('b+', 'PREV_STATE'), on_exit = note('b-')},
		["end"] = {on_entry = note('e+', 'init'), on_exit = note('e-')},
		user_data = {on_entry = note('never')}, other = 5
	}, 'm'))");
	const CLuaStateMachine* machine = game.Start("m");
	CHECK(game.TakeLog() == "i+ ");
	game.Run("go = 'nowhere'");
	CHECK(game.Frame() == "i? i- "); // told that it is left, though it stays
	game.Run("go = 'init'");
	CHECK(game.Frame() == "i? i- i- i+ ");
	game.Run("go = 'back'");
	CHECK(game.Frame() == "i? i- i- b+ b- i+ ");
	CHECK(game.StateOf(machine) == "init");
	game.Run("go = 'End'");
	CHECK(game.Frame() == "i? i- i- e+ "); // no way leads out of the end
	CHECK(g_pLuaSMStorage->GetMachine(0) == nullptr);
	CHECK(game.Frame() == "");

	// Without a state "end", and without one at all.
	game.Run("RegisterSM({init = {states = note('i?', 'end'), on_exit = note('i-')}}, 'endless') RegisterSM({}, 'empty')");
	game.Start("endless");
	CHECK(game.StateOf(game.Start("empty")) == "none");
	CHECK(game.Frame() == "i? i- ");
	CHECK(g_pLuaSMStorage->GetMachine(0) == nullptr);
	CHECK(g_pLuaSMStorage->GetMachine(1));
	game.door->m_fHealth = 0; // a dying entity counts as gone
	game.Frame();
	CHECK(g_pLuaSMStorage->GetMachine(1) == nullptr);
}

TEST_CASE("Machines that can't be, and those that run in circles") {
	MachineGame game;
	CHECK(game.Start("missing 5") == nullptr);
	CHECK(game.Printed("Lua State machine 'missing' not found"));
	CHECK(game.Start("") == nullptr);
	CHECK(g_pLuaSMStorage->CreateMachine(nullptr, "m") == -1);
	game.Run("RegisterSM({init = {on_entry = note('a', 'b')}, b = {on_entry = note('b', 'init')}}, 'round')");
	CLuaStateMachine* machine = game.Start("round");
	CHECK(game.TakeLog().size() == 200); // 100 changes
	CHECK(game.StateOf(machine) == "b");
	CHECK(game.Printed("'round' changes its state without end; it stays in 'b'"));

	game.Run("for i = 1, 30 do t = t or {} t['s' .. i] = {} end RegisterSM(t, 'many')");
	const CLuaSMDesc* many = g_pLuaSMStorage->FindDesc("many");
	CHECK(many->GetState(23));
	CHECK(many->GetState(24) == nullptr);
	// The first description with a name is kept, in the storage and in saves.
	game.Run("RegisterSM({init = {}}, 'many') for i = 1, 200 do RegisterSM({}, 'n' .. i) end");
	CHECK(many == g_pLuaSMStorage->FindDesc("many"));
	CHECK(game.Run("return tostring(lua_sm_storage.many.init)") == "nil");
	CHECK(g_pLuaSMStorage->FindDesc("n126"));
	CHECK(g_pLuaSMStorage->FindDesc("n127") == nullptr);
	for (i32 i = 1; i < CLuaSMStorage::MAX_MACHINES; i++) {
		game.Start("n1");
	}
	CHECK(game.Start("n1") == nullptr);
}

TEST_CASE("A description inherits everything from its base") {
	MachineGame game;
	game.Run(R"(
		RegisterSM({init = {on_entry = note('base+'), states = note('base?')}, own = {},
			on_script_event = note('common'), user_data = {help = function() return 'help' end, n = 1}}, 'base')
		RegisterSM({INIT = {on_entry = note('new+')}, user_data = {m = 2}}, 'derived', 'base')
		RegisterSM({init = {on_script_event = function(info, args)
			log = log .. info.ev.type .. info.ev.ent_id .. info.ev.number .. info.ev.string .. args:GetString(1) .. ' '
			local own, base, gone = info.pSM:GetUserTable(), info.pSM:GetUserTable('base'), info.pSM:GetUserTable('last')
			log = log .. own.help() .. tostring(own.n) .. tostring(own.m) .. tostring(base.n) .. tostring(gone) .. ' '
			log = log .. tostring(info.pSM:GetStateTable().mark) .. tostring(info.pSM:GetStateTable('derived').mark)
		end, mark = 'here'}}, 'last', 'derived')
	)");
	game.Start("derived");
	CHECK(game.TakeLog() == "new+ ");
	CHECK(game.Frame() == "base? ");
	game.Run("PostQEvent('door', ET_SendLuaSMEvent, 'greet', 7, 8, 'you')");
	game.door->ProcessQueue(true);
	CHECK(game.TakeLog() == "common ");
	game.door->m_fHealth = 0;
	game.Frame();
	game.door->m_fHealth = 100;
	game.Run("ProcessQEvent('door', ET_SetLuaSM, 'last, 5 open')");
	game.TakeLog();
	game.Run("ProcessQEvent('door', ET_SendLuaSMEvent, 'greet', 7, 8, 'you')");
	CHECK(game.TakeLog() == "greet78youopen helpnilnil1nil herenil");
	game.Run("CLuaStateMachine.GetUserTable(5)");
	CHECK(game.Printed("error in function 'func'"));
}

TEST_CASE("Timers run on the AI's clock and end with the state") {
	MachineGame game;
	game.Run(R"(RegisterSM({
		init = {on_entry = function(info) info.pSM:SetTimer(2) end, timer_end = note('over', 'next')},
		next = {on_entry = function(info) info.pSM:SetTimer(5, 4) info.pSM:SetVar('Count', 2.9) info.pSM:SetVar('text', '7') end,
			states = function() return again end, timer_end = note('late')}
	}, 't'))");
	g_fAIMoment = g_fAITime = 10;
	CLuaStateMachine* machine = game.Start("t");
	g_fAIMoment = g_fAITime = 12;
	CHECK(game.Frame() == "");
	g_fAIMoment = g_fAITime = 12.01f;
	CHECK(game.Frame() == "over ");
	g_fAIMoment = g_fAITime = 13.02f;
	CHECK(game.Frame() == "late ");
	CHECK(game.Frame() == "");
	game.Run("again = 'next'");
	game.Frame();
	game.Run("again = 'init'");
	game.Frame(); // the state's own timer starts anew
	CHECK(machine->m_fTimerDuration == 2);
	CHECK(machine->GetVar("count") == 2);
	CHECK(machine->GetVar("text") == 0);
	CHECK(machine->GetStringVar("text") == std::string("7"));
}

TEST_CASE("A saved machine goes on where it was") {
	MachineGame game;
	game.Run(R"(
		RegisterSM({init = {on_entry = function(info) info.pSM:SetTimer(3) end, timer_end = function() return 'end' end}}, 'm')
		RegisterSM({init = {on_entry = note('+')}, wait = {states = note('?')}}, 'derived', 'm')
	)");
	g_fAIMoment = g_fAITime = 100;
	game.Start("m gone");
	CLuaStateMachine* machine = game.Start("m 5 open");
	machine->m_pVars = MakeObject<CScriptVars>(TAG_LEVEL);
	machine->m_pVars->m_Records.Allocate(9, TAG_LEVEL);
	machine->SetVar("first", 1);
	AssignOwnedText(machine->m_pVars->m_Records[8].name, "far", TAG_LEVEL);
	machine->m_pVars->m_Records[8].integer = -8;
	CLuaStateMachine* derived = game.Start("derived");
	derived->SetState("wait");
	derived->m_dwEventBits = 0x80000001;
	g_fAIMoment = g_fAITime = 101;
	g_pLuaSMStorage->GetMachine(0)->SetState("end");
	game.Frame();
	game.TakeLog();
	game.Reload();

	CHECK(g_pLuaSMStorage->GetMachine(0) == nullptr);
	machine = g_pLuaSMStorage->GetMachine(1);
	REQUIRE(machine);
	CHECK(game.StateOf(machine) == "init");
	REQUIRE(machine->m_Arguments.count == 2);
	CHECK(machine->m_Arguments.GetInt(0) == 5);
	CHECK(machine->m_Arguments.GetString(1) == std::string("open"));
	CHECK(machine->GetVar("first") == 1);
	CHECK(machine->GetVar("far") == -8);
	derived = g_pLuaSMStorage->GetMachine(2);
	CHECK(game.StateOf(derived) == "wait");
	CHECK(derived->m_dwEventBits == 0x80000001);
	CHECK(derived->m_pVars == nullptr);
	CHECK(derived->m_pDesc->m_pBase == machine->m_pDesc);
	g_fAIMoment = g_fAITime = 103;
	CHECK(game.Frame() == "? ");
	CHECK(g_pLuaSMStorage->GetMachine(1));
	g_fAIMoment = g_fAITime = 103.01f;
	game.Frame();
	CHECK(g_pLuaSMStorage->GetMachine(1) == nullptr);

	// A description that the scripts have dropped leaves its machines alone.
	game.Run("lua_sm_storage.derived = nil");
	game.Reload();
	CHECK(game.Frame() == "");
	CHECK(g_pLuaSMStorage->GetMachine(2)->m_pDesc == nullptr);
	game.Run("PostQEvent('door', ET_SendLuaSMEvent, 'greet')");
}

TEST_CASE("A machine goes on after its level was loaded") {
	TestFolder folder;
	TestGame game;
	folder.Write("levels/hall/hall.map", "room hall\nvolume -50000 0 -50000  50000 100000 50000\n");
	folder.Write("levels/hall/lua/main.lua", R"(
		RegisterSM({
			init = {on_entry = function(info) info.pSM:SetTimer(3) end, timer_end = function() return "end" end},
			["end"] = {on_entry = function(info, args) ended = args:GetInteger(0) .. args:GetString(1) .. info.self_id end}
		}, "m"))");
	REQUIRE(game.host.StartLevel("hall") == "");
	REQUIRE(game.host.ConnectClient(0, "Visitor") == "");
	const i32 entity = g_pEM->Create(ET_DUMMY)->dwNumber;
	PauseAI(); // so that only the test moves its time
	g_fAIMoment = g_fAITime = 50;
	CHECK(g_pLuaScript->DoString(("PostQEvent(" + std::to_string(entity) + ", ET_SetLuaSM, 'm 5 open')").c_str()) == LS_DONE);
	game.host.RunFrames(2);
	REQUIRE(g_pLuaSMStorage->GetMachine(0));
	g_fAIMoment = g_fAITime = 51;
	REQUIRE(game.host.Save("machine") == "");
	REQUIRE(game.host.Load("machine") == "");
	PauseAI();
	g_fAIMoment = g_fAITime = 53;
	game.host.RunFrames(1);
	REQUIRE(g_pLuaSMStorage->GetMachine(0));
	g_fAIMoment = g_fAITime = 53.01f;
	game.host.RunFrames(1);
	CHECK(g_pLuaSMStorage->GetMachine(0) == nullptr);
	CHECK(g_pLuaScript->GetGlobal("ended").ToString() == "5open" + std::to_string(entity));
}
