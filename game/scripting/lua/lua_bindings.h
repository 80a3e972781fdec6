// Everything that scripts can use of the module. The classes and functions are in bindings/, sorted by topic.
#pragma once

class CLuaState;

// Registers all classes, functions, global properties and constants; see lua_binding.h. It can be called again after a
// state's values were loaded.
void RegisterScriptBindings(CLuaState& state);

// --- Its parts
void RegisterScriptClasses(CLuaState& state);
void RegisterEventTypeConstants(CLuaState& state);
void RegisterGameConstants(CLuaState& state);

// --- Classes. A class copies the members that its base has at that moment, so bases are registered first.
void RegisterEntityClass(CLuaState& state);
void RegisterMonsterClass(CLuaState& state);
void RegisterActorClass(CLuaState& state);
void RegisterPlayerClass(CLuaState& state);
void RegisterItemClass(CLuaState& state);
void RegisterBehaviorClasses(CLuaState& state); // CLuaEventInfo, CLuaSMEvent, CBehavior
void RegisterEntityManagerClass(CLuaState& state);
void RegisterUniversalBehaviorClasses(CLuaState& state); // CLuaUBInfo, CTAIBUniversal
void RegisterStateMachineClasses(CLuaState& state);      // CLuaStateMachine, CLuaSMInfo
void RegisterVariablesClass(CLuaState& state);
void RegisterValueClasses(CLuaState& state);   // QEuler, QVec3, CVarsContainer
void RegisterEmotionClasses(CLuaState& state); // TEmotionStatus, CEmotion, CEmotionSystem
void RegisterStatisClass(CLuaState& state);
void RegisterClockClass(CLuaState& state);

// --- Global functions
void RegisterSpawningFunctions(CLuaState& state);
void RegisterLevelFunctions(CLuaState& state);
void RegisterRandomFunctions(CLuaState& state);
void RegisterConsoleFunctions(CLuaState& state);
void RegisterNodeFunctions(CLuaState& state);
void RegisterTacticalFunctions(CLuaState& state);
void RegisterProjectileFunctions(CLuaState& state);
void RegisterEventFunctions(CLuaState& state);
void RegisterEffectFunctions(CLuaState& state);
void RegisterServiceFunctions(CLuaState& state);
