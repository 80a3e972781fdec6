#include "game/physics/library/collision/quadtree_space.h"

#include "game/physics/library/aabb.h"
#include "game/physics/library/error.h"
#include "game/physics/library/game_hooks.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/state/state_stream.h"

#include <utility>

namespace physics {

namespace {

// 21 million blocks; a saved depth beyond it is damaged.
constexpr i32 MAX_DEPTH = 12;

i32 BlockCount(i32 depth) {
	i32 count = 0;
	for (i32 level = 0; level <= depth; level++)
		count += 1 << (2 * level);
	return count;
}

// Links the blocks below this one, taking them from the front of those that are still free.
void LinkBlocks(dxQuadTreeBlock* block, dxQuadTreeBlock* parent, i32 levels_below, dxQuadTreeBlock*& free) {
	block->Parent = parent;
	block->Children = nullptr;
	if (levels_below < 1)
		return;
	block->Children = free;
	free += 4;
	for (int i = 0; i < 4; i++)
		LinkBlocks(&block->Children[i], block, levels_below - 1, free);
}

// The children are numbered (x low, z low), (x low, z high), (x high, z low), (x high, z high).
void SetExtents(dxQuadTreeBlock* block, dReal cx, dReal cz, dReal ex, dReal ez) {
	block->MinX = cx - ex;
	block->MaxX = cx + ex;
	block->MinZ = cz - ez;
	block->MaxZ = cz + ez;
	if (!block->Children)
		return;
	dReal child_ex = ex * 0.5f;
	dReal child_ez = ez * 0.5f;
	for (int i = 0; i < 2; i++)
		for (int j = 0; j < 2; j++)
			SetExtents(&block->Children[i * 2 + j], cx - ex + child_ex + i * 2 * child_ex, cz - ez + child_ez + j * 2 * child_ez, child_ex,
			           child_ez);
}

bool Fits(const dxQuadTreeBlock* block, const dReal* aabb) {
	return block->MinX <= aabb[0] && block->MinZ <= aabb[2] && aabb[4] <= block->MaxX && aabb[6] <= block->MaxZ;
}

// The smallest block that holds the box, the root when none does. The search begins at any block.
dxQuadTreeBlock* FindBlock(dxQuadTreeBlock* block, const dReal* aabb) {
	while (block->Parent && !Fits(block, aabb))
		block = block->Parent;
	while (dxQuadTreeBlock* child = block->Children) {
		dxQuadTreeBlock* end = child + 4;
		while (child != end && !Fits(child, aabb))
			child++;
		if (child == end)
			break;
		block = child;
	}
	return block;
}

void Count(dxQuadTreeBlock* block, i32 geoms, i32 changes) {
	for (; block; block = block->Parent) {
		block->GeomCount += geoms;
		block->Dirty += changes;
	}
}

void UpdateBoxes(dxQuadTreeBlock* block) {
	block->Dirty = 0;
	AabbSetEmpty(block->aabb);
	for (int i = 0; block->Children && i < 4; i++) {
		dxQuadTreeBlock* child = &block->Children[i];
		if (!child->GeomCount)
			continue;
		if (child->Dirty)
			UpdateBoxes(child);
		AabbWiden(block->aabb, child->aabb);
	}
	for (dxGeom* geom = block->First; geom; geom = geom->next)
		if (geom->flags & GEOM_IN_SPACE)
			AabbWiden(block->aabb, geom->aabb);
}

void CollideList(dxQuadTreeBlock* block, dxGeom* geom, void* data, dNearCallback* callback) {
	for (dxGeom* other = block->First; other; other = other->next)
		if (other->HasAll(GEOM_TESTED_IN_SPACE) && other->BitsMatch(geom) && AabbOverlap(other->aabb, geom->aabb))
			callback(data, geom, other);
}

void CollideBlock(dxQuadTreeBlock* block, dxGeom* geom, void* data, dNearCallback* callback) {
	CollideList(block, geom, data, callback);
	for (int i = 0; block->Children && i < 4; i++) {
		dxQuadTreeBlock* child = &block->Children[i];
		if (child->GeomCount && AabbOverlap(child->aabb, geom->aabb))
			CollideBlock(child, geom, data, callback);
	}
}

// The geoms of this block and below that reach into the box, against another tree.
void CollideBlocks(dxQuadTreeBlock* block, dxQuadTreeBlock* other, const dReal* box, void* data, dNearCallback* callback) {
	for (dxGeom* geom = block->First; geom; geom = geom->next)
		if (geom->HasAll(GEOM_TESTED_IN_SPACE) && AabbOverlap(geom->aabb, box))
			CollideBlock(other, geom, data, callback);
	for (int i = 0; block->Children && i < 4; i++) {
		dxQuadTreeBlock* child = &block->Children[i];
		if (child->GeomCount && AabbOverlap(child->aabb, box))
			CollideBlocks(child, other, box, data, callback);
	}
}

void DrawBlock(dxQuadTreeBlock* block, int level) {
	dGameDrawAABB(block->aabb, 0xFF000000 + 256 * (255 - ((30 * level) & 0xFF)));
	for (dxGeom* geom = block->First; geom; geom = geom->next)
		geom->DebugDraw(1);
	for (int i = 0; block->Children && i < 4; i++)
		if (block->Children[i].GeomCount)
			DrawBlock(&block->Children[i], level + 1);
}

void DumpBlock(dxQuadTreeBlock* block, FILE* file, int indent, int level, int number) {
	// All dumps share the indentation, so it is looked up again after each geom.
	auto prefix = [&] { return dDumpIndent(4 * indent); };
	fprintf(file, "%sBLOCK #%d; depth %d\n", prefix(), number, level);
	fprintf(file, "%s geoms count = %d\n", prefix(), block->GeomCount);
	fprintf(file, "%s Dirty = %d\n", prefix(), block->Dirty);
	fprintf(file, "%sGeoms {\n", prefix());
	int geom_number = 0;
	for (dxGeom* geom = block->First; geom; geom = geom->next) {
		fprintf(file, "\n%s%d geom:\n", dDumpIndent(4 * (indent + 1)), geom_number++);
		geom->Dump(file, indent + 1);
	}
	fprintf(file, "\n%s}\n", prefix());
	if (!block->Children)
		return;
	fprintf(file, "%sChildrens {\n", prefix());
	for (int i = 0; i < 4; i++)
		if (block->Children[i].GeomCount || dGetSpaceDumpMode() == 1)
			DumpBlock(&block->Children[i], file, indent + 1, level + 1, i);
	fprintf(file, "\n%s}\n", prefix());
}

} // namespace

dxQuadTreeSpace::dxQuadTreeSpace(const dReal* centre, const dReal* extents, i32 levels) : dxSpace(dQuadTreeSpaceClass) {
	depth = std::clamp(levels, 0, MAX_DEPTH);
	AllocateBlocks();
	SetExtents(blocks, centre[0], centre[2], extents[0], extents[2]);
}

dxQuadTreeSpace::~dxQuadTreeSpace() {
	for (i32 i = 0; i < block_count; i++)
		while (dxGeom* geom = blocks[i].First) {
			Unlink(geom);
			Release(geom);
			if (cleanup)
				dGeomDestroy(geom);
		}
	count = 0;
	dWorldFree(blocks, block_count * sizeof(dxQuadTreeBlock));
}

void dxQuadTreeSpace::AllocateBlocks() {
	block_count = BlockCount(depth);
	blocks = dWorldAllocArray<dxQuadTreeBlock>(block_count);
	dxQuadTreeBlock* free = blocks + 1;
	LinkBlocks(blocks, nullptr, depth, free);
	for (i32 i = 0; i < block_count; i++)
		AabbSetEmpty(blocks[i].aabb);
}

void dxQuadTreeSpace::Serialize(dxSerializeContext& context) {
	context.Mark("QUAD");
	dxSpace::Serialize(context);
	context.Int(block_count, 1);
	context.Int(depth, 1);
	if (context.Loading() && context.InStage(1)) {
		i32 stored_count = std::exchange(block_count, 0);
		if (!context.Ok() || !context.CheckCount(stored_count, 67))
			return;
		if (depth < 0 || depth > MAX_DEPTH || BlockCount(depth) != stored_count) {
			context.Error("Bad block count %d in QuadSpace", stored_count);
			return;
		}
		AllocateBlocks();
	}
	for (i32 i = 0; i < block_count && context.Ok(); i++)
		SerializeBlock(blocks[i], context);
}

void dxQuadTreeSpace::SerializeBlock(dxQuadTreeBlock& block, dxSerializeContext& context) {
	context.Float(block.MinX, 1);
	context.Float(block.MaxX, 1);
	context.Float(block.MinZ, 1);
	context.Float(block.MaxZ, 1);
	context.Bounds(block.aabb, 1);
	context.Object(block.First, 2);
	// The depth alone decides how blocks are linked, so a load only tests the references.
	for (dxQuadTreeBlock* reference : {block.Parent, block.Children}) {
		i32 index = reference ? static_cast<i32>(reference - blocks) : -1;
		context.Mark("BLK", 2);
		context.Int(index, 2);
		if (index < -1 || index >= block_count)
			context.Error("Bad block index %d in QuadSpace", index);
	}
	context.Int(block.GeomCount, 1);
	context.Int(block.Dirty, 1);
}

void dxQuadTreeSpace::LinkLoaded(dxSerializeContext& context) {
	dxSpace::LinkLoaded(context);
	for (i32 i = 0; i < block_count; i++)
		blocks[i].GeomCount = 0;
	count = 0;
	for (i32 i = 0; i < block_count; i++) {
		i32 geoms = LinkLoadedList(context, blocks[i].First);
		for (dxGeom* geom = blocks[i].First; geom; geom = geom->next)
			geom->block = &blocks[i];
		Count(&blocks[i], geoms, 0);
		count += geoms;
	}
}

void dxQuadTreeSpace::ComputeAABBForced() {
	dDebug(0, "DONT CALL THIS");
}

void dxQuadTreeSpace::computeAABB() {
	if (!blocks->Dirty)
		return;
	if (!blocks->GeomCount) {
		AabbSetEmpty(aabb);
		return;
	}
	UpdateGeoms(blocks);
	UpdateBoxes(blocks);
	std::copy_n(blocks->aabb, 8, aabb);
}

// Moves every geom that changed to the block that its new box asks for.
void dxQuadTreeSpace::UpdateGeoms(dxQuadTreeBlock* block) {
	for (int i = 0; block->Children && i < 4; i++)
		if (block->Children[i].GeomCount && block->Children[i].Dirty)
			UpdateGeoms(&block->Children[i]);
	for (dxGeom *geom = block->First, *next; geom; geom = next) {
		next = geom->next;
		if (!(geom->flags & (GEOM_DIRTY | GEOM_AABB_BAD)))
			continue;
		if (dGeomIsSpace(geom))
			static_cast<dxSpace*>(geom)->cleanGeoms();
		geom->RefreshAABB();
		geom->flags &= ~GEOM_DIRTY;
		dxQuadTreeBlock* target = FindBlock(block, geom->aabb);
		if (target == block) {
			Count(block, 0, 1);
			continue;
		}
		Unlink(geom);
		Count(block, -1, 1);
		Enter(geom, target);
	}
}

void dxQuadTreeSpace::Enter(dxGeom* geom, dxQuadTreeBlock* block) {
	LinkAt(block->First, geom);
	geom->block = block;
	Count(block, 1, 1);
}

void dxQuadTreeSpace::add(dxGeom* geom) {
	geom->flags |= GEOM_DIRTY | GEOM_AABB_BAD;
	geom->parent_space = this;
	Enter(geom, FindBlock(blocks, geom->aabb));
	count++;
	dGeomMoved(this);
}

void dxQuadTreeSpace::remove(dxGeom* geom) {
	Unlink(geom);
	Count(geom->block, -1, 1);
	Release(geom);
	count--;
	dGeomMoved(this);
}

void dxQuadTreeSpace::dirty(dxGeom* geom) {
	Count(geom->block, 0, 1);
}

void dxQuadTreeSpace::cleanGeoms() {
	if (!(flags & GEOM_DIRTY))
		return;
	lock_count++;
	computeAABB();
	flags &= ~GEOM_AABB_BAD;
	MarkClean();
	lock_count--;
}

void dxQuadTreeSpace::collide(void*, dNearCallback*) {
	dDebug(0, "Dont call this");
}

void dxQuadTreeSpace::collide2(void* data, dxGeom* geom, dNearCallback* callback) {
	lock_count++;
	cleanGeoms();
	geom->RefreshAABB();
	if (geom->parent_space == this && geom->flags & GEOM_IN_SPACE) {
		CollideBlock(geom->block, geom, data, callback);
		for (dxQuadTreeBlock* block = geom->block->Parent; block; block = block->Parent)
			CollideList(block, geom, data, callback);
	} else {
		CollideBlock(blocks, geom, data, callback);
	}
	lock_count--;
}

void dxQuadTreeSpace::CollideTree(dxQuadTreeSpace* other, void* data, dNearCallback* callback) {
	cleanGeoms();
	other->cleanGeoms();
	if (!AabbOverlap(aabb, other->aabb))
		return;
	dBounds common;
	for (int i = 0; i < 4; i++) {
		common[i] = std::max(aabb[i], other->aabb[i]);
		common[4 + i] = std::min(aabb[4 + i], other->aabb[4 + i]);
	}
	lock_count++;
	other->lock_count++;
	CollideBlocks(blocks, other->blocks, common, data, callback);
	other->lock_count--;
	lock_count--;
}

const char* dxQuadTreeSpace::GetStatus() const {
	static char text[64];
	snprintf(text, sizeof text, "c:%d d:%d m:%d %s", count, depth, MemorySize(), StateWord());
	return text;
}

void dxQuadTreeSpace::DebugDraw(int level) {
	dGameDrawAABB(aabb, 0xFF000000 + (255 - ((30 * level) & 0xFF)));
	DrawBlock(blocks, 1);
}

void dxQuadTreeSpace::Dump(FILE* file, int indent) {
	dxSpace::Dump(file, indent);
	const char* prefix = dDumpIndent(4 * indent);
	fprintf(file, "%s TYPE QUADTREE\n", prefix);
	fprintf(file, "%s block count = %d\n", prefix, block_count);
	fprintf(file, "%s full depth = %d\n", prefix, depth);
	fprintf(file, "%s{\n", prefix);
	DumpBlock(blocks, file, indent + 1, 0, -1);
	fprintf(file, "\n%s}\n", dDumpIndent(4 * indent));
}

dxSpace* dQuadTreeSpaceCreate(dxSpace* parent, const dReal* centre, const dReal* extents, i32 depth) {
	dxSpace* space = new dxQuadTreeSpace(centre, extents, depth);
	if (parent)
		parent->add(space);
	return space;
}

} // namespace physics
