#include "tests/scripting/lua/script_game.h"

#include <chrono>
#include <thread>

#include "engine/breakpoints.h"
#include "game/editors/host_tools/editor_interface.h"

// Longer than the name that the interpreter gives for it.
static constexpr char FILE_NAME[] = "levels/hall/lua/what_the_watchman_counts_while_everybody_else_is_asleep.lua";

struct DebuggerGame : FunctionGame {
	CEntityEditorInterface& tools = g_EntityEditorInterface;
	std::vector<std::string> told; // by watches

	void Start(i32 active = 1) {
		gm->pConsole->SetVariableInt("lua_debugger_active", active);
		StartLevel();
		Write(FILE_NAME, "function count(step)\n"
		                 "	local x, name = 7, 'sheep'\n"
		                 "	x = x + step\n"
		                 "	return x\n"
		                 "end\n"
		                 "function dream() return coroutine.wrap(count)(3) end\n");
		REQUIRE(script->RunFile(FILE_NAME) == LS_DONE);
	}
	std::string Evaluate(const char* expression) {
		const char* value = tools.EvalWatch(expression);
		return value ? value : "none";
	}
	// At the next stop, one after the other.
	void Watch(const char* expression) {
		host.services.debuggerRequests.push_back([=, this] { told.push_back(Evaluate(expression)); });
	}
	void Step() {
		host.services.debuggerRequests.push_back([this] { tools.DebugStep(); });
	}
	std::string Stops() {
		std::string lines;
		for (const Services::Break& stop : host.services.breaks) {
			CHECK(stop.source == FILE_NAME);
			lines += std::to_string(stop.line) + " ";
		}
		host.services.breaks.clear();
		return lines;
	}
};

TEST_CASE_FIXTURE(DebuggerGame, "A script stops at a breakpoint, tells its variables, and goes on line by line") {
	Start();
	tools.ToggleBreakpoint(3, "Levels/hall/lua/what_the_watchman_counts_while_everybody_else_is_asleep.LUA");
	for (const char* expression : {"x+1", "x+", "name", "unknown", "step .. name", "x.y.z", "count(4)"}) {
		Watch(expression);
	}
	Step();
	Watch("x");
	const std::vector<std::string> values = {"8",      "Cannot parse expression", "sheep", "none",
	                                         "3sheep", "Cannot parse expression", "11",    "10"};
	SUBCASE("in a function") {
		CHECK(Ask("count(3)") == "10");
	}
	SUBCASE("in a coroutine") {
		CHECK(Ask("dream()") == "10");
	}
	CHECK(told == values);
	CHECK(Stops() == "3 4 ");
	CHECK(tools.GetDebuggerState() == 0);
	CHECK(Evaluate("x") == "none"); // its function has ended
	CHECK(Evaluate("count(1)") == "8");
	CHECK(Stops() == "3 ");
}

TEST_CASE_FIXTURE(DebuggerGame, "Breakpoints are set and removed by the same operation, and there is room for 32") {
	Start();
	tools.ToggleBreakpoint(3, FILE_NAME);
	tools.ToggleBreakpoint(3, FILE_NAME);
	Ask("count(3)");
	CHECK(Stops() == "");
	const BreakpointList& list = *tools.GetBreakpoints();
	CHECK(list.count == 0);
	CHECK(list.head == -1);
	for (i32 line = 1; line <= 33; line++) {
		tools.ToggleBreakpoint(line, "other.lua");
	}
	CHECK(list.count == 32);
	CHECK(list.nodes[list.head].line == 1);
	CHECK(list.nodes[list.tail].line == 32);
	CHECK(list.nodes[list.tail].file.text == std::string("other.lua"));
	CHECK(list.nodes[list.nodes[list.head].next].line == 2);
}

TEST_CASE_FIXTURE(DebuggerGame, "Scripts only stop when the debugger was active as the level began") {
	Start(0);
	gm->pConsole->SetVariableInt("lua_debugger_active", 1);
	tools.ToggleBreakpoint(3, FILE_NAME);
	CHECK(Ask("count(3)") == "10");
	CHECK(Stops() == "");
}

TEST_CASE_FIXTURE(DebuggerGame, "A debugged script still ends when it runs without end, but not for having stood still") {
	Start();
	const f32 longest = std::exchange(CLuaState::s_fLongestRun, 0.5f);
	tools.ToggleBreakpoint(3, FILE_NAME);
	host.services.debuggerRequests.push_back([] { std::this_thread::sleep_for(std::chrono::milliseconds(600)); });
	CHECK(Ask("(function() for i = 1, 9000 do end count(1) for i = 1, 9000 do end return 'awake' end)()") == "awake");
	CHECK(script->DoBuffer("while true do end", "loop") == LS_RUN_ERROR);
	CLuaState::s_fLongestRun = longest;
}
