// A space over a fixed tree of rectangles in the horizontal plane. Each geom belongs to the smallest rectangle that
// contains it, so it is only compared with its surroundings. Geoms outside the tree belong to the root.
#pragma once

#include "game/physics/library/collision/space.h"

namespace physics {

struct dxQuadTreeBlock {
	dReal MinX, MaxX;
	dReal MinZ, MaxZ;
	// Encloses the block's geoms and the blocks below it, except for members of the active ring.
	dBounds aabb;
	dxGeom* First;
	dxQuadTreeBlock* Parent;
	// The first of four, or null.
	dxQuadTreeBlock* Children;
	// Geoms in this block and below.
	i32 GeomCount;
	// Changes in this block and below since its box was computed.
	i32 Dirty;
};

struct dxQuadTreeSpace : dxSpace {
	// The root comes first, and each group of four children before the groups below them.
	dxQuadTreeBlock* blocks = nullptr;
	i32 block_count = 0;
	i32 depth = 0;

	dxQuadTreeSpace(const dReal* centre, const dReal* extents, i32 depth);
	explicit dxQuadTreeSpace(dForLoading) : dxSpace(dQuadTreeSpaceClass) {}
	~dxQuadTreeSpace() override;

	void Serialize(dxSerializeContext& context) override;
	void LinkLoaded(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxQuadTreeSpace"; }
	void ComputeAABBForced() override;
	void computeAABB() override;
	void Dump(FILE* file, int indent) override;
	void DebugDraw(int depth) override;
	void add(dxGeom* geom) override;
	void remove(dxGeom* geom) override;
	void dirty(dxGeom* geom) override;
	i32 MemorySize() const override { return 176 + 80 * block_count; }
	const char* GetStatus() const override;
	void cleanGeoms() override;
	void collide(void* data, dNearCallback* callback) override;
	void collide2(void* data, dxGeom* geom, dNearCallback* callback) override;
	// The pairs between the geoms of this space and of the other.
	void CollideTree(dxQuadTreeSpace* other, void* data, dNearCallback* callback);

private:
	void AllocateBlocks();
	void SerializeBlock(dxQuadTreeBlock& block, dxSerializeContext& context);
	void UpdateGeoms(dxQuadTreeBlock* block);
	static void Enter(dxGeom* geom, dxQuadTreeBlock* block);
};

// The extents are half sizes; those in y bound nothing. Depth 0 makes a single block.
dxSpace* dQuadTreeSpaceCreate(dxSpace* parent, const dReal* centre, const dReal* extents, i32 depth);

} // namespace physics
