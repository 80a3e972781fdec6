// State machines of entities that scripts describe, and the records that their handlers get.
#include "game/scripting/lua/bindings/runner_methods.h"
#include "game/scripting/lua/lua_bindings.h"
#include "game/scripting/lua_machines/lua_state_machine.h"

static CLuaStateMachine* GetMachine(CLuaSMInfo& info) {
	return dynamic_cast<CLuaStateMachine*>(info.pSM.Get());
}

void RegisterStateMachineClasses(CLuaState& state) {
	static constexpr LuaProperty INFO_PROPERTIES[] = {
		{"pSM", Bind<GetMachine>},
		{"self_id", Getter<&CLuaSMInfo::self_id>},
		{"ev", Getter<&CLuaSMInfo::ev>},
	};
	AddMethods(state.RegisterClass(LuaClassId<CLuaStateMachine>, "CLuaStateMachine"), RunnerMethods<CLuaStateMachine>::ROWS);
	AddProperties(state.RegisterClass(LuaClassId<CLuaSMInfo>, "CLuaSMInfo"), INFO_PROPERTIES);
}
