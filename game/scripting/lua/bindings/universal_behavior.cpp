// Behaviours of actors that scripts describe, and the records that their handlers get.
#include "game/ai/behaviours/universal_behavior.h"

#include "game/scripting/lua/bindings/runner_methods.h"
#include "game/scripting/lua/lua_bindings.h"

static CTAIBUniversal* GetBehavior(CLuaUBInfo& info) {
	return dynamic_cast<CTAIBUniversal*>(info.pBeh.Get());
}

static void DenyStop(CTAIBUniversal& self, std::optional<bool> deny) {
	self.m_bMayStop = !deny.value_or(true);
}

void RegisterUniversalBehaviorClasses(CLuaState& state) {
	static constexpr LuaProperty INFO_PROPERTIES[] = {
		{"pBeh", Bind<GetBehavior>},
		{"beh_info", Getter<&CLuaUBInfo::beh_info>},
		{"alarm", Getter<&CLuaUBInfo::alarm>},
		{"dist", Getter<&CLuaUBInfo::dist>},
		{"enemy_id", Getter<&CLuaUBInfo::enemy_id>},
		{"self_id", Getter<&CLuaUBInfo::self_id>},
		Member<&CLuaUBInfo::beh_res>("beh_res"),
		{"ev", Getter<&CLuaUBInfo::ev>},
	};
	static constexpr LuaMethod METHODS[] = {
		{"SetBehavior", Bind<&CTAIBUniversal::SetBehavior>},
		{"DenyStop", Bind<DenyStop>},
	};
	AddProperties(state.RegisterClass(LuaClassId<CLuaUBInfo>, "CLuaUBInfo"), INFO_PROPERTIES);
	const CLuaValue behavior = state.RegisterClass(LuaClassId<CTAIBUniversal>, "CTAIBUniversal");
	AddMethods(behavior, METHODS);
	AddMethods(behavior, RunnerMethods<CTAIBUniversal>::ROWS);
}
