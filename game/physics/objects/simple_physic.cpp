#include "game/physics/objects/simple_physic.h"

#include <algorithm>
#include <cmath>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/stream/media.h"
#include "game/core/units.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/files/physic_loader_cache.h"
#include "game/physics/files/physic_system_script.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/objects/physic_build.h"
#include "game/physics/systems/physic_part_setup.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_ids.h"
#include "game/physics/world/physic_rotation.h"
#include "game/physics/world/stepper.h"

using namespace physics;

constexpr EventTable<CSimplePhysic> CSimplePhysic::s_Events = {
	{ET_LoadPhysicFile, &CSimplePhysic::EH_LoadPhysicFile},
};

CSimplePhysic::CSimplePhysic() {
	m_dwType = ET_SIMPLEPHYSIC;
	const f32 side = game_physic_simple_default_side.Float();
	m_Box = PhysicGetShapeBox(PSH_BOX, {side, side, side});
}

CSimplePhysic::~CSimplePhysic() {
	const bool isWrapped = m_pGeom && m_pGeom->type == dGeomTransformClass;
	dxGeom* shape = isWrapped ? dGeomTransformGetGeom(m_pGeom) : nullptr;
	if (isWrapped) {
		// The shape belongs to this object, even if a damaged save told the transform otherwise.
		dGeomTransformSetCleanup(m_pGeom, 0);
	}
	DestroyBody();
	if (m_pGeom) {
		dGeomDestroy(m_pGeom);
	}
	if (shape) {
		dGeomDestroy(shape);
	}
}

// --- The shape

void CSimplePhysic::MakeGeom(const QVec3& sizes) {
	if (m_nGeomType != PSH_BOX && m_nGeomType != PSH_CAPSULE) {
		return;
	}
	m_Box = PhysicGetShapeBox(m_nGeomType, sizes);
	if (m_nGeomType == PSH_CAPSULE) {
		m_fCapsuleLength = sizes.x;
		m_fCapsuleRadius = sizes.y;
	}
}

void CSimplePhysic::TakeShape(const PhysicCompositeObject& shape, const char* file) {
	const QVec3 sizes = PhysicGetShapeSizes(shape, "simple", file);
	if (shape.kind == PSH_SPHERE) {
		gm->Warning(0, "Simple physic object in cph file %s is a sphere; it stays the default cube", file);
		m_nGeomType = PSH_BOX;
		return;
	}
	m_nGeomType = shape.kind;
	MakeGeom(sizes);
}

QVec3 CSimplePhysic::GetSizes() const {
	return m_nGeomType == PSH_CAPSULE ? QVec3{m_fCapsuleLength, m_fCapsuleRadius, 0} : m_Box.max - m_Box.min;
}

// The object stands where its shape does.
void CSimplePhysic::PlaceAt(const PhysicCompositeObject& shape, const QMatrix4& frame) {
	origin = MatrixTransformPoint(frame, shape.position);
	SetEuler(Matrix4ToAngles(MatrixMultiply(Matrix4FromMatrix3(AxesFromAngles(shape.angles)), frame)));
}

void CSimplePhysic::EH_LoadPhysicFile(CEvent* event) {
	if (event->args.count < 2) {
		gm->Error(1, "Incorrect arguments count in Physic setting 'LoadPhysicFile'");
		return;
	}
	if (!(m_dwPhysicFlags & EPHF_SCRIPTCREATED)) {
		return;
	}
	const char* file = event->args.GetString(1);
	const PhysicCompositeScript* shapes = g_pPhysicLoaderCache ? g_pPhysicLoaderCache->LoadObject(file) : nullptr;
	if (!shapes || shapes->objectCount == 0) {
		gm->Error(1, "Cant load %s file in Physic setting 'LoadPhysicFile'", file);
		return;
	}
	if (shapes->objectCount > 1) {
		gm->Error(1, "Cant load %s file because file is composite in Physic setting 'LoadPhysicFile'", file);
		return;
	}
	const PhysicCompositeObject& shape = *shapes->objects[0];
	m_vModelOffset = shapes->modelOffset;
	m_fMass = shapes->mass;
	TakeShape(shape, file);
	QMatrix4 place = Matrix4FromMatrix3(AxesFromAngles(angles));
	MatrixSetTranslation(place, origin);
	PlaceAt(shape, place);
}

// --- An object that stands alone

void CSimplePhysic::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	CPhysic::ReadPropertiesFromScript(settings, object);
	BuildBody(PhysicBeginBuild(*this));
	PhysicFinishBuild(*this, *settings);
}

void CSimplePhysic::BuildBody(bool enabled) {
	if (m_pBody || !g_pPhysicThread || !g_pPhysicThread->m_pWorld) {
		return;
	}
	if (m_nGeomType != PSH_CAPSULE) {
		m_nGeomType = PSH_BOX; // the default cube, unless a file has told a shape
	}
	m_pBody = dBodyCreate(g_pPhysicThread->m_pWorld);
	PhysicPlaceBody(m_pBody, ToPhysic(origin), AxesFromAngles(angles));
	dBodySetFiniteRotationMode(m_pBody, 1);
	if (!enabled) {
		dBodyDisable(m_pBody);
	}

	dxSpace* space = LinkToRoom();
	dMass mass;
	m_pGeom = PhysicCreateShape(m_dwPhysicFlags & EPHF_HIDDEN ? nullptr : space, m_nGeomType, GetSizes(), mass);
	dMassAdjust(&mass, std::sqrt(m_fMass));
	dBodySetMass(m_pBody, &mass);
	dGeomSetBody(m_pGeom, m_pBody);
	dBodySetData(m_pBody, static_cast<CPhysicBase*>(this));
	dGeomSetData(m_pGeom, static_cast<CPhysicBase*>(this));
	dBodySetActiveGeom(m_pBody, m_pGeom, 0);
	SetLocalBox(PhysicGetLocalBox(origin, dGeomComputeAABB(m_pGeom)));
	PhysicDropTinyOffset(*this);
	s_nLastPart = u32(m_nUID);
}

// --- A part of a construction

i32 CSimplePhysic::BuildPhysic(const PhysicPartSetup& part) {
	if (part.capacity <= 0 || part.shapes->objectCount < 1) {
		return 0;
	}
	CPhysic::BuildPhysic(part);
	const PhysicCompositeObject& shape = *part.shapes->objects[0];
	TakeShape(shape, part.record->filename.text);
	PlaceAt(shape, part.placement);
	m_fMass = part.shapes->mass;
	LinkToRoom();

	dMass mass;
	dxGeom* geom = PhysicCreateShape(nullptr, m_nGeomType, GetSizes(), mass);
	m_pGeom = dCreateGeomTransform(part.space);
	dGeomSetData(m_pGeom, static_cast<CPhysicBase*>(this));
	dGeomSetData(geom, static_cast<CPhysicBase*>(this));
	dGeomTransformSetGeom(m_pGeom, geom);
	PhysicPlaceShape(geom, mass, ToPhysic(origin), AxesFromAngles(angles));
	dMassAdjust(&mass, m_fMass);
	dMassAdd(part.mass, &mass);
	PhysicAddToConstruction(*this, part, m_pGeom);
	dGeomSetBody(m_pGeom, part.body);
	part.geoms[0] = geom;
	part.positions[0] = origin;
	PhysicDropTinyOffset(*this);
	return 1;
}

void CSimplePhysic::SetConstructionFrame(const QVec3& centre, QMatrix4& frame) {
	const QMatrix3 axes = AxesFromAngles(angles);
	const QVec3 position = MatrixGetTranslation(frame) - centre - m_vModelOffset;
	frame = Matrix4FromMatrix3(axes);
	MatrixSetTranslation(frame, position);
	const QVec3 place = ToPhysic(position);
	const dVector3 place4 = {place.x, place.y, place.z, 0};
	dMatrix3 R;
	RotationToPhysic(axes, R);
	dGeomSetConstructionFrame(m_pGeom, place4, R);
}

// The part has a body of its own now, which carries the shape without the transform.
void CSimplePhysic::UpdateRoomSpace() {
	if (m_pGeom && m_pGeom->type == dGeomTransformClass) {
		dxGeom* shape = dGeomTransformGetGeom(m_pGeom);
		dxSpace* space = dGeomGetSpace(m_pGeom);
		const u32 category = dGeomGetCategoryBits(m_pGeom), collide = dGeomGetCollideBits(m_pGeom);
		dGeomTransformSetGeom(m_pGeom, nullptr);
		dGeomDestroy(m_pGeom);
		m_pGeom = shape;
		dGeomSetCategoryBits(m_pGeom, category);
		dGeomSetCollideBits(m_pGeom, collide);
		if (space) {
			dSpaceAdd(space, m_pGeom);
		}
		dGeomSetBody(m_pGeom, m_pBody);
		dBodySetActiveGeom(m_pBody, m_pGeom, 0);
	}
	CPhysic::UpdateRoomSpace();
}

// --- The frame

bool CSimplePhysic::Move() {
	if (IsRemoved() || !m_pGeom || !CPhysic::Move()) {
		return false;
	}
	const PhysicPlace place = PhysicGetPlace(*this, m_pGeom);
	std::copy_n(place.rotation.rows, 3, m_mRotation);
	m_vGeomPos = place.position;
	PhysicFollow(*this, place, m_pGeom);
	if (game_physic_translatetozero && s_nLastPart == u32(m_nUID)) {
		origin = {};
		angles = {};
	}
	return true;
}

void CSimplePhysic::OnRoomChange(i32 oldRoom, i32 newRoom) {
	PhysicChangeRoom(*this, oldRoom, newRoom);
}

void CSimplePhysic::TraceAgainst(TraceRequest& request) {
	if ((m_dwState & ESB_DELETED) || !BBoxOverlaps(*GetWorldBoxCached(), request.sweepBounds)) {
		return;
	}
	TraceResult hit = TracePlacedPart(request, m_vGeomPos, m_mRotation, m_Box);
	hit.part = PhysicGeomToId(m_pGeom);
	MergeTraceResult(request, hit, this);
}

// While it moves, its shape is a step of physics ahead of its world box.
BBox CSimplePhysic::GetTraceBounds() {
	const f32 radius = VectorLength(m_Box.max);
	const QVec3 reach = {radius, radius, radius};
	return {m_vGeomPos - reach, m_vGeomPos + reach};
}

void CSimplePhysic::DebugDraw() {
	if (!PhysicIsDrawn(*this)) {
		return;
	}
	CPhysic::DebugDraw();
	if (m_pGeom && !game_physic_draw_skip_geoms && !(m_pGeom->construction_node && dGeomConstructionIsBroken(m_pGeom))) {
		const QMatrix3 axes = {{m_mRotation[0], m_mRotation[1], m_mRotation[2]}};
		PhysicDrawShape(m_nGeomType, m_Box, {m_vGeomPos, Matrix3ToAngles(axes)}, GetDebugColor());
	}
}

void CSimplePhysic::Archive(CMedia& media) {
	media.Mark("CSimplePhysic");
	CPhysic::Archive(media);
	PhysicArchiveGeomPtr(m_pGeom, media);
	for (QVec3& axis : m_mRotation) {
		media.Archive(axis);
	}
	media.Archive(m_vGeomPos);
	media.Archive(m_nGeomType);
	media.Archive(m_Box);
	media.Archive(m_fCapsuleLength);
	media.Archive(m_fCapsuleRadius);
}
