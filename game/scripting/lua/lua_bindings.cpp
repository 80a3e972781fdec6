#include "game/scripting/lua/lua_bindings.h"

#include <bit>

#include "engine/client_effects.h"
#include "game/ai/behaviours/behavior_events.h"
#include "game/ai/behaviours/behavior_results.h"
#include "game/clients/hud_constants.h"
#include "game/core/alarm_types.h"
#include "game/core/attach_slots.h"
#include "game/core/events/event_ids.h"
#include "game/core/level_state.h"
#include "game/core/means_of_death.h"
#include "game/creatures/player/emotion_types.h"
#include "game/effects/sound_channels.h"
#include "game/entities/entity_types.h"
#include "game/entities/manager/client_table.h"
#include "game/physics/objects/base/physic_flags.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/weapons/weapon_ids.h"

void RegisterScriptBindings(CLuaState& state) {
	RegisterScriptClasses(state);
	RegisterEventTypeConstants(state);
	RegisterGameConstants(state);
	RegisterEventFunctions(state);
	RegisterEffectFunctions(state);
	RegisterServiceFunctions(state);
}

void RegisterScriptClasses(CLuaState& state) {
	const CLuaValue& globals = state.globals;
	RegisterEntityClass(state);
	RegisterMonsterClass(state);
	RegisterActorClass(state);
	AddConstants(globals, BEHAVIOR_RESULT_CONSTANTS);
	AddConstants(globals, ALARM_CONSTANTS);
	RegisterBehaviorClasses(state);
	globals.SetField("LUA_SCR_EV_START_RELOADING", LUA_SCR_EV_START_RELOADING);
	globals.SetField("LUA_SCR_EV_SUPPORT_FRIEND", LUA_SCR_EV_SUPPORT_FRIEND);
	globals.SetField("LUA_SCR_EV_MOVE_TO_SAFER", LUA_SCR_EV_MOVE_TO_SAFER);
	AddConstants(globals, ENTITY_TYPE_CONSTANTS);
	RegisterEntityManagerClass(state);

	RegisterSpawningFunctions(state);
	RegisterLevelFunctions(state);
	RegisterRandomFunctions(state);
	RegisterConsoleFunctions(state);
	RegisterNodeFunctions(state);
	RegisterTacticalFunctions(state);
	RegisterProjectileFunctions(state);

	RegisterUniversalBehaviorClasses(state);
	RegisterStateMachineClasses(state);
	RegisterPlayerClass(state);
	RegisterVariablesClass(state);
	RegisterItemClass(state);
	RegisterValueClasses(state);
	AddConstants(globals, WEAPON_CONSTANTS);
}

void RegisterEventTypeConstants(CLuaState& state) {
	// Scripts may test this to find out whether the event types exist.
	state.globals.SetField("__TWB_EVENT_TYPES_H_INCLUDED__", 1);
	for (i32 id = 0; id <= ET_NumberOfEvents; id++) {
		state.globals.SetField(g_EventInfo[id].name, id);
	}
}

void RegisterGameConstants(CLuaState& state) {
	const CLuaValue& globals = state.globals;
	AddConstants(globals, SOUND_CHANNEL_CONSTANTS);
	AddConstants(globals, MEANS_OF_DEATH_CONSTANTS);
	AddConstants(globals, HUD_CONSTANTS);
	AddConstants(globals, ATTACH_CONSTANTS);
	AddConstants(globals, EMOTION_CONSTANTS);
	RegisterEmotionClasses(state);
	RegisterStatisClass(state);
	RegisterClockClass(state);
	AddConstants(globals, CLIENT_EFFECT_CONSTANTS);
	AddConstants(globals, GEOM_CATEGORY_CONSTANTS);
	globals.SetField("MAX_BITS_TO_ENTITY", std::bit_width(u32(NO_ENTITY)));
	globals.SetField("MAX_ENTITIES", MAX_ENTITIES);
	globals.SetField("INVALID_ENTITY_INDEX", NO_ENTITY);
	globals.SetField("INVALID_CLIENT_INDEX", NO_CLIENT);
	globals.AddMethod("GetMapDirectory", Bind<GetMapDirectory>);
	globals.AddMethod("IsGermanVersionDefined", Bind<IsGermanVersionDefined>);
}
