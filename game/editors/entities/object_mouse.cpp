// Turns, moves and resizes objects with the mouse.
#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "game/editors/entities/edited_objects.h"
#include "game/editors/entities/entity_editor.h"
#include "game/entities/manager/entity_manager.h"

namespace {

struct Mouse {
	f32 x, y; // movement since the last frame
	// Keys that are held at the same time.
	bool lifts;
	bool scales;
};

} // namespace

static Mouse ReadMouse() {
	static constexpr i32 KEY_LIFT = 0xFC, KEY_SCALE = 0xFD;
	IInput* input = gm->pInput;
	if (!input) {
		return {};
	}
	return {f32(input->GetMouseX()), f32(input->GetMouseY()), input->IsKeyDown(KEY_LIFT), input->IsKeyDown(KEY_SCALE)};
}

static void PrintValues(const char* form, f32 a, f32 b, f32 c) {
	if (IScreenText* text = gm->GetHostServices()->pScreenText) {
		text->PrintAt(10, 100, form, f64(a), f64(b), f64(c));
	}
}

static void Turn(CFakeObject& object, const Mouse& mouse) {
	QEuler angles = object.angles;
	(mouse.lifts ? angles.roll : angles.heading) += mouse.x;
	angles.elevation += mouse.y;
	if (object.m_dwRealType & ET_ACTOR) {
		angles.elevation = angles.roll = 0; // they stand upright
	}
	object.SetEuler(angles);
	PrintValues("yaw = %.2f; pitch = %.2f; roll = %.2f", angles.elevation, angles.heading, angles.roll);
}

// An object that is moved through a portal enters another room, and the script must then make it there.
static void Shift(CFakeObject& object, const QVec3& by) {
	const QVec3 place = object.origin + by;
	object.room = object.TraceFromCenter(place);
	object.SetOrigin(place);
	g_pEM->LinkToRooms(&object);
}

static void Resize(CFakeObject& object, const Mouse& mouse) {
	static constexpr f32 SPEED = 5, SMALLEST = 50;
	const f32 wider = SPEED * mouse.x, narrower = SPEED * mouse.y;
	QVec3 growth;
	if (mouse.lifts) {
		growth = {wider, -narrower, 0};
	} else if (mouse.scales) {
		growth = {-narrower, -narrower, -narrower};
	} else {
		growth = {wider, 0, -narrower};
	}
	BBox box = {object.localBox.min - growth, object.localBox.max + growth};
	for (i32 axis = 0; axis < 3; axis++) {
		if (Component(box.max, axis) < SMALLEST) {
			Component(box.min, axis) = -SMALLEST;
			Component(box.max, axis) = SMALLEST;
		}
	}
	object.SetLocalBox(box);
}

void CEntityEditor::UpdateEditing() {
	static constexpr f32 SPEED = 5;
	const Mouse mouse = ReadMouse();
	CFakeObject* current = GetCurrent();
	const CEntity* designer = GetDebugEntity();
	if (m_nMode == EEM_ROTATE && current) {
		Turn(*current, mouse);
	} else if (m_nMode == EEM_RESIZE && current && !(current->m_dwRealType & (ET_ACTOR | ET_RAGDOLL))) {
		Resize(*current, mouse);
	} else if (m_nMode == EEM_MOVE && designer) {
		const QMatrix3 axes = AxesFromAngles(designer->angles); // forward, up, side
		const QVec3 by = (axes.rows[2] * mouse.x + axes.rows[mouse.lifts ? 1 : 0] * mouse.y) * -SPEED;
		if (current) {
			Shift(*current, by);
			PrintValues("X = %.2f; Y = %.2f; Z = %.2f", current->origin.x, current->origin.y, current->origin.z);
		} else {
			ForEachEditedObject([&](CFakeObject& object) {
				if (object.m_bSelected) {
					Shift(object, by);
				}
			});
		}
	}
}
