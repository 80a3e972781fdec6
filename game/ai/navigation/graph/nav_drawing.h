// Draws nodes and links of a navigation graph for developers. TNavNode::Render draws a node.
#pragma once

#include "engine/types.h"

class IScreenText;
struct TNavLink;

u32 LinkDebugColor(u32 linkFlags);
u32 TacticDebugColor(u32 tacticFlags);
// The names of the link's flags, separated by blanks; valid until the next call.
const char* LinkFlagNames(const TNavLink& link);
// 0 for a name that no flag has.
u16 LinkFlagByName(const char* name);

// Whether something of that size is to be drawn. Mode 1 draws all, 2 what reaches the second pair of height
// and width, and 3 what reaches the first pair; -2 and -3 draw the rest.
bool SizeFilter(const f32 (&thresholds)[4], i32 mode, f32 height, f32 width);

// With what nd_drawlinksinfo and nd_drawlinktextinfo ask for. The height offset counts on top of the link's
// height. Without a screen text the host's is taken.
void DrawNavLink(const QVec3& from, const QVec3& to, const TNavLink& link, f32 heightOffset, IScreenText* text = nullptr);
