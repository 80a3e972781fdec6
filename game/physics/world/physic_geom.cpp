#include "game/physics/world/physic_geom.h"

#include <algorithm>
#include <utility>

#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/skip_bits.h"
#include "game/core/linked_list.h"
#include "game/core/units.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/breakable.h"
#include "game/objects/custom.h"
#include "game/objects/doors/door.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/base/physic_flags.h"
#include "game/physics/objects/physic_build.h"
#include "game/physics/shadows/physic_shadow.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/stepper.h"

using namespace physics;

// Geoms whose entities wait for the next synchronisation, and those that the running one has yet to do;
// newest first.
static CPhysicGeom* s_pWaiting = nullptr;
static CPhysicGeom* s_pRunning = nullptr;

CPhysicGeom::CPhysicGeom(i32 kind, CEntity* owner, i32 flags) : CPhysicBase(flags) {
	m_nKind = kind;
	m_pOwner = owner;
}

CPhysicGeom::~CPhysicGeom() {
	LeaveSync();
	ReleaseGeom();
}

void CPhysicGeom::ReleaseGeom() {
	CEntity* entity = PhysicUserDataGetEntity(this);
	if (CPhysicShadow* shadow = entity ? entity->GetMover() : nullptr) {
		shadow->DestroyPhysic();
	} else if (m_pGeom) {
		dGeomDestroy(m_pGeom);
	}
	m_pGeom = nullptr;
}

void CPhysicGeom::Archive(CMedia& media) {
	CPhysicBase::Archive(media);
	PhysicArchiveGeomPtr(m_pGeom, media);
}

void CPhysicGeom::LeaveSync() {
	if (!m_pSyncEntity) {
		return;
	}
	if (!RemoveFromChain(s_pWaiting, *this, &CPhysicGeom::m_pNextSync)) {
		RemoveFromChain(s_pRunning, *this, &CPhysicGeom::m_pNextSync);
	}
	m_pSyncEntity = nullptr;
}

void CPhysicGeom::LeaveWorld() {
	LeaveSync(); // which would enable it again
	if (m_pGeom) {
		dGeomDisable(m_pGeom);
	}
}

void PhysicQueueGeomSync(CPhysicGeom& geom, CEntity* entity) {
	if (!game_physic_auto_push || geom.m_pSyncEntity || (entity->m_dwState & ESB_DELETED)) {
		return;
	}
	geom.m_pSyncEntity = entity;
	geom.m_pNextSync = std::exchange(s_pWaiting, &geom);
}

void PhysicSyncEntityGeoms() {
	if (g_pPhysicThread) {
		g_pPhysicThread->SetFrameTime();
	}
	// Entities that move one another meanwhile wait for the next frame.
	s_pRunning = std::exchange(s_pWaiting, nullptr);
	while (CPhysicGeom* geom = s_pRunning) {
		CEntity* entity = geom->m_pSyncEntity;
		geom->LeaveSync();
		if (g_pPhysicThread && g_pPhysicThread->m_pWorld) {
			geom->SyncToEntity(entity);
		}
	}
}

void PhysicMakeWaitingGeoms() {
	if (!g_pPhysicThread || !g_pPhysicThread->m_pWorld) {
		return;
	}
	for (CPhysicGeom* geom = s_pWaiting; geom; geom = geom->m_pNextSync) {
		if (!geom->m_pGeom && !geom->m_pSyncEntity->GetMover()) { // a shadow builds its own
			geom->SyncToEntity(geom->m_pSyncEntity);
		}
	}
}

// --- The box of an entity without a shadow

namespace {

struct BoxPlace {
	QVec3 size; // metres
	QVec3 centre;
	const QVec3* axes = nullptr; // null keeps the geom's rotation
};

} // namespace

static BoxPlace GetBoxPlace(CEntity* entity) {
	if ((entity->dwFlags & EF_NO_MODEL_BOX) || !entity->m_pModel) {
		const BBox& box = *entity->GetWorldBoxCached();
		return {ToPhysic(box.max - box.min), ToPhysic(BBoxCenter(box))};
	}
	BBox bounds;
	entity->m_pModel->GetBounds(0x100, &bounds);
	entity->UpdateModelAxes();
	const QVec3* axes = entity->m_mModelAxes;
	const QVec3 middle = BBoxCenter(bounds);
	const QVec3 offset = middle.x * axes[0] + middle.y * axes[1] + middle.z * axes[2];
	return {ToPhysic(bounds.max - bounds.min), ToPhysic(entity->m_vModelOrigin + offset), axes};
}

static void PlaceBox(dxGeom* geom, const BoxPlace& place) {
	dGeomBoxSetLengths(geom, place.size.x, place.size.y, place.size.z);
	dGeomSetPosition(geom, place.centre.x, place.centre.y, place.centre.z);
	if (const QVec3* axes = place.axes) {
		const dMatrix3 R = {
			axes[0].x, axes[1].x, axes[2].x, 0, axes[0].y, axes[1].y, axes[2].y, 0, axes[0].z, axes[1].z, axes[2].z, 0,
		};
		dGeomSetRotation(geom, R);
	}
}

static dxGeom* MakeBox(CEntity* entity, dxSpace* space, const BoxPlace& place) {
	dxGeom* geom = dCreateBox(space, place.size.x, place.size.y, place.size.z);
	PlaceBox(geom, place);
	dGeomSetData(geom, entity->GetPhysicObject());
	dGeomSetStatic(geom);
	dGeomSetAutoActivate(geom);
	PhysicSetGeomCollideBits(geom, entity, ECLB_GEOM_STATIC);
	return geom;
}

// Returns whether it has moved.
static bool MoveBox(dxGeom* geom, const BoxPlace& place) {
	dVector3 position;
	dMatrix3 rotation;
	std::copy_n(dGeomGetPosition(geom), std::size(position), position);
	std::copy_n(dGeomGetRotation(geom), std::size(rotation), rotation);
	PlaceBox(geom, place);
	return !std::equal(position, position + 3, dGeomGetPosition(geom)) ||
	       !std::equal(std::begin(rotation), std::end(rotation), dGeomGetRotation(geom));
}

// --- One entity

static void MoveToSpace(dxGeom* geom, dxSpace* space) {
	if (dxSpace* old = dGeomGetSpace(geom)) {
		dSpaceRemove(old, geom);
	}
	dSpaceAdd(space, geom);
}

void CPhysicGeom::SyncToEntity(CEntity* entity) {
	entity->m_dwState &= ~ESB_CHANGED_BY_EVENT;
	const CRoom* room = entity->room >= 0 && entity->room < g_pEM->m_nRooms ? &g_pEM->m_Rooms[entity->room] : nullptr;
	dxSpace* space = room ? room->m_pSpace : nullptr;
	const bool hidden = entity->dwFlags & EF_NOT_COUNTED;

	if (entity->m_dwType & (ET_DOOR | ET_DOOREX)) {
		static_cast<CDoor*>(entity)->OnPhysicTouch();
	} else if (entity->m_dwType & ET_CUSTOM) {
		static_cast<CCustom*>(entity)->OnPhysicTouch();
	} else if (entity->m_dwType & ET_BREAKABLE) {
		static_cast<CBreakable*>(entity)->ApplyPhysicHit();
		const bool staysInPlace = entity->HasLevelModel() && !entity->m_pModel->GetParent(); // unlike the panes of a lift
		if (staysInPlace && m_pGeom && dGeomIsEnabled(m_pGeom) && !hidden) {
			return;
		}
	}
	const bool wasSolid = m_pGeom && dGeomIsEnabled(m_pGeom);
	CPhysicShadow* shadow = entity->GetMover();
	if (m_pGeom && space && (!shadow || shadow->UsesRoomSpace()) && dGeomGetSpace(m_pGeom) != space) {
		MoveToSpace(m_pGeom, space);
	}
	if (shadow) {
		shadow->Update(entity, this);
	} else if (hidden) {
		if (m_pGeom) {
			dGeomDisable(m_pGeom);
		}
	} else if (m_pGeom) {
		dGeomEnable(m_pGeom);
		const BBox before = PhysicGetLocalBox({}, dGeomGetAABBPtr(m_pGeom));
		if (MoveBox(m_pGeom, GetBoxPlace(entity))) {
			CPhysic::WakeAround(before); // what slept on it falls, or moves along on a lift
			CPhysic::WakeAround(*entity->GetWorldBoxCached());
		}
	} else {
		m_pGeom = MakeBox(entity, space, GetBoxPlace(entity));
	}
	if (wasSolid && m_pGeom && !dGeomIsEnabled(m_pGeom)) {
		CPhysic::WakeAround(PhysicGetLocalBox({}, dGeomGetAABBPtr(m_pGeom))); // what lies on it falls, though the model may have moved
	}
}

// --- Collision settings

void PhysicSetGeomCollideBits(dxGeom* geom, const CEntity* entity, i32 category) {
	dGeomSetCategoryBits(geom, u32(category));
	const i32 passes = entity->m_nSurface & (LETS_WALKERS_PASS | LETS_PHYSICS_PASS | LETS_ACTORS_PASS);
	if (entity->m_dwType & ET_ITEM) {
		dGeomSetCollideBits(geom, ECLB_GEOM_PHYSIC | ECLB_GEOM_RAGDOLL | ECLB_GEOM_ITEMS);
	} else if (passes == (LETS_WALKERS_PASS | LETS_PHYSICS_PASS | LETS_ACTORS_PASS)) {
		dGeomSetCollideBits(geom, ECLB_GEOM_STATIC | ECLB_GEOM_TECHNIC | ECLB_GEOM_OPENDOOR);
	} else if (passes & LETS_PHYSICS_PASS) {
		dGeomSetCollideBits(geom, ECLB_GEOM_MONSTER | ECLB_GEOM_STATIC | ECLB_GEOM_TECHNIC | ECLB_GEOM_OPENDOOR);
	} else if (passes) {
		dGeomSetCollideBits(geom, ECLB_GEOM_ALL & ~ECLB_GEOM_MONSTER);
	}
}
