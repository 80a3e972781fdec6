// The clock of the game.
#include "game/core/game_clock.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterClockClass(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"t", Getter<&CSysTimer::t>},
		{"dt", Getter<&CSysTimer::dt>},
		{"f", Getter<&CSysTimer::f>},
		{"df", Getter<&CSysTimer::df>},
	};
	AddMethods(state.RegisterClass(LuaClassId<CSysTimer>, "CSysTimer"), METHODS);
	// Scripts can't set it, because there is no other clock.
	state.globals.AddProperty("sv_timer", Bind<[] { return ViewOfModule<[] { return g_pSysTimer; }>(); }>, Bind<[] {}>);
}
