// Navigation: cells of large graphs, and the nearest node in them.
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <functional>
#include <vector>

#include "bench/linked_nodes.h"
#include "game/core/random.h"
#include "host/world/world.h"
#include "tests/support/test_host.h"

namespace {

constexpr i32 SIDE = 200000; // of the level

f64 Seconds(const std::function<void()>& run) {
	const auto start = std::chrono::steady_clock::now();
	run();
	return std::chrono::duration<f64>(std::chrono::steady_clock::now() - start).count();
}

f32 RandomPlace() {
	return f32(Random() % 2000) * 0.0005f * SIDE;
}

// Nodes at random places, each linked with those within seven metres.
void DrawGraph(CNodeStorage& storage, i32 count, const std::function<f32(const QVec3&)>& heightAt) {
	constexpr f32 LINK_LENGTH = 7000;
	std::vector<QVec3> places;
	std::vector<std::pair<i32, i32>> links;
	for (i32 i = 0; i < count; i++) {
		QVec3 place = {RandomPlace(), 0, RandomPlace()};
		place.y = heightAt(place);
		places.push_back(place);
	}
	for (i32 i = 0; i < count; i++) {
		for (i32 k = 0; k < count; k++) {
			if (i != k && Distance(places[size_t(i)], places[size_t(k)]) < LINK_LENGTH) {
				links.push_back({i, k});
			}
		}
	}
	FillGraph(storage, places, links);
}

void MeasureGraph(const char* name, CNodeStorage& storage, i32 count, const std::function<f32(const QVec3&)>& heightAt) {
	DrawGraph(storage, count, heightAt);
	const f64 plain = Seconds([&] { storage.IndexNodes(false); });
	const i32 neighbours = storage.cellIndexCount;
	const f64 filtered = Seconds([&] { storage.IndexNodes(true); });
	std::printf("%-38s %5d nodes %6d links: indexed in %5.2f s (%d neighbours), with the filter %5.2f s\n", name, storage.nodeCount,
	            storage.linkCount, plain, neighbours, filtered);

	constexpr i32 QUERIES = 200000;
	std::vector<QVec3> places(1024);
	for (QVec3& place : places) {
		place = {RandomPlace(), 0, RandomPlace()};
		place.y = heightAt(place);
	}
	i64 found = 0;
	const f64 time = Seconds([&] {
		for (i32 i = 0; i < QUERIES; i++) {
			found += storage.FindNode(places[size_t(i) % places.size()])->id;
		}
	});
	std::printf("%-38s %.3f us for the nearest node (sum of ids %lld)\n", "", time * 1e6 / QUERIES, static_cast<long long>(found));
}

} // namespace

int main() {
	TestFolder folder;
	TestGame game;
	folder.Write("test.map", "room hall\nvolume 0 -5000 0  200000 20000 200000\nbox 0 -1000 0  200000 -500 200000\n");
	if (std::string error = game.host.world->Load("test.map"); !error.empty()) {
		std::fprintf(stderr, "%s\n", error.c_str());
		return 1;
	}
	CNodeStorage& storage = *g_pGroundNodes;
	MeasureGraph("one floor", storage, 4000, [](const QVec3&) { return 0.0f; });
	MeasureGraph("three floors", storage, 4000, [](const QVec3&) { return f32(Random() % 3) * 4000; });
	MeasureGraph("hills", storage, 4000, [](const QVec3& place) { return 1500 * std::sin(place.x / 20000) * std::cos(place.z / 15000); });
	MeasureGraph("one floor, as many as fit", storage, MAX_NODES, [](const QVec3&) { return 0.0f; });
	game.host.world->Clear();
}
