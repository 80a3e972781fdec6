#include "game/ai/navigation/graph/nav_drawing.h"

#include <algorithm>

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "engine/text.h"
#include "game/ai/ai_manager.h"
#include "game/ai/navigation/graph/node_records.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/text/text_tools.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

static constexpr u32 WHITE = 0xFFFFFFFF, GREEN = 0xFF00FF00, YELLOW = 0xFFFFFF00;

static void DrawLine(const QVec3& from, const QVec3& to, u32 colour) {
	gm->pRender->DrawLine(&from, &to, colour);
}

static void DrawText(IScreenText* text, const QVec3& at, u32 colour, const char* words) {
	text = text ? text : gm->GetHostServices()->pScreenText;
	if (text) {
		text->SetColor(colour);
		text->PrintAt3D(at.x, at.y, at.z, "%s", words);
	}
}

// --- Colours and names

struct FlagColour {
	u32 flags;
	u32 colour;
};

// The colour of the first row with one of the flags.
template <size_t count>
static u32 GetFlagColour(const FlagColour (&rows)[count], u32 flags, u32 otherwise) {
	const FlagColour* row = std::find_if(rows, rows + count, [flags](const FlagColour& row) { return row.flags & flags; });
	return row == rows + count ? otherwise : row->colour;
}

u32 LinkDebugColor(u32 linkFlags) {
	static constexpr FlagColour COLOURS[] = {
		{NLF_LOCKED, 0xFF000000},
		{NLF_DOOR, 0xFF00FFFF},
		{NLF_DIFF, YELLOW},
		{NLF_AUTO, 0xFF0000FF},
		{NLF_JUMP, 0xFF18FF18},
		{NLF_COOL, 0xFFFF00FF},
		{NLF_CLIMB, 0xFFFF10FF},
		{NLF_FAKE, WHITE},
	};
	return GetFlagColour(COLOURS, linkFlags, GREEN);
}

u32 TacticDebugColor(u32 tacticFlags) {
	static constexpr FlagColour COLOURS[] = {{NTF_RELOAD_SAFER, YELLOW}, {NTF_WALL_SAFER, WHITE}};
	return GetFlagColour(COLOURS, tacticFlags, 0xFF00FF0F);
}

static constexpr struct {
	u32 flag;
	const char* name;
} LINK_FLAG_NAMES[] = {
	{NLF_AUTO, "auto"},
	{NLF_JUMP, "jump"},
	{NLF_COOL, "cool"},
	{NLF_DOOR, "door"},
	{NLF_DIFF, "diff"},
	{NLF_FAKE, "fake"},
	{NLF_NOIDLE, "noidle"},
	{NLF_CLIMBLOW, "climblow"},
	{NLF_CLIMBHI, "climbhi"},
	{NLF_CLIMBHIWIDE, "climbhiwide"},
	{NLF_ALL, "all"},
};

u16 LinkFlagByName(const char* name) {
	for (const auto& row : LINK_FLAG_NAMES) {
		if (strcmp(row.name, name) == 0) {
			return u16(row.flag);
		}
	}
	return 0;
}

const char* LinkFlagNames(const TNavLink& link) {
	static char names[128];
	size_t length = 0;
	names[0] = 0;
	for (const auto& row : LINK_FLAG_NAMES) {
		if (link.flags & row.flag) {
			length += CopyText(names + length, sizeof names - length, length ? " " : "");
			length += CopyText(names + length, sizeof names - length, row.name);
		}
	}
	return names;
}

bool SizeFilter(const f32 (&thresholds)[4], i32 mode, f32 height, f32 width) {
	if (mode >= -1 && mode <= 1) {
		return mode != 0;
	}
	const f32* pair = mode == 2 || mode == -2 ? thresholds + 2 : thresholds;
	return (height >= pair[0] && width >= pair[1]) == (mode > 0);
}

// --- Links

static const char* GetDoorText(const TNavLink& link) {
	CEntity* door = g_pEM ? g_pEM->GetEntityAt(link.door) : nullptr;
	return !door || !IsDoorEntity(*door) ? "bad door" : door->IsLocked() ? "locked"
	                                                                     : "unlocked";
}

static void DrawLinkTexts(const QVec3& from, const QVec3& to, const TNavLink& link, f32 height, IScreenText* text) {
	const auto along = [&](f32 share) { return from + (to - from) * share; };
	const i32 info = nd_drawlinksinfo.Int(), details = nd_drawlinktextinfo.Int();
	if (link.flags & NLF_DOOR) {
		DrawText(text, along(0.35f), YELLOW, GetDoorText(link));
	}
	if (info & 5) {
		const char* size = (info & 5) == 5 ? TempFormat("%.0f:%.0f", f32(link.passableWidth), height)
		                                   : TempFormat("%.0f", info & 1 ? f32(link.passableWidth) : height);
		DrawText(text, along(0.15f), YELLOW, size);
	}
	if (details == 1) {
		DrawText(text, along(0.4f) + QVec3{0, 200, 0}, WHITE, TempFormat("[b:%d l:%d]", link.badCount, link.lockCount));
	} else if (details >= 2) {
		DrawText(text, along(0.4f) + QVec3{0, 200, 0}, WHITE,
		         TempFormat("[b:%d l:%d] %s", link.badCount, link.lockCount, LinkFlagNames(link)));
	}
}

void DrawNavLink(const QVec3& from, const QVec3& to, const TNavLink& link, f32 heightOffset, IScreenText* text) {
	if (!gm->pRender) {
		return;
	}
	const u32 colour = LinkDebugColor(link.flags);
	const QVec3 direction = Normalized(to - from);
	const QVec3 side = AngleSideVector(VectorToAngles(direction));
	const QVec3 neck = to - direction * 250;
	DrawLine(from, to, colour);
	DrawLine(neck + side * 4, to + side, colour);
	DrawLine(neck - side * 4, to - side, colour);

	const f32 height = f32(link.passableHeight) + heightOffset;
	DrawLinkTexts(from, to, link, height, text);
	if (nd_drawlinksinfo.Int() & 2) {
		const QVec3 half = side * (f32(link.passableWidth) / 2);
		DrawLine(from + half, to + half, colour);
		DrawLine(from - half, to - half, colour);
		DrawLine(from - half, from + half, colour);
		DrawLine(to - half, to + half, colour);
	}
	if (nd_drawlinksinfo.Int() & 8) {
		const QVec3 middle = (from + to) * 0.5f;
		DrawLine(middle, middle + QVec3{0, height, 0}, colour);
	}
}

// --- Nodes

static void DrawNodeSize(const TNavNode& node) {
	const QVec3 top = node.pos + QVec3{0, f32(node.height), 0};
	DrawLine(node.pos, top, GREEN);
	DrawLine(top, top + QVec3{50, 0, 50}, GREEN);
	const auto onCircle = [&](f32 degrees) {
		const f64 angle = degrees * RADIANS_PER_DEGREE;
		return node.pos + QVec3{f32(std::cos(angle)), 0, f32(std::sin(angle))} * node.radius;
	};
	const f32 step = std::max(nd_drawnoderadius.Float(), 2.0f);
	QVec3 last = onCircle(45);
	for (f32 turned = step; turned <= 360; turned += step) {
		const QVec3 next = onCircle(45 + turned);
		DrawLine(last, next, GREEN);
		last = next;
	}
}

void TNavNode::Render(u32 colour, f32 size, IScreenText* text) const {
	if (!gm->pRender) {
		return;
	}
	if (nd_drawnoderadius.Float() >= 1) {
		if (nd_drawnoderadius.Int() > 1) {
			DrawNodeSize(*this);
		}
		DrawText(text, pos + QVec3{0, std::clamp(0.9f * height, 300.0f, 500.0f), 0}, GREEN,
		         TempFormat("%.0f %.0f", f32(radius), f32(height)));
	}
	const u32 marked = flags & (nd_drawtelekineticflag ? 0xFFFF : ~u32(NNF_TELEKINETIC));
	static constexpr FlagColour COLOURS[] = {
		{NNF_DOOR | NNF_ACCURATE, GREEN}, {NNF_FLY, 0xFF0000FF}, {NNF_TELEKINETIC, 0xFFFF8040}};
	const i32 marker = g_pAIManager ? g_pAIManager->m_hMarkerNull : -1;
	gm->pRender->DrawSprite(marker, &pos, size, size, GetFlagColour(COLOURS, marked, colour));
	DrawText(text, pos + QVec3{0, 150, 0}, GREEN,
	         nd_drawroomradius ? TempFormat("%d(%dm)", id, roomRadius) : TempFormat("%d", id));
}
