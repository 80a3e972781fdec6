// Which nodes may be nearest to the points of a cell.
#pragma once

#include <bit>

#include "game/ai/navigation/graph/indexator_memory.h"
#include "game/ai/navigation/graph/node_storage.h"

struct TCellCandidate {
	QVec3 pos;
	f32 distance; // horizontal distance from the cell's centre
	i32 cell;     // that holds the node
	i32 node;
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
	struct Place {
		QVec3 pos;
		i32 cell;
		i32 node;
		i32 slice;
		i32 square; // square of cells
	};
	// The places of one slice in one square.
	struct Group {
		QVec3 min, max;
		i32 first;
		i32 end;
		f32 reach; // no cell of the present row is nearer to them
	};
	// Places within the height difference of each other.
	struct Slice {
		i32 firstGroup;
		i32 endGroup;
		f32 bottom, top;
		i32 nextGroup;
		i32 firstFound; // candidates of the slice, nearest first
		i32 lastFound;
	};
	// A place, or the next group of a slice, which comes before places at the same distance. As one number
	// it is quickest to compare; distances are never negative.
	struct Waiting {
		static constexpr u32 PLACE = 0x80000000;

		Waiting(f32 distance, u32 id) : key(u64(std::bit_cast<u32>(distance)) << 32 | id) {}
		f32 Distance() const { return std::bit_cast<f32>(u32(key >> 32)); }
		bool IsPlace() const { return u32(key) & PLACE; }
		i32 Index() const { return i32(u32(key) & ~PLACE); }
		bool operator<(const Waiting& other) const { return key > other.key; }

		u64 key;
	};

	void FindSlices();
	void MakeGroups();
	void SortGroups(i32 firstCell);
	void Wait(f32 distance, u32 id);
	void WaitForGroup(i32 slice);
	// Whether that candidate, if there is one, is nearer by more than the difference.
	bool IsFarBehind(i32 found, f32 distance) const {
		return found != -1 && f64(distance) - m_Found[found].distance > m_fDistanceDifference;
	}
	bool IsSliceDone(i32 slice, f32 distance) const;
	void OpenGroup(i32 slice, i32 ownCell, const QVec3& centre);
	bool IsCovered(const Place& place, f32 distance) const;
	void Take(const Place& place, f32 distance);
	void OrderTies(i32 ownCell, const QVec3& centre);

	CNodeStorage& m_Storage;
	f32 m_fHeightDifference;
	f64 m_fDistanceDifference;
	i32 m_nRow = -1;            // for which the groups are sorted
	TWorkArray<Place> m_Places; // group by group
	TWorkArray<Group> m_Groups;
	TWorkArray<Slice> m_Slices;
	TWorkArray<Waiting> m_Waiting; // a heap, the nearest on top
	TWorkArray<TCellCandidate> m_Found;
	TWorkArray<i32> m_Ranks; // ranks of nodes at the same distance
};
