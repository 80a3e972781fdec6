// The interface for the host's editing and debugging tools.
#pragma once

#include "engine/game_export.h"

// There is one, g_EntityEditorInterface, as long as the module is loaded. An entity that no longer exists gets the same
// answers as none.
class CEntityEditorInterface final : public IEntityEditor {
public:
	bool IsTypesRegistered() override { return m_bTypesRegistered; }
	i32 RegisterTypes() override;
	i32 Empty2() override { return 0; }
	i32 Empty3(intptr_t) override { return 0; }
	E FindEntity(const char* name, const char* room) override;
	E GetEntityByIndex(i32 index) override;
	E GetEntityByUID(i32 uid) override;
	bool NextEntity(i32* iterator, E* out) override;
	const char* GetEntityName(E entity) override;
	const char* GetClassName(u32 type) override;
	u32 GetEntityType(E entity) override;
	i32 GetEntityPlacement(E entity, QVec3* origin, QEuler* angles, i32* room) override;
	void LoadDoorSounds(const char* door, const char* opening, const char* closing) override;
	void Empty13(intptr_t, intptr_t, intptr_t) override {}
	void MovePlayerToEntity(E entity) override;
	bool IsValidEntity(E entity) override;
	i32 GetEntityIndex(E entity) override;
	void DrawEntity(E entity) override;
	E CreateEntity(const char* keyword) override;
	bool GetEntityWorldBox(E entity, BBox* out) override;
	bool SetEntityWorldBox(E entity, const BBox* box) override;
	void DeleteEntity(E entity) override;
	E PickEntity(const QVec3* start, const QVec3* end, i32 mask) override;
	bool RenameEntity(E entity, const char* name) override;
	const char* GetMapDirectory() override;
	const char* GetMapName() override;
	const char* Empty26() override { return ""; }
	const char* GetEntityClassName(E entity) override;
	i32 GetRoomCount() override;
	const char* GetRoomName(i32 room) override;
	bool GetRoomBox(i32 room, BBox* out) override;
	bool IsValidRoom(i32 room) override { return room >= 0 && room < GetRoomCount(); }
	bool RoomExists(const char* name) override { return FindRoom(name) != -1; }
	i32 FindRoom(const char* name) override;
	void SetEntityPosition(E entity, const QVec3* origin, const QEuler* angles, i32 room) override;
	void Empty35(intptr_t, intptr_t, intptr_t) override {}
	i32 GetEntitySound(E entity) override;
	bool SetEntitySound(E entity, const char* name) override;
	const char* GetSoundFileName(i32 sound) override;
	const char* GetEntitySoundFileName(E entity) override;
	i32 GetSoundEntityHandle(E entity) override;
	const char* GetSoundEntityFileName(E entity) override;
	bool IsPlacedByEditor(E entity) override;
	i32 SetEntityOriginAngles(E entity, const QVec3* origin, const QEuler* angles) override;
	bool GetEntityLocalBox(E entity, BBox* out) override;
	bool SetEntityLocalBox(E entity, const BBox* box) override;
	bool MakeUniqueName(E entity, TShortString* out) override;
	bool IsEntityActive(E entity) override;
	bool SetEntityActive(E entity, i32 active) override;
	bool GetSoundHandle(E entity, i32* out) override;
	bool SetSoundHandle(E entity, i32 sound) override;
	const char* GetTypeKeyword(u32 type) override;
	const char* GetStateMachineName(E entity) override;
	bool SetStateMachine(E entity, const char* name) override;
	i32 ExportScripts() override;
	i32 GetEntityRoomFlags(E entity, i32* rooms, bool locatedIn) override;
	bool SetEntityRoomFlags(E entity, const i32* rooms, i32 count, bool locatedIn) override;
	bool GetTriggerSettings(E entity, i32* type, const char** text, i32* third, f32* a, f32* b, u32* activators) override;
	bool SetTriggerSettings(E entity, const i32* type, const char* text, const i32* third, const f32* a, const f32* b,
	                        const u32* activators) override;
	f32 GetEntityHealth(E entity) override;
	void SetEntityHealth(E entity, f32 health) override;
	i32 GetExportMode() override { return m_nExportMode; }
	void SetExportMode(i32 mode) override { m_nExportMode = mode; }
	const char* GetChosenPropertyText() override;
	void SetChosenPropertyText(const char* text) override;
	bool IsEditorState3() override;
	i32 GetChosenModelValue() override;
	void RunChosenCommand(const char* command) override;
	E GetChosenEntity() override;
	i32 GetModelNames(E entity, char*** list, const char** current) override;
	void SetChosenAnimation(const char* name) override;
	i32 GetEffectNames(E entity, char*** list, const char** current) override;
	void SetEntityEffect(E entity, const char* name) override;
	void CastEffect(E entity, const char* name) override;
	void ClearLevelOnClients(E entity, intptr_t) override;
	i32 Empty75(intptr_t, intptr_t, intptr_t, intptr_t) override { return 0; }
	void ToggleBreakpoint(i32 line, const char* file) override;
	void DebugStep() override;
	void DebugContinue() override;
	const char* EvalWatch(const char* expression) override;
	const BreakpointList* GetBreakpoints() override;
	u8 GetDebuggerState() override;

private:
	// Whether new entities count as placed by the editor.
	bool MarksEntities() const { return m_nExportMode == 1 || m_nExportMode == 2; }
	void ExportSounds();

	bool m_bTypesRegistered = false;
	i32 m_nExportMode = 1; // what ExportScripts writes: 1 the sounds, 2 the entity editor's objects
};

extern CEntityEditorInterface g_EntityEditorInterface;
