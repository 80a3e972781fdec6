#include "game/physics/objects/composite_physic.h"

#include <algorithm>
#include <cmath>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/model.h"
#include "engine/stream/media.h"
#include "game/core/tagged_memory.h"
#include "game/core/units.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/files/physic_loader_cache.h"
#include "game/physics/files/physic_system_script.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/objects/physic_build.h"
#include "game/physics/systems/physic_part_setup.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_ids.h"
#include "game/physics/world/physic_rotation.h"
#include "game/physics/world/stepper.h"

using namespace physics;

static constexpr i32 MOST_PARTS = 64; // limit for a separate object

constexpr EventTable<CCompositePhysic> CCompositePhysic::s_Events = {
	{ET_LoadPhysicFile, &CCompositePhysic::EH_LoadPhysicFile},
};

CCompositePhysic::CCompositePhysic() {
	m_dwType = ET_COMPOSITEPHYSIC;
}

CCompositePhysic::~CCompositePhysic() {
	PhysicGeomRecord::DeleteArray(m_pParts, m_nParts);
	TaggedDelete(m_szPhysicFile);
	DestroyBody();
	if (m_pSpace) {
		dGeomDestroy(m_pSpace);
	}
}

dxGeom* CCompositePhysic::GetGeom() {
	return m_pSpace;
}

// --- Description

void CCompositePhysic::LoadPhysicFile(const char* name) {
	AssignOwnedText(m_szPhysicFile, name, TAG_LEVEL);
}

void CCompositePhysic::EH_LoadPhysicFile(CEvent* event) {
	if (event->args.count < 2) {
		gm->Error(1, "Incorrect arguments count in Physic setting 'LoadPhysicFile'");
	} else if (m_dwPhysicFlags & EPHF_SCRIPTCREATED) {
		LoadPhysicFile(event->args.GetString(1));
	}
}

void CCompositePhysic::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	CPhysic::ReadPropertiesFromScript(settings, object);
	const PhysicCompositeScript* shapes =
		g_pPhysicLoaderCache && m_szPhysicFile ? g_pPhysicLoaderCache->LoadObject(m_szPhysicFile) : nullptr;
	if (!shapes) {
		gm->Error(2, "Can't load physic file '%s', mif name '%s'", m_szPhysicFile ? m_szPhysicFile : "",
		          m_pModel ? m_pModel->GetName() : "");
	}
	BuildFromCph(shapes, PhysicBeginBuild(*this), true);
	PhysicFinishBuild(*this, *settings);
}

// --- Building

i32 CCompositePhysic::BuildParts(const PhysicCompositeScript& shapes, dMass& total, dxGeom** geoms, QVec3* positions, i32 limit,
                                 const QMatrix4& placement) {
	const char* file = m_szPhysicFile ? m_szPhysicFile : "";
	if (shapes.objectCount > limit) {
		gm->Error(1, "Geom limit exceed in file %s", file);
		return 0;
	}
	m_vModelOffset = shapes.modelOffset;
	PhysicDropTinyOffset(*this);
	m_fMass = shapes.mass;
	m_pParts = PhysicGeomRecord::NewArray(shapes.objectCount);
	for (i32 i = 0; m_pParts && i < shapes.objectCount; i++) {
		const PhysicCompositeObject& shape = *shapes.objects[i];
		const QVec3 sizes = PhysicGetShapeSizes(shape, "composite", file);
		dMass mass;
		dxGeom* geom = PhysicCreateShape(nullptr, shape.kind, sizes, mass);
		if (!geom) {
			gm->Warning(0, "Composite physic object in cph file %s has a shape that is neither a box nor a capsule", file);
			continue;
		}
		dxGeom* transform = dCreateGeomTransform(m_pSpace);
		if (shape.disabled) {
			dGeomDisable(transform);
		}
		dGeomTransformSetCleanup(transform, 1);
		dGeomTransformSetGeom(transform, geom);
		dGeomSetData(transform, static_cast<CPhysicBase*>(this));
		dGeomSetData(geom, static_cast<CPhysicBase*>(this));

		const QVec3 position = MatrixTransformPoint(placement, shape.position);
		PhysicPlaceShape(geom, mass, ToPhysic(position), Matrix3Multiply(AxesFromAngles(shape.angles), Matrix3FromMatrix4(placement)));
		dMassAdjust(&mass, shape.mass);
		dMassAdd(&total, &mass);

		PhysicGeomRecord& part = m_pParts[m_nParts];
		part.geom = transform;
		part.kind = shape.kind;
		part.localBox = PhysicGetShapeBox(shape.kind, sizes);
		geoms[m_nParts] = geom;
		positions[m_nParts] = position;
		m_nParts++;
	}
	return m_nParts;
}

void CCompositePhysic::BuildFromCph(const PhysicCompositeScript* shapes, bool enabled, bool bodyAtCentreOfMass) {
	if (m_pBody || !g_pPhysicThread || !g_pPhysicThread->m_pWorld) {
		return;
	}
	m_pBody = dBodyCreate(g_pPhysicThread->m_pWorld);
	dBodySetData(m_pBody, static_cast<CPhysicBase*>(this));
	dBodySetFiniteRotationMode(m_pBody, 1);
	dxSpace* space = LinkToRoom();
	m_pSpace = dSimpleSpaceCreate(m_dwPhysicFlags & EPHF_HIDDEN ? nullptr : space);
	dGeomSetData(m_pSpace, static_cast<CPhysicBase*>(this));
	dSpaceSetCleanup(m_pSpace, 1);

	dMass mass;
	dMassSetZero(&mass);
	dxGeom* geoms[MOST_PARTS];
	QVec3 positions[MOST_PARTS];
	if (!shapes || !BuildParts(*shapes, mass, geoms, positions, MOST_PARTS, IDENTITY_MATRIX)) {
		return;
	}
	const QVec3 centre = {mass.c[0], mass.c[1], mass.c[2]};
	for (i32 i = 0; i < m_nParts; i++) {
		const QVec3 place = ToPhysic(positions[i]) - centre;
		dGeomSetBody(m_pParts[i].geom, m_pBody);
		dGeomSetPosition(geoms[i], place.x, place.y, place.z);
	}
	const QMatrix3 axes = AxesFromAngles(angles);
	PhysicPlaceBody(m_pBody, ToPhysic(origin) + (bodyAtCentreOfMass ? RotateVector(centre, axes) : QVec3{}), axes);
	dMassTranslate(&mass, -centre.x, -centre.y, -centre.z);
	dMassAdjust(&mass, std::sqrt(m_fMass));
	dBodySetMass(m_pBody, &mass);
	dBodySetActiveGeom(m_pBody, m_pSpace, 0);
	if (!enabled) {
		dBodyDisable(m_pBody);
	}
	SetLocalBox(PhysicGetLocalBox(origin, dGeomComputeAABB(m_pSpace)));
	s_nLastPart = u32(m_nUID);
}

i32 CCompositePhysic::BuildPhysic(const PhysicPartSetup& part) {
	CPhysic::BuildPhysic(part);
	LoadPhysicFile(part.record->filename.text);
	LinkToRoom();
	m_pSpace = dSimpleSpaceCreate(part.space);
	dGeomSetData(m_pSpace, static_cast<CPhysicBase*>(this));
	dSpaceSetCleanup(m_pSpace, 1);
	dMass mass;
	dMassSetZero(&mass);
	const i32 added = BuildParts(*part.shapes, mass, part.geoms, part.positions, part.capacity, part.placement);
	if (added == 0) {
		return 0;
	}
	dMassAdjust(&mass, m_fMass);
	dMassAdd(part.mass, &mass);
	PhysicAddToConstruction(*this, part, m_pSpace);
	for (i32 i = 0; i < m_nParts; i++) {
		dGeomSetBody(m_pParts[i].geom, part.body);
	}
	return added;
}

// --- The frame

bool CCompositePhysic::Move() {
	if (m_nParts == 0 || IsRemoved() || !CPhysic::Move()) {
		return false;
	}
	// Each transform has the pose of the body.
	PhysicFollow(*this, PhysicGetPlace(*this, m_pParts[0].geom), m_pSpace);
	return true;
}

void CCompositePhysic::OnRoomChange(i32 oldRoom, i32 newRoom) {
	PhysicChangeRoom(*this, oldRoom, newRoom);
}

void CCompositePhysic::UpdatePartTransforms() {
	m_nPartsFrame = i32(g_pEM->m_nFrameCounter);
	if (!NeedsShapeUpdate()) {
		return;
	}
	for (i32 i = 0; i < m_nParts; i++) {
		PhysicGeomRecord& part = m_pParts[i];
		const dxGeom* shape = dGeomTransformGetGeom(part.geom);
		const dReal *bodyR = dGeomGetRotation(part.geom), *bodyPlace = dGeomGetPosition(part.geom);
		dMatrix3 R = {};
		dVector3 place = {};
		dMultiply0_333(R, bodyR, shape->R);
		dMultiply0_331(place, bodyR, shape->pos);
		std::copy_n(RotationToGame(R).rows, 3, part.rotation);
		part.position = ToGame({place[0] + bodyPlace[0], place[1] + bodyPlace[1], place[2] + bodyPlace[2]});
	}
}

void CCompositePhysic::TraceParts(TraceRequest& request, f32 growth) {
	if ((m_dwState & ESB_DELETED) || !DoesTraceMeetBox(request, *GetWorldBoxCached())) {
		return;
	}
	if (m_nPartsFrame != i32(g_pEM->m_nFrameCounter)) {
		UpdatePartTransforms();
	}
	for (i32 i = 0; i < m_nParts; i++) {
		const PhysicGeomRecord& part = m_pParts[i];
		const BBox box = {part.localBox.min * growth, part.localBox.max * growth};
		TraceResult hit = growth == 1 ? TracePlacedPart(request, part.position, part.rotation, box)
		                              : TracePlacedBox(request, part.position, part.rotation, box);
		hit.part = PhysicGeomToId(part.geom);
		MergeTraceResult(request, hit, this);
	}
}

// --- Saving

// Whether the space contains the parts' transforms and nothing else.
bool CCompositePhysic::ArePartsWhole() const {
	if (!m_pSpace) {
		return m_nParts == 0;
	}
	return dSpaceGetNumGeoms(m_pSpace) == m_nParts && std::all_of(m_pParts, m_pParts + m_nParts, [this](const PhysicGeomRecord& part) {
			   return part.geom && part.geom->type == dGeomTransformClass && dGeomTransformGetGeom(part.geom) &&
		              dGeomGetSpace(part.geom) == m_pSpace;
		   });
}

void CCompositePhysic::DebugDraw() {
	if (!PhysicIsDrawn(*this)) {
		return;
	}
	CPhysic::DebugDraw();
	if (game_physic_draw_skip_geoms) {
		return;
	}
	if (m_nPartsFrame != i32(g_pEM->m_nFrameCounter)) {
		UpdatePartTransforms();
	}
	for (i32 i = 0; i < m_nParts; i++) {
		const PhysicGeomRecord& part = m_pParts[i];
		const QMatrix3 axes = {{part.rotation[0], part.rotation[1], part.rotation[2]}};
		PhysicDrawShape(part.kind, part.localBox, {part.position, Matrix3ToAngles(axes)}, GetDebugColor());
	}
}

void CCompositePhysic::Archive(CMedia& media) {
	static constexpr u32 MOST_SAVED = 1024;
	media.Mark("CCompositePhysic");
	CPhysic::Archive(media);
	u32 count = u32(m_nParts);
	media.Archive(count);
	if (!media.saving) {
		PhysicGeomRecord::DeleteArray(m_pParts, m_nParts);
		if (count > MOST_SAVED) {
			gm->Error(2, "A composite physics object of the save has %u parts", count);
			media.failed = true;
		}
		m_pParts = media.failed ? nullptr : PhysicGeomRecord::NewArray(i32(count));
		m_nParts = m_pParts ? i32(count) : 0;
	}
	for (i32 i = 0; i < m_nParts; i++) {
		m_pParts[i].Archive(media);
	}
	PhysicArchiveSpacePtr(m_pSpace, media);
	media.Require(ArePartsWhole(), "shape of a physics object");
	media.ArchiveBuffer(TAG_LEVEL, m_szPhysicFile);
	u32 frame = u32(m_nPartsFrame);
	media.Archive(frame);
	m_nPartsFrame = i32(frame);
}
