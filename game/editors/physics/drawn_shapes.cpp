#include "game/editors/physics/drawn_shapes.h"

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/render.h"

void EditorDrawLine(const QVec3& from, const QVec3& to, u32 colour) {
	gm->pRender->DrawLine(&from, &to, colour);
}

void EditorDrawSphere(const QVec3& centre, f32 radius, u32 colour) {
	gm->pRender->DrawSphere(&centre, radius, colour);
}

void EditorDrawBox(const Placement& at, const QVec3& sizes, u32 colour, bool flag) {
	const BBox box = {sizes * -0.5f, sizes * 0.5f};
	gm->pRender->DrawBox(&box, colour, &at, flag);
}

void EditorDrawAxes(const QEuler& angles, const QVec3& origin, f32 length) {
	const QMatrix3 axes = AxesFromAngles(angles);
	EditorDrawLine(origin, origin + axes.rows[0] * length, EDITOR_RED);
	EditorDrawLine(origin, origin + axes.rows[1] * length, EDITOR_GREEN);
	EditorDrawLine(origin, origin + axes.rows[2] * length, EDITOR_BLUE);
}
