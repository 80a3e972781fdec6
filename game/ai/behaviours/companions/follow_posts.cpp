// Where he shoots from when there is no room beside his leader.
#include <algorithm>
#include <cmath>

#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/companions/follow.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/finding_criteria.h"
#include "game/ai/navigation/search/open_list.h"
#include "game/core/ai_timer.h"

static constexpr f32 POST_WAY = 6000; // from his leader

// The leaf of an open door is in the way, too: behind it he would stand idle for the whole fight.
bool CTAIBFollow::CanShoot(const QVec3& from, const QVec3& enemy) {
	static constexpr QVec3 GUN = {0, 1450, 0};
	return TStrafeMovement::IsLineFree(nullptr, from + GUN, enemy + CHEST);
}

// Whether no other companion stands before his gun.
bool CTAIBFollow::IsLineFree(const QVec3& from, const QVec3& enemy, f32 width) const {
	static constexpr f32 BEYOND = 4000; // where misses fly
	const QVec3 end = enemy + Normalized(enemy - from) * BEYOND;
	for (i32 slot : g_pAIManager->m_Monsters) {
		const CMonster* monster = g_pAIManager->m_Monsters[slot];
		if (HasCompanion(*monster) && PointSegmentDistance(monster->origin, from, end) < width) {
			return false;
		}
	}
	return true;
}

bool CTAIBFollow::IsPost(const CEntity& leader, const QVec3& place, const QVec3& enemy) const {
	const f32 width = 800 + GetGirth(leader);
	return Distance(place, leader.origin) <= POST_WAY && PointSegmentDistance(place, leader.origin, enemy) >= width &&
	       PointSegmentDistance(leader.origin, place, enemy) >= width && IsLineFree(place, enemy) && CanShoot(place, enemy) &&
	       !IsTaken(place);
}

// The nearest place to his leader from which he can shoot, rather not ahead of his leader: a node or a step aside from it, since before a door
// there may be only one, right in his leader's line; or beyond the companion at his leader's side. His leader's own height keeps him off other
// storeys.
bool CTAIBFollow::FindPost(const CEntity& leader, bool isAlone, const QVec3& enemy) {
	static constexpr f32 WAY = 9000, LEVEL = 250, ASIDE = 1000, FARTHEST = 18000, NARROW = 4000;
	const QVec3 ahead = Normalized(enemy - leader.origin), side = Normalized(QVec3{-ahead.z, 0, ahead.x});
	f32 least = FARTHEST;
	const auto isSafe = [&](const QVec3& place) { // nobody fires a submachine gun past a friend less than a metre aside
		static constexpr f32 WIDTH = 1050;
		return IsLineFree(place, enemy, WIDTH) && PointSegmentDistance(leader.origin, place, enemy) >= WIDTH;
	};
	const auto hasView = [&](const QVec3& place) { // also when he stops a little beside it
		static constexpr f32 BESIDE = 400;
		return CanShoot(place + side * BESIDE, enemy) && CanShoot(place - side * BESIDE, enemy);
	};
	const auto consider = [&](const QVec3& ground, const QVec3& place) {
		const QVec3 way = place - leader.origin;
		const f32 company =
			isAlone ? 0 : Distance(place, m_pActor->origin) + (isSafe(place) ? 0 : NARROW); // or they'd cross each other's way
		f32 cost = VectorLength(way) + std::max(0.0f, Dot(way, ahead)) + company;
		if (cost < least && std::fabs(way.y) < LEVEL && IsPost(leader, place, enemy) && !IsCutOff(ground, place) && !IsInTheAir(place)) {
			cost += hasView(place) ? 0 : NARROW;
			if (cost < least) {
				m_vPost = place;
				least = cost;
			}
		}
	};
	for (f32 row : {GetDistanceFrom(leader) + ASIDE, -GetDistanceFrom(leader) - ASIDE}) {
		consider(leader.origin, leader.origin + side * row);
	}
	TNavNode* const start = m_Leader.Get()->GetFrameNode();
	const COpenListUse use;
	g_pGroundNodes->FloodRadius(start, WAY, 0);
	for (const TNavNode* node = start; node; node = g_pGroundNodes->FloodRadiusNext(WAY, 0)) {
		const QVec3 ground = node->pos - QVec3{0, nd_nodeupperdist.Float(), 0};
		for (f32 step : {0.0f, ASIDE, -ASIDE}) {
			consider(ground, ground + side * step);
		}
	}
	return least < FARTHEST;
}

// Who fights from a doorway has only walls beside him, and the third companion has the others before his gun. Then he takes a post near his
// leader, perhaps past him and out, while it serves.
void CTAIBFollow::ChoosePost(const CEntity& leader, bool hasRoom, bool isAlone, const QVec3& enemy) {
	static constexpr f32 PATIENCE = 2; // enemies also vanish for a moment
	if (m_bPosted ? IsPost(leader, m_vPost, enemy) : hasRoom) {
		m_fServedTime = g_fAITime;
	} else if (g_fAITime - m_fServedTime > PATIENCE) {
		m_fServedTime = g_fAITime;
		m_bPosted = !hasRoom && CanShoot(leader.origin, enemy) && FindPost(leader, isAlone, enemy);
	}
}
