// The world boxes of all entities that stand in rooms, packed so that traces can test four at a time. Asking the entities
// themselves would make a trace through a full room many times slower.
#pragma once

#include "engine/math/box.h"
#include "engine/math/four_floats.h"

class CEntity;

// Boxes of entities that stand in the same room.
struct TBoxBlock {
	static constexpr i32 CAPACITY = 32;

	bool IsKnown(i32 i) const { return min[0][i / 4][i % 4] != EVERYWHERE.min.x; }
	BBox GetBox(i32 i) const;
	u32 GetType(i32 i) const { return u32(types[i / 4][i % 4]); }
	f32 GetReach(i32 i) const { return reach[i / 4][i % 4]; }
	void Set(i32 i, const BBox& box, u32 type, f32 reach);
	// Returns the entity's number in this block.
	i32 Add(CEntity* entity, const BBox& box, u32 type, f32 reach);
	// A bit for each entity whose box overlaps the given one or is unknown.
	u32 FindOverlapping(const BBox& box) const;
	// How many groups of four are in use.
	i32 CountFours() const { return (count + 3) / 4; }

	// An entity whose place is unknown counts as being everywhere.
	Float4 min[3][CAPACITY / 4], max[3][CAPACITY / 4];
	Int4 types[CAPACITY / 4];   // 0 for entities that are hidden or not solid
	Float4 reach[CAPACITY / 4]; // how far outside its box a trace may hit the entity
	CEntity* entities[CAPACITY];
	i32 count = 0;
	i32 next; // the room's next block, or -1
	// The corners of the boxes around all entities, and around those that are solid and visible.
	Float4 allMin, allMax, countedMin, countedMax;
	bool isCurrent = false; // whether those four are up to date
};

class CEntityBoxes {
public:
	CEntityBoxes() { Reset(); }

	// Removes all entities.
	void Reset();
	void Add(CEntity& entity, i32 room);
	void Remove(CEntity& entity, i32 room);
	// Moves neighbours into the same block, so that traces can skip most blocks as a whole.
	void Sort(i32 room);
	// Updates the entity's box. An entity without a valid world box may be anywhere. Use CEntity::RenewTraceBox instead.
	void Renew(CEntity& entity);
	// The boxes around all entities of the room, and around those that are solid and visible.
	void GetBounds(i32 room, BBox& all, BBox& counted);

	// Calls visit(block) for each block of the room.
	template <class Visit>
	void Walk(i32 room, Visit visit) const {
		for (i32 i = m_First[room]; i != -1; i = m_Blocks[i].next) {
			visit(m_Blocks[i]);
		}
	}

private:
	// In each room at most the first block isn't full.
	TBoxBlock m_Blocks[MAX_ENTITIES / TBoxBlock::CAPACITY + MAX_ROOMS] = {};
	i32 m_First[MAX_ROOMS];
	i32 m_nFree;
};
