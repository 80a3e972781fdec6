// Measures the room around a node and its height above the ground, with boxes that move through the level's geometry.
#include <algorithm>

#include "engine/math/vector.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/editors/navigation/node_editor.h"

static constexpr f32 LEAST_ROOM = 450;
static constexpr f32 SAME_FLOOR = 450; // nodes with a larger difference in height aren't neighbours
static constexpr f32 SQUARE_IN_CIRCLE = 0.70710677f;

namespace {

// The requirements for a node in the console variables, read again for each node.
struct NodeLimits {
	f32 leastRadius = std::max(nd_minnoderadius.Float(), LEAST_ROOM);
	f32 leastHeight = std::max(nd_pathheightmin.Float(), LEAST_ROOM);
	f32 normalRadius = std::max(nd_pathwidthnormal.Float() * SQUARE_IN_CIRCLE, leastRadius);
	f32 normalHeight = std::max(nd_pathheightnormal.Float(), leastHeight);
	f32 radiusStep = std::max(nd_pathwidthstep.Float(), 1.0f) * SQUARE_IN_CIRCLE;
	f32 heightStep = std::max(nd_pathheightstep.Float(), 1.0f);
};

} // namespace

static BBox SquareBox(f32 halfSide, f32 height) {
	return {{-halfSide, 0, -halfSide}, {halfSide, height, halfSide}};
}

static TraceResult TraceUp(const TEditNode& node, f32 halfSide, f32 way) {
	return NavTrace(node.pos, node.pos + QVec3{0, way, 0}, SquareBox(halfSide, 1), GROUND_MASK);
}

static bool IsFree(const TraceResult& trace) {
	return !trace.startSolid && trace.fraction >= 1;
}

// --- Room

static f32 GetNeighbourDistance(const CEditNodeList& nodes, const TEditNode& node) {
	f32 nearest = std::max(nd_maxnoderadius.Float(), 1.0f);
	for (i32 id : nodes) {
		QVec3 way = nodes[id].pos - node.pos;
		if (id == node.id || std::abs(way.y) > SAME_FLOOR) {
			continue;
		}
		if (!(node.flags & NNF_FLY)) {
			way.y = 0;
		}
		nearest = std::min(nearest, VectorLength(way));
	}
	return nearest;
}

// The largest radius, up to the limit, at which a column of that height is free.
static f32 GrowRadius(const TEditNode& node, f32 height, const NodeLimits& limits, f32 radiusLimit) {
	static constexpr i32 MOST_STEPS = 1000;
	f32 radius = limits.leastRadius - 1;
	for (i32 step = 0; step < MOST_STEPS; step++) {
		const BBox column = SquareBox(radius * SQUARE_IN_CIRCLE, std::max(height - 1, 0.0f));
		if (NavTrace(node.pos, node.pos, column, GROUND_MASK).startSolid) {
			return step == 0 ? radius : radius - limits.radiusStep;
		}
		if (radius + limits.radiusStep > radiusLimit) {
			break;
		}
		radius += limits.radiusStep;
	}
	return radius;
}

NodeFault CNodeEditor::CheckNode(TEditNode& node, f32 closeLimit) {
	const NodeLimits limits;
	const bool isForced = node.flags & NNF_FORCED;
	const f32 neighbourDistance = GetNeighbourDistance(nodes, node);
	if (closeLimit < 0) {
		closeLimit = std::max(nd_nodecloselimit.Float(), 0.0f);
	}
	if (!isForced && neighbourDistance < closeLimit) {
		Log("Node %d is Bad (Close node test)", node.id);
		return NF_TOO_CLOSE;
	}

	const TraceResult ceiling = TraceUp(node, limits.leastRadius * SQUARE_IN_CIRCLE, limits.leastHeight);
	if (ceiling.startSolid) {
		Log("Node %d is Bad (height test start from solid)", node.id);
		node.radius = u16(LEAST_ROOM);
		node.height = ToSize(limits.leastHeight);
		if (!isForced) {
			return NF_TOO_LOW;
		}
		Log("Node %d forced, continue...", node.id);
		Log("Node %d have radius %d, height %d", node.id, node.radius, node.height);
		return NF_NONE;
	}
	const f32 height = ceiling.end.y - node.pos.y;
	NodeFault fault = NF_NONE;
	if (ceiling.fraction < 1) {
		Log("Node %d is Bad (height too small %.0f)", node.id, height);
		if (isForced) {
			Log("Node %d forced, continue...", node.id);
		} else {
			fault = NF_TOO_LOW;
		}
	}

	const f32 radiusLimit = nd_noderadiustype ? neighbourDistance : nd_maxnoderadius.Float();
	const f32 radius = GrowRadius(node, height, limits, std::max(radiusLimit, limits.leastRadius));
	const TraceResult up = TraceUp(node, radius * SQUARE_IN_CIRCLE - 1, std::max(nd_maxnodeheight.Float(), height - 1));
	node.radius = ToSize(radius);
	node.height = ToSize(up.end.y - node.pos.y);
	Log("Node before normalize %d have radius %d, height %d", node.id, node.radius, node.height);
	NormalizeNode(node);
	Log("Node %d have radius %d, height %d", node.id, node.radius, node.height);
	return node.radius >= limits.leastRadius && node.height >= limits.leastHeight ? NF_NONE : fault;
}

// If a node is wide but low, or narrow but high, exchanges some of one size for the other.
void CNodeEditor::NormalizeNode(TEditNode& node) {
	const NodeLimits limits;
	const f32 oldRadius = node.radius, oldHeight = node.height;
	const auto traceUp = [&](f32 radius, f32 way) { return TraceUp(node, radius * SQUARE_IN_CIRCLE - 1, way); };

	if (oldRadius >= limits.normalRadius) {
		if (oldHeight >= limits.normalHeight) {
			return;
		}
		for (f32 radius = oldRadius - limits.radiusStep; radius > limits.normalRadius; radius -= limits.radiusStep) {
			if (IsFree(traceUp(radius, limits.normalHeight))) {
				const f32 highest = std::max(nd_maxnodeheight.Float(), limits.leastHeight);
				node.height = ToSize(traceUp(radius, highest).end.y - node.pos.y);
				node.radius = ToSize(radius);
				return;
			}
		}
		return;
	}
	for (f32 height = oldHeight - limits.heightStep; height > limits.normalHeight; height -= limits.heightStep) {
		f32 radius = oldRadius;
		while (radius < limits.normalRadius && IsFree(traceUp(radius + limits.radiusStep, height))) {
			radius += limits.radiusStep;
		}
		if (radius >= limits.normalRadius) {
			node.radius = ToSize(radius);
			node.height = ToSize(height);
			return;
		}
	}
}

// --- Ground

void CNodeEditor::LowerNode(TEditNode& node, const BBox& box) {
	static constexpr f32 BOX_HEIGHT = 100;
	static constexpr f32 LEVEL_GROUND = 0.98f; // for the height of the normal
	static constexpr f32 SLOPE_FACTOR = 1.7f;
	const BBox probe = {{box.min.x, 0, box.min.z}, {box.max.x, BOX_HEIGHT, box.max.z}};
	const TraceResult down = TraceGround(node.pos, probe);
	if (down.startSolid) {
		node.upperDistance = 0;
		Log("WARNING: Cannot lower node %d (node in collision)", node.id);
		return;
	}
	if (down.fraction >= 1) {
		node.flags |= NNF_AIR;
		Log("WARNING: Cannot lower node %d (is that in air?)", node.id);
		return;
	}
	if (down.normal.y < LEVEL_GROUND) {
		node.flags |= NNF_SLOPING;
	}
	const f32 wanted = std::max(nd_nodeupperdist.Float(), 1.0f) * (node.flags & NNF_SLOPING ? SLOPE_FACTOR : 1);
	const QVec3 ground = down.end, above = ground + QVec3{0, wanted, 0};
	if (node.pos.y >= above.y) {
		node.pos = above;
	} else {
		const TraceResult up = NavTrace(ground, above, probe, GROUND_MASK);
		node.pos = up.startSolid ? above : up.end;
	}
	node.upperDistance = node.pos.y - ground.y;
	Log("Lowering node %d to position (%f %f %f); delta", node.id, node.pos.x, node.pos.y, node.pos.z);
}

void CNodeEditor::UnselectNormalNodes() {
	const f32 side = std::max(nd_autonodeboxside.Float(), 50.0f);
	for (i32 id : nodes) {
		if (nodes[id].isSelected && !(nodes[id].flags & NNF_AIR)) {
			LowerNode(nodes[id], SquareBox(side, 0));
		}
	}
	for (i32 id : nodes) {
		if (nodes[id].isSelected) {
			nodes[id].isSelected = CheckNode(nodes[id]) != NF_NONE;
		}
	}
}
