#include "game/scripting/lua/lua_bindings.h"

void RegisterScriptBindings(CLuaState& state) {
	RegisterVectorClasses(state);
}
