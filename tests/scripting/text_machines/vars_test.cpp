#include "tests/scripting/text_machines/script_game.h"

#include "engine/stream/media.h"
#include "game/core/tagged_memory.h"
#include "game/scripting/lua/lua_script.h"
#include "game/scripting/sm_vars.h"

using Lines = std::vector<std::string>;

namespace {

// Counts the changes of which it hears.
class CWatcher : public CEntity {
public:
	bool ProcessEvent(CEvent* event, bool keep) override {
		if (event->id != ET_SMVarChangeNotification) {
			return false;
		}
		heard += event->args.GetString(0);
		if (!keep) {
			event->Delete();
		}
		return true;
	}
	std::string heard;
};

struct VarsGame : ScriptGame {
	CSMVars& vars = *g_pSMVars;

	CWatcher& AddWatcher() {
		const i32 index = g_pEM->m_Entities.Take();
		CWatcher* watcher = new CWatcher;
		g_pEM->m_Entities[index] = watcher;
		watcher->m_dwType = ET_DUMMY;
		watcher->dwNumber = index;
		watcher->m_nUID = EntityUid(g_pEM->m_nNextUID++);
		return *watcher;
	}
	// A global value of the level's scripts.
	std::string Global(const char* name) {
		const char* text = g_pLuaScript->GetGlobal(name).ToString();
		return text ? text : "nil";
	}
	void Console(const char* line) { host.commands.Run(-1, line); }
};

} // namespace

TEST_CASE("a subscriber of a variable is told of each change once and immediately") {
	VarsGame game;
	REQUIRE(g_pLuaScript->DoString(
				"calls = '' function OnChangeSMVar_v(name, old, new) calls = calls .. name .. old .. '>' .. new .. ';' end") == LS_DONE);
	game.vars.SetVar("v", 0); // a variable that exists can be watched as well
	CWatcher* watchers[] = {&game.AddWatcher(), &game.AddWatcher(), &game.AddWatcher()};
	for (CWatcher* watcher : watchers) {
		game.vars.AddVar("v", watcher->dwNumber);
	}
	const i32 events = g_EventPool.GetUsedCount();
	game.Console("setvar v 1");
	game.Console("setvar v 1.0");
	game.Console("setvar w 5");
	for (CWatcher* watcher : watchers) {
		CHECK(watcher->heard == "v");
	}
	CHECK(game.Global("calls") == "v0>1;");
	CHECK(g_EventPool.GetUsedCount() == events);

	// Texts that are no numbers count as 0.
	game.Console("setvar v open");
	game.Console("setvar v closed");
	CHECK(watchers[0]->heard == "vv");
	CHECK(game.Global("calls") == "v0>1;v1>0;");

	// An entity in the place of a deleted subscriber isn't a subscriber.
	watchers[0]->m_nUID = EntityUid(9999);
	game.vars.SetVar("v", 2.5f);
	CHECK(watchers[0]->heard == "vv");
	CHECK(watchers[1]->heard == "vvv");

	// Who begins to watch a variable that isn't 0 hears of it in his first update.
	CWatcher& late = game.AddWatcher();
	game.vars.AddVar("v", late.dwNumber);
	CHECK(late.heard.empty());
	late.ProcessQueue(true);
	CHECK(late.heard == "v");
}

TEST_CASE("variables are numbers and texts of the scripts' own table") {
	VarsGame game;
	game.Console("setvar door 1");
	game.vars.SetVar("count", 7);
	game.vars.SetVar("name", "ann");
	REQUIRE(g_pLuaScript->DoString("type_of_door = type(SMVarsTable.door) SMVarsTable.made = 3.7") == LS_DONE);
	CHECK(game.Global("type_of_door") == "string");
	CHECK(game.vars.GetVarN("made") == 3);
	CHECK(game.vars.GetVarF("made") == 3.7f);
	CHECK(game.vars.VarExists("name"));
	CHECK_FALSE(game.vars.VarExists("nothing"));
	CHECK(game.vars.GetVarN("name") == 0);
	CHECK(game.Printed("Warning: smvar 'name' does not exist"));
	const char* text = "as before";
	game.vars.GetVarS("count", &text);
	CHECK(text == std::string("as before"));

	game.Console("smvar_value door");
	game.Console("smvar_value name");
	game.Console("list_smvars");
	CHECK(game.Printed("SMVarsTable:  door \t= 1"));
	CHECK(game.Printed("SMVarsTable:  variable 'name' does not exist"));
	CHECK(game.Printed("SMVarsTable:  name = ann"));
	CHECK(game.Printed("SMVarsTable:  count = unknown"));

	REQUIRE(game.host.StartLevel("hall") == "");
	CHECK_FALSE(g_pSMVars->VarExists("door"));
}

TEST_CASE("scripts compute with variables, and ask them") {
	VarsGame game;
	game.Console("setvar five 5");
	game.Run(R"(
		state a { on_entry {
			var ( n 10 ) var_add ( n -3 ) var_add_var ( n five ) printvar ( n )
			var_set ( s ab ) var_concat ( s "C D" ) var_set ( t x ) var_concat_var ( t s )
		} states {
			wrong var_check ( n "" ) !var_eq ( n 12 )
			wrong var_greater ( missing -1 )
			wrong var_check ( missing "" )
			wrong var_less ( n 12 )
			right var_check ( t "xabC D" ) var_check ( n "" ) var_eq ( five 5 ) !var_eq ( s 1 ) var_greater ( n 11 )
		} }
		state right { on_entry { debugprint ( right ) } }
		state wrong { on_entry { debugprint ( wrong ) } }
	)");
	CHECK(game.Frame(2) == Lines{"n = 12 (12.000000)", "right"});

	// A text that would get too long stays unchanged.
	const std::string start(120, 'x');
	game.vars.SetVar("long", start.c_str());
	game.Run("state a { on_entry { var_concat ( long 1234567 ) var_concat ( long 123456 ) } }");
	game.Frame();
	const char* text = "";
	game.vars.GetVarS("long", &text);
	CHECK(text == start + "123456");
}

TEST_CASE("saved games keep the subscribers of variables") {
	VarsGame game;
	// An entity that no longer exists, and whose place the watcher has taken.
	CEntity* gone = g_pEM->Create(ET_DUMMY);
	game.vars.AddVar("a", gone->dwNumber);
	g_pEM->ReleaseSlot(gone->dwNumber);
	CWatcher& watcher = game.AddWatcher();
	REQUIRE(watcher.dwNumber == gone->dwNumber);
	delete gone;
	for (const char* name : {"a", "b", "b"}) {
		game.vars.AddVar(name, watcher.dwNumber);
	}
	CMedia out(false);
	REQUIRE(out.OpenForWrite("vars", "sav"));
	game.vars.Archive(out);
	out.Close();
	DeleteObject(g_pSMVars);
	g_pSMVars = MakeObject<CSMVars>(TAG_LEVEL);
	CMedia in(false);
	REQUIRE(in.OpenForRead("vars", "sav"));
	g_pSMVars->Archive(in);
	in.Close();
	CHECK_FALSE(in.failed);
	g_pSMVars->SetVar("a", 1);
	g_pSMVars->SetVar("b", 1);
	CHECK(watcher.heard == "abb");
}
