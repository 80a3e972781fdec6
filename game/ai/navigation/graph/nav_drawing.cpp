#include "game/ai/navigation/graph/nav_drawing.h"

#include <algorithm>
#include <bit>

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/navigation/graph/node_file_records.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/tai_debugger.h"
#include "game/core/text/text_tools.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

static constexpr u32 WHITE = 0xFFFFFFFF, GREEN = 0xFF00FF00, YELLOW = 0xFFFFFF00, RED = 0xFFFF0000;

void DrawNavLine(const QVec3& from, const QVec3& to, u32 colour) {
	gm->pRender->DrawLine(&from, &to, colour);
}

void DrawNavSprite(i32 texture, const QVec3& at, f32 size, u32 colour) {
	gm->pRender->DrawSprite(texture, &at, size, size, colour);
}

void DrawNavText(IScreenText* text, const QVec3& at, u32 colour, const char* words) {
	if (!text) {
		text = gm->GetHostServices()->pScreenText;
	}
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
		{NLF_LOCKED, 0xFF000000}, {NLF_DOOR, 0xFF00FFFF}, {NLF_DIFF, YELLOW},      {NLF_AUTO, 0xFF0000FF},
		{NLF_JUMP, 0xFF18FF18},   {NLF_COOL, 0xFFFF00FF}, {NLF_CLIMB, 0xFFFF10FF}, {NLF_FAKE, WHITE},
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
	{NLF_AUTO, "auto"}, {NLF_JUMP, "jump"},     {NLF_COOL, "cool"},         {NLF_DOOR, "door"},       {NLF_DIFF, "diff"},
	{NLF_FAKE, "fake"}, {NLF_NOIDLE, "noidle"}, {NLF_CLIMBLOW, "climblow"}, {NLF_CLIMBHI, "climbhi"}, {NLF_CLIMBHIWIDE, "climbhiwide"},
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

static void MeasureBox(const BBox& box, f32* heightAndWidth) {
	const QVec3 size = box.max - box.min;
	heightAndWidth[0] = size.y;
	heightAndWidth[1] = std::max(size.x, size.z);
}

TActorSizeFilter::TActorSizeFilter() {
	static constexpr f32 HEADROOM = 1.1f; // for actors who can duck in low places
	CActor* actor = g_pTAIDebugger ? g_pTAIDebugger->GetSelectedActor() : nullptr;
	m_bValid = actor;
	if (!actor) {
		return;
	}
	MeasureBox(actor->localBox, m_fSizes + 2);
	if (actor->AIR_CanDuck()) {
		m_fSizes[2] *= HEADROOM;
	}
	MeasureBox(actor->AIR_CanDuck() ? actor->m_DuckedBox : actor->localBox, m_fSizes);
}

bool TActorSizeFilter::PassesNode(u16 height, u16 radius) const {
	static constexpr f32 DIAGONAL = 1.4142135f;
	return Passes(nd_drawpathnodes.Int(), height, f32(radius) * DIAGONAL);
}

bool TActorSizeFilter::PassesLink(const TNavLink& link) const {
	return Passes(nd_drawlinks.Int(), link.passableHeight, link.passableWidth);
}

// --- Links

static const char* GetDoorText(const TNavLink& link) {
	CEntity* door = g_pEM ? g_pEM->GetEntityAt(link.door) : nullptr;
	return !door || !IsDoorEntity(*door) ? "bad door" : door->IsLocked() ? "locked" : "unlocked";
}

static void DrawLinkTexts(const QVec3& from, const QVec3& to, const TNavLink& link, f32 height, IScreenText* text) {
	const auto along = [&](f32 share) { return from + (to - from) * share; };
	const i32 info = nd_drawlinksinfo.Int(), details = nd_drawlinktextinfo.Int();
	if (link.flags & NLF_DOOR) {
		DrawNavText(text, along(0.35f), YELLOW, GetDoorText(link));
	}
	if (info & 5) {
		const TText size = (info & 5) == 5 ? MakeText("%.0f:%.0f", f32(link.passableWidth), height)
		                                   : MakeText("%.0f", info & 1 ? f32(link.passableWidth) : height);
		DrawNavText(text, along(0.15f), YELLOW, size.text);
	}
	if (details == 1) {
		DrawNavText(text, along(0.4f) + QVec3{0, 200, 0}, WHITE, MakeText("[b:%d l:%d]", link.badCount, link.lockCount).text);
	} else if (details >= 2) {
		DrawNavText(text, along(0.4f) + QVec3{0, 200, 0}, WHITE,
		            MakeText("[b:%d l:%d] %s", link.badCount, link.lockCount, LinkFlagNames(link)).text);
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
	DrawNavLine(from, to, colour);
	DrawNavLine(neck + side * 4, to + side, colour);
	DrawNavLine(neck - side * 4, to - side, colour);

	const f32 height = f32(link.passableHeight) + heightOffset;
	DrawLinkTexts(from, to, link, height, text);
	if (nd_drawlinksinfo.Int() & 2) {
		const QVec3 half = side * (f32(link.passableWidth) / 2);
		DrawNavLine(from + half, to + half, colour);
		DrawNavLine(from - half, to - half, colour);
		DrawNavLine(from - half, from + half, colour);
		DrawNavLine(to - half, to + half, colour);
	}
	if (nd_drawlinksinfo.Int() & 8) {
		const QVec3 middle = (from + to) * 0.5f;
		DrawNavLine(middle, middle + QVec3{0, height, 0}, colour);
	}
}

// --- Nodes

static void DrawNodeSize(const TNavNode& node) {
	const QVec3 top = node.pos + QVec3{0, f32(node.height), 0};
	DrawNavLine(node.pos, top, GREEN);
	DrawNavLine(top, top + QVec3{50, 0, 50}, GREEN);
	const auto onCircle = [&](f32 degrees) {
		const f64 angle = degrees * RADIANS_PER_DEGREE;
		return node.pos + QVec3{f32(std::cos(angle)), 0, f32(std::sin(angle))} * node.radius;
	};
	const f32 step = std::max(nd_drawnoderadius.Float(), 2.0f);
	QVec3 last = onCircle(45);
	for (f32 turned = step; turned <= 360; turned += step) {
		const QVec3 next = onCircle(45 + turned);
		DrawNavLine(last, next, GREEN);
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
		DrawNavText(text, pos + QVec3{0, std::clamp(0.9f * height, 300.0f, 500.0f), 0}, GREEN,
		            MakeText("%.0f %.0f", f32(radius), f32(height)).text);
	}
	const u32 marked = flags & (nd_drawtelekineticflag ? 0xFFFF : ~u32(NNF_TELEKINETIC));
	static constexpr FlagColour COLOURS[] = {{NNF_DOOR | NNF_ACCURATE, GREEN}, {NNF_FLY, 0xFF0000FF}, {NNF_TELEKINETIC, 0xFFFF8040}};
	const i32 marker = g_pAIManager ? g_pAIManager->m_hMarkerNull : -1;
	DrawNavSprite(marker, pos, size, GetFlagColour(COLOURS, marked, colour));
	DrawNavText(text, pos + QVec3{0, 150, 0}, GREEN,
	            nd_drawroomradius ? MakeText("%d(%dm)", id, roomRadius).text : MakeText("%d", id).text);
}

// --- What nodes offer

i32 ChooseSaferTexture(const i32* saferTextures, u32 tacticFlags) {
	static constexpr struct {
		u32 flag;
		i32 texture;
	} KINDS[] = {{NTF_WALL_SAFER, 2}, {NTF_DUCK_SAFER, 0}, {NTF_LOW_SAFER, 1}, {NTF_RELOAD_SAFER, 3}};
	for (const auto& kind : KINDS) {
		if (tacticFlags & kind.flag) {
			return saferTextures[kind.texture];
		}
	}
	return -1;
}

void GetTacticFlagsText(u32 tacticFlags, char (&out)[256]) {
	static constexpr struct {
		u32 flag;
		const char* word;
	} WORDS[] = {
		{NTF_WALL_SAFER, " wallsafer_enable"},
		{NTF_DUCK_SAFER, " ducksafer_enable"},
		{NTF_LOW_SAFER, " lowsafer_enable"},
		{NTF_RELOAD_SAFER, " reloadsafer_enable"},
		{NTF_RIGHT, " right"},
		{NTF_LEFT, " left"},
		{NTF_DUCK, " duck"},
		{NTF_RANDOM_DUCK, " random_duck"},
		{NTF_SHOOT_ONLY, " shoot"},
		{NTF_GRENADE_ONLY, " grenade"},
		{NTF_HIDE, " hide"},
		{NTF_NOARMATTACK, " noarmattack"},
		{NTF_ANGLE_15, " angle_15"},
		{NTF_ANGLE_25, " angle_25"},
		{NTF_ANGLE_35, " angle_35"},
		{NTF_ANGLE_45, " angle_45"},
		{NTF_ANGLE_60, " angle_60"},
		{NTF_ANGLE_75, " angle_75"},
		{NTF_ANGLE_90, " angle_90"},
	};
	if (std::popcount(tacticFlags & NTF_ANGLES) > 1) {
		CopyText(out, "!!!!!!!!!!!!!!BREAK!!!!!!!!!!!");
		return;
	}
	size_t length = 0;
	out[0] = 0;
	for (const auto& row : WORDS) {
		if (tacticFlags & row.flag) {
			length += size_t(CopyText(out + length, sizeof out - length, row.word));
		}
	}
}

static void DrawCamperPlace(const QVec3& node, const TNodeFileTactic& tactic) {
	const QVec3 eye = node + QVec3{0, tactic.flags & NTF_CAMPER_LOW ? 400.0f : 900.0f, 0};
	DrawNavLine(eye, eye + tactic.dir * tactic.distance, YELLOW);
	DrawNavLine(eye, node, 0xFFC8C800);
}

static void DrawSafer(const QVec3& node, const TNodeFileTactic& tactic, f32 height, i32 texture, u32 stemColour) {
	const QVec3 sign = node + QVec3{0, height, 0};
	DrawNavLine(node, node + tactic.dir * 1000, TacticDebugColor(tactic.flags));
	DrawNavLine(node, sign, stemColour);
	DrawNavSprite(texture, sign, 200);
	if (nd_saferflags) {
		char names[256];
		GetTacticFlagsText(tactic.flags, names);
		DrawNavText(nullptr, sign + QVec3{200, 0, 0}, WHITE, names);
	}
	const QVec3 left = QVec3{-tactic.dir.z, 0, tactic.dir.x} * tactic.distance;
	if (tactic.flags & NTF_LEFT) {
		DrawNavLine(node, node + left, RED);
	}
	if (tactic.flags & NTF_RIGHT) {
		DrawNavLine(node, node - left, RED);
	}
}

void DrawTactics(const TNodeFileRecord& node, const i32* saferTextures, u32 stemColour) {
	for (i32 slot = 0; slot < MAX_NODE_TACTICS; slot++) {
		const TNodeFileTactic& tactic = node.tactics[slot];
		if (nd_drawcamper && (node.flags & NNF_CAMPER) && (tactic.flags & NTF_CAMPER)) {
			DrawCamperPlace(node.pos, tactic);
		}
		if (nd_drawsafers && (node.flags & NNF_COVER) && (tactic.flags & NTF_SAFERS)) {
			const i32 texture = ChooseSaferTexture(saferTextures, tactic.flags);
			DrawSafer(node.pos, tactic, 300 + 200 * f32(slot), texture, stemColour);
		}
	}
}

void DrawWallDirection(const TNodeFileRecord& node) {
	static constexpr i32 NONE = 255;
	if (nd_drawwallpitch && node.wallDir != NONE) {
		const QVec3 start = node.pos + QVec3{0, 400, 0};
		DrawNavLine(start, start + AngleForward({0, f32(node.wallDir) * 180 / 127, 0}) * 600, RED);
	}
}
