#include "game/physics/shadows/technic_shadow.h"

#include <algorithm>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/stream/media.h"
#include "game/core/tagged_memory.h"
#include "game/core/units.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/files/physic_composite_script.h"
#include "game/physics/files/physic_loader_cache.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/library/mass.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/base/physic_flags.h"
#include "game/physics/objects/physic_build.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/systems/physic_system_parts.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_rotation.h"
#include "game/physics/world/stepper.h"

using namespace physics;

CTechnicShadow::~CTechnicShadow() {
	DestroyPhysic();
}

// Returns whether it has moved, by more than a hair's breadth: otherwise a parked lorry would keep its driver awake, and the two would slide
// down a slope.
static bool PlaceGeom(dxGeom* geom, const QMatrix4& place) {
	static constexpr f32 HAIR = 0.001f;
	const QVec3 position = ToPhysic(MatrixGetTranslation(place));
	dMatrix3 R;
	RotationToPhysic(Matrix3FromMatrix4(place), R);
	const bool moves =
		Distance(position, VectorToGame(dGeomGetPosition(geom))) > HAIR || !std::equal(R, std::end(R), dGeomGetRotation(geom));
	dGeomSetPosition(geom, position.x, position.y, position.z);
	dGeomSetRotation(geom, R);
	return moves;
}

// --- Building

// A vehicle without a file is as solid as its box.
void CTechnicShadow::MakeBox(dxSpace* room) {
	const BBox box = *m_pEntity->GetLocalBox();
	const QVec3 size = ToPhysic(box.max - box.min);
	dxGeom* geom = dCreateBox(room, size.x, size.y, size.z);
	PlaceBox(geom);
	dGeomSetData(geom, m_pEntity->GetPhysicObject());
	dGeomSetStatic(geom);
	m_pEntity->m_Contact.m_pGeom = geom;
}

void CTechnicShadow::MakeShape(const PhysicCompositeObject& shape, const QVec3& modelOffset, dxSpace* space) {
	const char* file = m_pEntity->m_PhysicFile.text;
	const QVec3 sizes = PhysicGetShapeSizes(shape, "composite", file);
	dMass mass;
	dxGeom* geom = PhysicCreateShape(nullptr, shape.kind, sizes, mass);
	if (!geom) {
		gm->Warning(0, "A shape in cph file %s is neither a box nor a capsule", file);
		return;
	}
	dSpaceAdd(space, geom);
	dGeomSetData(geom, m_pEntity->GetPhysicObject());
	dGeomSetStatic(geom);

	TTechnicGeom& record = m_pGeoms[m_nGeoms++];
	record.nKind = shape.kind;
	record.hGeom = geom;
	record.LocalBox = PhysicGetShapeBox(shape.kind, sizes);
	record.mOffset = PhysicMakeFrame(shape.position + modelOffset, shape.angles);
	record.nTag = m_pEntity->m_pModel ? m_pEntity->m_pModel->FindTag(shape.name.text) : -1;
	CEntity& vehicle = *m_pEntity;
	QMatrix4 bone;
	if (record.nTag == -1) {
		gm->Error(0, "Unknown bone name %s in cph file %s", shape.name.text, file);
	} else if (vehicle.GetTagMatrix(record.nTag, bone, false)) {
		MatrixInverse(bone);
		const QMatrix4 inWorld = MatrixMultiply(record.mOffset, PhysicMakeFrame(vehicle.origin, vehicle.angles));
		record.mOffset = MatrixMultiply(inWorld, bone);
	}
}

void CTechnicShadow::MakeShapes(const PhysicCompositeScript& description, dxSpace* room) {
	dxSpace* space = dSimpleSpaceCreate(room);
	dSpaceSetCleanup(space, 1);
	m_pEntity->m_Contact.m_pGeom = space;
	if (description.objectCount > MOST_SHAPES) {
		gm->Error(1, "Geom limit exceed in file %s", m_pEntity->m_PhysicFile.text);
		return;
	}
	m_pGeoms = MakeArray<TTechnicGeom>(TAG_LEVEL, description.objectCount);
	for (i32 i = 0; m_pGeoms && i < description.objectCount; i++) {
		MakeShape(*description.objects[i], description.modelOffset, space);
	}
	if (m_nGeoms > 0) {
		dGeomSetData(space, m_pEntity->GetPhysicObject());
		dGeomSetStatic(space);
		UpdateBones();
	}
}

void CTechnicShadow::Load(CTechnics* vehicle) {
	if (m_pEntity) {
		return;
	}
	m_pEntity = vehicle;
	m_Bounds = BBoxMoved(*vehicle->GetLocalBox(), vehicle->origin);
	if (!g_pPhysicThread || !g_pPhysicThread->m_pWorld) {
		return;
	}
	dxSpace* room = nullptr;
	if (vehicle->room >= 0 && vehicle->room < MAX_ROOMS) {
		g_pEM->m_Rooms[vehicle->room].AddRef(true);
		room = g_pEM->m_Rooms[vehicle->room].m_pSpace;
	}
	if (vehicle->m_PhysicFile.IsEmpty()) {
		MakeBox(room);
	} else if (const PhysicCompositeScript* file =
	               g_pPhysicLoaderCache ? g_pPhysicLoaderCache->LoadObject(vehicle->m_PhysicFile.text) : nullptr) {
		MakeShapes(*file, room);
	} else {
		gm->Error(2, "Can't load physic file '%s', mif name '%s'", vehicle->m_PhysicFile.text, vehicle->GetModelName());
	}
	if (dxGeom* geom = vehicle->m_Contact.m_pGeom) {
		PhysicSetGeomCollideBits(geom, vehicle, ECLB_GEOM_TECHNIC);
		dGeomUpdateCollideMask(geom);
	}
}

// --- The frame

bool CTechnicShadow::PlaceBox(dxGeom* geom) {
	QMatrix4 place = PhysicMakeFrame(m_pEntity->origin, m_pEntity->angles);
	MatrixSetTranslation(place, MatrixTransformPoint(place, BBoxCenter(*m_pEntity->GetLocalBox())));
	return PlaceGeom(geom, place);
}

void CTechnicShadow::UpdateBones() {
	if (!m_pEntity) {
		return;
	}
	CEntity& vehicle = *m_pEntity;
	const BBox before = m_Bounds;
	bool moves = false;
	for (i32 i = 0; i < m_nGeoms; i++) {
		TTechnicGeom& record = m_pGeoms[i];
		QMatrix4 bone;
		if (record.nTag == -1 || !vehicle.GetTagMatrix(record.nTag, bone, false)) {
			bone = PhysicMakeFrame(vehicle.origin, vehicle.angles);
		}
		const QMatrix4 place = MatrixMultiply(record.mOffset, bone);
		moves |= PlaceGeom(record.hGeom, place);
		record.vPosition = MatrixGetTranslation(place);
		std::copy_n(Matrix3FromMatrix4(place).rows, 3, record.mRotation);
	}
	if (dxGeom* geom = m_pEntity->m_Contact.m_pGeom) {
		if (m_pEntity->m_PhysicFile.IsEmpty()) {
			moves |= PlaceBox(geom);
		}
		const dReal* aabb = dGeomComputeAABB(geom);
		m_Bounds = {ToGame({aabb[0], aabb[1], aabb[2]}), ToGame({aabb[4], aabb[5], aabb[6]})};
	}
	if (moves) {
		CPhysic::WakeAround(before);   // what lay on it falls, also when a script has put it elsewhere
		CPhysic::WakeAround(m_Bounds); // objects asleep in its way must give way
	}
}

void CTechnicShadow::Update(CEntity* entity, CPhysicGeom* contact) {
	if (contact->m_pGeom) {
		if (entity->dwFlags & EF_NOT_COUNTED) {
			dGeomDisable(contact->m_pGeom);
		} else {
			dGeomEnable(contact->m_pGeom);
		}
	}
	if (game_physic_shadow_update) {
		SetTemplate(m_sTemplateName.text);
	}
}

void CTechnicShadow::DestroyPhysic() {
	if (m_pEntity && m_pEntity->m_Contact.m_pGeom) {
		dGeomDestroy(m_pEntity->m_Contact.m_pGeom);
		m_pEntity->m_Contact.m_pGeom = nullptr;
	}
	m_pEntity = nullptr;
	m_pBody = nullptr;
	m_pJoint = nullptr;
	TaggedDelete(m_pGeoms);
	m_pGeoms = nullptr;
	m_nGeoms = 0;
}

void CTechnicShadow::DebugDraw() {
	static constexpr u32 YELLOW = 0xFFFFFF00;
	for (i32 i = 0; m_pEntity && i < m_nGeoms; i++) {
		const TTechnicGeom& record = m_pGeoms[i];
		if (record.nKind == PSH_BOX) {
			QMatrix4 place = Matrix4FromMatrix3({{record.mRotation[0], record.mRotation[1], record.mRotation[2]}});
			MatrixSetTranslation(place, record.vPosition);
			DrawBoxEdges(record.LocalBox, place, YELLOW);
		}
	}
}

// --- Saving

void CTechnicShadow::ArchiveShapes(CMedia& media) {
	u32 count = u32(m_nGeoms);
	media.Archive(count);
	if (!media.saving) {
		TaggedDelete(m_pGeoms);
		const bool fits = media.Require(count <= u32(MOST_SHAPES), "number of a vehicle's shapes");
		m_pGeoms = fits ? MakeArray<TTechnicGeom>(TAG_LEVEL, i32(count)) : nullptr;
		m_nGeoms = m_pGeoms ? i32(count) : 0;
	}
	for (i32 i = 0; i < m_nGeoms && !media.failed; i++) {
		TTechnicGeom& record = m_pGeoms[i];
		media.ArchiveUnsigned(record.nKind);
		PhysicArchiveGeomPtr(record.hGeom, media);
		media.Require(record.hGeom, "shape of a vehicle");
		media.ArchiveUnsigned(record.nTag);
		media.ArchiveMatrix4x4(record.mOffset);
		media.Archive(record.vPosition);
		media.Archive(record.mRotation);
		media.Archive(record.LocalBox);
	}
}

void CTechnicShadow::Archive(CMedia& media) {
	media.Mark("CTechnicShadow");
	CPhysicShadow::Archive(media);
	ArchiveShapes(media);
	media.Archive(m_dwReserved);
	media.Archive(m_Bounds);
	CEntity* entity = m_pEntity;
	g_pEM->ArchiveEntityPtr(entity, media);
	if (!media.saving) {
		media.Require(!entity || entity->m_dwType == ET_TECHNICS, "vehicle of a shadow");
		m_pEntity = media.failed ? nullptr : static_cast<CTechnics*>(entity);
	}
	ArchiveTemplate(media);
}
