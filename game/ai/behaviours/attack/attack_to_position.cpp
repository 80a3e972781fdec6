#include "game/ai/behaviours/attack/attack_to_position.h"

#include <cmath>
#include <cstring>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/move/way_round_people.h"
#include "game/ai/behaviours/move/way_round_vehicle.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/text/text_tools.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/physic_shadow.h"

// --- Parameters

void CTAIBAttackToPosition::SetParametrs(const CVarsContainer& words) {
	ReadTravelGait(words, 1, *m_pActor, m_eMoveMode);
	if (words.count > 2) {
		ReadTarget(words);
	}
	ReadNumber(words, 4, m_fMaxDistance);
	const char* manner = words.GetString(5);
	const bool isBoth = std::strcmp(manner, "noturn&exact") == 0;
	m_bExact |= isBoth || std::strcmp(manner, "exact") == 0;
	m_bNoTurn |= isBoth || std::strcmp(manner, "noturn") == 0;
}

void CTAIBAttackToPosition::ReadTarget(const CVarsContainer& words) {
	const char* mode = words.GetString(2);
	if (std::strcmp(mode, "movetoenemy") == 0) {
		m_eTargetMode = ENEMY;
	} else if (std::strcmp(mode, "movetomarker") == 0) {
		ReadMarker(words, MARKER);
	} else if (std::strcmp(mode, "movetomarkerexact") == 0) {
		ReadMarker(words, MARKER_EXACT);
	} else if (std::strcmp(mode, "movetomarkerstrafe") == 0) {
		ReadMarker(words, MARKER_STRAFE);
	} else if (std::strcmp(mode, "movetoposition") == 0) {
		ReadPosition(words);
	} else {
		TellOfBadWords(MakeText("Bad mode %s", mode).text);
	}
}

void CTAIBAttackToPosition::ReadMarker(const CVarsContainer& words, Target target) {
	const CEntity* marker = FindNamedMarker(words, 3);
	if (!marker) {
		return;
	}
	m_Marker = TEntityRef(marker);
	m_eTargetMode = target;
	m_vTarget = marker->origin;
	m_EventInfo.lastWP = marker->dwNumber;
}

// The place can be a position or the number of a node.
void CTAIBAttackToPosition::ReadPosition(const CVarsContainer& words) {
	CEventVar place = words.Get(3);
	place.DetectType();
	if (place.type == EVT_VECTOR) {
		m_vTarget = place.GetVector();
		m_eTargetMode = POSITION;
	} else if (place.type == EVT_INTEGER) {
		const i32 node = place.GetInt();
		const bool exists = node >= 0 && node < g_pGroundNodes->nodeCount;
		if (exists) {
			m_vTarget = g_pGroundNodes->nodes[node].pos;
		}
		m_eTargetMode = exists ? POSITION : NOWHERE;
	}
}

void CTAIBAttackToPosition::FillEventInfo() {
	CTAIBaseBehavior::FillEventInfo();
	m_EventInfo.lastWP = m_Marker.GetIndex();
}

// --- Beginning and end

// The graph leads round a closed barrier or door, too, and round vehicles that stand beside each other. A single one he passes by himself.
static bool IsInStraightReach(const CTAIBaseBehavior& walker, const QVec3& place) {
	static constexpr f32 ALMOST_ALL_THE_WAY = 0.95f;
	if (!walker.CanLeavePath(place) || !walker.CanWalkStraight(place, ET_CUSTOM | ET_DOOR | ET_DOOREX, ALMOST_ALL_THE_WAY)) {
		return false;
	}
	const QVec3 step = FindStepRoundVehicle(walker.m_pActor->origin, place);
	return step == place ? walker.CanWalkStraight(place, ET_TECHNICS, ALMOST_ALL_THE_WAY) : walker.CanLeavePath(step);
}

bool CTAIBAttackToPosition::Begin() {
	m_NoEscapePrj.Keep(m_pActor->m_dwActorSettings & AIAP_NOESCAPEPRJ);
	m_dwState |= AIBS_CHECKTARGETMOVE;
	m_vAnchor = m_pActor->origin;
	ApplyMoveMode();
	SetPhase(m_bExact && IsInStraightReach(*this, m_vTarget) ? EXACT_MOVE : MOVE_TO_POINT);
	if (!UpdateTarget()) {
		return false;
	}
	const CEntity* marker = m_eTargetMode == POSITION ? nullptr : m_Marker.Get();
	m_bMovingTarget = m_eTargetMode == ENEMY || (marker && (marker->m_dwType & ET_FREEMOVE));
	Cry();
	if (!CTAIBaseBehavior::Begin()) {
		// An actor who stands at the last node already may still have to walk some steps. In a fight he leaves out the last one.
		static constexpr f32 STEP = 1000;
		const bool isFar = !m_bMovingTarget && !SeesEnemy() && LevelDistance(m_pActor->origin, m_vTarget) > STEP;
		const bool isPrecise = m_eTargetMode == MARKER_EXACT || m_bExact || isFar || !m_pActor->AIR_LastEnemyNoDoubt();
		if (!m_bHasResult || m_dwResult != ebrGoalReached || !isPrecise) {
			return false;
		}
		SetPhase(EXACT_MOVE);
	}
	return UpdatePhase();
}

void CTAIBAttackToPosition::Cry() {
	static constexpr i32 ATTACK_CRY = 12, GO_CRY = 20;
	static constexpr f32 NEAR = 5000, TOWARDS = 0.7f;
	i32 cry = ATTACK_CRY;
	if (m_eTargetMode != ENEMY) {
		const QVec3 way = m_vTarget - m_pActor->origin;
		if (VectorLength(way) <= NEAR) {
			return;
		}
		const bool isAtEnemy = m_pActor->HasEnemy() && Dot(Normalized(way), m_pActor->AIR_DirToEnemy()) > TOWARDS;
		cry = isAtEnemy ? ATTACK_CRY : GO_CRY;
	}
	m_pActor->PlayAICry(cry, -1);
}

void CTAIBAttackToPosition::Stop() {
	ReleaseBody();
	m_NoEscapePrj.PutBackFlag(m_pActor->m_dwActorSettings, AIAP_NOESCAPEPRJ);
}

bool CTAIBAttackToPosition::Evaluate() {
	static constexpr f32 PATIENCE = 3;
	const bool fights = m_ePhase == STAY_ATTACK;
	const bool isHitInFight = HasDamageAlarm() && m_pActor->AIR_LastEnemyActual(); // otherwise he would look for a far shooter for ever
	if (fights && (isHitInFight || (m_pActor->AIR_LastEnemyNoDoubt() && GetVisibilityToEnemy() != 0))) {
		m_fStayAttackTime = g_fAITime;
	} else if (fights && g_fAITime - m_fStayAttackTime > PATIENCE) {
		EndSubBehavior(STOP_NOW, false);
		SetPhase(MOVE_TO_POINT);
	}
	if (UpdateSubBehavior()) {
		return true;
	}
	if (!UpdatePhase()) {
		return false;
	}
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	brain.m_dwFlags |= ABF_NO_RELOAD;
	brain.m_nAimModeRequest = 2;
	AttackWith(brain.m_dwEnabledTypes & ~(1u << EAT_GRENADE));
	return true;
}

// --- Where to, and how

bool CTAIBAttackToPosition::UpdateTarget() {
	switch (m_eTargetMode) {
	case ENEMY:
		if (!m_pActor->HasEnemy()) {
			return End(ebrEnemyDisappear);
		}
		m_vTarget = m_pActor->AIR_LastEnemyPos();
		return true;
	case MARKER:
	case MARKER_EXACT:
	case MARKER_STRAFE:
		if (const CEntity* marker = m_Marker.Get()) {
			m_vTarget = marker->origin;
			return true;
		}
		return End(ebrResultError);
	case POSITION: return true;
	default: return End(ebrResultError);
	}
}

// Near the end he goes slower.
i32 CTAIBAttackToPosition::GetAutomaticGait() const {
	const bool isNearEnd = IsNearPathEnd(*m_pPath);
	if (m_pActor->HasEnemy()) {
		return isNearEnd ? EMT_MOVE_WARY : EMT_MOVE_RERUN;
	}
	return isNearEnd ? EMT_MOVE_WALK : EMT_MOVE_RUN;
}

void CTAIBAttackToPosition::ApplyMoveMode() {
	if (m_eMoveMode != TG_AUTO || m_pPath) {
		TakeTravelGait(*m_pActor, m_eMoveMode, m_eMoveMode == TG_AUTO ? GetAutomaticGait() : 0);
	}
}

bool CTAIBAttackToPosition::SetPhase(Phase phase) {
	if (phase == EXACT_MOVE && GoRoundWallBefore(m_vTarget)) {
		phase = MOVE_TO_POINT;
	}
	if (phase == EXACT_MOVE) {
		SteerToPoint(m_vTarget);
		if (m_eTargetMode == MARKER_STRAFE && !LookLikeMarker()) {
			return false;
		}
		m_pActor->m_dwActorSettings |= AIAP_NOESCAPEPRJ;
	}
	m_ePhase = phase;
	return true;
}

bool CTAIBAttackToPosition::UpdatePhase() {
	return m_ePhase == MOVE_TO_POINT ? MoveToPoint() : m_ePhase != EXACT_MOVE || MoveExactly();
}

// --- Along the path

bool CTAIBAttackToPosition::MoveToPoint() {
	static constexpr f32 FLOOR = 1500; // the other one may be on a bridge above him
	if (!UpdateTarget()) {
		return false;
	}
	ApplyMoveMode();
	InvalidateNodeDistance();
	const bool isOnHisFloor = std::abs(m_vTarget.y - m_pActor->origin.y) < FLOOR;
	if (m_bMovingTarget && m_eTargetMode != ENEMY && isOnHisFloor && IsNearEnough(m_vTarget) && !IsWallBefore(m_vTarget)) {
		return SetPhase(EXACT_MOVE) && MoveExactly(); // the last node may be where the other one stands, or behind him
	}
	bool isArrived = !m_bMovingTarget && IsBeforeOthers(*this, m_vTarget);
	if (!isArrived && !FollowPath(&isArrived)) {
		return false;
	}
	if (isArrived) {
		SetPhase(EXACT_MOVE);
		return true;
	}
	return UpdateFacing() && WalkOn();
}

bool CTAIBAttackToPosition::FollowPath(bool* isArrived) {
	if (m_pCurrent) {
		static constexpr f32 AWAY = 2000;
		PassNode();
		const bool hasGoneOn = m_bMovingTarget && m_eTargetMode != ENEMY && Distance(m_vTarget, m_vPathTarget) > AWAY;
		if ((!m_pCurrent && !hasGoneOn) || IsTargetNearerThanLastNode()) {
			*isArrived = true;
			return true;
		}
	}
	if (!PathNotActual(m_vTarget)) {
		return true;
	}
	if (!ChangeGoal()) {
		return End(ebrResultError);
	}
	m_pCurrent = m_pActor->GetFrameNode();
	if (!m_pCurrent) {
		return true;
	}
	if (m_pCurrent == m_pMoveGoal) {
		SetPhase(EXACT_MOVE); // takes effect in the next frame
		return true;
	}
	if (!FindNewPath(true)) {
		return End(ebrPathNotFound);
	}
	*isArrived = PathFinished() && IsOnEasyLink() && IsInStraightReach(*this, m_vTarget);
	return true;
}

bool CTAIBAttackToPosition::IsOnEasyLink() const {
	const TNavLink* link = m_pPrevious && m_pCurrent ? m_pPrevious->FindLink(m_pCurrent->id) : nullptr;
	return link && !(link->flags & NLF_CLIMB);
}

bool CTAIBAttackToPosition::IsTargetNearerThanLastNode() const {
	const QVec3& here = m_pActor->origin;
	return m_pPath && !m_bMovingTarget && m_pPath->m_nCount > 0 && m_pCurrent == m_pPath->m_ppNodes[m_pPath->m_nCount - 1] &&
	       IsOnEasyLink() && LevelDistance(here, m_vTarget) < LevelDistance(here, m_pCurrent->pos) && IsInStraightReach(*this, m_vTarget);
}

// Some gaits let him turn to his enemy while he moves.
bool CTAIBAttackToPosition::UpdateFacing() {
	if (m_eTargetMode == MARKER_STRAFE) {
		return LookLikeMarker();
	}
	const bool canTurn = m_eMoveMode == TG_RERUN || m_eMoveMode == TG_WARY || m_eMoveMode == TG_DUCK;
	if ((canTurn && !m_bNoTurn) || (m_eMoveMode == TG_AUTO && m_pActor->HasEnemy())) {
		UpdateMovement();
		return true;
	}
	SetBits(m_dwState, AIBS_FACELOOKPOINT, m_eMoveMode == TG_RUSH);
	UpdateLookPoint();
	return true;
}

bool CTAIBAttackToPosition::LookLikeMarker() {
	static constexpr f32 AHEAD = 2000;
	const CEntity* marker = m_Marker.Get();
	if (!marker) {
		return End(ebrResultError);
	}
	QVec3 centre;
	m_pActor->GetCenterOffset(centre);
	LookAtPointOrEnemy(m_pActor->origin + centre + AngleForward(marker->angles) * AHEAD);
	return true;
}

// --- The last steps

// A marker can be in the wall below a window, and who is his goal stands in his way.
bool CTAIBAttackToPosition::IsNearEnough(const QVec3& place) const {
	static constexpr f32 BESIDE_WALL = 700, BESIDE_GOAL = 900, PATIENCE = 1;
	const f32 way = GetWayOfBody(place);
	return IsPrecise() ? HasRunAgainstWall(*this, place)
	                   : (way < BESIDE_WALL && m_flHeldUpFor > PATIENCE) ||
	                         (m_bMovingTarget && way < BESIDE_GOAL && m_pActor->AIR_IsPlaceTaken(m_vTarget));
}

// Whether he still has to go some steps to somebody, because no node is nearer to that one, or another visitor stands there.
static bool IsAway(const CActor& actor, const CEntity* goal) {
	static constexpr f32 BESIDE = 900;
	return goal && (goal->m_dwType & (ET_ACTOR | ET_PLAYER)) &&
	       (LevelDistance(actor.origin, goal->origin) > BESIDE || actor.AIR_IsPlaceTaken(actor.origin));
}

bool CTAIBAttackToPosition::MoveExactly() {
	static constexpr f32 LOOK = 1;
	static constexpr f32 PATIENCE = 2; // before a car in which the other one sits
	const CEntity* other = m_eTargetMode == ENEMY ? nullptr : m_Marker.Get();
	if (m_bMovingTarget && !(m_flHeldUpFor < PATIENCE && IsAway(*m_pActor, other) && CanLeavePath(other->origin))) {
		if (m_eTargetMode != ENEMY) {
			Halt();
		}
		return End(ebrGoalReached);
	}
	if (const CEntity* marker = m_Marker.Get()) {
		m_vTarget = marker->origin; // it may be on a boat
	}
	const bool follows = m_bMovingTarget && !m_pActor->AIR_IsPlaceTaken(m_vTarget); // somebody who walks
	const QVec3 place = IsPrecise() ? FindExactPlace(*this, m_vTarget) : FindFreePlace(*m_pActor, m_vTarget);
	const QVec3 goal = follows ? m_vTarget : place;
	const QVec3 step = PassOthers(*this, goal);
	const bool isPushing = IsPrecise() && !m_bMovingTarget && PushAwayFrom(*this, m_vTarget); // who stands idly at his marker
	const CPhysicShadow* body = m_pActor->GetMover();
	if (body && body->m_nMoveMode == MSJM_EXACT) {
		SteerToPoint(step);
		if (m_eTargetMode != MARKER_STRAFE) {
			LookStraight();
		} else if (!LookLikeMarker()) {
			return false;
		}
	}
	const bool isHeldUp = IsHeldUp(step == goal ? &goal : nullptr);
	const bool isWaiting = IsPrecise() ? WaitsForTurn(*this) : m_flHeldUpFor <= LOOK; // who stands at the marker may be about to leave
	const bool mayStay = (goal == m_vTarget && !isPushing) || !isWaiting;
	if (!ApplyMoveDirection(step, true) && step == goal && mayStay) {
		return End(ebrGoalReached);
	}
	if (!m_bMovingTarget && IsNearEnough(goal)) {
		Halt();
		return End(ebrGoalReached);
	}
	if (GoRoundIfHeldUp(goal)) {
		return SetPhase(MOVE_TO_POINT);
	}
	return !isHeldUp || End(ebrResultError);
}

// --- Fights on the way

bool CTAIBAttackToPosition::CheckSubBehaviors() {
	return CTAIBaseBehavior::CheckSubBehaviors() ||
	       StartByRules(*this, {{behavior_distancestayattack, "5 5 5000 6"}, {behavior_contactmain, ExitDistLine}});
}

static bool HasGun(const CActor& actor) {
	static constexpr u32 HANDS = 1u << EWI_NONE | 1u << EWI_MELEE;
	return actor.m_dwWeaponMask & ~HANDS;
}

// Whether nothing stands between him and where the shot came from that has just hit him, or a friend while he thought himself safe.
bool CTAIBAttackToPosition::IsShooterInView() {
	QVec3 alarm;
	i32 kind = eatNone;
	return IsAlarmPointVisible(&alarm, &kind) && (kind == eatDamage || (kind == eatOtherDamage && IsSurprised()));
}

bool CTAIBAttackToPosition::SubCondition_CTAIBDistanceStayAttack(u32 permission) {
	static constexpr f32 LAST_STEPS = 3000; // whoever is to go somewhere exactly may have a long way before them
	if (IsPointApproached() && LevelDistance(m_pActor->origin, m_vTarget) < LAST_STEPS) {
		return false;
	}
	if (!m_pActor->AIR_LastEnemyTrue()) {
		if (!HasGun(*m_pActor) || !IsShooterInView()) {
			return false; // unarmed he runs on, instead of standing before the shooter
		}
	} else if (m_ePhase == EXACT_MOVE || !SeesEnemy()) {
		return false; // whom a script sends knows his enemy through walls, and there a fight would only lead him back
	}
	const TNavNode* node = m_pActor->GetFrameNode();
	const bool hasWalkedOn = Distance(m_pActor->origin, m_vAnchor) > m_fMaxDistance || IsSurprised();
	if (!node || (node->flags & NNF_DOOR) || !hasWalkedOn) {
		return false;
	}
	StopPointApproach();
	SetPhase(STAY_ATTACK);
	m_fStayAttackTime = g_fAITime;
	m_vAnchor = m_pActor->origin;
	return true;
}

// Who has thought himself safe for a while turns at once when he or somebody beside him is hit, unless his order says that he must go on.
bool CTAIBAttackToPosition::IsSurprised() const {
	static constexpr f32 QUIET = 10;
	return !m_pActor->AIR_LastEnemyActual() && m_fMaxDistance <= USUAL_DISTANCE && g_fAITime - m_fStayAttackTime > QUIET;
}

// Otherwise each fight could lead him back farther than he had come since the last one, and he would never arrive. To the enemy
// himself he may always go.
bool CTAIBAttackToPosition::MayFightAt(const QVec3& place) const {
	static constexpr f32 AT_ENEMY = 1000;
	const bool isAtEnemy = m_eTargetMode == ENEMY && Distance(place, m_vTarget) < AT_ENEMY;
	return CTAIBaseBehavior::MayFightAt(place) && (isAtEnemy || Distance(place, m_vAnchor) <= m_fMaxDistance / 2);
}

void CTAIBAttackToPosition::RestoreAfterSubBehavior() {
	const i32 ended = m_pSubBehavior->GetType();
	if (ended == behavior_distancestayattack || ended == behavior_contactmain) { // and not when he only flinched
		m_vAnchor = m_pActor->origin;
	}
	SetPhase(MOVE_TO_POINT);
	m_pCurrent = m_pPrevious = nullptr;
}

// --- The way

bool CTAIBAttackToPosition::ChangeGoal() {
	const bool isNear = !m_bMovingTarget && IsOnSamePlatform(m_vTarget);
	m_pMoveGoal = isNear ? m_pActor->GetFrameNode() : FindNodeAt(m_vTarget, m_eTargetMode == ENEMY ? m_pActor : nullptr);
	return m_pMoveGoal != nullptr;
}

bool CTAIBAttackToPosition::FindNewPath(bool skipPassedNode) {
	TNodeSearch<TPositionMovement> search;
	search.m_wOptions = 0; // includes locked nodes
	return SearchOrderedPath(search, skipPassedNode, m_vTarget);
}

// --- Debugging and saving

TText CTAIBAttackToPosition::GetDebugInfo() {
	static constexpr const char* PHASES[] = {"MoveToPoint", "ExactMove", "StayAttack"};
	return MakeText("%s\n%s\ndist %f; max %f", CTAIBaseBehavior::GetDebugInfo().text,
	                m_ePhase < std::size(PHASES) ? PHASES[m_ePhase] : "Unknown", f64(Distance(m_pActor->origin, m_vAnchor)),
	                f64(m_fMaxDistance));
}

void CTAIBAttackToPosition::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	ArchiveUidFirst(m_Marker, media);
	media.Archive(m_vTarget);
	media.Archive(m_eTargetMode);
	media.Archive(m_eMoveMode);
	media.Archive(m_fMaxDistance);
	m_NoEscapePrj.Archive(media, *this);
	media.Archive(m_fStayAttackTime);
	media.Archive(m_ePhase);
	media.Archive(m_bMovingTarget);
	media.Archive(m_bExact);
	media.Archive(m_bNoTurn);
	media.Require(m_eMoveMode < TG_COUNT && m_ePhase <= STAY_ATTACK, "gait of an attack");
	if (!media.saving) {
		m_vAnchor = m_pActor->origin; // for older saves
	}
}
