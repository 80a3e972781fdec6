// Questions and orders for any entity.
#include "game/entities/entity.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/script_vars.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

// --- Distance, direction and sight; entities are named by their index or their name

static f32 GetDistanceToPoint(CEntity& self, QVec3 point) {
	return Distance(BBoxClosestPoint(*self.GetWorldBoxCached(), point), point);
}

static f32 GetDistanceToEntity(CEntity& self, CEntity& other) {
	return self.GetDistanceTo(other.dwNumber);
}

static bool IsLookOnIndex(CEntity& self, i32 target, i32 angle, i32 distance, std::optional<bool> trace) {
	return self.IsLookOn(target, angle, distance, trace.value_or(true));
}

static bool IsLookOnName(CEntity& self, const char* target, i32 angle, i32 distance, std::optional<bool> trace) {
	return IsLookOnIndex(self, g_pEM->FindEntityIndexByName(target), angle, distance, trace);
}

static f32 GetDirAngleToName(CEntity& self, const char* target, f32 yawOffset) {
	return self.GetDirAngle(g_pEM->FindEntityIndexByName(target), yawOffset);
}

static bool IsTracedToIndex(CEntity& self, i32 target, f32 distance, std::optional<f32> halfSize) {
	return self.IsTracedTo(target, distance, halfSize.value_or(100));
}

static bool IsTracedToName(CEntity& self, const char* target, f32 distance, std::optional<f32> halfSize) {
	return IsTracedToIndex(self, g_pEM->FindEntityIndexByName(target), distance, halfSize);
}

// --- The entity's own variables

static i32 GetVar(CEntity& self, const char* name) {
	return CScriptVars::GetInteger(self.m_pVars, name);
}

static const char* GetStringVar(CEntity& self, const char* name) {
	return CScriptVars::GetText(self.m_pVars, name);
}

static void SetTextVar(CEntity& self, LuaText name, LuaText value) {
	CScriptVars::SetText(self.m_pVars, name.text, value.text);
}

static void SetNumberVar(CEntity& self, const char* name, i32 value) {
	CScriptVars::SetInteger(self.m_pVars, name, value);
}

// --- Tags of the model

static bool FindTag(CEntity& self, const char* tag) {
	return self.m_pModel && self.m_pModel->FindTag(tag) != -1;
}

static QVec3 GetTagPos(CEntity& self, const char* tag, std::optional<bool> fromModel) {
	QVec3 position;
	self.GetTagPos(position, tag, fromModel.value_or(false));
	return position;
}

static QEuler GetTagOrient(CEntity& self, const char* tag, std::optional<bool> fromModel) {
	QEuler angles;
	self.GetTagOrient(angles, tag, fromModel.value_or(false));
	return angles;
}

static QVec3 GetAttackStartPosition(CEntity& self) {
	QVec3 position;
	self.GetAttackStartPosition(position);
	return position;
}

void RegisterEntityClass(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"SetName", Bind<[](CEntity& self, const char* name) { self.SetName(name, false); }>},
		{"GetType", Getter<&CEntity::m_dwType>},
		{"GetOrigin", Bind<[](CEntity& self) { return ViewOf<&CEntity::origin>(self); }>},
		{"GetVelocity", Bind<[](CEntity& self) { return ViewOf<&CEntity::m_vVelocity>(self); }>},
		{"GetEuler", Bind<[](CEntity& self) { return ViewOf<&CEntity::angles>(self); }>},
		{"GetName", Bind<&CEntity::GetPrintName>},
		{"IsNamed", Bind<[](CEntity& self) { return self.m_pszName && *self.m_pszName; }>},
		{"ID", Bind<&CEntity::GetEntityIndex>},
		{"GetDistanceTo", BindOverloads<&CEntity::GetDistanceTo, GetDistanceToPoint, GetDistanceToEntity>},
		{"GetRoom", Bind<[](CEntity& self) { return self.room; }>},
		{"GetHealth", Bind<&CEntity::GetHealth>},
		{"GetMaxHealth", Bind<&CEntity::GetMaxHealth>},
		{"GetRoomName", Bind<&CEntity::GetRoomName>},
		{"SetMaxHitPoints", Bind<&CEntity::SetMaxHitPoints>},
		{"GetAttackStartPosition", Bind<GetAttackStartPosition>},
		{"IsLookOn", BindOverloads<IsLookOnIndex, IsLookOnName>},
		{"IsTracedTo", BindOverloads<IsTracedToIndex, IsTracedToName>},
		{"GetHealths", Getter<&CEntity::m_fHealth>},
		{"IsDetached", Bind<&CEntity::IsDetached>},
		{"GetDirAngle", BindOverloads<&CEntity::GetDirAngle, GetDirAngleToName>},
		{"GetVar", Bind<GetVar>},
		{"GetStringVar", Bind<GetStringVar>},
		{"SetVar", BindOverloads<SetTextVar, SetNumberVar>},
		{"GetClientNum", Bind<&CEntity::GetClientNum>},
		{"user_control", Bind<&CEntity::IsUserControl>},
		{"active", Bind<&CEntity::IsActive>},
		{"is_picked", Bind<&CEntity::IsPicked>},
		{"opened", Bind<&CEntity::IsOpened>},
		{"locked", Bind<&CEntity::IsLocked>},
		{"is_dead", Bind<&CEntity::IsDead>},
		{"is_dying", Bind<&CEntity::IsDying>},
		{"anim_done", Bind<&CEntity::IsAnimDone>},
		{"crewed", Bind<&CEntity::IsCrewed>},
		{"triggered", Bind<&CEntity::IsTriggered>},
		{"damaged", Bind<&CEntity::IsDamaged>},
		{"behavior_done", Bind<&CEntity::IsBehaviorDone>},
		{"detect_enemy", Bind<&CEntity::IsEnemyDetected>},
		{"hear_sound", Bind<&CEntity::HearSound>},
		{"has_behavior", Bind<&CEntity::HasBehavior>},
		{"has_enemy", Bind<&CEntity::HasEnemy>},
		{"entity_ptr", Bind<&CEntity::GetEntityPtr>},
		{"FindTag", Bind<FindTag>},
		{"GetTagPos", Bind<GetTagPos>},
		{"GetTagOrient", Bind<GetTagOrient>},
	};
	AddMethods(state.RegisterClass(LuaClassId<CEntity>, "CEntity"), METHODS);
}
