// The automatic links of a node. A quick test decides which nodes it is linked to: the ground between them must have no
// gaps or steps, and a small box must get through. Then the free width and height of each link are measured.
#include <algorithm>

#include "engine/math/angles.h"
#include "game/ai/navigation/graph/indexator_memory.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/editors/navigation/links/link_tools.h"
#include "game/editors/navigation/links/passage.h"
#include "game/editors/navigation/node_editor.h"

static constexpr i32 MOST_LINKS = 16; // for a node on the ground

namespace {

class CLinkTest {
public:
	CLinkTest(TEditNode& node, u16 linkFlags, CGroundPoints& ground)
		: m_Node(node), m_Ground(ground), m_vFrom(ground.Find(node)), m_wFlags(linkFlags) {}

	void TestTarget(TEditNode& target) {
		CNodeEditor::Log("Fast test link from %d to %d", m_Node.id, target.id);
		TEditLink* link = m_Node.FindLink(target);
		if (link) {
			CNodeEditor::Log("  link already exist");
			if (!(link->flags & NLF_AUTO)) {
				CNodeEditor::Log("  manual link skiped...");
				return;
			}
		}
		const QVec3 to = m_Ground.Find(target);
		if (!IsInReach(to)) {
			if (link) {
				CNodeEditor::Log("  link deleted");
				m_Node.RemoveLink(link);
			}
		} else if (link) {
			Refresh(*link, target, to);
		} else {
			TryLink(target, to);
		}
	}

private:
	bool IsInReach(const QVec3& to) const {
		const QVec3 way = to - m_vFrom;
		const f32 highest = nd_linkheightdeltamax.Float(), longest = nd_linklengthmax.Float();
		if (highest > 0 && std::abs(way.y) > highest) {
			CNodeEditor::Log("  Nodes on different height - link rejected");
			return false;
		}
		const f32 length = VectorLength(way);
		if (longest > 0 && length > longest) {
			CNodeEditor::Log("  Link exceed link length limit %f - link rejected", length);
			return false;
		}
		const f32 slope = std::abs(std::atan2(way.y, VectorLength(Horizontal(way)))) * f32(DEGREES_PER_RADIAN);
		if (slope > nd_linkyawmax.Float()) {
			CNodeEditor::Log("  Link exceed link yaw limit %f - link rejected", slope);
			return false;
		}
		return true;
	}

	GroundProfile TestWay(const TEditNode& target, const QVec3& to) const {
		return IsWayOpen(m_Node, target, m_Ground.sizes) ? LinkDifferenceTest(m_vFrom, to, m_Ground.sizes.probe) : GP_REJECTED;
	}

	void Fill(TEditLink& link, TEditNode& target, const QVec3& to, GroundProfile profile) {
		link.length = Distance(m_vFrom, to);
		SetPassage(link, m_Ground.sizes.width, m_Ground.sizes.height);
		SetUneven(link, profile == GP_UNEVEN);
		UpdateLinkDoor(link, m_Node, target);
	}

	void Refresh(TEditLink& link, TEditNode& target, const QVec3& to) {
		const GroundProfile profile = TestWay(target, to);
		if (profile == GP_REJECTED) {
			CNodeEditor::Log("  Link deleted");
			m_Node.RemoveLink(&link);
			return;
		}
		Fill(link, target, to, profile);
		if (IsOutOfOrder(link)) {
			m_Node.SortLinks();
		}
	}

	void TryLink(TEditNode& target, const QVec3& to) {
		const f32 length = Distance(m_vFrom, to);
		if (m_Node.linkCount >= MOST_LINKS && length >= m_Node.linkTail->length) {
			return;
		}
		const GroundProfile profile = TestWay(target, to);
		TEditLink* link = profile != GP_REJECTED ? InsertLinkByLength(m_Node, length) : nullptr;
		if (!link) {
			return;
		}
		link->target = i16(target.id);
		link->flags |= m_wFlags;
		Fill(*link, target, to, profile);
		if (m_Node.linkCount > MOST_LINKS) {
			m_Node.DeleteLastLinkByFlags(NLF_AUTO);
		}
		CNodeEditor::Log("  Link accepted");
	}

	TEditNode& m_Node;
	CGroundPoints& m_Ground;
	const QVec3 m_vFrom; // ground point of the node
	const u16 m_wFlags;
};

} // namespace

// Hand-made links are measured too, but kept whatever the result.
static void TestLinkBounds(TEditNode& node, TEditLink& link, const TEditNode& target) {
	CNodeEditor::Log("Bounds test link from %d to %d", node.id, target.id);
	f32 height, width;
	if (MeasureLinkWithEmulate(node, target, height, width)) {
		CNodeEditor::Log("**test link result: width %.0f;  height %.0f", width, height);
		SetPassage(link, width, height);
	} else if (link.flags & NLF_AUTO) {
		CNodeEditor::Log("complete test fail - link deleted");
		node.RemoveLink(&link);
	}
}

namespace {

struct Candidate {
	f32 distance;
	i32 id;
	bool operator<(const Candidate& other) const { return distance != other.distance ? distance < other.distance : id < other.id; }
};

} // namespace

void CNodeEditor::TestNodeLinks(TEditNode& node, u16 linkFlags, bool onlySelected, CGroundPoints& ground) {
	TWorkArray<Candidate> candidates;
	candidates.reserve(size_t(nodes.GetCount()));
	const QVec3 from = ground.Find(node);
	for (i32 id : nodes) {
		const TEditNode& target = nodes[id];
		if (&target != &node && !(target.flags & NNF_FLY) && (target.isSelected || !onlySelected)) {
			candidates.push_back({Distance(from, ground.Find(target)), id});
		}
	}
	// The nearest come first: a node that has all its links then refuses the others without a look at the ground between them.
	const f32 longest = nd_linklengthmax.Float();
	const auto isInReach = [longest](const Candidate& one) { return !(longest > 0 && one.distance > longest); };
	std::sort(candidates.begin(), std::partition(candidates.begin(), candidates.end(), isInReach));

	node.SortLinks();
	CLinkTest test(node, linkFlags, ground);
	for (const Candidate& candidate : candidates) {
		test.TestTarget(nodes[candidate.id]);
	}
	for (TEditLink *link = node.linkHead, *next; link; link = next) {
		next = link->next;
		const TEditNode* target = GetNode(link->target);
		if (target && (target->isSelected || !onlySelected)) {
			TestLinkBounds(node, *link, *target);
		}
	}
}
