#include "game/physics/world/physic_owners.h"

#include <unordered_set>

#include "engine/game_import.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/joints/physic_joint.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/world/physic_geom.h"
#include "game/physics/world/stepper.h"

using namespace physics;

// --- Owners, as told by the library's objects

// Owners that never die may have anything.
static bool IsLasting(const CPhysicBase* owner) {
	return !owner || owner == &g_PhysicWorldOwner || owner == &g_PhysicLeadShots;
}

// The shape, or the space of shapes, that an object destroys at its end.
static dxGeom* GetShapes(const CPhysicBase& owner) {
	switch (owner.m_nKind) {
	case POK_PHYSIC: return static_cast<CPhysic*>(owner.m_pOwner)->GetGeom();
	case POK_ROOM: return static_cast<CRoom*>(owner.m_pOwner)->m_pSpace;
	case POK_JOINT: return nullptr;
	default: return static_cast<const CPhysicGeom&>(owner).m_pGeom;
	}
}

// Creatures and driven doors leave their shapes and bodies to a shadow.
static bool HasShadow(const CPhysicBase& owner) {
	CEntity* entity = owner.m_nKind == POK_PHYSIC ? nullptr : PhysicUserDataGetEntity(&owner);
	return entity && entity->GetMover();
}

static bool IsAmong(const dxGeom* shapes, const dxGeom* geom) {
	if (!shapes) {
		return false;
	}
	if (shapes == geom) {
		return true;
	}
	if (shapes->type == dGeomTransformClass) {
		return IsAmong(static_cast<const dxGeomTransform*>(shapes)->obj, geom);
	}
	const dxGeom* child = shapes->flags & GEOM_SPACE ? static_cast<const dxSpace*>(shapes)->first : nullptr;
	while (child && !IsAmong(child, geom)) {
		child = child->next;
	}
	return child != nullptr;
}

static bool IsGeomRight(dxGeom* geom) {
	if (geom->flags & GEOM_OWNED) {
		return true; // PhysicBindOwners has just given it one
	}
	const CPhysicBase* owner = static_cast<CPhysicBase*>(geom->data);
	return IsLasting(owner) || HasShadow(*owner) || IsAmong(GetShapes(*owner), geom);
}

// The part that the object is, if its construction has given it another body, of which it has yet to hear.
static const dxConstructionNode* GetMovedPart(CPhysic& physic) {
	const dxGeom* geom = physic.IsDetached() ? nullptr : physic.GetGeom();
	const dxConstructionNode* node = geom ? geom->construction_node : nullptr;
	return node && (node->flags & (dxCNodeOwnBody | dxCNodeMoved)) ? node : nullptr;
}

static bool IsBodyRight(dxBody* body) {
	const CPhysicBase* owner = static_cast<CPhysicBase*>(body->userdata);
	if (IsLasting(owner) || HasShadow(*owner)) {
		return true;
	}
	if (CPhysic* physic = CPhysic::FromOwner(owner)) {
		if (GetMovedPart(*physic) || physic->m_pBody == body) {
			return true;
		}
		if (!physic->m_pBody) {
			return false;
		}
	}
	// If there are several bodies, each has a shape with the same owner.
	const dxGeom* geom = body->geom;
	while (geom && geom->data != owner) {
		geom = geom->body_next;
	}
	return geom != nullptr;
}

static bool IsJointRight(dxJoint* joint) {
	const CPhysicBase* owner = static_cast<CPhysicBase*>(joint->userdata);
	if (IsLasting(owner) || HasShadow(*owner)) {
		return true;
	}
	const CPhysicJoint* entity = owner->m_nKind == POK_JOINT ? static_cast<CPhysicJoint*>(owner->m_pOwner) : nullptr;
	return entity && (entity->m_pJoint == joint || entity->m_pSecondJoint == joint);
}

static bool IsRight(dxSerializable* object) {
	switch (object->GetType()) {
	case dTypeGeom:
	case dTypeSpace: return IsGeomRight(static_cast<dxGeom*>(object));
	case dTypeBody: return IsBodyRight(static_cast<dxBody*>(object));
	case dTypeJoint: return IsJointRight(static_cast<dxJoint*>(object));
	default: return true;
	}
}

// --- Owners, as told by the game's objects

static bool IsPhysicRight(CPhysic& physic) {
	const CPhysicBase* self = &physic;
	const dxGeom* geom = physic.GetGeom();
	if (geom && geom->data != self) {
		return false;
	}
	const dxGeom* shape = geom;
	while (shape && (shape->flags & GEOM_SPACE)) {
		shape = static_cast<const dxSpace*>(shape)->first;
	}
	const dxBody* carrier = shape ? shape->body : nullptr;
	if (const dxConstructionNode* part = GetMovedPart(physic)) {
		return carrier == (part->owner ? part->owner->body : part->body);
	}
	if (!physic.m_pBody) {
		return !carrier;
	}
	if (physic.IsDetached() && physic.m_pBody->userdata != self) {
		return false;
	}
	if (!carrier) {
		return geom && !shape; // an object of several shapes may have found none of them
	}
	return physic.IsDetached() ? carrier->userdata == self : physic.m_pBody == carrier;
}

using Joints = std::unordered_set<const dxJoint*>;

// A creature's shadow destroys its body, its capsule and the joint that drives them.
static bool IsShadowRight(const CMonsterShadow& shadow, const CPhysicGeom& contact) {
	const dxBody* body = shadow.m_pBody;
	const dxGeom* geom = shadow.m_pGeom;
	const dxJoint* joint = shadow.m_pJoint;
	if (!shadow.m_pEntity) {
		return !body && !geom && !joint && !contact.m_pGeom;
	}
	return body && geom && joint && body->userdata == &contact && geom->data == &contact && geom->body == body &&
	       geom->type == dCCylinderClass && (!contact.m_pGeom || contact.m_pGeom == geom) && dJointGetType(joint) == dJointTypeVelocity &&
	       dJointGetBody(joint, 0) == body;
}

// Each joint is destroyed by its only owner.
static bool OwnsJoints(const CPhysic& physic, Joints& joints) {
	const PhysicJointListNode* node = physic.m_pLibraryJoints;
	while (node && (!node->joint || joints.insert(node->joint).second)) {
		node = node->next;
	}
	return !node;
}

static bool IsEntityRight(CEntity& entity, Joints& joints) {
	const auto isOnlyOwner = [&joints](const dxJoint* joint) { return !joint || joints.insert(joint).second; };
	// A living creature answers with its ragdoll, which isn't in the table.
	const CPhysic* body = CPhysic::From(entity.GetPhysicEntity());
	if (body && !OwnsJoints(*body, joints)) {
		return false;
	}
	if (CPhysic* physic = CPhysic::From(&entity)) {
		return IsPhysicRight(*physic);
	}
	if (entity.m_dwType == ET_PHYSICJOINT) {
		const CPhysicJoint& joint = static_cast<CPhysicJoint&>(entity);
		return isOnlyOwner(joint.m_pJoint) && isOnlyOwner(joint.m_pSecondJoint);
	}
	const CPhysicGeom* contact = static_cast<CPhysicGeom*>(entity.GetContactObject());
	const CPhysicShadow* shadow = entity.GetMover();
	if (contact && shadow && shadow->m_nShadowKind == PSK_MONSTER) {
		return IsShadowRight(static_cast<const CMonsterShadow&>(*shadow), *contact);
	}
	const dxGeom* geom = contact ? contact->m_pGeom : nullptr;
	return !geom || shadow || geom->data == contact;
}

// --- The whole

static bool Report(const char* kind, i32 number) {
	gm->Error(1, "PhysicThread loading error - %s %d and what it belongs to don't know each other", kind, number);
	return false;
}

void PhysicBindOwners() {
	for (dxSerializable* object = g_pPhysicsRegistry->first; object; object = object->registry_next) {
		const u32 type = object->GetType();
		dxGeom* geom = type == dTypeGeom || type == dTypeSpace ? static_cast<dxGeom*>(object) : nullptr;
		if (geom && (geom->flags & GEOM_OWNED)) {
			const dxConstruction* construction = static_cast<dxSimpleSpace*>(geom)->construction;
			geom->data = construction && construction->body ? construction->body->userdata : nullptr;
		}
		if (geom) {
			// A wrong value would free a shape twice.
			if (geom->flags & GEOM_SPACE) {
				dSpaceSetCleanup(static_cast<dxSpace*>(geom), !(geom->flags & GEOM_OWNED));
			} else if (geom->type == dGeomTransformClass) {
				const CPhysic* owner = CPhysic::FromOwner(static_cast<CPhysicBase*>(geom->data));
				dGeomTransformSetCleanup(geom, !owner || owner->m_dwType != ET_SIMPLEPHYSIC);
			}
		}
	}
	for (CEntity* entity : g_pEM->m_Entities) {
		CPhysic* physic = CPhysic::From(entity);
		if (physic && physic->m_pPullBody && physic->m_pPullBody != physic->m_pBody &&
		    physic->m_pPullBody->userdata != static_cast<CPhysicBase*>(physic)) {
			physic->m_pPullBody = nullptr;
		}
	}
}

bool PhysicAreOwnersRight() {
	i32 number = 0;
	for (dxSerializable* object = g_pPhysicsRegistry->first; object; object = object->registry_next, number++) {
		if (!IsRight(object)) {
			return Report("object", number);
		}
	}
	for (i32 i = 0; i < MAX_ROOMS; i++) {
		CRoom& room = g_pEM->m_Rooms[i];
		if (room.m_pSpace && room.m_pSpace->data != static_cast<CPhysicBase*>(&room)) {
			return Report("room", i);
		}
	}
	Joints joints;
	for (CEntity* entity : g_pEM->m_Entities) {
		if (!IsEntityRight(*entity, joints)) {
			return Report("entity", entity->dwNumber);
		}
	}
	return true;
}
