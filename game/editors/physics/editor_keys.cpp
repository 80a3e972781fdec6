#include "game/editors/physics/editor_keys.h"

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/render.h"

f32 g_fEditorLinearStep = 10;
f32 g_fEditorAngularStep = 1;

static bool IsKeyboardTaken() {
	IUIState* windows = gm->GetHostServices()->pUIState;
	return windows && windows->IsKeyboardTaken();
}

bool EditorKeyPressed(i32 code) {
	return !IsKeyboardTaken() && gm->pInput->IsKeyPressed(code);
}

bool EditorKeyDown(i32 code) {
	return !IsKeyboardTaken() && gm->pInput->IsKeyDown(code);
}

bool EditorKeyRepeat(i32 code) {
	return EditorKeyDown(KEY_ALT) ? EditorKeyPressed(code) : EditorKeyDown(code);
}

void EditorAdjustSteps() {
	const auto adjust = [](i32 holding, f32& step, f32 change) {
		if (EditorKeyDown(holding)) {
			step -= EditorKeyRepeat(KEY_PAD_MINUS) ? change : 0;
			step += EditorKeyRepeat(KEY_PAD_PLUS) ? change : 0;
		}
	};
	adjust(KEY_SHIFT, g_fEditorLinearStep, 0.1f);
	adjust(KEY_CTRL, g_fEditorAngularStep, 0.01f);
}

f32 EditorKeyStep(i32 plus, i32 minus, f32 step) {
	return EditorKeyRepeat(plus) ? step : EditorKeyRepeat(minus) ? -step : 0;
}

QVec3 EditorMoveKeys() {
	const f32 step = g_fEditorLinearStep;
	return {EditorKeyStep(KEY_PAD_4, KEY_PAD_6, -step), EditorKeyStep(KEY_PAD_9, KEY_PAD_3, step),
	        EditorKeyStep(KEY_PAD_8, KEY_PAD_2, step)};
}

QEuler EditorTurnKeys() {
	const f32 step = g_fEditorAngularStep;
	return {EditorKeyStep(KEY_INSERT, KEY_DELETE, step), EditorKeyStep(KEY_HOME, KEY_END, step),
	        EditorKeyStep(KEY_PAGE_UP, KEY_PAGE_DOWN, step)};
}
