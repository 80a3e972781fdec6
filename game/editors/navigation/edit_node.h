// The node editor's nodes and links: those of a graph, with additional data for editing.
#pragma once

#include <algorithm>

#include "game/ai/navigation/graph/node_file_records.h"
#include "game/core/index_list.h"

class IScreenText;

// Heights and radii are stored as whole units within the range of their type.
inline u16 ToSize(f32 units) {
	return u16(std::clamp(units, 0.0f, 65535.0f));
}

// One direction of a link, as in the graph. Kept in the editor's memory; only its node makes and deletes it.
struct TEditLink : TNavLink {
	TEditLink* prev = nullptr;
	TEditLink* next = nullptr;
};

// Node files and stores get the members of the base, except firstLink and the cell, which have no meaning here. The id is
// the node's index in the editor's list. The number of links is always up to date, but the number of tactics only after
// CNodeEditor::PackTactics.
struct TEditNode : TNodeFileRecord {
	// --- Links. All of these allow the list to change while they run ---
	// A new link without a target, at the front or behind the given one; null without memory.
	TEditLink* AddLink();
	TEditLink* InsertLinkAfter(TEditLink& link);
	// The first link to that node that has one of the flags. ANY_LINK finds every link.
	TEditLink* FindLink(const TEditNode& target, i32 flagMask = ANY_LINK) const;
	// Deletes all links to that node that have one of the flags, or all with ALL_LINKS. Returns how many were deleted.
	i32 DeleteLink(const TEditNode& target, u16 flagMask = ALL_LINKS);
	void DeleteLinksByFlags(u16 flagMask);
	void DeleteLastLinkByFlags(u16 flagMask);
	void RemoveLink(TEditLink* link);
	void DeleteAllLinks();
	// Sorts by length, shortest first. Pointers to links become invalid.
	void SortLinks();

	// Uses the host's screen text when none is given.
	void Render(u32 colour, f32 size, IScreenText* text = nullptr) const;

	static constexpr i32 ANY_LINK = -1;
	static constexpr u16 ALL_LINKS = 0xFFFF;

	bool isDrawn = false; // drawn in this frame
	bool isSelected = false;
	i32 mark = -1;         // result of a walk through the graph; while a store accepts the graph, the id of the node there
	QVec3 edge;            // direction away from a drop; only valid with NNF_EDGE
	f32 upperDistance = 0; // height above the ground, which isn't included in the heights of the node and its links
	i32 group = -1;
	i32 member = -1; // index within its group
	TEditLink* linkHead = nullptr;
	TEditLink* linkTail = nullptr;
};

// Walks in ascending order of ids.
class CEditNodeList : public TIndexList<TEditNode> {
public:
	using TIndexList::TIndexList;
	i32 GetBytes() const { return i32(sizeof(Node)) * GetCapacity(); }
};
