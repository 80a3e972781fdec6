// How much creatures see of one another.
//
// A body has up to eight points (VISIBILITY_POINTS), each with a weight. A small box is swept from the eye to each point
// that is switched on. Points that it reaches count as seen.
#include <algorithm>

#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/skip_bits.h"
#include "game/core/ai_timer.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"

static constexpr i32 POINTS = i32(std::size(VISIBILITY_POINTS)) - 1;
static constexpr BBox SIGHT = {{-20, -20, -20}, {20, 20, 20}};

void CMonster::NextTargetPoint(i32* iterator) {
	i32 next = *iterator + 1;
	while (next < POINTS && !(m_dwVisibilityPoints & VISIBILITY_POINTS[next].dwMask)) {
		next++;
	}
	*iterator = next < POINTS ? next : -1;
}

// All points lie inside the box, so that shots at them hit.
void CMonster::GetOrigin(QVec3& out, i32 point) {
	static constexpr f32 LOW = 150;
	const BBox& box = *GetLocalBox();
	const f32 height = box.max.y - box.min.y;
	out = origin;
	if (height < LOW) {
		out.y += std::fabs(height) * 0.5f;
		return;
	}
	const f32 unit = height * 0.9f / 6;
	switch (point) {
	case BP_HEAD: out.y += height * 0.95f; return;
	case BP_TORSO: out.y += unit * 3.5f; return;
	case BP_LEFT_HAND:
	case BP_RIGHT_HAND: out.y += unit * 4.7f; break;
	case BP_LEFT_LEG:
	case BP_RIGHT_LEG: out.y += unit; break;
	default: return;
	}
	const QVec3 aside = AngleSideVector(angles) * (0.45f * std::min(box.max.x - box.min.x, box.max.z - box.min.z));
	out += point == BP_LEFT_HAND || point == BP_LEFT_LEG ? aside : -aside;
}

// A player can't tell his companions who shoots at him. In a narrow lane his body would hide that enemy from the one behind him.
static const CEntity* GetFoughtPlayer(CEntity* target) {
	CMonster* creature = target ? target->GetMonster() : nullptr;
	const CEntity* enemy = creature ? creature->AIR_GetEnemyPtr() : nullptr;
	return enemy && enemy->m_dwType == ET_PLAYER ? enemy : nullptr;
}

void CMonster::TraceSight(TraceResult& result, const QVec3& start, const QVec3& end, CEntity* goal) {
	g_nAITraces++;
	TraceRequest request{&result, &start, &end, &SIGHT, LETS_SIGHT_PASS};
	request.filter.ignored = this;
	request.filter.alsoIgnored = GetFoughtPlayer(goal);
	request.filter.skipAroundStart = true; // friends may stand inside one another, but must still see walls
	request.goal = goal;
	SweepTraceOverlap(request);
}

// Whether this thing alone keeps the viewer from seeing that point of the target.
static bool IsHiddenBehind(const CEntity& cover, CEntity& target, const CMonster& viewer, const QVec3& eye, const QVec3& point) {
	TraceResult hit{};
	TraceRequest request{&hit, &eye, &point, &SIGHT, LETS_SIGHT_PASS};
	request.filter.ignored = &viewer;
	request.filter.skipAroundStart = true;
	request.filter.only = &cover;
	NavTraceBox(request);
	// Of two that stand in the same place, either may be hit.
	const BBox wider = {SIGHT.min * 2, SIGHT.max * 2};
	return hit.fraction < 1 && !BBoxOverlaps(*target.GetWorldBoxCached(), BBoxSweep(eye, hit.end, wider));
}

f32 CMonster::EvaluateVisibility(CEntity* target, TVisibilityResult& result) {
	static constexpr u32 NEAR_POINT = 0x4, ALL_NEAR_EYE = 0x8, TORSO_TOO = 0x80;
	const QVec3 eye = GetEyePosition();
	result.dwVisible = 0;
	result.dwFlags = ALL_NEAR_EYE;
	result.vFarthestBlock = eye;
	result.vNearestBlock = target->origin;
	f32 nearest = 1e30f, farthest = 0;
	i32 total = 0, seen = 0;
	// What hides one point often hides the next one, too, and still does so in the next frame.
	static TEntityRef s_LastCovers[MAX_ENTITIES + 1];
	TEntityRef& lastCover = s_LastCovers[dwNumber];
	CEntity* cover = result.bWantsBlocks ? nullptr : lastCover.Get();
	if (cover == target || cover == GetFoughtPlayer(target)) {
		cover = nullptr;
	}
	for (i32 i = -1; target->NextTargetPoint(&i), i >= 0 && i < POINTS;) {
		const TVisibilityPoint& point = VISIBILITY_POINTS[i];
		if (point.nId == BP_SCARE) {
			continue;
		}
		total += point.nWeight;
		QVec3 place;
		target->GetOrigin(place, point.nId);
		if (cover && IsHiddenBehind(*cover, *target, *this, eye, place)) {
			continue;
		}
		TraceResult hit{};
		TraceSight(hit, eye, place, result.bWantsBlocks ? nullptr : target);
		if ((!hit.allSolid && hit.fraction >= 1) || hit.entity == target->dwNumber) {
			result.dwFlags &= ~ALL_NEAR_EYE;
			seen += point.nWeight;
			result.dwVisible |= point.dwMask | (point.nId == BP_TORSO ? TORSO_TOO : 0);
			continue;
		}
		cover = result.bWantsBlocks ? nullptr : g_pEM->GetEntityAt(hit.entity);
		const QVec3 block = hit.allSolid ? eye : hit.end;
		const f32 distance = VectorLengthSquared(eye - block);
		if (distance > farthest) {
			farthest = distance;
			result.vFarthestBlock = block;
		}
		if (distance < nearest) {
			nearest = distance;
			result.vNearestBlock = block;
		}
		if (VectorLengthSquared(place - block) < result.fNearRadius * result.fNearRadius) {
			result.dwFlags |= NEAR_POINT;
		}
		if (distance > result.fFarRadius * result.fFarRadius) {
			result.dwFlags &= ~ALL_NEAR_EYE;
		}
	}
	if (!result.bWantsBlocks) {
		lastCover = TEntityRef(cover);
	}
	return total > 0 ? f32(seen) / f32(total) * 100 : 0;
}

// Only AI creatures have such information.
i32 CMonster::GetSeenEntityInfo(CEntity* target, i32& visible, i32& flags) {
	visible = flags = 0;
	return 0;
}
