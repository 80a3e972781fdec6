// The keyboard for the physics editor. While one of the host's windows uses the keyboard, no key is down.
#pragma once

#include "engine/math/vector.h"

// The host's key codes. Those of the numeric keypad begin with PAD.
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

bool EditorKeyPressed(i32 code); // true only in the frame in which the key was pressed
bool EditorKeyDown(i32 code);
bool EditorKeyRepeat(i32 code); // true in every frame while the key is down; with Alt only in the first one

// How much a key changes in one frame. There are no limits: with a negative step the keys work in the other direction.
extern f32 g_fEditorLinearStep;  // game units
extern f32 g_fEditorAngularStep; // degrees, and also the step of masses
// Shift or Ctrl with plus and minus of the numeric keypad change the steps.
void EditorAdjustSteps();

// The step while the first key is down, and its opposite while the second one is.
f32 EditorKeyStep(i32 plus, i32 minus, f32 step);
// The movement along x, y and z from the keys 4 and 6, 3 and 9, 2 and 8 of the numeric keypad.
QVec3 EditorMoveKeys();
// The turn from the keys Insert and Delete, Home and End, Page Up and Page Down.
QEuler EditorTurnKeys();
