/*
 * Keeps the lists of parts in a construction, the construction's lifetime and saved state, and the
 * functions through which a game builds constructions and hears about them.
 * dConstructionCreateNode takes a record from the pool and ties it to a body;
 * dBodyConstructionAddPart then hangs a node on each geom and puts it in current_list. Frames,
 * links and joints are set through geom->construction_node, so the part has to be added first.
 * Hits go to the node's SetOverLoaded, and dGeomPollConstructionEvent later reports the outcome
 * and deletes a node that has broken off.
 */
#include "game/physics/library/constructions/construction.h"

#include <cmath>
#include <cstdio>
#include <utility>

#include "game/physics/library/aabb.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/error.h"
#include "game/physics/library/game_hooks.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/world.h"

namespace physics {

// The conditional yields the pointer that must name the new node: the old head's prev, or tail
// when the list was empty. The node's links are overwritten, so it must not be in a list already.
void dxConstructionList::AddFirst(dxConstructionNode* node) {
	node->prev = nullptr;
	node->next = head;
	(head ? head->prev : tail) = node;
	head = node;
}

void dxConstructionList::AddLast(dxConstructionNode* node) {
	node->next = nullptr;
	node->prev = tail;
	(tail ? tail->next : head) = node;
	tail = node;
}

// Keeping ground parts in front means that the head alone tells whether there is one, which
// dBodyFixIfGrounded relies on.
void dxConstructionList::AddSort(dxConstructionNode* node) {
	if (node->flags & dxCNodeGround)
		AddFirst(node);
	else
		AddLast(node);
}

// The node must be in this very list: without a prev or next it is taken for the head or tail, and
// that pointer is overwritten. The links are cleared, so a loop that deletes must read next
// beforehand.
void dxConstructionList::Del(dxConstructionNode* node) {
	(node->prev ? node->prev->next : head) = node->next;
	(node->next ? node->next->prev : tail) = node->prev;
	node->next = node->prev = nullptr;
}

dxConstructionNode* dxConstructionList::Pop() {
	dxConstructionNode* node = head;
	if (node)
		Del(node);
	return node;
}

void dxConstructionList::Swap(dxConstructionList& other) {
	std::swap(head, other.head);
	std::swap(tail, other.tail);
}

// With A, B in the other list and C, D in this one, the result is A, B, C, D. The other list is
// emptied at the end, so that no node is reachable from two lists. It must not be this list
// itself.
void dxConstructionList::Concatenate(dxConstructionList& other) {
	if (other.Empty())
		return;
	other.tail->next = head;
	(head ? head->prev : tail) = other.tail;
	head = other.head;
	other = {};
}

// Only marks the nodes and leaves their owner as it is. While the mark is set, SetOverLoaded turns
// loads away.
void dxConstructionList::ChangeOwner() {
	for (dxConstructionNode* node = head; node; node = node->next)
		node->flags |= dxCNodeSplit;
}

void dxConstructionList::CheckNearest() {
	for (dxConstructionNode* node = head; node; node = node->next)
		node->CheckNearest();
}

void dxConstructionList::ProcessJoints(dxBody* body, i32 mode) {
	for (dxConstructionNode* node = head; node; node = node->next)
		node->ProcessJoints(body, mode);
}

dxConstruction::dxConstruction(i32 index) : dxSerializable(true), flags(dxCClaimed), index(index), space(this, index) {
	// As in ODE, a space with cleanup off doesn't destroy its geoms when it goes.
	space.cleanup = 0;
	space.flags |= GEOM_OWNED;
}

// Nodes don't unlink themselves when deleted, so each is popped first. The body goes too, unless
// dConstructionReleaseBody has already cleared the pointer.
dxConstruction::~dxConstruction() {
	for (dxConstructionList* list : {&current_list, &update_list, &overloaded_list, &queue})
		while (dxConstructionNode* node = list->Pop())
			delete node;
	if (body)
		dBodyDestroy(body);
}

// Without a body the answer is yes at once, even if nodes remain. Otherwise the first call that
// finds no nodes notes the frame, and a later frame is needed: emptied in frame 7, it is over from
// frame 8 on, provided that the body has no userdata.
bool dxConstruction::IsOver() {
	if (!body || !HasNoNodes())
		return !body;
	const i32 frame = body->world->last_frame;
	if (empty_since == NOT_EMPTY)
		empty_since = frame;
	return !body->userdata && frame != empty_since;
}

const char* dxConstruction::GetName() const {
	// Shared by all constructions, so a returned name lasts only until the next call. The number
	// behind the "$" is what dConstructionForName reads back.
	static char name[32];
	snprintf(name, sizeof name, "dxConstruction$%d", index);
	return name;
}

void dxConstruction::Serialize(dxSerializeContext& context) {
	context.Object(next, 2);
	context.Object(body, 2);
	context.Mass(mass, 1);
	// The flags pass through a signed copy that is written back, so the same lines serve saving
	// and loading.
	i32 flagWord = static_cast<i32>(flags);
	context.Int(flagWord, 1);
	flags = static_cast<u32>(flagWord);
	for (dxConstructionList* list : {&current_list, &update_list, &overloaded_list, &queue}) {
		context.Object(list->head, 2);
		context.Object(list->tail, 2);
	}
	context.UInt(update_id, 1);
}

void dxConstruction::LinkLoaded(dxSerializeContext& context) {
	if (body && body->construction_node != this)
		context.Error("Construction %d carries a body of another one", index);
	flags &= ~dxCJointsDetached;
	for (const dxConstructionList* list : {&current_list, &update_list, &overloaded_list, &queue}) {
		const dxConstructionNode* before = nullptr;
		const dxConstructionNode* node = list->head;
		// Each node names the one before it, so a walk that finds all of them right can't run in a circle.
		while (node && node->prev == before && node->owner == this) {
			before = node;
			node = node->next;
		}
		// A sound walk ends at null with the stored tail as its last node. For an empty list both
		// are null.
		if (node || list->tail != before)
			context.Error("A list of construction %d is broken", index);
	}
}

dxSpace* dConstructionCreateNode(dxWorld* world, dxBody* body, dxSpace* parent) {
	if (!world->construction_manager)
		world->construction_manager = new dxConstructionManager;
	// When the pool is exhausted, the body and the manager's list are left untouched.
	dxConstruction* construction = dConstructionPoolTake(parent);
	if (!construction)
		return nullptr;
	construction->next = world->construction_manager->common;
	world->construction_manager->common = construction;
	construction->body = body;
	body->construction_node = construction;
	return &construction->space;
}

void dBodyConstructionAddPart(dxBody* body, dxGeom* geom, u32 flags, dReal mass, dReal hitpoints) {
	dxConstruction* construction = body->construction_node;
	auto* node = new dxConstructionNode;
	geom->SetConstructionNode(node);
	node->owner = construction;
	node->geom = geom;
	// The other flags are the node's internal state, which a caller must not set.
	node->flags = flags & (dxCNodeGround | dxCNodeGradual);
	node->part_mass = mass;
	// The mass of the body that the part gets when it breaks off alone: a part of mass 16 becomes
	// a body of mass 4.
	node->body_mass = std::sqrt(mass);
	node->hitpoints = hitpoints;
	construction->current_list.AddSort(node);
}

void dGeomSetConstructionFrame(dxGeom* geom, const dReal* position, const dReal* rotation) {
	dCopy4(geom->construction_node->frame_pos, position);
	dCopy12(geom->construction_node->frame_R, rotation);
}

// Starts from the geom's own pose, not the body's. With frame_pos (1, 0, 0) and an unrotated geom
// at (5, 0, 0) the position is (6, 0, 0).
void dGeomGetConstructionFrame(dxGeom* geom, dReal* position, dReal* rotation) {
	const dxConstructionNode* node = geom->construction_node;
	dMultiply0_331(position, geom->R, node->frame_pos);
	// The product fills three components, and the loop below adds to four.
	position[3] = 0;
	for (i32 i = 0; i < 4; i++)
		position[i] += geom->pos[i];
	dMultiply0_333(rotation, geom->R, node->frame_R);
	rotation[3] = rotation[7] = rotation[11] = 0;
}

// Links run one way, from this part to the others, so each side needs its own call. Geoms without
// a node or in another construction are skipped; all parts should therefore be added before they
// are linked.
void dGeomConstructionSetLinks(dxGeom* geom, dxGeom* const* linked, i32 n) {
	dxConstructionNode* node = geom->construction_node;
	if (node->neighbours)
		dWorldFree(node->neighbours, sizeof(dxConstructionNode*) * node->neighbour_count);
	// One slot more than there are links leaves room for the closing null. The count stays that of
	// the slots even if links are skipped, because freeing the array needs its size.
	node->neighbour_count = n + 1;
	node->neighbours = dWorldAllocArray<dxConstructionNode*>(n + 1);
	i32 count = 0;
	for (i32 i = 0; i < n; i++) {
		dxConstructionNode* other = linked[i]->construction_node;
		if (other && other->owner == node->owner)
			node->neighbours[count++] = other;
	}
}

void dGeomConstructionRegisterJoints(dxGeom* geom, dxJoint* const* joints, i32 n) {
	dxConstructionNode* node = geom->construction_node;
	// MakeJoints overwrites the pointer without freeing an earlier array.
	if (node->joints)
		dDebug(0, "Joints of construction node already registred");
	node->MakeJoints(n);
	for (i32 i = 0; i < n; i++) {
		node->joints[i].joint = joints[i];
		joints[i]->flags |= dJOINT_INCONSTRUCTION;
	}
}

// The hold is a single flag for the whole construction, not a count: one release ends it, however
// many parts asked for it.
void dGeomSetConstructionGround(dxGeom* geom, i32 hold) {
	dxConstructionNode* node = geom->construction_node;
	if (!node || !node->owner)
		return;
	if (hold)
		node->owner->flags |= dxCHold;
	else
		node->owner->flags &= ~dxCHold;
}

bool dGeomConstructionCanBreak(dxGeom* geom) {
	const dxConstructionNode* node = geom->construction_node;
	return !node || !node->owner || !(node->owner->flags & dxCHold);
}

// True as soon as the part is marked, before the update breaks it off, and false again once
// polling has deleted the node.
bool dGeomConstructionIsBroken(dxGeom* geom) {
	return geom->construction_node && (geom->construction_node->flags & dxCNodeOverloaded);
}

u32 dGeomGetConstructionState(dxGeom* geom) {
	return geom->construction_node->flags & (dxCNodeGround | dxCNodeGradual);
}

void dGeomConstructionHit(dxGeom* geom, const dxConstructionLoad* load) {
	if (geom->construction_node)
		geom->construction_node->SetOverLoaded(nullptr, load);
}

dConstructionEvent dGeomPollConstructionEvent(dxGeom* geom, dxBody** body, dxSpace** space) {
	dxConstructionNode* node = geom->construction_node;
	if (!node)
		return dConstructionNothing;
	// Has to be tested first, as such a node has no owner, and everything further down goes
	// through the owner.
	if (node->flags & dxCNodeOwnBody) {
		*body = node->body;
		dConstructionEvent event = dConstructionBroke;
		// A part that took over the body also carries dxCNodeLastOne, so this test must come
		// before that one.
		if (node->flags & dxCNodeTookBody)
			event = dConstructionTookBody;
		else if (node->flags & dxCNodeLastOne)
			event = dConstructionBrokeLast;
		// The node only lived on to deliver this event. From here on the geom is an ordinary one.
		delete node;
		geom->construction_node = nullptr;
		return event;
	}
	*space = &node->owner->space;
	if (node->flags & dxCNodeMoved) {
		*body = node->owner->body;
		// The move also covers a pending recentring, which is not reported separately.
		node->flags &= ~(dxCNodeMoved | dxCNodeRecentred);
		return dConstructionMoved;
	}
	const bool recentred = node->flags & dxCNodeRecentred;
	node->flags &= ~dxCNodeRecentred;
	// Comes back at each poll until the body has userdata, and takes precedence over a recentring.
	if (node->owner->body && !node->owner->body->userdata)
		return dConstructionNewBody;
	return recentred ? dConstructionRecentred : dConstructionNothing;
}

void dBodyFixIfGrounded(dxBody* body) {
	const dxConstruction* construction = body->construction_node;
	const dxConstructionNode* first = construction ? construction->current_list.head : nullptr;
	if (!first || !(first->flags & dxCNodeGround))
		return;
	dBodyDisable(body);
	body->flags |= dBODY_FIXED;
}

dxSpace* dBodyGetConstructionParams(dxBody* body) {
	return body->construction_node ? &body->construction_node->space : nullptr;
}

// With the body gone, IsOver holds at the next update and the record is freed. The destructor then
// finds no body to destroy a second time.
void dConstructionReleaseBody(dxConstruction* construction) {
	construction->body = nullptr;
	construction->space.data = nullptr;
}

void dConstructionForgetBody(const dxBody* body) {
	// A part that breaks off becomes the active geom of its body.
	dxConstructionNode* node = body->active_geom ? body->active_geom->construction_node : nullptr;
	// Parts still in a construction have a null body and are left alone.
	if (node && node->body == body)
		delete node;
}

void dWorldDebugDrawConstructions(dxWorld* world) {
	if (!world->construction_manager)
		return;
	for (const dxConstruction* c = world->construction_manager->common; c; c = c->next) {
		for (const dxConstructionNode* node = c->body ? c->current_list.head : nullptr; node; node = node->next) {
			if (!node->geom)
				continue;
			dVector4 here, there;
			dAABBGetCenter(node->geom->aabb, here);
			for (dxConstructionNode** link = node->neighbours; link && *link; link++) {
				if (!(*link)->geom)
					continue;
				dAABBGetCenter((*link)->geom->aabb, there);
				dGameDrawLine(there, here, 0xFFFFFFFF);
			}
			dGameDrawText(here, "%f", static_cast<double>(node->hitpoints));
		}
	}
}

} // namespace physics
