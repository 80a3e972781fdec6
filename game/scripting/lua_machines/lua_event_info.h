// A behaviour's description of itself for scripts.
#pragma once

#include <string>

#include "game/scripting/lua/script_object.h"

// Scripts get a copy, which may outlive the behaviour. Empty texts read as nil.
struct CLuaEventInfo {
	i32 self_ID = -1;               // the actor's entity index
	const char* beh_name = nullptr; // name of its kind, a constant text
	i32 beh_res = 0;
	i32 lastWP = -1; // way point
	TScriptObjectRef pBehavior;
	std::string scr_name; // the callbacks of scripted behaviours are named after it
};
