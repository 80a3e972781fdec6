// Lines, boxes and spheres that the physics editor draws. Colours are 0xAARRGGBB.
#pragma once

#include "engine/types.h"

inline constexpr u32 EDITOR_WHITE = 0xFFFFFFFF;
inline constexpr u32 EDITOR_GREY = 0xFF404040; // for everything that isn't being edited
inline constexpr u32 EDITOR_RED = 0xFFFF0000;
inline constexpr u32 EDITOR_GREEN = 0xFF00FF00;
inline constexpr u32 EDITOR_BLUE = 0xFF0000FF;
inline constexpr u32 EDITOR_YELLOW = 0xFFFFFF00;
inline constexpr u32 EDITOR_PINK = 0xFFFF00FF;
inline constexpr u32 EDITOR_PALE_BLUE = 0xFF80FFFF;

void EditorDrawLine(const QVec3& from, const QVec3& to, u32 colour);
void EditorDrawSphere(const QVec3& centre, f32 radius, u32 colour);
// A box around its place. The sizes are the full lengths of its edges.
void EditorDrawBox(const Placement& at, const QVec3& sizes, u32 colour, bool flag = false);
// The turned axes x, y and z in red, green and blue.
void EditorDrawAxes(const QEuler& angles, const QVec3& origin, f32 length);
