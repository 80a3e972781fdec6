#include "game/ai/behaviours/companions/follow.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/ai_timer.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/text/text_tools.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/monster_shadow.h"

void CTAIBFollow::SetParametrs(const CVarsContainer& words) {
	static constexpr const char* SIDES[] = {"followleftside", "followrightside", "followbehind"};
	i32 side = 0;
	if (ReadWord(words.GetString(1), SIDES, side)) {
		m_nReserved16 = side + 1;
	} else if (words.count > 1) {
		gm->Warning(0, "Error bad parameter %s; actor %s", words.GetString(1), m_pActor->GetPrintName());
	}
	ReadTravelGait(words, 2, *m_pActor, m_eMoveMode, TG_AUTO, "");
	if (words.count > 3) {
		const CEntity* leader = g_pEM->FindEntityByName(words.GetString(3));
		if (leader && leader != m_pActor) {
			m_Leader = TEntityRef(leader);
		} else if (g_developer) {
			TellOfBadWords(MakeText("Marker entity does not exist %s", words.GetString(3)).text);
		}
	}
	ReadNumber(words, 4, m_fFollowDistance);
	if (const CEntity* leader = m_Leader.Get(); leader && HasBody(*leader)) {
		m_fFollowDistance = std::max(m_fFollowDistance, CLOSEST);
	}
}

// --- Beginning and end

bool CTAIBFollow::Begin() {
	m_NoEscape.Keep(m_pActor->m_dwActorSettings & AIAP_NOESCAPEPRJ);
	m_fLeaderWalked = g_fAITime;
	SetState(WAIT);
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
	m_dwState |= AIBS_CHECKTARGETMOVE;
	return true;
}

void CTAIBFollow::Stop() {
	ReleaseBody();
	m_NoEscape.PutBackFlag(m_pActor->m_dwActorSettings, AIAP_NOESCAPEPRJ);
}

const CMonsterShadow* CTAIBFollow::GetBody(const CEntity& who) {
	return HasBody(who) ? static_cast<const CMonster&>(who).m_pShadow : nullptr;
}

// Also on a boat that drives, on a lift that rises, or hopping on the spot.
bool CTAIBFollow::IsStanding(const CEntity& leader) {
	static constexpr f32 STANDS = 100;
	const CMonsterShadow* body = GetBody(leader);
	if (body && body->m_vLiftSpeed != QVec3{}) {
		return body->m_fMoveSpeed == 0 && body->m_fSideSpeed == 0;
	}
	return std::hypot(leader.m_vVelocity.x, leader.m_vVelocity.z) < STANDS;
}

// Who hops on a slope slides a little as he lands.
bool CTAIBFollow::IsWalking(const CEntity& leader) {
	const CMonsterShadow* body = leader.m_dwType == ET_PLAYER ? GetBody(leader) : nullptr;
	return !IsStanding(leader) && (!body || body->m_fMoveSpeed != 0 || body->m_fSideSpeed != 0);
}

// The origin of a player at a gun is at its camera: beside that every place would be in the air.
QVec3 CTAIBFollow::GetFeet(CEntity& leader) {
	QVec3 feet = leader.origin;
	if (leader.m_dwType == ET_PLAYER) {
		leader.GetOrigin(feet, BP_BASE);
	}
	return feet;
}

// A marker doesn't.
bool CTAIBFollow::HasBody(const CEntity& leader) {
	return leader.m_dwType & ET_MONSTER;
}

bool CTAIBFollow::IsPerson(const CEntity& leader) {
	return leader.m_dwType & (ET_ACTOR | ET_PLAYER);
}

// Of the boat or platform that carries him.
QVec3 CTAIBFollow::GetDeckSpeed(const CEntity& who) {
	const CMonsterShadow* body = GetBody(who);
	return body ? body->m_vLiftSpeed : QVec3{};
}

bool CTAIBFollow::IsUnderWay(const CEntity& who) {
	const CMonsterShadow* body = GetBody(who);
	return body && body->IsUnderWay();
}

// A driver's place sways with the camera of his vehicle, so it is that which his companions stay with. A gun would have them in the
// gunner's back.
CEntity* CTAIBFollow::FindVehicle(CEntity* leader) {
	const CMonster* driver = leader ? leader->GetMonster() : nullptr;
	CEntity* vehicle = driver ? driver->m_nVehicle.Get() : nullptr;
	const bool drives = vehicle && vehicle->m_dwType == ET_TECHNICS && static_cast<const CTechnics*>(vehicle)->m_eTechKind == ETK_VEHICLE;
	return drives ? vehicle : leader;
}

bool CTAIBFollow::Evaluate() {
	if (UpdateSubBehavior()) {
		return true;
	}
	CEntity* leader = FindVehicle(m_Leader.Get());
	if (!leader) {
		return End(ebrResultError);
	}
	m_vLeader = GetFeet(*leader);
	NotePlaceOf(*leader);
	NoteCourseOf(*leader);
	TakeGait();
	InvalidateNodeDistance();
	FindSpot(*leader);
	ChooseState(*leader);
	const CMonsterShadow* body = GetBody(*leader);
	const bool isSteering = body && GetGameTime() < body->m_nInputUntil; // he may press against somebody, and not get on
	if ((isSteering && !m_pActor->AIR_GetEnemyPtr()) || !IsStanding(*leader) || m_eState == EXACT_MOVE) {
		m_pActor->YieldToPlayers();
	} else if (!m_pActor->AIR_IsPlaceTaken(m_pActor->origin)) {
		m_pActor->YieldToPlayers(leader); // in a doorway he would lock the other players in
	}
	switch (m_eState) {
	case MOVE_TO_POINT:
		if (!MoveToSpot()) {
			return End(ebrResultError);
		}
		if (m_eState == EXACT_MOVE) {
			StepOntoSpot(*leader); // now: in the next frame he may be sent to the path again, and would stand for ever
		}
		break;
	case EXACT_MOVE: StepOntoSpot(*leader); break;
	default: Wait(*leader); break;
	}
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
	UpdateAttack(2);
	return true;
}

void CTAIBFollow::FindSpot(const CEntity& leader) {
	const bool helps = HelpsLeader(leader);
	if (m_fFloor == FLT_MAX || (IsWalking(leader) && !FindPlatform(leader))) {
		m_fFloor = m_vLeader.y;
	}
	if (IsStaying(leader) && (helps || m_pActor->AIR_GetEnemyPtr()) && HasBody(leader) && IsNear(leader, m_pActor->origin)) {
		ChoosePost(leader, helps ? m_vFight : m_pActor->AIR_LastEnemyPos());
		m_vSpot = m_vPost;
		m_bChosen = false;
		return;
	}
	m_bPosted = false;
	m_fHelpsUntil = -1; // his leader's next shot tells where he fights now
	ChoosePlace(leader);
}

void CTAIBFollow::TakeGait() {
	if (m_eMoveMode != TG_AUTO || m_pPath) {
		TakeTravelGait(*m_pActor, m_eMoveMode, GetDistance() <= m_fFollowDistance ? EMT_MOVE_WALK : EMT_MOVE_RUN);
	}
}

void CTAIBFollow::SetState(State state) {
	SetBits(m_pActor->m_dwActorSettings, AIAP_NOESCAPEPRJ, state == EXACT_MOVE || m_NoEscape.Get()); // nothing stops his last steps
	if (state == EXACT_MOVE) {
		SteerToPoint(m_vSpot);
	} else {
		StopPointApproach();
	}
	if (state == WAIT && m_eState != WAIT) {
		Halt();
	}
	if (state == MOVE_TO_POINT && m_eState != MOVE_TO_POINT) {
		static constexpr f32 OLD = 5; // seconds
		// Meanwhile he didn't walk to the node: he hasn't failed to reach it, and mustn't close it to everybody.
		m_flBlockedSince = 0;
		if (m_pCurrent && m_pCurrent->id == m_nWayOut && g_fAITime - m_flPathSearchTime > OLD) {
			ReleasePath(); // it would lead him back to where he was once stuck
		} else if (g_fAITime > m_flNodeTime) {
			m_dwState |= AIBS_PATHNOTACTUAL;
		} else {
			const f32 before = m_flNodeTime;
			UpdateNodeTime();
			m_flNodeTime = std::max(m_flNodeTime, before); // close to the node it would be over at once
		}
	}
	m_eState = state;
}

// --- Coming to rest

// From the floor below it he is still on his way, or waits for the lift.
bool CTAIBFollow::IsNearSpot() const {
	return GetDistance() <= FAR + m_fFollowDistance && std::fabs(m_pActor->origin.y - m_vSpot.y) <= STOREY;
}

// Whether he can go straight to his leader, and since when he has been near his place, which also changes when his leader only turns.
// From behind a wall or below a floor his way may still be long.
void CTAIBFollow::NoteLeader(const CEntity& leader) {
	static constexpr f32 SAME_PLACE = 300;
	m_bCutOff = IsCutOff(m_bPosted ? m_vSpot : m_vLeader, m_pActor->origin);
	if (Distance(m_vSpot, m_vPlace) > SAME_PLACE) {
		m_vPlace = m_vSpot;
		m_fNearSince = -1;
		m_dwState &= ~AIBS_WENTROUND; // GoRound may help him again
	} else if (m_fNearSince < 0 && IsNearSpot() && (!m_bCutOff || GetDistance() <= FAR)) {
		m_fNearSince = g_fAITime;
	}
}

// Near a standing leader he gives up the last steps after a while. Otherwise he would walk against a wall before his place, or to and fro
// where no way leads to it.
bool CTAIBFollow::GivesUp(const CEntity& leader) {
	static constexpr f32 PATIENCE = 3, BEFORE_WALLS = 0.7f, LONGEST = 15;
	const f32 distance = GetDistance();
	const bool isBlocked = m_eState == EXACT_MOVE && IsBlocked();
	const bool hasTriedAll = m_fNearSince >= 0 && g_fAITime - m_fNearSince > LONGEST && IsNearSpot();
	const bool isAlmostThere = (distance <= NEAR && !m_bCutOff) || isBlocked || hasTriedAll;
	if (!IsStanding(leader) || !isAlmostThere) {
		m_fStillTimer = -1;
		return false;
	}
	const f32 until = g_fAITime + (hasTriedAll ? 0 : isBlocked ? BEFORE_WALLS : PATIENCE);
	m_fStillTimer = m_fStillTimer < 0 ? until : std::min(m_fStillTimer, until);
	return g_fAITime > m_fStillTimer;
}

// He stays until he is pushed away or has another place, and is given the whole time again then.
void CTAIBFollow::Rest() {
	m_fHoldDistance = GetDistance();
	m_bHolding = true;
	m_fNearSince = m_fStillTimer = -1;
	SetState(WAIT);
}

void CTAIBFollow::ChooseState(const CEntity& leader) {
	static constexpr f32 THERE = 50, STEP = 300, HOP = 900;
	static constexpr f32 STOPPED = 0.5f;             // seconds
	static constexpr f32 ALMOST_ALL_THE_WAY = 0.95f; // past doors; the graph leads round locked ones
	if (m_pActor->m_pShadow && m_pActor->m_pShadow->GetPassengerData()) {
		SetState(WAIT); // he rides, perhaps beside his leader, and keeps his seat
		return;
	}
	const f32 lastStep = HasBody(leader) ? 300 : THERE; // with each correction he would push his leader
	m_bHolding = m_bHolding && std::fabs(GetDistance() - m_fHoldDistance) <= lastStep;
	if (m_bHolding) {
		return;
	}
	// On a lift he stands still until he can step off: it may go on. Up there he begins anew, or he would give up on the way, and stay on it.
	const f32 rise = m_vSpot.y - m_pActor->origin.y;
	if (IsCarriedByLift() && (rise > STEP || rise < -HOP)) {
		m_fNearSince = m_fStillTimer = -1;
		SetState(WAIT);
		return;
	}
	if (IsUnderWay(*m_pActor)) {
		m_fAfloat = g_fAITime;
	} else if (m_fAfloat >= 0 && g_fAITime - m_fAfloat > STOPPED) {
		m_fAfloat = m_fNearSince = -1;
		m_dwState |= AIBS_REPATH; // the old way began where the boat has left, and would have him wait for it
	}
	NoteLeader(leader);
	const bool isStanding = IsStanding(leader), isNear = LevelDistance(m_pActor->origin, m_vLeader) <= m_fFollowDistance + FAR;
	const f32 distance = GetDistance();
	if (distance <= THERE && !m_bCutOff && (isStanding || m_bPosted)) {
		Rest();
		return;
	}
	if (isNear && !m_bCutOff && IsInTheAir(m_vSpot) && LeadsOverEdge(m_pActor->origin, m_vSpot - m_pActor->origin)) {
		SetState(WAIT);
		return;
	}
	const bool mayHopDown = m_bPosted || (m_vSpot.y < m_pActor->origin.y - STEP && !LeadsDownSoon());
	m_bInHollow = IsInHollow(*m_Leader.Get());
	if (m_bInHollow && (isNear || IsAtEdge())) {
		SetState(WAIT);
		return;
	}
	m_bBeyondEdge = m_bInHollow || (!mayHopDown && isNear && IsBeyondEdge(m_vSpot));
	m_bCutOff |= m_bBeyondEdge; // round the corner onto a bridge he would step off its side
	bool isFar = distance > FAR || m_bCutOff;
	// From open stairs the straight way to a post leads over their side, and from a doorway that to a place beside it against the wall.
	if (m_bPosted || (isStanding && (isNear || !isFar))) {
		const bool goesStraight = m_eState == EXACT_MOVE && m_fNearSince >= 0; // to the same place: so he does to the end, not to and fro
		const bool isFree = CanLeavePath(m_vSpot) && CanWalkStraight(m_vSpot, ET_DOOR | ET_DOOREX, ALMOST_ALL_THE_WAY);
		isFar = m_bBeyondEdge || (!goesStraight && !isFree);
	}
	const bool givesUp = GivesUp(leader);
	const bool isAboard = isFar && (IsOnSamePlatform(m_vSpot) || IsOnSamePlatform(m_vLeader)); // his place may be beyond its edge
	SetState(isFar && !isAboard ? MOVE_TO_POINT : EXACT_MOVE);                                 // a path would lead him off a boat
	if (givesUp) {
		Rest();
	}
}

// Who has his gun up turns to enemies and alarms. Otherwise he would only shoot at those beyond his leader.
void CTAIBFollow::Wait(const CEntity& leader) {
	m_pActor->AIC_StopMove();
	UpdateMovementOfGait();
	if (m_bPosted && g_fAITime < m_fHelpsUntil && !m_pActor->AIR_LastEnemyTrue()) {
		TurnTo(m_vFight);
		return;
	}
	if ((m_dwState & AIBS_FACELOOKPOINT) && (m_dwState & AIBS_LOOKPOINT)) {
		TurnTo(m_vLookPoint);
		return;
	}
	TurnToYaw(VectorYaw(IsBeside() && !IsLookedAt(leader) ? AngleForward(leader.angles) : m_vLeader - m_pActor->origin));
}

// --- Debugging and saving

TText CTAIBFollow::GetDebugInfo() {
	static constexpr const char* STATES[] = {"MoveToPoint", "ExactMove", "WaitonPosition"};
	return MakeText("%s\n%s\ndist:%.2f\nveloc: % .2f\n blockchangestate %d", CTAIBaseBehavior::GetDebugInfo().text,
	                m_eState < std::size(STATES) ? STATES[m_eState] : "Unknown", f64(GetDistance()),
	                f64(VectorLength(m_pActor->m_vVelocity)), i32(m_bHolding));
}

void CTAIBFollow::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	ArchiveUidFirst(m_Leader, media);
	media.Archive(m_vSpot);
	media.Archive(m_eMoveMode);
	media.Archive(m_eState);
	media.Archive(m_fFollowDistance);
	media.Archive(m_fStillTimer);
	media.Archive(m_fHoldDistance);
	m_NoEscape.Archive(media, *this);
	media.Archive(m_bHolding);
	media.Forget([this] {
		m_vPlace = {}; // he is given the whole time again
		m_bChosen = false;
		m_vLeaderPlace = {};
		m_fFloor = FLT_MAX;
		m_bPosted = false;
		m_fServedTime = m_fLeaderWalked = m_fLeaderStood = m_fHelpsUntil = m_fAfloat = -1;
		m_bCameRound = true; // he stays where he is
	});
	media.Require(m_eMoveMode < TG_COUNT && m_nReserved16 >= 0 && m_nReserved16 <= BEHIND_RIGHT, "gait or side of a follower");
}
