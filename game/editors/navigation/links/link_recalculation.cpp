// Updates links after nodes, the level or its doors have changed.
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "game/editors/navigation/links/link_tools.h"
#include "game/editors/navigation/links/passage.h"
#include "game/editors/navigation/node_editor.h"

// Made by hand for movements that can't be tested automatically.
static constexpr u16 SPECIAL_LINKS = NLF_JUMP | NLF_COOL | NLF_FAKE | NLF_CLIMB;

static void ReportProgress(i32 count, const char* words) {
	if (count % 100 == 0) {
		gm->DPrintf("Progress: %d nodes %s", count, words);
	}
}

// Tests a link again. False when it must be deleted.
static bool RenewPassage(const TEditNode& node, const TEditNode& target, TEditLink& link, bool isDeleting, CGroundPoints& ground) {
	const bool isRemovable = isDeleting && (link.flags & NLF_AUTO);
	const bool isFree = IsWayOpen(node, target, ground.sizes);
	const GroundProfile profile = isFree ? LinkDifferenceTest(ground.Find(node), ground.Find(target), ground.sizes.probe) : GP_SMOOTH;
	if (isRemovable && (!isFree || profile == GP_REJECTED)) {
		gm->DPrintf("  Link from %d to %d deleted fast test (width %.0f, height %.0f)", node.id, target.id, f32(link.passableWidth),
		            f32(link.passableHeight));
		return false;
	}
	f32 height, width;
	MeasureLinkWithEmulate(node, target, height, width);
	if (isRemovable && (width < ground.sizes.width || height < ground.sizes.height)) {
		gm->DPrintf("  Link from %d to %d deleted (width %.0f, height %.0f)", node.id, target.id, width, height);
		return false;
	}
	if (profile != GP_REJECTED) {
		SetUneven(link, profile == GP_UNEVEN);
	}
	SetPassage(link, width, height);
	return true;
}

void CNodeEditor::RecalcNodeLinks(TEditNode& node, bool full, bool isDeleting, CGroundPoints& ground) {
	for (TEditLink *link = node.linkHead, *next; link; link = next) {
		next = link->next;
		TEditNode* target = GetNode(link->target);
		if (!target) {
			continue;
		}
		Log("%s", "");
		Log("Recalc link from %d to %d", node.id, target->id);
		link->length = Distance(node.pos, target->pos);
		if (full && !(link->flags & SPECIAL_LINKS) && !RenewPassage(node, *target, *link, isDeleting, ground)) {
			node.RemoveLink(link);
		} else {
			UpdateLinkDoor(*link, node, *target);
		}
	}
	CalcWallDirection(node);
}

void CNodeEditor::RecalcLinks(bool full, bool isDeleting) {
	CGroundPoints ground;
	i32 count = 0;
	for (i32 id : nodes) {
		if (nodes[id].isSelected) {
			RecalcNodeLinks(nodes[id], full, isDeleting, ground);
			ReportProgress(++count, "recalced");
		}
	}
}

void CNodeEditor::RecalcDoorLinks() {
	i32 count = 0;
	for (i32 id : nodes) {
		for (TEditLink* link = nodes[id].linkHead; link; link = link->next) {
			if (TEditNode* target = GetNode(link->target)) {
				UpdateLinkDoor(*link, nodes[id], *target);
			}
		}
		ReportProgress(++count, "recalced for door");
	}
}

void CNodeEditor::FilterAirLinks() {
	CGroundPoints ground;
	for (i32 id : nodes) {
		TEditNode& node = nodes[id];
		for (TEditLink *link = node.linkHead, *next; link; link = next) {
			next = link->next;
			TEditNode* target = GetNode(link->target);
			if (!target) {
				node.RemoveLink(link);
				continue;
			}
			const GroundProfile profile = LinkDifferenceTest(ground.Find(node), ground.Find(*target), ground.sizes.probe);
			if (profile == GP_REJECTED) {
				next = NextLinkElsewhere(*link);
				node.DeleteLink(*target);
				target->DeleteLink(node);
			} else {
				SetUneven(*link, profile == GP_UNEVEN);
			}
		}
	}
}

// --- The direction of a node's wall: the middle of the widest gap between its links

static constexpr i32 SECTORS = 32;

static f32 PositiveDegrees(f32 angle) {
	static constexpr f32 NEARLY_NOTHING = 0.0001f;
	angle = std::fmod(angle, 360.0f);
	return angle < -NEARLY_NOTHING ? angle + 360 : angle < NEARLY_NOTHING ? 0 : angle;
}

void CNodeEditor::CalcWallDirection(TEditNode& node) {
	static constexpr i32 SMALLEST_GAP = 12;
	static constexpr f32 SECTOR = 360.0f / SECTORS;
	u32 taken = 0;
	for (const TEditLink* link = node.linkHead; link; link = link->next) {
		if (const TEditNode* target = GetNode(link->target)) {
			const QVec3 way = target->pos - node.pos;
			const f32 angle = PositiveDegrees(-std::atan2(way.z, way.x) * f32(DEGREES_PER_RADIAN));
			taken |= 1u << (i32(angle / SECTOR) % SECTORS);
		}
	}
	node.wallDir = 255;
	// Goes round twice, because a gap may include the first sector.
	i32 widest = SMALLEST_GAP - 1, gap = 0;
	for (i32 i = 0; i <= 2 * SECTORS; i++) {
		if (!(taken >> (i % SECTORS) & 1)) {
			gap++;
			continue;
		}
		if (gap > widest) {
			widest = gap;
			const f32 middle = PositiveDegrees((f32(i % SECTORS) - f32(gap) / 2) * SECTOR);
			node.wallDir = u8(middle * 254 / 360);
		}
		gap = 0;
	}
}
