// Builds the cells of a graph. Each contains its nodes and links, and the other cells that may contain its nearest nodes.
#include <algorithm>
#include <cmath>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/number_text.h"
#include "game/ai/navigation/graph/index_cell_cache.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/open_list.h"
#include "game/core/game_cvars.h"
#include "game/core/timing_scope.h"
#include "game/entities/traces/trace_request.h"

namespace {

constexpr i32 GRID_SIZE = CNodeStorage::GRID_SIZE;
constexpr i32 CELL_COUNT = CNodeStorage::CELL_COUNT;

// The lists of neighbours, one behind the other. Cells with the same neighbours share them.
class TCellRunStore {
public:
	TCellRunStore() : m_Last(CELL_COUNT, -1), m_LastOpening(OPENING_HASHES, -1) {}

	// Returns the start of the list. A reversed copy among the existing entries is also accepted, and the last match
	// counts.
	i32 Add(const TWorkArray<i32>& list) {
		const i32 length = i32(list.size());
		const bool isLong = length >= OPENING;
		i32 match = isLong ? m_LastOpening[HashOpening(list.data(), 1)] : m_Last[list[0]];
		while (match >= length - 1 && !IsBackwardsAt(list, match)) {
			match = isLong ? m_Records[match].previousOpening : m_Records[match].previous;
		}
		if (match >= length - 1) {
			m_nCoincidences++;
			return match - length + 1;
		}
		const i32 start = Count();
		for (i32 cell : list) {
			Push(cell);
		}
		return start;
	}
	i32 Count() const { return i32(m_Records.size()); }
	i32 GetCell(i32 index) const { return m_Records[index].cell; }
	i32 Coincidences() const { return m_nCoincidences; }

private:
	// Many lists begin with the same cell where nodes are few but stand at many heights. Few have the
	// same first cells.
	static constexpr i32 OPENING = 4;
	static constexpr u32 OPENING_HASHES = 1 << 17;

	struct Record {
		i32 cell;
		i32 previous;        // record of the same cell
		i32 previousOpening; // that ends the same cells
	};

	// That many cells, each the given step after the previous one.
	template <class Item>
	static u32 HashOpening(const Item* item, i32 step) {
		u32 hash = 0;
		for (i32 i = 0; i < OPENING; i++) {
			hash = (hash ^ CellOf(item[i * step])) * 0x9E3779B1;
		}
		return hash >> 15;
	}
	static u32 CellOf(i32 cell) { return u32(cell); }
	static u32 CellOf(const Record& record) { return u32(record.cell); }

	void Push(i32 cell) {
		const i32 index = Count();
		m_Records.push_back({cell, std::exchange(m_Last[cell], index), -1});
		if (index >= OPENING - 1) {
			m_Records[index].previousOpening = std::exchange(m_LastOpening[HashOpening(&m_Records[index], -1)], index);
		}
	}
	bool IsBackwardsAt(const TWorkArray<i32>& list, i32 index) const {
		return std::all_of(list.begin(), list.end(), [&](i32 cell) { return m_Records[index--].cell == cell; });
	}

	TWorkArray<Record> m_Records;
	TWorkArray<i32> m_Last; // record of each cell
	TWorkArray<i32> m_LastOpening;
	i32 m_nCoincidences = 0;
};

} // namespace

class CNodeIndexator {
public:
	CNodeIndexator(CNodeStorage& storage, bool filter);
	void Build();

private:
	struct LinkEntry {
		TLinkIndex link;
		i32 next; // next one in the same cell
	};
	struct Cell {
		i32 firstNode = 0; // index in m_NodeOrder
		i32 lastLink = -1;
		i32 linkCount = 0;
		i32 neighbours = 0;
	};

	void OrderNodes();
	void AddLinkToIndexGrid(const TNavLink& link, const TNavNode& owner);
	void BuildCellIndex();
	void FindNeighbours(i32 number);
	bool IsFiltered(const TWorkArray<TCellCandidate>& candidates, i32 index, i32 number) const;
	bool Store();
	void StoreLinks(TNodeCell& cell, const Cell& built, i32& next);

	CNodeStorage& m_Storage;
	bool m_bFilter;
	f64 m_fDiagonal;
	TWorkArray<Cell> m_Cells;
	TWorkArray<LinkEntry> m_Links;
	TWorkArray<TNavNode*> m_NodeOrder;
	TIndexCellCache m_Candidates;
	TCellRunStore m_Runs;
	TWorkArray<i32> m_Neighbours; // neighbours of the present cell
	TWorkArray<i32> m_SeenBy;     // the cell that has each cell among its neighbours already
	i32 m_nLinkRecords = 0;
	i32 m_nEmptyCells = 0;
};

static f64 CellDiagonal(const CNodeStorage& storage) {
	const f64 x = storage.cellSizeX, z = storage.cellSizeZ;
	return std::sqrt(x * x + z * z) * 1.1;
}

CNodeIndexator::CNodeIndexator(CNodeStorage& storage, bool filter)
	: m_Storage(storage), m_bFilter(filter), m_fDiagonal(CellDiagonal(storage)), m_Cells(CELL_COUNT),
	  m_Candidates(storage, nd_nodecellvertdiff.Float(), m_fDiagonal), m_SeenBy(CELL_COUNT, -1) {}

void CNodeIndexator::Build() {
	OrderNodes();
	for (i32 i = 0; i < m_Storage.nodeCount; i++) {
		const TNavNode& node = m_Storage.nodes[i];
		std::for_each(node.links, node.links + node.linkCount, [&](const TNavLink& link) { AddLinkToIndexGrid(link, node); });
	}
	{
		const COpenListUse use;
		BuildCellIndex();
	}
	if (!Store()) {
		std::fill_n(m_Storage.cells, CELL_COUNT, TNodeCell());
		gm->Error(2, "There is no memory for the cells of the nodes");
		return;
	}
	gm->Printf("%s", "");
	gm->Printf("Nodes have been successfully indexed");
	gm->Printf("Created %d indexed links", m_Storage.cellIndexCount);
	gm->Printf("Created %d link indices", m_Storage.linkIndexCount);
	gm->Printf("Detected %d empty cells", m_nEmptyCells);
	gm->Printf("Detected %d coincide indexes", m_Runs.Coincidences());
	gm->Printf("%s", "");
}

// Sorted by cell, and within a cell from the highest to the lowest.
void CNodeIndexator::OrderNodes() {
	for (i32 i = m_Storage.nodeCount - 1; i >= 0; i--) {
		TNavNode& node = m_Storage.nodes[i];
		m_Storage.states[i].cell = &m_Storage.GetCell(node.pos);
		m_Storage.states[i].cell->nodeCount++;
		m_NodeOrder.push_back(&node);
	}
	std::stable_sort(m_NodeOrder.begin(), m_NodeOrder.end(),
	                 [this](const TNavNode* a, const TNavNode* b) { return m_Storage.states[a->id].cell < m_Storage.states[b->id].cell; });
	for (i32 i = 1; i < CELL_COUNT; i++) {
		m_Cells[i].firstNode = m_Cells[i - 1].firstNode + m_Storage.cells[i - 1].nodeCount;
	}
}

void CNodeIndexator::AddLinkToIndexGrid(const TNavLink& link, const TNavNode& owner) {
	const QVec3& from = owner.pos;
	const QVec3& to = m_Storage.nodes[link.target].pos;
	const BBox room = LinkBox(link);
	const BBox way = BBoxSweep(from, to, room);
	const QVec3 half = {f32(m_Storage.cellSizeX) * 0.5f, 0, f32(m_Storage.cellSizeZ) * 0.5f};
	const f32 bottom = f32(i64(m_Storage.boundsMin[1]) - 1000), top = f32(i64(m_Storage.boundsMax[1]) + 1000 + link.passableHeight);
	const i32 endX = m_Storage.CellX(way.max.x), endZ = m_Storage.CellZ(way.max.z);
	for (i32 x = m_Storage.CellX(way.min.x); x <= endX; x++) {
		for (i32 z = m_Storage.CellZ(way.min.z); z <= endZ; z++) {
			const i32 number = CNodeStorage::CellNumber(x, z);
			const QVec3 centre = m_Storage.CellCentre(number);
			BBox column = {centre - half, centre + half};
			column.min.y = bottom;
			column.max.y = top;
			if (!BBoxOverlaps(way, column)) {
				continue;
			}
			TraceResult trace;
			TraceAgainstBox(trace, from, to, room, column);
			if (IsTraceHit(trace)) {
				Cell& cell = m_Cells[number];
				m_Links.push_back({{i32(&link - m_Storage.links), owner.id, link.target}, cell.lastLink});
				cell.lastLink = i32(m_Links.size()) - 1;
				cell.linkCount++;
			}
		}
	}
}

void CNodeIndexator::BuildCellIndex() {
	for (i32 i = 0; i < CELL_COUNT; i++) {
		if (g_developer && i % GRID_SIZE == 0) {
			gm->DPrintf("Node indexing progress %d", i / GRID_SIZE);
		}
		m_nLinkRecords += m_Cells[i].linkCount ? m_Cells[i].linkCount + 1 : 0;
		m_nEmptyCells += m_Storage.cells[i].nodeCount == 0;
		FindNeighbours(i);
	}
}

void CNodeIndexator::FindNeighbours(i32 number) {
	const TWorkArray<TCellCandidate>& candidates = m_Candidates.Find(number);
	i32 filtered = 0, duplicates = 0;
	m_Neighbours.clear();
	// A cell stands where its farthest candidate does.
	for (i32 i = i32(candidates.size()) - 1; i >= 0; i--) {
		i32& seenBy = m_SeenBy[candidates[i].cell];
		if (m_bFilter && IsFiltered(candidates, i, number)) {
			filtered++;
		} else if (seenBy == number) {
			duplicates++;
		} else {
			seenBy = number;
			m_Neighbours.push_back(candidates[i].cell);
		}
	}
	std::reverse(m_Neighbours.begin(), m_Neighbours.end());
	if (nd_log) {
		m_Storage.Log("Filtered [%d][%d]: filtered links %d;  duplicated links %d; link indices %d", number / GRID_SIZE, number % GRID_SIZE,
		              filtered, duplicates, m_Cells[number].linkCount);
	}
	m_Storage.cells[number].neighbourCount = u16(m_Neighbours.size());
	if (!m_Neighbours.empty()) {
		m_Cells[number].neighbours = m_Runs.Add(m_Neighbours);
	}
}

static bool IsFree(const QVec3& from, const QVec3& to) {
	return !IsTraceHit(NavTrace(from, to, {}, 0));
}

// Something much nearer rules a node out when the node can't be reached from the cell, or the nearer one
// can, or the node is farther by the given factor. Only nearer candidates can be that much nearer.
bool CNodeIndexator::IsFiltered(const TWorkArray<TCellCandidate>& candidates, i32 index, i32 number) const {
	const TCellCandidate& candidate = candidates[index];
	QVec3 centre = m_Storage.CellCentre(number);
	centre.y = candidate.pos.y;
	const f32 factor = nd_indexfilterfactor.Float() > 0 ? nd_indexfilterfactor.Float() : 2.0f;
	bool blocked = false, traced = false;
	const auto rulesOut = [&](const QVec3& nearer) {
		const f32 distance = Distance(centre, nearer);
		if (!(f64(candidate.distance) - distance > m_fDiagonal)) {
			return false;
		}
		if (!traced) {
			blocked = !IsFree(centre, candidate.pos);
			traced = true;
		}
		return blocked || candidate.distance / distance > factor || IsFree(centre, nearer);
	};
	const auto own = m_NodeOrder.begin() + m_Cells[number].firstNode;
	return std::any_of(own, own + m_Storage.cells[number].nodeCount, [&](const TNavNode* node) { return rulesOut(node->pos); }) ||
	       std::any_of(candidates.begin(), candidates.begin() + index, [&](const TCellCandidate& other) { return rulesOut(other.pos); });
}

bool CNodeIndexator::Store() {
	if (!m_Storage.AllocateIndex(m_Runs.Count(), m_nLinkRecords)) {
		return false;
	}
	std::copy(m_NodeOrder.begin(), m_NodeOrder.end(), m_Storage.nodeOrder);
	for (i32 i = 0; i < m_Runs.Count(); i++) {
		m_Storage.cellIndex[i] = &m_Storage.cells[m_Runs.GetCell(i)];
	}
	i32 nextLink = 0;
	for (i32 i = 0; i < CELL_COUNT; i++) {
		TNodeCell& cell = m_Storage.cells[i];
		cell.nodes = cell.nodeCount ? m_Storage.nodeOrder + m_Cells[i].firstNode : nullptr;
		cell.neighbours = cell.neighbourCount ? m_Storage.cellIndex + m_Cells[i].neighbours : nullptr;
		StoreLinks(cell, m_Cells[i], nextLink);
		if (nd_log) {
			m_Storage.Log("Cell [%d][%d]; links count %d; nodes count %d", i / GRID_SIZE, i % GRID_SIZE, cell.neighbourCount,
			              cell.nodeCount);
		}
	}
	return true;
}

// The record behind the last link closes the list.
void CNodeIndexator::StoreLinks(TNodeCell& cell, const Cell& built, i32& next) {
	if (built.linkCount == 0) {
		return;
	}
	cell.linkIndex = m_Storage.linkIndices + next;
	for (i32 i = built.lastLink; i != -1; i = m_Links[i].next) {
		m_Storage.linkIndices[next++] = m_Links[i].link;
	}
	next++;
}

// --- The storage's part

// Whole numbers round all nodes.
void CNodeStorage::MeasureNodes() {
	QVec3 low = nodes[0].pos, high = low;
	f32 heights = 0;
	for (i32 i = 0; i < nodeCount; i++) {
		const QVec3& pos = nodes[i].pos;
		low = {std::min(low.x, pos.x), std::min(low.y, pos.y), std::min(low.z, pos.z)};
		high = {std::max(high.x, pos.x), std::max(high.y, pos.y), std::max(high.z, pos.z)};
		heights += pos.y;
	}
	meanHeight = FloatToInt(1.0f / f32(nodeCount) * heights);
	for (i32 axis = 0; axis < 3; axis++) {
		boundsMin[axis] = FloatToInt(std::floor(Component(low, axis)));
		boundsMax[axis] = FloatToInt(std::ceil(Component(high, axis)));
	}
	// Slightly more than a 255th, so that the last node is inside the grid. The nodes of a corridor may all be on one line
	// along an axis, and must still be found.
	const auto cellSize = [this](i32 axis) {
		return std::max(i32(std::ceil((f64(boundsMax[axis]) - boundsMin[axis]) * f64(0.0039215689f))), 1);
	};
	cellSizeX = cellSize(0);
	cellSizeZ = cellSize(2);
}

void CNodeStorage::IndexNodes(bool filter) {
	const CTimingScope timing("Index time");
	AllocIndexatorTag(-1);
	std::fill_n(cells, CELL_COUNT, TNodeCell());
	if (nodeCount >= 2) {
		MeasureNodes();
		CNodeIndexator(*this, filter).Build();
	}
	FreeIndexatorTag();
}
