// Loads and saves a graph with its cells, so that loading builds nothing.
#include <algorithm>
#include <span>
#include <string>

#include "engine/file_writer.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/memory_manager.h"
#include "game/ai/navigation/graph/node_file_records.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/link_locker.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/crc32.h"
#include "game/core/level_state.h"
#include "game/core/text/text_file.h"

const char* GetNodeFileExtension(i32 kind) {
	return kind == NSK_FLY ? "fnds" : "nds";
}

static std::string NodeFileName(const char* mapName, i32 kind) {
	return std::string(GetMapDirectory()) + "/" + (mapName && *mapName ? mapName : GetMapName()) + "." + GetNodeFileExtension(kind);
}

static u32 GetCrc(const void* data, size_t size) {
	CCrc32 crc;
	crc.InitTable();
	u32 value = 0xFFFFFFFF;
	crc.Update(data, i32(size), value);
	return ~value;
}

static const char* DescribeError(i32 error) {
	switch (error) {
	case NFE_NODE:
	case NFE_NODE_CELL: return "its nodes are damaged";
	case NFE_LINKS_TAG:
	case NFE_LINK: return "its links are damaged";
	case NFE_MEMORY: return "there is too little memory for it";
	default: return "its cells are damaged";
	}
}

// Many levels have no such file; one that is there should be read.
bool CNodeStorage::LoadStorage(const char* mapName) {
	i32 length = 0;
	const std::string name = NodeFileName(mapName, kind);
	const TextPtr bytes = LoadTextFile(name.c_str(), TAG_LOADING, &length);
	if (!bytes) {
		return false;
	}
	TNodeFileView file;
	if (!file.ReadHeader(bytes.get(), length)) {
		gm->Warning(0, "%s can't be loaded: it is no node file of this version", name.c_str());
		return false;
	}
	ReleaseUsers();
	Clear();
	i32 error = file.ReadSections(bytes.get(), length);
	if (!error && !TakeGraph(file)) {
		error = NFE_MEMORY;
	}
	if (error) {
		Log("Loading nodes process has been spawning terrible error with code %d", error);
		gm->Printf("Loading nodes process has been spawning terrible error with code %d", error);
		gm->Warning(0, "%s can't be loaded: %s", name.c_str(), DescribeError(error));
		Clear();
	} else {
		FinishLoading();
	}
	RestoreUsers();
	return loaded;
}

void CNodeStorage::LoadLevelGraph() {
	if (LoadStorage()) {
		return;
	}
	if (loaded) {
		Clear();
	}
	if (kind == NSK_GROUND) {
		gm->Printf("Nodes not loaded...");
	}
}

bool CNodeStorage::TakeGraph(const TNodeFileView& file) {
	const TNodeFileHeader& header = *file.header;
	i32 foundTactics = 0;
	for (i32 i = 0; i < header.nodeCount; i++) {
		foundTactics += file.nodes[i].tacticCount;
	}
	if (!AllocateNodes(header.nodeCount) || !AllocateLinks(header.linkCount) || !AllocateTactics(foundTactics) ||
	    !AllocateIndex(header.cellIndexCount, header.linkIndexCount)) {
		return false;
	}
	meanHeight = header.meanHeight;
	cellSizeX = header.cellSizeX;
	cellSizeZ = header.cellSizeZ;
	std::copy_n(header.boundsMin, 3, boundsMin);
	std::copy_n(header.boundsMax, 3, boundsMax);
	nodeCrc = GetCrc(file.nodes, sizeof(TNodeFileRecord) * size_t(nodeCount));
	std::copy_n(file.links, linkCount, links);
	for (i32 i = 0; i < nodeCount; i++) {
		const TNodeFileRecord& record = file.nodes[i];
		nodes[i].LoadFromFile(record, nullptr);
		nodes[i].links = record.firstLink >= 0 && record.firstLink < linkCount ? links + record.firstLink : nullptr;
		states[i].cell = &cells[CellNumber(record.cellX, record.cellZ)];
	}
	TakeTactics(file);
	TakeCells(file);
	return true;
}

void CNodeStorage::TakeTactics(const TNodeFileView& file) {
	TNavTactic* next = tactics;
	for (i32 i = 0; i < nodeCount; i++) {
		nodes[i].tactics = nodes[i].tacticCount ? next : nullptr;
		for (i32 k = 0; k < nodes[i].tacticCount; k++, next++) {
			const TNodeFileTactic& stored = file.nodes[i].tactics[k];
			*next = {stored.dir, stored.distance, stored.flags};
			next->ValidateFlags();
		}
	}
}

void CNodeStorage::TakeCells(const TNodeFileView& file) {
	const auto place = [](auto* list, i32 index) { return index == -1 ? nullptr : list + index; };
	for (i32 i = 0; i < CELL_COUNT; i++) {
		const TNodeFileCell& stored = file.cells[i];
		cells[i] = {place(nodeOrder, stored.nodes), place(cellIndex, stored.neighbours), place(linkIndices, stored.linkIndex),
		            stored.neighbourCount, stored.nodeCount};
	}
	std::transform(file.nodeOrder, file.nodeOrder + nodeCount, nodeOrder, [this](i32 node) { return &nodes[node]; });
	std::transform(file.cellIndex, file.cellIndex + cellIndexCount, cellIndex, [this](i32 cell) { return &cells[cell]; });
	std::copy_n(file.linkIndices, linkIndexCount, linkIndices);
}

void CNodeStorage::NumberParts() {
	for (i32 i = 0; i < nodeCount; i++) {
		states[i].part = i16(i);
	}
	// Each node points to another one of its part, the last of them to itself.
	const auto findLast = [this](i32 node) {
		while (states[node].part != node) {
			states[node].part = states[states[node].part].part;
			node = states[node].part;
		}
		return node;
	};
	for (i32 i = 0; i < nodeCount; i++) {
		for (const TNavLink* link = nodes[i].links; link < nodes[i].links + nodes[i].linkCount; link++) {
			states[findLast(i)].part = i16(findLast(link->target));
		}
	}
	for (i32 i = 0; i < nodeCount; i++) {
		states[i].part = i16(findLast(i));
	}
}

// Whether the way there is as narrow as on a bridge or plank: around the node, drops separate ground from ground.
static bool IsOnBridge(const TNavNode& node) {
	static constexpr i32 DIRECTIONS = 12;
	static constexpr f32 ROOM = 1000;
	static constexpr QVec3 DROP = {0, 1200, 0};
	QVec3 around[DIRECTIONS];
	bool isGround[DIRECTIONS], hasDrop = false;
	for (i32 i = 0; i < DIRECTIONS; i++) {
		around[i] = node.pos + AngleForward({0, 360.0f / DIRECTIONS * f32(i), 0}) * ROOM;
		const TraceResult ground = NavTrace(around[i], around[i] - DROP, {}, GROUND_MASK);
		isGround[i] = ground.startSolid || ground.fraction < 1;
		hasDrop |= !isGround[i];
	}
	if (!hasDrop) {
		return false;
	}
	for (i32 i = 0; i < DIRECTIONS; i++) {
		isGround[i] = isGround[i] && NavTrace(node.pos, around[i], {}, GROUND_MASK).fraction == 1;
	}
	i32 borders = 0;
	for (i32 i = 0; i < DIRECTIONS; i++) {
		borders += isGround[i] != isGround[(i + 1) % DIRECTIONS];
	}
	return borders > 2;
}

// Called when nodes, links and cells are in place.
void CNodeStorage::StartUsing() {
	ResetLinks();
	NumberParts();
	loaded = true;
	doorsFromSave = false;
	expiryCalls = 0;
	expiryCursor = 0;
	linkCrc = GetCrc(links, sizeof(TNavLink) * size_t(linkCount));
	// The checksums come first, because the following changes aren't part of the saved graph. The node editor doesn't get
	// them either. Soldiers need them both in a loaded graph and in one that was accepted from the editor.
	for (i32 i = 0; i < nodeCount; i++) {
		if (nodes[i].linkCount <= nd_autoaccuratelinklimit.Int() || (kind == NSK_GROUND && IsOnBridge(nodes[i]))) {
			ChangeNode(nodes[i], nodes[i].flags | NNF_ACCURATE);
		}
	}
	// Soldiers only climb upwards; to get down they walk over the edge. But a wall or window between nodes of the same
	// height is climbed in both directions.
	static constexpr f32 LEAST_DROP = 500;
	for (const TNavNode& node : std::span(nodes, size_t(nodeCount))) {
		for (TNavLink& link : std::span(node.links, node.linkCount)) {
			if (link.flags & NLF_CLIMB) {
				const bool leadsDown = nodes[link.target].pos.y < node.pos.y - LEAST_DROP;
				ChangeLink(link, u16((leadsDown ? link.flags & ~NLF_CLIMB : link.flags) | NLF_COOL), link.door);
			}
		}
	}
}

void CNodeStorage::FinishLoading() {
	Log("Nodes successfully loaded");
	Log("-- nodes count %d", nodeCount);
	Log("-- links count %d", linkCount);
	Log("-- cell index count %d", cellIndexCount);
	Log("-- link indices count %d", linkIndexCount);
	Log("-- X cell size %d", cellSizeX);
	Log("-- Z cell size %d", cellSizeZ);
	Log("-- memsize %d", GetUsedMemory());
	StartUsing();
}

// --- Saving

// An index that could not be built leaves empty cells.
bool CNodeStorage::IsIndexed() const {
	return loaded && (nodeCount == 0 || (states[0].cell && states[0].cell->nodeCount > 0));
}

bool CNodeStorage::SaveStorage(const char* mapName) {
	// The file must not contain locks, but the graph keeps them.
	CLinkLocker::UnlockAll(kind);
	const i32 failedLine = WriteGraph(NodeFileName(mapName, kind).c_str());
	CLinkLocker::LockAll(kind);
	if (failedLine) {
		Log("CNodeStorage::SaveStorage error line %d", failedLine);
	}
	return failedLine == 0;
}

// The numbers have always named the steps in the log.
i32 CNodeStorage::WriteGraph(const char* name) {
	CFileWriter file;
	if (!IsIndexed() || !file.Open(name)) {
		return 904;
	}
	const auto write = [&file](const auto* records, i32 count) { return file.Write(records, sizeof *records * size_t(count)); };
	const auto place = [](const auto* item, const auto* list) { return item ? i32(item - list) : -1; };

	TNodeFileHeader header;
	header.meanHeight = meanHeight;
	header.cellSizeX = cellSizeX;
	header.cellSizeZ = cellSizeZ;
	std::copy_n(boundsMin, 3, header.boundsMin);
	std::copy_n(boundsMax, 3, header.boundsMax);
	header.nodeCount = nodeCount;
	header.linkCount = linkCount;
	header.cellIndexCount = cellIndexCount;
	header.linkIndexCount = linkIndexCount;
	if (!write(&header, 1)) {
		return 927;
	}

	for (i32 i = 0; i < nodeCount; i++) {
		const TNavNode& node = nodes[i];
		const i32 cell = CellNumber(states[i].cell);
		TNodeFileRecord record{node.id, GetDesignedFlags(node), node.wallDir, node.roomRadius, node.pos};
		record.SetTactics(node);
		record.linkCount = node.linkCount;
		record.radius = node.radius;
		record.height = node.height;
		record.firstLink = place(node.links, links);
		record.cellX = i16(cell / GRID_SIZE);
		record.cellZ = i16(cell % GRID_SIZE);
		if (!write(&record, 1)) {
			return 957;
		}
	}

	if (!write(&NODE_FILE_LINKS, 1)) {
		return 972;
	}
	ResetLinks();
	for (i32 i = 0; i < linkCount; i++) {
		const TNavLink link = GetDesignedLink(links[i]);
		if (!write(&link, 1)) {
			return 984;
		}
	}

	if (!write(&NODE_FILE_CELLS, 1)) {
		return 997;
	}
	for (i32 i = 0; i < CELL_COUNT; i++) {
		const TNodeCell& cell = cells[i];
		const TNodeFileCell record{place(cell.neighbours, cellIndex), place(cell.nodes, nodeOrder), place(cell.linkIndex, linkIndices),
		                           cell.neighbourCount, cell.nodeCount};
		if (!write(&record, 1)) {
			return 1025;
		}
	}

	if (!write(&NODE_FILE_NODE_ORDER, 1)) {
		return 1040;
	}
	for (i32 i = 0; i < nodeCount; i++) {
		const i32 id = nodeOrder[i]->id;
		if (!write(&id, 1)) {
			return 1058;
		}
	}

	if (!write(&NODE_FILE_CELL_INDEX, 1)) {
		return 1071;
	}
	for (i32 i = 0; i < cellIndexCount; i++) {
		const i32 cell = CellNumber(cellIndex[i]);
		if (!write(&cell, 1)) {
			return 1087;
		}
	}

	if (!write(&NODE_FILE_LINK_INDICES, 1)) {
		return 1099;
	}
	return write(linkIndices, linkIndexCount) && file.Close() ? 0 : 1108;
}
