// Saves a body and everything that belongs to it.
#include <initializer_list>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/geom.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/library/world.h"

namespace physics {

static void serialize_gravity(dxBody* body, dxSerializeContext& context) {
	if (!context.Mark("GRV", 3) || !context.InStage(3))
		return;
	i32 worlds = !context.Loading() && body->gravity == body->world->gravity;
	if (!context.Int(worlds, 3))
		return;
	if (context.Loading())
		dBodyOwnGravity(body, !worlds);
	if (!worlds)
		context.Vector(body->gravity, 3);
}

void dxBody::Serialize(dxSerializeContext& context) {
	context.Mark("BD");
	dObjectSerialize(context);
	context.UInt(flags, 1);
	context.Mass(mass, 1);
	context.Matrix(invI, 1);
	context.Float(invMass, 1);
	context.Vector(pos, 1);
	context.Quaternion(q, 1);
	context.Matrix(R, 1);
	for (dReal* vector : {lvel, avel, facc, tacc, finite_rot_axis})
		context.Vector(vector, 1);
	context.UInt(collide_time, 1);
	context.Float(ang_damping, 1);
	context.Float(lin_damping, 1);
	context.Quaternion(idle_q0, 1);
	context.Vector(idle_pos0, 1);
	context.Float(idle_time0, 1);
	context.Quaternion(idle_q1, 1);
	context.Vector(idle_pos1, 1);
	context.Float(idle_time1, 1);
	context.AllocatedString(name, 1);
	context.Float(radius, 1);
	context.Object(geom, 2);
	context.JointNode(firstjoint, 2);
	context.Object(construction_node, 2);
	context.Object(autodisable, 2);
	context.Object(active_geom, 2);
	context.Object(attach_info, 2);
	context.Object(attached_list, 2);
	context.Object(force_storage, 2);
	serialize_gravity(this, context);
}

namespace {

// The tests below bound each walk by the number of objects, which no list without a loop exceeds.

bool geoms_are_whole(const dxBody& body, i32 most) {
	const dxGeom* geom = body.geom;
	for (; geom && most > 0; geom = geom->body_next, most--)
		if (geom->body != &body)
			return false;
	return !geom;
}

bool joints_are_whole(const dxBody& body, i32 most) {
	const dxJointNode* node = body.firstjoint;
	for (; node && most > 0; node = node->next, most--) {
		const dxJoint* joint = node->joint;
		if (!joint || joint->node[node == &joint->node[0]].body != &body)
			return false;
	}
	return !node;
}

bool attachments_are_whole(const dxBody& body, i32 most) {
	const dxBody* attached = body.attached_list;
	for (; attached && most > 0; attached = attached->attach_info->next, most--)
		if (!attached->attach_info || attached->attach_info->to != &body)
			return false;
	if (attached || !body.attach_info)
		return !attached;
	if (!body.attach_info->to)
		return false;
	attached = body.attach_info->to->attached_list;
	while (attached && attached != &body && attached->attach_info && most-- > 0)
		attached = attached->attach_info->next;
	return attached == &body;
}

} // namespace

void dxBody::LinkLoaded(dxSerializeContext& context) {
	i32 most = context.registry->count;
	if (!world)
		return context.Error("A body has no world");
	// The world stands before its bodies, and has linked its list.
	if (!tome)
		return context.Error("A body isn't in the list of its world");
	// Until the last stage says that the body has its own.
	gravity = world->gravity;
	if (!geoms_are_whole(*this, most))
		return context.Error("The list of a body's geoms is broken");
	if (active_geom && active_geom->body != this && !dGeomIsSpace(active_geom))
		return context.Error("The active geom of a body isn't its own");
	if (!joints_are_whole(*this, most * 2))
		return context.Error("The list of a body's joints is broken");
	if (!attachments_are_whole(*this, most))
		return context.Error("The attachment of a body is broken");
	if (attach_info)
		flags |= dBODY_ATTACHED;
	else
		flags &= ~dBODY_ATTACHED;
}

void dxAttachInfo::Serialize(dxSerializeContext& context) {
	context.Quaternion(rel_q, 1);
	context.Vector(rel_pos, 1);
	context.Object(to, 2);
	context.Object(next, 2);
	context.Float(strength, 1);
}

void dxForceStorage::Serialize(dxSerializeContext& context) {
	context.Vector(force, 1);
	context.Vector(torque, 1);
}

} // namespace physics
