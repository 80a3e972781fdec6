#include "game/ai/navigation/graph/node_records.h"

#include <algorithm>
#include <cmath>

#include "engine/math/vector.h"
#include "game/ai/navigation/graph/node_file_records.h"
#include "game/ai/navigation/graph/tactic_flags.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/ai_timer.h"

void TNavLink::Reset() {
	flags = u16((flags & ~NLF_LOCKED) | NLF_ALL);
	lockCount = 0;
	badCount = 1;
}

void TNavTactic::ValidateFlags() {
	for (const TTacticRule& rule : TACTIC_RULES) {
		if (flags & rule.flag) {
			flags &= ~rule.excluded;
		}
	}
	const u32 angles = flags & NTF_ANGLES;
	const u32 smallest = angles & -angles;
	flags = (flags & ~NTF_ANGLES) | smallest;
}

const TNavLink* TNavNode::FindLink(i32 targetId) const {
	const TNavLink* end = links + linkCount;
	const TNavLink* link =
		std::find_if(static_cast<const TNavLink*>(links), end, [targetId](const TNavLink& link) { return link.target == targetId; });
	return link == end ? nullptr : link;
}

bool TNavNode::IsInRadius(const QVec3& point, f32 distance) const {
	return Distance(pos, point) <= distance;
}

f32 TNavNode::LoadFromFile(const TNodeFileRecord& record, const BBox* box) {
	id = i16(record.id);
	flags = record.flags;
	wallDir = record.wallDir;
	roomRadius = record.roomRadius;
	pos = record.pos;
	tacticCount = u8(record.tacticCount);
	linkCount = u8(record.linkCount);
	radius = record.radius;
	height = record.height;
	if (!box || (flags & NNF_AIR)) {
		return 0;
	}
	const TraceResult ground = TraceGround(pos, *box);
	if (ground.startSolid) {
		return 0;
	}
	const f32 above = std::floor(pos.y - ground.end.y);
	height = u16(std::clamp(f32(height) + above, 0.0f, 65535.0f));
	return above;
}

void TNodeFileRecord::SetTactics(const TNavNode& node) {
	tacticCount = std::min<i32>(node.tacticCount, MAX_NODE_TACTICS);
	for (i32 i = 0; i < MAX_NODE_TACTICS; i++) {
		tactics[i] = {};
		if (i < tacticCount) {
			tactics[i] = {node.tactics[i].dir, node.tactics[i].distance, node.tactics[i].flags};
		}
	}
}

void TNodeState::SetOccupant(i32 entity, f32 duration) {
	if (flags & NSF_UNPASSABLE) {
		return;
	}
	if (owner == entity || owner == NO_ENTITY || g_fAITime > until) {
		owner = i16(entity);
		until = g_fAITime + duration;
	}
}

void TNodeState::SetUnPassable(f32 duration, i32 entity) {
	if (lockCount || ((flags & NSF_UNPASSABLE) && g_fAITime < until && owner != entity)) {
		return;
	}
	flags |= NSF_UNPASSABLE;
	owner = i16(entity);
	until = g_fAITime + duration;
}

void TNodeState::Open() {
	if (lockCount == 0 && owner == NO_ENTITY) {
		flags &= ~NSF_UNPASSABLE;
	}
}

void TNodeState::Lock() {
	if (lockCount < 255) {
		flags |= NSF_UNPASSABLE;
		lockCount++;
	}
}

// Saving the nodes sets all counters to 0 while lockers still hold their locks.
void TNodeState::Unlock() {
	if (lockCount && --lockCount == 0) {
		flags &= ~NSF_UNPASSABLE;
	}
}

bool TNodeState::TakeDrawn() {
	const bool drawn = flags & NSF_DRAWN;
	flags &= ~NSF_DRAWN;
	return drawn;
}
