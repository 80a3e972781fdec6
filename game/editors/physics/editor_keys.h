// The keyboard as the physics editor reads it. While the host's own windows take the keyboard, no key is down.
#pragma once

#include "engine/math/vector.h"

// The host's numbers of the keys that the editor knows. Those of the number block begin with PAD.
enum EditorKey : i32 {
	KEY_MINUS = 12,
	KEY_EQUALS = 13,
	KEY_TAB = 15,
	KEY_CTRL = 29, // the left ones
	KEY_SHIFT = 42,
	KEY_ALT = 56,
	KEY_SPACE = 57,
	KEY_SCROLL_LOCK = 70,
	KEY_PAD_7 = 71,
	KEY_PAD_8 = 72,
	KEY_PAD_9 = 73,
	KEY_PAD_MINUS = 74,
	KEY_PAD_4 = 75,
	KEY_PAD_5 = 76,
	KEY_PAD_6 = 77,
	KEY_PAD_PLUS = 78,
	KEY_PAD_1 = 79,
	KEY_PAD_2 = 80,
	KEY_PAD_3 = 81,
	KEY_PAD_0 = 82,
	KEY_PAD_POINT = 83,
	KEY_PAD_MULTIPLY = 55,
	KEY_PAD_ENTER = 156,
	KEY_PAD_DIVIDE = 181,
	KEY_HOME = 199,
	KEY_UP = 200,
	KEY_PAGE_UP = 201,
	KEY_LEFT = 203,
	KEY_RIGHT = 205,
	KEY_END = 207,
	KEY_DOWN = 208,
	KEY_PAGE_DOWN = 209,
	KEY_INSERT = 210,
	KEY_DELETE = 211
};

bool EditorKeyPressed(i32 code); // in the frame of the press only
bool EditorKeyDown(i32 code);
bool EditorKeyRepeat(i32 code); // in every frame while it is down; with Alt only in that of the press

// How much one frame with a key changes. They have no bounds: with a step below 0 the keys work the other way round.
extern f32 g_fEditorLinearStep;  // game units
extern f32 g_fEditorAngularStep; // degrees, and also the step of masses
// Shift or Ctrl with the number block's plus and minus change the steps.
void EditorAdjustSteps();

// The step while the first key is down, else its opposite while the second is.
f32 EditorKeyStep(i32 plus, i32 minus, f32 step);
// How far the keys 4 and 6, 3 and 9, 2 and 8 of the number block move a thing along x, y and z.
QVec3 EditorMoveKeys();
// How far Insert and Delete, Home and End, Page Up and Page Down turn it.
QEuler EditorTurnKeys();
