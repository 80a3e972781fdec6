// The shield that catches bullets.
#include "game/creatures/player/statis_manager.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterStatisClass(CLuaState& state) {
#define FIELD(name) Member<&CStatisParameters::name>(#name)
	static constexpr LuaProperty PROPERTIES[] = {
		FIELD(m_fSumWeight), FIELD(m_fMaxRadius), FIELD(m_fMinRadius),       FIELD(m_fKick),
		FIELD(m_nLevel),     FIELD(m_fHealths),   FIELD(m_fEnergyPerSecond),
	};
#undef FIELD
	AddProperties(state.RegisterClass(LuaClassId<CStatisParameters>, "CStatisParameters"), PROPERTIES);
}
