// Fills a level with nodes: each one surrounds itself with new ones until there is no more room.
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/editors/navigation/node_editor.h"
#include "game/entities/entity.h"
#include "game/entities/traces/trace_request.h"

// The share of its step that a probe must be able to move.
static f32 GetLeastShare() {
	return std::clamp(nd_autonodefractionlimit.Float(), 0.0f, 1.0f);
}

// Whether the straight line between the places is free.
static bool IsLineFree(const QVec3& from, const QVec3& to) {
	const TraceResult line = NavTrace(from, to, {}, 0);
	return !line.startSolid && line.fraction >= 1;
}

// --- On the ground: tries horizontal steps first, then rising ones

static constexpr QVec3 DIRECTIONS[] = {{-1, 0, -1}, {0, 0, -1}, {1, 0, -1}, {-1, 0, 0}, {1, 0, 0}, {-1, 0, 1}, {0, 0, 1}, {1, 0, 1}};

// How far the probe gets in that direction. False when that is too near.
static bool ProbeStep(const QVec3& source, const QVec3& direction, const BBox& probe, QVec3& spot) {
	static constexpr f32 PROBE_STEPS = 1.5f;
	const QVec3 step = direction * std::max(nd_autonodeside.Float(), 10.0f);
	const TraceResult way = NavTrace(source, source + step * PROBE_STEPS, probe, GROUND_MASK);
	if (Distance(source, way.end) / VectorLength(step) < GetLeastShare()) {
		return false;
	}
	spot = way.fraction >= 1 ? source + step : way.end - direction * std::max(nd_minnoderadius.Float(), 450.0f);
	return true;
}

// The probe also stands on an edge that only its side touches. Nobody would get to a node that hangs there.
static bool HasGroundInMiddle(const QVec3& ground) {
	const QVec3 step = {0, std::max(nd_linkgrounddifference.Float(), 1.0f), 0};
	const TraceResult middle = NavTrace(ground + step, ground - step, {}, GROUND_MASK);
	return middle.startSolid || middle.fraction < 1;
}

void CNodeEditor::SpawnNodes(const QVec3& source) {
	const f32 side = std::max(nd_autonodeboxside.Float(), 50.0f);
	const BBox probe = {{-side, 0, -side}, {side, std::max(nd_autonodeboxheight.Float(), 50.0f), side}};
	const f32 rise = nd_autonodeupperfactor.Float() < 0 ? 1 : nd_autonodeupperfactor.Float();
	for (const f32 up : {0.0f, rise}) {
		for (const QVec3& level : DIRECTIONS) {
			QVec3 spot;
			if (!ProbeStep(source, {level.x, up, level.z}, probe, spot)) {
				continue;
			}
			TraceResult ground = TraceGround(spot, probe);
			if (!HasGroundInMiddle(ground.end)) {
				spot -= level * (2 * side);
				ground = TraceGround(spot, probe);
			}
			const QVec3 place = ground.end + QVec3{0, std::max(nd_nodeupperdist.Float(), 1.0f), 0};
			if (ground.startSolid || ground.fraction >= 1 || !HasGroundInMiddle(ground.end) || !IsLineFree(ground.end, place)) {
				continue;
			}
			TEditNode* node = AddNode(place);
			if (node && CheckNode(*node, std::max(nd_autonodecloselimit.Float(), 10.0f)) != NF_NONE) {
				FreeNode(node->id);
			}
		}
	}
}

// --- In the air: a lattice

static constexpr QVec3 FLY_DIRECTIONS[] = {{0, 0, -1}, {-1, 0, 0}, {1, 0, 0}, {0, 0, 1}, {0, 1, 0}, {0, -1, 0}};

static TraceResult TraceFlight(const QVec3& from, const QVec3& to, const BBox& cube) {
	TraceResult result{};
	TraceRequest request{&result, &from, &to, &cube, GROUND_MASK};
	request.filter.typeMask = ET_OBSTACLES;
	NavTraceBox(request);
	return result;
}

static bool HasFlyNode(const CEditNodeList& nodes, const QVec3& place) {
	const f32 reach = std::max(nd_minnoderadius.Float(), 10.0f) - 3;
	const BBox box = BBoxMoved({{-reach, -reach, -reach}, {reach, reach, reach}}, place);
	for (i32 id : nodes) {
		if ((nodes[id].flags & NNF_FLY) && BBoxContainsPoint(box, nodes[id].pos)) {
			return true;
		}
	}
	return false;
}

void CNodeEditor::SpawnFlyNodes(const QVec3& source) {
	const f32 step = std::max(nd_maxnoderadius.Float(), 10.0f);
	const f32 side = std::max(nd_autonodeboxside.Float(), 50.0f) - 5;
	const BBox cube = {{-side, -side, -side}, {side, side, side}};
	CEntity* limits = debugEntity.Get();
	for (const QVec3& direction : FLY_DIRECTIONS) {
		const QVec3 target = source + direction * step;
		const TraceResult way = TraceFlight(source, target, cube);
		if (way.startSolid || Distance(source, way.end) / step < GetLeastShare()) {
			continue;
		}
		const QVec3 place = way.fraction < 1 ? way.end - direction * side : target;
		const bool isOutside = limits && !BBoxContainsPoint(*limits->GetWorldBoxCached(), place);
		if (isOutside || !IsLineFree(way.end, place) || HasFlyNode(nodes, place)) {
			continue;
		}
		if (TEditNode* node = AddNode(place)) {
			node->flags |= NNF_FLY;
		}
	}
}
