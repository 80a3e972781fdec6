#include "game/core/level_memory.h"

#include <algorithm>
#include <bit>
#include <cstdarg>
#include <utility>

#include "engine/text.h"
#include "game/core/must.h"

constinit CLevelMemory g_LevelMemory;

// In front of each block.
struct alignas(32) CLevelMemory::Block {
	Block* next; // released one of the same size
	i32 size;    // its place among the sizes
	bool isReleased;
};

// At the start of each piece.
struct alignas(32) CLevelMemory::Piece {
	Store* store;
	size_t room;   // bytes at the end that no block has taken yet
	i32 used;      // blocks that aren't released
	bool isClosed; // no new blocks, because the level has ended

	u8* GetEnd() { return reinterpret_cast<u8*>(this) + store->pieceSize; }
};

// Up to 512 bytes, sizes are multiples of 32. Beyond that there are eight between a power of two and the next, so at most an eighth of a
// block stays unused.
struct TRoundedSize {
	static constexpr i32 SMALLEST_STEP = 5; // a power of two

	explicit constexpr TRoundedSize(size_t size) {
		const i32 step = std::max(i32(std::bit_width(size - 1)) - 4, SMALLEST_STEP);
		const size_t steps = ((size - 1) >> step) + 1;
		bytes = steps << step;
		place = (step - SMALLEST_STEP) * 8 + i32(steps);
	}
	size_t bytes;
	i32 place;
};

void CLevelMemory::BeginLevel() {
// With the address sanitizer every block comes from the host, so that it notices all wrong uses.
#ifndef __SANITIZE_ADDRESS__
	m_bLevelRuns = true;
#endif
}

void CLevelMemory::EndLevel() {
	m_bLevelRuns = false;
	for (Store& store : m_Stores) {
		store = {store.tag, store.pieceSize};
	}
	for (i32 i = m_nPieces - 1; i >= 0; i--) {
		m_Pieces[i]->isClosed = true;
		if (m_Pieces[i]->used == 0) {
			GiveBack(i);
		}
	}
}

// --- Blocks

void* CLevelMemory::Alloc(size_t size, i32 tag) {
	Store* store = m_bLevelRuns ? FindStore(tag) : nullptr;
	Block* block = store && size <= store->pieceSize / SMALL_SHARE ? Take(*store, size) : nullptr;
	return block ? block + 1 : m_pHost->Alloc(size, tag);
}

void CLevelMemory::Free(void* memory) {
	const i32 index = FindPiece(memory);
	if (index < 0) {
		if (memory) {
			m_pHost->Free(memory);
		}
		return;
	}
	Block* block = static_cast<Block*>(memory) - 1;
	MUST(!block->isReleased); // memory is released once
	if (std::exchange(block->isReleased, true)) {
		return;
	}
	Piece& piece = *m_Pieces[index];
	piece.used--;
	if (!piece.isClosed) {
		block->next = std::exchange(piece.store->released[block->size], block);
	} else if (piece.used == 0) {
		GiveBack(index);
	}
}

// Null when the host has no memory for another piece, and no released block is large enough.
CLevelMemory::Block* CLevelMemory::Take(Store& store, size_t size) {
	static_assert(TRoundedSize(LARGEST_PIECE / SMALL_SHARE + sizeof(Block)).place < SIZES);
	const TRoundedSize rounded(std::max<size_t>(size, 1) + sizeof(Block));
	Block** released = store.released + rounded.place;
	if (!*released && !HasRoom(store, rounded.bytes)) {
		released = std::find_if(released, std::end(store.released), [](Block* block) { return block; });
		if (released == std::end(store.released)) {
			return nullptr;
		}
	}
	Block* block = *released;
	if (block) {
		*released = block->next;
	} else {
		block = reinterpret_cast<Block*>(store.newest->GetEnd() - store.newest->room);
		block->size = rounded.place;
		store.newest->room -= rounded.bytes;
	}
	block->isReleased = false;
	m_Pieces[FindPiece(block)]->used++;
	return block;
}

bool CLevelMemory::HasRoom(Store& store, size_t size) {
	return (store.newest && store.newest->room >= size) || AddPiece(store);
}

CLevelMemory::Store* CLevelMemory::FindStore(i32 tag) {
	for (Store& store : m_Stores) {
		if (store.tag == tag) {
			return &store;
		}
	}
	return nullptr;
}

// --- Pieces

bool CLevelMemory::AddPiece(Store& store) {
	void* memory = m_nPieces < MOST_PIECES ? m_pHost->Alloc(store.pieceSize, store.tag) : nullptr;
	if (!memory) {
		return false;
	}
	Piece* piece = new (memory) Piece{&store, store.pieceSize - sizeof(Piece), 0, false};
	Piece** end = m_Pieces + m_nPieces++;
	Piece** place = std::upper_bound(m_Pieces, end, piece);
	std::move_backward(place, end, end + 1);
	*place = store.newest = piece;
	return true;
}

void CLevelMemory::GiveBack(i32 piece) {
	m_pHost->Free(m_Pieces[piece]);
	std::move(m_Pieces + piece + 1, m_Pieces + m_nPieces, m_Pieces + piece);
	m_nPieces--;
}

// The piece that contains this memory; -1 when it came from the host by itself.
i32 CLevelMemory::FindPiece(const void* memory) const {
	const i32 piece = i32(std::upper_bound(m_Pieces, m_Pieces + m_nPieces, memory) - m_Pieces) - 1;
	return piece >= 0 && memory < m_Pieces[piece]->GetEnd() ? piece : -1;
}

// The host is about to release everything with this tag.
void CLevelMemory::ForgetPieces(i32 tag) {
	if (Store* store = FindStore(tag)) {
		*store = {store->tag, store->pieceSize};
		m_nPieces = i32(std::remove_if(m_Pieces, m_Pieces + m_nPieces, [store](Piece* piece) { return piece->store == store; }) - m_Pieces);
	}
}

// --- What only the host does

void CLevelMemory::FreeTag(i32 tag) {
	ForgetPieces(tag);
	m_pHost->FreeTag(tag);
}

void CLevelMemory::ClearTag(i32 tag) {
	ForgetPieces(tag);
	m_pHost->ClearTag(tag);
}

void CLevelMemory::AllocateTag(i32 tag, size_t size, i32 kind, const char* name) {
	m_pHost->AllocateTag(tag, size, kind, name);
}

size_t CLevelMemory::AllocatedInTag(i32 tag) {
	return m_pHost->AllocatedInTag(tag);
}

f32 CLevelMemory::TagUsagePercent(i32 tag) {
	return m_pHost->TagUsagePercent(tag);
}

void CLevelMemory::Checkpoint(const char* fmt, ...) {
	char text[1024];
	va_list arguments;
	va_start(arguments, fmt);
	FormatTextV(text, sizeof text, fmt, arguments);
	va_end(arguments);
	m_pHost->Checkpoint("%s", text);
}
