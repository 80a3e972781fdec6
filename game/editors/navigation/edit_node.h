// Nodes and links as the node editor holds them: those of a graph, with what editing needs besides.
#pragma once

#include <algorithm>

#include "game/ai/navigation/graph/node_file_records.h"
#include "game/core/index_list.h"

class IScreenText;

// Heights and radii are stored in whole units, as far as they go.
inline u16 ToSize(f32 units) {
	return u16(std::clamp(units, 0.0f, 65535.0f));
}

// One way, as in the graph. Lives in the editor's memory and is made and deleted by its node alone.
struct TEditLink : TNavLink {
	TEditLink* prev = nullptr;
	TEditLink* next = nullptr;
};

// What a node file holds of a node, up to its first link, goes into files and stores; firstLink and the cell mean
// nothing here. The id is the node's place in the editor's list. The link count is right at any time, the number of
// tactics only after CNodeEditor::PackTactics.
struct TEditNode : TNodeFileRecord {
	// --- Links. All of them cope with a list that changes in their course ---
	// A new link, to no node yet, in front of the others or behind a given one; null without memory.
	TEditLink* AddLink();
	TEditLink* InsertLinkAfter(TEditLink& link);
	// The first link to that node with one of the flags; ANY_LINK finds all.
	TEditLink* FindLink(const TEditNode& target, i32 flagMask = ANY_LINK) const;
	// All links to that node with one of the flags, ALL_LINKS whatever they have. Answers how many were deleted.
	i32 DeleteLink(const TEditNode& target, u16 flagMask = ALL_LINKS);
	void DeleteLinksByFlags(u16 flagMask);
	void DeleteLastLinkByFlags(u16 flagMask);
	void RemoveLink(TEditLink* link);
	void DeleteAllLinks();
	// The shortest first. Pointers to links don't survive it.
	void SortLinks();

	// Without a screen text the host's is taken.
	void Render(u32 colour, f32 size, IScreenText* text = nullptr) const;

	static constexpr i32 ANY_LINK = -1;
	static constexpr u16 ALL_LINKS = 0xFFFF;

	bool isDrawn = false; // in this frame
	bool isSelected = false;
	i32 mark = -1;         // left by a walk through the graph; while a store accepts the graph, the id that it will have there
	QVec3 edge;            // away from a drop; means something only with NNF_EDGE
	f32 upperDistance = 0; // units above the ground, which the heights of the node and its links don't contain
	i32 group = -1;
	i32 member = -1; // the node's place in its group
	TEditLink* linkHead = nullptr;
	TEditLink* linkTail = nullptr;
};

// Walks in ascending order of ids.
class CEditNodeList : public TIndexList<TEditNode> {
public:
	using TIndexList::TIndexList;
	i32 GetBytes() const { return i32(sizeof(Node)) * GetCapacity(); }
};
