// The results of traces, contacts and distance queries.
#pragma once

#include "engine/types.h"

// The result of moving a point or box through the level or through entities.
struct TraceResult {
	u8 allSolid;
	u8 startSolid;
	f32 fraction; // 1 when nothing was hit
	QVec3 end;
	QVec3 normal;
	f32 planeDistance; // normal . p + planeDistance = 0 on the plane
	i32 planeCode;
	i32 reserved;
	i32 surface; // surface id << 8, the low byte holds skip bits
	i32 entity;  // 4095 for the level itself
	i32 reserved2;
	i32 room; // room at the end, or handle of the water model
	i32 zoneDetail;
	i32 zone;
	i32 part;
};

// A point where a physics shape touches the level.
struct WorldContact {
	QVec3 position;
	QVec3 normal;
	f32 depth;
	u32 face;
	u32 surface; // surface id << 8
};

// The distance between two places, measured through the rooms. The host writes the first two members.
struct TDistanceQuery {
	f32 distance;
	i32 roomCount;
	QVec3 a;
	i32 roomA;
	QVec3 b;
	i32 roomB;
};

static_assert(sizeof(TraceResult) == 72 && offsetof(TraceResult, normal) == 20 && offsetof(TraceResult, entity) == 48);
static_assert(offsetof(TraceResult, room) == 56 && offsetof(TraceResult, part) == 68);
static_assert(sizeof(WorldContact) == 36 && sizeof(TDistanceQuery) == 40);
