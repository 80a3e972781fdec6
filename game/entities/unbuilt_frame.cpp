// Operations that are still to be built; each answers as if the thing were absent.
#include "game/entities/entity.h"
#include "game/entities/entity_manager.h"
#include "game/entities/trace_request.h"

void ResetTraceResult(TraceResult& result) {}
TraceRequest& TraceRequestInit(TraceRequest& request) { return request; }
void TraceBoxAgainstBox(TraceRequest& request, TraceResult& result, const BBox& target) {}
void TraceAgainstBox(TraceResult& result, const QVec3& start, const QVec3& end, const BBox& box, const BBox& target) {}
void TraceOrientedBox(TraceRequest& request, TraceResult& result, const QVec3& start, const QVec3& end, const BBox& box, const QVec3 axes[3]) {}
void TraceModelPart(TraceRequest& request, TraceResult& result, const QVec3& start, const QVec3& end, const BBox& box, const QVec3 axes[3]) {}
bool MergeTraceResult(TraceRequest& request, const TraceResult& candidate, CEntity* entity) { return false; }
void SweepTraceOverlap(TraceRequest& request) {}

void CEntity::TraceAgainst(TraceRequest& request) {}
void CEntityManager::Trace(TraceResult* out, CEntity* ignore, u32 typeMask, const QVec3* start, const QVec3* end, const BBox* box, i32 mask) {}
void CEntityManager::TraceEx(TraceResult* out, const CEntityState* ignore, QVec3 start, QVec3 end, BBox box, i32 mask, i32 unused, bool skipGround) {}
i32 CEntityManager::GetClientEntityStates(i32 client, CEntityState* out, i32 max) { return 0; }
void CEntityManager::Think() {}
bool CEntityManager::ThinkRelevant() { return false; }
bool CEntityManager::GatherRelevantSP() { return false; }
bool CEntityManager::GatherRelevantMP() { return false; }
void CEntityManager::GatherRoom(CRoom& room) {}
void CEntityManager::JoinPassLists() {}
void CEntityManager::ActivateRoom(i32 room) {}
i32 CEntityManager::AddToFramePass(CEntity* entity) { return 0; }
void CEntityManager::AddAlwaysSentEntity(CEntity* entity) {}
void CEntityManager::DrawClientFilterStats() {}
void CEntityManager::FilterRoomForClient(CRoom& room, i32 mark, i32 roomNumber, CEntity* camera, i32 client) {}
