// Draws the graph for developers: first links, then cells, then nodes with their properties and occupants. Draws all nodes
// near the viewer, and those that are linked to them.
#include <limits>

#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "game/ai/ai_manager.h"
#include "game/ai/navigation/graph/nav_drawing.h"
#include "game/ai/navigation/graph/node_file_records.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/tai_debugger.h"
#include "game/core/ai_timer.h"
#include "game/core/text/text_tools.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

static constexpr u32 WHITE = 0xFFFFFFFF, RED = 0xFFFF0000, GREEN = 0xFF00FF00, BLUE = 0xFF0000FF, MAGENTA = 0xFFFF00FF;

void CNodeStorage::BadLinkStat() const {
	for (i32 i = 0; i < nodeCount; i++) {
		for (i32 k = nodes[i].linkCount - 1; k >= 0; k--) {
			const TNavLink& link = nodes[i].links[k];
			if (link.badCount > 1) {
				Log("Link from %d to %d, bad count %d", i, link.target, link.badCount);
			}
		}
	}
}

void CNodeStorage::Render() {
	if (!gm->pRender || nodeCount == 0) {
		return;
	}
	CEntity* viewer = GetDebugEntity();
	if (viewer && g_nNavigatorNode >= 0 && g_nNavigatorNode < nodeCount) {
		DrawNavLine(viewer->origin + QVec3{0, 300, 0}, nodes[g_nNavigatorNode].pos, WHITE);
	}
	if (!nd_drawoccupied && !nd_drawsafers && !nd_drawpathnodes && !nd_drawlinks && !nd_drawmapcells && !nd_drawfindermarks) {
		return;
	}
	const TNavNode* nearest = DrawNearLinks(viewer ? viewer->origin : QVec3());
	if (nd_drawmapcells && viewer && nearest && IsIndexed()) {
		RenderMapCells(*viewer, *nearest);
	}
	gm->pRender->FlushDraw();
	if (!nd_drawpathnodes) {
		return;
	}
	const TActorSizeFilter filter;
	for (i32 i = 0; i < nodeCount; i++) {
		if (states[i].TakeDrawn() && filter.PassesNode(nodes[i].height, nodes[i].radius)) {
			DrawNode(nodes[i]);
		}
		DrawOccupation(nodes[i]);
	}
}

// Returns the nearest node of all.
const TNavNode* CNodeStorage::DrawNearLinks(const QVec3& eye) {
	const TActorSizeFilter filter;
	const f32 reach = nd_drawnearnode.Float();
	const TNavNode* nearest = nullptr;
	f32 least = std::numeric_limits<f32>::max();
	for (i32 i = 0; i < nodeCount; i++) {
		const TNavNode& node = nodes[i];
		const f32 distance = Distance(eye, node.pos);
		if (distance < least) {
			least = distance;
			nearest = &node;
		}
		if ((reach > 0 && distance > reach) || ((node.flags & NNF_FLY) && !nd_drawflynodes)) {
			continue;
		}
		if (nd_drawpathnodes) {
			states[i].MarkDrawn();
		}
		for (i32 k = 0; nd_drawlinks && k < node.linkCount; k++) {
			const TNavLink& link = node.links[k];
			if (!filter.PassesLink(link)) {
				continue;
			}
			DrawNavLink(node.pos, nodes[link.target].pos, link, 0);
			if (nd_drawpathnodes && reach > 0) {
				states[link.target].MarkDrawn();
			}
		}
	}
	return nearest;
}

// --- Nodes

void CNodeStorage::DrawNode(const TNavNode& node) const {
	TNodeFileRecord record{node.id, node.flags, node.wallDir, node.roomRadius, node.pos};
	record.SetTactics(node);
	DrawTactics(record, markerTextures + 2, WHITE);
	node.Render(RED, 100);
	DrawWallDirection(record);
}

void CNodeStorage::DrawOccupation(const TNavNode& node) const {
	const TNodeState& state = states[node.id];
	const QVec3 above = node.pos + QVec3{0, 200, 0};
	const f32 rest = state.until - g_fAITime;
	if (nd_drawfindermarks && (state.flags & NSF_FINDER_MARK)) {
		DrawNavSprite(g_pAIManager->m_hMarkerSafer, node.pos, 400, 0xFF000000);
	}
	if (!nd_drawoccupied) {
		return;
	}
	if (state.flags & NSF_UNPASSABLE) {
		DrawNavSprite(markerTextures[0], node.pos, state.lockCount ? 450 : 200);
		if (!state.lockCount) {
			DrawNavText(nullptr, above, WHITE, MakeText("%.2f", rest).text);
		}
	} else if (const CEntity* owner = g_pEM->GetEntityAt(state.owner); owner && rest > 0) {
		DrawNavSprite(markerTextures[1], node.pos, 150);
		DrawNavText(nullptr, above, WHITE, MakeText("%d[%d] (%.2f)", i32(owner->m_nUID), state.owner, rest).text);
	}
}

// --- Cells

void CNodeStorage::DrawCell(i32 cell, f32 height, u32 colour) const {
	const f32 x = f32(boundsMin[0] + cell / GRID_SIZE * cellSizeX), z = f32(boundsMin[2] + cell % GRID_SIZE * cellSizeZ);
	const f32 endX = x + f32(cellSizeX), endZ = z + f32(cellSizeZ);
	const QVec3 corners[] = {{x, height, z}, {endX, height, z}, {endX, height, endZ}, {x, height, endZ}};
	for (i32 i = 0; i < 4; i++) {
		DrawNavLine(corners[i], corners[(i + 1) % 4], colour);
	}
}

// The links through the cell, and in its centre the data of the index.
void CNodeStorage::DrawCellLinks(const TNodeCell& cell, const QVec3& centre) {
	i32 count = 0;
	for (const TLinkIndex* entry = cell.linkIndex; entry && entry->link != -1; entry++) {
		DrawNavLink(nodes[entry->source].pos, nodes[entry->target].pos, links[entry->link], 100);
		count++;
	}
	const i32 number = CellNumber(&cell);
	DrawNavText(nullptr, centre + QVec3{0, 50, 0}, WHITE,
	            MakeText("[%d][%d]:%d:%d:%d", number / GRID_SIZE, number % GRID_SIZE, cell.nodeCount, cell.neighbourCount, count).text);
}

// Also compares the search for the nearest node, which only uses a few cells, with a complete search.
void CNodeStorage::RenderMapCells(CEntity& viewer, const TNavNode& slowNearest) {
	const QVec3& eye = viewer.origin;
	const f32 height = eye.y + 100, reach = nd_drawnearnodecell.Float();
	const auto getCentre = [&](i32 cell) { return CellCentre(cell) + QVec3{0, height, 0}; };
	for (i32 cell = 0; cell < CELL_COUNT; cell++) {
		const QVec3 way = getCentre(cell) - QVec3{eye.x, height, eye.z};
		if (cells[cell].nodeCount && (reach <= 0 || VectorLengthSquared(way) <= reach * reach)) {
			DrawCell(cell, height, RED);
		}
	}
	const TNodeCell& own = GetCell(eye);
	const QVec3 centre = getCentre(CellNumber(&own));
	DrawCell(CellNumber(&own), height, 0xFF00E000);
	for (i32 i = own.neighbourCount - 1; i >= 0; i--) {
		DrawNavLine(centre, getCentre(CellNumber(own.neighbours[i])), MAGENTA);
	}
	DrawCellLinks(own, centre);

	static constexpr i32 REACHABLE = 2;
	const TNavNode* fast = nd_drawmapcells.Int() == REACHABLE ? FindNodeHeap(eye, &viewer) : FindNode(eye);
	if (fast && fast != &slowNearest) {
		gm->Printf("===DIFF FIND NODE: Fast id:%d, len:%f;  Slow id:%d, len:%f", fast->id, Distance(eye, fast->pos), slowNearest.id,
		           Distance(eye, slowNearest.pos));
	}
	if (fast) {
		DrawNavLine(eye, fast->pos, BLUE);
	}
	DrawNavLine(eye, slowNearest.pos, GREEN);
}
