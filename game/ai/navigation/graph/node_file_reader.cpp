// Takes a navigation file apart. All its numbers are checked here, so that nobody else has to.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "game/ai/navigation/graph/node_file_records.h"
#include "game/ai/navigation/graph/node_storage.h"

namespace {

// Takes a file apart from its beginning.
class SectionReader {
public:
	SectionReader(const char* bytes, i32 length) : next(bytes), left(size_t(length)) {}

	// Finds the records behind a tag and checks each; the first that is missing gives the short error.
	template <class Record, class Check>
	i32 TakeSection(const TNodeFileTag& tag, i32 tagError, const Record*& records, i32 count, i32 shortError, Check check) {
		const char* found;
		i32 characters;
		if (!Take(found, sizeof tag, characters) || std::memcmp(found, tag, sizeof tag) != 0) {
			return tagError;
		}
		return TakeRecords(records, count, shortError, check);
	}
	template <class Record, class Check>
	i32 TakeRecords(const Record*& records, i32 count, i32 shortError, Check check) {
		i32 whole;
		const bool complete = Take(records, count, whole);
		for (i32 i = 0; i < whole; i++) {
			if (const i32 error = check(records[i], i)) {
				return error;
			}
		}
		return complete ? NFE_NONE : shortError;
	}

private:
	template <class Record>
	bool Take(const Record*& records, i32 wanted, i32& whole) {
		records = reinterpret_cast<const Record*>(next);
		whole = i32(std::min(size_t(wanted), left / sizeof(Record)));
		next += sizeof(Record) * size_t(whole);
		left -= sizeof(Record) * size_t(whole);
		return whole == wanted;
	}

	const char* next;
	size_t left;
};

} // namespace

static bool IsRun(i32 first, i32 count, i32 limit) {
	return first == -1 ? count == 0 : first >= 0 && first <= limit - count;
}

static bool IsIndex(i32 index, i32 limit) {
	return index >= 0 && index < limit;
}

static i32 CheckNode(const TNodeFileRecord& node, i32 index, i32 linkCount) {
	const bool linksFit = node.linkCount == 0 || (node.linkCount > 0 && node.linkCount <= MAX_NODE_LINKS && node.firstLink != -1 &&
	                                              IsRun(node.firstLink, node.linkCount, linkCount));
	const bool isPlaced = std::isfinite(node.pos.x) && std::isfinite(node.pos.y) && std::isfinite(node.pos.z);
	if (node.id != index || !isPlaced || node.tacticCount < 0 || node.tacticCount > MAX_NODE_TACTICS || !linksFit) {
		return NFE_NODE;
	}
	return IsIndex(node.cellX, CNodeStorage::GRID_SIZE) && IsIndex(node.cellZ, CNodeStorage::GRID_SIZE) ? NFE_NONE : NFE_NODE_CELL;
}

static i32 CheckCell(const TNodeFileCell& cell, const TNodeFileHeader& header) {
	if (!IsRun(cell.neighbours, cell.neighbourCount, header.cellIndexCount)) {
		return NFE_CELL_NEIGHBOURS;
	}
	if (!IsRun(cell.nodes, cell.nodeCount, header.nodeCount)) {
		return NFE_CELL_NODES;
	}
	return cell.linkIndex == -1 || IsIndex(cell.linkIndex, header.linkIndexCount) ? NFE_NONE : NFE_CELL_LINKS;
}

// The list of the last cell must be closed: then no list runs past the end.
static i32 CheckLinkIndex(const TLinkIndex& record, i32 index, const TNodeFileHeader& header) {
	if (record.link == -1) {
		return NFE_NONE;
	}
	return IsIndex(record.link, header.linkCount) && IsIndex(record.source, header.nodeCount) && IsIndex(record.target, header.nodeCount) &&
	               index < header.linkIndexCount - 1
	           ? NFE_NONE
	           : NFE_LINK_INDICES;
}

// Files of all versions have the same form, which either of the two numbers vouches for.
bool TNodeFileView::ReadHeader(const char* bytes, i32 length) {
	if (length < i32(sizeof(TNodeFileHeader))) {
		return false;
	}
	header = reinterpret_cast<const TNodeFileHeader*>(bytes);
	return std::memcmp(header->tag, TNodeFileHeader().tag, sizeof header->tag) == 0 && (header->reserved == 0 || header->version == 2) &&
	       header->nodeCount >= 0 && header->nodeCount <= MAX_NODES && header->linkCount >= 0 && header->cellIndexCount >= 0 &&
	       header->linkIndexCount >= 0;
}

i32 TNodeFileView::ReadSections(const char* bytes, i32 length) {
	const TNodeFileHeader& counts = *header;
	const auto checkNode = [&](const TNodeFileRecord& node, i32 i) { return CheckNode(node, i, counts.linkCount); };
	const auto checkLink = [&](const TNavLink& link, i32) {
		return IsIndex(link.target, counts.nodeCount) && link.length >= 0 && std::isfinite(link.length) ? NFE_NONE : NFE_LINK;
	};
	const auto checkCell = [&](const TNodeFileCell& cell, i32) { return CheckCell(cell, counts); };
	const auto checkOrder = [&](i32 node, i32) { return IsIndex(node, counts.nodeCount) ? NFE_NONE : NFE_NODE_ORDER_RANGE; };
	const auto checkNeighbour = [](i32 cell, i32) { return IsIndex(cell, CNodeStorage::CELL_COUNT) ? NFE_NONE : NFE_CELL_INDEX_RANGE; };
	const auto checkLinkIndex = [&](const TLinkIndex& record, i32 i) { return CheckLinkIndex(record, i, counts); };

	SectionReader reader(bytes + sizeof counts, length - i32(sizeof counts));
	i32 error = NFE_NONE;
	(error = reader.TakeRecords(nodes, counts.nodeCount, NFE_NODE, checkNode)) ||
		(error = reader.TakeSection(NODE_FILE_LINKS, NFE_LINKS_TAG, links, counts.linkCount, NFE_LINK, checkLink)) ||
		(error = reader.TakeSection(NODE_FILE_CELLS, NFE_CELLS_TAG, cells, CNodeStorage::CELL_COUNT, NFE_CELL, checkCell)) ||
		(error = reader.TakeSection(NODE_FILE_NODE_ORDER, NFE_NODE_ORDER_TAG, nodeOrder, counts.nodeCount, NFE_NODE_ORDER, checkOrder)) ||
		(error = reader.TakeSection(NODE_FILE_CELL_INDEX, NFE_CELL_INDEX_TAG, cellIndex, counts.cellIndexCount, NFE_CELL_INDEX,
	                                checkNeighbour)) ||
		(error = reader.TakeSection(NODE_FILE_LINK_INDICES, NFE_LINK_INDICES_TAG, linkIndices, counts.linkIndexCount, NFE_LINK_INDICES,
	                                checkLinkIndex));
	return error;
}
