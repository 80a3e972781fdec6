// Debug drawing of physics shadows.
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/render.h"
#include "game/core/units.h"
#include "game/creatures/monster.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/world/physic_rotation.h"

using namespace physics;

void DrawBoxEdges(const BBox& box, const QMatrix4& place, u32 colour) {
	if (!gm->pRender) {
		return;
	}
	static constexpr i32 EDGES[12][2] = {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {4, 5}, {5, 6}, {6, 7}, {7, 4}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};
	QVec3 corners[8];
	for (i32 i = 0; i < 8; i++) {
		const i32 round = i % 4; // round the box, below and then above
		const bool right = round == 1 || round == 2;
		corners[i] = MatrixTransformPoint(
			place, {right ? box.max.x : box.min.x, i >= 4 ? box.max.y : box.min.y, round >= 2 ? box.max.z : box.min.z});
	}
	for (const auto& edge : EDGES) {
		gm->pRender->DrawLine(&corners[edge[0]], &corners[edge[1]], colour);
	}
}

void CMonsterShadow::DebugDraw() {
	static constexpr u32 WHITE = 0xFFFFFFFF, RED = 0xFFFF0000, BLUE = 0xFF0000FF, FAINT = 0x50000000;
	if (!m_pEntity || !gm->pRender) {
		return;
	}
	u32 colour = dBodyIsEnabled(m_pBody) ? WHITE : RED;
	if (!dGeomIsEnabled(m_pGeom)) {
		colour = (colour & 0xFFFFFF) | FAINT;
	}
	dReal radius, length;
	dGeomCCylinderGetParams(m_pGeom, &radius, &length);
	Placement at = {GetBodyPosition() - Horizontal(m_vOffset), Matrix3ToAngles(RotationToGame(dBodyGetRotation(m_pBody)))};
	const auto drawCapsule = [&] { gm->pRender->DrawArrow(ToGame(radius), ToGame(length), colour, &at, false); };
	drawCapsule();
	CMonster* monster = m_pEntity->GetMonster();
	if (monster && monster->IsDelay3Running()) {
		// Thicker, since it can't be pushed.
		for (const i32 axis : {0, 2, 1}) {
			Component(at.position, axis) += 5;
			drawCapsule();
		}
	}
	if (HasTarget()) {
		gm->pRender->DrawSphere(&m_vTarget, 200, WHITE);
	}
	for (const f32 beside : {0.0f, 3.0f, 6.0f}) {
		const QVec3 start = m_vOrigin + QVec3{beside, beside, beside}, end = start - m_vShiftTarget;
		gm->pRender->DrawLine(&start, &end, BLUE);
	}
}
