// Test of all lists and links of a world, for the developer.
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/error.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/library/world.h"

namespace physics {

namespace {

// A fast walker meets a slow one in a loop.
template <class T>
bool has_loop(const T* first) {
	const T* slow = first;
	const T* fast = first;
	while (fast && fast->next) {
		slow = slow->next;
		fast = fast->next->next;
		if (slow == fast)
			return true;
	}
	return false;
}

template <class T>
bool links_back(const T* first) {
	for (const T* object = first; object; object = object->next)
		if (object->next && object->next->tome != &object->next)
			return false;
	return true;
}

template <class T>
i32 length(const T* first) {
	i32 count = 0;
	for (; first; first = first->next)
		count++;
	return count;
}

bool holds(const dxBody* body, const dxJoint* joint) {
	for (const dxJointNode* node = body->firstjoint; node; node = node->next)
		if (node->joint == joint)
			return true;
	return false;
}

void check_lists(const dxWorld* world) {
	if (has_loop(world->firstbody))
		dDebug(0, "body list has loops");
	if (has_loop(world->firstjoint))
		dDebug(0, "joint list has loops");
	if (!links_back(world->firstbody))
		dDebug(0, "bad tome pointer in body list");
	if (!links_back(world->firstjoint))
		dDebug(0, "bad tome pointer in joint list");
	if (length(world->firstbody) != world->nb)
		dDebug(0, "body count incorrect");
	if (length(world->firstjoint) != world->nj)
		dDebug(0, "joint count incorrect");
}

void check_joint_nodes(const dxBody* body, i32 tag) {
	for (const dxJointNode* node = body->firstjoint; node; node = node->next) {
		const dxJoint* joint = node->joint;
		if (node == &joint->node[0]) {
			if (joint->node[1].body != body)
				dDebug(0, "bad body pointer in joint node of body list (1)");
		} else if (joint->node[0].body != body) {
			dDebug(0, "bad body pointer in joint node of body list (2)");
		}
		if (joint->tag != tag)
			dDebug(0, "bad joint node pointer in body");
	}
}

} // namespace

void dWorldCheck(dxWorld* world) {
	static i32 tag = 0;
	check_lists(world);
	tag++;
	for (dxBody* body = world->firstbody; body; body = body->next)
		body->tag = tag;
	for (dxJoint* joint = world->firstjoint; joint; joint = joint->next)
		joint->tag = tag;
	for (const dxBody* body = world->firstbody; body; body = body->next)
		if (body->world != world)
			dDebug(0, "bad world pointer in body list");
	for (const dxJoint* joint = world->firstjoint; joint; joint = joint->next)
		if (joint->world != world)
			dDebug(0, "bad world pointer in joint list");
	for (const dxJoint* joint = world->firstjoint; joint; joint = joint->next)
		for (const dxJointNode& node : joint->node)
			if (node.body && !holds(node.body, joint))
				dDebug(0, "joint not in joint list of attached body");
	for (const dxBody* body = world->firstbody; body; body = body->next)
		check_joint_nodes(body, tag);
	for (const dxJoint* joint = world->firstjoint; joint; joint = joint->next) {
		if (joint->node[0].body && joint->node[0].body == joint->node[1].body)
			dDebug(0, "non-distinct body pointers in joint");
		for (const dxJointNode& node : joint->node)
			if (node.body && node.body->tag != tag)
				dDebug(0, "bad body pointer in joint");
	}
}

} // namespace physics
