// Path searches: the game's own, compared with the A* search of the Boost Graph Library on the same graph; searches for a goal across a
// large grid; and plans of soldiers that need several searches.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <random>
#include <vector>

#include <boost/graph/astar_search.hpp>
#include <boost/graph/compressed_sparse_row_graph.hpp>

#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior_registry.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/parties.h"
#include "game/entities/manager/entity_manager.h"
#include "host/world/world.h"
// Counts the calls to the heap, in the same way as the tests of the physics library.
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
	std::vector<Edge> edges; // the edges of a node are adjacent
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

	// The cost that the search has found, for the comparison.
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

// A soldier in one corner, who knows an enemy in the opposite one, and has a friend in the next one. Every seventh node is a
// camper point.
struct Planner : Ours {
	static constexpr QVec3 SIDES[] = {{1, 0, 0}, {0, 0, 1}, {-1, 0, 0}, {0, 0, -1}};
	CTAIMaster squad;
	CActor& soldier = Place(0);
	CActor& other = Place(99);

	explicit Planner(const Graph& graph) : Ours(graph) {
		if (!ground.AllocateTactics((ground.nodeCount + 6) / 7)) {
			std::exit(1);
		}
		for (i32 i = 0; i < ground.tacticCount; i++) {
			TNavNode& node = ground.nodes[i * 7];
			node.flags = NNF_CAMPER;
			node.tactics = &ground.tactics[i];
			node.tacticCount = 1;
			ground.tactics[i] = {SIDES[i % 4], 500, NTF_CAMPER, 0};
		}
		ground.IndexNodes(false);
		InitPathCache(8);
		InitBehaviorPools();
		soldier.m_pMaster = &squad;
		soldier.m_nMasterSlot = squad.m_Friends.Take();
		squad.m_Friends[soldier.m_nMasterSlot].m_pActor = &soldier;
		TEnemyMemory& enemy = soldier.m_EnemyMemory;
		enemy.pNode = &ground.nodes[ground.nodeCount - 1];
		enemy.vPosition = squad.m_Enemies[squad.m_Enemies.Take()].m_vPos = enemy.pNode->pos;
		enemy.m_nEnemyMemoryState = EMS_SEEN;
	}
	~Planner() {
		soldier.m_pMaster = nullptr;
		for (CActor* actor : {&soldier, &other}) {
			DeleteObject(actor->m_pAttackBrain);
			g_pEM->Destroy(actor);
		}
		ReleaseBehaviorPools();
		FreePathCache();
	}
	CActor& Place(i32 node) {
		CActor& actor = static_cast<CActor&>(*g_pEM->Create(ET_ACTOR));
		actor.m_nParty = EAP_NAZI;
		actor.origin = ground.nodes[node].pos;
		actor.room = 0;
		actor.m_WorldBox = {actor.origin, actor.origin + QVec3{300, 1800, 300}};
		actor.m_dwState |= ESB_WORLD_BOX_VALID;
		g_pEM->LinkToRooms(&actor);
		if (!actor.m_pAttackBrain) {
			actor.m_pAttackBrain = MakeObject<CAttackBrain>(TAG_LEVEL, &actor);
		}
		return actor;
	}
	// The length of the way that he chooses.
	f32 Plan(EBehaviorType type) {
		auto* plan = static_cast<CTAIBaseBehavior*>(CreateBehavior(type, &soldier));
		const f32 length = plan->Begin() && plan->m_pPath ? plan->m_pPath->m_fTotalLength : -1;
		plan->Stop();
		DeleteBehavior(plan);
		return length;
	}
};

struct Camper : Planner {
	using Planner::Planner;
	f32 Find(const Query&) { return Plan(behavior_camp); }
};

struct Fugitive : Planner {
	using Planner::Planner;
	f32 Find(const Query&) { return Plan(behavior_fleetofriend); }
};

template <class Library>
void Report(const char* name, const Graph& graph, const std::vector<Query>& queries) {
	Library library(graph);
	const Result result = Measure(library, queries);
	std::printf("  %-22s %7.1f us a search, %6.0f searches a second, %2d calls to the heap; %d ways of %.0f m\n", name, result.time,
	            1e6 / result.time, result.heapCalls, result.found, result.length / 1000);
}

} // namespace

int main() {
	TestFolder folder;
	TestGame game;
	folder.Write("levels/plain/plain.map", "room plain\nvolume -1000 -1000 -1000  200000 5000 200000\n");
	game.host.world->Load("levels/plain/plain.map");
	g_pEM->m_nRooms = 1;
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
	const std::vector<Query> plans(20, across[0]);
	Report<Camper>("plan of \"camp\"", grid, plans);
	Report<Fugitive>("plan of \"fleetofriend\"", grid, plans);
}
