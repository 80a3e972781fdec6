/*
 * Creates, attaches and destroys joints, and keeps the lists that tie them to their world and
 * bodies. A new joint passes through dJointAlloc, its constructor and dJointSetup, and then
 * dJointAttach threads its two nodes into the lists of its bodies. To move to another body, one
 * side is first held with HoldBody and later given its new body by ReplaceBody, which attaches the
 * joint afresh. After a load, LinkLoaded checks that the same links are intact.
 */
#include "game/physics/library/joints/joint.h"

#include <cmath>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/error.h"
#include "game/physics/library/game_hooks.h"
#include "game/physics/library/joints/joint_group.h"
#include "game/physics/library/joints/joint_pose.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/world.h"

namespace physics {

dxJoint::dxJoint(const dxJointTypeRecord& type, bool registered) : dxWorldObject(registered), type(&type) {
	node[0].joint = node[1].joint = this;
}

dxJoint::~dxJoint() = default;

void dxJoint::presetInfo2(const dJointInfo1& rows, dJointInfo2& info) const {
	info.erp = erp;
	for (i32 i = 0; i < rows.m; i++)
		info.cfm[i] = cfm;
}

// More than a query: it sets the side's flag, so asking again with the same body gives -1 until
// ReplaceBody clears it. The construction pass relies on this to tell joints that are already held
// from those it destroys.
i32 dxJoint::HoldBody(const dxBody* body) {
	for (i32 side = 1; side <= 2; side++) {
		if (!body || node[side - 1].body != body)
			continue;
		const u32 held = side == 1 ? dJOINT_HELD1 : dJOINT_HELD2;
		if (flags & held)
			return -1;
		flags |= held;
		return side;
	}
	return 0;
}

void dxJoint::ReplaceBody(i32 side, dxBody* body) {
	flags &= side == 1 ? ~dJOINT_HELD1 : ~dJOINT_HELD2;
	dxBody* first = side == 1 ? body : node[0].body;
	dxBody* second = side == 2 ? body : node[1].body;
	// The nodes are in stored order, but dJointAttach wants the caller's order. If A was attached
	// as the second body with a null first, A is in node 0; replacing side 1 by B then calls
	// dJointAttach(this, null, B), which puts B in node 0 and sets dJOINT_REVERSE again.
	if (flags & dJOINT_REVERSE)
		dJointAttach(this, second, first);
	else
		dJointAttach(this, first, second);
}

void* dJointAlloc(dxJointGroup* group, const dxJointTypeRecord& type) {
	if (!group)
		return dWorldAlloc(type.size);
	// The memory belongs to the group's stack, so such a joint must not reach the delete in
	// dJointDestroy.
	group->num++;
	return group->stack.alloc(static_cast<i32>(type.size));
}

void dJointSetup(dxJoint* joint, dxWorld* world, dxJointGroup* group) {
	joint->world = world;
	joint->flags = dJOINT_MARKSBODIES;
	joint->force_limit = dInfinite;
	joint->cfm = world->global_cfm;
	joint->erp = world->global_erp;
	joint->LinkAt(world->firstjoint);
	world->nj++;
	if (group)
		joint->flags |= dJOINT_INGROUP;
	// Runs last, so that the class can override the defaults above and finds the world already
	// set.
	joint->type->init(joint);
}

void dWrongJointType(const dxJoint* joint, dJointType wanted) {
	dDebug(0, "joint of type %d used as one of type %d", joint->type ? joint->type->typenum : dJointTypeNone, wanted);
}

void dJointDestroy(dxJoint* joint) {
	if (!joint->world || (joint->flags & dJOINT_INGROUP) || dAreObjectsHeld())
		return;
	dGameJointDestroyed(joint);
	if (joint->flags & dJOINT_INCONSTRUCTION)
		dConstructionForgetJoint(joint->world, joint);
	removeJointReferencesFromAttachedBodies(joint);
	joint->Unlink();
	joint->world->nj--;
	// The joint's destructor doesn't free the pose, so it has to go here.
	delete joint->pose;
	joint->world = nullptr;
	delete joint;
}

namespace {

bool IsContact(const dxJoint* joint) {
	return joint->type->typenum == dJointTypeContact;
}

void RefreshNearOfBoth(dxJoint* joint) {
	if (IsContact(joint))
		return;
	for (const dxJointNode& node : joint->node)
		if (node.body)
			dBodyRefreshNear(node.body);
}

void RefreshAfterSwitch(dxJoint* joint) {
	if (joint->flags & dJOINT_NOCOLLIDE)
		for (const dxJointNode& node : joint->node)
			if (node.body)
				dBodyRefreshNoCollide(node.body);
	RefreshNearOfBoth(joint);
}

} // namespace

void dJointDetach(dxJoint* joint) {
	if (joint->node[0].body || joint->node[1].body)
		removeJointReferencesFromAttachedBodies(joint);
}

void dJointAttach(dxJoint* joint, dxBody* body1, dxBody* body2) {
	dJointDetach(joint);
	joint->flags &= ~dJOINT_REVERSE;
	// A lone body is moved into node 0, which LinkLoaded insists on. After dJointAttach(joint,
	// null, B), B is in node 0 and dJOINT_REVERSE makes dJointGetBody(joint, 1) return it.
	if (!body1) {
		body1 = body2;
		body2 = nullptr;
		joint->flags |= dJOINT_REVERSE;
	}
	dxBody* bodies[2] = {body1, body2};
	for (i32 i = 0; i < 2; i++) {
		joint->node[i].body = bodies[i];
		// For bodies A and B, the first round stores A in node 0 and puts node 1 at the head of
		// A's list; the second stores B in node 1 and puts node 0 at the head of B's list. With A
		// alone, node 1 is in A's list with a null body, and node 0 is in no list.
		dxJointNode& link = joint->node[1 - i];
		link.next = nullptr;
		if (!bodies[i])
			continue;
		link.next = bodies[i]->firstjoint;
		bodies[i]->firstjoint = &link;
	}
	for (dxBody* body : bodies) {
		if (!body)
			continue;
		// Contacts don't set the flag, so dBodiesShareNonContactJoint can dismiss a body that has
		// had nothing but contacts without walking its list.
		if (!IsContact(joint))
			body->flags |= dBODY_HAS_JOINT;
		if (joint->flags & dJOINT_NOCOLLIDE) {
			dBodyRefreshNoCollide(body);
			body->flags |= dBODY_NO_COLLIDE;
		}
	}
	RefreshNearOfBoth(joint);
}

dxBody* dJointGetBody(const dxJoint* joint, i32 index) {
	if (index != 0 && index != 1)
		return nullptr;
	return joint->node[joint->flags & dJOINT_REVERSE ? 1 - index : index].body;
}

dJointType dJointGetType(const dxJoint* joint) {
	return joint->type->typenum;
}

void* dJointGetData(const dxJoint* joint) {
	return joint->userdata;
}

void dJointSetData(dxJoint* joint, void* data) {
	joint->userdata = data;
}

void dJointEnable(dxJoint* joint) {
	joint->flags &= ~dJOINT_DISABLED;
	RefreshAfterSwitch(joint);
}

void dJointDisable(dxJoint* joint) {
	joint->flags |= dJOINT_DISABLED;
	RefreshAfterSwitch(joint);
}

bool dJointIsEnabled(const dxJoint* joint) {
	return !(joint->flags & dJOINT_DISABLED);
}

void dJointSetWakeOnDetach(dxJoint* joint) {
	joint->flags |= dJOINT_WAKEONDETACH;
}

void dJointSetNoCollide(dxJoint* joint) {
	joint->flags |= dJOINT_NOCOLLIDE;
}

void dJointSetFeedback(dxJoint* joint, dJointFeedback* feedback) {
	joint->feedback = feedback;
}

dJointFeedback* dJointGetFeedback(const dxJoint* joint) {
	return joint->feedback;
}

void dJointSetCommonParam(dxJoint* joint, i32 parameter, dReal value) {
	switch (parameter) {
	// The sign is dropped: -5 is stored as a limit of 5.
	case dParamFMax: joint->force_limit = std::fabs(value); break;
	case dParamCFM: joint->cfm = value; break;
	case dParamERP: joint->erp = value; break;
	}
}

// Searching the list of body1 is enough, since its nodes give the body at the other end. A null
// body2 would match the joints that hold body1 alone.
bool dAreConnectedExcluding(const dxBody* body1, const dxBody* body2, dJointType type) {
	for (const dxJointNode* node = body1->firstjoint; node; node = node->next)
		if (node->body == body2 && node->joint->type->typenum != type)
			return true;
	return false;
}

bool dBodiesShareNonContactJoint(const dxBody* body1, const dxBody* body2) {
	if (!body1->Has(dBODY_HAS_JOINT) || !body2->Has(dBODY_HAS_JOINT))
		return false;
	// Two tagged bodies on opposite sides count as connected even if no joint links them directly.
	// If their sides are equal or one has no tag, the list decides.
	if (body1->Has(dBODY_SIDE_TAGGED) && body2->Has(dBODY_SIDE_TAGGED) && body1->Has(dBODY_SIDE_1) != body2->Has(dBODY_SIDE_1))
		return true;
	return dAreConnectedExcluding(body1, body2, dJointTypeContact);
}

void dxJoint::Serialize(dxSerializeContext& context) {
	dObjectSerialize(context);
	i32 flagWord = static_cast<i32>(flags);
	context.Int(flagWord, 1);
	flags = static_cast<u32>(flagWord);
	for (dxJointNode& link : node) {
		context.Object(link.body, 2);
		context.Object(link.joint, 2);
		context.JointNode(link.next, 2);
	}
	context.UInt(stamp, 1);
	context.Float(force_limit, 1);
	context.Float(cfm, 1);
	context.Float(erp, 1);
	context.Object(pose, 2);
	// Feedback isn't passed to the context and is null after this call, so its owner has to set it
	// again.
	feedback = nullptr;
}

// The limit ends the walk even if a damaged list runs in a circle. With most = 2, the first three
// nodes are compared.
static bool HoldsNode(const dxBody* body, const dxJointNode* node, i32 most) {
	const dxJointNode* other = body->firstjoint;
	while (other && other != node && most-- > 0)
		other = other->next;
	return other == node;
}

void dxJoint::LinkLoaded(dxSerializeContext& context) {
	// These hold for any joint that dJointAttach has linked: both nodes point back to it, and
	// there is no second body without a first.
	if (node[0].joint != this || node[1].joint != this || (node[1].body && !node[0].body))
		return context.Error("The links of a joint of type %d are broken", type->typenum);
	// No joint changes bodies while a state is saved.
	flags &= ~(dJOINT_HELD1 | dJOINT_HELD2);
	if (!world)
		return;
	// The saved world comes before its joints, so its list of joints is already linked.
	if (!tome)
		return context.Error("A joint isn't in the list of its world");
	// As in dJointAttach, the list of body i has to contain node 1 - i. The limit on the walk
	// allows for two nodes per registry entry.
	for (i32 i = 0; i < 2; i++)
		if (node[i].body && !HoldsNode(node[i].body, &node[1 - i], context.registry->count * 2))
			return context.Error("A joint of type %d isn't in the list of its body", type->typenum);
}

} // namespace physics
