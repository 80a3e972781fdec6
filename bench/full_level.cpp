// The largest level that the game allows: a battle on it, compared with the same level asleep. Then the level, with soldiers who don't
// fight one another, is written to data/levels/large, where "level large" finds it, and is started and ended again and again.
#include "bench/battle.h"
#include "bench/copies.h"
#include "bench/heap_callers.h"
#include "bench/large_level.h"
#include "bench/large_ways.h"
#include "game/core/level_state.h"
#include "host/show.h"
#include "tests/support/test_host.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <thread>

namespace {

// The table has 4095 places. The pools of items and grenades take some of them, and players, shots and debris need the rest.
constexpr i32 SIDE = 10, SOLDIERS = 40, ENTITIES = 3600, SECONDS = 10, STARTS = 100;

// Milliseconds that each frame took: the game, its physics, and what the clients are sent. The host counts only as far as the game asks
// it for traces, contacts and poses, which take a quarter of the time.
struct Times {
	std::vector<f64> frames;
	std::vector<std::vector<f64>> sections; // of each frame, in the order of the host's profiler

	void Print(const char* what, Host& host) const {
		std::vector<f64> sorted = frames;
		std::sort(sorted.begin(), sorted.end());
		f64 sum = 0;
		for (f64 time : sorted) {
			sum += time;
		}
		std::printf("%-12s mean %.3f  median %.3f  99%% %.3f  slowest %.3f ms a frame:", what, sum / f64(sorted.size()),
		            sorted[sorted.size() / 2], sorted[sorted.size() * 99 / 100], sorted.back());
		const std::vector<f64>& slowest = sections[size_t(std::max_element(frames.begin(), frames.end()) - frames.begin())];
		for (size_t i = 0; i < slowest.size(); i++) {
			if (slowest[i] > sorted.back() / 8) {
				std::printf(" %s %.1f", host.profiler.Sections()[i].label.c_str(), slowest[i]);
			}
		}
		std::puts("");
	}
};

template <class Step>
Times Measure(Host& host, i32 frames, const Step& step) {
	Times times;
	const auto readSections = [&host] {
		std::vector<f64> seconds;
		for (const Profiler::Section& section : host.profiler.Sections()) {
			seconds.push_back(section.seconds * 1000);
		}
		return seconds;
	};
	std::vector<f64> before = readSections();
	for (i32 i = 0; i < frames; i++) {
		const f64 start = host.frameTimes.total;
		step();
		times.frames.push_back((host.frameTimes.total - start) * 1000);
		std::vector<f64> after = readSections();
		times.sections.push_back(after);
		for (size_t section = 0; section < before.size(); section++) {
			times.sections.back()[section] -= before[section];
		}
		before = std::move(after);
	}
	return times;
}

// A checksum of the positions of all entities in each frame, and of everything that the clients were sent. Two builds that print the same
// number have played the same battle.
class Course {
public:
	void AddFrame(Host& host) {
		for (i32 i = 0; i < MAX_ENTITIES; i++) {
			if (const CEntity* entity = g_pEM->GetEntityAt(i)) {
				Add(entity->dwNumber, entity->dwFlags, entity->m_dwState, entity->nModel, entity->room, entity->m_fHealth);
				Add(entity->origin, entity->angles, entity->localBox, entity->m_vVelocity, entity->aBoneController);
				for (const TAnimChannelState& channel : entity->channels) {
					Add(channel.animation, channel.frame, channel.startTime, channel.poseMode, channel.origin);
				}
			}
		}
		for (i32 i = 0; i < host.ClientCount(); i++) {
			const Client& client = host.GetClient(i);
			for (const SentEntity& entity : client.sent) {
				Add(entity.number, entity.flags);
			}
			AddWords(client.poses.data(), client.poses.size() / sizeof(u32) * sizeof(u32));
		}
	}
	u64 Get() const { return m_nHash; }

private:
	template <class... Values>
	void Add(const Values&... values) {
		(AddWords(reinterpret_cast<const char*>(&values), sizeof values), ...);
	}
	void AddWords(const char* from, size_t size) {
		static constexpr u64 PRIME = 0x100000001b3;
		u32 word;
		for (size_t at = 0; at < size; at += sizeof word) {
			std::memcpy(&word, from + at, sizeof word);
			m_nHash = (m_nHash ^ word) * PRIME;
		}
	}
	u64 m_nHash = 0xcbf29ce484222325;
};

struct Phase {
	const char* name;
	Times times;
	TWorkCounts before, after;
	i32 crates = 0, ragdolls = 0; // awake, summed over the frames
	i32 sent = 0;                 // entities, to all clients
};

std::vector<Phase> Play(battle::Battle& battle, i32 seconds, Course* course) {
	Host& host = battle.host;
	std::vector<Phase> phases;
	const auto play = [&](const char* name, i32 frames, const auto& step) {
		const TWorkCounts before = g_WorkCounts;
		i32 crates = 0, ragdolls = 0, sent = 0;
		Times times = Measure(host, frames, [&] {
			step();
			crates += battle::Battle::CountAwake(ET_SIMPLEPHYSIC);
			ragdolls += battle::Battle::CountAwake(ET_RAGDOLL);
			for (i32 client = 0; client < host.ClientCount(); client++) {
				sent += i32(host.GetClient(client).sent.size());
			}
			if (course) {
				course->AddFrame(host);
			}
		});
		phases.push_back({name, std::move(times), before, g_WorkCounts, crates, ragdolls, sent});
	};
	host.RunFrames(600);
	play("asleep", 300, [&] { host.RunFrame(); });
	battle.JoinAll();
	host.profiler.Clear();
	host.frameTimes = {};
	play("first sight", 120, [&] { battle.Frame(); });
	play("battle", seconds * 1000 / host.frameMilliseconds, [&] { battle.Frame(); });
	return phases;
}

std::vector<f64> PlayAlone(i32 seconds) {
	battle::Battle battle;
	battle.host.profiler.isOn = false;
	std::vector<f64> times;
	for (const Phase& phase : Play(battle, seconds, nullptr)) {
		times.insert(times.end(), phase.times.frames.begin(), phase.times.frames.end());
	}
	return times;
}

void PrintWork(const Phase& phase) {
	const TWorkCounts &then = phase.before, &now = phase.after;
	const f64 frames = f64(phase.times.frames.size());
	const auto share = [&](u64 TWorkCounts::*count) { return f64(now.*count - then.*count) / frames; };
	std::printf(
		"             a frame: %.0f sweeps, %.1f searches, %.1f floods, %.2f decisions; %.0f crates and %.0f ragdolls awake; %.0f entities sent; %llu events refused, at most %d in use\n",
		share(&TWorkCounts::sweeps), share(&TWorkCounts::searches), share(&TWorkCounts::floods), share(&TWorkCounts::decisions),
		phase.crates / frames, phase.ragdolls / frames, phase.sent / frames, (unsigned long long)(now.refusedEvents - then.refusedEvents),
		now.mostEvents);
}

// In play, memory is mostly taken for soldiers who replace the fallen, and for behaviours.
void PrintMemoryCalls(battle::Battle& battle) {
	constexpr i32 FRAMES = 600;
	constexpr size_t SHOWN = 40;
	const u64 callsBefore = battle.host.memory.CountCalls();
	const i32 joinedBefore = battle.CountJoined();
	HeapCallers heap;
	for (i32 i = 0; i < FRAMES; i++) {
		battle.Frame();
	}
	const std::vector<std::string> callers = heap.GetGameCallers();
	std::printf("in %d frames, in which %d soldiers joined: %llu calls to the host's memory manager\n", FRAMES,
	            battle.CountJoined() - joinedBefore, (unsigned long long)(battle.host.memory.CountCalls() - callsBefore));
	std::printf("calls to the heap, from %zu places of the game:\n", callers.size());
	for (size_t i = 0; i < std::min(callers.size(), SHOWN); i++) {
		std::printf("  %s\n", callers[i].c_str());
	}
}

// Other programs that run on the machine make all times longer.
void PrintLoad() {
	f64 loads[3] = {};
	getloadavg(loads, 3);
	std::printf("load of the machine %.1f in the last minute, on %u cores\n", loads[0], std::thread::hardware_concurrency());
}

void PlayBattle(i32 seconds) {
	PrintLoad();
	constexpr i32 COPIES = 3;
	std::vector<f64> shortest = PlayInCopies(COPIES, [&] { return PlayAlone(seconds); });
	battle::Battle battle;
	Course course;
	std::vector<Phase> phases = Play(battle, seconds, &course);
	for (Phase& phase : phases) {
		std::vector<f64>& frames = phase.times.frames;
		KeepShortest(frames, shortest);
		shortest.erase(shortest.begin(), shortest.begin() + i64(std::min(frames.size(), shortest.size())));
		phase.times.Print(phase.name, battle.host);
		PrintWork(phase);
	}
	std::printf("%d entities, %d soldiers; milliseconds for each frame:\n%s", g_pEM->GetEntityCount(), battle.CountSoldiers(),
	            ShowTimes(battle.host, "section").c_str());
	std::printf("course of the battle %016llx\n", (unsigned long long)course.Get());
	battle.PrintLog();
	PrintMemoryCalls(battle);
}

bool WriteLevel() {
	std::filesystem::create_directories("levels/large/lua");
	for (const char* script : {"init", "large_obj", "large_snd", "main"}) {
		std::ofstream(std::string("levels/large/lua/") + script + ".lua") << "-- This level has no scripts of its own.\n";
	}
	std::ofstream("levels/large/large.map") << large_level::MakeRooms(SIDE) << large_level::MakeObjects(SIDE, SOLDIERS, ENTITIES);
	SetLevelNames("large", "levels/large", "large.map");
	large_level::DrawWays(*g_pGroundNodes, SIDE);
	std::printf("%d nodes with %d links\n", g_pGroundNodes->nodeCount, g_pGroundNodes->linkCount);
	return g_pGroundNodes->SaveStorage();
}

std::string DescribeMemory(Host& host) {
	std::string text;
	for (const TagReport& tag : host.memoryAfterLevel) {
		text += tag.name + " " + std::to_string(tag.bytes) + " bytes in " + std::to_string(tag.blocks) + " blocks\n";
	}
	return text;
}

} // namespace

static int PlayLarge() {
	SampleFolder folder;
	TestGame game;
	Host& host = game.host;
	host.renders = false;
	if (!WriteLevel()) {
		std::puts("the level can't be written");
		return 1;
	}
	if (std::string error = host.StartLevel("large"); !error.empty()) {
		std::puts(error.c_str());
		return 1;
	}
	host.ConnectClient(0, "Visitor");
	host.RunFrames(SECONDS * 1000 / host.frameMilliseconds);
	std::printf("%d entities; milliseconds for each frame:\n%s", host.exports.pEntityManager->GetEntityCount(),
	            ShowTimes(host, "").c_str());
	host.EndLevel();
	host.DisconnectClient(0);

	// Waiting until thousands of crates are at rest would take most of the time of a start, and makes no difference here.
	host.console.SetVariableInt("game_physic_world_rest_frames", 2);
	std::string first;
	const auto start = std::chrono::steady_clock::now();
	for (i32 i = 0; i < STARTS; i++) {
		host.StartLevel("large");
		host.RunFrames(2);
		host.EndLevel();
		const std::string memory = DescribeMemory(host);
		first = i == 1 ? memory : first;
		if (i > 1 && memory != first) {
			std::printf("after %d starts the memory differs:\n%s", i + 1, memory.c_str());
			return 1;
		}
	}
	const f64 seconds = std::chrono::duration<f64>(std::chrono::steady_clock::now() - start).count();
	std::printf("a start and an end take %.2f s; the memory is the same after each of %d:\n%s", seconds / STARTS, STARTS, first.c_str());
	return 0;
}

// With a number, plays only the battle, for that many seconds.
int main(int count, char** words) {
	PlayBattle(count > 1 ? std::atoi(words[1]) : 20);
	return count > 1 ? 0 : PlayLarge();
}
