// Searches for ways: the navigation's own beside the A* search of the Boost Graph Library on the same graph, and goal-only
// searches across a large grid.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <random>
#include <vector>

#include <boost/graph/astar_search.hpp>
#include <boost/graph/compressed_sparse_row_graph.hpp>

#include "game/ai/navigation/search/goal_criteria.h"
// The calls to the heap are counted as the tests of the physics library do it.
#include "tests/physics/library/heap_watch.cpp"
#include "tests/support/test_host.h"

namespace {

using Clock = std::chrono::steady_clock;

struct Edge {
	i32 from, to;
	f32 length;
};

struct Graph {
	std::vector<QVec3> places;
	std::vector<Edge> edges; // those of a node follow one another
};

Graph MakeGrid(i32 side) {
	Graph graph;
	for (i32 i = 0; i < side * side; i++) {
		graph.places.push_back({f32(i % side * 1000), 0, f32(i / side * 1000)});
		for (const i32 next : {i - side, i - 1, i + 1, i + side}) {
			const bool isRowEnd = (next == i - 1 && i % side == 0) || (next == i + 1 && next % side == 0);
			if (next >= 0 && next < side * side && !isRowEnd) {
				graph.edges.push_back({i, next, 1000});
			}
		}
	}
	return graph;
}

// Nodes anywhere on a plain, each with two-way links to its nearest ones.
Graph MakePlain(i32 nodes, size_t links) {
	Graph graph;
	std::mt19937 random(1);
	std::uniform_real_distribution<f32> place(0, 200000);
	for (i32 i = 0; i < nodes; i++) {
		graph.places.push_back({place(random), 0, place(random)});
	}
	std::vector<Edge> pairs;
	for (i32 i = 0; i < nodes; i++) {
		std::vector<Edge> near;
		for (i32 k = i + 1; k < nodes; k++) {
			near.push_back({i, k, Distance(graph.places[size_t(i)], graph.places[size_t(k)])});
		}
		const size_t kept = std::min<size_t>(near.size(), 8);
		std::partial_sort(near.begin(), near.begin() + std::ptrdiff_t(kept), near.end(),
		                  [](const Edge& a, const Edge& b) { return a.length < b.length; });
		pairs.insert(pairs.end(), near.begin(), near.begin() + std::ptrdiff_t(kept));
	}
	std::sort(pairs.begin(), pairs.end(), [](const Edge& a, const Edge& b) { return a.length < b.length; });
	pairs.resize(std::min(pairs.size(), links / 2));
	for (const Edge& edge : pairs) {
		graph.edges.push_back(edge);
		graph.edges.push_back({edge.to, edge.from, edge.length});
	}
	std::stable_sort(graph.edges.begin(), graph.edges.end(), [](const Edge& a, const Edge& b) { return a.from < b.from; });
	return graph;
}

struct Query {
	i32 start, goal;
};

std::vector<Query> MakeQueries(const Graph& graph, i32 count) {
	std::mt19937 random(2);
	std::uniform_int_distribution<i32> node(0, i32(graph.places.size()) - 1);
	std::vector<Query> queries;
	for (i32 i = 0; i < count; i++) {
		queries.push_back({node(random), node(random)});
	}
	return queries;
}

// Microseconds for each query, and the sum of the ways' lengths, by which the libraries can be compared.
struct Result {
	f64 time, length;
	i32 found;
	i32 heapCalls;
};

// The fastest of some rounds, so that a busy machine doesn't count.
template <class Library>
Result Measure(Library& library, const std::vector<Query>& queries) {
	f64 fastest = std::numeric_limits<f64>::max();
	Result result{};
	for (i32 round = 0; round < 15; round++) {
		result = {};
		HeapWatch heap;
		const auto start = Clock::now();
		for (const Query& query : queries) {
			const f32 length = library.Find(query);
			result.found += length >= 0;
			result.length += std::max(length, 0.0f);
		}
		const f64 time = std::chrono::duration<f64, std::micro>(Clock::now() - start).count() / f64(queries.size());
		fastest = std::min(fastest, time);
		result.heapCalls = heap.Calls() / i32(queries.size());
	}
	result.time = fastest;
	return result;
}

struct Ours {
	CNodeStorage& ground = *g_pGroundNodes;

	explicit Ours(const Graph& graph) {
		ground.Clear();
		if (!ground.AllocateNodes(i32(graph.places.size())) || !ground.AllocateLinks(i32(graph.edges.size()))) {
			std::fprintf(stderr, "no memory\n");
			std::exit(1);
		}
		for (i32 i = 0; i < ground.nodeCount; i++) {
			ground.nodes[i].id = i16(i);
			ground.nodes[i].pos = graph.places[size_t(i)];
		}
		for (i32 i = 0; i < ground.linkCount; i++) {
			const Edge& edge = graph.edges[size_t(i)];
			TNavNode& from = ground.nodes[edge.from];
			from.links = from.linkCount++ ? from.links : &ground.links[i];
			ground.links[i].target = i16(edge.to);
			ground.links[i].length = edge.length;
		}
		ground.loaded = true;
	}
	~Ours() { ground.Clear(); }

	// The cost that the search has found, to be compared.
	f32 Find(const Query& query) { return Run<TNodeMovement>(query); }
	template <class TCriterion>
	f32 Run(const Query& query) {
		TNodeSearch<TCriterion> search;
		search.m_wOptions |= NSO_GOAL_ONLY;
		search.m_pStartNode = &ground.nodes[query.start];
		search.m_pGoalNode = &ground.nodes[query.goal];
		search.Search(nullptr);
		return search.m_fResultLength < 0 ? -1 : ground.searchStates[query.goal].g;
	}
};

struct OursAsActor : Ours {
	using Ours::Ours;
	f32 Find(const Query& query) { return Run<TCommonMovement>(query); }
};

class Boost {
	using Lengths = boost::property<boost::edge_weight_t, f32>;
	using Net = boost::compressed_sparse_row_graph<boost::directedS, boost::no_property, Lengths>;
	using Vertex = boost::graph_traits<Net>::vertex_descriptor;

	struct Found {};
	struct Stop : boost::default_astar_visitor {
		explicit Stop(Vertex goal) : goal(goal) {}
		void examine_vertex(Vertex vertex, const Net&) {
			if (vertex == goal) {
				throw Found();
			}
		}
		Vertex goal;
	};

	const Graph& graph;
	Net net;
	std::vector<f32> distances, costs;
	std::vector<Vertex> parents;
	std::vector<boost::default_color_type> colours;

public:
	explicit Boost(const Graph& graph)
		: graph(graph), distances(graph.places.size()), costs(graph.places.size()), parents(graph.places.size()),
		  colours(graph.places.size()) {
		std::vector<std::pair<size_t, size_t>> ends;
		std::vector<Lengths> lengths;
		for (const Edge& edge : graph.edges) {
			ends.emplace_back(edge.from, edge.to);
			lengths.emplace_back(edge.length);
		}
		net = Net(boost::edges_are_sorted, ends.begin(), ends.end(), lengths.begin(), graph.places.size());
	}
	f32 Find(const Query& query) {
		const QVec3& goal = graph.places[size_t(query.goal)];
		const auto index = boost::get(boost::vertex_index, net);
		try {
			boost::astar_search(
				net, Vertex(query.start), [&](Vertex vertex) { return ChebyshevDistance(graph.places[vertex], goal); },
				boost::visitor(Stop(Vertex(query.goal)))
					.predecessor_map(boost::make_iterator_property_map(parents.begin(), index))
					.distance_map(boost::make_iterator_property_map(distances.begin(), index))
					.rank_map(boost::make_iterator_property_map(costs.begin(), index))
					.color_map(boost::make_iterator_property_map(colours.begin(), index)));
		} catch (const Found&) {
			return distances[size_t(query.goal)];
		}
		return -1;
	}
};

template <class Library>
void Report(const char* name, const Graph& graph, const std::vector<Query>& queries) {
	Library library(graph);
	const Result result = Measure(library, queries);
	std::printf("  %-22s %7.1f us a search, %6.0f searches a second, %2d calls to the heap; %d ways of %.0f m\n", name,
	            result.time, 1e6 / result.time, result.heapCalls, result.found, result.length / 1000);
}

} // namespace

int main() {
	TestGame game;
	const Graph plain = MakePlain(4000, 30000);
	const std::vector<Query> queries = MakeQueries(plain, 1000);
	std::printf("%zu nodes, %zu links, from any node to any other\n", plain.places.size(), plain.edges.size());
	Report<Ours>("TNodeMovement", plain, queries);
	Report<OursAsActor>("TCommonMovement", plain, queries);
	Report<Boost>("boost::astar_search", plain, queries);

	const Graph grid = MakeGrid(100);
	const std::vector<Query> across(1000, {0, 9999});
	std::printf("%zu nodes of a grid, from corner to corner\n", grid.places.size());
	Report<Ours>("TNodeMovement", grid, across);
	Report<Boost>("boost::astar_search", grid, across);
}
