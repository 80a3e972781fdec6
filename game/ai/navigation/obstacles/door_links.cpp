// Which doors the links lead through. Files can't say it, as entities have other indices at each start.
#include <algorithm>

#include "engine/game_import.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/editors/navigation/node_editor.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"

#define BAD_DOOR_LINK \
	"Full pipiska: modellers must die!!! Fix them and restart.\n\n" \
	"Door link doesn't pass through the door (check 'default' animation in door UDP and appropriate .sm file)\n"

static bool IsLiveDoor(i32 index) {
	const CEntity* entity = g_pEM ? g_pEM->GetEntityAt(index) : nullptr;
	return entity && IsDoorEntity(*entity);
}

void CNodeStorage::FindDoor(const TNavNode& from, const TNavNode& to, TNavLink& link) {
	const bool marked = link.flags & NLF_DOOR;
	ChangeLink(link, link.flags & ~NLF_DOOR, NO_ENTITY);
	// Both ends of a link through a door are door nodes.
	if (!marked || !(from.flags & to.flags & NNF_DOOR)) {
		return;
	}
	const TraceResult trace = DoorTraceNodes(from.pos, to.pos);
	if (IsTraceHit(trace) && IsLiveDoor(trace.entity)) {
		ChangeLink(link, link.flags | NLF_DOOR, u16(trace.entity));
	} else if (nd_popupdoorlinkerror) {
		gm->Warning(0, BAD_DOOR_LINK "%s\nLink %d -> %d", IsTraceHit(trace) ? "Invalid entity or entity is not a DOOR" : "No collision",
		            from.id, to.id);
	}
}

void CNodeStorage::CheckDoorLinks() {
	if (doorsFromSave) {
		return;
	}
	for (i32 i = 0; i < nodeCount; i++) {
		const TNavNode& node = nodes[i];
		for (i32 k = 0; k < node.linkCount; k++) {
			FindDoor(node, nodes[node.links[k].target], node.links[k]);
		}
	}
	ClearLonelyDoorFlags();
}

void CNodeStorage::ClearLonelyDoorFlags() {
	for (i32 i = 0; i < nodeCount; i++) {
		TNavNode& node = nodes[i];
		if (std::none_of(node.links, node.links + node.linkCount, [](const TNavLink& link) { return link.door != NO_ENTITY; })) {
			ChangeNode(node, node.flags & ~NNF_DOOR);
		}
	}
}

void ForgetDoorLinks(i32 door) {
	for (i32 i = 0; g_pGroundNodes && i < g_pGroundNodes->linkCount; i++) {
		if (TNavLink& link = g_pGroundNodes->links[i]; link.door == door) {
			g_pGroundNodes->ChangeLink(link, link.flags, NO_ENTITY);
		}
	}
	if (g_pNodeEditor) {
		for (i32 id : g_pNodeEditor->nodes) {
			for (TEditLink* link = g_pNodeEditor->nodes[id].linkHead; link; link = link->next) {
				link->door = link->door == door ? u16(NO_ENTITY) : link->door;
			}
		}
	}
}

static void ReportLink(const TNavNode& from, const TNavNode& to, const TNavLink& link) {
	const TraceResult trace = DoorTraceNodes(from.pos, to.pos);
	const bool marked = link.flags & NLF_DOOR;
	if (!IsTraceHit(trace)) {
		if (marked) {
			gm->Printf("door link error: link from %d to %d is markered as door, but this link doesn't pass through the door", from.id,
			           to.id);
		}
	} else if (!IsLiveDoor(trace.entity)) {
		gm->Printf("door link error: link from %d to %d trace internal error", from.id, to.id);
	} else if (!marked || !(from.flags & to.flags & NNF_DOOR)) {
		gm->Printf("door link error: link from %d to %d pass through the door %d, but this link is not markered", from.id, to.id,
		           trace.entity);
	}
}

void CNodeStorage::ReportDoorLinks() {
	for (i32 i = 0; i < nodeCount; i++) {
		const TNavNode& node = nodes[i];
		for (i32 k = 0; k < node.linkCount; k++) {
			ReportLink(node, nodes[node.links[k].target], node.links[k]);
		}
	}
}
