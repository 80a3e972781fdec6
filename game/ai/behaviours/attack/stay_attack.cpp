#include "game/ai/behaviours/attack/stay_attack.h"

#include <algorithm>
#include <cmath>

#include "engine/event_args.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/bits.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"
#include "game/weapons/shots/weapon_traces.h"
#include "game/weapons/weapon.h"

void CTAIBStayAttack::SetParametrs(const CVarsContainer& words) {
	static constexpr f32 SHORTEST = 1000, FARTHEST_ITEM = 40000;
	ReadNumber(words, 1, m_nStayWeight, 0);
	ReadNumber(words, 2, m_nTravelWeight, 0);
	ReadNumber(words, 3, m_fTravelDistance, SHORTEST);
	if (words.count > 4) {
		m_fEndTime = g_fAITime + words.GetFloat(4) + 0.1f;
	}
	ReadNumber(words, 5, m_fItemDistance, -1, FARTHEST_ITEM);
}

bool CTAIBStayAttack::Begin() {
	static constexpr f32 GLANCE_INTERVAL = 10;
	m_pCurrent = m_pActor->GetFrameNode();
	if (!m_pCurrent) {
		return End(ebrResultError);
	}
	m_dwState |= AIBS_FACELOOKPOINT | AIBS_GLANCECROUCHOK;
	m_pActor->AIC_StandUp();
	UpdateJumpAllowed();
	m_flGlanceInterval = GLANCE_INTERVAL;
	m_vStart = m_pActor->origin;
	m_nState = CHOOSE;
	m_fStateDuration = Between(0.1f, 0.4f);
	return true;
}

void CTAIBStayAttack::Stop() {
	CTAIBaseBehavior::Stop();
	m_NoClimb.PutBackFlag(m_pActor->m_dwActorSettings, AIAP_NOCLIMB);
}

bool CTAIBStayAttack::Evaluate() {
	if (m_nState == APPROACH) {
		CheckPosition();
	}
	if (UpdateSubBehavior()) {
		return true;
	}
	if (g_fAITime > m_fEndTime) {
		return End(ebrTimeLeave);
	}
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	if (m_nState == TRAVEL) {
		brain.m_nAimModeRequest = 2;
		SetMoveType(EMT_MOVE_RERUN);
		ProcessTravel();
	} else if (m_nState != APPROACH) {
		brain.m_nAimModeRequest = 1;
		SetMoveType(EMT_MOVE_WARY);
		m_nState == STAY ? ProcessStay() : SelectState();
	}
	SetBits(brain.m_dwFlags, ABF_NO_RELOAD, SuppressAutoReload());
	if (brain.Update()) {
		m_fLastShotTime = g_fAITime;
	} else if (brain.m_dwFlags & (ABF_FRIEND_IN_LINE | ABF_FRIEND_BLOCKS)) {
		m_fFriendInLineTime = g_fAITime;
	}
	return true;
}

void CTAIBStayAttack::SetMoveType(i32 type) {
	m_pActor->AIC_MoveType(type);
}

// --- The states

void CTAIBStayAttack::StayFor(f32 seconds) {
	m_fStateDuration = seconds;
	SetGlancePause(seconds);
	m_flNextAction = g_fAITime + seconds;
}

void CTAIBStayAttack::SelectState(State forced) {
	State state = forced;
	if (forced == CHOOSE) {
		const i32 sum = m_nStayWeight + m_nTravelWeight;
		const bool stays =
			!m_pActor->AIR_LastEnemyActual() || g_fAITime < m_fFindFailTime || (sum == 0 ? TossCoin() : Random() % sum < m_nStayWeight);
		state = stays ? STAY : TRAVEL;
	}
	m_nState = state;
	if (state == APPROACH) {
		return;
	}
	if (state == TRAVEL) {
		m_pCurrent = m_pActor->GetFrameNode();
		if (!FindNewPath(true)) {
			if (CanHitEnemyFromHere()) {
				m_nState = APPROACH;
				return;
			}
			if (!IsLookingToWall() || !FindWallStepAwayPath()) {
				m_nState = STAY;
				StayFor(Between(1, 3));
				return;
			}
		}
		TravelAlongPath();
	} else {
		StayFor(Between(1, 3));
	}
	m_fStateDuration *= forced != CHOOSE ? 2 : 1;
}

void CTAIBStayAttack::TravelAlongPath() {
	m_nState = TRAVEL;
	m_vStart = m_pActor->origin;
	StayFor(Between(15, 27));
}

// Who doesn't know who shot him looks for him first.
bool CTAIBStayAttack::LeaveBadPlace() {
	if (!m_pActor->AIR_LastEnemyActual()) {
		return false;
	}
	if (HasDamageAlarm()) {
		m_fBadPositionForceTime = g_fAITime + Between(1, 1.5f);
	} else if (g_fAITime < m_fFindFailTime || !CurrentPositionIsBad()) {
		return false;
	}
	SelectState(TRAVEL);
	return true;
}

void CTAIBStayAttack::ProcessStay() {
	static constexpr f32 FAR = 15000, NEAR = 10000;
	if (LeaveBadPlace()) {
		return;
	}
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	const bool isRifle = weapon && weapon->GetWeaponType() == EWT_RIFLE;
	const f32 distance = m_pActor->AIR_DistToEnemy();
	if (!isRifle || distance < NEAR || !CanShootDucked()) {
		m_pActor->AIC_StandUp();
	} else if (distance > FAR && m_pActor->AIR_CanDuck()) {
		m_pActor->AIC_Duck();
	}
	m_pActor->AIC_StopMove();
	StepOutOfFriend();
	StepToParapet();
	if (g_fAITime > m_flNextAction) {
		m_nState = CHOOSE;
	}
	UpdateMovement();
	FaceEnemyOrLookPoint();
}

// Behind a parapet he would only hide, and behind a hedge between them he wouldn't even see his enemy's head. For a while after a hit
// that is right.
bool CTAIBStayAttack::CanShootDucked() {
	static constexpr f32 HIDING_TIME = 5, PARAPET = 3000;
	static constexpr QVec3 DUCKED_GUN = {0, 850, 0}, HEAD = {0, 1600, 0};
	if (g_fAITime < m_fBadPositionForceTime + HIDING_TIME) {
		return true;
	}
	const QVec3 gun = m_pActor->origin + DUCKED_GUN, enemy = m_pActor->AIR_LastEnemyPos();
	const auto isFree = [&](const QVec3& end) {
		TraceResult hit{};
		WeaponTraceLineA(hit, m_pActor, ET_MONSTER, gun, end, {});
		return !hit.startSolid && hit.fraction == 1;
	};
	return isFree(gun + Normalized(enemy + DUCKED_GUN - gun) * PARAPET) && isFree(enemy + HEAD);
}

void CTAIBStayAttack::FaceEnemyOrLookPoint() {
	f32 yaw = m_pActor->m_LegsYaw.current;
	QVec3 alarm;
	i32 kind;
	if (KnowsEnemyPlace()) {
		yaw = m_pActor->AIR_YawToPoint(m_pActor->AIR_LastEnemyPos());
	} else if (!m_pActor->AIR_LastEnemyActual() && m_pActor->AIR_AlarmInFrame(alarm, kind)) {
		yaw = m_pActor->AIR_YawToPoint(alarm); // he may just have shot somebody else
	} else if (m_dwState & AIBS_LOOKPOINT) {
		yaw = m_pActor->AIR_YawToPoint(m_vLookPoint);
	}
	TurnToYaw(yaw);
	m_pActor->AIC_SetAimPitch(0);
}

// Whether nothing is in the way, and there is ground at the end of it.
bool CTAIBStayAttack::CanStepTo(const QVec3& place) {
	static constexpr f32 FREE = 0.99f;
	static constexpr u32 IN_THE_WAY = ET_DOOR | ET_DOOREX | ET_CUSTOM;
	static constexpr QVec3 STAIR = {0, 400, 0};
	return MayFightAt(place) && CanWalkStraight(place, IN_THE_WAY, FREE) &&
	       NavTrace(place + STAIR, place - STAIR, {}, GROUND_MASK).fraction < 1;
}

// Friends can walk through each other. If two stood in the same place, each would block the other's line of fire for ever. So would
// who stands before the other, where no place to go to is near, as in a corridor.
void CTAIBStayAttack::StepOutOfFriend() {
	if (!g_pAIManager || m_bNoMove || !KnowsEnemyPlace()) {
		return;
	}
	for (i32 slot : g_pAIManager->m_Monsters) {
		const CMonster& other = *g_pAIManager->m_Monsters[slot];
		const bool isFriend = other.m_dwType == ET_ACTOR && IsFriendParty(i32(other.m_nParty), i32(m_pActor->m_nParty));
		if (&other != m_pActor && isFriend && !(other.m_dwState & ESB_DYING) && StepOutOf(other)) {
			return;
		}
	}
}

// False when that friend is no hindrance, and when there is no room for a step.
bool CTAIBStayAttack::StepOutOf(const CMonster& other) {
	static constexpr f32 BODY = 850, STEP = 1000, SMALL_STEP = 200;
	static constexpr f32 BESIDE_LINE = 1300; // a friend that far aside still keeps him from shooting
	const QVec3 way = other.origin - m_pActor->origin;
	const bool isInside = VectorLength(way) < BODY;
	if (!isInside && !IsFriendInLine()) {
		return false;
	}
	const f32 yaw = m_pActor->AIR_YawToPoint(m_pActor->AIR_LastEnemyPos());
	const QVec3 forward = AngleForward({0, yaw, 0}), right = AngleForward({0, yaw + 90, 0});
	const f32 aside = Dot(way, right), ahead = Dot(way, forward);
	if (!isInside && (ahead <= 0 || std::fabs(aside) >= BESIDE_LINE)) {
		return false;
	}
	// When he steps to the right, his line of fire swings to the left behind the enemy.
	const bool isBehindEnemy = !isInside && ahead > m_pActor->AIR_DistToEnemy();
	const bool goesRight = std::fabs(aside) < 1 ? other.dwNumber < m_pActor->dwNumber : (aside < 0) != isBehindEnemy;
	const f32 step = isInside ? STEP : SMALL_STEP;
	if (CanStepTo(m_pActor->origin + right * (goesRight ? step : -step))) {
		goesRight ? m_pActor->AIC_MoveRight() : m_pActor->AIC_MoveLeft();
		return true;
	}
	if (isInside && CanStepTo(m_pActor->origin + forward * (ahead < 0 ? STEP : -STEP))) { // in a doorway
		ahead < 0 ? m_pActor->AIC_MoveForward() : m_pActor->AIC_MoveBackward();
		return true;
	}
	return false;
}

// Nearer to a wall he doesn't come, also when he looks along it.
static bool IsWallAhead(const QVec3& place, const QVec3& forward) {
	static constexpr f32 NEAREST = 450, REACH = 1500;
	static constexpr QVec3 STAIR = {0, 400, 0};
	const QVec3 start = place + STAIR;
	const TraceResult wall = NavTrace(start, start + forward * REACH, {}, GROUND_MASK);
	return wall.fraction < 1 && Dot(start - wall.end, wall.normal) < NEAREST;
}

// From close to it he can shoot down over a parapet, or out of a window. So he steps forward when he has found no other place.
void CTAIBStayAttack::StepToParapet() {
	static constexpr f32 STEP = 200;
	const bool isBlocked = IsAttackBlockedTooLong() && g_fAITime < m_fFindFailTime;
	const QVec3 forward = AngleForward({0, m_pActor->m_LegsYaw.current, 0});
	if (isBlocked && !m_bNoMove && !IsFriendInLine() && !IsWallAhead(m_pActor->origin, forward) &&
	    CanStepTo(m_pActor->origin + forward * STEP)) {
		m_pActor->AIC_MoveForward();
	}
}

void CTAIBStayAttack::Fail() {
	SetResult(ebrResultError);
	m_nState = CHOOSE;
}

// When he has found a good place, has arrived, or has been on his way for long enough. Also tells for how long he stays there at least.
bool CTAIBStayAttack::IsTravelOver() {
	static constexpr f32 LEAST_WAY = 1000;
	// Right after setting off he hasn't tried to shoot again, so his old place would seem good and he would never leave it.
	const bool hasLeft = Distance(m_pActor->origin, m_vStart) > LEAST_WAY;
	bool isOver = g_fAITime > m_flNextAction;
	if (hasLeft && !CurrentPositionIsBad()) {
		m_fFindFailTime = g_fAITime + Between(0.9f, 1.2f);
		isOver = true;
	}
	if (!m_pCurrent) {
		m_fFindFailTime = g_fAITime + Between(1.5f, 2) + m_fWatchTime;
		isOver = true;
	}
	return isOver;
}

void CTAIBStayAttack::ProcessTravel() {
	m_pActor->AIC_StandUp();
	StopPointApproach();
	if (!m_pPath) {
		m_nState = CHOOSE;
		return;
	}
	InvalidateNodeDistance();
	if (m_eGlanceState == 0) {
		PassNode();
	}
	if (m_pActor->AIR_CanStopOnCurrentNode() && IsTravelOver()) {
		SelectState();
		return;
	}
	if (PathNotActual(m_pActor->AIR_LastEnemyPos())) {
		TNavNode* here = m_pActor->GetFrameNode();
		m_pCurrent = here == m_pMoveGoal ? nullptr : here;
		if (m_pCurrent && !FindNewPath(true)) {
			m_nState = CHOOSE;
			return;
		}
	}
	UpdateMovement();
	if (m_pCurrent && !MoveAlongPath(true)) {
		Fail();
	}
	if (!CheckStuckTimeout()) {
		Fail();
	}
}

// "attacktoposition" walks meanwhile.
void CTAIBStayAttack::CheckPosition() {
	const i32* permissions = m_pActor->m_pSubBehaviorEnabled;
	if (SubCondition_CTAIBContactMain(permissions ? u32(permissions[behavior_contactmain]) : 1) && EndSubBehavior(STOP_NOW, false)) {
		SelectState(STAY);
		return;
	}
	TNavNode* here = m_pActor->GetFrameNode();
	if (!here || here == m_pCurrent) {
		return;
	}
	m_pCurrent = here;
	if (!CurrentPositionIsBad() && EndSubBehavior(STOP_NOW, false)) {
		SelectState(STAY);
	} else if (FindNewPath(true) && EndSubBehavior(STOP_NOW, false)) {
		TravelAlongPath(); // a second search so soon wouldn't test whether he can shoot from there
	}
}

// --- Sub-behaviours

void CTAIBStayAttack::OnSubBehaviorStart() {
	if (m_pSubBehavior->GetType() == behavior_attacktoposition) {
		m_NoClimb.Keep(m_pActor->m_dwActorSettings & AIAP_NOCLIMB);
		m_pActor->m_dwActorSettings |= AIAP_NOCLIMB;
	}
}

void CTAIBStayAttack::RestoreAfterSubBehavior() {
	if (m_pSubBehavior->GetType() == behavior_finditems && m_pSubBehavior->m_dwResult != ebrGoalReached) {
		m_bItemSearchFailed = true;
	} else if (m_pSubBehavior->GetType() == behavior_attacktoposition) {
		m_NoClimb.PutBackFlag(m_pActor->m_dwActorSettings, AIAP_NOCLIMB);
		if (m_nState == APPROACH) {
			SelectState(STAY);
		}
	}
}

// --- Debugging and saving

TText CTAIBStayAttack::GetDebugInfo() {
	static constexpr const char* STATES[] = {"none", "stay", "travel", "approach"};
	const auto left = [](f32 time) { return f64(time - g_fAITime); };
	return MakeText("%s\nmode %s, timeleft %.2f; findfail %.2f; badpositiontime %.2f\n%s, lastshottime:%.2f[%.2f], %s",
	                CTAIBaseBehavior::GetDebugInfo().text, m_nState < std::size(STATES) ? STATES[m_nState] : "", left(m_flNextAction),
	                left(m_fFindFailTime), left(m_fBadPositionForceTime), IsOnEnemyFireLine() ? "DANGER" : "NORMAL ",
	                m_fLastShotTime < 0 ? -1 : -left(m_fLastShotTime), f64(ai_nonautomaticshotlimit.Float()),
	                CurrentPositionIsBad() ? "CurrentPositionIsBad" : "CurrentPositionIsGOOD");
}

void CTAIBStayAttack::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_fFindFailTime);
	media.Archive(m_nState);
	media.Archive(m_vStart);
	for (f32* value : {&m_fTravelDistance, &m_fStateDuration, &m_fEndTime, &m_flNextAction}) {
		media.Archive(*value);
	}
	for (i32* weight : {&m_nStayWeight, &m_nTravelWeight}) {
		media.ArchiveUnsigned(*weight);
		*weight = std::clamp(*weight, 0, 1 << 20);
	}
	media.Archive(m_fWatchTime);
	media.Archive(m_fBadPositionForceTime);
	media.Archive(m_bNoMove);
	media.Archive(m_fLastShotTime);
	media.Archive(m_fItemCheckTime);
	media.Archive(m_bItemSearchFailed);
	media.Archive(m_fItemDistance);
	media.Archive(m_fWallTraceTime);
	// The same place in the file holds one of two flags. While he approaches it says whether he may climb afterwards.
	const bool approaches = m_pSubBehavior && m_pSubBehavior->GetType() == behavior_attacktoposition;
	bool flag = approaches ? m_NoClimb.IsKept() && !m_NoClimb.Get() : m_bFireLineBlocked;
	media.Archive(flag);
	if (!media.saving && approaches) {
		m_NoClimb.Keep(!flag);
	} else if (!media.saving) {
		m_bFireLineBlocked = flag;
	}
	if (m_nState > APPROACH) {
		m_nState = CHOOSE;
	}
}

void CTAIBStayAttack::ArchiveLater(CMedia& media) {
	CTAIBaseBehavior::ArchiveLater(media);
	media.Archive(m_bFireLineBlocked);
	media.Forget([this] { m_fFriendInLineTime = -1e20f; }); // a friend who still stands there is noticed at once
}
