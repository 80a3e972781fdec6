// Operations that are still to be built; each answers as if the thing were absent.
#include "game/editors/editor_interface.h"

CEntityEditorInterface g_EntityEditorInterface;

bool CEntityEditorInterface::IsTypesRegistered() { return false; }
i32 CEntityEditorInterface::RegisterTypes() { return 0; }
i32 CEntityEditorInterface::Empty2() { return 0; }
i32 CEntityEditorInterface::Empty3(intptr_t) { return 0; }
CEntity* CEntityEditorInterface::FindEntity(const char* name, const char* room) { return nullptr; }
CEntity* CEntityEditorInterface::GetEntityByIndex(i32 index) { return nullptr; }
CEntity* CEntityEditorInterface::GetEntityByUID(i32 uid) { return nullptr; }
bool CEntityEditorInterface::NextEntity(i32* iterator, CEntity** out) { return false; }
const char* CEntityEditorInterface::GetEntityName(CEntity* entity) { return ""; }
const char* CEntityEditorInterface::GetClassName(u32 type) { return ""; }
u32 CEntityEditorInterface::GetEntityType(CEntity* entity) { return 0; }
i32 CEntityEditorInterface::GetEntityPlacement(CEntity* entity, QVec3* origin, QEuler* angles, i32* room) { return 0; }
void CEntityEditorInterface::LoadDoorSounds(const char* door, const char* opening, const char* closing) {}
void CEntityEditorInterface::Empty13(intptr_t, intptr_t, intptr_t) {}
void CEntityEditorInterface::MovePlayerToEntity(CEntity* entity) {}
bool CEntityEditorInterface::IsValidEntity(CEntity* entity) { return false; }
i32 CEntityEditorInterface::GetEntityIndex(CEntity* entity) { return NO_ENTITY; }
void CEntityEditorInterface::DrawEntity(CEntity* entity) {}
CEntity* CEntityEditorInterface::CreateEntity(const char* keyword) { return nullptr; }
bool CEntityEditorInterface::GetEntityWorldBox(CEntity* entity, BBox* out) { return false; }
bool CEntityEditorInterface::SetEntityWorldBox(CEntity* entity, const BBox* box) { return false; }
void CEntityEditorInterface::DeleteEntity(CEntity* entity) {}
CEntity* CEntityEditorInterface::PickEntity(const QVec3* start, const QVec3* end, i32 mask) { return nullptr; }
bool CEntityEditorInterface::RenameEntity(CEntity* entity, const char* name) { return false; }
const char* CEntityEditorInterface::GetMapDirectory() { return ""; }
const char* CEntityEditorInterface::GetMapName() { return ""; }
const char* CEntityEditorInterface::Empty26() { return ""; }
const char* CEntityEditorInterface::GetEntityClassName(CEntity* entity) { return ""; }
i32 CEntityEditorInterface::GetRoomCount() { return 0; }
const char* CEntityEditorInterface::GetRoomName(i32 room) { return ""; }
bool CEntityEditorInterface::GetRoomBox(i32 room, BBox* out) { return false; }
bool CEntityEditorInterface::IsValidRoom(i32 room) { return false; }
bool CEntityEditorInterface::RoomExists(const char* name) { return false; }
i32 CEntityEditorInterface::FindRoom(const char* name) { return -1; }
void CEntityEditorInterface::SetEntityPosition(CEntity* entity, const QVec3* origin, const QEuler* angles, i32 room) {}
void CEntityEditorInterface::Empty35(intptr_t, intptr_t, intptr_t) {}
i32 CEntityEditorInterface::GetEntitySound(CEntity* entity) { return 0; }
bool CEntityEditorInterface::SetEntitySound(CEntity* entity, const char* name) { return false; }
const char* CEntityEditorInterface::GetSoundFileName(i32 sound) { return ""; }
const char* CEntityEditorInterface::GetEntitySoundFileName(CEntity* entity) { return ""; }
i32 CEntityEditorInterface::GetSoundEntityHandle(CEntity* entity) { return -1; }
const char* CEntityEditorInterface::GetSoundEntityFileName(CEntity* entity) { return ""; }
bool CEntityEditorInterface::IsPlacedByEditor(CEntity* entity) { return false; }
i32 CEntityEditorInterface::SetEntityOriginAngles(CEntity* entity, const QVec3* origin, const QEuler* angles) { return 0; }
bool CEntityEditorInterface::GetEntityLocalBox(CEntity* entity, BBox* out) { return false; }
bool CEntityEditorInterface::SetEntityLocalBox(CEntity* entity, const BBox* box) { return false; }
bool CEntityEditorInterface::MakeUniqueName(CEntity* entity, TShortString* out) { return false; }
bool CEntityEditorInterface::IsEntityActive(CEntity* entity) { return false; }
bool CEntityEditorInterface::SetEntityActive(CEntity* entity, i32 active) { return false; }
bool CEntityEditorInterface::GetSoundHandle(CEntity* entity, i32* out) { return false; }
bool CEntityEditorInterface::SetSoundHandle(CEntity* entity, i32 sound) { return false; }
const char* CEntityEditorInterface::GetTypeKeyword(u32 type) { return ""; }
const char* CEntityEditorInterface::GetStateMachineName(CEntity* entity) { return ""; }
bool CEntityEditorInterface::SetStateMachine(CEntity* entity, const char* name) { return false; }
i32 CEntityEditorInterface::ExportScripts() { return 0; }
i32 CEntityEditorInterface::GetEntityRoomFlags(CEntity* entity, i32* rooms, bool locatedIn) { return 0; }
bool CEntityEditorInterface::SetEntityRoomFlags(CEntity* entity, const i32* rooms, i32 count, bool locatedIn) { return false; }
bool CEntityEditorInterface::GetTriggerSettings(CEntity* entity, i32* type, const char** text, i32* third, f32* a, f32* b, u32* activators) { return false; }
bool CEntityEditorInterface::SetTriggerSettings(CEntity* entity, const i32* type, const char* text, const i32* third, const f32* a, const f32* b, const u32* activators) { return false; }
f32 CEntityEditorInterface::GetEntityHealth(CEntity* entity) { return 0; }
void CEntityEditorInterface::SetEntityHealth(CEntity* entity, f32 health) {}
i32 CEntityEditorInterface::GetExportMode() { return 0; }
void CEntityEditorInterface::SetExportMode(i32 mode) {}
const char* CEntityEditorInterface::GetChosenPropertyText() { return ""; }
void CEntityEditorInterface::SetChosenPropertyText(const char* text) {}
bool CEntityEditorInterface::IsEditorState3() { return false; }
i32 CEntityEditorInterface::GetChosenModelValue() { return 0; }
void CEntityEditorInterface::RunChosenCommand(const char* command) {}
CEntity* CEntityEditorInterface::GetChosenEntity() { return nullptr; }
i32 CEntityEditorInterface::GetModelNames(CEntity* entity, char*** list, const char** current) { return 0; }
void CEntityEditorInterface::SetChosenAnimation(const char* name) {}
i32 CEntityEditorInterface::GetEffectNames(CEntity* entity, char*** list, const char** current) { return 0; }
void CEntityEditorInterface::SetEntityEffect(CEntity* entity, const char* name) {}
void CEntityEditorInterface::CastEffect(CEntity* entity, const char* name) {}
void CEntityEditorInterface::ClearLevelOnClients(CEntity* entity, intptr_t) {}
i32 CEntityEditorInterface::Empty75(intptr_t, intptr_t, intptr_t, intptr_t) { return 0; }
void CEntityEditorInterface::ToggleBreakpoint(i32 line, const char* file) {}
void CEntityEditorInterface::DebugStep() {}
void CEntityEditorInterface::DebugContinue() {}
const char* CEntityEditorInterface::EvalWatch(const char* expression) { return ""; }
const BreakpointList* CEntityEditorInterface::GetBreakpoints() { return nullptr; }
u8 CEntityEditorInterface::GetDebuggerState() { return 0; }
