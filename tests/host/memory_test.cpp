#include <doctest/doctest.h>

#include "tests/support/test_host.h"

TEST_CASE("Memory is aligned, counted by tag and limited by the tag's budget") {
	TestHost test;
	MemoryManager& memory = test.host.memory;
	memory.FreeTag(40);
	CHECK(im->Alloc(8, 40) == nullptr);
	im->AllocateTag(40, 250, 1, "small");
	void* first = im->Alloc(600, 40);
	void* second = im->Alloc(400, 40);
	REQUIRE(first);
	REQUIRE(second);
	CHECK(reinterpret_cast<uintptr_t>(first) % 32 == 0);
	CHECK(reinterpret_cast<uintptr_t>(second) % 32 == 0);
	CHECK(im->AllocatedInTag(40) == 1000);
	CHECK(im->TagUsagePercent(40) == 100.0f);
	CHECK(im->Alloc(1, 40) == nullptr);
	im->Free(first);
	CHECK(im->AllocatedInTag(40) == 400);
	void* third = im->Alloc(1, 40);
	CHECK(memory.BlocksInTag(40) == 2);
	im->Free(third);
	im->ClearTag(40);
	CHECK(im->AllocatedInTag(40) == 0);
	im->Free(im->Alloc(0, 40));
	im->FreeTag(40);
	CHECK(im->Alloc(8, 40) == nullptr);
}

TEST_CASE("A test can make single allocations fail") {
	TestHost test;
	test.host.memory.FailAllocation(2);
	void* first = im->Alloc(8, TAG_PERMANENT);
	CHECK(first);
	CHECK(im->Alloc(8, TAG_PERMANENT) == nullptr);
	void* third = im->Alloc(8, TAG_PERMANENT);
	CHECK(third);
	im->Free(first);
	im->Free(third);
	test.host.memory.SetTagFull(TAG_LEVEL, true);
	CHECK(im->Alloc(8, TAG_LEVEL) == nullptr);
}

#ifndef __SANITIZE_ADDRESS__ // it stops at a second release before the host can report it
TEST_CASE("A second release is reported and harmless") {
	TestHost test;
	void* block = im->Alloc(100, TAG_PERMANENT);
	size_t blocks = test.host.memory.BlocksInTag(TAG_PERMANENT);
	im->Free(block);
	im->Free(block);
	CHECK(test.Printed("released twice"));
	CHECK(test.host.memory.BlocksInTag(TAG_PERMANENT) == blocks - 1);
}
#endif

TEST_CASE("String slots keep their buffers and are given out again") {
	TestHost test;
	IStringPool& pool = *gm->pStrings;
	StringSlot* slot = pool.AllocString();
	u32 handle = pool.GetHandle(slot);
	CHECK(pool.GetString(handle) == slot);
	slot->capacity = 7;
	pool.FreeString(handle);
	CHECK(pool.AllocString() == slot);
	CHECK(slot->capacity == 7);
	slot->capacity = 0;
	pool.FreeString(handle);
	pool.FreeString(handle);
	CHECK(test.Printed("not in use"));

	std::vector<u32> all;
	while (StringSlot* next = pool.AllocString()) {
		all.push_back(pool.GetHandle(next));
	}
	CHECK(all.size() > 60000);
	for (u32 taken : all) {
		pool.FreeString(taken);
	}
}
