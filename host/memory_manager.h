// The memory that the module uses, counted by tag.
#pragma once

#include "engine/memory_manager.h"

#include <cstdlib>
#include <memory>
#include <string>
#include <vector>

class Recorder;

struct TagReport {
	i32 tag;
	std::string name;
	size_t bytes;
	size_t blocks;
};

// Each tag takes its small blocks from large pieces of the C heap, and keeps released ones for the next of their size until it is
// emptied, as a level does when it begins: a game that plays hardly ever asks the heap. Every block has a header in front, which chains
// it to the others of its tag.
class MemoryManager final : public IMemoryManager {
public:
	static constexpr i32 TAG_COUNT = 64;

	explicit MemoryManager(Recorder& recorder);
	~MemoryManager();

	void* Alloc(size_t size, i32 tag) override;
	void Free(void* block) override;
	void AllocateTag(i32 tag, size_t size, i32 kind, const char* name) override;
	void FreeTag(i32 tag) override;
	void ClearTag(i32 tag) override;
	size_t AllocatedInTag(i32 tag) override;
	f32 TagUsagePercent(i32 tag) override;
	void Checkpoint(const char* fmt, ...) override __attribute__((format(printf, 2, 3)));

	// Bytes and blocks of each tag, in the order of the tags.
	std::vector<TagReport> Report() const;
	size_t BlocksInTag(i32 tag) const;
	// Releases everything except the host's own tags.
	void Reset();

	// For tests: the n-th allocation from now on (1 is the next one) returns null; 0 switches this off.
	void FailAllocation(u64 n) { failAfter = n; }
	// For tests: makes a tag behave as if its budget were used up.
	void SetTagFull(i32 tag, bool full);

private:
	struct Header;
	struct Tag {
		std::string name;
		size_t budget; // 0 without limit
		size_t bytes = 0;
		size_t blocks = 0;
		Header* first = nullptr;
		bool full = false;

		struct Release {
			void operator()(u8* chunk) const { std::free(chunk); }
		};
		std::vector<std::unique_ptr<u8, Release>> chunks;
		u8* next = nullptr; // in the last of them
		size_t room = 0;
		Header* kept[128] = {}; // for each of the sizes that blocks are rounded to

		u8* Carve(size_t size);
	};

	Tag* Find(i32 tag);
	static Header* TakeBlock(Tag& owner, size_t size);
	static void GiveBack(Tag& owner, Header* header);
	void ReleaseAll(Tag& tag);
	void MakeOwnTags();

	Tag* tags[TAG_COUNT] = {};
	Recorder& recorder;
	u64 failAfter = 0;
};
