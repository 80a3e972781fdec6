#include "game/ai/navigation/graph/index_cell_cache.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "game/ai/navigation/search/open_list.h"

static constexpr i32 GRID_SIZE = CNodeStorage::GRID_SIZE;
static constexpr i32 SQUARE_SIDE = 32;
static constexpr i32 ROW_LENGTH = 8; // cells that share one order of the groups

static f32 HorizontalLength(f32 x, f32 z) {
	return std::sqrt(x * x + z * z);
}

static f32 HorizontalDistance(const QVec3& a, const QVec3& b) {
	return HorizontalLength(a.x - b.x, a.z - b.z);
}

TIndexCellCache::TIndexCellCache(CNodeStorage& storage, f32 heightDifference, f64 distanceDifference)
	: m_Storage(storage), m_fHeightDifference(std::max(heightDifference, 0.0f)), m_fDistanceDifference(distanceDifference),
	  m_Ranks(size_t(storage.nodeCount)) {
	for (i32 i = 0; i < storage.nodeCount; i++) {
		const QVec3& pos = storage.nodes[i].pos;
		const i32 cell = storage.CellNumber(&storage.GetCell(pos));
		const i32 square = cell / GRID_SIZE / SQUARE_SIDE * GRID_SIZE + cell % GRID_SIZE / SQUARE_SIDE;
		m_Places.push_back({pos, cell, i, 0, square});
	}
	FindSlices();
	MakeGroups();
}

void TIndexCellCache::FindSlices() {
	std::sort(m_Places.begin(), m_Places.end(), [](const Place& a, const Place& b) { return a.pos.y < b.pos.y; });
	i32 slice = 0;
	f32 bottom = m_Places[0].pos.y;
	for (Place& place : m_Places) {
		if (place.pos.y - bottom > m_fHeightDifference) {
			slice++;
			bottom = place.pos.y;
		}
		place.slice = slice;
	}
}

void TIndexCellCache::MakeGroups() {
	const auto key = [](const Place& place) { return std::tie(place.slice, place.square); };
	std::sort(m_Places.begin(), m_Places.end(), [key](const Place& a, const Place& b) { return key(a) < key(b); });
	for (i32 i = 0; i < i32(m_Places.size()); i++) {
		const Place& place = m_Places[i];
		if (place.slice == i32(m_Slices.size())) {
			m_Slices.push_back({i32(m_Groups.size())});
			m_Slices.back().bottom = m_Slices.back().top = place.pos.y;
		}
		if (i == 0 || key(place) != key(m_Places[i - 1])) {
			m_Groups.push_back({place.pos, place.pos, i});
		}
		Group& group = m_Groups.back();
		group.min = {std::min(group.min.x, place.pos.x), 0, std::min(group.min.z, place.pos.z)};
		group.max = {std::max(group.max.x, place.pos.x), 0, std::max(group.max.z, place.pos.z)};
		group.end = i + 1;
		Slice& slice = m_Slices.back();
		slice.endGroup = i32(m_Groups.size());
		slice.bottom = std::min(slice.bottom, place.pos.y);
		slice.top = std::max(slice.top, place.pos.y);
	}
}

void TIndexCellCache::SortGroups(i32 firstCell) {
	const QVec3 first = m_Storage.CellCentre(firstCell), last = m_Storage.CellCentre(firstCell + ROW_LENGTH - 1);
	for (Group& group : m_Groups) {
		group.reach = HorizontalLength(std::max({group.min.x - first.x, first.x - group.max.x, 0.0f}),
		                               std::max({group.min.z - last.z, first.z - group.max.z, 0.0f}));
	}
	for (const Slice& slice : m_Slices) {
		std::sort(m_Groups.begin() + slice.firstGroup, m_Groups.begin() + slice.endGroup,
		          [](const Group& a, const Group& b) { return a.reach < b.reach; });
	}
}

const TWorkArray<TCellCandidate>& TIndexCellCache::Find(i32 cell) {
	if (m_nRow != cell / ROW_LENGTH) {
		m_nRow = cell / ROW_LENGTH;
		SortGroups(m_nRow * ROW_LENGTH);
	}
	const QVec3 centre = m_Storage.CellCentre(cell);
	m_Found.clear();
	for (i32 i = 0; i < i32(m_Slices.size()); i++) {
		m_Slices[i].nextGroup = m_Slices[i].firstGroup;
		m_Slices[i].firstFound = m_Slices[i].lastFound = -1;
		WaitForGroup(i);
	}
	while (!m_Waiting.empty()) {
		std::pop_heap(m_Waiting.begin(), m_Waiting.end());
		const Waiting next = m_Waiting.back();
		m_Waiting.pop_back();
		if (next.IsPlace()) {
			const Place& place = m_Places[next.Index()];
			if (!IsCovered(place, next.Distance())) {
				Take(place, next.Distance());
			}
		} else if (!IsSliceDone(next.Index(), next.Distance())) {
			OpenGroup(next.Index(), cell, centre);
		}
	}
	OrderTies(cell, centre);
	return m_Found;
}

void TIndexCellCache::Wait(f32 distance, u32 id) {
	m_Waiting.emplace_back(distance, id);
	std::push_heap(m_Waiting.begin(), m_Waiting.end());
}

void TIndexCellCache::WaitForGroup(i32 index) {
	const Slice& slice = m_Slices[index];
	if (slice.nextGroup != slice.endGroup) {
		Wait(m_Groups[slice.nextGroup].reach, u32(index));
	}
}

// All further groups of the slice are at least as far away. Groups directly below cover its lower heights, and groups above
// it the upper ones.
bool TIndexCellCache::IsSliceDone(i32 index, f32 distance) const {
	const Slice& slice = m_Slices[index];
	if (IsFarBehind(slice.firstFound, distance)) {
		return true;
	}
	f64 upTo = -HUGE_VAL, from = HUGE_VAL;
	if (index > 0) {
		for (i32 found = m_Slices[index - 1].firstFound; IsFarBehind(found, distance); found = m_Found[found].nextInSlice) {
			upTo = std::max(upTo, f64(m_Found[found].pos.y) + m_fHeightDifference);
		}
	}
	if (index + 1 < i32(m_Slices.size())) {
		for (i32 found = m_Slices[index + 1].firstFound; IsFarBehind(found, distance); found = m_Found[found].nextInSlice) {
			from = std::min(from, f64(m_Found[found].pos.y) - m_fHeightDifference);
		}
	}
	return upTo >= from || upTo >= slice.top || from <= slice.bottom;
}

void TIndexCellCache::OpenGroup(i32 slice, i32 ownCell, const QVec3& centre) {
	const Group& group = m_Groups[m_Slices[slice].nextGroup++];
	for (i32 i = group.first; i < group.end; i++) {
		const f32 distance = HorizontalDistance(m_Places[i].pos, centre);
		if (m_Places[i].cell != ownCell && !IsCovered(m_Places[i], distance)) {
			Wait(distance, Waiting::PLACE | u32(i));
		}
	}
	WaitForGroup(slice);
}

// Only the slice itself and its direct neighbours are within the height difference.
bool TIndexCellCache::IsCovered(const Place& place, f32 distance) const {
	const i32 last = std::min(place.slice + 1, i32(m_Slices.size()) - 1);
	for (i32 slice = std::max(place.slice - 1, 0); slice <= last; slice++) {
		for (i32 found = m_Slices[slice].firstFound; IsFarBehind(found, distance); found = m_Found[found].nextInSlice) {
			if (std::abs(place.pos.y - m_Found[found].pos.y) <= m_fHeightDifference) {
				return true;
			}
		}
	}
	return false;
}

void TIndexCellCache::Take(const Place& place, f32 distance) {
	Slice& slice = m_Slices[place.slice];
	const i32 index = i32(m_Found.size());
	(slice.firstFound == -1 ? slice.firstFound : m_Found[slice.lastFound].nextInSlice) = index;
	slice.lastFound = index;
	m_Found.push_back({place.pos, distance, place.cell, place.node});
}

// Sorts nodes at the same distance in the order in which a single heap of all nodes would return them. Node files have
// always had that order.
void TIndexCellCache::OrderTies(i32 ownCell, const QVec3& centre) {
	const auto isTie = [](const TCellCandidate& a, const TCellCandidate& b) { return a.distance == b.distance && a.cell != b.cell; };
	if (std::adjacent_find(m_Found.begin(), m_Found.end(), isTie) == m_Found.end()) {
		return;
	}
	m_Storage.openCount = 0;
	for (i32 i = 0; i < m_Storage.nodeCount; i++) {
		const TNavNode& node = m_Storage.nodes[i];
		if (m_Storage.states[i].cell != &m_Storage.cells[ownCell]) {
			m_Storage.PushCandidate(node, HorizontalDistance(node.pos, centre));
		}
	}
	for (i32 rank = 0; m_Storage.openCount && g_OpenList[1].GetKey() <= m_Found.back().distance; rank++) {
		m_Ranks[m_Storage.PopCandidate()->id] = rank;
	}
	m_Storage.openCount = 0;
	std::sort(m_Found.begin(), m_Found.end(),
	          [this](const TCellCandidate& a, const TCellCandidate& b) { return m_Ranks[a.node] < m_Ranks[b.node]; });
}
