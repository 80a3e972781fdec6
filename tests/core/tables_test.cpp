#include <doctest/doctest.h>

#include <algorithm>

#include "game/core/bits.h"
#include "game/core/crc32.h"
#include "game/core/hash_table.h"
#include "game/core/index_list.h"
#include "game/core/random.h"
#include "game/core/text/parser_ex.h"
#include "tests/support/test_host.h"

TEST_CASE("in a hash table the newest entry of a key wins") {
	TestHost test;
	size_t before = test.host.memory.AllocatedInTag(TAG_PERMANENT);
	{
		CHashTable table;
		const char** keys = nullptr;
		intptr_t* values = nullptr;
		CHECK(table.GetAll(keys, values) == 0);
		CHECK(keys == nullptr);

		table.Insert("k", 1);
		table.Insert("k", 2);
		table.Insert("Door", 3);
		CHECK(table.Find("k", 0) == 2);
		CHECK(table.Find("door", -1) == -1);
		CHECK(table.Count() == 3);
		CHECK(table.Remove("k"));
		CHECK(table.Find("k", 0) == 1);
		CHECK(!table.Remove("none"));

		// The first letter doesn't count, so these three share a bucket with the shorter "k".
		table.Insert("a", 4);
		table.Insert("", 5);
		table.Insert("big", INTPTR_MAX);
		CHECK(table.Find("big", 0) == INTPTR_MAX);
		REQUIRE(table.GetAll(keys, values) == 5);
		CHECK(std::vector<std::string>(keys, keys + 3) == std::vector<std::string>{"", "a", "k"});
		CHECK(values[2] == 1);
		CHashTable::FreeAll(keys, values);
		CHECK(values == nullptr);
	}
	CHECK(test.host.memory.AllocatedInTag(TAG_PERMANENT) == before);
}

TEST_CASE("the hash of a key") {
	CHECK(HashKey("cat", 8) == HashKey("bat", 8));
	// 0 * 'x' + 1 * 'a' + 2 * 'b' + 3 * 0xFF = 1058 = 0x422
	CHECK(HashKey("xab\xFF", 8) == (0x22 ^ 0x04));
}

TEST_CASE("a counted dictionary finds entries by number and by value") {
	TestHost test;
	CParserEx map;
	for (i32 i = 0; i < 300; i++) {
		map.Add(("key" + std::to_string(i)).c_str(), i);
	}
	map.Add("key7", 1000);
	CHECK(map.InternalCheck());
	CHECK(map.Count() == 301);
	CHECK(map.Find("key7", 0) == 1000);
	CHECK(map.FindKeyByValue(250, "") == std::string("key250"));
	CHECK(map.FindKeyByValue(-5, "none") == std::string("none"));

	std::vector<intptr_t> all;
	for (i32 i = 0; i < map.Count(); i++) {
		intptr_t value;
		const char* key;
		REQUIRE(map.GetByIndex(&value, &key, i));
		all.push_back(value);
	}
	// The newer entry of a key comes first.
	CHECK(std::find(all.begin(), all.end(), 1000) < std::find(all.begin(), all.end(), 7));
	std::sort(all.begin(), all.end());
	CHECK(std::unique(all.begin(), all.end()) == all.end());
	CHECK(!map.GetByIndex(nullptr, nullptr, 301));
	CHECK(!map.GetByIndex(nullptr, nullptr, -1));
	CHECK(test.Printed("Reqwest item -1, count 301"));
}

TEST_CASE("CRC-32") {
	CCrc32 crc;
	u32 whole = 0xFFFFFFFF;
	CHECK(!crc.Update("123456789", 9, whole));
	crc.InitTable();
	CHECK(crc.Update("123456789", 9, whole));
	CHECK((whole ^ 0xFFFFFFFF) == 0xCBF43926);
	u32 pieces = 0xFFFFFFFF;
	crc.Update("1234", 4, pieces);
	crc.Update("", 0, pieces);
	crc.Update("56789", 5, pieces);
	CHECK(pieces == whole);
}

namespace {

std::vector<i32> Used(const TIndexList<i32>& list) {
	std::vector<i32> slots;
	for (i32 slot : list) {
		slots.push_back(slot);
	}
	CHECK(i32(slots.size()) == list.GetCount());
	return slots;
}

} // namespace

TEST_CASE("slots: the last released is taken first, and walking ascends") {
	TestHost test;
	TIndexList<i32> list(6);
	for (i32 i = 0; i < 6; i++) {
		CHECK(list.Take() == i);
	}
	CHECK(list.Take() == -1);
	for (i32 slot : {1, 5, 0, 2}) {
		list.Release(slot);
	}
	CHECK(Used(list) == std::vector<i32>{3, 4});
	CHECK(list.Take() == 2);
	CHECK(list.Take() == 0);
	CHECK(Used(list) == std::vector<i32>{0, 2, 3, 4});
	CHECK(list.Take() == 5);
	CHECK(list.Take() == 1);
	CHECK(Used(list) == std::vector<i32>{0, 1, 2, 3, 4, 5});
}

TEST_CASE("slots can be taken at their saved numbers") {
	TestHost test;
	TIndexList<i32> list(20);
	for (i32 slot : {3, 7, 12}) {
		CHECK(list.TakeAt(slot));
	}
	CHECK(!list.TakeAt(7));
	CHECK(!list.TakeAt(20));
	CHECK(!list.TakeAt(-1));
	CHECK(Used(list) == std::vector<i32>{3, 7, 12});
	CHECK(list.Take() == 11);
	for (i32 i = 0; i < 16; i++) {
		CHECK(list.Take() != -1);
	}
	CHECK(Used(list).size() == 20);
	CHECK(list.Take() == -1);
}

TEST_CASE("slots in order after a load: the lowest free one is taken first") {
	TestHost test;
	TFixedIndexList<i32, 8> list;
	for (i32 slot : {0, 2, 5}) {
		CHECK(list.TakeAt(slot));
	}
	list.SortFree();
	CHECK(list.Take() == 1);
	CHECK(Used(list) == std::vector<i32>{0, 1, 2, 5});
	list.Release(0);
	list.Release(5);
	CHECK(list.Take() == 5);
	CHECK(list.Take() == 0);
	for (i32 slot : {3, 4, 6, 7}) {
		CHECK(list.Take() == slot);
		CHECK(list.GetLast() == std::max(slot, 5));
	}
	CHECK(list.Take() == -1);
	CHECK(Used(list) == std::vector<i32>{0, 1, 2, 3, 4, 5, 6, 7});
}

TEST_CASE("slots can be released while the list is walked") {
	TestHost test;
	TFixedIndexList<i32, 4> list;
	while (list.Take() != -1) {
	}
	for (i32 slot : list) {
		list.Release(slot);
	}
	CHECK(Used(list).empty());
}

TEST_CASE("random numbers repeat from a seed and reach both ends") {
	SeedRandom(1);
	CHECK(Random() == 41);
	CHECK(Random() == 18467);
	i32 least = RANDOM_MAX, most = 0;
	for (i32 i = 0; i < 1000000; i++) {
		i32 value = Random();
		least = std::min(least, value);
		most = std::max(most, value);
	}
	CHECK(least == 0);
	CHECK(most == RANDOM_MAX);
	for (i32 i = 0; i < 1000; i++) {
		f32 value = RandomAround(200, 0.1f);
		CHECK(value >= 180);
		CHECK(value <= 220);
		const i32 between = RandomBetween(2000, 5000);
		CHECK(between >= 2000);
		CHECK(between < 5000);
	}
	CHECK(RandomBetween(7, 3) == 7);
	CHECK(RandomBetween(INT32_MIN, INT32_MAX) < 0); // wider than the numbers reach
}

TEST_CASE("the lowest bit of a type") {
	CHECK(LowestSetBit(0) == -1);
	CHECK(LowestSetBit(0x18) == 3);
	CHECK(LowestSetBit(0x80000000) == 31);
}
