// Traces of the navigation.
#pragma once

#include "engine/trace_records.h"

class CEntity;
struct TraceRequest;

// Through the level's geometry alone, counted among the traces of the AI.
TraceResult NavTrace(const QVec3& from, const QVec3& to, const BBox& box, i32 mask);
// What nodes and links stand on, and what bars them.
inline constexpr i32 GROUND_MASK = 0x44;
// Straight down, as deep as ground is looked for.
TraceResult TraceGround(const QVec3& from, const BBox& box);

// Sets an entity down there, in the room to which the straight way leads.
void PlaceThroughRooms(CEntity& entity, const QVec3& position);

// From one place to another through the level's doors, and nothing else.
TraceResult DoorTraceNodes(const QVec3& from, const QVec3& to);
void SweepTraceDoors(TraceRequest& request);
bool IsDoorEntity(const CEntity& entity);
