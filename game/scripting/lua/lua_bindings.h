// Everything that scripts know of the module.
#pragma once

class CLuaState;

// Registers all classes, constants, functions and global properties; see lua_binding.h for how.
void RegisterScriptBindings(CLuaState& state);

void RegisterVectorClasses(CLuaState& state);
