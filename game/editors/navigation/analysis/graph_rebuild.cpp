// Makes the whole graph on the ground anew, in one go.
#include "game/editors/navigation/node_editor.h"

void CNodeEditor::InitPaths() {
	Log("Editor memsize %d", nodes.GetBytes());
	LowerNodes();
	DeleteBadNodes();
	CalcRoomRadius();
	PackTactics();
	LinkAllNodes();
	LinkOtherLink(false);
	// Links that pass by a node get another chance to lead over it.
	AddCorrectingNodes();
	LinkSelectedNodes(false);
	LinkOtherLink(false);
	FilterLinks(false, false);
	FilterDoorLinks();
	DeleteDuplicateLinks();
	SortAllLinks();
}
