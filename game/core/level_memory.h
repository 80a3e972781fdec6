// Serves the module's small blocks of memory while a level runs, so that steady play doesn't call the host for them.
#pragma once

#include "engine/memory_manager.h"

// A soldier who joins a fight needs dozens of blocks. This object stands between the module and the host's memory manager. It takes large
// pieces from the host and cuts the blocks from them. A released block waits for the next one of its size. The host gets a piece back when
// the level has ended and all blocks of the piece are released.
class CLevelMemory final : public IMemoryManager {
public:
	void SetHost(IMemoryManager* host) { m_pHost = host; }
	void BeginLevel();
	void EndLevel();

	void* Alloc(size_t size, i32 tag) override;
	void Free(void* memory) override;
	void AllocateTag(i32 tag, size_t size, i32 kind, const char* name) override;
	void FreeTag(i32 tag) override;
	void ClearTag(i32 tag) override;
	size_t AllocatedInTag(i32 tag) override;
	f32 TagUsagePercent(i32 tag) override;
	void Checkpoint(const char* fmt, ...) override __attribute__((format(printf, 2, 3)));

private:
	static constexpr i32 SIZES = 82, MOST_PIECES = 1024;
	static constexpr size_t LARGEST_PIECE = 1 << 20;
	// Blocks larger than this part of a piece come from the host. Otherwise much could stay unused at the end of a piece.
	static constexpr size_t SMALL_SHARE = 8;
	struct Block;
	struct Piece;
	struct Store {
		MemoryTag tag;
		size_t pieceSize;
		Piece* newest = nullptr;     // only this one has room for new blocks
		Block* released[SIZES] = {}; // for each of the sizes that blocks are rounded to
	};

	Store* FindStore(i32 tag);
	Block* Take(Store& store, size_t size);
	bool HasRoom(Store& store, size_t size);
	bool AddPiece(Store& store);
	void GiveBack(i32 piece);
	i32 FindPiece(const void* memory) const;
	void ForgetPieces(i32 tag);

	IMemoryManager* m_pHost = nullptr;
	bool m_bLevelRuns = false;
	// Blocks of other tags always come from the host, because it may release them itself, or give its own to the module.
	Store m_Stores[3] = {{TAG_LEVEL, LARGEST_PIECE}, {TAG_BEHAVIOUR_TEMP, 1 << 15}, {TAG_LIBRARIES, 1 << 16}};
	Piece* m_Pieces[MOST_PIECES] = {}; // in the order of their addresses
	i32 m_nPieces = 0;
};

extern CLevelMemory g_LevelMemory;
