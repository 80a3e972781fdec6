// What scripts can ask and tell any entity.
#include "game/entities/entity.h"
#include "game/entities/entity_manager.h"
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

static bool IsTracedToIndex(CEntity& self, i32 target, f32 distance, std::optional<f32> halfSize) {
	return self.IsTracedTo(target, distance, halfSize.value_or(100));
}

static bool IsTracedToName(CEntity& self, const char* target, f32 distance, std::optional<f32> halfSize) {
	return IsTracedToIndex(self, g_pEM->FindEntityIndexByName(target), distance, halfSize);
}

void RegisterEntityClass(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"SetName", Unbuilt},
		{"GetType", Unbuilt},
		{"GetOrigin", Unbuilt},
		{"GetVelocity", Unbuilt},
		{"GetEuler", Unbuilt},
		{"GetName", Bind<&CEntity::GetPrintName>},
		{"IsNamed", Unbuilt},
		{"ID", Unbuilt},
		{"GetDistanceTo", Unbuilt},
		{"GetRoom", Unbuilt},
		{"GetHealth", Unbuilt},
		{"GetMaxHealth", Unbuilt},
		{"GetRoomName", Unbuilt},
		{"SetMaxHitPoints", Unbuilt},
		{"GetAttackStartPosition", Unbuilt},
		{"IsLookOn", Unbuilt},
		{"IsTracedTo", BindOverloads<IsTracedToIndex, IsTracedToName>},
		{"GetHealths", Unbuilt},
		{"IsDetached", Unbuilt},
		{"GetDirAngle", Unbuilt},
		{"GetVar", Unbuilt},
		{"GetStringVar", Unbuilt},
		{"SetVar", Unbuilt},
		{"GetClientNum", Unbuilt},
		{"user_control", Unbuilt},
		{"active", Unbuilt},
		{"is_picked", Unbuilt},
		{"opened", Unbuilt},
		{"locked", Unbuilt},
		{"is_dead", Unbuilt},
		{"is_dying", Unbuilt},
		{"anim_done", Unbuilt},
		{"crewed", Unbuilt},
		{"triggered", Unbuilt},
		{"damaged", Unbuilt},
		{"behavior_done", Unbuilt},
		{"detect_enemy", Unbuilt},
		{"hear_sound", Unbuilt},
		{"has_behavior", Unbuilt},
		{"has_enemy", Unbuilt},
		{"entity_ptr", Unbuilt},
		{"FindTag", Unbuilt},
		{"GetTagPos", Unbuilt},
		{"GetTagOrient", Unbuilt},
	};
	AddMethods(state.RegisterClass(LuaClassId<CEntity>, "CEntity"), METHODS);
}
