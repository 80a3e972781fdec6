// The graphs on which the AI finds its way.
#pragma once

#include <limits>

#include "game/ai/navigation/graph/node_records.h"

class CEntity;
class CMedia;
class CNodeEditor;
struct TNodeFileView;

enum NodeStoreKind : i32 { NSK_GROUND, NSK_FLY };

// How nodes from the editor get their ids.
enum NodeNumbering : i32 {
	NN_SORTED,   // along the links, one part of the graph after the other
	NN_UNSORTED, // in the order of the editor
	NN_RANDOM
};

// A list of fixed capacity that its owner lends to the collectors.
template <class T>
struct TLockList {
	T* items = nullptr;
	i32 capacity = 0;
	i32 count = 0;

	bool IsFull() const { return count >= capacity; }
	void Add(const T& item) { items[count++] = item; }
	T* begin() const { return items; }
	T* end() const { return items + count; }
};

// Two stores exist from InitGame to ShutdownGame, for walkers and for fliers; each level fills them.
// Nodes, links and tactics stay where they are until Clear, which every load and rebuild begins with.
class CNodeStorage {
public:
	static constexpr i32 GRID_SIZE = 256;
	static constexpr i32 CELL_COUNT = GRID_SIZE * GRID_SIZE;

	explicit CNodeStorage(i32 kind);
	~CNodeStorage();
	CNodeStorage(const CNodeStorage&) = delete;
	CNodeStorage& operator=(const CNodeStorage&) = delete;

	// --- Contents ---
	// Reads the level's node file of this store, or that of another map. False without a graph; the old
	// one stays when there is no such file.
	bool LoadStorage(const char* mapName = nullptr);
	// For a new level or a loaded game. Without a file the store becomes empty.
	void LoadLevelGraph();
	bool SaveStorage(const char* mapName = nullptr);
	void Clear();
	// Takes the place of the graph, also in a running level, by that of the open node editor.
	void AcceptEditNodes(NodeNumbering numbering);
	// Make room for a new graph in an empty store; false without memory.
	bool AllocateNodes(i32 count);
	bool AllocateLinks(i32 count);
	bool AllocateTactics(i32 count);
	// The lists of the cells; those of an earlier index go.
	bool AllocateIndex(i32 neighbours, i32 linkRecords);
	// Builds the cells from nodes and links. With the filter, a cell's neighbours don't include nodes that can't be reached
	// from there or are behind something nearer.
	void IndexNodes(bool filter);
	// Changes that only apply to the running game, made by loading, doors and saved games. Files and the editor get nodes
	// and links as the designer made them.
	void ChangeNode(TNavNode& node, u16 flags);
	void ChangeLink(TNavLink& link, u16 flags, u16 door);
	u16 GetDesignedFlags(const TNavNode& node) const { return node.flags ^ states[node.id].changedFlags; }
	TNavLink GetDesignedLink(const TNavLink& link) const;
	// Everybody who refers to the graph must release it before Clear while the level is running, and take references to the
	// new graph afterwards.
	void ReleaseUsers();
	void RestoreUsers();

	// --- The nearest node; null when the cells there hold none ---
	TNavNode* FindNode(const QVec3& position);
	// The nearest node that has one of the flags.
	TNavNode* FindNodeByFlags(const QVec3& position, u32 flags);
	// The nearest node that the entity can reach in a straight line, or otherwise the nearest of all.
	TNavNode* FindNodeHeap(const QVec3& position, CEntity* entity);
	// Whether no wall stands between them.
	bool IsInStraightReach(CEntity& entity, const TNavNode& node);
	// For who is stuck, or a place to which he is to come: the nearest node with links to which no wall stands in his way, or null. One below
	// an edge, as of a table or platform, only counts if there is no other.
	// With a corner it may also be a node to which he first has to go round that corner; otherwise the corner isn't changed. With "joined" it
	// is one that has a way to that node, and is on the same ground as he, or otherwise at the foot of the table or wagon on which he is.
	TNavNode* FindWayOut(const QVec3& here, CEntity& entity, QVec3* corner, const TNavNode* joined = nullptr);
	// The nodes on a table, bench or crate lead nowhere, nor do some close beside it. For a place on it or beside it: the nearest node at its
	// foot that is joined to the other node, or isn't, and not behind a wall, nor behind the side of the wagon on which a passenger stands.
	// Null for other places.
	TNavNode* FindFoot(const QVec3& place, const TNavNode& other, bool isJoined, CEntity* passenger = nullptr);
	// For code that holds a COpenListUse: returns nodes by ascending key. openCount is the number of waiting nodes.
	void PushCandidate(const TNavNode& node, f32 key);
	TNavNode* PopCandidate();

	// --- The grid ---
	// Places outside the grid belong to the cells at its border.
	TNodeCell& GetCell(const QVec3& position) { return cells[CellNumber(CellX(position.x), CellZ(position.z))]; }
	i32 CellX(f32 x) const { return CellCoordinate(x, boundsMin[0], cellSizeX); }
	i32 CellZ(f32 z) const { return CellCoordinate(z, boundsMin[2], cellSizeZ); }
	i32 CellNumber(const TNodeCell* cell) const { return i32(cell - cells); }
	static constexpr i32 CellNumber(i32 x, i32 z) { return x * GRID_SIZE + z; }
	// The height of the result is 0.
	QVec3 CellCentre(i32 cell) const {
		const auto middle = [](i64 origin, i64 size, i32 place) { return f32(origin + size / 2 + place * size); };
		return {middle(boundsMin[0], cellSizeX, cell / GRID_SIZE), 0, middle(boundsMin[2], cellSizeZ, cell % GRID_SIZE)};
	}

	// --- Searches and floods ---
	// The cost of the way to a node to which none leads yet.
	static constexpr f32 UNREACHED = std::numeric_limits<f32>::max();
	// Identifies the parts of the graph that aren't connected, so that nobody searches for a way between them. Call this
	// whenever links have been added or removed.
	void NumberParts();
	bool AreJoined(const TNavNode& a, const TNavNode& b) const { return states[a.id].part == states[b.id].part; }
	// Every search and flood begins with that.
	void ForgetWays();
	// All nodes within that way along the links, the nearest in links first. The start itself isn't given,
	// and a node comes again when a shorter way to it turns up late. The caller holds a
	// COpenListUse until it has taken the last node that it wants.
	void FloodRadius(TNavNode* start, f32 radius, u32 forbiddenFlags);
	TNavNode* FloodRadiusNext(f32 radius, u32 forbiddenFlags);

	// --- Occupation. None of these does anything without a node ---
	// Marks the nodes around an entity for a tenth of a second. An entity that stays there marks them again in each frame.
	void OccupyNodes(TNavNode* node, f32 radius, CEntity* entity, bool lockCentre);
	void UnpassableNodes(TNavNode* node, f32 radius, f32 duration);
	void UnpassableNode(TNavNode* node, CEntity* entity, f32 duration);
	// The nodes that UnpassableNodes marks, for code that marks the same ones in many frames. Writes their ids and returns
	// their number.
	i32 CollectAround(TNavNode& start, f32 radius, i32* ids, i32 capacity);
	// Once each AI frame: lifts marks that are over, of some nodes at a time.
	void ExpireOccupation();

	// --- Locks and tactics ---
	bool LockLink(TNavLink& link);
	void UnlockLink(TNavLink& link);
	void ResetLinks();
	void SetTacticOwner(i32 node, i32 tactic, f32 until);
	// Everything under a box, as far as the lists have room. In segment mode a link counts as a line, otherwise with its
	// free width and height.
	void CollectBoxNodesAndLinks(TLockList<i32>& nodeList, TLockList<TNavLink*>& linkList, const BBox& box, bool segment);
	void CollectBoxLinks(TLockList<TNavLink*>& linkList, const BBox& box, bool segment);
	void CollectBoxNodes(TLockList<i32>& nodeList, const BBox& box);
	// The links that cross the box as lines, with their ends, to choose from them without the grid.
	void CollectLinkEnds(TLockList<TLinkIndex>& list, const BBox& box);

	// --- Doors ---
	// Finds the doors that links lead through, when the level's entities exist.
	void CheckDoorLinks();
	// Reports mistakes in them, without changing anything.
	void ReportDoorLinks();
	void ClearLonelyDoorFlags();

	// --- Saved games: the graph itself comes from its file ---
	void Archive(CMedia& media);
	// Who has claimed or barred which node or cover, in both graphs.
	static void ArchiveClaims(CMedia& media);
	void ArchiveNodeRef(CMedia& media, TNavNode*& node);
	void ArchiveLinkRef(CMedia& media, TNavLink*& link);
	void ArchiveTacticRef(CMedia& media, TNavTactic*& tactic);

	// --- Debugging ---
	// As far as the console variables ask for it.
	void Render();
	void BadLinkStat() const; // logs the links on which somebody got stuck
	// Prints for developers while nd_log is set.
	void Log(const char* format, ...) const __attribute__((format(printf, 2, 3)));
	i32 GetUsedMemory() const;
	void PrintInfo() const;
	void LoadMarkerTextures();

	u32 openCount = 0;           // candidates of FindNodeHeap
	TNodeCell cells[CELL_COUNT]; // row by row: x counts the rows
	TNavNode* nodes = nullptr;
	i32 nodeCount = 0;
	TNodeSearchState* searchStates = nullptr;
	f32* ways = nullptr;    // for the running search or flood: the cost of the way to each node
	u16* reached = nullptr; // the nodes that it has reached; for a flood, in the order of its queue
	u32 reachedCount = 0;
	TNodeState* states = nullptr;
	TNavTactic* tactics = nullptr;
	i32 tacticCount = 0;
	u32 searchStamp = 1; // stamp of the next search or flood
	i32 expiryCursor = 0;
	u32 expiryCalls = 0;
	TNavNode** nodeOrder = nullptr;  // the nodes of all cells
	TNodeCell** cellIndex = nullptr; // the neighbours of all cells
	i32 cellIndexCount = 0;
	TLinkIndex* linkIndices = nullptr;
	i32 linkIndexCount = 0;
	TNavLink* links = nullptr;
	i32 linkCount = 0;
	TLinkChange* linkChanges = nullptr;
	u32* linkMarks = nullptr; // which links a collector has seen
	u32 linkMarkStamp = 0;
	i32 meanHeight = 0;
	i32 cellSizeX = 0;
	i32 cellSizeZ = 0;
	i32 boundsMin[3] = {};
	i32 boundsMax[3] = {};
	bool loaded = false; // a graph is there
	bool doorsFromSave = false;
	u32 linkCrc = 0;
	u32 nodeCrc = 0;
	i32 markerTextures[6] = {-1, -1, -1, -1, -1, -1};
	u32 floodStamp = 0;
	u32 floodHead = 0;
	u32 floodTail = 0;
	i32 kind;

private:
	static i32 CellCoordinate(f32 value, i32 origin, i32 size);
	bool TakeGraph(const TNodeFileView& file);
	void TakeTactics(const TNodeFileView& file);
	void TakeCells(const TNodeFileView& file);
	void FinishLoading();
	bool TakeEditNodes(CNodeEditor& editor);
	void StartUsing();
	i32 WriteGraph(const char* name);
	bool IsIndexed() const;
	void MeasureNodes();
	const TNavNode* DrawNearLinks(const QVec3& eye);
	void RenderMapCells(CEntity& viewer, const TNavNode& slowNearest);
	void DrawCell(i32 cell, f32 height, u32 colour) const;
	void DrawCellLinks(const TNodeCell& cell, const QVec3& centre);
	void DrawNode(const TNavNode& node) const;
	void DrawOccupation(const TNavNode& node) const;

	template <class Visit>
	void VisitNearNodes(const QVec3& position, Visit visit);
	template <class Accept>
	TNavNode* FindNearest(const QVec3& position, Accept accept);

	void RelaxLinks(const TNavNode& node, f32 radius, u32 forbiddenFlags);
	template <class Visit>
	void FloodAround(TNavNode& start, f32 radius, Visit visit);
	template <class Visit>
	void VisitCells(const BBox& box, Visit visit);
	void CollectNodes(const TNodeCell& cell, const BBox& box, TLockList<i32>& list) const;
	void CollectLinks(const TNodeCell& cell, const BBox& box, bool segment, TLockList<TNavLink*>& list);

	void FindDoor(const TNavNode& from, const TNavNode& to, TNavLink& link);
	void LoadDoors(CMedia& media);
	void LoadDoor(u32 door, u32 node, u32 position);
	void SaveDoors(CMedia& media);
};

// The space along a link, relative to the actor who uses it.
constexpr BBox LinkBox(const TNavLink& link) {
	const f32 side = f32(link.passableWidth) / 4;
	return {{-side, 0, -side}, {side, f32(link.passableHeight), side}};
}
// Whether the link, with its free width and height, touches the box.
bool LinkCrossesBox(const TNavLink& link, const QVec3& from, const QVec3& to, const BBox& box);

// Before a door is deleted: links, also those of the open node editor, only know its index, which another entity gets.
void ForgetDoorLinks(i32 door);

void Create_Nodes();
void ShutdownNodes();
// Null before Create_Nodes.
CNodeStorage* GetNodeStorage(i32 kind);
const char* GetNodeFileExtension(i32 kind);
extern CNodeStorage* g_pGroundNodes;
extern CNodeStorage* g_pFlyNodes;
