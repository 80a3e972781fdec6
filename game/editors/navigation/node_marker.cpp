// An actor at the current node, who shows designers how the node suits somebody of his size.
#include <cstring>

#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/editors/entities/entity_editor.h"
#include "game/editors/navigation/node_editor.h"
#include "game/entities/entity.h"
#include "game/entities/entity_settings.h"
#include "game/entities/manager/entity_manager.h"

void CNodeEditor::CreateMarker() {
	static constexpr i32 HEALTH = 100000;
	const CEntity* viewer = GetDebugEntity();
	const char* model = ee_defaultactormifname.Text();
	CEntity* marker = viewer && std::strcmp(model, "UNKNOWN") != 0 ? g_pEM->Create(ET_ACTOR) : nullptr;
	if (!marker) {
		return;
	}
	marker->m_dwState |= ESB_FROM_SCRIPT;
	marker->angles = viewer->angles;
	marker->room = viewer->room;
	ReadModelSetting(*marker, model);
	g_pEM->LinkToRooms(marker);

	// He is awake only while he is shown, does nothing by himself, and can't be killed.
	marker->Send(MakeEvent(ET_ManualWakeUp, "on"));
	marker->Send(MakeEvent(ET_ManualSleep, "on"));
	marker->Send(MakeEvent(ET_ScriptTurnScripted, -1, "on"));
	marker->Send(MakeEvent(ET_Healths, -1, HEALTH));
	marker->Send(NewEvent(ET_ForceSleep));
	markerEntity = marker->GetRef();
}

void CNodeEditor::SelectSecondNode(i32 id) {
	currentNode = id;
	previewQueue.Clear();
	previewSlot = -1;
	CEntity* marker = markerEntity.Get();
	if (!marker) {
		return;
	}
	if (id != NO_NODE && nd_drawdbgsaferentity) {
		marker->Send(MakeEvent(ET_ManualWakeUp, "on"));
		marker->Send(NewEvent(ET_ForceWakeUp));
	} else {
		marker->Send(NewEvent(ET_ForceSleep));
	}
	const CEntity* viewer = GetDebugEntity();
	const TEditNode* node = GetNode(id);
	if (node && viewer) {
		marker->SetPosition(node->pos, marker->angles, viewer->room);
		marker->UpdateAnimStates(true);
		marker->SetAnim("default", 1);
		marker->SetAnim("default", 0);
	}
}

// A game can be saved while he is there. Loading it gives him back to the open editor; without one he must go.
void CNodeEditor::ArchiveMarker(CMedia& media) {
	media.Mark("NodeEditorMarker");
	TEntityRef marker = media.saving && g_pNodeEditor ? g_pNodeEditor->markerEntity : TEntityRef();
	ArchiveRef(marker, media);
	CEntity* entity = media.saving || media.failed ? nullptr : marker.Get();
	if (!entity || entity->m_dwType != ET_ACTOR) {
		return;
	}
	if (g_pNodeEditor) {
		g_pNodeEditor->markerEntity = marker;
	} else {
		entity->Delete();
	}
}
