// Makes one-way links two-way, and removes links that others can replace.
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/editors/navigation/links/edit_path_search.h"
#include "game/editors/navigation/links/link_tools.h"
#include "game/editors/navigation/links/passage.h"
#include "game/editors/navigation/node_editor.h"

// --- The other direction

// Gives both directions the larger width and height of the two.
static void AgreeOnSizes(TEditLink& a, TEditLink& b) {
	const f32 width = std::max(a.passableWidth, b.passableWidth), height = std::max(a.passableHeight, b.passableHeight);
	for (TEditLink* link : {&a, &b}) {
		if (link->passableWidth < width) {
			SetPassage(*link, width, height);
		}
		link->passableHeight = u16(height);
	}
}

static void CopyWayBack(TEditNode& from, const TEditNode& to, const TNavLink& link) {
	CNodeEditor::Log("Find \"other link\" : added link from %d to %d", from.id, to.id);
	if (TEditLink* back = from.AddLink()) {
		static_cast<TNavLink&>(*back) = link;
		back->target = i16(to.id);
	}
}

// On uneven ground it may be possible to come down but not to get up.
static void TryWayBack(TEditNode& from, TEditNode& to, CGroundPoints& ground) {
	const QVec3 start = ground.Find(from), end = ground.Find(to);
	f32 height, width;
	if (!IsWayOpen(from, to, ground.sizes)) {
		return;
	}
	const GroundProfile profile = LinkDifferenceTest(start, end, ground.sizes.probe);
	if (profile == GP_REJECTED || !MeasureLinkWithEmulate(from, to, height, width)) {
		return;
	}
	if (TEditLink* link = from.AddLink()) {
		link->target = i16(to.id);
		link->length = Distance(from.pos, to.pos);
		link->flags |= NLF_AUTO;
		SetPassage(*link, width, height);
		SetUneven(*link, profile == GP_UNEVEN);
		UpdateLinkDoor(*link, from, to);
	}
}

void CNodeEditor::LinkOtherLink(bool testsUneven) {
	CGroundPoints ground;
	for (i32 id : nodes) {
		TEditNode& node = nodes[id];
		for (TEditLink* link = node.linkHead; link; link = link->next) {
			TEditNode* target = GetNode(link->target);
			if (!target) {
				continue;
			}
			if (TEditLink* back = target->FindLink(node)) {
				AgreeOnSizes(*link, *back);
			} else if ((link->flags & (NLF_AUTO | NLF_DIFF)) == NLF_AUTO) {
				CopyWayBack(*target, node, *link);
			} else if ((link->flags & NLF_AUTO) && testsUneven) {
				TryWayBack(*target, node, ground);
			}
		}
	}
}

// --- Long links that pass close to nodes on the way

namespace {

// A link as a line, to test whether nodes lie on it.
struct TLinkLine {
	const QVec3 from, to;
	const f32 length = Distance(from, to);

	bool IsNothing() const { return length < 0.001f; }
	bool Passes(const TEditNode& node) const {
		const f32 distance = PointSegmentDistance(node.pos, from, to);
		const f32 along = Dot(node.pos - from, to - from) / length;
		return distance < std::max(nd_linkfilterdist.Float(), 1.0f) && length > distance * std::max(nd_linkfilterfactor.Float(), 0.0f) &&
		       along >= 0 && along <= length;
	}
};

} // namespace

// Whether a node on the way has links to both ends, and also from them if the link leads back.
static bool IsBypassed(const CNodeEditor& editor, const TEditNode& node, const TEditNode& target) {
	const TLinkLine line{node.pos, target.pos};
	if (line.IsNothing()) {
		return false;
	}
	const bool leadsBack = target.FindLink(node);
	for (const TEditLink* link = node.linkHead; link; link = link->next) {
		if (link->target != node.id && link->target != target.id && editor.nodes.IsUsed(link->target)) {
			const TEditNode& between = editor.nodes[link->target];
			const bool isWayBack = target.FindLink(between) && between.FindLink(node);
			if (line.Passes(between) && between.FindLink(target) && (isWayBack || !leadsBack)) {
				return true;
			}
		}
	}
	return false;
}

// Whether the shortest alternative runs close to the link all the time.
static bool IsReplaced(const CNodeEditor& editor, CEditPathSearch& search, const TEditNode& node, const TEditNode& target,
                       const TEditLink& link) {
	const TLinkLine line{node.pos, target.pos};
	if (&node == &target || line.IsNothing() || !search.FindShortestPath(node, target, &link)) {
		return false;
	}
	for (i32 id = search.GetParent(target.id); id != node.id; id = search.GetParent(id)) {
		if (!line.Passes(editor.nodes[id])) {
			return false;
		}
	}
	return true;
}

// Removes both directions of those links of a node that the test finds needless.
template <class Test>
static void FilterNodeLinks(CNodeEditor& editor, TEditNode& node, u16 flagMask, Test isNeedless) {
	for (TEditLink *link = node.linkHead, *next; link; link = next) {
		next = link->next;
		TEditNode* target = editor.GetNode(link->target);
		if (target && isNeedless(*target, *link)) {
			next = NextLinkElsewhere(*link);
			node.DeleteLink(*target, flagMask);
			target->DeleteLink(node, flagMask);
		}
	}
}

void CNodeEditor::FilterLinks(bool isExact, bool isRestricted) {
	if (!isExact) {
		for (i32 id : nodes) {
			TEditNode& node = nodes[id];
			if (!(isRestricted && node.isSelected)) {
				FilterNodeLinks(*this, node, NLF_AUTO,
				                [&](const TEditNode& target, const TEditLink&) { return IsBypassed(*this, node, target); });
			}
		}
		return;
	}
	CEditPathSearch search(*this);
	i32 count = 0;
	for (i32 id : nodes) {
		TEditNode& node = nodes[id];
		if (++count % 100 == 0) {
			gm->DPrintf("Progress: %d node filtered", count);
		}
		if (node.isSelected || !isRestricted) {
			FilterNodeLinks(*this, node, NLF_AUTO | NLF_ALL,
			                [&](const TEditNode& target, const TEditLink& link) { return IsReplaced(*this, search, node, target, link); });
		}
	}
}
