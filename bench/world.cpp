// Speed of the host's world: traces, contacts and distances, in the sample level and in a large one.
#include "host/world/world.h"
#include "bench/large_level.h"
#include "engine/skip_bits.h"
#include "engine/sys_timer.h"
#include "host/recorder.h"
#include "host/world/model_store.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <random>
#include <sstream>

static const BBox BODY = {{-300, 0, -300}, {300, 1800, 300}};

// The best of several rounds, in microseconds for each call.
template <class Work>
static void Measure(const char* what, i32 calls, Work work) {
	f64 best = 1e9;
	for (i32 round = 0; round < 7; round++) {
		auto start = std::chrono::steady_clock::now();
		for (i32 i = 0; i < calls; i++) {
			work(i);
		}
		best = std::min(best, std::chrono::duration<f64, std::micro>(std::chrono::steady_clock::now() - start).count());
	}
	std::printf("  %-34s %8.3f us each, %8.3f ms for %d\n", what, best / calls, best / 1000, calls);
}

static void MeasureLevel(const char* name, const std::string& text) {
	Recorder recorder;
	CSysTimer clock;
	FileReader reader = [&](const std::string&, std::string* out) { return *out = text, true; };
	ModelStore models(reader, clock, recorder);
	World world(reader, models, clock, recorder);
	auto start = std::chrono::steady_clock::now();
	std::string error = world.Load(name);
	if (!error.empty()) {
		std::printf("%s\n", error.c_str());
		return;
	}
	std::printf("%s, loaded in %.1f ms\n", name, std::chrono::duration<f64, std::milli>(std::chrono::steady_clock::now() - start).count());

	// Ways of up to ten metres between places that are free.
	BBox bounds;
	world.GetWorldBounds(&bounds);
	std::mt19937 random(2);
	auto within = [&](f32 low, f32 high) { return low + (high - low) * f32(random() & 0xFFFF) / 65536; };
	struct Way {
		QVec3 start, end;
	};
	std::vector<Way> ways;
	TraceResult result;
	for (i32 tries = 0; ways.size() < 1000; tries++) {
		if (tries == 1000000) {
			std::printf("  has no free place\n");
			return;
		}
		QVec3 start = {within(bounds.min.x, bounds.max.x), within(10, 1000), within(bounds.min.z, bounds.max.z)};
		world.Trace(&result, &start, &start, &BODY, 0);
		if (!result.startSolid && result.room >= 0) {
			ways.push_back({start, {start.x + within(-10000, 10000), start.y + within(-1000, 1000), start.z + within(-10000, 10000)}});
		}
	}
	const BBox none;
	WorldContact contacts[64];
	Measure("sweep of a body", 1000, [&](i32 i) {
		world.Trace(&result, &ways[size_t(i)].start, &ways[size_t(i)].end, &BODY, LETS_WALKERS_PASS | LETS_ACTORS_PASS);
	});
	Measure("ray", 1000, [&](i32 i) { world.Trace(&result, &ways[size_t(i)].start, &ways[size_t(i)].end, &none, LETS_SIGHT_PASS); });
	Measure("rooms only", 1000, [&](i32 i) { world.Trace(&result, &ways[size_t(i)].start, &ways[size_t(i)].end, &none, TRACE_ROOMS); });
	Measure("contacts of a resting crate", 1000, [&](i32 i) {
		const QVec3 half = {250, 250, 250};
		QMatrix4 at = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {ways[size_t(i)].start.x, 249, ways[size_t(i)].start.z, 1}}};
		i32 query = world.CollideBox(&half, &at, nullptr, 256, 0, 0, 1);
		world.CollideBox(&half, &at, contacts, 64, LETS_PHYSICS_PASS, query, 0);
		world.EndCollide();
	});
	Measure("contacts of a standing creature", 1000, [&](i32 i) {
		QMatrix4 at = {{{1, 0, 0, 0}, {0, 0, -1, 0}, {0, 1, 0, 0}, {ways[size_t(i)].start.x, 899, ways[size_t(i)].start.z, 1}}};
		world.CollideCapsule(&at, 300, 1200, contacts, 64, 4, 0);
	});
	Measure("distance through rooms", 1000, [&](i32 i) {
		const Way &from = ways[size_t(i)], &to = ways[size_t(999 - i)];
		TDistanceQuery query = {0, 0, from.start, i % 9, to.start, (i * 7) % 9};
		world.QueryDistance(&query);
	});
}

int main() {
	std::ifstream sample("data/levels/sample/sample.map");
	std::stringstream text;
	text << sample.rdbuf();
	MeasureLevel("the sample level", text.str());
	MeasureLevel("a level of 100 rooms and 8400 solids", large_level::MakeRooms(10));
}
