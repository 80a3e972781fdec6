#include "game/scripting/lua/lua_script.h"

CLuaScript* g_pLuaScript = nullptr;

CLuaScript::CLuaScript() {}
CLuaScript::~CLuaScript() {}
void CLuaScript::Init() {}

i32 CLuaScript::RunFile(const char* fileName) {
	return -1;
}

void CLuaScript::CreateNameTable() {}
void CLuaScript::Update() {}
void CLuaScript::Archive(CMedia& media) {}
void CLuaScript::OnLevelStart() {}
void CLuaScript::OnLevelEnd() {}
void CLuaScript::OnFinishVideo() {}
void CLuaScript::OnGameTimerEnd() {}

bool CLuaScript::IsSavingAllowed() {
	return true;
}

void CLuaScript::OnCreateEntity(i32 entity, u32 type) {}
void CLuaScript::OnPlayerConnect(CEntity* player) {}
void CLuaScript::OnPlayerDisconnect(CEntity* player) {}
void CLuaScript::OnPlayerRespawnCommand(i32 player, u32 request) {}
void CLuaScript::OnClientCommand(i32 client, const char* command) {}
void CLuaScript::OnChangeClientConfigVar(i32 client, const char* name, const char* oldValue, const char* newValue) {}

const char* CLuaScript::GetSpawnPosition(CEntity* player) {
	return nullptr;
}

void CLuaScript::OnChangeSMVar(const char* name, f32 oldValue, f32 newValue) {}
void CLuaScript::OnChangeSMVarValue(const char* name, const char* oldText, const char* newText) {}
void CLuaScript::OnDamage(i32 entity, i32 attacker, i32 reserved, u32 kind, f32 damage) {}
void CLuaScript::OnDead(i32 entity, i32 killer, i32 kind) {}
void CLuaScript::OnDestroy(i32 entity, i32 attacker, u32 kind) {}
void CLuaScript::OnShoting(i32 entity, i32 number, f32 value) {}
void CLuaScript::OnPickup(i32 entity, i32 picker, const char* item) {}
void CLuaScript::OnActivate(i32 trigger, i32 activator, bool active) {}
void CLuaScript::OnCrossWater(i32 entity) {}
void CLuaScript::OnPhysicDetached(i32 entity) {}
void CLuaScript::OnJointDetached(i32 entity, i32 joint) {}
void CLuaScript::OnLocalTimerEnd(i32 entity, i32 timer) {}
void CLuaScript::OnWeaponDropped(i32 first, i32 second) {}
void CLuaScript::MountCheck(i32 entity, i32 number, bool mounted) {}
void CLuaScript::CustomEvent(i32 entity, const char* text) {}
void CLuaScript::DoorAutoOpen(const char* name, i32 number) {}
void CLuaScript::OnCheckEnemy(i32 actor, i32 enemy, i32 number, f32 distance) {}
void CLuaScript::OnLostEnemy(i32 actor) {}
void CLuaScript::OnAlarm(i32 actor, i32 source, i32 kind, f32 value) {}
void CLuaScript::ReloadCheck(i32 actor, bool flag, const char* text) {}
void CLuaScript::OnSubBStart(i32 actor, const char* started, const char* ended) {}
void CLuaScript::OnBehaviorEnd(const CLuaEventInfo& info) {}
void CLuaScript::TelekinetikAgonia(const char* name, i32 number) {}
void CLuaScript::OnPlayerBirth(TEmotionStatus* status, CEmotionSystem* system) {}
void CLuaScript::OnStartEmotionSystem(TEmotionStatus* status, CEmotionSystem* system) {}
void CLuaScript::OnProcessEmotionEvent(i32 event, TEmotionStatus* status, CEmotionSystem* system) {}
void CLuaScript::OnEmotionEnd(i32 emotion, CEmotionSystem* system) {}
void CLuaScript::UpdateStatisParameters(CStatisParameters* parameters) {}

bool CLuaScript::ApplySkill(const char* skill, f32 value, f32* result) {
	return false;
}
