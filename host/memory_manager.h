// The memory that the module uses, counted by tag.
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

// Every block is a block of the C heap with a header in front, which chains it to the others of its tag.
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

	// How often Alloc and Free were called.
	u64 CountCalls() const { return calls; }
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
	};

	Tag* Find(i32 tag);
	void ReleaseAll(Tag& tag);
	void MakeOwnTags();

	Tag* tags[TAG_COUNT] = {};
	Recorder& recorder;
	u64 failAfter = 0;
	u64 calls = 0;
};
