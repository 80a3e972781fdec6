#include "game/entities/rooms/entity_boxes.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <iterator>
#include <tuple>
#include <utility>

#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

static constexpr i32 CAPACITY = TBoxBlock::CAPACITY;

BBox TBoxBlock::GetBox(i32 i) const {
	const i32 four = i / 4, place = i % 4;
	return {{min[0][four][place], min[1][four][place], min[2][four][place]},
	        {max[0][four][place], max[1][four][place], max[2][four][place]}};
}

void TBoxBlock::Set(i32 i, const BBox& box, u32 type, f32 itsReach) {
	for (i32 axis = 0; axis < 3; axis++) {
		min[axis][i / 4][i % 4] = Component(box.min, axis);
		max[axis][i / 4][i % 4] = Component(box.max, axis);
	}
	types[i / 4][i % 4] = i32(type);
	reach[i / 4][i % 4] = itsReach;
	isCurrent = false;
}

u32 TBoxBlock::FindOverlapping(const BBox& box) const {
	u32 found = 0;
	for (i32 i = 0; i < CountFours(); i++) {
		found |= GetBits((min[0][i] <= box.max.x) & (max[0][i] >= box.min.x) & (min[1][i] <= box.max.y) & (max[1][i] >= box.min.y) &
		                 (min[2][i] <= box.max.z) & (max[2][i] >= box.min.z))
		         << (i * 4);
	}
	// A box without end overlaps the empty places behind the last entity, too.
	return count == 0 ? 0 : found & ~0u >> (CAPACITY - count);
}

i32 TBoxBlock::Add(CEntity* entity, const BBox& box, u32 type, f32 itsReach) {
	if (count % 4 == 0) {
		// The other three of these four must be updated as well.
		for (i32 i = 1; i < 4; i++) {
			Set(count + i, EMPTY_BOX, 0, 0);
		}
	}
	Set(count, box, type, itsReach);
	entities[count] = entity;
	return count++;
}

void CEntityBoxes::Reset() {
	std::fill_n(m_First, MAX_ROOMS, -1);
	m_nFree = -1;
	for (i32 i = i32(std::size(m_Blocks)) - 1; i >= 0; i--) {
		m_Blocks[i].count = 0;
		m_Blocks[i].next = std::exchange(m_nFree, i);
	}
}

void CEntityBoxes::Add(CEntity& entity, i32 room) {
	i32& first = m_First[room];
	if (first == -1 || m_Blocks[first].count == CAPACITY) {
		// There are always enough blocks, because each room has at most one that isn't full.
		const i32 fresh = m_nFree;
		TBoxBlock& block = m_Blocks[fresh];
		m_nFree = block.next;
		block.next = std::exchange(first, fresh);
	}
	entity.m_nBoxPlace = first * CAPACITY + m_Blocks[first].Add(&entity, EMPTY_BOX, 0, 0);
	Renew(entity);
}

void CEntityBoxes::Remove(CEntity& entity, i32 room) {
	const i32 first = m_First[room];
	TBoxBlock& block = m_Blocks[first];
	CEntity* last = block.entities[--block.count];
	block.Set(block.count, EMPTY_BOX, 0, 0);
	const i32 place = std::exchange(entity.m_nBoxPlace, -1);
	if (last != &entity) {
		m_Blocks[place / CAPACITY].entities[place % CAPACITY] = last;
		last->m_nBoxPlace = place;
		Renew(*last);
	}
	if (block.count == 0) {
		m_First[room] = block.next;
		block.next = std::exchange(m_nFree, first);
	}
}

// How far the other box reaches out of the first.
static f32 GetOverhang(const BBox& box, const BBox& other) {
	const QVec3 low = box.min - other.min, high = other.max - box.max;
	return std::max({0.0f, low.x, low.y, low.z, high.x, high.y, high.z});
}

// Sorts by rows of cells. Entities that move would make the blocks of others large, so they come last.
static i32 GetSortKey(const CEntity& entity) {
	static constexpr f32 CELL = 8000;
	static constexpr i32 ROW = 1 << 12, LAST = 1 << 30;
	// An invalid place counts as far away.
	const auto cell = [](f32 place) { return i32(std::fmax(-2000.0f, std::fmin(place / CELL, 2000.0f))); };
	return entity.m_dwType & ET_FREEMOVE ? LAST : cell(entity.origin.x) * ROW + cell(entity.origin.z);
}

void CEntityBoxes::Sort(i32 room) {
	// Entities of the same cell are in the order of their numbers.
	static std::tuple<i32, i32, CEntity*> entities[MAX_ENTITIES];
	i32 count = 0;
	while (m_First[room] != -1) {
		const TBoxBlock& block = m_Blocks[m_First[room]];
		CEntity* last = block.entities[block.count - 1];
		entities[count++] = {GetSortKey(*last), last->dwNumber, last};
		Remove(*last, room);
	}
	std::sort(entities, entities + count);
	for (i32 i = 0; i < count; i++) {
		Add(*std::get<CEntity*>(entities[i]), room);
	}
}

void CEntityBoxes::Renew(CEntity& entity) {
	TBoxBlock& block = m_Blocks[entity.m_nBoxPlace / CAPACITY];
	const i32 place = entity.m_nBoxPlace % CAPACITY;
	if (entity.m_dwState & ESB_WORLD_BOX_VALID) {
		const bool counted = !(entity.dwFlags & EF_NOT_COUNTED);
		const f32 reach = GetOverhang(entity.m_WorldBox, entity.GetTraceBounds());
		block.Set(place, entity.m_WorldBox, counted ? entity.m_dwType : 0, reach);
	} else {
		block.Set(place, EVERYWHERE, ET_ANY, 0);
	}
}

// The minimum along each axis.
static Float4 Smallest(const Float4 (&of)[3]) {
	const auto join = [](Float4 v) { return std::min({v[0], v[1], v[2], v[3]}); };
	return Float4{join(of[0]), join(of[1]), join(of[2]), 0};
}

static Float4 Largest(const Float4 (&of)[3]) {
	const Float4 negative[3] = {-of[0], -of[1], -of[2]};
	return -Smallest(negative);
}

static constexpr Float4 NOWHERE = {EMPTY_BOX.min.x, EMPTY_BOX.min.x, EMPTY_BOX.min.x, EMPTY_BOX.min.x};

// A bit for each entity whose place is unknown.
static u32 FindUnknown(const TBoxBlock& block) {
	u32 found = 0;
	for (i32 i = 0; i < block.CountFours(); i++) {
		found |= GetBits(block.min[0][i] == EVERYWHERE.min.x) << (i * 4);
	}
	return found;
}

static void UpdateBounds(TBoxBlock& block) {
	for (u32 unknown = FindUnknown(block); unknown; unknown &= unknown - 1) {
		block.entities[std::countr_zero(unknown)]->GetWorldBox();
	}
	Float4 min[3] = {NOWHERE, NOWHERE, NOWHERE}, max[3] = {-NOWHERE, -NOWHERE, -NOWHERE};
	Float4 countedMin[3] = {NOWHERE, NOWHERE, NOWHERE}, countedMax[3] = {-NOWHERE, -NOWHERE, -NOWHERE};
	for (i32 i = 0; i < block.CountFours(); i++) {
		const Int4 isCounted = block.types[i] != 0;
		for (i32 axis = 0; axis < 3; axis++) {
			min[axis] = Lesser(min[axis], block.min[axis][i]);
			max[axis] = Greater(max[axis], block.max[axis][i]);
			countedMin[axis] = Lesser(countedMin[axis], isCounted ? block.min[axis][i] : NOWHERE);
			countedMax[axis] = Greater(countedMax[axis], isCounted ? block.max[axis][i] : -NOWHERE);
		}
	}
	block.allMin = Smallest(min);
	block.allMax = Largest(max);
	block.countedMin = Smallest(countedMin);
	block.countedMax = Largest(countedMax);
	block.isCurrent = true;
}

void CEntityBoxes::GetBounds(i32 room, BBox& all, BBox& counted) {
	Float4 min = NOWHERE, max = -NOWHERE, countedMin = NOWHERE, countedMax = -NOWHERE;
	for (i32 i = m_First[room]; i != -1; i = m_Blocks[i].next) {
		TBoxBlock& block = m_Blocks[i];
		if (!block.isCurrent) {
			UpdateBounds(block);
		}
		min = Lesser(min, block.allMin);
		max = Greater(max, block.allMax);
		countedMin = Lesser(countedMin, block.countedMin);
		countedMax = Greater(countedMax, block.countedMax);
	}
	all = {{min[0], min[1], min[2]}, {max[0], max[1], max[2]}};
	counted = {{countedMin[0], countedMin[1], countedMin[2]}, {countedMax[0], countedMax[1], countedMax[2]}};
}
