// Spaces: geoms that hold other geoms, other spaces among them, and find those that may touch.
#pragma once

#include "game/physics/library/collision/collision.h"

namespace physics {

class PackedBoxes;

struct dxSpace : dxGeom {
	i32 count = 0;
	// The child list of a simple space. Children that moved stand at its head.
	dxGeom* first = nullptr;
	// Whether the children are destroyed with the space.
	i32 cleanup = 1;
	i32 lock_count = 0;

	explicit dxSpace(i32 class_number);
	~dxSpace() override;

	void Serialize(dxSerializeContext& context) override;
	dObjectType GetType() const override { return dTypeSpace; }
	void ComputeAABBForced() override;
	void computeAABB() override;
	void Dump(FILE* file, int indent) override;
	void DebugDraw(int depth) override;
	void ConstructionRequest(const dConstructionRequest& request) override;
	void SetConstructionNode(dxConstructionNode* node) override;
	void UpdateCollideMask() override;

	// The geom must be in no other space, and only leave the space that it is in.
	virtual void add(dxGeom* geom);
	virtual void remove(dxGeom* geom);
	// A child moved.
	virtual void dirty(dxGeom* geom);
	// The size that status texts name, the same on every machine.
	virtual i32 MemorySize() const { return 160; }
	// One line of numbers, valid until the next call.
	virtual const char* GetStatus() const;
	// Brings the boxes of the children that moved up to date.
	virtual void cleanGeoms() = 0;
	// Every pair of children that may touch.
	virtual void collide(void* data, dNearCallback* callback) = 0;
	// Every child that may touch the geom.
	virtual void collide2(void* data, dxGeom* geom, dNearCallback* callback) = 0;

protected:
	// Child lists: new children come first.
	static void LinkAt(dxGeom*& head, dxGeom* geom);
	static void Unlink(dxGeom* geom);
	// Takes the geom out of the space's care, without telling anybody.
	static void Release(dxGeom* geom);
	// A space inside another stays dirty until that one has looked at it too.
	void MarkClean() {
		if (!parent_space)
			flags &= ~GEOM_DIRTY;
	}
	// Sets the back links of a loaded list and returns its length. A damaged list is cut before its first bad member.
	i32 LinkLoadedList(dxSerializeContext& context, dxGeom*& head);
	const char* StateWord() const { return HasAll(GEOM_TESTED_IN_SPACE) ? "enabled" : "disabled"; }
};

// Keeps its children in one list and compares each with each.
struct dxSimpleSpace : dxSpace {
	// The breakable construction that the space is part of, and its number in the pool.
	dxConstruction* construction = nullptr;
	i32 construction_number = -1;
	// The boxes of all children. Only set during a collision pass, and only for many.
	const PackedBoxes* packed = nullptr;

	dxSimpleSpace() : dxSpace(dSimpleSpaceClass) {}
	explicit dxSimpleSpace(dForLoading) : dxSimpleSpace() {}
	dxSimpleSpace(dxConstruction* owner, i32 number) : dxSimpleSpace() {
		construction = owner;
		construction_number = number;
	}

	void Serialize(dxSerializeContext& context) override;
	void LinkLoaded(dxSerializeContext& context) override;
	const char* GetName() const override;
	void Dump(FILE* file, int indent) override;
	void cleanGeoms() override;
	void collide(void* data, dNearCallback* callback) override;
	void collide2(void* data, dxGeom* geom, dNearCallback* callback) override;
};

// Spaces are made inside a parent space or, with null, outside of any.
dxSpace* dSimpleSpaceCreate(dxSpace* parent);
void dSpaceDestroy(dxSpace* space);
void dSpaceAdd(dxSpace* space, dxGeom* geom);
void dSpaceRemove(dxSpace* space, dxGeom* geom);
bool dSpaceQuery(dxSpace* space, dxGeom* geom);
i32 dSpaceGetNumGeoms(dxSpace* space);
void dSpaceSetCleanup(dxSpace* space, i32 cleanup);
i32 dSpaceGetCleanup(dxSpace* space);
void dSpaceClean(dxSpace* space);
void dSpaceSetSelfCollide(dxSpace* space, i32 on);
// User classes then judge the space's whole box once, and meet all of its children. For the parts of a ragdoll.
void dSpaceSetUserClassWhole(dxSpace* space);
// A user class closes its query before its geom meets the children, because these open their own. For ragdolls.
void dSpaceSetUserClassFirst(dxSpace* space);
const char* dSpaceGetStatus(dxSpace* space);
// With 1, dumps also show the empty blocks of quad-tree spaces. Returns the previous mode.
i32 dSetSpaceDumpMode(i32 mode);
i32 dGetSpaceDumpMode();

// Hands the pairs of two geoms or spaces that may touch to the callback; for one space twice, the pairs inside it.
void dSpaceCollide2(dxGeom* geom1, dxGeom* geom2, void* data, dNearCallback* callback);

} // namespace physics
