// The level as a whole: finding entities, mission, HUD and configuration.
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

static void CompleteMission(CEntityManager& self, i32 result, const char* reason, i32 delay, std::optional<LuaText> nextMap) {
	self.CompleteMission(result, reason, delay, nextMap ? nextMap->text : nullptr);
}

static void ClearHUDQueue(CEntityManager& self, const char* queue) {
	self.ClearHUDQueue(queue, NO_ENTITY);
}

static void UpdateHUDInfo(CEntityManager& self, const char* text, const char* queue, std::optional<LuaText> entityName, CEntity* client) {
	self.UpdateHUDInfo(text, queue, entityName ? entityName->text : nullptr, client);
}

// Messages for the screens of one client, or of all.
template <auto control>
static bool Control(CEntityManager& self, CEntity* client, bool reliable, const char* a, const char* b, const char* c) {
	(self.*control)(client, reliable, a, b, c);
	return reliable;
}

void RegisterEntityManagerClass(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"First", Bind<&CEntityManager::GetFirstEntity>},
		{"GetNext", Bind<&CEntityManager::GetNextEntity>},
		{"NumEnts", Bind<&CEntityManager::GetEntityCount>},
		{"RadioSound", Bind<&CEntityManager::RadioSound>},
		{"FindEntityByUID", Bind<&CEntityManager::FindEntityByUID>},
		{"FindEntityByName", Bind<&CEntityManager::FindEntityIndexByName>},
		{"GetEntity", Bind<&CEntityManager::GetEntityAt>},
		{"Exist", Bind<&CEntityManager::IsEntitySlotInUse>},
		{"FindRoomByName", Bind<&CEntityManager::FindRoomByName>},
		{"CompleteMission", Bind<CompleteMission>},
		{"SetTrackOnClient", Bind<&CEntityManager::SetTrackOnClient>},
		{"MissionTimerControl", Bind<&CEntityManager::MissionTimerControl>},
		{"ClearHUDQueue", Bind<ClearHUDQueue>},
		{"UpdateHUDInfo", Bind<UpdateHUDInfo>},
		{"HUDControl", Bind<Control<&CEntityManager::ControlHud>>},
		{"FormControl", Bind<Control<&CEntityManager::ControlForm>>},
		{"ClearLevel", Bind<&CEntityManager::ClearLevel>},
		{"GetClientConfigVar", Bind<&CEntityManager::GetClientConfigVar>},
		{"GetServerConfigVar", Bind<&CEntityManager::GetServerConfigVar>},
		{"PauseGameMP", Bind<&CEntityManager::PauseGameMP>},
		{"ResumeGameMP", Bind<&CEntityManager::ResumeGameMP>},
	};
	AddMethods(state.RegisterClass(LuaClassId<CEntityManager>, "CEntityManager"), METHODS);
	state.globals.AddProperty("g_pEM", Bind<[] { return ViewOfModule<[] { return g_pEM; }>(); }>);
}
