// How constructions fall apart. An overload requests a pass, which runs in the next update. The overloaded parts break off.
// Starting from one of the others, a flood fill along the links finds all parts that are still connected. The rest splits
// off.
#include <cmath>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/game_hooks.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/library/world.h"

namespace physics {

void dxConstruction::PushToQueue(dxConstructionNode* node) {
	node->update_id = dxConstructionNode::QUEUED;
	queue.AddLast(node);
}

void dxConstruction::StartProcessing() {
	if (current_list.Empty())
		return;
	update_id++;
	mass = dMass();
	PushToQueue(current_list.Pop());
}

void dxConstruction::RestartProcessing() {
	current_list.Concatenate(queue);
	current_list.Concatenate(update_list);
	StartProcessing();
}

void dxConstruction::SetOverLoaded(dxConstructionNode* node) {
	if (queue.Empty()) {
		current_list.Del(node);
		StartProcessing();
	} else if (node->update_id == dxConstructionNode::QUEUED) {
		queue.Del(node);
		RestartProcessing();
	} else if (node->update_id == update_id) {
		update_list.Del(node);
		RestartProcessing();
	} else {
		current_list.Del(node);
	}
	overloaded_list.AddFirst(node);
}

void dxConstruction::Processing() {
	DetachJoints();
	dGameBodyActivated(body);
	BreakOverloaded();
	ProcessQueue();
	if (!current_list.Empty())
		DeriveConstruction();
	update_list.CheckNearest();
	current_list.Swap(update_list);

	dxConstructionNode* first = current_list.head;
	if (first && !first->next && !(first->flags & dxCNodeGround) && first->geom) {
		current_list.Pop()->TakeOverBody();
		body = nullptr;
	} else if (first) {
		Recompute();
	}
}

void dxConstruction::BreakOverloaded() {
	dxConstructionList gone;
	while (dxConstructionNode* node = overloaded_list.Pop()) {
		if (node->geom)
			node->ProcessOverLoaded();
		else
			gone.AddLast(node);
	}
	if (gone.Empty())
		return;
	// When the game has destroyed a part's geom, there is no body left and nobody to tell. The neighbours must forget the
	// part first.
	queue.CheckNearest();
	current_list.CheckNearest();
	while (dxConstructionNode* node = gone.Pop())
		delete node;
}

void dxConstruction::ProcessQueue() {
	while (!queue.Empty())
		ProcessNode(queue.Pop());
}

// The registered joints let go of the body and wait for the one that their part will have. All others are destroyed.
void dxConstruction::DetachJoints() {
	if (flags & dxCJointsDetached)
		return;
	for (dxConstructionList* list : {&overloaded_list, &queue, &current_list})
		list->ProcessJoints(body, 0);
	// Destroying one joint may destroy others, so the search starts again each time.
	auto findFree = [this]() -> dxJoint* {
		for (dxJointNode* node = body->firstjoint; node; node = node->next)
			if (node->joint->HoldBody(body) != -1 && !(node->joint->flags & dJOINT_INGROUP))
				return node->joint;
		return nullptr;
	};
	while (dxJoint* joint = findFree())
		dJointDestroy(joint);
	flags |= dxCJointsDetached;
}

void dxConstruction::ProcessNode(dxConstructionNode* node) {
	dMass part;
	dConstructionRequest request = {dConstructionRequest::MASS, &part};
	if (node->owner != this) {
		node->owner = this;
		node->flags |= dxCNodeMoved;
		node->flags &= ~dxCNodeSplit;
		request.kind = dConstructionRequest::ATTACH;
		request.body = body;
	}
	if (node->geom) {
		if (request.kind == dConstructionRequest::ATTACH) {
			if (node->geom->parent_space)
				dSpaceRemove(node->geom->parent_space, node->geom);
			dSpaceAdd(&space, node->geom);
		}
		node->geom->ConstructionRequest(request);
		if (request.body)
			node->AttachShape(request.body);
		dMassAdjust(&part, node->part_mass);
		dMassAdd(&mass, &part);
	}
	node->update_id = update_id;
	update_list.AddSort(node);
	for (dxConstructionNode** link = node->neighbours; link && *link; link++) {
		dxConstructionNode* neighbour = *link;
		// A part that has split off may still be linked to one that stayed, if that one isn't linked back.
		const bool elsewhere = neighbour->owner != this && !(neighbour->flags & dxCNodeSplit);
		if (elsewhere || neighbour->update_id == update_id || neighbour->update_id == dxConstructionNode::QUEUED ||
		    (neighbour->flags & dxCNodeOverloaded))
			continue;
		current_list.Del(neighbour);
		PushToQueue(neighbour);
	}
}

void dxConstruction::DeriveConstruction() {
	dxConstruction* derived = dConstructionPoolTake(space.parent_space);
	if (!derived) {
		// When there is no room for another construction, the parts stay together.
		while (!current_list.Empty())
			PushToQueue(current_list.Pop());
		ProcessQueue();
		return;
	}
	dxConstructionManager* manager = body->world->construction_manager;
	derived->next = manager->added;
	manager->added = derived;
	derived->space.data = space.data;

	dxBody* copy = dBodyCreate(body->world);
	derived->body = copy;
	copy->construction_node = derived;
	derived->update_id = update_id;
	dBodySetQuaternion(copy, body->q);
	dBodySetPositionVector(copy, body->pos);
	dCopy4(copy->lvel, body->lvel);
	dCopy4(copy->avel, body->avel);
	dBodySetActiveGeom(copy, &derived->space, 0);

	derived->current_list.Swap(current_list);
	derived->current_list.ChangeOwner();
	derived->StartProcessing();
	derived->flags |= dxCJointsDetached;
}

// Gives the body the mass and centre of the parts that are left.
void dxConstruction::Recompute() {
	dVector3 centre, moved;
	dCopy4(centre, mass.c);
	dMultiply0_331(moved, body->R, centre);
	dBodySetPosition(body, body->pos[0] + moved[0], body->pos[1] + moved[1], body->pos[2] + moved[2]);
	dConstructionRequest request = {dConstructionRequest::OFFSET};
	request.offset = centre;
	for (dxConstructionNode* node = current_list.head; node; node = node->next) {
		for (i32 i = 0; i < 4; i++)
			node->frame_pos[i] -= centre[i];
		if (node->geom)
			node->geom->ConstructionRequest(request);
		node->flags |= dxCNodeRecentred;
	}
	dMassTranslate(&mass, -centre[0], -centre[1], -centre[2]);
	dMassAdjust(&mass, std::sqrt(mass.mass));
	dBodySetMass(body, &mass);
	// The previous owner may be deleted before the remaining parts have agreed on a new one.
	body->userdata = nullptr;
	space.data = nullptr;
	dBodySetActiveGeom(body, &space, 0);

	const bool grounded = current_list.head->flags & dxCNodeGround;
	if (grounded && dBodyIsEnabled(body)) {
		dBodyDisable(body);
		body->flags |= dBODY_FIXED;
	} else if (!grounded && !dBodyIsEnabled(body)) {
		body->flags &= ~dBODY_FIXED;
		dBodyEnableInternal(body, 0);
		dSet4(body->facc, 0, 0, 0);
		dSet4(body->tacc, 0, 0, 0);
	}
	dBodyMoved(body);
	current_list.ProcessJoints(body, 1);
	flags &= ~dxCJointsDetached;
}

} // namespace physics
