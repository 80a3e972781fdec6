// The owner of every entity, room and client of the running level.
#pragma once

#include <cstdio>
#include <memory>
#include <vector>

#include "engine/client_records.h"
#include "engine/game_export.h"
#include "game/core/events/event_table.h"
#include "game/core/events/evt_target.h"
#include "game/core/hash_table.h"
#include "game/core/index_list.h"
#include "game/core/moment.h"
#include "game/entities/entity_ref.h"
#include "game/entities/frame/broadcast_ring.h"
#include "game/entities/manager/client_table.h"
#include "game/entities/manager/logic_groups.h"
#include "game/entities/manager/spawn_position.h"
#include "game/entities/manager/template_cache.h"
#include "game/entities/rooms/entity_boxes.h"
#include "game/entities/rooms/room.h"

class CScript;
class IModel;
class TConfigVarTable;
struct TEntityList;
struct TSentIndices;

// What clients do with the players' screens.
enum ScreenFade : i32 { FADE_IN = 3, FADE_OUT = 6 };

// What clients go on showing until they are told otherwise.
enum LastingFX : u32 {
	LFX_COMPAS_MARK,
	LFX_PICTURE,
	LFX_FIRE,
	LFX_ENTITY_EFFECT,
	LFX_ROOM_AMBIENT,
	LFX_HIDDEN_ROOM,
	LFX_HIDDEN_BRUSH,
	LFX_MUSIC,
	LFX_FADE
};

struct TLastingFX {
	LastingFX kind;
	TEntityRef entity;
	i32 number; // of the room, the brush's name or the entity's effect
	ClientFXRecord fx;
};

struct TWakeRecord {
	i32 entity = NO_ENTITY;
	TMoment wakeTime; // the entity is in every pass until then
};

// The entities by index. A loop meets each of them in ascending order, and the present one may be deleted meanwhile:
//     for (CEntity* entity : g_pEM->m_Entities)
class TEntityTable : public TIndexList<CEntity*> {
public:
	using TIndexList::TIndexList;

	struct Iterator {
		const TEntityTable& table;
		i32 index;

		CEntity* operator*() const { return table[index]; }
		Iterator& operator++() { return index = table.GetNext(index), SkipUnfinished(); }
		bool operator!=(const Iterator& other) const { return index != other.index; }
		// An entity that is just being made has its index already.
		Iterator& SkipUnfinished() {
			while (index != -1 && !table[index]) {
				index = table.GetNext(index);
			}
			return *this;
		}
	};
	Iterator begin() const { return Iterator{*this, GetFirst()}.SkipUnfinished(); }
	Iterator end() const { return {*this, -1}; }
};

// A trigger and an entity that uses it, by the level's ids until LinkTriggers has run.
struct TTriggerPair {
	i32 entity;
	i32 trigger;
	i32 kind;
};

// Counts of the last gathering, for the debug display.
struct TPassStatistics {
	i32 fromActors = 0;
	i32 fromWakeList = 0;
	i32 fromRooms = 0;
	i32 fromBroadcasts = 0;
	i32 fromPhysics = 0;
	i32 roomsVisible = 0;
	i32 roomsGathered = 0;
	i32 models = 0;
	i32 total = 0;
	i32 spare = 0;
	i32 byType[32] = {};
};

// There is one, g_pEM, from InitGame to ShutdownGame. Entities exist only while a level runs. Refer to one by its index
// within a frame, and by a TEntityRef across frames.
class CEntityManager : public IEntityManager, public CEvtTarget {
public:
	CEntityManager();
	~CEntityManager() override;

	// --- Events and saving (CEvtTarget) ---
	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch(this, event, keep); }

	// --- What the host calls (IEntityManager) ---
	i32 GetFirstEntity() override { return m_Entities.GetFirst(); }
	i32 GetNextEntity(i32 index) override;
	i32 GetEntityCount() override { return m_Entities.GetCount(); }
	CEntityState* GetEntityState(i32 index) override;
	void Trace(TraceResult* out, CEntity* ignore, u32 typeMask, const QVec3* start, const QVec3* end, const BBox* box, i32 mask) override;
	void TraceEx(TraceResult* out, const CEntityState* ignore, QVec3 start, QVec3 end, BBox box, i32 mask, i32 unused,
	             bool skipGround) override;
	i32 GetClientEntityStates(i32 client, CEntityState* out, i32 max) override;
	i32 GetEntityExtraData(i32 index, void** data, bool full) override;
	void GetPlayerState(i32 client, PlayerStateRecord* out) override;
	void UserInput(i32 client, const UserCmd* command) override;
	RemovalList* GetRemovalList() override { return &m_RemovalList; }
	bool IsTypeFiltered(i32 index) override;
	bool IsCutsceneCameraActive() override { return m_nCutsceneCamera != NO_ENTITY; }
	bool IsSavingAllowed() override;
	bool ClientConnect(i32 client, const char* name, const char* model, const char* extra, const char* info) override;
	void ClientSpawn(i32 client, i32 body) override;
	void ChangeClientInfo(i32 client, const char* name, const char* model, const char* extra, const char* info) override;
	void ClientDisconnect(i32 client) override;
	i32 GetClientEntity(i32 client) override;
	bool GetClientInfo(i32 client, ClientInfoRecord* out) override;
	bool GetEntityClientNumber(i32 index, i32* out) override;
	bool IsEntityRemoved(i32 index) override;
	void PostEventToEntity(i32 index, CEvent* event) override;
	void ClientCommand(i32 client, const char* text) override;
	void InitClientConfigVars(i32 client, i32 capacity) override;
	void SetClientConfigVar(i32 client, const char* name, const char* value) override;
	i32 GetAttachSlotId(const char* tag, const char* item, i32* counter) override;
	void GetLocalPlayerAngles(QEuler* out) override;
	i32 CallLevelStrings(const char* key) override;
	void SetServerConfigVar(const char* name, const char* value) override;

	// --- The entity table ---
	// A new entity of the type with that bit. Null when the table is full or the type has no class.
	CEntity* Create(u32 type);
	// Takes the entity out of the world and the table, and deletes it. Game code marks entities with CEntity::Delete
	// instead; the frame pass then calls this when nobody refers to them any more.
	void Destroy(CEntity* entity);
	void ReleaseSlot(i32 index);
	bool IsEntitySlotInUse(i32 index) const { return m_Entities.IsUsed(index); }
	bool IsWakeSlotInUse(i32 index) const { return m_WakeList.IsUsed(index); }
	// The living entity with that index, or null.
	CEntity* GetEntityAt(i32 index) const { return m_Entities.IsUsed(index) ? m_Entities[index] : nullptr; }
	CEntity* GetEntity(i32 index, EntityUid uid) const;
	CEntity* GetEntityOfType(const TEntityRef& ref, u32 typeMask) const;
	void UnregisterEntity(CEntity* entity);
	// Puts another object into a place of the table and gives it the old one's unique id. Returns the old object, which the
	// caller must delete.
	CEntity* ReplaceEntity(i32 index, CEntity* entity);
	CEntity* SpawnEntityAt(u32 type, CEntity* spawner, const QVec3* origin);
	void DumpEntityStatistics();

	// --- Running and sleeping ---
	// Keeps the entity in every frame pass for that many milliseconds.
	void WakeEntity(CEntity* entity, i32 delay);
	void SleepEntity(CEntity* entity);
	void AddEntityToLists(CEntity* entity, u32 bits);
	void RemoveEntityFromLists(CEntity* entity, u32 bits);
	// Runs a frame: first the level as a whole, then the chosen entities.
	void Think();
	// Runs the entities that matter to the clients and the AI. False without a client, when there is no way to choose them.
	bool ThinkRelevant();
	bool GatherRelevantSP();
	bool GatherRelevantMP();
	void GatherRoom(CRoom& room);
	void JoinPassLists();
	// Activates the room, and every room that is joined to it by open portals.
	void ActivateRoom(i32 room);
	void UpdateRoomActivation();
	void UpdateRooms(); // once in a frame, so that a loaded game is in step with the saved one
	// Adds the entity to the pass that is being gathered, once, together with those that must run with it. Returns how many
	// were added. At other times use WakeEntity.
	i32 AddToFramePass(CEntity* entity);

	// --- Rooms and portals ---
	void LinkToRooms(CEntity* entity);
	void UnlinkFromRoomLists(CEntity* entity);
	i32 FindRoomByName(const char* name);
	void DumpRooms();
	void SetPortalOpen(i32 portal, bool open);
	void ResetPortal(i32 portal, bool open);

	// --- Type keywords ---
	void RegisterTypeKeyword(const char* keyword, u32 type);
	u32 GetTypeMaskByName(const char* keyword);
	const char* GetTypeKeyword(u32 type);
	const char* GetTypeName(u32 mask);
	u32 GetTypeMaskFromList(const CVarsContainer* keywords);

	// --- Lookup ---
	i32 FindEntityIndexByName(const char* name);
	CEntity* FindEntityByName(const char* name) { return GetEntityAt(FindEntityIndexByName(name)); }
	bool FindEntityByNameCmd(const char* name);
	CEntity* FindEntityByUID(EntityUid uid);
	bool IsValidEntityPointer(const CEntity* entity) const;
	CEntity* GetLocalPlayer();
	CEntity* FindEntityByModelId(i32 model);
	CEntity* FindDoorByPortal(i32 portal);

	// --- Spatial queries; those with a list may count more than it holds ---
	i32 GetEntitiesTouching(CEntity* entity, u32 typeMask, TEntityList* list, bool includeDeleted);
	i32 GetEntitiesInBox(const BBox& box, u32 typeMask, u32 exclusionMask, TEntityList* list);
	i32 GetEntitiesTouchingInRooms(CEntity* entity, const BBox& box, u32 typeMask, u32 exclusionMask, TEntityList& list);
	i32 GetEntitiesInBoxExcept(i32 index, const BBox& box, u32 typeMask, u32 exclusionMask, TEntityList& list);
	i32 GetEntitiesInRadius(i32 index, const QVec3& centre, f32 radius, u32 typeMask, u32 exclusionMask, TEntityList& list, i32 wanted);
	CEntity* FindNearestEntityOfType(const BBox& box, u32 type, f32 radius, bool useVisibility, u32 stateExclusion, bool skipDeleted);
	i32 GetListEntitiesInBox(CEntity* skip, const BBox& box, u32 typeMask, u32 exclusionMask, TEntityList* list);
	// Whether anybody gets it.
	bool PostEventInBox(const BBox& box, u32 typeMask, EventPtr event, u32 exclusionMask);
	bool PostEventInBoxFlags(const BBox& box, u32 typeMask, EventPtr event, u32 exclusionMask, u32 requiredMask);
	void SetStateFlagsInBox(const BBox& box, u32 typeMask, u32 bits, bool set, u32 exclusionMask, u32 requiredMask);

	// --- Broadcasts ---
	void BroadcastEvent(EventPtr event, u32 typeMask);
	void ResetBroadcasts();

	// --- Level objects, groups and triggers ---
	void ResetLogicGroups();
	i32 FindLogicGroup(i32 magic);
	void SetLogicGroupMember(i32 magic, i32 entity);
	i32 IsGroupAlive(i32 magic);
	// Removes an entity that leaves the table from its group, so that the next one in its place isn't a member.
	void ForgetLogicGroupMember(i32 entity);
	bool ParseMapObject(CScript& settings, IModel* object);
	void SpawnMapPhysics(CScript& settings, IModel* object, bool single);
	void LoadDoorSounds(const char* door, const char* opening, const char* closing, bool mayHaveMoved = false);
	void ApplyDoorSounds(CEntity* door, const char* opening, const char* closing);
	// Reads the door sounds of the level, if it has such a file.
	void ReadDoorSounds(bool isLoadedGame = false);
	void AddTriggerPair(i32 user, i32 trigger, i32 kind);
	void PrecacheLevel();

	// --- Spawn positions ---
	void AddSpawnPosition(CScript& settings, IModel* object);
	QVec3& GetRandomSpawnOrigin(QVec3& out);
	i32 PickSpawnPosition(CEntity* entity);
	i32 ChooseSpawnPosition(CEntity* entity, const QVec3& point, u32 exclusionMask);
	void SpawnMonster(CEntity* entity);

	// --- Clients and mission ---
	// The command behind the ET_UserInput event that is being delivered to that client, otherwise null.
	const UserCmd* GetUserInput(i32 client) const { return client == m_nInputClient ? m_pUserInput : nullptr; }
	void ControlForm(CEntity* entity, const bool& reliable, const char* form, const char* command, const char* text);
	void ShowSkillsForm();
	bool IsMissionEnding();
	void UpdateMissionTimer(i32 unused);
	void SetMissionTimer(f32 seconds, i32 flags);
	void MissionTimerControl(f32 seconds, i32 flags) { SetMissionTimer(seconds, flags); }
	void CompleteMission(i32 result, const char* reason, i32 delay, const char* nextMap);
	void SendFade(ScreenFade fade, i32 milliseconds);
	void SetCutsceneCamera(i32 entity);
	void UpdateCompasData(f32 x, f32 y, f32 z, EntityUid uid, i32 entity, i32 kind);
	// Shows everybody what lasts until the next record of that kind about the same thing, also those who join later.
	void SendLasting(const TLastingFX& shown, bool isEnd = false);
	// The same for what everybody has been shown already.
	void KeepLasting(const TLastingFX& shown, bool isEnd = false);
	// For a client who has just joined, or whose game has been loaded.
	void SendAllLasting(i32 client, bool isLoaded = false);
	static void ArchiveLasting(CMedia& media);
	void SetTrackOnClient(const char* track, bool flag);
	void EndTrackOnClient();
	void ClearHUDQueue(const char* queue, i32 originator);
	void SendHudClearQueue(i32 queue, i32 originator);
	void UpdateHUDInfo(const char* text, const char* queue, const char* entityName, CEntity* client);
	void SendHudMessage(const char* text, i32 queue, i32 originator, CEntity* client);
	void ControlHud(CEntity* entity, const bool& reliable, const char* a, const char* b, const char* c);
	void RadioSound(const char* sound);

	// --- Configuration variables ---
	const char* GetClientConfigVar(i32 entity, const char* name);
	const char* GetServerConfigVar(const char* name);
	// Takes the server's settings from the host.
	void ReadServerConfig();

	// --- Client entity filter ---
	void AddAlwaysSentEntity(CEntity* entity);
	void DrawClientFilterStats();

	// --- Template scripts, threads and small services ---
	bool ExecuteTemplateScript(CEntity* entity, CEvent* event);
	void DrawDebugStats();
	// Lists the entities that have events waiting.
	void DumpEntities(std::FILE* file);
	void ListClients();
	// Removes everything that scripts and players have brought into the level, and runs its object script again.
	void ClearLevel();
	// Reads the parameter files of all carried weapons again.
	void ResetWeaponConfigs();
	// During a pause of a game of several players no entity runs, and the game's time stands still.
	void PauseGameMP() { m_bPausedMP = true; }
	void ResumeGameMP() { m_bPausedMP = false; }
	bool IsPausedMP() const;
	// The new state-machine thread that drives the entity, or -1 when it can't start.
	i32 StartEntityThread(CEntity* entity, const char* script);
	void KillEntityThread(i32 thread);
	const char* GetEntityThreadScript(i32 thread);
	void ResetSPTimeLimit();

	// --- Saving ---
	// All entities, and everything that belongs to them. Loading needs an empty table. After a failed load the level can
	// only be ended.
	void External(CMedia& media);
	// A pointer to an entity of the table. When loading, every entity of the save can be found.
	void ArchiveEntityPtr(CEntity*& entity, CMedia& media);
	void ArchiveLogicGroups(CMedia& media);

	TIndexList<TWakeRecord> m_WakeList{MAX_ENTITIES};
	TEntityTable m_Entities{MAX_ENTITIES};
	i32 m_nNextUID = 1; // unique id of the next entity
	CEntity* m_pTypeHead[32] = {};
	CEntity* m_pTypeTail[32] = {};
	CHashTable m_TypeKeywords;
	char m_TypeNames[32][260] = {};

	// Frame pass
	u32 m_nFrameCounter = 0;
	CEntity* m_pUpdateList = nullptr;
	CEntity* m_pModelList = nullptr;
	CEntity* m_pJointHead = nullptr;
	CEntity* m_pJointTail = nullptr;
	CEntity* m_pPhysicHead = nullptr;
	CEntity* m_pPhysicTail = nullptr;
	IModel* m_FrameModels[MAX_ENTITIES] = {};
	i32 m_nFrameModels = 0;
	TPassStatistics m_PassStatistics;
	RemovalList m_RemovalList{};
	TBroadcastRing m_Broadcasts;
	std::unique_ptr<i32[]> m_pPortalCounters; // one for each portal; null without a level
	i32 m_nPortals = 0;

	// Rooms and level objects
	CRoom m_Rooms[MAX_ROOMS];
	i32 m_nRooms = 0;
	CEntityBoxes m_Boxes;
	TLogicGroups m_LogicGroups;
	TTriggerPair m_TriggerPairs[MAX_ENTITIES] = {};
	i32 m_nTriggerPairs = 0;
	TSpawnPosition m_SpawnPositions[64];
	i32 m_nSpawnPositions = 0;

	// Clients
	std::unique_ptr<CClientTable> m_pClients;
	TEntityRef m_AlwaysSent[128];
	u32 m_nAlwaysSentStart = 0;
	u32 m_nAlwaysSentEnd = 0;
	std::unique_ptr<TConfigVarTable> m_pServerConfig;
	const UserCmd* m_pUserInput = nullptr; // only while UserInput runs
	i32 m_nInputClient = -1;

	std::vector<TLastingFX> m_Lasting;

	// Mission
	i32 m_nMissionCountdown = -1; // milliseconds until a completed mission ends
	TShortString m_NextMap;
	i32 m_nMissionState = 0;
	TShortString m_CompletionReason;
	f32 m_fMissionTimeLeft = 0;
	f32 m_fMissionNextSend = 0;
	i32 m_nMissionTimerFlags = 0; // 1 running
	i32 m_nCutsceneCamera = NO_ENTITY;
	i32 m_nSelectedEntity = NO_ENTITY; // chosen by a console command
	bool m_bStartScene = true;
	bool m_bLevelStartFreeze = false;
	bool m_bPausedMP = false;
	i32 m_nReserved = 0; // unused, but saves must keep these two
	u32 m_nReserved2 = 0;

	std::unique_ptr<TTemplateCache> m_pTemplates;

private:
	static const EventTable<CEntityManager> s_Events;

	void EH_PrecacheSound(CEvent* event);
	void EH_NextWeapon(CEvent* event) { PostToClient(*event); }
	void EH_PrevWeapon(CEvent* event) { PostToClient(*event); }
	void EH_Weapon(CEvent* event) { PostToClient(*event); }
	void PostToClient(const CEvent& event);
	void SendMessage(const CEntity* entity, bool reliable);

	// --- Steps of the frame pass ---
	void UpdateMissionEnd();
	void ThinkAll();
	void PushModelState(CEntity* entity);
	void SendFrameModels();
	void SortRooms();
	void DeliverBroadcasts(CEntity* entity);
	void RunRelevant(CEntity* entity);
	void RemoveRelevant(CEntity* entity);
	void ClosePass();
	void BeginGathering();
	void GatherActors();
	void GatherViewedFrom(const CRoom& room);
	void GatherBroadcastTargets();
	void GatherWoken();
	void GatherClients();
	void GatherPhysics();
	bool FinishGathering();

	// --- Steps of the client entity filter ---
	void FilterRoomForClient(CRoom& room, TSentIndices& sent, bool ownRoom, const CEntity* camera, i32 client);
	void CollectExtraEntities(TSentIndices& sent, i32 cameraRoom, i32 client);
	void ReportSentStates(i32 client, const TClientRecord& record, const CEntityState* states);
};

extern CEntityManager* g_pEM;

// The entity that developers' commands and displays refer to: the chosen one, or else the first client's body. Null when it
// doesn't exist.
CEntity* GetDebugEntity();
// The same, with a message when there is none.
CEntity* FindDebugEntity();

// How many map objects were read and how many entities were made, by type bit.
extern i32 g_nParsedEntities[32];
extern i32 g_nCreatedEntities[32];

// A new object of the class with that type bit, or null. Use CEntityManager::Create instead.
CEntity* CreateEntity(u32 type);
// Deletes every entity and resets the state of the whole level.
void FlushEntities();
// Starts the level: reads rooms, scripts and map objects. Returns how many entities were made from them.
i32 ParseSpawnPoints();
void LinkTriggers();
void InitializeAllRooms();
void DumpEntitiesToFile(std::FILE* file);
// Runs a model's initserver lines on the target; false when there are none.
bool RunModelInitServer(CEvtTarget* target, i32 model);
void RunModelInitServerEx(CEvtTarget* target, i32 model, const TAnimChannelState& previous, const TAnimChannelState& current);
