// The editor's own files keep unfinished graphs. Each node is followed by its links, unchanged from the editor.
#include <cmath>
#include <cstring>
#include <string>

#include "engine/file_writer.h"
#include "engine/memory_manager.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/level_state.h"
#include "game/core/text/text_file.h"
#include "game/editors/navigation/node_editor.h"

static constexpr char FILE_TAG[12] = "NODEEDITOR!";
static constexpr u32 NODE_TAG = 0x4448444E; // "NDHD"
static constexpr size_t NODE_SIZE = offsetof(TNodeFileRecord, firstLink);
static_assert(NODE_SIZE == 112);

static std::string GetFileName(const char* name, i32 kind) {
	return std::string(GetMapDirectory()) + "/" + (name && *name ? name : GetMapName()) + (kind == NSK_FLY ? ".fnde" : ".nde");
}

bool CNodeEditor::SaveEditorFile(const char* name) {
	CFileWriter file;
	const i32 count = nodes.GetCount();
	bool isWhole = file.Open(GetFileName(name, kind).c_str()) && file.Write(FILE_TAG, sizeof FILE_TAG) && file.Write(&count, sizeof count);
	for (i32 id : nodes) {
		const TNodeFileRecord& record = nodes[id];
		isWhole = isWhole && file.Write(&NODE_TAG, sizeof NODE_TAG) && file.Write(&record, NODE_SIZE);
		for (TEditLink* link = nodes[id].linkHead; isWhole && link; link = link->next) {
			link->Reset();
			isWhole = file.Write(static_cast<const TNavLink*>(link), sizeof(TNavLink));
		}
	}
	return isWhole && file.Close();
}

// --- Loading

namespace {

class FileReader {
public:
	FileReader(const char* bytes, i32 length) : at(bytes), left(size_t(length)) {}

	bool Read(void* out, size_t size) {
		if (size > left) {
			return false;
		}
		std::memcpy(out, at, size);
		at += size;
		left -= size;
		return true;
	}

private:
	const char* at;
	size_t left;
};

} // namespace

// Ids are in ascending order, but may have gaps. The slots in a gap are taken first, and freed at the end.
static bool ReadNode(CNodeEditor& editor, FileReader& file, i32 lastId) {
	u32 tag = 0;
	TNodeFileRecord record;
	if (!file.Read(&tag, sizeof tag) || tag != NODE_TAG || !file.Read(&record, NODE_SIZE) || record.id <= lastId ||
	    record.id >= CNodeEditor::MAX_EDIT_NODES || record.linkCount < 0 || record.tacticCount < 0 ||
	    record.tacticCount > MAX_NODE_TACTICS || !std::isfinite(record.pos.x + record.pos.y + record.pos.z)) {
		return false;
	}
	while (editor.AllocNode() != record.id) {
	}
	TEditNode& node = editor.nodes[record.id];
	const i32 links = std::exchange(record.linkCount, 0);
	static_cast<TNodeFileRecord&>(node) = record;
	for (i32 i = 0; i < links; i++) {
		TNavLink stored;
		TEditLink* link = file.Read(&stored, sizeof stored) ? node.AddLink() : nullptr;
		if (!link) {
			return false;
		}
		static_cast<TNavLink&>(*link) = stored;
		link->Reset();
	}
	return true;
}

// Frees those slots, and deletes links that a store's file couldn't hold: to missing nodes, or without a length. False when
// there were any.
static bool KeepWhole(CNodeEditor& editor) {
	for (i32 id : editor.nodes) {
		if (editor.nodes[id].id != id) {
			editor.FreeNode(id);
		}
	}
	bool isWhole = true;
	for (i32 id : editor.nodes) {
		TEditNode& node = editor.nodes[id];
		for (TEditLink *link = node.linkHead, *next; link; link = next) {
			next = link->next;
			if (!editor.GetNode(link->target) || !(link->length >= 0 && std::isfinite(link->length))) {
				node.RemoveLink(link);
				isWhole = false;
			}
		}
	}
	return isWhole;
}

bool CNodeEditor::LoadEditorFile(const char* name, i32 storeKind) {
	i32 length = 0;
	const TextPtr bytes = LoadTextFile(GetFileName(name, storeKind).c_str(), TAG_LOADING, &length);
	FileReader file(bytes.get(), bytes ? length : 0);
	char tag[sizeof FILE_TAG];
	i32 count = 0;
	if (!file.Read(tag, sizeof tag) || std::memcmp(tag, FILE_TAG, sizeof tag) != 0 || !file.Read(&count, sizeof count) || count < 0) {
		return false; // the copy still belongs to the store from which it came
	}
	Clear();
	kind = storeKind;
	bool isWhole = true;
	for (i32 read = 0; isWhole && read < count; read++) {
		isWhole = ReadNode(*this, file, nodes.GetLast());
	}
	return KeepWhole(*this) && isWhole && nodes.GetCount() == count;
}
