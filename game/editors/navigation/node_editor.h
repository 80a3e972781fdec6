// Builds the navigation graphs inside the running game.
//
// A designer works on a copy of one graph. It comes from a store or from a file of the editor, is changed by console
// commands, menus and automatic passes, and is finally handed over to the store by CNodeStorage::AcceptEditNodes. Nothing
// else changes the store. Each folder and file here contains one kind of work:
//     edit_node       a node's list of links             node_tactics       cover and places for campers
//     node_exchange   from a store and back to it        node_menus         menus of flags
//     node_checks     room round a node, and its ground  node_groups        nodes that are moved as one
//     node_selection  which nodes are selected           node_marker        an actor at the current node
//     links/          links and the passes over them     node_editor_files  the editor's own files
//     analysis/       the builder that makes a graph     drawing/           what designers see of it
#pragma once

#include "game/editors/navigation/edit_node.h"
#include "game/entities/entity_ref.h"

class CActor;
class CEntity;
class CGroundPoints;
class CMedia;
class CNodeStorage;
struct TViewRay;

// A group of nodes that move together. A node is in one group at most, and knows its index there.
struct TNodeGroup {
	void Render(i32 id, const CEditNodeList& nodes);

	TIndexList<i32>* members = nullptr; // ids of nodes
	QVec3 centre;                       // computed each time the group is drawn, like its bounds
	BBox bounds;
};

// Names of animations that are played one after the other. It is only filled when it is empty. The names must outlive it.
struct TAnimQueue {
	static constexpr i32 CAPACITY = 64;

	bool IsEmpty() const { return next == count; }
	void Clear() { next = count = 0; }
	// Drops the name when the queue is full.
	void Add(const char* name) {
		if (count < CAPACITY) {
			names[count++] = name;
		}
	}
	const char* Take() {
		const char* name = names[next++];
		if (IsEmpty()) {
			Clear();
		}
		return name;
	}

	const char* names[CAPACITY];
	i32 next = 0;
	i32 count = 0;
};

// The ways to change the links between the current node and the selected ones.
enum LinkOperation : i32 {
	LOP_UNSET,
	LOP_SET,             // with the sizes that a walker finds, where straight boxes don't reach the normal ones
	LOP_SET_FAST_TESTED, // with the sizes of straight boxes
	LOP_SET_NONTESTED,   // without a test
	LOP_SET_FLAGS,
	LOP_UNSET_FLAGS,
	LOP_PRINT_INFO
};

// Which links to make between selected nodes of different heights.
enum LinkHeightMode : i32 {
	LHM_CLEAR, // deletes them
	LHM_DOWN,
	LHM_UP,
	LHM_BOTH
};

enum NodeSelectionMode : i32 {
	NSM_SELECT_ALL,
	NSM_UNSELECT_ALL,
	NSM_INVERT,
	NSM_SELECT_BY_FLAG,
	NSM_UNSELECT_BY_FLAG,
	NSM_INVERT_BY_FLAG,
	NSM_SELECT_INVALID,
	NSM_SELECT_WITHOUT_LINKS,
	NSM_SELECT_IN_DEBUG_ENTITY
};

// The work of the automatic builder, which handles some nodes in each frame.
enum AnalysisMode : i32 {
	ANM_RELAX,          // does nothing
	ANM_SPAWN,          // surrounds each node with new ones
	ANM_ALIGN,          // moves nodes away from each other and from walls, until told to relax
	ANM_DIG_UP,         // moves nodes out of walls
	ANM_LINK,           // gives nodes their automatic links
	ANM_RECALC_LINKS,   // tests the links of nodes again
	ANM_SPAWN_FLY_NODES // fills the box of the debug entity
};

// The results of CheckNode.
enum NodeFault : i32 {
	NF_NONE,
	NF_TOO_CLOSE, // to another node
	NF_TOO_LOW
};

class CNodeEditor {
public:
	static constexpr i32 MAX_EDIT_NODES = 16384;
	static constexpr i32 MAX_GROUPS = 16;

	CNodeEditor();
	~CNodeEditor();
	CNodeEditor(const CNodeEditor&) = delete;
	CNodeEditor& operator=(const CNodeEditor&) = delete;

	// --- Opening and closing. Needs the AI debugger. Both return whether they did anything ---
	static bool Create();
	static bool Destroy();
	// Prints for developers while nd_log is set.
	static void Log(const char* format, ...) __attribute__((format(printf, 1, 2)));
	// Called at the end of a level, because the next one numbers its entities differently.
	void ForgetEntities();
	static void ArchiveMarker(CMedia& media);

	// --- The graph as a whole ---
	// Replaces it by a store's graph.
	void LoadFromStorage(i32 storeKind);
	// The store that the graph belongs to.
	CNodeStorage* GetStorage() const;
	bool SaveEditorFile(const char* name);
	bool LoadEditorFile(const char* name, i32 storeKind);
	// Deletes all nodes, and everything that refers to them.
	void Clear();
	// Numbers the nodes through their marks, so that linked nodes get neighbouring numbers. Returns the number of links.
	i32 NumberNodes();
	// The same for the nodes that can be reached from the start. Their marks must be -1. The counter is the next number.
	i32 NumberConnectedNodes(i32 start, i32& counter);

	// --- Single nodes ---
	// Null when no node has that id.
	TEditNode* GetNode(i32 id) { return nodes.IsUsed(id) ? &nodes[id] : nullptr; }
	// An id, or -1 when the list is full.
	i32 AllocNode() { return nodes.Take(); }
	// Deletes only the node and its own links. Use DeleteNode for a node that others may refer to.
	void FreeNode(i32 id);
	// Deletes the node and all references to it; false when it doesn't exist.
	bool DeleteNode(i32 id);
	void DeleteSelectedNodes();
	// A new node as designers make them; null when the list is full.
	TEditNode* AddNode(const QVec3& position);
	// The nearest one, or -1 without nodes.
	i32 FindNearestNode(const QVec3& position) const;
	i32 MoveNearestNode(const QVec3& position);
	// The node where the marker entity stands; -1 for none.
	void SelectSecondNode(i32 id);

	// --- Room and ground ---
	// Measures the node's radius and height. With a negative limit, nd_nodecloselimit is used.
	NodeFault CheckNode(TEditNode& node, f32 closeLimit = -1);
	void NormalizeNode(TEditNode& node);
	// Places the node above the ground, at the height of nd_nodeupperdist. Only the box's sides are used.
	void LowerNode(TEditNode& node, const BBox& box);
	void UnselectNormalNodes();

	// --- Selection ---
	// Selects or unselects the nearest node, or makes it the current one.
	void PickNode(const QVec3& position, bool first);
	void SelectNodes(NodeSelectionMode mode, const char* flagName = nullptr);
	// Selects everything that can be reached from the nearest node without going through doors.
	void SelectNodesAround(const QVec3& position, f32 radius);
	void SelectNodesInSphere(const QVec3& position, f32 radius);
	void ShiftSelectedNodes(const QVec3& offset);

	// --- Groups ---
	i32 NewGroup(); // -1 when there are too many
	void JoinGroup(TEditNode& node, i32 group);
	void RemoveFromGroup(TEditNode& node);
	void FreeGroup(i32 group);
	void DeleteGroup(i32 group);
	void SetGroupNodes();
	void UngroupNodes();
	void SelectGroupNodes() { currentGroup = fakeGroup == currentGroup ? -1 : fakeGroup; }
	void AddNodesToGroup();
	void SelectNodesInGroup();
	// Adds a square grid of nodes around the viewer.
	void AddGroupNodes(CEntity& viewer);

	// --- The node under the view ray, and the mouse ---
	void FakeNodeOperation(const char* operation);
	void ToggleExactMove();
	void MoveWithMouse();

	// --- Tactics: cover and places for campers. These need a current node ---
	// The slot is 0 to 3, or -1 to choose it in a menu.
	void SetupSafer(const QVec3& direction, const QVec3& position, u32 tacticFlags, i32 slot);
	void SetupCamper(const QVec3& position);
	void ApplyTactic(const TNodeFileTactic& tactic, i32 slot);
	void SetReloadTactic(const QVec3& direction);
	bool SetNodeTactic(i32 id, i32 slot, const char* flagName, const QVec3& direction, f32 distance);
	void SetTacticRadius(const QVec3& position);
	void EditSaferGroup(u32 setFlags, u32 clearFlags);
	void SelectSafersByFlags(u32 mustHave, u32 mustNotHave, bool all);
	// Moves the used tactics to the front slots, and counts them.
	void PackTactics();

	// --- Menus of node flags ---
	void OpenNodeFlagMenu();
	void OpenGroupFlagMenu(bool set);

	// --- Links, implemented in links/. All of these skip links to deleted nodes ---
	// Does nothing without a current node.
	void SetNodeLink(LinkOperation operation, bool isOneWay, u16 linkFlags);
	// Links each selected node to the nearest other one that has the height that the mode requires.
	void LinkSelectedNodes(LinkHeightMode mode, u16 linkFlags);
	// Tests the automatic links of the selected nodes again, or only adds links between them.
	void LinkSelectedNodes(bool onlySelected);
	void LinkAllNodes();
	void LinkFlyNodes(bool onlySelected);
	// Finds the nodes on the ground that a node is linked to. The caller gives the flags of the links.
	void TestNodeLinks(TEditNode& node, u16 linkFlags, bool onlySelected, CGroundPoints& ground);
	void TestFlyNodeLinks(TEditNode& node);

	// Updates lengths, doors and wall directions. With full, also tests whether the links are still passable, and measures
	// them.
	void RecalcLinks(bool full, bool isDeleting);
	void RecalcNodeLinks(TEditNode& node, bool full, bool isDeleting, CGroundPoints& ground);
	void RecalcDoorLinks();
	void CalcWallDirection(TEditNode& node);

	// Adds the missing direction of automatic links. With testsUneven, also on uneven ground if the way back can be walked.
	void LinkOtherLink(bool testsUneven);
	// Removes links that run close to nodes which lead to the same place. When restricted, the quick method skips selected
	// nodes, and the exact one handles only those.
	void FilterLinks(bool isExact, bool isRestricted);
	void FilterDoorLinks();
	// Removes links across gaps in the ground.
	void FilterAirLinks();
	// These two return how many links they deleted.
	i32 DeleteOneWayLinks(u16 flagMask);
	i32 DeleteDuplicateLinks();
	void DeleteAllLinks();
	void SortAllLinks();
	// Warns about links that lead down where no short way leads up again.
	void CheckDiffLinks();
	const TEditLink* FindFarthestLink(const TEditNode& node) const;

	void DeleteBadNodes();
	void LowerNodes();
	// Selects exactly the nodes of links that should lead through another node.
	void AddCorrectingNodes();
	// Sets the radius of the selected nodes, in metres: either measured, or the distance from the current node to a place,
	// which is returned.
	void CalcRoomRadius();
	u8 SetRoomRadius(const QVec3& edge);

	// --- The automatic builder, implemented in analysis/ ---
	// Replaces the running analysis.
	void StartAnalysis(AnalysisMode mode);
	void AnalyzeStep(); // called in each AI frame
	// Adds nodes around a place, where there is room for them.
	void SpawnNodes(const QVec3& source);
	void SpawnFlyNodes(const QVec3& source);
	// Moves a node out of its surroundings. Returns how far.
	f32 DigUpNode(TEditNode& node, f32 force);
	void AlignNode(TEditNode& node);
	// Makes all links on the ground again, with all passes that this requires.
	void InitPaths();

	// --- Drawing, implemented in drawing/ ---
	// Also finds what is under the view ray, and updates the marker.
	void Render();
	void PrintInfo() const;
	// The marker demonstrates what a soldier does in each cover of the current node, one after the other.
	void PlayNextPreviewAnimation();
	void CycleSaferPreview(const TEditNode& node);
	void QueueSaferAnimations(u32 tacticFlags);

	CEditNodeList nodes;
	TIndexList<TNodeGroup> groups;
	i32 kind;                        // kind of the store that is being edited
	bool isModified = false;         // nodes have been added or deleted
	bool isExactMove = false;        // the mouse moves nodes
	bool appliesToSelection = false; // a tactic from a menu applies to all selected nodes instead of the current one
	i32 currentNode = NO_NODE;
	i32 fakeNode = NO_NODE; // under the view ray when the editor was last drawn
	i32 currentGroup = -1;
	i32 fakeGroup = -1; // under the view ray
	f32 viewDistance = 15000;
	i32 analysisCursor = NO_NODE; // next node for the automatic builder
	AnalysisMode analysisMode = ANM_RELAX;
	i32 analysisStartCount = 0; // number of nodes
	TEntityRef debugEntity;     // chosen by set_nodeeditor_dbgent
	TEntityRef markerEntity;    // an actor at the current node who demonstrates its cover
	TAnimQueue previewQueue;    // his next animations
	i32 previewSlot = -1;       // slot of the tactic that they belong to
	f32 previewFrame = 0;       // frame of his animation when he was last drawn
	i32 textures[8] = {-1, -1, -1, -1, -1, -1, -1, -1};

private:
	void CreateMarker();
	CActor* GetIdleMarker() const;
	TEditNode* TakeNextToAnalyze();
	TEditNode* TakeNextToAlign();
	void AnalyzeNextNode(CGroundPoints* ground);
	void QueueAnimation(u32 tacticFlags, const char* standing, const char* ducking, i32 count);
	void DrawNearLinks(const CEntity& viewer);
	void DrawCurrentNode();
	void DrawNodes(const TViewRay& ray);
	void DrawGroups(const TViewRay& ray);
};

// Null while the editor is closed.
extern CNodeEditor* g_pNodeEditor;

// Closes the editor if it is open.
void ShutdownNodeEditor();
