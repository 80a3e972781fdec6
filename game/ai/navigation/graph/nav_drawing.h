// Draws nodes and links of a navigation graph for developers. TNavNode::Render draws a node.
#pragma once

#include "engine/types.h"

class CActor;
class IScreenText;
struct TNavLink;
struct TNodeFileRecord;

void DrawNavLine(const QVec3& from, const QVec3& to, u32 colour);
void DrawNavSprite(i32 texture, const QVec3& at, f32 size, u32 colour = 0xFFFFFFFF);
// Uses the host's screen text when none is given.
void DrawNavText(IScreenText* text, const QVec3& at, u32 colour, const char* words);

u32 LinkDebugColor(u32 linkFlags);
u32 TacticDebugColor(u32 tacticFlags);
// The names of the link's flags, separated by blanks; valid until the next call.
const char* LinkFlagNames(const TNavLink& link);
// 0 for a name that no flag has.
u16 LinkFlagByName(const char* name);

// Whether something of that size is to be drawn. Mode 1 draws everything, 2 what reaches the second pair of height and
// width, and 3 what reaches the first pair. -2 and -3 draw the rest.
bool SizeFilter(const f32 (&thresholds)[4], i32 mode, f32 height, f32 width);

// Draws only what is large enough for the actor in the AI debugger, or only what isn't. Without such an actor everything
// passes.
class TActorSizeFilter {
public:
	TActorSizeFilter();
	bool Passes(i32 mode, f32 height, f32 width) const { return !m_bValid || SizeFilter(m_fSizes, mode, height, width); }
	bool PassesNode(u16 height, u16 radius) const;
	bool PassesLink(const TNavLink& link) const;

private:
	f32 m_fSizes[4]; // height and width of the ducked actor, then of the standing one
	bool m_bValid;
};

// Includes the details that nd_drawlinksinfo and nd_drawlinktextinfo select. The height offset is added to the link's
// height. Uses the host's screen text when none is given.
void DrawNavLink(const QVec3& from, const QVec3& to, const TNavLink& link, f32 heightOffset, IScreenText* text = nullptr);

// Cover and places for campers, as far as the console variables ask for them. The textures are those for ducking, low
// cover, walls and reloading.
void DrawTactics(const TNodeFileRecord& node, const i32* saferTextures, u32 stemColour);
// The middle of the widest gap between the node's links.
void DrawWallDirection(const TNodeFileRecord& node);
// For the first kind that the flags contain; -1 when there is none.
i32 ChooseSaferTexture(const i32* saferTextures, u32 tacticFlags);
// The names of the flags, each with a blank before it.
void GetTacticFlagsText(u32 tacticFlags, char (&out)[256]);
