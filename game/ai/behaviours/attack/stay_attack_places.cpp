// From where he can shoot at his enemy: whether his place serves for that, and the search for another one.
#include <algorithm>
#include <cmath>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack/stay_attack.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/finding_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/navigation/search/path_length.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/shots/weapon_traces.h"
#include "game/weapons/weapon.h"

f32 CTAIBStayAttack::Between(f32 low, f32 high) {
	return low + (high - low) * RandomShare();
}

// --- Is this a good place?

// He only finds out when he wants to shoot, so it holds for the pauses between his bursts, too.
bool CTAIBStayAttack::IsFriendInLine() const {
	static constexpr f32 LONGEST_PAUSE = 1.5f;
	return m_fFriendInLineTime > m_fLastShotTime && g_fAITime - m_fFriendInLineTime < LONGEST_PAUSE;
}

// Unlike a wall, a friend before him is no reason to run to the enemy. This also finds one whom he didn't recognise when he aimed.
bool CTAIBStayAttack::IsPersonInLine() const {
	static constexpr BBox NARROW = {{-150, -150, -150}, {150, 150, 150}};
	QVec3 centre;
	m_pActor->GetCenterOffset(centre);
	TraceResult hit{};
	WeaponTraceLine(hit, m_pActor, m_pActor->GetAttackOrigin(), m_pActor->AIR_LastEnemyPos() + centre, NARROW);
	const CEntity* first = g_pEM->GetEntityAt(hit.entity);
	return first && (first->m_dwType & ET_MONSTER);
}

bool CTAIBStayAttack::CurrentPositionIsBad() {
	m_bFireLineBlocked = IsFireLineBlocked();
	if (m_bFireLineBlocked) {
		return true;
	}
	if ((m_pActor->m_dwActorSettings & AIAP_NOCHECKBADPOS) || m_bNoMove) {
		return false;
	}
	if (g_fAITime < m_fBadPositionForceTime || HasDamageAlarm()) {
		return true;
	}
	if (m_nTravelWeight > 0 && IsOnEnemyFireLine()) {
		CWeapon* weapon = m_pActor->GetCurrentWeapon();
		if (!weapon || weapon->IsAutomaticFire() || g_fAITime - m_fLastShotTime < ai_nonautomaticshotlimit.Float()) {
			return true;
		}
	}
	return !KnowsEnemyPlace();
}

bool CTAIBStayAttack::IsFireLineBlocked() {
	static constexpr f32 MOST_OF_THE_WAY = 0.9f;
	if (m_pActor->AIR_LastEnemyTrue() && (IsFriendInLine() || (m_pActor->m_pAttackBrain->m_dwFlags & ABF_BLOCKED))) {
		return true;
	}
	if (!m_pActor->AIR_LastEnemyNoDoubt()) {
		return false;
	}
	if (PlaceTrace trace; GetPlaceTrace(trace)) {
		const TraceResult way = NavTrace(m_pActor->origin + trace.offset, trace.end, trace.box, SHOT_MASK);
		if (way.startSolid || way.fraction < MOST_OF_THE_WAY) {
			return true;
		}
	}
	return !IsPitchPossible();
}

bool CTAIBStayAttack::IsPitchPossible() {
	CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	if (!enemy) {
		return true;
	}
	QVec3 centre;
	enemy->GetCenterOffset(centre);
	const f32 pitch = WrapDegrees(m_pActor->AIR_PitchToPoint(m_pActor->AIR_LastEnemyPos() + centre));
	const f32 low = WrapDegrees(-m_pActor->m_fYawRotateLimit[1]), high = WrapDegrees(m_pActor->m_fYawRotateLimit[0]);
	return high >= low ? pitch >= low && pitch <= high : pitch >= low || pitch <= high;
}

// The line from the height of his weapon to that of the enemy's. False for enemies far above or below him.
bool CTAIBStayAttack::GetPlaceTrace(PlaceTrace& trace) const {
	static constexpr f32 LEVEL = 0.866f;
	const QVec3& enemy = m_pActor->AIR_LastEnemyPos();
	const QVec3 way = Normalized(enemy - m_pActor->origin);
	if (std::hypot(way.x, way.z) < LEVEL) {
		return false;
	}
	QVec3 centre;
	m_pActor->GetCenterOffset(centre);
	trace.end = enemy + QVec3{0, centre.y - 100, 0};
	trace.offset = {0, centre.y - 45 - nd_nodeupperdist.Float(), 0};
	trace.box = {{-300, -55, -300}, {300, 55, 300}};
	return true;
}

// --- Another place

bool CTAIBStayAttack::SearchPlace(f32 distance, bool roams, const PlaceTrace* trace, f32 mostAside) {
	TNodeSearch<TStrafeMovement> search;
	search.m_pActor = m_pActor;
	search.m_pStartNode = m_pCurrent;
	search.m_vTarget = m_pActor->AIR_LastEnemyPos();
	search.m_fStrafeRadius = distance;
	search.m_fWantedDist = Distance(m_pActor->origin, search.m_vTarget);
	search.m_fUnderRange = std::min(search.m_fWantedDist / 2, mostAside);
	search.m_fOverRange = mostAside;
	search.m_nForbiddenNodes = NNF_DOOR | NNF_COVER | NNF_NOSTOP;
	search.m_wForbiddenLinks |= NLF_DOOR | NLF_CLIMB;
	search.m_bRoam = roams;
	search.m_pFight = this;
	if (trace) {
		search.m_bFireCheck = true;
		search.m_bExactLine = trace->isExact;
		search.m_vTraceMins = trace->box.min;
		search.m_vTraceMaxs = trace->box.max;
		search.m_vTraceOffset = trace->offset;
		search.m_vTraceEnd = trace->end;
	}
	search.SetActorBounds(*m_pActor);
	search.PrepareLocksIf(true);
	return TakePath(search.Search(m_pActor->GetMaster()), true, search.m_vTarget, OneNode::DROP);
}

// From a gun at a node to his enemy's head.
CTAIBStayAttack::PlaceTrace CTAIBStayAttack::GetExactTrace(CEntity& enemy) const {
	static constexpr f32 GUN = 1450, BELOW_TOP = 200;
	PlaceTrace trace;
	trace.end = m_pActor->AIR_LastEnemyPos() + QVec3{0, enemy.GetLocalBox()->max.y - BELOW_TOP, 0};
	trace.offset = {0, GUN - nd_nodeupperdist.Float(), 0};
	trace.box = {};
	trace.isExact = true;
	return trace;
}

// For an enemy whom he can neither hit nor reach: a place before a window, or farther away, from which he sees his head.
bool CTAIBStayAttack::FindLineOfFire() {
	static constexpr f32 FAR_AROUND = 25000;
	CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	if (!enemy) {
		return false;
	}
	const PlaceTrace trace = GetExactTrace(*enemy);
	return SearchPlace(FAR_AROUND, false, &trace, FAR_AROUND) && m_pPath;
}

// A script has told him of an enemy who is in a house without a way in.
bool CTAIBStayAttack::IsBesieging() {
	return !m_bNoMove && m_pActor->AIR_LastEnemyTrue() && !SeesEnemy() && !CanReachEnemy();
}

bool CTAIBStayAttack::FindNewPath(bool skipPassedNode) {
	ReleasePath();
	const bool isBlocked = IsAttackBlockedTooLong() && !IsPersonInLine();
	if (isBlocked && CanHitEnemyFromHere()) {
		return false; // he rather goes to his enemy than to and fro behind the wall
	}
	const bool isUnderFire = g_fAITime < m_fBadPositionForceTime;
	const bool isAtWindow = m_fWatchTime > 0 && !isBlocked && !isUnderFire && SeesEnemy();
	const bool besieges = IsBesieging();
	if (!isAtWindow) {
		m_fWatchTime = besieges ? Between(8, 16) : 0;
		if ((isBlocked || besieges) && FindLineOfFire()) {
			return true;
		}
	}
	if (isAtWindow || (besieges && !isUnderFire)) { // he would only run round the house
		m_fFindFailTime = g_fAITime + Between(2, 4);
		return false;
	}
	PlaceTrace trace;
	const PlaceTrace* tested = nullptr;
	if (g_fAITime > m_fWallTraceTime) {
		m_fWallTraceTime = g_fAITime + Between(0.5f, 0.8f);
		tested = GetPlaceTrace(trace) ? &trace : nullptr;
	}
	const bool isFound = SearchPlace(m_fTravelDistance, true, tested) || SearchPlace(m_fTravelDistance, false, tested);
	if (!m_pPath) {
		m_fFindFailTime = g_fAITime + Between(1.5f, 2);
		m_fWallTraceTime = isFound || !tested ? m_fWallTraceTime : 0;
	}
	return m_pPath != nullptr;
}

bool CTAIBStayAttack::FindWallStepAwayPath() {
	static constexpr f32 NEAR = 4000;
	ReleasePath();
	return SearchPlace(NEAR, false, nullptr) && m_pPath;
}

bool CTAIBStayAttack::CanReachEnemy() {
	static constexpr u32 HARD_WAYS = NLF_CLIMB | NLF_FAKE;
	static constexpr f32 LEAST = 0.1f, HOWEVER_FAR = 1e30f; // a bridge, or stairs behind the house, may be a long way off
	CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	if (m_bNoMove || !enemy || !MayFightAt(enemy->origin) || (!m_pActor->AIR_LastEnemyTrue() && enemy->room != m_pActor->room)) {
		return false;
	}
	TNavNode *here = m_pActor->GetFrameNode(), *there = g_pGroundNodes->FindNode(m_pActor->AIR_LastEnemyPos());
	if (!here || !there) {
		return false;
	}
	if (!IsEnemyAtNode()) { // perhaps on a table, but under his roof he would be no nearer
		const PlaceTrace trace = GetExactTrace(*enemy);
		if (!TStrafeMovement::IsLineFree(m_pActor, there->pos + trace.offset, trace.end)) {
			return false;
		}
	}
	return PathLengthLimitedFlags(here, there, HOWEVER_FAR, HARD_WAYS) >= LEAST;
}

bool CTAIBStayAttack::IsLookingToWall() {
	static constexpr u32 WALLS = NTF_WALL_SAFER | NTF_RELOAD_SAFER;
	static constexpr f32 TOWARDS = 0.866f;
	const TNavNode* node = m_pActor->GetFrameNode();
	QVec3 direction = m_pActor->AIR_DirToEnemy();
	if (!m_pActor->HasEnemy()) {
		m_pActor->GetForward(direction);
	}
	for (i32 i = 0; node && i < node->tacticCount; i++) {
		const TNavTactic& tactic = node->tactics[i];
		if ((tactic.flags & WALLS) && Dot(tactic.dir, direction) > TOWARDS) {
			return true;
		}
	}
	return false;
}
