// Draws a body: its shapes in the level, and its values on the screen.
#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/math/angles.h"
#include "engine/render.h"
#include "game/editors/physics/drawn_shapes.h"
#include "game/editors/physics/editor_keys.h"
#include "game/editors/physics/physic_editor.h"
#include "game/physics/world/physic_cvars.h"

// Scales around the origin of the world.
static QVec3 WhereDrawn(const QMatrix4& body, const QVec3& point) {
	// At a scale of 0.5, a point at x 200 in the world is drawn at x 100. Sizes don't pass through
	// here and need the factor separately.
	return MatrixTransformPoint(body, point) * game_physic_editor_scale.Float();
}

void CPhysicEditorBody::Draw(bool isCurrent, bool isBodyMode) const {
	static constexpr f32 GROUP_AXES = 100, GROUP_RADIUS = 20, ORIGIN_RADIUS = 10, MASS_RADIUS = 15;
	DrawItems(isCurrent, isBodyMode);
	if (isCurrent) {
		DrawAxes();
	}
	// Count and centre come from the start of the last EditFrame, so while shapes move, this mark
	// shows where the group was before the step.
	if (markedCount != 0) {
		const QVec3 middle = WhereDrawn(matrix, centroid);
		EditorDrawAxes({}, middle, GROUP_AXES);
		EditorDrawSphere(middle, GROUP_RADIUS, EDITOR_RED);
	}
	if (isCurrent) {
		// AdjustModel stores the centre of mass negated, so after it these spheres lie around the
		// same point as the one for the centre of mass.
		const QVec3 model = WhereDrawn(matrix, -modelOffset);
		EditorDrawSphere(model, 15, EDITOR_PALE_BLUE);
		EditorDrawSphere(model, 5, EDITOR_PALE_BLUE);
	}
	// White tells that the keys edit a shape, yellow that they edit the whole body.
	const u32 originColour = items.IsUsed(currentItem) ? EDITOR_WHITE : EDITOR_YELLOW;
	EditorDrawSphere(WhereDrawn(matrix, {}), ORIGIN_RADIUS, isCurrent ? originColour : EDITOR_GREY);
	// Already in world coordinates, so it is only scaled; WhereDrawn would apply the matrix a
	// second time.
	EditorDrawSphere(centreOfMass * game_physic_editor_scale.Float(), MASS_RADIUS, isCurrent ? EDITOR_PINK : EDITOR_GREY);
	if (IScreenText* text = gm->GetHostServices()->pScreenText; text && isCurrent && isBodyMode) {
		PrintValues(*text);
	}
}

void CPhysicEditorBody::DrawItems(bool isCurrent, bool isBodyMode) const {
	const f32 scale = game_physic_editor_scale.Float();
	for (i32 i : items) {
		const PhysicEditorItem& item = *items.Get(i);
		const u32 chosenColour = item.marked ? EDITOR_PINK : EDITOR_RED, otherColour = item.marked ? EDITOR_YELLOW : EDITOR_GREEN;
		// In the current body, red is the current shape, pink the current one with a mark, yellow
		// a marked one and green the rest. Other bodies are grey, whatever their marks.
		const u32 colour = !isCurrent ? EDITOR_GREY : i == currentItem ? chosenColour : otherColour;
		// Scaling moves and shrinks shapes but doesn't turn them, so the angles need no factor.
		const Placement at = {WhereDrawn(matrix, item.position), GetAnglesOutside(item.angles, matrix)};
		switch (item.kind) {
		case PSH_SPHERE: EditorDrawSphere(at.position, item.sizes[0] * scale, colour); break;
		// The arrow takes the radius before the length, the reverse of their order in sizes.
		case PSH_CAPSULE: gm->pRender->DrawArrow(item.sizes[1] * scale, item.sizes[0] * scale, colour, &at, false); break;
		default: EditorDrawBox(at, QVec3{item.sizes[0], item.sizes[1], item.sizes[2]} * scale, colour, isCurrent && isBodyMode);
		}
	}
}

// The axes have the same length at every scale.
void CPhysicEditorBody::DrawAxes() const {
	static constexpr f32 LENGTH = 200;
	// Cancels the factor in WhereDrawn: at a scale of 0.5, the length 400 is drawn as 200. A scale
	// of zero or less isn't divided by.
	const f32 scale = game_physic_editor_scale.Float(), length = scale > 0 ? LENGTH / scale : LENGTH;
	const QVec3 origin = WhereDrawn(matrix, {});
	EditorDrawLine(origin, WhereDrawn(matrix, {length, 0, 0}), EDITOR_RED);
	EditorDrawLine(origin, WhereDrawn(matrix, {0, length, 0}), EDITOR_GREEN);
	EditorDrawLine(origin, WhereDrawn(matrix, {0, 0, length}), EDITOR_BLUE);
}

void CPhysicEditorBody::PrintValues(IScreenText& text) const {
	static constexpr i32 LEFT = 10;
	const QVec3 origin = MatrixGetTranslation(matrix);
	text.PrintAt(LEFT, 80, "item count %d; sum mass %f", items.GetCount(), f64(mass));
	text.PrintAt(LEFT, 96, "za: (%f %f %f);  cm (%f %f %f)", f64(origin.x), f64(origin.y), f64(origin.z), f64(centreOfMass.x),
	             f64(centreOfMass.y), f64(centreOfMass.z));
	text.PrintAt(LEFT, 112, "L: %5.2f  A: %5.2f", f64(g_fEditorLinearStep), f64(g_fEditorAngularStep));
	text.PrintAt(LEFT, 128, "=============================");
	// Null while the whole body is edited, and then only the lines above appear.
	const PhysicEditorItem* item = items.Get(currentItem);
	if (!item) {
		return;
	}
	const auto& [size1, size2, size3] = item->sizes;
	text.PrintAt(LEFT, 144, "mass     %.2f", f64(item->mass));
	text.PrintAt(LEFT, 160, "position % 7.0f % 7.0f % 7.0f", f64(item->position.x), f64(item->position.y), f64(item->position.z));
	switch (item->kind) {
	case PSH_SPHERE: text.PrintAt(LEFT, 176, "radius   % 7.0f", f64(size1)); break;
	// The radius takes the row that shows the angles of a box, so a capsule's angles aren't
	// printed.
	case PSH_CAPSULE:
		text.PrintAt(LEFT, 176, "length   % 7.0f", f64(size1));
		text.PrintAt(LEFT, 192, "radius   % 7.0f", f64(size2));
		break;
	default:
		text.PrintAt(LEFT, 176, "size     % 7.0f % 7.0f % 7.0f", f64(size1), f64(size2), f64(size3));
		text.PrintAt(LEFT, 192, "angles   % 7.2f % 7.2f % 7.2f", f64(item->angles.elevation), f64(item->angles.heading),
		             f64(item->angles.roll));
	}
}
