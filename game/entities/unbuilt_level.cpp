// Operations that are still to be built; each answers as if the thing were absent.
#include "game/entities/entity.h"
#include "game/entities/entity_manager.h"

// Plain functions, not members of the manager, so they can be called without one.
i32 ParseSpawnPoints() { return 0; }
void LinkTriggers() {}

void CEntityManager::UserInput(i32 client, const UserCmd* command) {}
// False for every client. None of the texts is kept, so the caller may release them after the
// call.
bool CEntityManager::ClientConnect(i32 client, const char* name, const char* model, const char* extra, const char* info) { return false; }
void CEntityManager::ClientSpawn(i32 client, i32 body) {}
void CEntityManager::ChangeClientInfo(i32 client, const char* name, const char* model, const char* extra, const char* info) {}
void CEntityManager::ClientDisconnect(i32 client) {}
// The record isn't filled, so its fields may be read only after a true result.
bool CEntityManager::GetClientInfo(i32 client, ClientInfoRecord* out) { return false; }
void CEntityManager::ClientCommand(i32 client, const char* text) {}
void CEntityManager::InitClientConfigVars(i32 client, i32 capacity) {}
void CEntityManager::SetClientConfigVar(i32 client, const char* name, const char* value) {}
// There is no result to show that the angles were left alone, so set them before the call.
void CEntityManager::GetLocalPlayerAngles(QEuler* out) {}
void CEntityManager::SetServerConfigVar(const char* name, const char* value) {}
// The entity that is passed in is neither stored nor deleted, so it still belongs to the caller,
// who gets null back.
CEntity* CEntityManager::ReplaceEntity(i32 index, CEntity* entity) { return nullptr; }
// Null for every type, so check the result before setting anything on the new entity.
CEntity* CEntityManager::SpawnEntityAt(u32 type, CEntity* spawner, const QVec3* origin) { return nullptr; }
void CEntityManager::ResetLogicGroups() {}
i32 CEntityManager::FindLogicGroup(i32 magic) { return 0; }
void CEntityManager::SetLogicGroupMember(i32 magic, i32 entity) {}
// An i32 used as a yes or no: 0 counts as false in a condition, whatever the number passed.
i32 CEntityManager::IsGroupAlive(i32 magic) { return 0; }
bool CEntityManager::ParseMapObject(CScript& settings, IModel* object) { return false; }
void CEntityManager::SpawnMapPhysics(CScript& settings, IModel* object, bool single) {}
void CEntityManager::LoadDoorSounds(const char* door, const char* opening, const char* closing) {}
void CEntityManager::ApplyDoorSounds(CEntity* door, const char* opening, const char* closing) {}
void CEntityManager::AddTriggerPair(i32 user, i32 trigger, i32 kind) {}
void CEntityManager::PrecacheLevel() {}
void CEntityManager::AddSpawnPosition(CScript& settings, IModel* object) {}
// Hands back the caller's own vector unchanged, so it needs a value beforehand. The reference
// lives only as long as that vector.
QVec3& CEntityManager::GetRandomSpawnOrigin(QVec3& out) { return out; }
i32 CEntityManager::PickSpawnPosition(CEntity* entity) { return 0; }
i32 CEntityManager::ChooseSpawnPosition(CEntity* entity, const QVec3& point, u32 exclusionMask) { return 0; }
void CEntityManager::SpawnMonster(CEntity* entity) {}
// The flag comes by reference, so a literal true is a temporary that ends with the call; its
// address must not be kept.
void CEntityManager::ControlForm(CEntity* entity, const bool& reliable, const char* form, const char* command, const char* text) {}
void CEntityManager::ShowSkillsForm() {}
bool CEntityManager::IsMissionEnding() { return false; }
void CEntityManager::UpdateMissionTimer(i32 unused) {}
void CEntityManager::SetMissionTimer(f32 seconds, i32 flags) {}
void CEntityManager::MissionTimerControl(f32 seconds, i32 flags) {}
void CEntityManager::CompleteMission(i32 result, const char* reason, i32 delay, const char* nextMap) {}
void CEntityManager::SetCutsceneCamera(i32 entity) {}
void CEntityManager::UpdateCompasData(f32 x, f32 y, f32 z, EntityUid uid, i32 entity, i32 kind) {}
void CEntityManager::SetTrackOnClient(const char* track, u8 flag) {}
void CEntityManager::ClearHUDQueue(const char* queue, i32 originator) {}
void CEntityManager::SendHudClearQueue(i32 queue, i32 originator) {}
void CEntityManager::UpdateHUDInfo(const char* text, const char* queue, const char* entityName, CEntity* client) {}
void CEntityManager::SendHudMessage(const char* text, i32 queue, i32 originator, CEntity* client) {}
void CEntityManager::ControlHud(CEntity* entity, const bool& reliable, const char* a, const char* b, const char* c) {}
void CEntityManager::RadioSound(const char* sound) {}
// Null rather than an empty text, so test it before comparing or copying.
const char*CEntityManager::GetClientConfigVar(i32 entity, const char* name) { return nullptr; }
// Also null right after SetServerConfigVar, which stores nothing.
const char*CEntityManager::GetServerConfigVar(const char* name) { return nullptr; }
void CEntityManager::ForgetLogicGroupMember(i32 entity) {}
void CEntityManager::ReadDoorSounds() {}
void CEntityManager::ReadServerConfig() {}
