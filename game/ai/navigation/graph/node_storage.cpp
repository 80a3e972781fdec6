#include "game/ai/navigation/graph/node_storage.h"

#include <algorithm>
#include <cmath>

#include "engine/game_import.h"
#include "engine/number_text.h"
#include "engine/render.h"
#include "engine/text.h"
#include "game/ai/ai_manager.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/link_locker.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/navigation/search/open_list.h"
#include "game/core/tagged_memory.h"
#include "game/editors/navigation/node_editor.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

CNodeStorage* g_pGroundNodes = nullptr;
CNodeStorage* g_pFlyNodes = nullptr;

void Create_Nodes() {
	g_pGroundNodes = MakeObject<CNodeStorage>(TAG_PERMANENT, NSK_GROUND);
	g_pFlyNodes = MakeObject<CNodeStorage>(TAG_PERMANENT, NSK_FLY);
	RegisterNavCvars();
}

void ShutdownNodes() {
	DeleteObject(g_pFlyNodes);
	DeleteObject(g_pGroundNodes);
	ShutdownNodeEditor();
}

CNodeStorage* GetNodeStorage(i32 kind) {
	return kind == NSK_FLY ? g_pFlyNodes : g_pGroundNodes;
}

CNodeStorage::CNodeStorage(i32 kind) : kind(kind) {}

CNodeStorage::~CNodeStorage() {
	Clear();
}

template <class T>
static void FreeArray(T*& array) {
	TaggedDelete(std::exchange(array, nullptr));
}

// Entities keep the node that was nearest to them last.
static void ForgetNearestNodes() {
	if (!g_pEM) {
		return;
	}
	for (CEntity* entity : g_pEM->m_Entities) {
		entity->m_pNearestNode = nullptr;
	}
}

// The cells stay as they are: nothing reads them without a graph, and every new one fills them all.
void CNodeStorage::Clear() {
	FreeArray(nodes);
	FreeArray(searchStates);
	FreeArray(ways);
	FreeArray(reached);
	reachedCount = 0;
	FreeArray(nodeOrder);
	FreeArray(cellIndex);
	FreeArray(states);
	FreeArray(linkIndices);
	FreeArray(linkMarks);
	FreeArray(linkChanges);
	FreeArray(links);
	FreeArray(tactics);
	nodeCount = tacticCount = linkCount = cellIndexCount = linkIndexCount = 0;
	searchStamp = 1;
	std::fill_n(boundsMin, 3, 0);
	std::fill_n(boundsMax, 3, 0);
	cellSizeX = cellSizeZ = meanHeight = 0;
	loaded = false;
	expiryCalls = nodeCrc = linkCrc = 0;
	expiryCursor = 0;
	ForgetNearestNodes();
}

bool CNodeStorage::AllocateNodes(i32 count) {
	nodes = MakeArray<TNavNode>(TAG_LEVEL, count);
	searchStates = MakeArray<TNodeSearchState>(TAG_LEVEL, count);
	states = MakeArray<TNodeState>(TAG_LEVEL, count);
	ways = MakeArray<f32>(TAG_LEVEL, count);
	reached = MakeArray<u16>(TAG_LEVEL, count ? i32(OPEN_LIST_SIZE) : 0);
	const bool made = count == 0 || (nodes && searchStates && states && ways && reached);
	nodeCount = made ? count : 0;
	std::fill_n(ways, nodeCount, UNREACHED);
	return made;
}

bool CNodeStorage::AllocateLinks(i32 count) {
	// Searches look at four links at a time, so three more are there that lead to some node.
	static constexpr i32 SPARE = 3;
	links = MakeArray<TNavLink>(TAG_LEVEL, count ? count + SPARE : 0);
	linkMarks = MakeArray<u32>(TAG_LEVEL, count);
	linkChanges = MakeArray<TLinkChange>(TAG_LEVEL, count);
	linkMarkStamp = 0;
	const bool made = count == 0 || (links && linkMarks && linkChanges);
	linkCount = made ? count : 0;
	for (i32 i = linkCount; made && count && i < count + SPARE; i++) {
		links[i].target = 0;
	}
	return made;
}

void CNodeStorage::ChangeNode(TNavNode& node, u16 flags) {
	states[node.id].changedFlags ^= node.flags ^ flags;
	node.flags = flags;
}

void CNodeStorage::ChangeLink(TNavLink& link, u16 flags, u16 door) {
	TLinkChange& change = linkChanges[&link - links];
	change.flags ^= link.flags ^ flags;
	change.door ^= link.door ^ door;
	link.flags = flags;
	link.door = door;
}

TNavLink CNodeStorage::GetDesignedLink(const TNavLink& link) const {
	const TLinkChange& change = linkChanges[&link - links];
	TNavLink designed = link;
	designed.flags ^= change.flags;
	designed.door ^= change.door;
	return designed;
}

void CNodeStorage::ForgetWays() {
	for (u32 i = 0; i < reachedCount; i++) {
		ways[reached[i]] = UNREACHED;
	}
	reachedCount = 0;
}

bool CNodeStorage::AllocateTactics(i32 count) {
	tactics = MakeArray<TNavTactic>(TAG_LEVEL, count);
	tacticCount = tactics ? count : 0;
	return tacticCount == count;
}

bool CNodeStorage::AllocateIndex(i32 neighbours, i32 linkRecords) {
	FreeArray(nodeOrder);
	FreeArray(cellIndex);
	FreeArray(linkIndices);
	nodeOrder = MakeArray<TNavNode*>(TAG_LEVEL, nodeCount);
	cellIndex = MakeArray<TNodeCell*>(TAG_LEVEL, neighbours);
	linkIndices = MakeArray<TLinkIndex>(TAG_LEVEL, linkRecords);
	cellIndexCount = cellIndex ? neighbours : 0;
	linkIndexCount = linkIndices ? linkRecords : 0;
	return (nodeOrder || nodeCount == 0) && cellIndexCount == neighbours && linkIndexCount == linkRecords;
}

void CNodeStorage::ReleaseUsers() {
	CLinkLocker::UnlockAll(kind);
	if (kind == NSK_GROUND) {
		ReleaseDebugPath();
	}
	CAIManager::ForgetNodes();
}

void CNodeStorage::RestoreUsers() {
	CLinkLocker::LockAll(kind);
}

// A graph of less than two nodes has cells without a size; so may one from a file whose nodes stand on one line.
i32 CNodeStorage::CellCoordinate(f32 value, i32 origin, i32 size) {
	if (size < 1) {
		return 0;
	}
	const i64 cell = (i64(FloatToInt(std::floor(value))) - origin) / size;
	return i32(std::clamp<i64>(cell, 0, GRID_SIZE - 1));
}

void CNodeStorage::Log(const char* format, ...) const {
	if (!nd_log) {
		return;
	}
	char text[1024];
	va_list arguments;
	va_start(arguments, format);
	FormatTextV(text, sizeof text, format, arguments);
	va_end(arguments);
	gm->DPrintf("nodestorage: %s", text);
}

i32 CNodeStorage::GetUsedMemory() const {
	return i32(sizeof(CNodeStorage) + size_t(nodeCount) * (sizeof(TNavNode) + sizeof(TNavNode*)) + size_t(linkCount) * sizeof(TNavLink) +
	           size_t(cellIndexCount) * sizeof(TNodeCell*) + size_t(tacticCount) * offsetof(TNavTactic, owner));
}

void CNodeStorage::PrintInfo() const {
	gm->Printf("%s", "");
	gm->Printf("============================");
	gm->Printf("Used memory %d", GetUsedMemory());
	gm->Printf("Nodes count %d", nodeCount);
	gm->Printf("Tactict count %d", tacticCount);
	gm->Printf("Links count %d", linkCount);
	gm->Printf("Cell size %dx%d", cellSizeX, cellSizeZ);
	if (nodeCount == 0) {
		return;
	}
	i32 sum = 0;
	for (i32 i = 0; i < nodeCount; i++) {
		sum += nodes[i].linkCount;
	}
	const auto [fewest, most] =
		std::minmax_element(nodes, nodes + nodeCount, [](const TNavNode& a, const TNavNode& b) { return a.linkCount < b.linkCount; });
	gm->Printf("Avg links per node %f", f32(sum) / f32(nodeCount));
	gm->Printf("Max links per node %f", f32(most->linkCount));
	gm->Printf("Min links per node %f", f32(fewest->linkCount));
}

static constexpr const char* MARKER_TEXTURES[] = {
	"textures\\system\\unpassable", "textures\\system\\occupied",  "textures\\system\\ducksafer",
	"textures\\system\\lowsafer",   "textures\\system\\wallsafer", "textures\\system\\reloadsafer",
};

void CNodeStorage::LoadMarkerTextures() {
	if (gm->pRender) {
		std::transform(std::begin(MARKER_TEXTURES), std::end(MARKER_TEXTURES), markerTextures,
		               [](const char* path) { return gm->pRender->LoadTexture(path); });
	}
}
