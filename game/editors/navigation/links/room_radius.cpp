// Measures how much open space there is around nodes.
#include "engine/math/vector.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/editors/navigation/links/passage.h"
#include "game/editors/navigation/node_editor.h"

static u8 ToMetres(f32 radius) {
	return u8(std::min(radius * 0.001f, 255.0f));
}

// The size of the walker, limited to the room that the node has.
static BBox WalkerBox(const TEditNode& node) {
	static constexpr f32 DIAGONAL = 1.4142135f;
	const auto cap = [](f32 size, f32 normal) { return normal > 1 ? std::min(size, normal) : size; };
	return PassageBox(cap(f32(node.radius) * DIAGONAL, nd_pathwidthnormal.Float()), cap(node.height, nd_pathheightnormal.Float()));
}

// Sends rays in all directions. Each is as long as the shortest distance found so far, and half a metre from the next one.
static f32 MeasureRoom(const TEditNode& node) {
	static constexpr f32 WHOLE_TURN = 6.2831855f, WIDEST_STEP = WHOLE_TURN / 16;
	const f32 halfGap = std::max(nd_noderoomradiusdelta.Float(), 1.0f) / 2;
	const BBox box = WalkerBox(node);
	f32 radius = std::max(nd_noderoomradiusmax.Float(), 1.0f);
	if (radius <= halfGap) {
		return 0;
	}
	const auto nextRay = [&] { return std::min(2 * std::asin(halfGap / radius), WIDEST_STEP); };
	f32 step = nextRay();
	for (f32 angle = 0; angle < WHOLE_TURN; angle += step) {
		const QVec3 ray = {radius * std::cos(angle), 0, radius * std::sin(angle)};
		const TraceResult trace = NavTrace(node.pos, node.pos + ray, box, GROUND_MASK);
		if (trace.startSolid) {
			CNodeEditor::Log("Detected solid");
			return 0;
		}
		if (trace.fraction < 1) {
			radius *= trace.fraction;
			if (radius <= halfGap) {
				CNodeEditor::Log("Radius less delta");
				return 0;
			}
			step = nextRay();
		}
	}
	return radius;
}

void CNodeEditor::CalcRoomRadius() {
	for (i32 id : nodes) {
		if (nodes[id].isSelected) {
			const f32 radius = MeasureRoom(nodes[id]);
			Log("Resulted node %d room radius %f", id, radius);
			nodes[id].roomRadius = ToMetres(radius);
		}
	}
}

u8 CNodeEditor::SetRoomRadius(const QVec3& edge) {
	const TEditNode* centre = GetNode(currentNode);
	if (!centre) {
		return 0;
	}
	const u8 radius = ToMetres(Distance(centre->pos, edge));
	for (i32 id : nodes) {
		if (nodes[id].isSelected) {
			nodes[id].roomRadius = radius;
		}
	}
	return radius;
}
