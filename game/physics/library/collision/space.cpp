#include "game/physics/library/collision/space.h"

#include "game/physics/library/aabb.h"
#include "game/physics/library/collision/quadtree_space.h"
#include "game/physics/library/error.h"
#include "game/physics/library/game_hooks.h"
#include "game/physics/library/state/state_stream.h"

#include <utility>

namespace physics {

namespace {

i32 dump_mode = 0;

// Every child of one space, as far as it is collided there, against the other space.
void CollideChildren(dxSpace* children, dxSpace* with, void* data, dNearCallback* callback) {
	for (dxGeom* geom = children->first; geom; geom = geom->next)
		if (geom->HasAll(GEOM_TESTED_IN_SPACE))
			with->collide2(data, geom, callback);
}

void CollideSpaces(dxSpace* s1, dxSpace* s2, void* data, dNearCallback* callback) {
	if (s1 == s2) {
		s1->collide(data, callback);
		return;
	}
	if (!s1->count || !s2->count)
		return;
	bool tree1 = s1->type == dQuadTreeSpaceClass;
	bool tree2 = s2->type == dQuadTreeSpaceClass;
	if (tree1 && tree2) {
		auto* first = static_cast<dxQuadTreeSpace*>(s1);
		auto* second = static_cast<dxQuadTreeSpace*>(s2);
		if (s1->count >= s2->count)
			std::swap(first, second);
		first->CollideTree(second, data, callback);
	} else if (tree1 || (!tree2 && s1->count >= s2->count)) {
		CollideChildren(s2, s1, data, callback);
	} else {
		CollideChildren(s1, s2, data, callback);
	}
}

} // namespace

dxSpace::dxSpace(i32 class_number) : dxGeom(false) {
	type = class_number;
	flags |= GEOM_SPACE | GEOM_GROUP;
}

dxSpace::~dxSpace() {
	// A child may refuse to be destroyed; it must not point at this space afterwards.
	while (dxGeom* geom = first) {
		Unlink(geom);
		Release(geom);
		if (cleanup)
			dGeomDestroy(geom);
	}
}

void dxSpace::LinkAt(dxGeom*& head, dxGeom* geom) {
	geom->next = head;
	geom->tome = &head;
	if (head)
		head->tome = &geom->next;
	head = geom;
}

void dxSpace::Unlink(dxGeom* geom) {
	if (geom->next)
		geom->next->tome = geom->tome;
	if (geom->tome)
		*geom->tome = geom->next;
}

void dxSpace::Release(dxGeom* geom) {
	geom->next = nullptr;
	geom->tome = nullptr;
	geom->block = nullptr;
	geom->parent_space = nullptr;
}

void dxSpace::Serialize(dxSerializeContext& context) {
	dxGeom::Serialize(context);
	context.Object(next_candidate, 2);
	context.Int(count, 1);
	context.Int(cleanup, 1);
	context.Int(lock_count, 1);
	context.Object(first, 2);
}

i32 dxSpace::LinkLoadedList(dxSerializeContext& context, dxGeom*& head) {
	i32 length = 0;
	for (dxGeom** link = &head; *link; link = &(*link)->next) {
		// If a geom already has its back link, it is in two lists, or the list is circular.
		if ((*link)->parent_space != this || (*link)->tome) {
			context.Error("Inconsistent geom list in %s", GetName());
			*link = nullptr;
			break;
		}
		(*link)->tome = link;
		length++;
	}
	return length;
}

void dxSpace::ComputeAABBForced() {
	AabbSetEmpty(aabb);
	for (dxGeom* geom = first; geom; geom = geom->next)
		if (geom->flags & GEOM_IN_SPACE) {
			geom->ComputeAABBForced();
			geom->flags &= ~GEOM_AABB_BAD;
			AabbWiden(aabb, geom->aabb);
		}
}

void dxSpace::computeAABB() {
	AabbSetEmpty(aabb);
	for (dxGeom* geom = first; geom; geom = geom->next)
		if (geom->flags & GEOM_IN_SPACE) {
			geom->RefreshAABB();
			AabbWiden(aabb, geom->aabb);
		}
}

void dxSpace::Dump(FILE* file, int indent) {
	const char* prefix = dDumpIndent(4 * indent);
	fprintf(file, "%s======================\n", prefix);
	fprintf(file, "%sSPACE %p\n", prefix, static_cast<void*>(this));
	fprintf(file, "%s info string = '%s'\n", prefix, GetStatus());
	fprintf(file, "%s geoms count = %d\n", prefix, count);
	dxGeom::Dump(file, indent);
}

void dxSpace::DebugDraw(int depth) {
	u32 shade = 255 - ((30 * depth) & 0xFF);
	if (!data)
		dGameDrawAABB(aabb, 0xFFFFFFFF);
	else
		dGameDrawAABB(aabb, HasAll(GEOM_TESTED_IN_SPACE) ? 0xFF000000 + shade : 0xFF000060);
	for (dxGeom* geom = first; geom; geom = geom->next)
		geom->DebugDraw(depth + 1);
}

void dxSpace::ConstructionRequest(const dConstructionRequest& request) {
	for (dxGeom* geom = first; geom; geom = geom->next)
		geom->ConstructionRequest(request);
	dxGeom::ConstructionRequest(request);
}

void dxSpace::SetConstructionNode(dxConstructionNode* node) {
	for (dxGeom* geom = first; geom; geom = geom->next)
		geom->SetConstructionNode(node);
	construction_node = node;
}

void dxSpace::UpdateCollideMask() {
	for (dxGeom* geom = first; geom; geom = geom->next) {
		geom->category_bits = category_bits;
		geom->collide_bits = collide_bits;
		geom->UpdateCollideMask();
	}
}

void dxSpace::add(dxGeom* geom) {
	geom->parent_space = this;
	LinkAt(first, geom);
	count++;
	geom->flags |= GEOM_DIRTY | GEOM_AABB_BAD;
	dGeomMoved(this);
}

void dxSpace::remove(dxGeom* geom) {
	Unlink(geom);
	Release(geom);
	count--;
	dGeomMoved(this);
}

void dxSpace::dirty(dxGeom* geom) {
	Unlink(geom);
	LinkAt(first, geom);
}

const char* dxSpace::GetStatus() const {
	static char text[64];
	snprintf(text, sizeof text, "c:%d m:%d %s", count, MemorySize(), StateWord());
	return text;
}

void dSpaceDestroy(dxSpace* space) {
	dGeomDestroy(space);
}

void dSpaceAdd(dxSpace* space, dxGeom* geom) {
	space->add(geom);
}

void dSpaceRemove(dxSpace* space, dxGeom* geom) {
	space->remove(geom);
}

bool dSpaceQuery(dxSpace* space, dxGeom* geom) {
	return geom->parent_space == space;
}

i32 dSpaceGetNumGeoms(dxSpace* space) {
	return space->count;
}

void dSpaceSetCleanup(dxSpace* space, i32 cleanup) {
	space->cleanup = cleanup != 0;
}

i32 dSpaceGetCleanup(dxSpace* space) {
	return space->cleanup;
}

void dSpaceClean(dxSpace* space) {
	space->cleanGeoms();
}

void dSpaceSetSelfCollide(dxSpace* space, i32 on) {
	if (on)
		space->flags |= GEOM_SELF_COLLIDE;
	else
		space->flags &= ~GEOM_SELF_COLLIDE;
}

void dSpaceSetUserClassWhole(dxSpace* space) {
	space->flags |= SPACE_USER_CLASS_WHOLE;
}

void dSpaceSetUserClassFirst(dxSpace* space) {
	space->flags |= SPACE_USER_CLASS_FIRST;
}

const char* dSpaceGetStatus(dxSpace* space) {
	return space->GetStatus();
}

i32 dSetSpaceDumpMode(i32 mode) {
	return std::exchange(dump_mode, mode);
}

i32 dGetSpaceDumpMode() {
	return dump_mode;
}

void dSpaceCollide2(dxGeom* geom1, dxGeom* geom2, void* data, dNearCallback* callback) {
	bool space1 = dGeomIsSpace(geom1);
	bool space2 = dGeomIsSpace(geom2);
	if (space1 && space2)
		CollideSpaces(static_cast<dxSpace*>(geom1), static_cast<dxSpace*>(geom2), data, callback);
	else if (space1)
		static_cast<dxSpace*>(geom1)->collide2(data, geom2, callback);
	else if (space2)
		static_cast<dxSpace*>(geom2)->collide2(data, geom1, callback);
	else if (geom1->BitsMatch(geom2) && AabbOverlap(geom1->aabb, geom2->aabb))
		callback(data, geom1, geom2);
}

} // namespace physics
