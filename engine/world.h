// The level's geometry, rooms and portals.
#pragma once

#include "engine/trace_records.h"

class IModel;

class IRoom {
public:
	virtual i32 GetModelHandle() = 0; // the model's name is the room's name
};

// Masks with which IWorld::Trace looks for something else than solid faces.
enum TraceMask : i32 {
	TRACE_WATER = 0x300, // volumes
	TRACE_ROOMS = 0x10000,
	TRACE_WATER_SURFACES = 0x100300
};

class IWorld {
public:
	// Moves the box (all zero: a point) through the level's geometry. Ignores faces whose skip bits have a bit in common
	// with the mask, which can also be a TraceMask.
	virtual void Trace(TraceResult* out, const QVec3* start, const QVec3* end, const BBox* box, i32 mask) = 0;
	// Traces an upright moving box against a single turned box. All points are relative to the turned box's position.
	virtual void TraceEx(TraceResult* out, const QVec3* start, const QVec3* end, const BBox* part, const QVec3 axes[3],
	                     const BBox* moving) = 0;
	virtual IModel* GetModel(i32 handle) = 0;      // or null, also for -1
	virtual IModel* GetLevelObject(i32 index) = 0; // in file order, then null
	virtual IRoom* GetRoom(i32 room) = 0;
	virtual i32 GetPortalCount() = 0;
	virtual i32 FindPortal(i32 id) = 0;             // id with bit 0x10000000; number or -1
	virtual i32 GetPortalBetween(i32 a, i32 b) = 0; // -1 none; an open one when there are several
	virtual bool IsPortalOpen(i32 portal) = 0;
	virtual void SetPortalState(i32 portal, bool open) = 0;
	virtual void SetPortalStates(const i32* counters) = 0; // one for each portal, every frame
	virtual i32 CollectRooms(i32 room, const BBox* view, i32 out[MAX_ROOMS]) = 0;
	virtual void SetFrameModels(IModel* const* models) = 0; // ends at null or after 4095
	virtual void QueryDistance(TDistanceQuery* query) = 0;
	virtual void GetWorldBounds(BBox* out) = 0;
	// With begin 1, starts a query around the box and returns its handle or -1. With begin 0, returns contacts.
	virtual i32 CollideBox(const QVec3* half, const QMatrix4* at, WorldContact* out, i32 max, i32 mask, i32 query, i32 begin) = 0;
	// Here normals point into the level; for boxes and capsules they point out of it.
	virtual i32 CollideSphere(const QVec3* centre, f32 radius, WorldContact* out, i32 max, i32 mask, i32 query) = 0;
	virtual i32 CollideCapsule(const QMatrix4* at, f32 radius, f32 length, WorldContact* out, i32 max, i32 mask, i32 query) = 0;
	virtual void EndCollide() = 0;
};
