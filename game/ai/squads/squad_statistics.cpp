// How friends and enemies stand to each other. Several times a second a squad measures each friend against each enemy;
// for every member it keeps the average and the extremes, and forgets enemies without news.
#include <cmath>
#include <limits>
#include <numbers>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/brain/brain_records.h"
#include "game/ai/navigation/search/tactic_angle.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/core/way_distance.h"

namespace {
// The values of one member in relation to all of the other side. For equal extremes the earlier slot counts.
template <class Value>
struct TSpread {
	void Add(i32 slot, Value value) {
		sum += value;
		if (value > max) {
			max = value;
			maxSlot = slot;
		}
		if (value < min) {
			min = value;
			minSlot = slot;
		}
	}
	void Store(i32 count, Value& average, Value& highest, Value& lowest) const {
		average = Value(f32(sum) * (1.0f / f32(count)));
		highest = max;
		lowest = min;
	}
	void StoreSlots(i32& highest, i32& lowest) const {
		highest = maxSlot;
		lowest = minSlot;
	}

	Value sum = 0;
	Value max = std::numeric_limits<Value>::lowest();
	Value min = std::numeric_limits<Value>::max();
	i32 maxSlot = -1;
	i32 minSlot = -1;
};
} // namespace

// How well the node's safers cover, or 0 away from cover. The cosine is that between a tactic's direction and the one
// to be covered.
template <class GetCosine>
static i32 GetCoverAt(const TNavNode* node, GetCosine getCosine) {
	i32 score = 0;
	for (i32 i = 0; node && (node->flags & NNF_COVER) && score <= 0 && i < node->tacticCount; i++) {
		const TNavTactic& tactic = node->tactics[i];
		if (tactic.flags & NTF_SAFERS) {
			score = IsInTacticAngle(getCosine(tactic.dir), tactic.flags);
		}
	}
	return score;
}

// --- Enemies

bool CTAIMaster::IsEnemyForgotten(const CTAIEnemy& enemy) const {
	if (enemy.m_nState == AES_NOT_VALID) {
		return true;
	}
	const f32 factor = m_pTemplate && enemy.m_nState <= AES_TRUE ? m_pTemplate->enemyMemoryFactors[AES_TRUE - enemy.m_nState] : 1;
	return enemy.m_fLastSeen + m_fMemoryTime * factor < g_fAITime;
}

// The longer nobody has seen the enemy, the less it is believed to see.
static f32 FadeView(f32 view, f32 timeUnseen) {
	static constexpr f32 LEAST_LOSS = 0.075f, LOSS_SPREAD = 0.05f; // a second
	if (timeUnseen <= 0) {
		return view;
	}
	return std::max(view - view * timeUnseen * (LEAST_LOSS + LOSS_SPREAD * RandomShare()), 0.0f);
}

void CTAIMaster::RefreshEnemyViews(CTAIEnemy& enemy) {
	static constexpr f32 PERIOD = 1;
	if (g_fAITime <= enemy.m_fEVisTime + PERIOD) {
		return;
	}
	enemy.m_fEVisTime = g_fAITime + PERIOD + RandomShare();
	CMonster* creature = enemy.GetCreature();
	for (i32 slot : m_Friends) {
		const i32 seen = creature ? m_Friends[slot].m_pActor->AIT_EvalVisibility(creature) : 0;
		u8& view = enemy.m_EVis[slot];
		view = u8(FadeView(seen >= 1 ? f32(seen) : view, g_fAITime - enemy.m_fLastSeen));
	}
}

// 100 when the enemy looks straight along the direction to the friend, and 0 when it looks away.
static u8 GetOrientation(const QVec3& forward, const QVec3& toEnemy) {
	static constexpr f32 STRAIGHT = 0.99999f, PERCENT = 100 / std::numbers::pi_v<f32>;
	const f32 cosine = Dot(forward, toEnemy);
	if (cosine < -STRAIGHT) {
		return 100;
	}
	return cosine > STRAIGHT ? u8(0) : u8(std::acos(cosine) * PERCENT);
}

static u8 GetMoveDirection(const QVec3& velocity, const QVec3& toEnemy) {
	static constexpr f32 STANDING = 0.00001f;
	const f32 speed = VectorLength(velocity);
	return speed > STANDING ? u8((Dot(velocity, toEnemy) / speed + 1) * 50) : u8(0);
}

void CTAIMaster::UpdateEnemyStats() {
	static constexpr f32 SAME_PLACE = 0.000001f;
	const bool forgetsAll = m_dwMasterFlags & MSF_FORGETENEMIES;
	m_dwMasterFlags &= ~MSF_FORGETENEMIES;
	f32 distances = 0;
	const i32 friendCount = m_Friends.GetCount();
	for (i32 slot : m_Enemies) {
		CTAIEnemy& enemy = m_Enemies[slot];
		if (forgetsAll || IsEnemyForgotten(enemy)) {
			DeleteEnemy(slot);
			continue;
		}
		RefreshEnemyViews(enemy);
		const QVec3 forward = AngleForward(enemy.m_ViewAngles);
		TSpread<f32> distance;
		TSpread<i32> view, cover, direction;
		for (i32 friendSlot : m_Friends) {
			CTAIFriend& member = m_Friends[friendSlot];
			const CActor& actor = *member.m_pActor;
			CTAIFriend::TFVis& friendView = member.m_FVis[slot];
			if (g_fAITime > friendView.until) {
				friendView.value = 0;
			}
			view.Add(friendSlot, friendView.value);
			const QVec3 way = enemy.m_vPos - actor.origin;
			const f32 length = VectorLength(way);
			const QVec3 toEnemy = length > SAME_PLACE ? way * (1 / length) : QVec3();
			m_PairOrientation[friendSlot][slot] = GetOrientation(forward, toEnemy);
			m_PairDir[friendSlot][slot] = GetMoveDirection(enemy.m_vVelocity, toEnemy);
			m_PairDist[friendSlot][slot] = GetWayDistance(enemy.m_vPos, enemy.m_nRoom, actor.origin, actor.room);
			enemy.m_ECover[friendSlot] = u8(GetCoverAt(enemy.m_pNode, [&](const QVec3& dir) { return -Dot(toEnemy, dir); }));
			direction.Add(friendSlot, m_PairDir[friendSlot][slot]);
			distance.Add(friendSlot, m_PairDist[friendSlot][slot]);
			cover.Add(friendSlot, enemy.m_ECover[friendSlot]);
		}
		distances += distance.sum;
		distance.Store(friendCount, enemy.m_fAvgDist, enemy.m_fMaxDist, enemy.m_fMinDist);
		view.Store(friendCount, enemy.m_nAvgFVis, enemy.m_nMaxFVis, enemy.m_nMinFVis);
		cover.Store(friendCount, enemy.m_nAvgECover, enemy.m_nMaxECover, enemy.m_nMinECover);
		direction.Store(friendCount, enemy.m_nAvgDir, enemy.m_nMaxDir, enemy.m_nMinDir);
	}
	const i32 pairs = m_Enemies.GetCount() * friendCount;
	m_fAvgPairDist = pairs < 1 ? 0 : distances * (1.0f / f32(pairs));
}

// --- Friends

static void ClearStats(CTAIFriend& member) {
	member.m_fAvgDist = member.m_fMaxDist = member.m_fMinDist = 0;
	member.m_nAvgEVis = member.m_nMaxEVis = member.m_nMinEVis = 0;
	member.m_nAvgFCover = member.m_nMaxFCover = member.m_nMinFCover = 0;
	member.m_nAvgDir = member.m_nMaxDir = member.m_nMinDir = 0;
	member.m_nMinDistEnemy = member.m_nMaxDistEnemy = -1;
	member.m_nMaxEVisEnemy = member.m_nMinEVisEnemy = -1;
	member.m_nMaxFCoverEnemy = member.m_nMinFCoverEnemy = -1;
	member.m_nMaxDirEnemy = member.m_nMinDirEnemy = -1;
}

static void MeasureFriend(const CTAIMaster& master, i32 friendSlot, CTAIFriend& member) {
	static constexpr f32 ON_THE_SPOT = 0.0001f;
	const QVec3& origin = member.m_pActor->origin;
	const TNavNode* node = member.m_pActor->GetFrameNode();
	TSpread<f32> distance;
	TSpread<i32> view, cover, direction;
	for (i32 slot : master.m_Enemies) {
		const CTAIEnemy& enemy = master.m_Enemies[slot];
		const f32 length = master.m_PairDist[friendSlot][slot];
		member.m_FCover[slot] =
			u8(GetCoverAt(node, [&](const QVec3& dir) { return length >= ON_THE_SPOT ? Dot(enemy.m_vPos - origin, dir) / length : 0; }));
		distance.Add(slot, length);
		view.Add(slot, enemy.m_EVis[friendSlot]);
		cover.Add(slot, member.m_FCover[slot]);
		direction.Add(slot, master.m_PairDir[friendSlot][slot]);
	}
	const i32 count = master.m_Enemies.GetCount();
	distance.Store(count, member.m_fAvgDist, member.m_fMaxDist, member.m_fMinDist);
	distance.StoreSlots(member.m_nMaxDistEnemy, member.m_nMinDistEnemy);
	view.Store(count, member.m_nAvgEVis, member.m_nMaxEVis, member.m_nMinEVis);
	view.StoreSlots(member.m_nMaxEVisEnemy, member.m_nMinEVisEnemy);
	cover.Store(count, member.m_nAvgFCover, member.m_nMaxFCover, member.m_nMinFCover);
	cover.StoreSlots(member.m_nMaxFCoverEnemy, member.m_nMinFCoverEnemy);
	direction.Store(count, member.m_nAvgDir, member.m_nMaxDir, member.m_nMinDir);
	direction.StoreSlots(member.m_nMaxDirEnemy, member.m_nMinDirEnemy);
}

// When every friend has been idle for long enough, the squad may sleep.
void CTAIMaster::UpdateFriendStats() {
	i32 idle = 0;
	for (i32 slot : m_Friends) {
		CTAIFriend& member = m_Friends[slot];
		const CActor& actor = *member.m_pActor;
		idle += (actor.m_dwActorState & AISS_SLEEPCANDIDATE) && actor.m_fSleepCandidateTime < g_fAITime;
		if (m_Enemies.GetCount() > 0) {
			MeasureFriend(*this, slot, member);
		} else {
			ClearStats(member);
		}
	}
	if (idle == m_Friends.GetCount()) {
		const bool maySleep = !m_pTemplate || (m_pTemplate->flags & TAITemplate::MaySleep);
		m_dwMasterFlags |= maySleep ? MSF_SLEEPOK : MSF_SLEEPFORCED;
	}
}
