// The automatic builder works over many frames. Spawning, linking and testing take each node once and mark it with
// NNF_ANALYZE, which only the designer clears. Aligning takes the marked nodes again and again, until it is told to relax.
#include <optional>

#include "game/ai/navigation/nav_cvars.h"
#include "game/editors/navigation/links/passage.h"
#include "game/editors/navigation/node_editor.h"

void CNodeEditor::StartAnalysis(AnalysisMode mode) {
	analysisStartCount = nodes.GetCount();
	analysisMode = mode;
	if (mode == ANM_ALIGN) {
		for (i32 id : nodes) {
			nodes[id].flags &= u16(~NNF_EDGE);
		}
		analysisCursor = NO_NODE;
	} else if (mode == ANM_DIG_UP) {
		analysisCursor = nodes.GetFirst();
	}
}

void CNodeEditor::AnalyzeStep() {
	if (analysisMode == ANM_RELAX) {
		analysisCursor = NO_NODE;
		return;
	}
	std::optional<CGroundPoints> ground; // nodes don't move while links are made
	if (analysisMode == ANM_LINK || analysisMode == ANM_RECALC_LINKS) {
		ground.emplace();
	}
	for (i32 budget = nd_analizespeed.Int(); budget >= 1 && analysisMode != ANM_RELAX; budget--) {
		AnalyzeNextNode(ground ? &*ground : nullptr);
	}
}

// The next node that no analysis has taken yet. When there is none, or when there are too many new nodes, the analysis
// ends.
TEditNode* CNodeEditor::TakeNextToAnalyze() {
	if (nodes.GetCount() - analysisStartCount > nd_analizelimit.Int()) {
		analysisMode = ANM_RELAX;
	}
	for (i32 id : nodes) {
		if (!(nodes[id].flags & NNF_ANALYZE)) {
			nodes[id].flags |= NNF_ANALYZE;
			return &nodes[id];
		}
	}
	analysisMode = ANM_RELAX;
	return nullptr;
}

// The next marked node, starting again after the last one. The analysis ends when no node is marked.
TEditNode* CNodeEditor::TakeNextToAlign() {
	const bool isAtStart = !nodes.IsUsed(analysisCursor);
	analysisCursor = isAtStart ? nodes.GetFirst() : nodes.GetNext(analysisCursor);
	if (analysisCursor == NO_NODE) {
		analysisCursor = nodes.GetFirst();
	}
	while (analysisCursor != NO_NODE && !(nodes[analysisCursor].flags & NNF_ANALYZE)) {
		analysisCursor = nodes.GetNext(analysisCursor);
	}
	if (analysisCursor == NO_NODE && isAtStart) {
		analysisMode = ANM_RELAX;
	}
	return GetNode(analysisCursor);
}

void CNodeEditor::AnalyzeNextNode(CGroundPoints* ground) {
	if (analysisMode == ANM_ALIGN) {
		if (TEditNode* node = TakeNextToAlign()) {
			AlignNode(*node);
		}
		return;
	}
	if (analysisMode == ANM_DIG_UP) {
		if (TEditNode* node = GetNode(analysisCursor)) {
			DigUpNode(*node, std::max(nd_digupforce.Float(), 1.0f));
			analysisCursor = nodes.GetNext(analysisCursor);
		} else {
			analysisMode = ANM_RELAX;
		}
		return;
	}
	TEditNode* node = TakeNextToAnalyze();
	switch (analysisMode) {
	case ANM_SPAWN: SpawnNodes(node->pos); break;
	case ANM_SPAWN_FLY_NODES: SpawnFlyNodes(node->pos); break;
	case ANM_LINK: TestNodeLinks(*node, NLF_AUTO, false, *ground); break;
	case ANM_RECALC_LINKS: RecalcNodeLinks(*node, true, true, *ground); break;
	default: // it has just ended
		break;
	}
}

// --- Rebuilds the whole graph on the ground at once

void CNodeEditor::InitPaths() {
	Log("Editor memsize %d", nodes.GetBytes());
	LowerNodes();
	DeleteBadNodes();
	CalcRoomRadius();
	PackTactics();
	LinkAllNodes();
	LinkOtherLink(false);
	// Links that run close to a node may now lead through it.
	AddCorrectingNodes();
	LinkSelectedNodes(false);
	LinkOtherLink(true); // which has also taken away ways back over uneven ground
	FilterLinks(false, false);
	FilterDoorLinks();
	DeleteDuplicateLinks();
	SortAllLinks();
}
