#include <doctest/doctest.h>

#include "game/core/level_memory.h"
#include "game/core/random.h"
#include "game/entities/manager/entity_manager.h"
#include "host/script.h"
#include "tests/support/test_host.h"

#include <algorithm>
#include <vector>

// Takes and releases blocks of all sizes and some tags in random order. Each is filled with its own byte, so that no two may overlap.
TEST_CASE("While a level runs, memory is given out like the host's, and all of it comes back") {
	static constexpr i32 TAGS[] = {TAG_LEVEL, TAG_LEVEL, TAG_BEHAVIOUR_TEMP, TAG_LIBRARIES, TAG_TEXTS};
	struct Taken {
		u8* memory;
		size_t size;
		u8 content;
		i32 tag;
	};
	TestHost test;
	MemoryManager& host = test.host.memory;
	CLevelMemory memory;
	memory.SetHost(&host);
	const auto countBlocks = [&host] {
		size_t blocks = 0;
		for (const TagReport& tag : host.Report()) {
			blocks += tag.blocks;
		}
		return blocks;
	};
	const size_t before = countBlocks();
	std::vector<Taken> taken;
	const auto release = [&](size_t index) {
		const Taken block = taken[index];
		CHECK(std::all_of(block.memory, block.memory + block.size, [&](u8 byte) { return byte == block.content; }));
		memory.Free(block.memory);
		taken[index] = taken.back();
		taken.pop_back();
	};
	const auto play = [&](i32 steps) {
		for (i32 step = 0; step < steps; step++) {
			if (!taken.empty() && TossCoin()) {
				release(size_t(RandomBelow(i32(taken.size()))));
				continue;
			}
			const size_t size = size_t(Random()) >> RandomBelow(16);
			const i32 tag = TAGS[RandomBelow(i32(std::size(TAGS)))];
			u8* block = static_cast<u8*>(memory.Alloc(size, tag));
			REQUIRE(block);
			CHECK(reinterpret_cast<uintptr_t>(block) % 32 == 0);
			std::fill_n(block, size, u8(step));
			taken.push_back({block, size, u8(step), tag});
		}
	};
	play(100); // these outlive the start of the level, and some of the next ones its end
	for (i32 level = 0; level < 3; level++) {
		memory.BeginLevel();
		play(1000);
		memory.ClearTag(TAG_BEHAVIOUR_TEMP);
		std::erase_if(taken, [](const Taken& block) { return block.tag == TAG_BEHAVIOUR_TEMP; });
		play(1000);
		memory.EndLevel();
		play(50);
	}
	while (!taken.empty()) {
		release(taken.size() - 1);
	}
	CHECK(countBlocks() == before);
	CHECK(test.recorder.Texts(LogKind::Error).empty());
}

#ifndef __SANITIZE_ADDRESS__ // with it every block comes from the host
TEST_CASE("When a tag is full, all released blocks serve again, also for smaller ones") {
	TestHost test;
	CLevelMemory memory;
	memory.SetHost(&test.host.memory);
	memory.BeginLevel();
	void* large = memory.Alloc(1000, TAG_LEVEL);
	test.host.memory.SetTagFull(TAG_LEVEL, true);
	std::vector<void*> others;
	while (void* other = memory.Alloc(800, TAG_LEVEL)) {
		others.push_back(other);
	}
	memory.Free(large);
	CHECK(memory.Alloc(800, TAG_LEVEL) == large);
	CHECK(memory.Alloc(800, TAG_LEVEL) == nullptr);
	for (void* other : others) {
		memory.Free(other);
	}
	for (void*& other : others) {
		other = memory.Alloc(800, TAG_LEVEL);
		REQUIRE(other);
	}
	memory.Free(large);
	for (void* other : others) {
		memory.Free(other);
	}
	memory.EndLevel();
}

TEST_CASE("Soldiers who join a running level cost no call to the host's memory manager") {
	SampleFolder folder;
	TestGame game;
	ScriptRunner script{game.host, [](const std::string&) {}};
	REQUIRE(game.host.StartLevel("sample").empty());
	REQUIRE(game.host.ConnectClient(0, "Visitor").empty());
	game.host.RunFrames(60);
	const auto join = [&](const char* name) {
		const u64 before = game.host.memory.CountCalls();
		script.RunLine(std::string("0> spawn_monster mifs/characters/soldier (20000 100 6000) 2 () (") + name + ")");
		game.host.RunFrames(5);
		REQUIRE(g_pEM->FindEntityByName(name));
		return game.host.memory.CountCalls() - before;
	};
	join("first"); // reads his files
	CHECK(join("second") < 5);
}
#endif
