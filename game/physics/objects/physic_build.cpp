#include "game/physics/objects/physic_build.h"

#include <cmath>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/render.h"
#include "game/core/text/tokenizer.h"
#include "game/core/units.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/files/physic_system_script.h"
#include "game/physics/joints/physic_joint.h"
#include "game/physics/joints/physic_joint_frame.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/systems/physic_part_setup.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_geom.h"
#include "game/physics/world/physic_rotation.h"

using namespace physics;

// --- Shapes

QVec3 PhysicGetShapeSizes(const PhysicCompositeObject& shape, const char* kindOfObject, const char* file) {
	static constexpr char MESSAGE[] = "Negativ size of %s physic object in cph file %s";
	const QVec3 sizes = {shape.size1, shape.size2, shape.size3};
	if (sizes.x >= 0 && sizes.y >= 0 && sizes.z >= 0) {
		return sizes;
	}
	if (game_physic_debug_fix_negativ_size) {
		gm->Printf(MESSAGE, kindOfObject, file);
	} else {
		gm->Error(2, MESSAGE, kindOfObject, file);
	}
	return {std::fabs(sizes.x), std::fabs(sizes.y), std::fabs(sizes.z)};
}

BBox PhysicGetShapeBox(u32 kind, const QVec3& sizes) {
	const QVec3 half = kind == PSH_CAPSULE ? QVec3{sizes.y, sizes.y, sizes.x * 0.5f + sizes.y} : sizes * 0.5f;
	return {-half, half};
}

dxGeom* PhysicCreateShape(dxSpace* space, u32 kind, const QVec3& sizes, dMass& mass) {
	const QVec3 size = ToPhysic(sizes);
	switch (kind) {
	case PSH_BOX: dMassSetBox(&mass, 1, size.x, size.y, size.z); return dCreateBox(space, size.x, size.y, size.z);
	case PSH_CAPSULE: dMassSetCappedCylinder(&mass, 1, 3, size.y, size.x); return dCreateCCylinder(space, size.y, size.x);
	default: return nullptr;
	}
}

void PhysicPlaceShape(dxGeom* geom, dMass& mass, const QVec3& place, const QMatrix3& axes) {
	dMatrix3 R;
	RotationToPhysic(axes, R);
	dGeomSetPosition(geom, place.x, place.y, place.z);
	dGeomSetRotation(geom, R);
	dMassRotate(&mass, R);
	dMassTranslate(&mass, place.x, place.y, place.z);
}

void PhysicPlaceBody(dxBody* body, const QVec3& place, const QMatrix3& axes) {
	dMatrix3 R;
	RotationToPhysic(axes, R);
	dBodySetPosition(body, place.x, place.y, place.z);
	dBodySetRotation(body, R);
}

// --- Objects

void PhysicHideNew(CPhysic& object) {
	object.Send(MakeEvent(ET_Hide, -1, 1));
}

void PhysicInitTags(CPhysic& object) {
	static constexpr u32 POOLED = ET_PHYSICGRENADE | ET_PHYSICITEM | ET_PHYSICFETISH;
	if (!(object.m_dwType & POOLED) && object.m_pModel) {
		object.InitTagArray();
	}
}

bool PhysicBeginBuild(CPhysic& object) {
	if (object.m_dwPhysicFlags & EPHF_HIDDEN) {
		PhysicHideNew(object);
	}
	return !(object.m_dwPhysicFlags & (EPHF_HIDDEN | EPHF_FAKE));
}

void PhysicFinishBuild(CPhysic& object, CScript& settings) {
	if (dxGeom* geom = object.GetGeom()) {
		const bool likeVehicle = settings.FindKeyword("technic_like", true);
		PhysicSetGeomCollideBits(geom, &object, likeVehicle ? ECLB_GEOM_TECHNIC : ECLB_GEOM_PHYSIC);
		dGeomUpdateCollideMask(geom);
	}
	if (object.m_fDamageMass < 0) {
		object.m_fDamageMass = object.m_fMass;
	}
	if (object.m_dwPhysicFlags & EPHF_FAKE) {
		object.Hide(true);
	}
	PhysicInitTags(object);
}

void PhysicAddToConstruction(CPhysic& object, const PhysicPartSetup& part, dxGeom* geom) {
	if (object.m_fDamageMass < 0) {
		object.m_fDamageMass = object.m_fMass;
	}
	u32 flags = 0;
	if (part.record->ground && !game_physic_debug_ignore_ground) {
		flags |= dxCNodeGround;
	}
	if (part.record->gradualcollapse) {
		flags |= dxCNodeGradual;
	}
	dBodyConstructionAddPart(part.body, geom, flags, object.m_fMass,
	                         part.record->overforce * game_physic_construction_lin_acc_over.Float());
}

void PhysicDropTinyOffset(CPhysic& object) {
	static constexpr f32 LEAST_SQUARED = 0.1f;
	if (VectorLengthSquared(object.m_vModelOffset) < LEAST_SQUARED) {
		object.m_dwPhysicFlags &= ~EPHF_MODELOFFSET;
	}
}

BBox PhysicGetLocalBox(const QVec3& origin, const f32* aabb) {
	const BBox box = {ToGame({aabb[0], aabb[1], aabb[2]}), ToGame({aabb[4], aabb[5], aabb[6]})};
	return BBoxMoved(box, -origin);
}

static PhysicPlace ToPlace(const dReal* position, const dReal* R) {
	return {ToGame({position[0], position[1], position[2]}), RotationToGame(R)};
}

PhysicPlace PhysicGetPlace(CPhysic& object, dxGeom* geom) {
	const CPhysicJoint* locker = object.GetLockerEntity();
	if (locker && locker->m_pFrame && (locker->m_dwState & ESB_ACTIVE)) {
		return ToPlace(locker->m_pFrame->targetPosition, locker->m_pFrame->targetRotation);
	}
	if ((object.m_dwPhysicFlags & EPHF_CONSTRUCTIONPART) && geom->construction_node) {
		dVector3 position;
		dMatrix3 R;
		dGeomGetConstructionFrame(geom, position, R);
		return ToPlace(position, R);
	}
	return ToPlace(dGeomGetPosition(geom), dGeomGetRotation(geom));
}

void PhysicFollow(CPhysic& object, const PhysicPlace& place, dxGeom* bounds) {
	QVec3 position = place.position;
	if (object.m_dwPhysicFlags & EPHF_MODELOFFSET) {
		position += RotateVector(object.m_vModelOffset, place.rotation);
	}
	object.PutAt(position, Matrix3ToAngles(place.rotation), PhysicGetLocalBox(position, dGeomGetAABBPtr(bounds)));
	object.PreUpdate();
}

bool PhysicIsDrawn(CPhysic& object) {
	return gm->pRender && !(object.m_dwState & ESB_DELETED) && (game_physic_draw_hidden || !(object.dwFlags & EF_HIDDEN));
}

void PhysicDrawShape(u32 kind, const BBox& box, const Placement& at, u32 colour) {
	if (kind == PSH_BOX) {
		gm->pRender->DrawBox(&box, colour, &at, false);
	} else if (kind == PSH_CAPSULE) {
		const f32 radius = 0.5f * (box.max.x - box.min.x);
		gm->pRender->DrawArrow(radius, box.max.z - box.min.z - 2 * radius, colour, &at, false);
	}
}

void PhysicChangeRoom(CPhysic& object, i32 oldRoom, i32 newRoom) {
	if (newRoom < 0 || newRoom >= MAX_ROOMS || newRoom == oldRoom) {
		return;
	}
	CRoom& to = g_pEM->m_Rooms[newRoom];
	to.AddRef(true);
	if (oldRoom < 0 || oldRoom >= MAX_ROOMS) {
		return;
	}
	CRoom& from = g_pEM->m_Rooms[oldRoom];
	from.Release();
	dxGeom* geom = object.GetGeom();
	if (object.m_dwPhysicFlags & EPHF_CONSTRUCTIONPART) {
		geom = object.IsMaster() && object.m_pBody ? dBodyGetConstructionParams(object.m_pBody) : nullptr;
	}
	// Hidden objects aren't in any room.
	if (geom && from.m_pSpace && to.m_pSpace && dGeomGetSpace(geom) == from.m_pSpace) {
		dSpaceRemove(from.m_pSpace, geom);
		dSpaceAdd(to.m_pSpace, geom);
	}
}
