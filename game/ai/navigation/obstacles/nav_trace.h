// Traces of the navigation.
#pragma once

#include "engine/trace_records.h"

class CEntity;
struct TraceRequest;

// Through the level's geometry alone, counted among the traces of the AI.
TraceResult NavTrace(const QVec3& from, const QVec3& to, const BBox& box, i32 mask);

// Sets an entity down there, in the room to which the straight way leads.
void PlaceThroughRooms(CEntity& entity, const QVec3& position);

// From one place to another through the level's doors, and nothing else.
TraceResult DoorTraceNodes(const QVec3& from, const QVec3& to);
void SweepTraceDoors(TraceRequest& request);
bool IsDoorEntity(const CEntity& entity);
