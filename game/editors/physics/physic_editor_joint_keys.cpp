// Applies the keys to the current joint.
#include "engine/math/angles.h"
#include "game/editors/physics/editor_keys.h"
#include "game/editors/physics/physic_editor.h"
#include "game/physics/library/rotation.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_rotation.h"

using namespace physics;

// Changes a stop by the amount that a key gives.
static void ChangeStop(f32& stop, f32 change) {
	if (change != 0) {
		const f32 wanted = GetStopAngle(stop) + change;
		stop = change < 0 ? std::max(wanted, 0.0f) : std::min(wanted, HALF_TURN);
	}
}

void CPhysicEditor::EditJoint(PhysicJointDesc& joint) {
	EditorAdjustSteps();
	joint.anchor += EditorMoveKeys();

	const bool isSecondAxis = EditorKeyDown(KEY_SHIFT);
	const f32 step = joint.type == PJT_SLIDER ? g_fEditorLinearStep : g_fEditorAngularStep;
	ChangeStop(isSecondAxis ? joint.histop2 : joint.histop1, EditorKeyStep(KEY_LEFT, KEY_RIGHT, -step));
	ChangeStop(isSecondAxis ? joint.lostop2 : joint.lostop1, EditorKeyStep(KEY_UP, KEY_DOWN, step));
	QEuler& axis = isSecondAxis ? joint.axis2 : joint.axis1;
	axis = Matrix3ToAngles(Matrix3Multiply(AxesFromAngles(EditorTurnKeys()), AxesFromAngles(axis)));

	if (EditorKeyPressed(KEY_PAD_ENTER)) {
		joint.type = joint.type + 1 < PJT_COUNT ? joint.type + 1 : i32(PJT_BALL);
	}
	// A joint can't connect a body with itself.
	const i32 body = bodies.IsUsed(currentBody) ? currentBody : -1;
	const auto join = [body](i32& end, i32 other) {
		if (body == -1 || body != other) {
			end = body;
		}
	};
	if (EditorKeyPressed(KEY_PAD_0)) {
		join(joint.body1, joint.body2);
	} else if (EditorKeyPressed(KEY_PAD_1)) {
		join(joint.body2, joint.body1);
	}
	if (EditorKeyPressed(KEY_PAD_7)) {
		TakeAxesFromBodies(joint);
	}
}

// --- Axes from where the bodies are

// Perpendicular to both directions from the anchor to the bodies.
static void AxisFromBodies(PhysicJointDesc& joint, const QVec3& way1, const QVec3& way2) {
	joint.axis1 = VectorToAngles(Cross(way1, way2));
}

// Both axes are perpendicular to the direction from the anchor to the body.
static void AxesFromBody(PhysicJointDesc& joint, const QVec3& way) {
	dVector3 direction = {way.x, way.y, way.z}, first, second;
	dNormalize3(direction);
	dPlaneSpace(direction, first, second);
	joint.axis1 = VectorToAngles(VectorToGame(first));
	joint.axis2 = VectorToAngles(VectorToGame(second));
}

// With Ctrl the bodies exchange their roles.
void CPhysicEditor::TakeAxesFromBodies(PhysicJointDesc& joint) const {
	const bool isSwapped = EditorKeyDown(KEY_CTRL);
	const QVec3 anchor = joint.anchor * game_physic_editor_scale.Float();
	QVec3 centre, other;
	if (!GetBodyCentre(isSwapped ? joint.body2 : joint.body1, centre)) {
		return;
	}
	switch (joint.type) {
	case PJT_HINGE:
	case PJT_SLIDER:
	case PJT_HINGE2:
		if (GetBodyCentre(isSwapped ? joint.body1 : joint.body2, other)) {
			AxisFromBodies(joint, centre - anchor, other - anchor);
		}
		break;
	case PJT_UNIVERSAL:
	case PJT_BALL_STOPS: AxesFromBody(joint, centre - anchor); break;
	}
}
