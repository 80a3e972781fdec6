// The memory that the module works in, counted by tag.
#pragma once

#include "engine/memory_manager.h"

#include <string>
#include <vector>

class Recorder;

struct TagReport {
	i32 tag;
	std::string name;
	size_t bytes;
	size_t blocks;
};

// Every block is a block of the C heap with a header in front, chained to the others of its tag. Released blocks are kept for the next
// ones of their size until a tag is emptied, as a level does when it begins: a game that has played for a while doesn't ask the heap.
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
	// Releases everything and leaves only the host's own tags, as before the module came.
	void Reset();

	// For tests: the n-th allocation from now on (1 is the next) gives null; 0 lets all pass.
	void FailAllocation(u64 n) { failAfter = n; }
	// For tests: a tag that behaves as if its budget were used up.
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
	};

	Tag* Find(i32 tag);
	Header* TakeBlock(size_t size);
	void KeepBlock(Header* header);
	void DropKept();
	void ReleaseAll(Tag& tag);
	void MakeOwnTags();

	Tag* tags[TAG_COUNT] = {};
	Header* kept[128] = {}; // for each of the sizes that blocks are rounded to
	Recorder& recorder;
	u64 failAfter = 0;
};
