// Node files: the parts that have records of their own, and a reader that checks a whole file before
// anything is made of it.
#pragma once

#include "game/ai/navigation/graph/node_records.h"

struct TNodeFileHeader {
	char tag[12] = "PATHTORAGE!";
	u16 reserved = 0;
	u16 version = 2;
	i32 meanHeight = 0;
	i32 cellSizeX = 0;
	i32 cellSizeZ = 0;
	i32 boundsMin[3] = {};
	i32 boundsMax[3] = {};
	i32 nodeCount = 0;
	i32 linkCount = 0;
	i32 cellIndexCount = 0;
	i32 linkIndexCount = 0;
};

struct TNodeFileTactic {
	QVec3 dir;
	f32 distance = 0;
	u32 flags = 0;
};

struct TNodeFileRecord {
	i32 id = NO_NODE;
	u16 flags = 0;
	u8 wallDir = 255;
	u8 roomRadius = 0;
	QVec3 pos;
	i32 tacticCount = 0;
	TNodeFileTactic tactics[MAX_NODE_TACTICS];
	i32 linkCount = 0;
	u16 radius = 450;
	u16 height = 0;
	i32 firstLink = -1;
	i16 cellX = 0;
	i16 cellZ = 0;

	void SetTactics(const TNavNode& node);
};

// The lists of a cell by their beginnings; -1 for none.
struct TNodeFileCell {
	i32 neighbours = -1;
	i32 nodes = -1;
	i32 linkIndex = -1;
	u16 neighbourCount = 0;
	u16 nodeCount = 0;
};

static_assert(sizeof(TNodeFileHeader) == 68 && sizeof(TNodeFileRecord) == 120 && sizeof(TNodeFileCell) == 16);
static_assert(offsetof(TNodeFileRecord, tactics) == 24 && offsetof(TNodeFileRecord, firstLink) == 112);

// The sections behind the node records open with these.
using TNodeFileTag = char[16];
inline constexpr TNodeFileTag NODE_FILE_LINKS = "VEXO_AND_TIRNE!";
inline constexpr TNodeFileTag NODE_FILE_CELLS = "ZAPADLO########";
inline constexpr TNodeFileTag NODE_FILE_NODE_ORDER = "ZADNIZA-ZAPADLO";
inline constexpr TNodeFileTag NODE_FILE_CELL_INDEX = "VELKA_XX_XXXX!!";
inline constexpr TNodeFileTag NODE_FILE_LINK_INDICES = "LINK_INDICES!!!";

// Why a file can't be loaded, as designers see it.
enum NodeFileError : i32 {
	NFE_NONE = 0,
	NFE_NODE = 1, // short, or with numbers that no node can have
	NFE_NODE_CELL = 2,
	NFE_LINKS_TAG = 3,
	NFE_LINK = 4, // short, to a node that isn't there, or without a length
	NFE_CELLS_TAG = 5,
	NFE_CELL = 6,
	NFE_CELL_NEIGHBOURS = 7,
	NFE_CELL_NODES = 8,
	NFE_CELL_LINKS = 81,
	NFE_NODE_ORDER_TAG = 9,
	NFE_NODE_ORDER = 10,
	NFE_NODE_ORDER_RANGE = 11,
	NFE_CELL_INDEX_TAG = 13,
	NFE_CELL_INDEX = 14,
	NFE_CELL_INDEX_RANGE = 15,
	NFE_LINK_INDICES_TAG = 16,
	NFE_LINK_INDICES = 17, // short, of a link that isn't there, or without a closing record
	NFE_MEMORY = 18
};

// The sections of a file, located in memory.
struct TNodeFileView {
	const TNodeFileHeader* header = nullptr;
	const TNodeFileRecord* nodes = nullptr;
	const TNavLink* links = nullptr;
	const TNodeFileCell* cells = nullptr;
	const i32* nodeOrder = nullptr;
	const i32* cellIndex = nullptr;
	const TLinkIndex* linkIndices = nullptr;

	// False when it isn't a node file.
	bool ReadHeader(const char* bytes, i32 length);
	// Finds and checks everything behind the header.
	i32 ReadSections(const char* bytes, i32 length);
};
