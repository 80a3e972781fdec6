// Operations that are still to be built; each answers as if the thing were absent.
#include "game/entities/entity.h"
#include "game/entities/entity_manager.h"

CEntityManager* g_pEM = nullptr;
i32 g_nParsedEntities[32];
i32 g_nCreatedEntities[32];

void FlushEntities() {}
void InitializeAllRooms() {}

CEntityManager::CEntityManager() {}
CEntityManager::~CEntityManager() {}
bool CEntityManager::ProcessEvent(CEvent* event, bool keep) { return false; }
i32 CEntityManager::GetFirstEntity() { return 0; }
i32 CEntityManager::GetNextEntity(i32 index) { return 0; }
i32 CEntityManager::GetEntityCount() { return 0; }
CEntityState* CEntityManager::GetEntityState(i32 index) { return nullptr; }
i32 CEntityManager::GetEntityExtraData(i32 index, void** data, bool full) { return 0; }
void CEntityManager::GetPlayerState(i32 client, PlayerStateRecord* out) {}
RemovalList* CEntityManager::GetRemovalList() { return nullptr; }
bool CEntityManager::IsTypeFiltered(i32 index) { return false; }
bool CEntityManager::IsCutsceneCameraActive() { return false; }
i32 CEntityManager::GetClientEntity(i32 client) { return 0; }
bool CEntityManager::GetEntityClientNumber(i32 index, i32* out) { return false; }
bool CEntityManager::IsEntityRemoved(i32 index) { return false; }
void CEntityManager::PostEventToEntity(i32 index, CEvent* event) {}
i32 CEntityManager::GetAttachSlotId(const char* tag, const char* item, i32* counter) { return 0; }
i32 CEntityManager::CallLevelStrings(const char* key) { return 0; }
CEntity* CEntityManager::Create(u32 type) { return nullptr; }
void CEntityManager::ReleaseSlot(i32 index) {}
bool CEntityManager::IsEntitySlotInUse(i32 index) const { return false; }
bool CEntityManager::IsWakeSlotInUse(i32 index) const { return false; }
CEntity* CEntityManager::GetEntityAt(i32 index) const { return nullptr; }
CEntity* CEntityManager::GetEntity(i32 index, EntityUid uid) const { return nullptr; }
CEntity* CEntityManager::GetEntityOfType(i32 index, EntityUid uid, u32 typeMask) const { return nullptr; }
void CEntityManager::UnregisterEntity(CEntity* entity) {}
void CEntityManager::DumpEntityStatistics() {}
void CEntityManager::WakeEntity(CEntity* entity, i32 delay) {}
void CEntityManager::SleepEntity(CEntity* entity) {}
void CEntityManager::AddEntityToLists(CEntity* entity, u32 bits) {}
void CEntityManager::RemoveEntityFromLists(CEntity* entity, u32 bits) {}
void CEntityManager::LinkToRooms(CEntity* entity) {}
void CEntityManager::UnlinkFromRoomLists(CEntity* entity) {}
i32 CEntityManager::FindRoomByName(const char* name) { return 0; }
void CEntityManager::DumpRooms() {}
void CEntityManager::SetPortalOpen(i32 portal, bool open) {}
void CEntityManager::ResetPortal(i32 portal, bool open) {}
void CEntityManager::RegisterTypeKeyword(const char* keyword, u32 type) {}
u32 CEntityManager::GetTypeMaskByName(const char* keyword) { return 0; }
const char*CEntityManager::GetTypeKeyword(u32 type) { return nullptr; }
const char*CEntityManager::GetTypeName(u32 mask) { return nullptr; }
u32 CEntityManager::GetTypeMaskFromList(const CVarsContainer* keywords) { return 0; }
i32 CEntityManager::FindEntityIndexByName(const char* name) { return 0; }
bool CEntityManager::FindEntityByNameCmd(const char* name) { return false; }
CEntity* CEntityManager::FindEntityByUID(EntityUid uid) { return nullptr; }
bool CEntityManager::IsValidEntityPointer(const CEntity* entity) const { return false; }
CEntity* CEntityManager::GetLocalPlayer() { return nullptr; }
CEntity* CEntityManager::FindEntityByModelId(i32 model) { return nullptr; }
CEntity* CEntityManager::FindDoorByPortal(i32 portal) { return nullptr; }
i32 CEntityManager::GetEntitiesTouching(CEntity* entity, u32 typeMask, TEntityList* list, bool includeDeleted) { return 0; }
i32 CEntityManager::GetEntitiesInBox(const BBox& box, u32 typeMask, u32 exclusionMask, TEntityList* list) { return 0; }
i32 CEntityManager::GetEntitiesTouchingInRooms(CEntity* entity, const BBox& box, u32 typeMask, u32 exclusionMask, TEntityList& list) { return 0; }
i32 CEntityManager::GetEntitiesInBoxExcept(i32 index, const BBox& box, u32 typeMask, u32 exclusionMask, TEntityList& list) { return 0; }
i32 CEntityManager::GetEntitiesInRadius(i32 index, const QVec3& centre, f32 radius, u32 typeMask, u32 exclusionMask, TEntityList& list, i32 wanted) { return 0; }
CEntity* CEntityManager::FindNearestEntityOfType(const BBox& box, u32 type, f32 radius, bool useVisibility, u32 stateExclusion, bool skipDeleted) { return nullptr; }
i32 CEntityManager::GetListEntitiesInBox(CEntity* skip, const BBox& box, u32 typeMask, u32 exclusionMask, TEntityList* list) { return 0; }
void CEntityManager::PostEventInBox(const BBox& box, u32 typeMask, CEvent* event, u32 exclusionMask) {}
void CEntityManager::PostEventInBoxFlags(const BBox& box, u32 typeMask, CEvent* event, u32 exclusionMask, u32 requiredMask) {}
void CEntityManager::SetStateFlagsInBox(const BBox& box, u32 typeMask, u32 bits, bool set, u32 exclusionMask, u32 requiredMask) {}
void CEntityManager::BroadcastEvent(CEvent* event, u32 typeMask) {}
void CEntityManager::ResetBroadcasts() {}
CRoom::CRoom() {}
CRoom::~CRoom() {}
void CRoom::Reset() {}
const char*CRoom::GetName() { return nullptr; }
void CRoom::UpdateBounds() {}
bool CRoom::TestEntityBox(CEntity* entity, const QVec3& previousPosition) { return false; }
void CRoom::AddRef(bool count) {}
void CRoom::Release() {}
void CRoom::CreateSpace() {}
void CRoom::WidenBox() {}
void CRoom::SetFromLevelObject(i32 room, IModel* object) {}
void CRoom::AddViewLink(CEntity* entity, i32 list) {}
bool CRoom::RemoveViewLink(CEntity* entity, i32 list) { return false; }
bool CRoom::HasViewLink(CEntity* entity, i32 list) { return false; }
void CRoom::PostEventToEntities(CEvent* event, u32 typeMask) {}
void CRoom::Update() {}
void CRoom::Archive(CMedia& media) {}
void CRoom::ArchiveEntList(CMedia& media, ViewList& list) {}
