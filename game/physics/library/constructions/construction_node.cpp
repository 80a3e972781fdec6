// The parts of breakable constructions: how much they withstand, and how they break off.
#include <cmath>
#include <new>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/world.h"

namespace physics {

namespace {

// One over the squares of the two factors, by which squared forces are multiplied.
dReal g_externalCoefficient = 1;
dReal g_contactCoefficient = 1;
dReal g_gradualCollapse = 1;

} // namespace

// Reciprocal squares let SetOverLoaded compare squared lengths without a root. With factor 2 the
// coefficient is 0.25: a force of 150 counts as 22500 * 0.25 = 5625, less than the 10000 of a part
// with 100 hit points, which so withstands anything below 200. The external and contact factors
// must not be zero.
void dSetConstructionSettings(dReal externalFactor, dReal contactFactor, dReal factorGradualCollapse) {
	g_externalCoefficient = 1 / (externalFactor * externalFactor);
	g_contactCoefficient = 1 / (contactFactor * contactFactor);
	g_gradualCollapse = factorGradualCollapse;
}

void dGetConstructionSettings(dReal* externalFactor, dReal* contactFactor, dReal* factorGradualCollapse) {
	*externalFactor = 1 / std::sqrt(g_externalCoefficient);
	*contactFactor = 1 / std::sqrt(g_contactCoefficient);
	*factorGradualCollapse = g_gradualCollapse;
}

dxConstructionNode::dxConstructionNode() : dxSerializable(true) {
	// The matrix has no initializer of its own.
	dSetIdentity(frame_R);
}

// Takes the node out of no list; whoever deletes it must have done that. Both counts have to match
// the allocated sizes, as they are passed on when the arrays are freed.
dxConstructionNode::~dxConstructionNode() {
	if (geom && geom->construction_node == this)
		geom->SetConstructionNode(nullptr);
	if (joints)
		dWorldFree(joints, sizeof(dxConstructionJointHandler) * joint_count);
	if (neighbours)
		dWorldFree(neighbours, sizeof(dxConstructionNode*) * neighbour_count);
}

void dxConstructionNode::SetOverLoaded(dxBody* by, const dxConstructionLoad* by_load) {
	if (!owner || !owner->body || owner->body->Has(dBODY_FROZEN) || (owner->flags & dxCHold) ||
	    (flags & (dxCNodeOverloaded | dxCNodeSplit)))
		return;
	// A contact felt by some other body counts only while the construction's body is fixed.
	if (by && by != owner->body && !owner->body->Has(dBODY_FIXED))
		return;
	if (by_load) {
		// A NaN would make the comparison below false, and the part would break.
		if (!dIsValidVector(by_load->force))
			return;
		const dReal applied = dLengthSquared3(by_load->force) * (by ? g_contactCoefficient : g_externalCoefficient);
		// A load equal to the limit already breaks the part. With 100 hit points, coefficient 1
		// and a collapse factor of 0.5, hits of 60 on a gradual part leave 70, then 40, and the
		// third one breaks it. Contacts below the limit wear nothing down.
		if (hitpoints * hitpoints > applied) {
			if (!by && (flags & dxCNodeGradual))
				hitpoints -= std::sqrt(applied) * g_gradualCollapse;
			return;
		}
		// Only a hit is kept, for ProcessOverLoaded to apply to the new body.
		if (!by) {
			flags |= dxCNodeLoadStored;
			load = *by_load;
		}
	}
	// Set before the part is handed over, so that further loads are turned away and it isn't
	// reported twice.
	flags |= dxCNodeOverloaded;
	owner->SetOverLoaded(this);
}

void dxConstructionNode::AttachShape(dxBody* to) {
	if (geom->body != to && !dGeomIsSpace(geom))
		dGeomAttachToBody(geom, to);
}

void dxConstructionNode::CarryAlone(dxBody* alone) {
	const dxBody* carrier = owner->body;
	// The pose is worked out before anything is moved: in TakeOverBody the carrier and the new
	// body are the same one.
	dVector3 position;
	dMatrix3 rotation = {};
	dMultiply0_331(position, carrier->R, frame_pos);
	for (i32 i = 0; i < 3; i++)
		position[i] += carrier->pos[i];
	dMultiply0_333(rotation, carrier->R, frame_R);

	// Four floats of position, then twelve of rotation.
	dReal frame[16];
	dCopy4(frame, frame_pos);
	dCopy12(frame + 4, frame_R);
	dMass mass;
	dConstructionRequest request = {dConstructionRequest::REBASE, &mass};
	request.body = alone;
	request.frame = frame;
	geom->ConstructionRequest(request);
	geom->construction_node = this;
	AttachShape(alone);

	// The construction's space disappears with its record, so the geom moves out to the space
	// around it, if there is one.
	if (geom->parent_space)
		dSpaceRemove(geom->parent_space, geom);
	if (owner->space.parent_space)
		dSpaceAdd(owner->space.parent_space, geom);
	dBodySetActiveGeom(alone, geom, 0);

	dMassAdjust(&mass, body_mass);
	dBodySetRotation(alone, rotation);
	dBodySetPosition(alone, position[0], position[1], position[2]);
	// ODE wants the centre of mass at the body's origin, so the mass is shifted there before it is
	// set.
	dMassTranslate(&mass, -mass.c[0], -mass.c[1], -mass.c[2]);
	dBodySetMass(alone, &mass);
}

void dxConstructionNode::ProcessOverLoaded() {
	const dxBody* carrier = owner->body;
	dxBody* alone = dBodyCreate(carrier->world);
	dCopy4(alone->lvel, carrier->lvel);
	dCopy4(alone->avel, carrier->avel);
	// Must come before Leave, since it reads the owner's body and space.
	CarryAlone(alone);
	// This works only if the node has already been taken out of its list; otherwise it would count
	// itself.
	if (owner->HasNoNodes())
		flags |= dxCNodeLastOne;
	if (flags & dxCNodeLoadStored) {
		dBodyAddForce(alone, load.force[0], load.force[1], load.force[2]);
		dBodyAddTorque(alone, load.torque[0], load.torque[1], load.torque[2]);
	}
	Leave(alone);
	flags |= dxCNodeOwnBody;
}

void dxConstructionNode::Leave(dxBody* alone) {
	owner = nullptr;
	body = alone;
	// Attaches just the joints that an earlier call with mode 0 let go, and needs the joint
	// pointers that are cleared below.
	ProcessJoints(alone, 1);
	// The node only exists to tell the game. Nobody would tell it when a neighbour or joint is deleted.
	if (neighbours)
		neighbours[0] = nullptr;
	for (i32 i = 0; i < joint_count; i++)
		joints[i].joint = nullptr;
}

// The last part keeps the body instead of getting a new one. owner->body is not cleared here, and
// ~dxConstruction destroys whatever body is still set there.
void dxConstructionNode::TakeOverBody() {
	flags |= dxCNodeTookBody | dxCNodeOwnBody | dxCNodeLastOne | dxCNodeOverloaded;
	dxBody* kept = owner->body;
	CarryAlone(kept);
	kept->construction_node = nullptr;
	// Null userdata marks a body that the game hasn't taken yet, which ReleaseGeom checks.
	kept->userdata = nullptr;
	kept->flags &= ~dBODY_FIXED;
	dBodyEnableInternal(kept, 1);
	Leave(kept);
}

void dxConstructionNode::CheckNearest() {
	if (!neighbours)
		return;
	// Closes the gaps in place, keeping the order. If B and C drop out of A, B, C, D, the slots
	// hold A, D, null, D, null: what follows the first null is stale. The count isn't lowered, as
	// it is the size of the allocation.
	i32 kept = 0, i = 0;
	for (; neighbours[i]; i++)
		if (neighbours[i]->owner == owner && !(neighbours[i]->flags & dxCNodeOverloaded))
			neighbours[kept++] = neighbours[i];
	if (kept < i)
		neighbours[kept] = nullptr;
}

void dxConstructionNode::ProcessJoints(dxBody* to, i32 mode) {
	for (i32 i = 0; i < joint_count; i++) {
		dxConstructionJointHandler& handler = joints[i];
		dxJoint* joint = handler.joint;
		if (!joint || !joint->world)
			continue;
		if (mode == 0) {
			// The result says how to attach the joint again; zero or less means that mode 1 passes
			// it by.
			handler.state = joint->type->rebind(joint, to, 0);
		} else if (handler.state > 0) {
			joint->type->rebind(joint, to, handler.state);
			// Makes a second call with mode 1 do nothing.
			handler.state = 0;
		}
	}
}

void dxConstructionNode::ForgetJoint(const dxJoint* joint) {
	for (i32 i = 0; i < joint_count; i++)
		if (joints[i].joint == joint)
			joints[i].joint = nullptr;
}

void dxConstructionNode::ReleaseGeom() {
	dxBody* alone = body;
	if (!alone) {
		// The parts that this one held together may fall apart.
		geom = nullptr;
		// Without a load the part breaks whatever its hit points, unless the construction is held,
		// frozen or has no body.
		SetOverLoaded(nullptr, nullptr);
		return;
	}
	// The body was copied to a local, since no member may be touched after this. Deleting first
	// also clears the geom's link, so that destroying the body can't reach the node again.
	delete this;
	// The game hasn't asked for the part's body, and now it never will.
	if (!alone->userdata)
		dBodyDestroy(alone);
}

void dxConstructionNode::Serialize(dxSerializeContext& context) {
	i32 flagWord = static_cast<i32>(flags);
	context.Int(flagWord, 1);
	flags = static_cast<u32>(flagWord);
	context.Float(body_mass, 1);
	context.Float(part_mass, 1);
	context.UInt(update_id, 1);
	context.Vector(frame_pos, 1);
	context.Matrix(frame_R, 1);
	context.Vector(load.force, 1);
	context.Vector(load.torque, 1);
	context.Float(hitpoints, 1);
	// The counts are read in the first stage because LinkLoaded sizes the arrays by them before
	// stage 3 fills these.
	context.Int(neighbour_count, 1);
	context.Int(joint_count, 1);
	context.Object(next, 2);
	context.Object(prev, 2);
	context.Object(owner, 2);
	context.Object(body, 2);
	context.Object(geom, 2);
	if (context.InStage(3))
		SerializeLinks(context);
}

void dxConstructionNode::LinkLoaded(dxSerializeContext& context) {
	// Exactly one of the two must hold: an owner and no body, or a body of its own and no owner.
	const bool alone = flags & dxCNodeOwnBody;
	if (alone != !owner || alone != (body != nullptr))
		context.Error("A part belongs neither to a construction nor to a body");
	if (geom && geom->construction_node != this)
		context.Error("The geom of a part belongs to another one");
	// No part has more links or joints than there are objects. The arrays are allocated before their contents are
	// read, so that the node is complete even if the last stage fails.
	const i32 most = context.registry->count;
	// Reckoned at the size of a joint handler for each entry, the arrays may take at most half of
	// the memory left.
	if (neighbour_count < 0 || neighbour_count > most || joint_count < 0 || joint_count > most ||
	    dWorldMemoryLeft() / (2 * sizeof(dxConstructionJointHandler)) < static_cast<size_t>(neighbour_count + joint_count)) {
		context.Error("A part of a construction has %d links and %d joints", neighbour_count, joint_count);
		// Both arrays are still null, and zero counts keep later loops away from them.
		neighbour_count = joint_count = 0;
		return;
	}
	neighbours = neighbour_count ? dWorldAllocArray<dxConstructionNode*>(neighbour_count) : nullptr;
	MakeJoints(joint_count);
}

void dxConstructionNode::SerializeLinks(dxSerializeContext& context) {
	// Entries after the first null have been moved, and may no longer exist.
	for (i32 i = 1; i < neighbour_count; i++)
		if (!neighbours[i - 1] && !context.Loading())
			neighbours[i] = nullptr;
	for (i32 i = 0; i < neighbour_count; i++)
		context.Object(neighbours[i], 3);
	// Ensures the closing null whatever was stored, as walks over the neighbours stop at nothing
	// else.
	if (context.Loading() && neighbour_count)
		neighbours[neighbour_count - 1] = nullptr;
	for (i32 i = 0; i < joint_count; i++) {
		context.Int(joints[i].state, 3);
		context.Object(joints[i].joint, 3);
	}
}

// For a node without joints only: an existing array would be lost. The handlers are constructed in
// raw memory, and the node's destructor frees that without running theirs.
void dxConstructionNode::MakeJoints(i32 count) {
	joint_count = count;
	joints = nullptr;
	if (count == 0)
		return;
	joints = static_cast<dxConstructionJointHandler*>(dWorldAlloc(sizeof(dxConstructionJointHandler) * count));
	for (i32 i = 0; i < count; i++)
		new (&joints[i]) dxConstructionJointHandler;
}

} // namespace physics
