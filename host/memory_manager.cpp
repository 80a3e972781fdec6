#include "host/memory_manager.h"

#include "host/format.h"
#include "host/recorder.h"

#include <cstdlib>
#include <cstring>
#include <malloc.h>
#include <mutex>
#include <sys/mman.h>

static constexpr u32 IN_USE = 0x5AFEB10C;
static constexpr u32 RELEASED = 0xDEADB10C;
static constexpr u8 RELEASED_BYTE = 0xDD;
// The budgets are meant for 32-bit records. With 64-bit pointers the same objects are larger.
static constexpr size_t BUDGET_FACTOR = 4;

// Placed directly in front of the block. The marker is at its end, where the C heap doesn't change a released block, so
// that a second release is noticed.
struct MemoryManager::Header {
	Header* previous;
	Header* next;
	u64 size;
	u32 marker;
	u16 tag;
	u16 padding; // bytes between the heap's block and this header
};

// The entities of a level lie all over the memory, and on large pages the processor finds them sooner. The C heap gets such pages only
// when it grows by much at once. What isn't used takes no memory.
static void GiveHeapLargePages() {
	static constexpr size_t SIZE = 256 << 20, PAGE = 2 << 20;
	mallopt(M_MMAP_MAX, 0);
	mallopt(M_TRIM_THRESHOLD, -1);
	void* heap = std::malloc(SIZE);
	if (heap) {
		const uintptr_t begin = (reinterpret_cast<uintptr_t>(heap) + PAGE - 1) / PAGE * PAGE;
		madvise(reinterpret_cast<void*>(begin), SIZE - PAGE, MADV_HUGEPAGE);
	}
	std::free(heap);
}

MemoryManager::MemoryManager(Recorder& recorder) : recorder(recorder) {
	static_assert(sizeof(Header) == 32);
	static std::once_flag once;
	std::call_once(once, GiveHeapLargePages);
	MakeOwnTags();
}

MemoryManager::~MemoryManager() {
	for (Tag*& tag : tags) {
		if (tag) {
			ReleaseAll(*tag);
			delete tag;
		}
	}
}

void MemoryManager::MakeOwnTags() {
	AllocateTag(TAG_PERMANENT, 0, 1, "permanent");
	AllocateTag(1, 0, 1, "loaded texts");
	AllocateTag(TAG_TEXTS, 0, 1, "event texts");
	AllocateTag(TAG_LIBRARIES, 0, 1, "libraries");
}

void MemoryManager::Reset() {
	for (i32 tag = 0; tag < TAG_COUNT; tag++) {
		FreeTag(tag);
	}
	MakeOwnTags();
}

MemoryManager::Tag* MemoryManager::Find(i32 tag) {
	return tag >= 0 && tag < TAG_COUNT ? tags[tag] : nullptr;
}

void* MemoryManager::Alloc(size_t size, i32 tag) {
	calls++;
	Tag* owner = Find(tag);
	if (failAfter && --failAfter == 0) {
		return recorder.Answer("IMemoryManager::Alloc", (void*)nullptr, size, tag);
	}
	if (!owner || owner->full || size > SIZE_MAX / 2 || (owner->budget && owner->bytes + size > owner->budget)) {
		return recorder.Answer("IMemoryManager::Alloc", (void*)nullptr, size, tag);
	}
	// The heap aligns to 16 bytes: 16 more make room to align to 32.
	u8* raw = static_cast<u8*>(std::malloc(size + sizeof(Header) + 16));
	if (!raw) {
		return recorder.Answer("IMemoryManager::Alloc", (void*)nullptr, size, tag);
	}
	const u16 padding = u16(reinterpret_cast<uintptr_t>(raw) % 32);
	Header* header = reinterpret_cast<Header*>(raw + padding);
	*header = {nullptr, owner->first, size, IN_USE, u16(tag), padding};
	if (owner->first) {
		owner->first->previous = header;
	}
	owner->first = header;
	owner->bytes += size;
	owner->blocks++;
	return recorder.Answer("IMemoryManager::Alloc", (void*)(header + 1), size, tag);
}

void MemoryManager::Free(void* block) {
	calls++;
	recorder.Call("IMemoryManager::Free", block);
	if (!block) {
		return;
	}
	Header* header = static_cast<Header*>(block) - 1;
	if (header->marker != IN_USE) {
		recorder.Add(LogKind::Error, 2,
		             header->marker == RELEASED ? "Memory: a block is released twice" : "Memory: a released address is no block");
		return;
	}
	Tag& owner = *tags[header->tag];
	(header->previous ? header->previous->next : owner.first) = header->next;
	if (header->next) {
		header->next->previous = header->previous;
	}
	owner.bytes -= header->size;
	owner.blocks--;
	header->marker = RELEASED;
	std::free(reinterpret_cast<u8*>(header) - header->padding);
}

void MemoryManager::AllocateTag(i32 tag, size_t size, i32 kind, const char* name) {
	recorder.Call("IMemoryManager::AllocateTag", tag, size, kind, name);
	if (tag < 0 || tag >= TAG_COUNT) {
		recorder.Add(LogKind::Error, 2, Format("Memory: there is no tag %d (\"%s\")", tag, name));
		return;
	}
	if (!tags[tag]) {
		tags[tag] = new Tag;
	}
	tags[tag]->name = name ? name : "";
	tags[tag]->budget = size * BUDGET_FACTOR;
}

void MemoryManager::ReleaseAll(Tag& tag) {
	for (Header* header = tag.first; header;) {
		Header* next = header->next;
		std::memset(static_cast<void*>(header + 1), RELEASED_BYTE, header->size);
		header->marker = RELEASED;
		std::free(reinterpret_cast<u8*>(header) - header->padding);
		header = next;
	}
	tag.first = nullptr;
	tag.bytes = tag.blocks = 0;
}

void MemoryManager::FreeTag(i32 tag) {
	recorder.Call("IMemoryManager::FreeTag", tag);
	if (Tag* found = Find(tag)) {
		ReleaseAll(*found);
		delete found;
		tags[tag] = nullptr;
	}
}

void MemoryManager::ClearTag(i32 tag) {
	recorder.Call("IMemoryManager::ClearTag", tag);
	if (Tag* found = Find(tag)) {
		ReleaseAll(*found);
	}
}

size_t MemoryManager::AllocatedInTag(i32 tag) {
	Tag* found = Find(tag);
	return recorder.Answer("IMemoryManager::AllocatedInTag", found ? found->bytes : 0, tag);
}

f32 MemoryManager::TagUsagePercent(i32 tag) {
	Tag* found = Find(tag);
	f32 percent = found && found->budget ? f32(f64(found->bytes) * 100.0 / f64(found->budget)) : 0.0f;
	return recorder.Answer("IMemoryManager::TagUsagePercent", percent, tag);
}

void MemoryManager::Checkpoint(const char* fmt, ...) {
	std::string text;
	FORMAT_ARGUMENTS(text, fmt);
	if (text == "after InitializeAllRooms" || text == "after create entities") {
		recorder.place.clear(); // the module has finished reading the level's objects
	}
	recorder.AddCheckpoint(std::move(text));
}

std::vector<TagReport> MemoryManager::Report() const {
	std::vector<TagReport> report;
	for (i32 i = 0; i < TAG_COUNT; i++) {
		if (tags[i]) {
			report.push_back({i, tags[i]->name, tags[i]->bytes, tags[i]->blocks});
		}
	}
	return report;
}

size_t MemoryManager::BlocksInTag(i32 tag) const {
	return tag >= 0 && tag < TAG_COUNT && tags[tag] ? tags[tag]->blocks : 0;
}

void MemoryManager::SetTagFull(i32 tag, bool full) {
	if (Tag* found = Find(tag)) {
		found->full = full;
	}
}
