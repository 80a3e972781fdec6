// The world boxes of all entities that stand in rooms, packed so that traces look at four at a time. To ask the entities
// themselves would cost a trace through a full room many times as much.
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
	// Answers the entity's number here.
	i32 Add(CEntity* entity, const BBox& box, u32 type, f32 reach);
	// A bit for each entity whose box overlaps the given one, or isn't known.
	u32 FindOverlapping(const BBox& box) const;
	// How many fours are in use.
	i32 CountFours() const { return (count + 3) / 4; }

	// An entity whose place isn't known is everywhere.
	Float4 min[3][CAPACITY / 4], max[3][CAPACITY / 4];
	Int4 types[CAPACITY / 4];   // 0 for those that are hidden or not solid
	Float4 reach[CAPACITY / 4]; // how far outside of its box a trace may hit the entity
	CEntity* entities[CAPACITY];
	i32 count = 0;
	i32 next; // the room's next block, or -1
	// The corners of the boxes round all of them, and round those that are solid and visible.
	Float4 allMin, allMax, countedMin, countedMax;
	bool isCurrent = false; // these four
};

class CEntityBoxes {
public:
	CEntityBoxes() { Reset(); }

	// Forgets everybody.
	void Reset();
	void Add(CEntity& entity, i32 room);
	void Remove(CEntity& entity, i32 room);
	// Puts neighbours into the same block, so that traces can pass over most blocks as a whole.
	void Sort(i32 room);
	// Takes over where the entity stands now; without a valid world box it may be anywhere. Use CEntity::RenewTraceBox.
	void Renew(CEntity& entity);
	// The boxes round all entities of the room, and round those that are solid and visible.
	void GetBounds(i32 room, BBox& all, BBox& counted);

	// Goes up whenever a known box changes, comes or goes.
	u32 GetChanges() const { return m_nChanges; }

	// Calls visit(block) for all entities of the room.
	template <class Visit>
	void Walk(i32 room, Visit visit) const {
		for (i32 i = m_First[room]; i != -1; i = m_Blocks[i].next) {
			visit(m_Blocks[i]);
		}
	}

private:
	// All blocks of a room are full but the first.
	TBoxBlock m_Blocks[MAX_ENTITIES / TBoxBlock::CAPACITY + MAX_ROOMS] = {};
	i32 m_First[MAX_ROOMS];
	i32 m_nFree;
	u32 m_nChanges = 1;
};
