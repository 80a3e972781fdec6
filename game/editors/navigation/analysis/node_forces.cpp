// Moves nodes to better places: walls and other nodes push them away, and drops pull them back.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/editors/navigation/node_editor.h"

static f32 GetBoxHeight() {
	return std::max(nd_alignnodeheight.Float(), nd_pathheightmin.Float());
}

static BBox ColumnBox(f32 halfSide, f32 height) {
	return {{-halfSide, 0, -halfSide}, {halfSide, height, halfSide}};
}

// Visits horizontal directions all around.
template <class Visit>
static void VisitSectors(Visit visit) {
	static constexpr f32 WHOLE_TURN = 6.2831855f, MOST_SECTORS = 3600;
	const f32 step = WHOLE_TURN / std::clamp(nd_testsectors.Float(), 4.0f, MOST_SECTORS);
	for (f32 angle = 0; angle < WHOLE_TURN; angle += step) {
		visit(QVec3{std::cos(angle), 0, std::sin(angle)});
	}
}

// The share of the way that a thin column can move.
static f32 GetFreeShare(const QVec3& from, const QVec3& to) {
	const TraceResult trace = NavTrace(from, to, ColumnBox(1, GetBoxHeight()), GROUND_MASK);
	return trace.startSolid ? 0 : trace.fraction;
}

f32 CNodeEditor::DigUpNode(TEditNode& node, f32 force) {
	static constexpr f32 START = 2; // units off the node, where rays begin
	const f32 reach = std::max(nd_alignnoderadius.Float(), 450.0f) * 1.2f;
	QVec3 push;
	i32 blocked = 0;
	VisitSectors([&](const QVec3& direction) {
		const f32 share = GetFreeShare(node.pos + direction * START, node.pos + direction * reach);
		if (share < 1) {
			push -= direction * (force * (1 - share));
			blocked++;
		}
	});
	if (blocked == 0) {
		return 0;
	}
	push = push / f32(blocked);
	const f32 length = VectorLength(push);
	Log("Node %d digup force %f", node.id, length);
	node.pos += push;
	return length;
}

// --- Aligning

static constexpr i32 MOST_NEIGHBOURS = 10;

struct Neighbour {
	f32 distance;
	const TEditNode* node;
	bool operator<(const Neighbour& other) const { return distance < other.distance; }
};

// The nearest nodes within reach, sorted by distance.
static i32 FindNeighbours(const CEditNodeList& nodes, const TEditNode& node, f32 reach, Neighbour (&found)[MOST_NEIGHBOURS]) {
	static constexpr f32 SAME_PLACE = 0.00001f;
	i32 count = 0;
	for (i32 id : nodes) {
		const Neighbour candidate = {Distance(nodes[id].pos, node.pos), &nodes[id]};
		if (id == node.id || candidate.distance < SAME_PLACE || candidate.distance > reach) {
			continue;
		}
		Neighbour* place = std::upper_bound(found, found + count, candidate);
		if (place == found + MOST_NEIGHBOURS) {
			continue;
		}
		count = std::min(count + 1, MOST_NEIGHBOURS);
		std::move_backward(place, found + count - 1, found + count);
		*place = candidate;
	}
	return count;
}

static QVec3 GetNodeForce(const CEditNodeList& nodes, const TEditNode& node) {
	const f32 reach = std::max(nd_alignnoderelaxdist.Float(), 1.0f);
	const f32 edgeFactor = nd_alignnodeedgefactor.Float() < 0 ? 1 : nd_alignnodeedgefactor.Float();
	Neighbour neighbours[MOST_NEIGHBOURS];
	const i32 count = FindNeighbours(nodes, node, reach, neighbours);
	QVec3 force;
	for (i32 i = 0; i < count; i++) {
		const auto& [distance, other] = neighbours[i];
		const f32 nearness = 1 - distance / reach;
		const f32 strength = std::max(nd_alignnodeforce.Float(), 1.0f) * nearness * nearness;
		const bool areEdges = node.flags & other->flags & NNF_EDGE;
		force += (node.pos - other->pos) / distance * (areEdges ? strength * edgeFactor : strength);
	}
	return force;
}

// Looks for walls along the ground, including sloping ground.
static QVec3 GetWallForce(const TEditNode& node) {
	static constexpr QVec3 UP = {0, 1, 0}, DEPTH = {0, 10000, 0};
	const TraceResult ground = NavTrace(node.pos, node.pos - DEPTH, {}, 0);
	const QVec3 normal = ground.startSolid || ground.fraction >= 1 ? UP : ground.normal;
	const f32 reach = std::max(nd_alignwallrelaxdist.Float(), 1.0f);
	QVec3 force;
	VisitSectors([&](const QVec3& direction) {
		const QVec3 along = Cross(normal, Cross(direction, normal));
		const f32 blocked = 1 - GetFreeShare(node.pos, node.pos + along * reach);
		force -= along * (std::max(nd_alignwallforce.Float(), 1.0f) * blocked * blocked);
	});
	return force;
}

// Slides along obstacles. False when the box is stuck in something.
static bool SlideBox(QVec3& place, QVec3 way, const BBox& box) {
	static constexpr i32 MOST_TURNS = 3;
	for (i32 turn = 0; turn < MOST_TURNS; turn++) {
		const TraceResult trace = NavTrace(place, place + way, box, GROUND_MASK);
		if (trace.startSolid) {
			return false;
		}
		if (trace.fraction == 1) {
			place += way;
			return true;
		}
		const QVec3 rest = way * (1 - trace.fraction);
		way = rest - trace.normal * Dot(trace.normal, rest);
		place = trace.end;
	}
	return true;
}

static bool HasFloor(const QVec3& place) {
	const TraceResult floor = TraceGround(place, ColumnBox(std::max(nd_alignnodelowerside.Float(), 0.0f), 1));
	return floor.startSolid || place.y - floor.end.y < nd_alignnodelowerlimit.Float();
}

void CNodeEditor::AlignNode(TEditNode& node) {
	static constexpr f32 SQUARE_IN_CIRCLE = 0.70710677f;
	if (nodes.GetCount() < 2) {
		return;
	}
	QVec3 force = GetNodeForce(nodes, node) + GetWallForce(node);
	if (node.flags & NNF_EDGE) {
		force += node.edge * nd_alignnodeedgeforce.Float();
	}
	if (VectorLength(force) < nd_alignforcelimit.Float()) {
		gm->Printf("Node %d skiped, force %f", node.id, VectorLength(force));
		return;
	}
	const BBox box = ColumnBox(std::max(nd_alignnoderadius.Float(), 450.0f) * SQUARE_IN_CIRCLE, GetBoxHeight());
	QVec3 place = node.pos;
	node.isSelected = false;
	if (!SlideBox(place, force, box)) {
		// If nothing pushes the node out, it is selected for the designer to check.
		node.isSelected = DigUpNode(node, std::max(nd_digupforce.Float(), 1.0f)) < nd_aligndigupmarkforce.Float();
	} else if (HasFloor(place)) {
		node.pos = place;
		LowerNode(node, box);
		node.flags &= u16(~NNF_EDGE);
	} else if (!(node.flags & NNF_EDGE)) {
		node.edge = node.pos - place;
		node.flags |= NNF_EDGE;
	}
}
