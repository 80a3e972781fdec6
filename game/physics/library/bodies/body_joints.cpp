// The joints of a body, and the collision marks that they give it.
#include <utility>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/joints/joint.h"

namespace physics {

i32 dBodyGetNumJoints(dxBody* body) {
	i32 count = 0;
	for (dxJointNode* node = body->firstjoint; node; node = node->next)
		count++;
	return count;
}

// The index counts from the head of the list. A negative one, or one past the end, gives null.
dxJoint* dBodyGetJoint(dxBody* body, i32 index) {
	for (dxJointNode* node = body->firstjoint; node; node = node->next, index--)
		if (index == 0)
			return node->joint;
	return nullptr;
}

// Each node in a body's list names the body on the joint's far side. After the swap a is null only
// if both are, and a null b finds the joints that have no second body. The array must have room
// for every match; the number of joints of the body searched is enough.
i32 dConnectingJointList(dxBody* a, dxBody* b, dxJoint** out) {
	if (!a)
		std::swap(a, b);
	i32 count = 0;
	for (dxJointNode* node = a ? a->firstjoint : nullptr; node; node = node->next)
		if (node->body == b)
			out[count++] = node->joint;
	return count;
}

dxJoint* dConnectingJoint(dxBody* a, dxBody* b) {
	if (!a)
		std::swap(a, b);
	for (dxJointNode* node = a ? a->firstjoint : nullptr; node; node = node->next)
		if (node->body == b)
			return node->joint;
	return nullptr;
}

static void unlink_node(dxBody* body, const dxJoint* joint) {
	for (dxJointNode** link = &body->firstjoint; *link; link = &(*link)->next) {
		if ((*link)->joint == joint) {
			*link = (*link)->next;
			return;
		}
	}
}

// The order matters: both lists must lose the joint before the marks are computed, and the nodes
// must keep their bodies until the marks are done.
void removeJointReferencesFromAttachedBodies(dxJoint* joint) {
	for (dxJointNode& node : joint->node) {
		if (!node.body)
			continue;
		if (joint->flags & dJOINT_WAKEONDETACH && !dBodyIsEnabled(node.body))
			dBodyEnable(node.body);
		unlink_node(node.body, joint);
	}
	// Contacts forbid no collisions.
	if (dJointGetType(joint) != dJointTypeContact) {
		for (dxJointNode& node : joint->node)
			if (node.body)
				dBodyRefreshNoCollide(node.body);
		// A second loop, because this mark depends on the neighbours' dBODY_NO_COLLIDE, which is
		// settled only now. It also reaches bodies whose own mark did not change but which lost a
		// neighbour.
		for (dxJointNode& node : joint->node)
			if (node.body)
				dBodyRefreshNear(node.body);
	}
	for (dxJointNode& node : joint->node) {
		node.body = nullptr;
		node.next = nullptr;
	}
}

void dBodyDetachAllJoints(dxBody* body) {
	while (dxJointNode* node = body->firstjoint) {
		// This body's side is unlinked here by hand, so the call below deals only with the
		// neighbour. If node is node[0], the comparison gives index 1, otherwise 0.
		dxJoint* joint = node->joint;
		body->firstjoint = node->next;
		node->next = nullptr;
		// The joint's other node names this body.
		joint->node[node == &joint->node[0]].body = nullptr;
		removeJointReferencesFromAttachedBodies(joint);
	}
}

void dBodyRefreshNoCollide(dxBody* body) {
	bool wanted = false;
	for (dxJointNode* node = body->firstjoint; node && !wanted; node = node->next)
		wanted = (node->joint->flags & (dJOINT_NOCOLLIDE | dJOINT_DISABLED)) == dJOINT_NOCOLLIDE;
	if (wanted == body->Has(dBODY_NO_COLLIDE))
		return;
	// The mark is known to differ from the wanted one, so flipping it sets it right. The
	// neighbours derive their own mark from it and must follow.
	body->flags ^= dBODY_NO_COLLIDE;
	for (dxJointNode* node = body->firstjoint; node; node = node->next)
		if (node->body && !(node->joint->flags & dJOINT_DISABLED))
			dBodyRefreshNear(node->body);
}

void dBodyRefreshNear(dxBody* body) {
	// Cleared first and rebuilt from the whole list, because another joint may still justify the
	// mark.
	body->flags &= ~dBODY_NEAR_NO_COLLIDE;
	for (dxJointNode* node = body->firstjoint; node; node = node->next)
		if (node->body && node->body->Has(dBODY_NO_COLLIDE) && !(node->joint->flags & dJOINT_DISABLED))
			body->flags |= dBODY_NEAR_NO_COLLIDE;
}

} // namespace physics
