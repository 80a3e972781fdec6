// The level as a whole: finding entities, mission, HUD and configuration.
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterEntityManagerClass(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"First", Unbuilt},
		{"GetNext", Unbuilt},
		{"NumEnts", Unbuilt},
		{"RadioSound", Unbuilt},
		{"FindEntityByUID", Unbuilt},
		{"FindEntityByName", Unbuilt},
		{"GetEntity", Unbuilt},
		{"Exist", Unbuilt},
		{"FindRoomByName", Unbuilt},
		{"CompleteMission", Unbuilt},
		{"SetTrackOnClient", Unbuilt},
		{"MissionTimerControl", Unbuilt},
		{"ClearHUDQueue", Unbuilt},
		{"UpdateHUDInfo", Unbuilt},
		{"HUDControl", Unbuilt},
		{"FormControl", Unbuilt},
		{"ClearLevel", Unbuilt},
		{"GetClientConfigVar", Unbuilt},
		{"GetServerConfigVar", Unbuilt},
		{"PauseGameMP", Unbuilt},
		{"ResumeGameMP", Unbuilt},
	};
	AddMethods(state.RegisterClass(LuaClassId<CEntityManager>, "CEntityManager"), METHODS);
	state.globals.AddProperty("g_pEM", Unbuilt);
}
