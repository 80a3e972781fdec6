// Functions for fights and for what accompanies them.
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterTacticalFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"SPT_ProcessEmotionOnKilled", Unbuilt},
		{"SPT_IsEntityBoxOnView", Unbuilt},
		{"SPT_TraceMelee", Unbuilt},
		{"SPT_CheckFriendsAround", Unbuilt},
		{"SPT_PlayFXSound", Unbuilt},
		{"SPT_IsProcessAttacking", Unbuilt},
		{"SPT_TurnToTagPos", Unbuilt},
		{"SPT_SetRoomAmbient", Unbuilt},
		{"SPT_PlayDangerousMusic", Unbuilt},
		{"SPT_PlayRelaxMusic", Unbuilt},
		{"SPT_StopAllSounds", Unbuilt},
		{"SPT_StopAllEmotions", Unbuilt},
	};
	AddMethods(state.globals, FUNCTIONS);
}
