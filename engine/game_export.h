// The export table: what the module offers to the host, and the interfaces in its slots.
#pragma once

#include "engine/client_records.h"
#include "engine/trace_records.h"
#include "engine/weapon_records.h"

class CEntity;
class CEvent;
class CMedia;
class GameImport;
struct BreakpointList;

// Entity indices run from 0 to 4094; 4095 means none.
class IEntityManager {
public:
	virtual i32 GetFirstEntity() = 0;
	virtual i32 GetNextEntity(i32 index) = 0;
	virtual i32 GetEntityCount() = 0;
	virtual CEntityState* GetEntityState(i32 index) = 0;
	virtual void Trace(TraceResult* out, CEntity* ignore, u32 typeMask, const QVec3* start, const QVec3* end, const BBox* box,
	                   i32 mask) = 0;
	virtual void TraceEx(TraceResult* out, const CEntityState* ignore, QVec3 start, QVec3 end, BBox box, i32 mask, i32 unused,
	                     bool skipGround) = 0;
	virtual i32 GetClientEntityStates(i32 client, CEntityState* out, i32 max) = 0;
	virtual i32 GetEntityExtraData(i32 index, void** data, bool full) = 0;
	virtual void GetPlayerState(i32 client, PlayerStateRecord* out) = 0;
	virtual void UserInput(i32 client, const UserCmd* command) = 0;
	virtual RemovalList* GetRemovalList() = 0;
	virtual bool IsTypeFiltered(i32 type) = 0;
	virtual bool IsCutsceneCameraActive() = 0;
	virtual bool IsSavingAllowed() = 0;
	virtual bool ClientConnect(i32 client, const char* name, const char* model, const char* extra, const char* info) = 0;
	virtual void ClientSpawn(i32 client, i32 body) = 0;
	virtual void ChangeClientInfo(i32 client, const char* name, const char* model, const char* extra, const char* info) = 0;
	virtual void ClientDisconnect(i32 client) = 0;
	virtual i32 GetClientEntity(i32 client) = 0;
	virtual bool GetClientInfo(i32 client, ClientInfoRecord* out) = 0;
	virtual bool GetEntityClientNumber(i32 index, i32* out) = 0;
	virtual bool IsEntityRemoved(i32 index) = 0;
	virtual void PostEventToEntity(i32 index, CEvent* event) = 0;
	virtual void ClientCommand(i32 client, const char* text) = 0;
	virtual void InitClientConfigVars(i32 client, i32 capacity) = 0;
	virtual void SetClientConfigVar(i32 client, const char* name, const char* value) = 0;
	virtual i32 GetAttachSlotId(const char* tag, const char* item, i32* counter) = 0;
	virtual void GetLocalPlayerAngles(QEuler* out) = 0;
	virtual i32 CallLevelStrings(const char* key) = 0;
	virtual void SetServerConfigVar(const char* name, const char* value) = 0;
};

class IEventNames {
public:
	virtual i32 GetEventId(const char* name) = 0;
	virtual const char* GetEventName(i32 id) = 0;
};

class IWeaponManager {
public:
	virtual i32 GetWeaponCount() = 0;
	virtual const TWeaponRecord* GetWeaponRecordByIndex(i32 index) = 0;
	virtual i32 GetWeaponAmmoCount(i32 weapon) = 0;
	virtual const TAmmoRecord* GetWeaponAmmoRecord(i32 weapon, i32 index) = 0;
	virtual const TWeaponRecord* FindWeaponRecordByType(i32 type) = 0;
	virtual const TWeaponRecord* FindWeaponRecordByTypeName(const char* name) = 0;
	virtual const TWeaponRecord* GetWeaponRecord(i32 weapon) = 0;
	virtual const TWeaponRecord* FindWeaponRecordByName(const char* name) = 0;
	virtual bool IsNonPlayerWeapon(i32 weapon) = 0;
	virtual const char* GetWeaponTypeName(i32 weapon) = 0;
	virtual const char* GetWeaponTagName(i32 weapon) = 0;
	virtual i32 GetWeaponTypeByName(const char* name) = 0;
	virtual i32 GetWeaponType(i32 weapon) = 0;
	virtual const char* GetFireTagName(i32 weapon) = 0;
	virtual const char* GetWeaponName(i32 weapon) = 0;
	virtual i32 GetWeaponIdByName(const char* name) = 0;
	virtual i32 GetModelIndex(i32 weapon) = 0;
	virtual i32 GetFullModelIndex(i32 weapon) = 0;
	virtual void PrecacheWeaponModels(i32 weapon) = 0;
	virtual const char* GetAmmoName(i32 ammo) = 0;
	virtual i32 GetAmmoTypeByName(const char* name) = 0;
	virtual const TAmmoRecord* GetAmmoRecord(i32 ammo) = 0;
	virtual const TAmmoRecord* FindAmmoRecordByName(const char* name) = 0;
	virtual const char* GetAmmoHelpKey(i32 ammo) = 0;
	virtual i32 GetWeaponAmmoType(i32 weapon, i32 index) = 0;
	virtual i32 GetWeaponSlot(i32 weapon) = 0;
};

class IGameItems {
public:
	virtual const GameItemInfo* FindById(i32 id) = 0;
	virtual const GameItemInfo* FindByName(const char* name) = 0;
	virtual const GameItemInfo* GetByIndex(i32 index) = 0;
	virtual i32 GetCount() = 0;
	virtual void Load() = 0;
	virtual void RegisterResources() = 0; // the host calls it once after InitGame
	virtual bool IsRegistered() = 0;
};

class IItemsTable {
public:
	virtual void Load(const char* folder) = 0;
	virtual void AddWeaponEntry(i32 weapon) = 0;
	virtual void Clear() = 0;
	virtual const CItemstableEntry* Find(const char* name) = 0;
};

class IPhysicSurfaces {
public:
	virtual bool IsValidSurface(i32 surface) = 0;
	virtual bool IsValidContactType(i32 type) = 0;
	virtual bool IsValidPairIndex(i32 pair) = 0;
	virtual i32 GetPairIndex(i32 a, i32 b) = 0;
	virtual const char* GetPairContactName(i32 pair) = 0;
	virtual i32 FindSurface(const char* name) = 0;
	virtual const char* GetSurfaceName(i32 surface) = 0;
	virtual i32 GetSurfaceEffect(i32 surface) = 0;
	virtual i32 GetPairSound(i32 pair, i32* interval) = 0;
	virtual i32 GetPairParticles(i32 pair) = 0;
	virtual const char* GetPairParticlesName(i32 pair) = 0;
	virtual i32 GetPairParticlesInterval(i32 pair) = 0;
};

// The tools know nothing about the structure of entities. The caller frees the arrays and blocks of GetModelNames and
// GetEffectNames with IMemoryManager::Free.
class IEntityEditor {
public:
	using E = CEntity*;
	virtual bool IsTypesRegistered() = 0;
	virtual i32 RegisterTypes() = 0;
	virtual i32 Empty2() = 0;
	virtual i32 Empty3(intptr_t) = 0;
	virtual E FindEntity(const char* name, const char* room) = 0;
	virtual E GetEntityByIndex(i32 index) = 0;
	virtual E GetEntityByUID(i32 uid) = 0;
	virtual bool NextEntity(i32* iterator, E* out) = 0;
	virtual const char* GetEntityName(E entity) = 0;
	virtual const char* GetClassName(u32 type) = 0;
	virtual u32 GetEntityType(E entity) = 0;
	virtual i32 GetEntityPlacement(E entity, QVec3* origin, QEuler* angles, i32* room) = 0;
	virtual void LoadDoorSounds(const char* door, const char* opening, const char* closing) = 0;
	virtual void Empty13(intptr_t, intptr_t, intptr_t) = 0;
	virtual void MovePlayerToEntity(E entity) = 0;
	virtual bool IsValidEntity(E entity) = 0;
	virtual i32 GetEntityIndex(E entity) = 0;
	virtual void DrawEntity(E entity) = 0;
	virtual E CreateEntity(const char* keyword) = 0;
	virtual bool GetEntityWorldBox(E entity, BBox* out) = 0;
	virtual bool SetEntityWorldBox(E entity, const BBox* box) = 0;
	virtual void DeleteEntity(E entity) = 0;
	virtual E PickEntity(const QVec3* start, const QVec3* end, i32 mask) = 0;
	virtual bool RenameEntity(E entity, const char* name) = 0;
	virtual const char* GetMapDirectory() = 0;
	virtual const char* GetMapName() = 0;
	virtual const char* Empty26() = 0;
	virtual const char* GetEntityClassName(E entity) = 0;
	virtual i32 GetRoomCount() = 0;
	virtual const char* GetRoomName(i32 room) = 0;
	virtual bool GetRoomBox(i32 room, BBox* out) = 0;
	virtual bool IsValidRoom(i32 room) = 0;
	virtual bool RoomExists(const char* name) = 0;
	virtual i32 FindRoom(const char* name) = 0;
	virtual void SetEntityPosition(E entity, const QVec3* origin, const QEuler* angles, i32 room) = 0;
	virtual void Empty35(intptr_t, intptr_t, intptr_t) = 0;
	virtual i32 GetEntitySound(E entity) = 0;
	virtual bool SetEntitySound(E entity, const char* name) = 0;
	virtual const char* GetSoundFileName(i32 sound) = 0;
	virtual const char* GetEntitySoundFileName(E entity) = 0;
	virtual i32 GetSoundEntityHandle(E entity) = 0;
	virtual const char* GetSoundEntityFileName(E entity) = 0;
	virtual bool IsPlacedByEditor(E entity) = 0;
	virtual i32 SetEntityOriginAngles(E entity, const QVec3* origin, const QEuler* angles) = 0;
	virtual bool GetEntityLocalBox(E entity, BBox* out) = 0;
	virtual bool SetEntityLocalBox(E entity, const BBox* box) = 0;
	virtual bool MakeUniqueName(E entity, TShortString* out) = 0;
	virtual bool IsEntityActive(E entity) = 0;
	virtual bool SetEntityActive(E entity, i32 active) = 0;
	virtual bool GetSoundHandle(E entity, i32* out) = 0;
	virtual bool SetSoundHandle(E entity, i32 sound) = 0;
	virtual const char* GetTypeKeyword(u32 type) = 0;
	virtual const char* GetStateMachineName(E entity) = 0;
	virtual bool SetStateMachine(E entity, const char* name) = 0;
	virtual i32 ExportScripts() = 0;
	virtual i32 GetEntityRoomFlags(E entity, i32* rooms, bool locatedIn) = 0;
	virtual bool SetEntityRoomFlags(E entity, const i32* rooms, i32 count, bool locatedIn) = 0;
	virtual bool GetTriggerSettings(E entity, i32* type, const char** text, i32* third, f32* a, f32* b, u32* activators) = 0;
	virtual bool SetTriggerSettings(E entity, const i32* type, const char* text, const i32* third, const f32* a, const f32* b,
	                                const u32* activators) = 0;
	virtual f32 GetEntityHealth(E entity) = 0;
	virtual void SetEntityHealth(E entity, f32 health) = 0;
	virtual i32 GetExportMode() = 0;
	virtual void SetExportMode(i32 mode) = 0;
	virtual const char* GetChosenPropertyText() = 0;
	virtual void SetChosenPropertyText(const char* text) = 0;
	virtual bool IsEditorState3() = 0;
	virtual i32 GetChosenModelValue() = 0;
	virtual void RunChosenCommand(const char* command) = 0;
	virtual E GetChosenEntity() = 0;
	virtual i32 GetModelNames(E entity, char*** list, const char** current) = 0;
	virtual void SetChosenAnimation(const char* name) = 0;
	virtual i32 GetEffectNames(E entity, char*** list, const char** current) = 0;
	virtual void SetEntityEffect(E entity, const char* name) = 0;
	virtual void CastEffect(E entity, const char* name) = 0;
	virtual void ClearLevelOnClients(E entity, intptr_t) = 0;
	virtual i32 Empty75(intptr_t, intptr_t, intptr_t, intptr_t) = 0;
	virtual void ToggleBreakpoint(i32 line, const char* file) = 0;
	virtual void DebugStep() = 0;
	virtual void DebugContinue() = 0;
	virtual const char* EvalWatch(const char* expression) = 0;
	virtual const BreakpointList* GetBreakpoints() = 0;
	virtual u8 GetDebuggerState() = 0;
};

// 21 pointers in a fixed order. Slots 3 to 15 are set after GetQuarnGameAPI, the others after InitGame.
class GameExport {
public:
	void* reserved;
	IEntityManager* pEntityManager;
	IEventNames* pEventNames;
	void (*InitGame)();
	void (*ShutdownGame)();
	void (*SpawnEntities)(const char* level, const char* folder, const char* mapFile);
	void (*LevelEnd)();
	void (*CreatePhysic)();
	void (*GameFrame)();
	void (*PauseGame)();
	void (*ResumeGame)();
	void (*SetPhysicThreadRunning)(bool running);
	void (*PhysicFrame)();
	void (*FinishVideo)();
	void (*CustomRender)();
	void (*ArchiveGame)(CMedia* media);
	IWeaponManager* pWeaponManager;
	IGameItems* pGameItems;
	IPhysicSurfaces* (*GetPhysicWorld)(); // null while no level has physics
	IItemsTable* pItemsTable;
	IEntityEditor* pEntityEditor;
};

static_assert(sizeof(GameExport) == 21 * sizeof(void*));

extern "C" {
using GetQuarnGameAPIFunction = void (*)(GameImport* import, GameExport* exports);
using GetQuarnGameVersionFunction = const char* (*)(const char* moduleName);
}
