// Where he stands while he or his leader fights: the nearest place from which he can shoot, and where he is in nobody's way.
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
#include "game/core/parties.h"
#include "game/physics/shadows/monster_shadow.h"

static constexpr f32 CLEAR = 1050; // of a line of fire: nobody fires a submachine gun past a friend less than a metre aside
static constexpr f32 MARGIN = 100; // which a new place has besides

// Whether who stands at the place is in the way of that gun. Abreast of it he isn't, even if it is a machine gun.
static bool IsBefore(const QVec3& gun, const QVec3& place, const QVec3& enemy, f32 width, f32 cosine = 0.34f) {
	const QVec3 way = Horizontal(place - gun), line = Normalized(Horizontal(enemy - gun));
	const f32 along = Dot(way, line);
	return along > VectorLength(way) * cosine && VectorLength(way - line * along) < width;
}

// The leaf of an open door is in the way, too: behind it he would stand idle for the whole fight.
bool CTAIBFollow::CanShoot(const QVec3& from, const QVec3& enemy) {
	static constexpr QVec3 GUN = {0, 1450, 0};
	return TStrafeMovement::IsLineFree(nullptr, from + GUN, enemy + CHEST);
}

// Where he is, or will soon be.
const QVec3& CTAIBFollow::GetPlace() const {
	return m_bPosted && !m_bHolding ? m_vPost : m_pActor->origin;
}

// Whether somebody else on his side can be in his way, or he in theirs. Nobody moves his leader.
bool CTAIBFollow::IsComrade(const CMonster& other) const {
	return &other != m_pActor && &other != m_Leader.Get() && other.m_dwType != ET_TECHNICS && !(other.m_dwState & ESB_DYING) &&
	       IsFriendParty(i32(m_pActor->m_nParty), i32(other.m_nParty));
}

// Whether he can shoot from there, past his leader and his comrades.
bool CTAIBFollow::Serves(const CEntity& leader, const QVec3& place, const QVec3& enemy, f32 margin) const {
	static constexpr QVec3 HEAD = {0, 450, 0}; // above his enemy's chest; a wall may hide the one, and a lintel the other
	if (IsBefore(place, m_vLeader, enemy, CLEAR + margin + GetGirth(leader))) {
		return false;
	}
	for (i32 slot : g_pAIManager->m_Monsters) {
		const CMonster& other = *g_pAIManager->m_Monsters[slot];
		const CTAIBFollow* companion = GetFollowing(other);
		const QVec3& his = companion ? companion->GetPlace() : other.origin;
		const auto isShielded = [&] { return Distance(place, his) > Distance(place, enemy) && !CanShoot(enemy, his); };
		if (IsComrade(other) && IsBefore(place, his, enemy, CLEAR + margin) && !isShielded()) {
			return false;
		}
	}
	return CanShoot(place, enemy) || CanShoot(place, enemy + HEAD);
}

// Beside the boat or lift on which his leader stands, who may leave with it at any time.
bool CTAIBFollow::IsAshore(const CEntity& leader, const QVec3& place) const {
	const CEntity* platform = FindPlatform(leader);
	return platform && !IsAboard(place, *platform);
}

// Ashore only while his leader shoots, because there may be no room on board from which all can. But on the brink of a lift that is up others
// would push him down.
bool CTAIBFollow::IsNear(const CEntity& leader, const QVec3& place) const {
	static constexpr f32 FARTHER = 4500; // than he is told
	const bool isLeaving = g_fAITime >= m_fHelpsUntil || IsUnderWay(leader);
	return Distance(place, m_vLeader) <= GetDistanceFrom(leader) + FARTHER &&
	       !(IsAshore(leader, place) && (isLeaving || LeadsOverEdge(place, place - m_vLeader)));
}

// Whether he is near his leader there, but not before his gun. When his leader sidesteps, he comes nearer to that.
bool CTAIBFollow::IsBeside(const CEntity& leader, const QVec3& place, const QVec3& enemy, f32 sidestep) const {
	static constexpr f32 AT_EDGE = 0.7f; // of what his leader sees
	return IsNear(leader, place) && !IsBefore(m_vLeader, place, enemy, CLEAR - sidestep + GetGirth(leader), AT_EDGE);
}

// Whether a comrade has that place, or would shoot past it.
bool CTAIBFollow::IsInTheWay(const QVec3& place, const QVec3& enemy) const {
	static constexpr f32 BODY = 700;
	for (i32 slot : g_pAIManager->m_Monsters) {
		const CMonster& other = *g_pAIManager->m_Monsters[slot];
		const CTAIBFollow* companion = GetFollowing(other);
		if (!IsComrade(other) || (companion && !companion->m_bPosted)) {
			continue;
		}
		const QVec3& his = companion ? companion->GetPlace() : other.origin;
		const auto shoots = [&] { return companion ? companion->m_bServed : other.m_dwType == ET_PLAYER && CanShoot(his, enemy); };
		if (LevelDistance(his, place) < BODY || (IsBefore(his, place, enemy, CLEAR) && shoots())) {
			return true;
		}
	}
	return IsTaken(place);
}

// How far he can go that way before a wall.
static f32 GetRoom(const QVec3& from, const QVec3& direction, f32 most) {
	static constexpr BBox BODY = {{-420, 800, -420}, {420, 1300, 420}};
	static constexpr f32 GAP = 30;
	return std::max(0.0f, NavTrace(from, from + direction * most, BODY, GROUND_MASK).fraction * most - GAP);
}

// Beside his leader, as far as the walls allow, or a node or a step aside from it. His leader's own height keeps him off other storeys.
// False when he can't shoot from there.
bool CTAIBFollow::FindPost(const CEntity& leader, const QVec3& enemy) {
	static constexpr f32 WAY = 9000, LEVEL = 250, ASIDE = 1200, NARROW = 4000, AT_EDGE = 2000, ASHORE = 8000, SILENT = 18000, BODY = 600;
	const QVec3 ahead = Normalized(Horizontal(enemy - m_vLeader)), side = {-ahead.z, 0, ahead.x};
	const f32 distance = GetDistanceFrom(leader);
	f32 least = 2 * SILENT;
	const auto hasView = [&](const QVec3& place) { // also when he stops a little beside it
		static constexpr f32 BESIDE = 400;
		return CanShoot(place + side * BESIDE, enemy) && CanShoot(place - side * BESIDE, enemy);
	};
	const auto consider = [&](const QVec3& ground, const QVec3& place, f32 way) {
		f32 cost = std::fabs(way - distance) + std::max(0.0f, Dot(place - m_vLeader, ahead)) / 2 + Distance(place, m_pActor->origin) / 2;
		const f32 between = LevelDistance(place, m_vLeader) - GetGirth(leader);
		cost += between < CLOSEST ? NARROW : 0;
		if (cost >= least || between < BODY || std::fabs(place.y - m_vLeader.y) > LEVEL || !IsBeside(leader, place, enemy, 0) ||
		    IsInTheWay(place, enemy)) {
			return;
		}
		cost += Serves(leader, place, enemy, MARGIN) ? 0 : Serves(leader, place, enemy, 0) ? AT_EDGE : SILENT;
		cost += IsAshore(leader, place) ? ASHORE : 0;
		if (cost < least && !IsCutOff(ground, place) && !IsInTheAir(place)) {
			cost += cost >= SILENT || hasView(place) ? 0 : NARROW;
			if (cost < least) {
				m_vPost = place;
				least = cost;
			}
		}
	};
	m_vPost = m_vLeader - ahead * GetRoom(m_vLeader, -ahead, distance);
	if (!IsNear(leader, m_vPost)) {
		m_vPost = m_pActor->origin;
	}
	if (IsAshore(leader, m_pActor->origin)) {
		consider(m_vLeader, m_pActor->origin, Distance(m_pActor->origin, m_vLeader));
	}
	for (f32 turn : {0.9f, 0.3f, 0.0f, -0.6f, -3.0f}) {
		for (const QVec3& direction : {Normalized(side + ahead * turn), Normalized(ahead * turn - side)}) {
			const f32 room = GetRoom(m_vLeader, direction, distance + CLEAR);
			consider(m_vLeader, m_vLeader + direction * std::min(room, distance), std::min(room, distance));
			consider(m_vLeader, m_vLeader + direction * room, room);
		}
	}
	// An enemy may be so close to his leader that no line of fire leads past that one. Then he stands beside both.
	const f32 gap = LevelDistance(m_vLeader, enemy);
	if (gap < CLEAR + MARGIN) {
		for (const QVec3& aside : {side, -side}) {
			consider(m_vLeader, m_vLeader + (ahead * 0.5f + aside * 0.69f) * gap, gap);
		}
	}
	// He stays with a leader who hides, or drives on a boat.
	TNavNode* const start = CanShoot(m_vLeader, enemy) && !IsUnderWay(leader) ? m_Leader.Get()->GetFrameNode() : nullptr;
	const COpenListUse use;
	g_pGroundNodes->FloodRadius(start, WAY, 0);
	for (const TNavNode* node = start; node; node = g_pGroundNodes->FloodRadiusNext(WAY, 0)) {
		const QVec3 ground = node->pos - QVec3{0, nd_nodeupperdist.Float(), 0};
		for (f32 step : {0.0f, ASIDE, -ASIDE}) {
			consider(ground, ground + side * step, g_pGroundNodes->ways[node->id] + std::fabs(step));
		}
	}
	return least < SILENT;
}

// He keeps his place while it serves. Where there is none from which he can shoot, he stays out of the others' way.
void CTAIBFollow::ChoosePost(const CEntity& leader, const QVec3& enemy) {
	static constexpr f32 PATIENCE = 1.5f; // enemies also vanish for a moment
	static constexpr f32 SIDESTEP = 450;
	m_vPost += GetDeckSpeed(*m_pActor) * g_fAIFrameTime;
	const QVec3 &here = m_pActor->origin, &place = GetPlace();
	m_bPosted = m_bPosted && IsNear(leader, place);
	m_bServed = m_bPosted && !IsTaken(place) && IsBeside(leader, place, enemy, SIDESTEP) && Serves(leader, place, enemy, 0);
	if (m_bServed || (m_bPosted && g_fAITime - m_fServedTime < PATIENCE)) {
		m_fServedTime = m_bServed ? g_fAITime : m_fServedTime;
		return;
	}
	m_fServedTime = g_fAITime;
	m_bPosted = true;
	const bool isFree = IsBeside(leader, here, enemy, 0) && !IsInTheWay(here, enemy) && !IsCutOff(m_vLeader, here);
	m_bServed = isFree && !IsAshore(leader, here) && Serves(leader, here, enemy, MARGIN);
	if (m_bServed || (!(m_bServed = FindPost(leader, enemy)) && isFree)) {
		m_vPost = here;
	}
}
