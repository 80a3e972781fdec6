// Traces of the navigation.
#pragma once

#include "engine/skip_bits.h"
#include "engine/trace_records.h"

class CEntity;
struct TraceRequest;

// Through the level's geometry alone, counted among the traces of the AI.
TraceResult NavTrace(const QVec3& from, const QVec3& to, const BBox& box, i32 mask);
// The ground for nodes and links, and their obstacles.
inline constexpr i32 GROUND_MASK = LETS_WALKERS_PASS | LETS_ACTORS_PASS;
// The highest step that people walk up.
f32 GetStepHeight();
// From the ground, or from a node, to above such steps.
inline constexpr QVec3 KNEE = {0, 600, 0}, FROM_NODE_TO_KNEE = {0, 300, 0};
// For lines of fire: passes only what lets shots through, so not a grate through which one merely sees.
inline constexpr i32 SHOT_MASK = LETS_SHOTS_PASS | LETS_SOME_SHOTS_PASS;
// For what an actor sees: passes all that one can look through.
inline constexpr i32 SIGHT_MASK = 0x7F & ~LETS_STORMS_PASS;
// Straight down, as deep as ground is looked for.
TraceResult TraceGround(const QVec3& from, const BBox& box);
// Whether the level's ground rises by more than a step at once on the straight way to a node, as at a ledge or behind a trench.
bool IsLedgeBetween(const QVec3& here, const QVec3& node);
// Whether he would get to a node only down over an edge up which he can't step again.
bool IsBelowEdge(const QVec3& here, const QVec3& node);

// Whether the side of the boat, wagon or lift on which somebody stands is in his way. The level's geometry doesn't contain it.
bool IsBehindRail(CEntity& passenger, const QVec3& from, const QVec3& to, const BBox& box);

// Whether there is no ground at about that height: neither the level's, nor that of a bridge or lift.
bool IsInTheAir(const QVec3& place);

// The lift that comes down from that height to that place; null without one.
CEntity* FindSinkingLift(const QVec3& place, f32 height);

// Sets an entity down there, in the room to which the straight way leads.
void PlaceThroughRooms(CEntity& entity, const QVec3& position);

// Traces through the level's doors, and ignores everything else.
TraceResult DoorTraceNodes(const QVec3& from, const QVec3& to);
void SweepTraceDoors(TraceRequest& request);
bool IsDoorEntity(const CEntity& entity);
