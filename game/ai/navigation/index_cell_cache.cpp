#include "game/ai/navigation/index_cell_cache.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "engine/math/vector.h"
#include "game/ai/navigation/open_list.h"

static constexpr i32 GROUP_CELLS = 16;       // along each side of a group
static constexpr i32 ROW_CELLS = 16;         // that share one order of the groups

static f32 HorizontalLength(f32 x, f32 z) {
	return std::sqrt(x * x + z * z);
}

static f32 HorizontalDistance(const QVec3& a, const QVec3& b) {
	return HorizontalLength(a.x - b.x, a.z - b.z);
}

TIndexCellCache::TIndexCellCache(CNodeStorage& storage, f32 heightDifference, f64 distanceDifference)
	: m_Storage(storage), m_fHeightDifference(std::max(heightDifference, 0.0f)), m_fDistanceDifference(distanceDifference),
	  m_Slices(size_t(storage.nodeCount)), m_Ranks(size_t(storage.nodeCount)), m_Nodes(size_t(storage.nodeCount)) {
	for (i32 i = 0; i < storage.nodeCount; i++) {
		m_Cells.push_back(storage.CellNumber(&storage.GetCell(storage.nodes[i].pos)));
	}
	MakeGroups();
}

void TIndexCellCache::MakeGroups() {
	const TNavNode* nodes = m_Storage.nodes;
	std::iota(m_Nodes.begin(), m_Nodes.end(), 0);
	std::sort(m_Nodes.begin(), m_Nodes.end(), [nodes](i32 a, i32 b) { return nodes[a].pos.y < nodes[b].pos.y; });
	i32 slice = -1;
	f32 bottom = 0;
	for (i32 node : m_Nodes) {
		if (slice == -1 || nodes[node].pos.y - bottom > m_fHeightDifference) {
			slice++;
			bottom = nodes[node].pos.y;
		}
		m_Slices[node] = slice;
	}

	const auto square = [this](i32 node) {
		const i32 cell = m_Cells[node];
		return cell / CNodeStorage::GRID_SIZE / GROUP_CELLS * CNodeStorage::GRID_SIZE + cell % CNodeStorage::GRID_SIZE / GROUP_CELLS;
	};
	const auto isTogether = [&](i32 a, i32 b) { return m_Slices[a] == m_Slices[b] && square(a) == square(b); };
	std::sort(m_Nodes.begin(), m_Nodes.end(), [&](i32 a, i32 b) {
		return m_Slices[a] != m_Slices[b] ? m_Slices[a] < m_Slices[b] : square(a) < square(b);
	});
	for (i32 i = 0; i < m_Storage.nodeCount; i++) {
		const i32 node = m_Nodes[i];
		const QVec3& pos = nodes[node].pos;
		if (m_Slices[node] == i32(m_SliceList.size())) {
			m_SliceList.push_back({i32(m_Groups.size())});
		}
		if (i == 0 || !isTogether(node, m_Nodes[i - 1])) {
			m_Groups.push_back({pos, pos, i});
		}
		Group& group = m_Groups.back();
		group.min = {std::min(group.min.x, pos.x), 0, std::min(group.min.z, pos.z)};
		group.max = {std::max(group.max.x, pos.x), 0, std::max(group.max.z, pos.z)};
		group.endNode = i + 1;
		m_SliceList.back().endGroup = i32(m_Groups.size());
	}
}

void TIndexCellCache::SortGroups(i32 firstCell) {
	const QVec3 first = m_Storage.CellCentre(firstCell), last = m_Storage.CellCentre(firstCell + ROW_CELLS - 1);
	for (Group& group : m_Groups) {
		group.reach = HorizontalLength(std::max({group.min.x - first.x, first.x - group.max.x, 0.0f}),
		                               std::max({group.min.z - last.z, first.z - group.max.z, 0.0f}));
	}
	for (const Slice& slice : m_SliceList) {
		std::sort(m_Groups.begin() + slice.firstGroup, m_Groups.begin() + slice.endGroup,
		          [](const Group& a, const Group& b) { return a.reach < b.reach; });
	}
}

const TWorkArray<TCellCandidate>& TIndexCellCache::Find(i32 ownCell) {
	if (m_nRow != ownCell / ROW_CELLS) {
		m_nRow = ownCell / ROW_CELLS;
		SortGroups(m_nRow * ROW_CELLS);
	}
	const QVec3 centre = m_Storage.CellCentre(ownCell);
	m_Found.clear();
	for (i32 i = 0; i < i32(m_SliceList.size()); i++) {
		m_SliceList[i].nextGroup = m_SliceList[i].firstGroup;
		m_SliceList[i].firstFound = m_SliceList[i].lastFound = -1;
		WaitForGroup(i);
	}
	while (!m_Waiting.empty()) {
		std::pop_heap(m_Waiting.begin(), m_Waiting.end());
		const Waiting next = m_Waiting.back();
		m_Waiting.pop_back();
		if (next.id < 0) {
			// All further groups of the slice are at least as far away.
			if (!IsSliceDone(m_SliceList[~next.id], next.distance)) {
				OpenGroup(~next.id, ownCell, centre);
			}
		} else if (!IsCovered(m_Slices[next.id], m_Storage.nodes[next.id].pos.y, next.distance)) {
			Take(next.id, next.distance);
		}
	}
	OrderTies(ownCell, centre);
	return m_Found;
}

void TIndexCellCache::Wait(f32 distance, i32 id) {
	m_Waiting.push_back({distance, id});
	std::push_heap(m_Waiting.begin(), m_Waiting.end());
}

void TIndexCellCache::WaitForGroup(i32 index) {
	const Slice& slice = m_SliceList[index];
	if (slice.nextGroup != slice.endGroup) {
		Wait(m_Groups[slice.nextGroup].reach, ~index);
	}
}

bool TIndexCellCache::IsSliceDone(const Slice& slice, f32 distance) const {
	return slice.firstFound != -1 && f64(distance) - m_Found[slice.firstFound].distance > m_fDistanceDifference;
}

void TIndexCellCache::OpenGroup(i32 slice, i32 ownCell, const QVec3& centre) {
	const Group& group = m_Groups[m_SliceList[slice].nextGroup++];
	for (i32 i = group.firstNode; i < group.endNode; i++) {
		const i32 node = m_Nodes[i];
		const QVec3& pos = m_Storage.nodes[node].pos;
		const f32 distance = HorizontalDistance(pos, centre);
		if (m_Cells[node] != ownCell && !IsCovered(slice, pos.y, distance)) {
			Wait(distance, node);
		}
	}
	WaitForGroup(slice);
}

// Only the slice itself and those directly above and below reach into the height difference.
bool TIndexCellCache::IsCovered(i32 slice, f32 height, f32 distance) const {
	for (i32 i = std::max(slice - 1, 0); i <= slice + 1 && i < i32(m_SliceList.size()); i++) {
		for (i32 k = m_SliceList[i].firstFound; k != -1; k = m_Found[k].nextInSlice) {
			const TCellCandidate& found = m_Found[k];
			if (std::abs(height - found.node->pos.y) <= m_fHeightDifference) {
				if (f64(distance) - found.distance > m_fDistanceDifference) {
					return true;
				}
				break;
			}
		}
	}
	return false;
}

void TIndexCellCache::Take(i32 node, f32 distance) {
	Slice& slice = m_SliceList[m_Slices[node]];
	const i32 index = i32(m_Found.size());
	(slice.firstFound == -1 ? slice.firstFound : m_Found[slice.lastFound].nextInSlice) = index;
	slice.lastFound = index;
	m_Found.push_back({&m_Storage.nodes[node], distance, m_Cells[node]});
}

// Nodes at the same distance stand in the order in which one heap of all nodes gives them, as node files
// have always had them.
void TIndexCellCache::OrderTies(i32 ownCell, const QVec3& centre) {
	const auto isTie = [](const TCellCandidate& a, const TCellCandidate& b) { return a.distance == b.distance && a.cell != b.cell; };
	if (std::adjacent_find(m_Found.begin(), m_Found.end(), isTie) == m_Found.end()) {
		return;
	}
	m_Storage.openCount = 0;
	for (i32 i = 0; i < m_Storage.nodeCount; i++) {
		if (m_Cells[i] != ownCell) {
			m_Storage.PushCandidate(m_Storage.nodes[i], HorizontalDistance(m_Storage.nodes[i].pos, centre));
		}
	}
	for (i32 rank = 0; m_Storage.openCount && g_OpenList[1]->f <= m_Found.back().distance; rank++) {
		m_Ranks[m_Storage.PopCandidate()->id] = rank;
	}
	std::sort(m_Found.begin(), m_Found.end(), [this](const TCellCandidate& a, const TCellCandidate& b) {
		return m_Ranks[a.node->id] < m_Ranks[b.node->id];
	});
}
