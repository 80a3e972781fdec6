// Opens and closes the editor, and manages its list of nodes.
#include "game/editors/navigation/node_editor.h"

#include <limits>

#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "engine/text.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/tai_debugger.h"
#include "game/core/ai_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/entities/entity.h"

CNodeEditor* g_pNodeEditor = nullptr;

// --- Edit mode

static constexpr i32 SMALLEST_MEMORY = 1024;

bool CNodeEditor::Create() {
	const i32 size = ai_memnodeeditor.Int();
	if (!g_pTAIDebugger || g_pNodeEditor || size < SMALLEST_MEMORY) {
		return false;
	}
	im->AllocateTag(TAG_NAVIGATION_TEMP, size_t(size), 1, "node editor tag");
	g_pNodeEditor = MakeObject<CNodeEditor>(TAG_NAVIGATION_TEMP);
	if (!g_pNodeEditor || g_pNodeEditor->nodes.GetCapacity() == 0 || g_pNodeEditor->groups.GetCapacity() == 0) {
		DeleteObject(g_pNodeEditor);
		im->FreeTag(TAG_NAVIGATION_TEMP);
		return false;
	}
	return true;
}

bool CNodeEditor::Destroy() {
	if (!g_pNodeEditor) {
		return false;
	}
	DeleteObject(g_pNodeEditor);
	Log("Node editor memory usage %.2f percent; %d bytes.", im->TagUsagePercent(TAG_NAVIGATION_TEMP),
	    i32(im->AllocatedInTag(TAG_NAVIGATION_TEMP)));
	im->FreeTag(TAG_NAVIGATION_TEMP);
	return true;
}

void ShutdownNodeEditor() {
	CNodeEditor::Destroy();
}

static constexpr const char* TEXTURES[] = {
	"textures\\system\\group",     "textures\\system\\fake",     "textures\\system\\mark",      "textures\\system\\second",
	"textures\\system\\ducksafer", "textures\\system\\lowsafer", "textures\\system\\wallsafer", "textures\\system\\reloadsafer",
};

CNodeEditor::CNodeEditor() : nodes(MAX_EDIT_NODES, TAG_NAVIGATION_TEMP), groups(MAX_GROUPS, TAG_NAVIGATION_TEMP), kind(NSK_GROUND) {
	for (size_t i = 0; gm->pRender && i < std::size(TEXTURES); i++) {
		textures[i] = gm->pRender->LoadTexture(TEXTURES[i]);
	}
	CreateMarker();
	static constexpr i32 LIST_ENDS = 24;
	Log("Node edit allocated %d bytes", nodes.GetBytes() + LIST_ENDS);
}

CNodeEditor::~CNodeEditor() {
	if (isExactMove) {
		gm->EndEditorInput();
	}
	if (CEntity* marker = markerEntity.Get()) {
		marker->Delete();
	}
	Clear();
}

void CNodeEditor::Log(const char* format, ...) {
	if (!nd_log) {
		return;
	}
	char text[1024];
	va_list arguments;
	va_start(arguments, format);
	FormatTextV(text, sizeof text, format, arguments);
	va_end(arguments);
	gm->DPrintf("nodeditor: %s", text);
}

void CNodeEditor::ForgetEntities() {
	debugEntity = markerEntity = {};
}

// --- Nodes

CNodeStorage* CNodeEditor::GetStorage() const {
	return GetNodeStorage(kind);
}

void CNodeEditor::Clear() {
	for (i32 id : nodes) {
		nodes[id].DeleteAllLinks();
	}
	for (i32 group : groups) {
		DeleteObject(groups[group].members);
	}
	nodes.Reset();
	groups.Reset();
	currentNode = fakeNode = analysisCursor = NO_NODE;
	currentGroup = fakeGroup = -1;
}

void CNodeEditor::FreeNode(i32 id) {
	nodes[id].DeleteAllLinks();
	nodes.Release(id);
}

bool CNodeEditor::DeleteNode(i32 id) {
	TEditNode* node = GetNode(id);
	if (!node) {
		return false;
	}
	if (analysisCursor == id) {
		analysisCursor = nodes.GetNext(id);
	}
	for (i32 other : nodes) {
		nodes[other].DeleteLink(*node);
	}
	if (const i32 group = node->group; group != -1) {
		RemoveFromGroup(*node);
		if (groups[group].members->GetCount() == 0) {
			DeleteGroup(group);
		}
	}
	FreeNode(id);
	return true;
}

TEditNode* CNodeEditor::AddNode(const QVec3& position) {
	const i32 id = AllocNode();
	if (id == NO_NODE) {
		return nullptr;
	}
	TEditNode& node = nodes[id];
	node.id = id;
	node.pos = position;
	node.height = ToSize(f32(nd_maxnodeheight.Int()));
	node.flags = kind == NSK_FLY ? NNF_FLY : 0;
	return &node;
}

i32 CNodeEditor::FindNearestNode(const QVec3& position) const {
	i32 nearest = NO_NODE;
	f32 best = std::numeric_limits<f32>::max();
	for (i32 id : nodes) {
		const QVec3 way = nodes[id].pos - position;
		const f32 distance = Dot(way, way);
		if (distance < best) {
			best = distance;
			nearest = id;
		}
	}
	return nearest;
}

i32 CNodeEditor::MoveNearestNode(const QVec3& position) {
	const i32 nearest = FindNearestNode(position);
	if (nearest != NO_NODE) {
		nodes[nearest].pos = position;
	}
	return nearest;
}

void CNodeEditor::PrintInfo() const {
	i32 links = 0, selected = 0;
	for (i32 id : nodes) {
		links += nodes[id].linkCount;
		selected += nodes[id].isSelected;
	}
	gm->Printf("%s", "");
	gm->Printf("=Node editor info===========");
	gm->Printf("Nodes count %d", nodes.GetCount());
	gm->Printf("Links count %d", links);
	gm->Printf("Marked nodes %d", selected);
}
