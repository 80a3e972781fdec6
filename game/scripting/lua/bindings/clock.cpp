// The clock of the game.
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterClockClass(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"t", Unbuilt},
		{"dt", Unbuilt},
		{"f", Unbuilt},
		{"df", Unbuilt},
	};
	AddMethods(state.RegisterClass(LuaClassId<CSysTimer>, "CSysTimer"), METHODS);
	state.globals.AddProperty("sv_timer", Unbuilt, Unbuilt);
}
