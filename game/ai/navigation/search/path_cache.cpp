// The pool of paths.
#include <bit>
#include <utility>
#include <vector>

#include "engine/game_import.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/must.h"
#include "game/core/tagged_memory.h"

CNodePath* g_pDebugPath = nullptr;

static struct TPathPool {
	CNodePath* paths = nullptr;
	i32 capacity = 0;
	i32 used = 0;
	i32 freeHead = 0;                          // the capacity when no path is free
	std::vector<std::vector<TNavNode*>> rooms; // for the nodes of each path

	~TPathPool() { Free(); }
	void Free() {
		rooms.clear();
		if (paths) {
			TaggedDelete(paths);
		}
		paths = nullptr;
		capacity = used = freeHead = 0;
	}
	bool Holds(const CNodePath* path) const { return path >= paths && path < paths + capacity && path->m_nNextFree == -1; }
} g_PathPool;

void InitPathCache(i32 capacity) {
	if (g_PathPool.paths) {
		gm->Error(2, "Path cache already initialized");
		FreePathCache();
	}
	g_PathPool.paths = MakeArray<CNodePath>(TAG_LEVEL, capacity);
	g_PathPool.capacity = g_PathPool.paths ? capacity : 0;
	static constexpr size_t USUAL_NODES = 64;
	g_PathPool.rooms.assign(size_t(g_PathPool.capacity), std::vector<TNavNode*>(USUAL_NODES));
	for (i32 i = 0; i < g_PathPool.capacity; i++) {
		g_PathPool.paths[i].m_nNextFree = i + 1;
	}
}

void FreePathCache() {
	ReleaseDebugPath();
	g_PathPool.Free();
}

void ReleaseDebugPath() {
	if (g_pDebugPath) {
		ReleasePath(std::exchange(g_pDebugPath, nullptr));
	}
}

TNavNode** GetPathRoom(i32 path, i32 count) {
	MUST(path >= 0 && path < g_PathPool.capacity);
	std::vector<TNavNode*>& room = g_PathPool.rooms[size_t(path)];
	if (room.size() < size_t(count)) {
		room.resize(std::bit_ceil(size_t(count)));
	}
	return room.data();
}

CNodePath* AllocPath() {
	const i32 index = g_PathPool.freeHead;
	if (index == g_PathPool.capacity) {
		gm->Error(2, "Cant allocate path");
		return nullptr;
	}
	CNodePath& path = g_PathPool.paths[index];
	g_PathPool.freeHead = path.m_nNextFree;
	g_PathPool.used++;
	path = CNodePath();
	path.m_nPoolIndex = index;
	return &path;
}

void DestroyPath(CNodePath* path) {
	if (!g_PathPool.Holds(path)) {
		gm->Error(2, "Destroy path is failed");
		return;
	}
	path->m_ppNodes = nullptr;
	path->m_nNextFree = g_PathPool.freeHead;
	g_PathPool.freeHead = path->m_nPoolIndex;
	g_PathPool.used--;
}

void ReleasePath(CNodePath* path) {
	path->ReleaseVisits();
	DestroyPath(path);
}

void PrintFindStatistic() {
	gm->Printf("NO FIND STATISTIC");
	gm->DPrintf("NO FIND STATISTIC");
}
