#include "game/ai/behaviours/cover/fire_from_tp.h"

#include <algorithm>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/cover/leaving_cover.h"
#include "game/ai/behaviours/move/retreat.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/near_tp_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"

static constexpr f32 TIME_SPREAD = 0.25f; // random part of the times for hiding and attacking

CTAIBFireFromTP::CTAIBFireFromTP() : m_vMark(m_pActor->origin) {}

void CTAIBFireFromTP::SetParametrs(const CVarsContainer& words) {
	ReadNumber(words, 1, m_fMinDistance, 0);
	ReadNumber(words, 2, m_fMaxDistance, 1000);
	ReadPlace(words, 3, *m_pActor, m_vMark);
}

// --- Beginning and end

// The node where he stands is good enough if it is sufficiently far away.
bool CTAIBFireFromTP::Begin() {
	m_pCurrent = m_pActor->GetFrameNode();
	if (!m_pCurrent) {
		return End(ebrResultError);
	}
	if (Distance(m_pCurrent->pos, m_pActor->origin) >= m_fMinDistance) {
		m_pMoveGoal = m_pCurrent;
		if (CheckTactic() == -1) {
			m_pMoveGoal = nullptr;
		} else if (!LeaveState()) {
			m_pMoveGoal = nullptr;
			return End(ebrResultError);
		}
	}
	if (!m_pMoveGoal) {
		if (!ChangeGoal()) {
			return End(ebrResultError);
		}
		if (!FindNewPath(true)) {
			return End(ebrPathNotFound);
		}
		m_eState = MOVE_TO_SAFER;
	}
	m_dwState |= AIBS_FACELOOKPOINT | AIBS_GLANCECROUCHOK;
	m_pActor->AIC_StandUp();
	m_eLookMode = 0;
	UpdateJumpAllowed();
	m_fMinDistance = 0;
	return true;
}

void CTAIBFireFromTP::Stop() {
	CTAIBaseBehavior::Stop();
	m_pActor->AIC_StandUp();
}

// The sub-behaviour may have taken him elsewhere.
void CTAIBFireFromTP::RestoreAfterSubBehavior() {
	m_eState = MOVE_TO_SAFER;
	ReleasePath();
}

bool CTAIBFireFromTP::IsAtOrHeadingToNode(const TNavNode* node, bool includeGoal) {
	return node == m_pMoveGoal || CTAIBaseBehavior::IsAtOrHeadingToNode(node, includeGoal);
}

// --- Which cover, and how he leaves it

// The tactic of the goal node that serves now; -1 without one.
i32 CTAIBFireFromTP::CheckTactic() {
	if (!m_pMoveGoal || (m_eState != MOVE_TO_SAFER && m_pActor->AIR_IsNodeOccupied(*m_pMoveGoal))) {
		return -1;
	}
	const i32 index = m_pActor->AIR_FindNodeTactic(*m_pMoveGoal, nullptr, NTF_SAFERS);
	if (index == -1 || m_pTactic == &m_pMoveGoal->tactics[index]) {
		return index;
	}
	m_pTactic = &m_pMoveGoal->tactics[index];
	const u32 flags = m_pTactic->flags;
	m_dwAttackSides = (flags & NTF_LEFT ? u32(LEFT) : 0u) | (flags & NTF_RIGHT ? u32(RIGHT) : 0u) |
	                  ((flags & NTF_DUCK_SAFER) && m_pActor->AIR_CanDuck() ? u32(STAND) : 0u);
	return m_dwAttackSides ? index : -1;
}

bool CTAIBFireFromTP::ChangeGoal() {
	if (!m_pActor->HasEnemy()) {
		return false;
	}
	if (CheckTactic() != -1) {
		return true;
	}
	TNodeSearch<TNearTPMovement> search;
	search.SetActor(*m_pActor);
	search.m_pStartNode = g_pGroundNodes->FindNode(m_vMark);
	search.m_nTacticMask = NTF_LEFT | NTF_RIGHT | (m_pActor->AIR_CanDuck() ? u32(NTF_DUCK_SAFER) : 0u);
	search.m_nForbiddenTactics = NTF_WALL_SAFER;
	search.m_fMinTravel = m_fMinDistance;
	search.m_fMaxTravel = m_fMaxDistance;
	return TakeGoal(search.SearchNode());
}

bool CTAIBFireFromTP::FindNewPath(bool skipPassedNode) {
	static constexpr f32 CLAIM = 0.5f, LONG_WAY = 3000;
	ReleasePath();
	CNodePath* path = FindWayRoundDanger(*m_pActor, m_pCurrent, m_pMoveGoal, GetDangerPoint());
	if (!TakePath(path, skipPassedNode, m_pActor->AIR_LastEnemyPos())) {
		return false;
	}
	g_pGroundNodes->states[m_pMoveGoal->id].SetOccupant(m_pActor->dwNumber, CLAIM);
	const bool runs = m_pActor->IsCurrentWeaponOutOfAmmo() || m_pPath->m_fTotalLength - m_pPath->m_fTravelled >= LONG_WAY;
	m_pActor->AIC_MoveType(runs ? EMT_MOVE_RUN : EMT_MOVE_RERUN);
	return true;
}

// Draws lots. The side of the last attack is less likely to come again.
bool CTAIBFireFromTP::ChooseAttackSide() {
	static constexpr f32 DEEP = 2000;
	const auto draw = [this](u32 side) {
		const i32 weight = m_dwAttackSides & side ? Random() % 101 + 1 : 0;
		return weight == 0 || side != m_eAttackSide ? weight : (TossCoin() ? weight : weight / 2) + 1;
	};
	const i32 left = draw(LEFT), right = draw(RIGHT), stand = draw(STAND);
	if (left + right + stand == 0) {
		return false;
	}
	m_bStandPoint = stand > std::max(left, right);
	m_eAttackSide = m_bStandPoint ? STAND : left > right ? LEFT : RIGHT;
	m_vAttackPoint = m_pMoveGoal->pos;
	if (!m_bStandPoint) {
		m_vAttackPoint += GetLeftOf(*m_pTactic) * (m_eAttackSide == LEFT ? m_pTactic->distance : -m_pTactic->distance);
	}
	m_vAttackPoint = NavTrace(m_vAttackPoint, m_vAttackPoint - QVec3{0, DEEP, 0}, *m_pActor->GetLocalBox(), 0).end;
	return true;
}

// --- A frame

bool CTAIBFireFromTP::Evaluate() {
	static constexpr f32 ROOM = 1.5f;
	if (m_pMoveGoal && m_pTactic) {
		g_pGroundNodes->OccupyNodes(m_pMoveGoal, ROOM * m_pTactic->distance, m_pActor, true);
	}
	if (!m_pActor->HasEnemy()) {
		return End(ebrResultError);
	}
	if (UpdateSubBehavior()) {
		return true;
	}
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	if (enemy && (m_pActor->m_dwActorState & AISS_ALARM) && m_pActor->m_nAlarmType == eatReload && m_pActor->GetLinkedEntity() == enemy) {
		m_fEnemyReloadTime = g_fAITime;
	}
	if (CheckTactic() == -1) {
		return End(ebrNodeNotSafe);
	}
	if (!RunState()) {
		return End(ebrResultError);
	}
	m_pActor->m_pAttackBrain->Update();
	return true;
}

// He reloads only where he is hidden.
bool CTAIBFireFromTP::RunState() {
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	const bool mayReload = m_eState == HIDE_IN_SAFER && m_bOnPos;
	brain.m_dwFlags = mayReload ? brain.m_dwFlags & ~ABF_NO_RELOAD : brain.m_dwFlags | ABF_NO_RELOAD;
	brain.m_nAimModeRequest = m_eState == ATTACK_ENEMY && m_bOnPos ? 0 : 2;
	if (m_eState == MOVE_TO_SAFER) {
		return MoveToSafer();
	}
	m_pActor->AIC_MoveType(EMT_MOVE_RERUN);
	return m_eState == HIDE_IN_SAFER ? HideInSafer() : m_eState == ATTACK_ENEMY && AttackEnemy();
}

// --- From one state to another

bool CTAIBFireFromTP::LeaveState() {
	if (m_eState == ATTACK_ENEMY && m_bOnPos && !m_bEnemySeen) {
		m_dwAttackSides &= ~m_eAttackSide;
		if (!m_dwAttackSides) {
			return false;
		}
	}
	const bool isThere = m_eState == MOVE_TO_SAFER || (CheckTactic() != -1 && m_pActor->GetFrameNode() == m_pMoveGoal);
	m_bOnPos = false;
	if (isThere) {
		return EnterSafer();
	}
	m_eState = MOVE_TO_SAFER;
	ReleasePath();
	return true;
}

bool CTAIBFireFromTP::EnterSafer() {
	m_dwState |= AIBS_FACELOOKPOINT;
	m_fDuckTime = -1;
	m_eState = HIDE_IN_SAFER;
	if (m_eAttackSide == NO_SIDE) { // whether there will be one, and where he looks meanwhile
		if (!ChooseAttackSide()) {
			return false;
		}
		m_eAttackSide = NO_SIDE;
	}
	m_fStateEndTime = g_fAITime + RandomAround(m_fHideTime, TIME_SPREAD);
	SetMovePoint(m_pMoveGoal->pos);
	return true;
}

// When he has hidden for long enough, or the enemy reloads.
bool CTAIBFireFromTP::IsAttackDue() {
	static constexpr f32 RELOAD_TIME = 4;
	return !IsAttackBusy() && (g_fAITime > m_fStateEndTime || g_fAITime - m_fEnemyReloadTime < RELOAD_TIME);
}

bool CTAIBFireFromTP::StartAttack() {
	m_eState = ATTACK_ENEMY;
	m_fStateEndTime = g_fAITime + RandomAround(m_fAttackTime, TIME_SPREAD);
	m_fDuckTime = 0;
	if (!ChooseAttackSide()) {
		return false;
	}
	SetMovePoint(m_vAttackPoint);
	m_bOnPos = m_bEnemySeen = false;
	if ((m_pActor->m_dwActorSettings & AIAP_JUMPFROMSAFER) && TossCoin()) {
		m_flNextJumpTime = g_fAITime + m_fAttackTime;
	}
	m_nAttackExtensions = 3;
	return true;
}

// He waits longer for an enemy whom he hasn't seen yet.
bool CTAIBFireFromTP::IsAttackOver() {
	if (HasDamageAlarm() || IsAttackBusy()) {
		return true;
	}
	if (g_fAITime <= m_fStateEndTime) {
		return false;
	}
	if (m_bEnemySeen || m_nAttackExtensions == 0) {
		return true;
	}
	m_fStateEndTime = g_fAITime + RandomAround(m_fAttackTime, TIME_SPREAD);
	m_nAttackExtensions--;
	return false;
}

// False when he has come too late too often.
bool CTAIBFireFromTP::CountTimeout() {
	m_nTimeouts -= m_nTimeouts > 0;
	return m_nTimeouts > 0;
}

// --- To the cover

bool CTAIBFireFromTP::MoveToSafer() {
	const auto arrive = [this] {
		const bool isThere = LeaveState();
		if (isThere) {
			SetResult(ebrReady);
		}
		return isThere;
	};
	InvalidateNodeDistance();
	m_pActor->AIC_StandUp();
	if (m_pPath) {
		PassNode();
		if (!m_pCurrent && CheckTactic() != -1) {
			return arrive();
		}
	}
	if (PathNotActual(m_pActor->AIR_LastEnemyPos())) {
		m_pCurrent = m_pActor->GetFrameNode();
		if (!ChangeGoal()) {
			return false;
		}
		if (m_pCurrent == m_pMoveGoal) {
			return arrive();
		}
		if (m_pCurrent && !FindNewPath(true)) {
			return false;
		}
	}
	UpdateMovement();
	return (!m_pCurrent || MoveAlongPath(true)) && CheckStuckTimeout();
}

// --- Hidden

bool CTAIBFireFromTP::HideInSafer() {
	if (!m_bOnPos && MovePointApproached(GetBodyRadius(*m_pActor)) && (m_eAttackSide != STAND || IsDucked())) {
		Halt();
		m_bOnPos = true;
		m_fDuckTime = -1;
	}
	return m_bOnPos ? WatchFromSafer() : ReturnToSafer();
}

bool CTAIBFireFromTP::ReturnToSafer() {
	static constexpr f32 ASTRAY = 2.5f, LEAST = 500; // who rises behind a low wall may have no way to step out
	if (m_flMovePointDistance > ASTRAY * std::max(m_pTactic->distance, LEAST)) {
		return false;
	}
	if (g_fAITime > m_fDuckTime) {
		DrawPose(2, 1, m_eAttackSide == STAND);
	}
	TakePose();
	UpdateMovement();
	SteerToNode(*m_pMoveGoal);
	ApplyStraightMove();
	return g_fAITime <= m_fStateEndTime || (CountTimeout() && StartAttack());
}

bool CTAIBFireFromTP::WatchFromSafer() {
	FaceLike(VectorToAngles(GetLookDirection()));
	const bool isHurt = HasDamageAlarm(), isThreatened = isHurt || IsSeen();
	if (g_fAITime > m_fDuckTime || (isThreatened && !m_bDucked && m_pActor->AIR_CanDuck())) {
		DrawPose(2, 1.5f, m_eAttackSide == STAND || isThreatened);
	}
	m_bDucked |= m_eAttackSide == STAND;
	if (g_fAITime > m_fNodeNotSafeTime && IsDucked() && isHurt) {
		m_fNodeNotSafeTime = g_fAITime + 0.4f + 0.2f * RandomShare();
		SetResult(ebrNodeNotSafe);
	}
	m_pActor->AIC_StopMove();
	m_pActor->CountAsStanding();
	if (IsAttackDue()) {
		if (!StartAttack()) {
			return false;
		}
	} else if (!SeesEnemy()) {
		m_pActor->m_pAttackBrain->m_dwFlags |= ABF_RELOAD_EARLY;
	}
	TakePose();
	return true;
}

// How far he sees towards a body there.
f32 CTAIBFireFromTP::GetClearLength(const QVec3& point) {
	QVec3 centre;
	m_pActor->GetCenterOffset(centre);
	const QVec3 eye = m_pActor->GetEyePosition();
	const TraceResult way = NavTrace(eye, point + centre, {}, SIGHT_MASK);
	return way.startSolid ? 0 : Distance(eye, way.end);
}

// Looks at an alarm or at the enemy, or otherwise to where he will step out.
QVec3 CTAIBFireFromTP::GetLookDirection() {
	static constexpr f32 OPEN = 2000;
	enum : u32 { TO_ALARM };
	const QVec3& origin = m_pActor->origin;
	const bool stepsAside = m_eAttackSide == LEFT || m_eAttackSide == RIGHT;
	QVec3 alarm;
	i32 kind;
	f32 weight;
	LookAround(&alarm, &kind);
	if (!m_pActor->AIR_LastEnemyTrue() && m_nLookAroundState == TO_ALARM) {
		const bool isOpen = GetClearLength(alarm) > OPEN;
		IsAlarmGlanceDue(&weight); // the next one comes later
		if (isOpen) {
			return alarm - origin;
		}
	} else if (!stepsAside && GetClearLength(m_pActor->AIR_LastEnemyPos()) > OPEN) {
		return m_pActor->AIR_LastEnemyPos() - origin;
	}
	if (stepsAside) {
		return m_vAttackPoint - origin;
	}
	if (const CEntity* enemy = m_pActor->AIR_GetEnemyPtr()) {
		return enemy->origin - origin;
	}
	const QVec3 left = GetLeftOf(*m_pTactic);
	return TossCoin() ? -left : left;
}

// --- Outside

bool CTAIBFireFromTP::AttackEnemy() {
	if (m_bStandPoint) {
		m_bDucked = false;
	} else if (!SeesEnemy() && m_bOnPos && !m_bEnemySeen) {
		m_fDuckTime = g_fAITime + 2 + 2 * RandomShare();
		m_bDucked = false; // to see over an obstacle
	} else if (g_fAITime > m_fDuckTime) {
		DrawPose(4, 2, false);
	}
	TakePose();
	if (!m_bOnPos && HasSteppedOut()) {
		Halt();
		m_bOnPos = true;
	}
	if (!m_bOnPos) {
		return StepOut();
	}
	m_pActor->AIC_StopMove();
	QVec3 target = m_pActor->AIR_LastEnemyPos();
	if (!m_pActor->AIR_LastEnemyTrue()) {
		QVec3 alarm;
		i32 kind;
		LookAround(&alarm, &kind);
		if (m_nLookAroundState == 0) {
			target = alarm;
		}
	}
	m_bEnemySeen |= SeesEnemy();
	if (IsAttackOver()) {
		return LeaveState();
	}
	TurnTo(target);
	return true;
}

// Or has gone past the point.
bool CTAIBFireFromTP::HasSteppedOut() {
	const bool isNear = MovePointApproached(GetBodyRadius(*m_pActor));
	if (m_eAttackSide == STAND) {
		return isNear && !IsDucked();
	}
	const QVec3 ahead = m_vAttackPoint - m_pActor->origin, walked = m_pActor->origin - m_pMoveGoal->pos;
	return isNear || (VectorLength(ahead) < VectorLength(walked) && Dot(ahead, walked) < 0);
}

bool CTAIBFireFromTP::StepOut() {
	UpdateLookPoint();
	SteerToPoint(m_vAttackPoint);
	m_pActor->AIC_BodyYawToEnemy();
	if (ApplyStraightMove()) {
		JumpOut();
	}
	return g_fAITime <= m_fStateEndTime || (CountTimeout() && LeaveState());
}

void CTAIBFireFromTP::JumpOut() {
	static constexpr f32 SHORTER = 0.8f, LONGER = 1.2f, FAST = 1000;
	const f32 way = Distance(m_pActor->origin, m_vAttackPoint), jump = m_pActor->m_JumpParameters[2];
	if ((m_pActor->m_dwActorSettings & AIAP_JUMPFROMSAFER) && way > SHORTER * jump && way < LONGER * jump && m_pActor->AIR_CanJump() &&
	    g_fAITime > m_flNextJumpTime && m_pActor->m_flVelocity > FAST) {
		m_pActor->AIC_Jump();
		m_flNextJumpTime = g_fAITime + m_fAttackTime;
	}
}

// --- His body

// He only starts to walk when his legs point in that direction. Returns whether they do.
bool CTAIBFireFromTP::ApplyStraightMove() {
	static constexpr f32 TURNED = 5;
	const bool isTurned = GetTurnLeft() < TURNED;
	if (isTurned) {
		ApplyMoveDirectionBits();
	} else {
		Halt(); // otherwise he would run on in a curve
	}
	return isTurned;
}

// Chooses between ducked and standing, for that many seconds.
void CTAIBFireFromTP::DrawPose(f32 seconds, f32 spread, bool mustDuck) {
	m_fDuckTime = g_fAITime + seconds + spread * RandomShare();
	m_bDucked = m_pActor->AIR_CanDuck() && (mustDuck || TossCoin());
}

void CTAIBFireFromTP::TakePose() {
	m_pActor->AIC_SetDucked(m_bDucked);
}

bool CTAIBFireFromTP::IsDucked() const {
	return m_pActor->m_dwMonsterFlags & MNF_DUCKED;
}

bool CTAIBFireFromTP::SeesEnemy() const {
	return m_pActor->m_nVisibilityWork[0] > 0;
}

// Whether any enemy known to the squad can see him.
bool CTAIBFireFromTP::IsSeen() const {
	const CTAIMaster* squad = m_pActor->m_pMaster;
	return squad && m_pActor->m_nMasterSlot >= 0 && squad->m_Friends[m_pActor->m_nMasterSlot].m_nMaxEVis > 0;
}

// --- Debugging and saving

void CTAIBFireFromTP::DebugDraw(bool drawPath) {
	static constexpr BBox MARK = {{-200, -200, -200}, {200, 200, 200}};
	CTAIBaseBehavior::DebugDraw(drawPath);
	if (m_eState != MOVE_TO_SAFER && gm->pRender) {
		const BBox box = {m_vAttackPoint + MARK.min, m_vAttackPoint + MARK.max};
		gm->pRender->DrawBox(&box, 0xFFFF0000, nullptr, false);
	}
}

TText CTAIBFireFromTP::GetDebugInfo() {
	static constexpr const char* STATES[] = {"<error>", "MoveToSafer", "HideInSafer", "AttackEnemy"};
	static constexpr const char* SIDES[] = {"NONEATTACK", "LEFTATTACK", "RIGHTATTACK", "<ERROR>", "STANDATTACK"};
	return MakeText("%s\nMode:%s %s;  timer:%.2f\nAttack:%s;   States:%s%s%s", CTAIBaseBehavior::GetDebugInfo().text, STATES[m_eState],
	                m_bOnPos ? "onpos true" : "onpos false", f64(m_fStateEndTime - g_fAITime), SIDES[m_eAttackSide],
	                m_dwAttackSides & LEFT ? "left " : "", m_dwAttackSides & RIGHT ? "right " : "", m_dwAttackSides & STAND ? "stand" : "");
}

void CTAIBFireFromTP::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_fDuckTime);
	media.Archive(m_fMaxDistance);
	media.Archive(m_eState);
	media.Archive(m_eAttackSide);
	media.Archive(m_fStateEndTime);
	g_pGroundNodes->ArchiveTacticRef(media, m_pTactic);
	media.Archive(m_vAttackPoint);
	media.Archive(m_fAttackTime);
	media.Archive(m_fHideTime);
	media.ArchiveSigned(m_dwAttackSides);
	media.Archive(m_nTimeouts);
	media.Archive(m_nAttackExtensions);
	media.Archive(m_bStandPoint);
	media.Archive(m_bOnPos);
	media.Archive(m_bDucked);
	media.Archive(m_bEnemySeen);
	media.Archive(m_fMinDistance);
	media.Archive(m_fEnemyReloadTime);
	media.Archive(m_fNodeNotSafeTime);
	media.Require(m_eState <= ATTACK_ENEMY && m_eAttackSide <= STAND, "state of an attack from cover");
	if (!media.saving) {
		m_vMark = m_pActor->origin; // for older saves
	}
}
