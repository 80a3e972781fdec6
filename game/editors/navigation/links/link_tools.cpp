#include "game/editors/navigation/links/link_tools.h"

#include "engine/math/angles.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/bits.h"
#include "game/editors/navigation/links/passage.h"
#include "game/editors/navigation/node_editor.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

void SetPassage(TEditLink& link, f32 width, f32 height) {
	const i32 widest = nd_linkforcewidth.Int();
	link.passableWidth = ToSize(width);
	if (widest >= 0 && widest < link.passableWidth) {
		link.passableWidth = u16(widest);
	}
	link.passableHeight = ToSize(height);
}

void UpdateLinkDoor(TEditLink& link, TEditNode& from, TEditNode& to) {
	static constexpr f32 WHOLE_WAY = 0.99999f;
	const TraceResult trace = DoorTraceNodes(from.pos, to.pos);
	const CEntity* door = trace.fraction <= WHOLE_WAY ? g_pEM->GetEntityAt(trace.entity) : nullptr;
	if (door && IsDoorEntity(*door)) {
		link.flags |= NLF_DOOR;
		link.door = u16(trace.entity);
		from.flags |= NNF_DOOR;
		to.flags |= NNF_DOOR;
	} else {
		link.flags &= u16(~NLF_DOOR);
		link.door = NO_ENTITY;
	}
}

void WriteLink(TEditNode& from, TEditNode& to, f32 width, f32 height, u16 linkFlags) {
	TEditLink* link = from.FindLink(to);
	if (!link) {
		link = from.AddLink();
	}
	if (!link) {
		return;
	}
	link->target = i16(to.id);
	link->length = Distance(from.pos, to.pos);
	link->flags = linkFlags | NLF_ALL;
	SetPassage(*link, width, height);
	UpdateLinkDoor(*link, from, to);
}

void SetMeasuredLink(TEditNode& from, TEditNode& to, u16 linkFlags) {
	f32 height, width;
	MeasureLinkWithEmulate(from, to, height, width);
	WriteLink(from, to, width, height, linkFlags);
}

TEditLink* InsertLinkByLength(TEditNode& node, f32 length) {
	if (!node.linkHead || length < node.linkHead->length) {
		return node.AddLink();
	}
	TEditLink* shorter = node.linkTail;
	if (length < shorter->length) {
		shorter = node.linkHead;
		while (shorter->next->length < length) {
			shorter = shorter->next;
		}
	}
	return node.InsertLinkAfter(*shorter);
}

bool IsOutOfOrder(const TEditLink& link) {
	return (link.prev && link.length < link.prev->length) || (link.next && link.length > link.next->length);
}

TEditLink* NextLinkElsewhere(const TEditLink& link) {
	TEditLink* next = link.next;
	while (next && next->target == link.target) {
		next = next->next;
	}
	return next;
}

void SetUneven(TEditLink& link, bool isUneven) {
	SetBits(link.flags, NLF_DIFF, isUneven);
}

bool TestClimbLink(const TEditNode& from, const TEditNode& to) {
	static constexpr f32 FACING = -0.9396926f; // cosine of 160 degrees
	if (to.pos.y < from.pos.y + std::max(nd_linkslopingheight.Float(), 0.0f)) {
		return true;
	}
	const QVec3 way = Horizontal(to.pos - from.pos);
	const TraceResult trace = NavTrace(from.pos, from.pos + way, {}, 0);
	if (trace.startSolid) {
		CNodeEditor::Log("Link from %d to %d start solid - link rejected", from.id, to.id);
		return false;
	}
	if (trace.fraction == 1) {
		return true;
	}
	const f32 cosine = Dot(trace.normal, Normalized(way));
	if (cosine > FACING) {
		return true;
	}
	CNodeEditor::Log("Link from %d to %d angle %f - link rejected", from.id, to.id,
	                 std::acos(std::max(cosine, -1.0f)) * DEGREES_PER_RADIAN);
	return false;
}
