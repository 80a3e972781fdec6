// The level's geometry, rooms and portals.
#pragma once

#include "engine/trace_records.h"

class IModel;

class IRoom {
public:
	virtual i32 GetModelHandle() = 0; // the model's name is the room's name
};

class IWorld {
public:
	// Moves the box (all zero: a point) through the level's geometry; faces whose skip bits share a
	// bit with the mask are passed. 0x10000 traces rooms only, 0x300 water volumes, 0x100300 water surfaces.
	virtual void Trace(TraceResult* out, const QVec3* start, const QVec3* end, const BBox* box, i32 mask) = 0;
	// The upright moving box against one turned box, whose position is the origin of all points.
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
	// begin 1 opens a query round the box and answers its handle or -1; begin 0 gives contacts.
	virtual i32 CollideBox(const QVec3* half, const QMatrix4* at, WorldContact* out, i32 max, i32 mask, i32 query, i32 begin) = 0;
	// Normals point into the level here, and out of it for boxes and capsules.
	virtual i32 CollideSphere(const QVec3* centre, f32 radius, WorldContact* out, i32 max, i32 mask, i32 query) = 0;
	virtual i32 CollideCapsule(const QMatrix4* at, f32 radius, f32 length, WorldContact* out, i32 max, i32 mask, i32 query) = 0;
	virtual void EndCollide() = 0;
};
