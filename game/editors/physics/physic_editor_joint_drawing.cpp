// Draws joints. A joint that turns around an axis is a long box along that axis.
#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/math/angles.h"
#include "game/editors/physics/drawn_shapes.h"
#include "game/editors/physics/editor_keys.h"
#include "game/editors/physics/physic_editor.h"
#include "game/physics/world/physic_cvars.h"

static constexpr QVec3 AXIS_BOX = {300, 100, 100};
static constexpr f32 AXIS_END = AXIS_BOX.x / 2;
static constexpr f32 BALL = 100, AXES_LENGTH = 50;

static u32 GetJointColour(bool isCurrent) {
	return isCurrent ? EDITOR_WHITE : 0xFF904040;
}

void CPhysicEditor::DrawJoint(const PhysicJointDesc& joint, bool isCurrent) const {
	static constexpr f32 ANCHOR_RADIUS = 10;
	static constexpr u32 TO_BODY2 = 0xFFFF8040;
	if (joint.type < PJT_BALL || joint.type > PJT_BALL_STOPS) {
		return; // joints that pull a body to a place aren't shown
	}
	DrawJointShape(joint, isCurrent);
	const QVec3 anchor = joint.anchor * game_physic_editor_scale.Float();
	EditorDrawSphere(anchor, ANCHOR_RADIUS, GetJointColour(isCurrent));
	if (IScreenText* text = gm->GetHostServices()->pScreenText; text && isCurrent && mode == PEM_JOINTS) {
		text->PrintAt(10, 80, "L: %5.2f  A: %5.2f", f64(g_fEditorLinearStep), f64(g_fEditorAngularStep));
	}
	QVec3 centre;
	if (GetBodyCentre(joint.body1, centre)) {
		EditorDrawLine(centre, anchor, EDITOR_PALE_BLUE);
	}
	if (GetBodyCentre(joint.body2, centre)) {
		EditorDrawLine(centre, anchor, TO_BODY2);
	}
}

void CPhysicEditor::DrawJointShape(const PhysicJointDesc& joint, bool isCurrent) const {
	const u32 colour = GetJointColour(isCurrent);
	const QVec3 anchor = joint.anchor * game_physic_editor_scale.Float();
	const QMatrix3 axes = AxesFromAngles(joint.axis1);
	switch (joint.type) {
	case PJT_BALL: EditorDrawSphere(anchor, BALL, colour); break;
	case PJT_HINGE: DrawHingeJoint(joint, 1, 0, isCurrent); break;
	case PJT_SLIDER:
		for (const f32 side : {-30.0f, 30.0f}) {
			EditorDrawBox({anchor + axes.rows[2] * side, joint.axis1}, AXIS_BOX, colour);
		}
		if (isCurrent) {
			EditorDrawAxes(joint.axis1, anchor, AXES_LENGTH);
		}
		break;
	case PJT_HINGE2: {
		const QVec3 wheel = anchor - axes.rows[0] * AXIS_END;
		EditorDrawBox({anchor, joint.axis1}, AXIS_BOX, colour);
		EditorDrawSphere(wheel, BALL, colour);
		if (isCurrent) {
			EditorDrawAxes(joint.axis1, anchor, AXES_LENGTH);
			EditorDrawAxes(joint.axis2, wheel, AXES_LENGTH);
		}
		break;
	}
	case PJT_FIXED: EditorDrawBox({anchor, {}}, {100, 100, 100}, colour); break;
	case PJT_UNIVERSAL:
	case PJT_BALL_STOPS:
		DrawTwoAxisJoint(joint, isCurrent);
		if (joint.type == PJT_BALL_STOPS) {
			EditorDrawSphere(anchor, BALL, colour);
		}
		break;
	}
}

void CPhysicEditor::DrawTwoAxisJoint(const PhysicJointDesc& joint, bool isCurrent) const {
	for (const i32 axis : {1, 2}) {
		DrawHingeJoint(joint, axis, -AXIS_END, isCurrent);
	}
}

// Shows how far one body can turn against the other around the axis n: a line for each stop, and a shorter one for the
// present angle. 90 degrees points to body 2, and 0 is perpendicular to that, on the side of body 1.
static void DrawJointLimits(const QVec3& anchor, const QVec3& centre1, const QVec3& centre2, const QVec3& n, f32 hi, f32 lo) {
	static constexpr u32 STOPS = 0xFF00FFFF;
	static constexpr f32 STOP_LENGTH = 5 * AXES_LENGTH, NOW_LENGTH = 4 * AXES_LENGTH;
	const auto acrossAxis = [&](const QVec3& centre) { return centre - anchor - n * Dot(centre - anchor, n); };
	const QVec3 way1 = acrossAxis(centre1), way2 = acrossAxis(centre2);
	const f32 now = 90 - f32(std::acos(CosineBetween(way1, way2)) * DEGREES_PER_RADIAN);
	const QVec3 towards1 = Normalized(Cross(way2, Cross(way1, way2))), along2 = Normalized(way2);
	const auto direction = [&](f32 angle) {
		const QVec3 turned = AngleForward({angle, 0, 0});
		return towards1 * turned.x + along2 * turned.y;
	};
	const auto draw = [&](f32 angle, f32 length, u32 colour) { EditorDrawLine(anchor + direction(angle) * length, anchor, colour); };
	const bool isAgainstAxis = Dot(Cross(direction(now + hi), direction(now - lo)), n) < 0;
	draw(now + (isAgainstAxis ? hi : lo), STOP_LENGTH, STOPS);
	draw(now - (isAgainstAxis ? lo : hi), STOP_LENGTH, STOPS);
	draw(now, NOW_LENGTH, EDITOR_PINK);
}

// The axes are drawn this far along the joint's own axis.
void CPhysicEditor::DrawHingeJoint(const PhysicJointDesc& joint, i32 axis, f32 axesAt, bool isCurrent) const {
	const QVec3 anchor = joint.anchor * game_physic_editor_scale.Float();
	const QEuler& angles = axis == 1 ? joint.axis1 : joint.axis2;
	const QVec3 forward = AngleForward(angles);
	EditorDrawBox({anchor, angles}, AXIS_BOX, GetJointColour(isCurrent));
	if (!isCurrent && !game_physic_editor_draw_jointlimits) {
		return;
	}
	EditorDrawAxes(angles, anchor + forward * axesAt, AXES_LENGTH);
	QVec3 centre1, centre2;
	if (GetBodyCentre(joint.body1, centre1) && GetBodyCentre(joint.body2, centre2)) {
		DrawJointLimits(anchor, centre1, centre2, forward, GetStopAngle(axis == 1 ? joint.histop1 : joint.histop2),
		                GetStopAngle(axis == 1 ? joint.lostop1 : joint.lostop2));
	}
}
