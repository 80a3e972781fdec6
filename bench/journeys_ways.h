// The navigation graph of a place: how a designer makes it in the node editor, and ways through it.
#pragma once

#include "bench/journeys_place.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/editors/navigation/node_editor.h"
#include "game/entities/traces/trace_request.h"
#include "host/script.h"

#include <algorithm>
#include <queue>

namespace journeys {

// --- Making it

inline i32 FindLink(CNodeEditor& editor, const QVec3& from, const QVec3& to) {
	const TEditNode *begin = editor.GetNode(editor.FindNearestNode(from)), *end = editor.GetNode(editor.FindNearestNode(to));
	return begin && end && begin->FindLink(*end);
}

// "Run" plays a step of the host's scripts.
template <class Run>
void DrawWays(Host& host, const Place& place, const Run& run) {
	static constexpr QVec3 BREAST = {0, 200, 0};
	run("set ai_disable 1");
	run("> startdebug");
	run("> begineditnodes");
	run("set nd_linkheightdeltamax 4000");
	run("set nd_analizespeed 1000"); // the work is the same, in fewer frames
	CNodeEditor& editor = *g_pNodeEditor;
	editor.AddNode(place.goals.front() + BREAST);
	for (const HandMadeNode& node : place.nodes) {
		editor.AddNode(node.at + BREAST);
	}
	run("> analizeworld spawn");
	while (editor.analysisMode != ANM_RELAX) {
		host.RunFrame();
	}
	run("> initpaths");
	for (const HandMadeNode& node : place.nodes) {
		if (TEditNode* made = node.isAccurate ? editor.GetNode(editor.FindNearestNode(node.at)) : nullptr) {
			made->flags |= NNF_ACCURATE;
		}
	}
	for (const Flight& flight : place.flights) {
		if (!FindLink(editor, flight.foot, flight.top)) {
			editor.SelectNodes(NSM_UNSELECT_ALL);
			editor.PickNode(flight.foot, true);
			editor.SelectSecondNode(editor.FindNearestNode(flight.top));
			run("> setnodelink set twoway diff");
		}
	}
	run("> accepteditnodes sort");
	run("> savenodes");
	run("> endeditnodes");
	run("set ai_disable 0");
}

// --- Ways through it

// The graph doesn't know the parked cars, round which people find their way as they go.
inline bool HasCarOn(const QVec3& from, const QVec3& to) {
	static constexpr BBox BODY = {{-350, 100, -350}, {350, 1500, 350}};
	TraceResult hit{};
	TraceRequest request{&hit, &from, &to, &BODY, GROUND_MASK};
	request.filter.typeMask = ET_TECHNICS;
	NavTraceBox(request);
	return IsTraceHit(hit);
}

// The nodes from the one nearest to his place to the one nearest to the goal; empty when there is no way.
inline std::vector<const TNavNode*> FindWay(const QVec3& from, const QVec3& to, CEntity* walker) {
	CNodeStorage& graph = *g_pGroundNodes;
	const TNavNode *start = graph.FindNodeHeap(from, walker), *goal = graph.FindNodeHeap(to, walker);
	if (!start || !goal) {
		return {};
	}
	std::vector<f32> lengths(size_t(graph.nodeCount), INFINITY);
	std::vector<i32> parents(size_t(graph.nodeCount), NO_NODE);
	std::priority_queue<std::pair<f32, i32>> open;
	lengths[size_t(start->id)] = 0;
	open.push({0, start->id});
	while (!open.empty()) {
		const auto [length, id] = open.top();
		open.pop();
		if (id == goal->id) {
			break;
		}
		if (-length > lengths[size_t(id)]) {
			continue;
		}
		const TNavNode& node = graph.nodes[id];
		for (i32 i = 0; i < node.linkCount; i++) {
			const TNavLink& link = node.links[i];
			const f32 other = Distance(node.pos, graph.nodes[link.target].pos) - length;
			if (other < lengths[size_t(link.target)] && !HasCarOn(node.pos, graph.nodes[link.target].pos)) {
				lengths[size_t(link.target)] = other;
				parents[size_t(link.target)] = id;
				open.push({-other, link.target});
			}
		}
	}
	std::vector<const TNavNode*> way;
	for (i32 id = goal->id; id != NO_NODE; id = parents[size_t(id)]) {
		way.push_back(&graph.nodes[id]);
	}
	std::reverse(way.begin(), way.end());
	return way.front() == start ? way : std::vector<const TNavNode*>();
}

inline f32 GetLength(const std::vector<const TNavNode*>& way) {
	f32 length = 0;
	for (size_t i = 1; i < way.size(); i++) {
		length += Distance(way[i - 1]->pos, way[i]->pos);
	}
	return length;
}

} // namespace journeys
