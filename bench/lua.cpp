// Scripts: calls through the module's layer, compared with the bare interpreter, and objects that are passed to scripts.
#include <algorithm>
#include <chrono>
#include <cstdio>

#include <lua.hpp>

#include "game/core/tagged_memory.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_script.h"
#include "game/scripting/lua_machines/lua_sm_storage.h"
#include "tests/support/test_host.h"

template <class Work>
static f64 Measure(i32 rounds, Work work) {
	f64 best = 1e9;
	for (i32 i = 0; i < rounds; i++) {
		const auto start = std::chrono::steady_clock::now();
		work();
		best = std::min(best, std::chrono::duration<f64, std::milli>(std::chrono::steady_clock::now() - start).count());
	}
	return best;
}

static void MeasureCalls(CLuaScript& script) {
	static constexpr i32 CALLS = 100'000;
	script.DoString("function add(a, b, c) return a + b * c end");
	lua_State* L = luaL_newstate();
	luaL_openlibs(L);
	luaL_dostring(L, "function add(a, b, c) return a + b * c end");
	f64 sum = 0;
	const f64 bare = Measure(20, [&] {
		for (i32 i = 0; i < CALLS; i++) {
			lua_getglobal(L, "add");
			lua_pushnumber(L, i);
			lua_pushnumber(L, 2);
			lua_pushnumber(L, 3);
			lua_pcall(L, 3, 1, 0);
			sum += lua_tonumber(L, -1);
			lua_pop(L, 1);
		}
	});
	const f64 ours = Measure(20, [&] {
		CLuaValue result;
		for (i32 i = 0; i < CALLS; i++) {
			script.Call("add", {i, 2, 3}, &result);
			sum += result.ToNumber();
		}
	});
	const f64 missing = Measure(20, [&] {
		for (i32 i = 0; i < CALLS; i++) {
			script.Call("nobody", {i, 2, 3});
		}
	});
	std::printf("call of a function, 3 arguments    %6.0f ns, interpreter alone %.0f ns (%g)\n", ours / CALLS * 1e6, bare / CALLS * 1e6,
	            sum);
	std::printf("call of a function that is missing %6.0f ns\n", missing / CALLS * 1e6);
	lua_close(L);
}

static f64 GetMemory(CLuaScript& script) {
	CLuaValue kilobytes;
	script.DoString("function used() return gcinfo() end");
	script.Call("used", {}, &kilobytes);
	return kilobytes.ToNumber();
}

static void MeasureObjects(CLuaScript& script) {
	script.RegisterClass(LuaClassId<CEntity>, "CEntity").AddMethod("GetRoom", Bind<&CEntity::GetRoomNumber>);
	script.DoString("function take(e) return e:GetRoom() end function make(n) for i = 1, n do local v = QVec3:new(i, 2, 3) end end");
	CEntity* entity = g_pEM->Create(ET_CUSTOM);
	const auto frame = [&](i32 objects) {
		for (i32 i = 0; i < objects; i++) {
			script.Call("take", {entity});
		}
		script.Update();
	};
	std::printf("10000 calls with an entity, whose method is called: %.2f ms\n", Measure(50, [&] { frame(10'000); }));
	script.globals.AddMethod("self", [](CLuaState& state) {
		state.stack.Push(g_pEM->GetEntityAt(0));
		return 1;
	});
	script.DoString("function ask(n) for i = 1, n do local e = self() end end");
	std::printf("10000 entities handed out by a function: %.2f ms\n", Measure(50, [&] {
					script.Call("ask", {10'000});
					script.Update();
				}));
	const f64 before = GetMemory(script);
	f64 highest = 0;
	const auto start = std::chrono::steady_clock::now();
	for (i32 i = 0; i < 1000; i++) {
		script.Call("ask", {100'000});
		script.Update();
		highest = std::max(highest, GetMemory(script));
	}
	const f64 seconds = std::chrono::duration<f64>(std::chrono::steady_clock::now() - start).count();
	std::printf("100000 objects a frame, 1000 frames: %.1f ms a frame; %.0f kB before, at most %.0f kB\n", seconds, before, highest);
}

static void MeasureSaving(CLuaScript& script) {
	TestFolder folder;
	script.DoString("data = {} for i = 1, 5000 do data[i] = {name = 'entity' .. i, x = i / 3, f = function() return i end} end");
	const f64 step = Measure(50, [&] {
		for (i32 i = 0; i < 100; i++) {
			script.Update();
		}
	});
	std::printf("collector's step in a frame without scripts: %.1f us\n", step * 10);
	const f64 saving = Measure(5, [&] { script.SaveState("state.kls"); });
	const f64 loading = Measure(5, [&] {
		script.RunFile("state.kls");
		script.OpenLibraries();
	});
	std::printf("5000 tables with a function each: saved in %.1f ms, loaded in %.1f ms, %.2f MB\n", saving, loading,
	            f64(folder.Read("state.kls").size()) / 1e6);
}

static void MeasureMachines(CLuaScript& script) {
	static constexpr i32 MACHINES = 1000;
	CEntity* entity = g_pEM->Create(ET_CUSTOM);
	script.DoString("n = 0 function work(info, args) n = n + info.self_id end RegisterSM({init = {states = work}}, 'm')");
	for (i32 i = 0; i < MACHINES; i++) {
		g_pLuaSMStorage->CreateMachine(entity, "m 5 open");
	}
	const f64 frame = Measure(50, [&] { g_pLuaSMStorage->Update(); });
	std::printf("%d state machines, each asked for its next state: %.2f ms a frame\n", MACHINES, frame);
}

int main() {
	TestGame game;
	std::printf("a new script state with all classes and constants: %.2f ms\n", Measure(20, [] { CLuaScript().Init(); }));
	g_pLuaScript = MakeObject<CLuaScript>(TAG_PERMANENT);
	g_pLuaScript->Init();
	MeasureCalls(*g_pLuaScript);
	MeasureObjects(*g_pLuaScript);
	MeasureSaving(*g_pLuaScript);
	MeasureMachines(*g_pLuaScript);
	DeleteObject(g_pLuaScript);
	return 0;
}
