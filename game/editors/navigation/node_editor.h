// Builds the navigation graphs inside the running game.
//
// A designer works on a copy of one graph: taken from a store or a file of the editor, changed by console commands,
// menus and the automatic passes, and in the end handed to the store by CNodeStorage::AcceptEditNodes. Nothing else
// reaches the store. Each folder and file here holds one kind of work on the nodes:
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
class CNodeStorage;
struct TViewRay;

// Its nodes are moved as one. Each node is in one group at most, and knows its place there.
struct TNodeGroup {
	void Render(i32 id, const CEditNodeList& nodes);

	TIndexList<i32>* members = nullptr; // ids of nodes
	QVec3 centre;                       // found anew whenever the group is drawn, as are its bounds
	BBox bounds;
};

// Names of animations that wait to be played one after the other. Filled anew only when it is empty. The names must outlive it.
struct TAnimQueue {
	static constexpr i32 CAPACITY = 64;

	bool IsEmpty() const { return next == count; }
	void Clear() { next = count = 0; }
	// Drops what it has no room for.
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

// What a designer does with the links between the current node and the selected ones.
enum LinkOperation : i32 {
	LOP_UNSET,
	LOP_SET,             // with the sizes that a walk finds, where straight boxes don't reach the normal ones
	LOP_SET_FAST_TESTED, // with those of straight boxes
	LOP_SET_NONTESTED,   // with none
	LOP_SET_FLAGS,
	LOP_UNSET_FLAGS,
	LOP_PRINT_INFO
};

// Which links between selected nodes of different height are made.
enum LinkHeightMode : i32 {
	LHM_CLEAR, // none: they are deleted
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

// What the automatic builder does, some nodes in each frame.
enum AnalysisMode : i32 {
	ANM_RELAX,          // nothing
	ANM_SPAWN,          // surrounds each node with new ones
	ANM_ALIGN,          // moves nodes away from each other and from walls, until told to relax
	ANM_DIG_UP,         // moves nodes out of walls
	ANM_LINK,           // gives nodes their automatic links
	ANM_RECALC_LINKS,   // tests the links of nodes anew
	ANM_SPAWN_FLY_NODES // fills the box of the debug entity
};

// What CheckNode finds.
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

	// --- Edit mode. It needs the AI debugger, and both tell whether they did anything ---
	static bool Create();
	static bool Destroy();
	// Prints for developers while nd_log is set.
	static void Log(const char* format, ...) __attribute__((format(printf, 1, 2)));
	// When a level ends, the next one numbers its entities anew.
	void ForgetEntities();

	// --- The graph as a whole ---
	// Replaces it by that of a store.
	void LoadFromStorage(i32 storeKind);
	// The store that it came from and goes to.
	CNodeStorage* GetStorage() const;
	bool SaveEditorFile(const char* name);
	bool LoadEditorFile(const char* name, i32 storeKind);
	// Leaves no node, and nothing that names one.
	void Clear();
	// Numbers the nodes by their marks, those joined by links one after the other; answers how many links there are.
	i32 NumberNodes();
	// The same for the nodes that can be reached from one, whose marks must be -1; the counter is the next number.
	i32 NumberConnectedNodes(i32 start, i32& counter);

	// --- Single nodes ---
	// Null for an id that no node has.
	TEditNode* GetNode(i32 id) { return nodes.IsUsed(id) ? &nodes[id] : nullptr; }
	// An id, or -1 when the list is full.
	i32 AllocNode();
	// With its own links. Who deletes a node that others may know takes DeleteNode.
	void FreeNode(i32 id);
	// With all that names it; false when there is none.
	bool DeleteNode(i32 id);
	void DeleteSelectedNodes();
	// A node as designers get it; null when the list is full.
	TEditNode* AddNode(const QVec3& position);
	// The nearest one, or -1 without nodes.
	i32 FindNearestNode(const QVec3& position) const;
	i32 MoveNearestNode(const QVec3& position);
	// -1 for none. The marker entity goes there.
	void SelectSecondNode(i32 id);

	// --- Room and ground ---
	// Measures the node's radius and height. A negative limit takes that of nd_nodecloselimit.
	NodeFault CheckNode(TEditNode& node, f32 closeLimit = -1);
	void NormalizeNode(TEditNode& node);
	// Puts it above the ground, as far as nd_nodeupperdist says. Only the box's sides count.
	void LowerNode(TEditNode& node, const BBox& box);
	void UnselectNormalNodes();

	// --- Selection ---
	// Selects or unselects the nearest node, or makes it the current one.
	void PickNode(const QVec3& position, bool first);
	void SelectNodes(NodeSelectionMode mode, const char* flagName = nullptr);
	// What can be reached from the nearest node by links without doors.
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
	void SelectGroupNodes();
	void AddNodesToGroup();
	void SelectNodesInGroup();
	// A square grid of new nodes round the viewer.
	void AddGroupNodes(CEntity& viewer);

	// --- The node under the view ray, and the mouse ---
	void FakeNodeOperation(const char* operation);
	void ToggleExactMove();
	void MoveWithMouse();

	// --- Tactics: cover and places for campers. Without a current node nothing happens ---
	// The slot is 0 to 3, or -1 to ask for it in a menu.
	void SetupSafer(const QVec3& direction, const QVec3& position, u32 tacticFlags, i32 slot);
	void SetupCamper(const QVec3& position);
	void ApplyTactic(const TNodeFileTactic& tactic, i32 slot);
	void SetReloadTactic(const QVec3& direction);
	bool SetNodeTactic(i32 id, i32 slot, const char* flagName, const QVec3& direction, f32 distance);
	void SetTacticRadius(const QVec3& position);
	void EditSaferGroup(u32 setFlags, u32 clearFlags);
	void SelectSafersByFlags(u32 mustHave, u32 mustNotHave, bool all);
	// Moves the tactics in use to the front slots and counts them.
	void PackTactics();

	// --- Menus of node flags ---
	void OpenNodeFlagMenu();
	void OpenGroupFlagMenu(bool set);

	// --- Links: all of it in links/. Links to nodes that are gone are left out everywhere ---
	// Without a current node nothing happens.
	void SetNodeLink(LinkOperation operation, bool isOneWay, u16 linkFlags);
	// Each selected node gets a link to the nearest other one at the height that the mode says.
	void LinkSelectedNodes(LinkHeightMode mode, u16 linkFlags);
	// Tests the automatic links of the selected nodes anew, or adds only links between them.
	void LinkSelectedNodes(bool onlySelected);
	void LinkAllNodes();
	void LinkFlyNodes(bool onlySelected);
	// Finds out to which nodes on the ground a node gets links. What the links have besides comes from the caller.
	void TestNodeLinks(TEditNode& node, u16 linkFlags, bool onlySelected, CGroundPoints& ground);
	void TestFlyNodeLinks(TEditNode& node);

	// Lengths, doors and wall directions; if full, also whether one still gets through and how well.
	void RecalcLinks(bool full, bool isDeleting);
	void RecalcNodeLinks(TEditNode& node, bool full, bool isDeleting, CGroundPoints& ground);
	void RecalcDoorLinks();
	void CalcWallDirection(TEditNode& node);

	// Adds the other direction of automatic links; if asked, also where the ground is uneven and the way back passes.
	void LinkOtherLink(bool testsUneven);
	// Takes out links that lead close by nodes over which one gets there, too. Restricted, the quick way spares selected
	// nodes, and the exact one takes only them.
	void FilterLinks(bool isExact, bool isRestricted);
	void FilterDoorLinks();
	// Takes out links over gaps in the ground.
	void FilterAirLinks();
	// These two answer how many links they deleted.
	i32 DeleteOneWayLinks(u16 flagMask);
	i32 DeleteDuplicateLinks();
	void DeleteAllLinks();
	void SortAllLinks();
	// Warns of links that lead down where no short way leads up.
	void CheckDiffLinks();
	const TEditLink* FindFarthestLink(const TEditNode& node) const;

	void DeleteBadNodes();
	void LowerNodes();
	// Selects the nodes of links that should lead over another node, and no others.
	void AddCorrectingNodes();
	// Of the selected nodes, in metres: measured, or as far as from the current node to a place, which is the answer.
	void CalcRoomRadius();
	u8 SetRoomRadius(const QVec3& edge);

	// --- The automatic builder: all of it in analysis/ ---
	// Replaces what is running.
	void StartAnalysis(AnalysisMode mode);
	void AnalyzeStep(); // in each AI frame
	// New nodes round a place, as far as there is room for them.
	void SpawnNodes(const QVec3& source);
	void SpawnFlyNodes(const QVec3& source);
	// Moves a node out of what stands round it. Answers how far.
	f32 DigUpNode(TEditNode& node, f32 force);
	void AlignNode(TEditNode& node);
	// Makes all links on the ground anew, with every pass that they need.
	void InitPaths();

	// --- Drawing: all of it in drawing/ ---
	// Also finds what lies under the view ray, and lets the marker act.
	void Render();
	void PrintInfo() const;
	// The marker shows what a soldier does in one cover of the current node after the other.
	void PlayNextPreviewAnimation();
	void CycleSaferPreview(const TEditNode& node);
	void QueueSaferAnimations(u32 tacticFlags);

	CEditNodeList nodes;
	TIndexList<TNodeGroup> groups;
	i32 kind;                        // of the store that is edited
	bool isModified = false;         // nodes have come or gone
	bool isExactMove = false;        // the mouse moves nodes
	bool appliesToSelection = false; // a tactic from a menu goes to all selected nodes, else to the current one
	i32 currentNode = NO_NODE;
	i32 fakeNode = NO_NODE; // under the view ray when the editor was last drawn
	i32 currentGroup = -1;
	i32 fakeGroup = -1; // under the view ray
	f32 viewDistance = 15000;
	i32 analysisCursor = NO_NODE; // the node that the automatic builder takes next
	AnalysisMode analysisMode = ANM_RELAX;
	i32 analysisStartCount = 0; // of nodes
	TEntityRef debugEntity;     // chosen by set_nodeeditor_dbgent
	TEntityRef markerEntity;    // an actor that stands at the current node and acts out its cover
	TAnimQueue previewQueue;    // what he does next
	i32 previewSlot = -1;       // of the tactic that this belongs to
	f32 previewFrame = 0;       // of his animation when he was drawn last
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

// Null while the editor isn't open.
extern CNodeEditor* g_pNodeEditor;

// Closes the editor when it is open.
void ShutdownNodeEditor();
