// Which nodes may be nearest to the points of a cell.
#pragma once

#include "game/ai/navigation/indexator_memory.h"
#include "game/ai/navigation/node_storage.h"

struct TCellCandidate {
	const TNavNode* node = nullptr;
	f32 distance = 0;            // from the cell's middle, without regard to height
	i32 cell = 0;                // that holds the node
	i32 nextInSlice = -1;
};

// For a cell these are the nodes outside it that are about as near as the nearest one at their height:
// going by distance, a node is left out when one of those already found stands at about its height and is
// nearer by more than the given difference.
//
// Every node would have to be looked at for every cell, so the nodes are gathered in groups that stand
// together at one height. Once a height has a candidate, its groups beyond the difference are never opened.
class TIndexCellCache {
public:
	TIndexCellCache(CNodeStorage& storage, f32 heightDifference, f64 distanceDifference);

	// Nearest first. Cells that follow one another in the grid are found quickest.
	const TWorkArray<TCellCandidate>& Find(i32 cell);

private:
	// Nodes of one slice in one square of cells.
	struct Group {
		QVec3 min, max;
		i32 firstNode;
		i32 endNode;
		f32 reach;               // no cell of the present row has a smaller distance to them
	};
	// Nodes that stand within the height difference of each other.
	struct Slice {
		i32 firstGroup;
		i32 endGroup;
		i32 nextGroup;
		i32 firstFound;          // candidates of the slice, nearest first
		i32 lastFound;
	};
	// Waits for its turn: a node, or the next group of slice ~id.
	struct Waiting {
		f32 distance;
		i32 id;
		bool operator<(const Waiting& other) const {
			return distance != other.distance ? distance > other.distance : id > other.id;
		}
	};

	void MakeGroups();
	void SortGroups(i32 firstCell);
	void Wait(f32 distance, i32 id);
	void WaitForGroup(i32 slice);
	bool IsSliceDone(const Slice& slice, f32 distance) const;
	void OpenGroup(i32 slice, i32 ownCell, const QVec3& centre);
	bool IsCovered(i32 slice, f32 height, f32 distance) const;
	void Take(i32 node, f32 distance);
	void OrderTies(i32 ownCell, const QVec3& centre);

	CNodeStorage& m_Storage;
	f32 m_fHeightDifference;
	f64 m_fDistanceDifference;
	i32 m_nRow = -1;                     // for which the groups are sorted
	TWorkArray<i32> m_Cells;             // of each node
	TWorkArray<i32> m_Slices;            // of each node
	TWorkArray<i32> m_Ranks;             // of each node among those at the same distance
	TWorkArray<i32> m_Nodes;             // of all groups
	TWorkArray<Group> m_Groups;
	TWorkArray<Slice> m_SliceList;
	TWorkArray<Waiting> m_Waiting;       // a heap, the nearest on top
	TWorkArray<TCellCandidate> m_Found;
};
