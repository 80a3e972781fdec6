// Draws the editor's graph instead of the stores' graphs. Drawing also finds the node and the group under the view ray.
// Commands use these until the next drawn frame.
#include <limits>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "game/ai/navigation/graph/nav_drawing.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/tai_debugger.h"
#include "game/core/game_clock.h"
#include "game/core/text/text_tools.h"
#include "game/creatures/player/player.h"
#include "game/editors/navigation/node_editor.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/physic_shadow.h"

static constexpr u32 WHITE = 0xFFFFFFFF, RED = 0xFFFF0000, YELLOW = 0xFFFFFF00, MAGENTA = 0xFFFF00FF;

// Indices in CNodeEditor::textures, followed by those for cover.
enum EditorTexture : i32 { EDT_GROUP, EDT_FAKE, EDT_SELECTED, EDT_CURRENT, EDT_SAFERS };

// Runs from a player's eyes as far as nodes are drawn. Only players have one.
struct TViewRay {
	explicit TViewRay(CEntity& viewer) : exists(viewer.m_dwType == ET_PLAYER) {
		if (exists) {
			QVec3 offset, forward;
			viewer.GetCenterOffset(offset);
			static_cast<CPlayer&>(viewer).GetViewForward(forward);
			eye = viewer.origin + offset;
			end = eye + forward * (nd_drawnearnode.Float() + 1);
		}
	}
	// Whether the ray hits the box, nearer than anything found before.
	bool Finds(const BBox& box, const QVec3& centre, f32& best) const {
		const f32 distance = VectorLengthSquared(centre - eye);
		if (!exists || distance >= best || !BBoxIntersectsSegment(box, eye, end)) {
			return false;
		}
		best = distance;
		return true;
	}

	bool exists;
	QVec3 eye;
	QVec3 end;
};

static BBox CubeAt(const QVec3& centre, f32 halfSide) {
	const QVec3 half = {halfSide, halfSide, halfSide};
	return {centre - half, centre + half};
}

void CNodeEditor::Render() {
	CEntity* viewer = gm->pRender ? ::GetDebugEntity() : nullptr;
	if (!viewer) {
		return;
	}
	if (const TEditNode* goal = GetNode(g_nNavigatorNode)) {
		DrawNavLine(viewer->origin + QVec3{0, 300, 0}, goal->pos, WHITE);
	}
	PlayNextPreviewAnimation();
	if (!nd_drawpathnodes && !nd_drawlinks) {
		return;
	}
	const TViewRay ray(*viewer);
	DrawNearLinks(*viewer);
	DrawCurrentNode();
	DrawNodes(ray);
	DrawGroups(ray);
	MoveWithMouse();
}

// Also marks the nodes that must be drawn: those near the viewer, and the targets of their links.
void CNodeEditor::DrawNearLinks(const CEntity& viewer) {
	const TActorSizeFilter filter;
	const f32 reach = nd_drawnearnode.Float();
	for (i32 id : nodes) {
		TEditNode& node = nodes[id];
		const bool isNear = reach <= 0 || VectorLengthSquared(node.pos - viewer.origin) < reach * reach;
		if (isNear && (node.flags & NNF_FLY) && !nd_drawflynodes) {
			continue;
		}
		node.isDrawn |= isNear;
		for (const TEditLink* link = isNear && nd_drawlinks ? node.linkHead : nullptr; link; link = link->next) {
			TEditNode* target = GetNode(link->target);
			if (target && filter.PassesLink(*link)) {
				DrawNavLink(node.pos, target->pos, *link, node.upperDistance);
				target->isDrawn |= nd_drawpathnodes && reach > 0;
			}
		}
		if (node.isSelected) {
			DrawNavSprite(textures[EDT_SELECTED], node.pos, 300);
		}
	}
}

// Also draws the marker, which stands on the ground below the node.
void CNodeEditor::DrawCurrentNode() {
	static constexpr QVec3 DEPTH = {0, 2000, 0};
	static constexpr f32 AT_ONCE = -1;
	const TEditNode* node = GetNode(currentNode);
	if (!node) {
		return;
	}
	DrawNavSprite(textures[EDT_CURRENT], node->pos, 300, MAGENTA);
	CEntity* marker = markerEntity.Get();
	if (!marker) {
		return;
	}
	const TraceResult ground = NavTrace(node->pos, node->pos - DEPTH, {}, GROUND_MASK);
	if (CPhysicShadow* mover = marker->GetMover()) {
		mover->SetMoveModeToPoint(MSJM_XZFIXING, ground.fraction < 1 ? ground.end : node->pos, AT_ONCE);
	}
	CycleSaferPreview(*node);
	previewFrame = marker->channels[0].frame;
}

void CNodeEditor::DrawNodes(const TViewRay& ray) {
	static constexpr f32 HALF_SIZE = 200; // size of a node for the ray
	const TActorSizeFilter filter;
	f32 best = std::numeric_limits<f32>::max();
	fakeNode = NO_NODE;
	for (i32 id : nodes) {
		TEditNode& node = nodes[id];
		if (!std::exchange(node.isDrawn, false) || !filter.PassesNode(node.height, node.radius)) {
			continue;
		}
		if (ray.Finds(CubeAt(node.pos, HALF_SIZE), node.pos, best)) {
			fakeNode = id;
		}
		const bool isShown = (nd_drawcamper && (node.flags & NNF_CAMPER)) || (nd_drawsafers && (node.flags & NNF_COVER));
		if (nd_drawsaferbox && isShown) {
			const BBox box = CubeAt(node.pos, nd_saferboxside.Float() / 2);
			gm->pRender->DrawBox(&box, RED, nullptr, false);
		}
		DrawTactics(node, textures + EDT_SAFERS, YELLOW);
		if (nd_drawpathnodes) {
			node.Render(RED, 100);
			DrawWallDirection(node);
		}
	}
	if (const TEditNode* node = GetNode(fakeNode)) {
		DrawNavSprite(textures[EDT_FAKE], node->pos, 400);
	}
}

// --- Groups

void TNodeGroup::Render(i32 id, const CEditNodeList& nodes) {
	static constexpr QVec3 MARGIN = {100, 100, 100};
	bounds = EMPTY_BOX;
	for (i32 member : *members) {
		BBoxAddPoint(bounds, nodes[(*members)[member]].pos);
	}
	bounds = {bounds.min - MARGIN, bounds.max + MARGIN};
	centre = BBoxCenter(bounds);
	gm->pRender->DrawBox(&bounds, RED, nullptr, false);
	DrawNavText(nullptr, centre, WHITE, MakeText("Group%d", id).text);
}

// The group under the ray blinks.
void CNodeEditor::DrawGroups(const TViewRay& ray) {
	f32 best = std::numeric_limits<f32>::max();
	fakeGroup = -1;
	for (i32 id : groups) {
		TNodeGroup& group = groups[id];
		group.Render(id, nodes);
		if (ray.Finds(group.bounds, group.centre, best)) {
			fakeGroup = id;
		}
	}
	if (fakeGroup != -1) {
		const u32 grey = GetGameTime().milliseconds % 1000 * 255 / 1000;
		gm->pRender->DrawBox(&groups[fakeGroup].bounds, grey << 16 | grey << 8 | grey, nullptr, false);
	}
	if (currentGroup != -1) {
		DrawNavSprite(textures[EDT_GROUP], groups[currentGroup].centre + QVec3{0, 100, 0}, 400);
	}
}
