#include "game/ai/behaviours/move/follow.h"

#include <algorithm>
#include <cmath>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/finding_criteria.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_timer.h"
#include "game/core/bits.h"
#include "game/core/game_cvars.h"
#include "game/core/parties.h"
#include "game/core/text/text_tools.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/weapon.h"

static constexpr f32 FAR = 2500;    // from his place: he needs a path
static constexpr f32 NEAR = 500;    // almost there
static constexpr f32 CLOSEST = 900; // to a leader with a body: closer he would push him ahead for ever
static constexpr f32 STEPS = 3000;  // of his leader, with which he doesn't go along in a fight

static bool IsStanding(const CEntity& leader) {
	static constexpr f32 STANDS = 100;
	return VectorLength(leader.m_vVelocity) < STANDS;
}

// A marker doesn't.
static bool HasBody(const CEntity& leader) {
	return leader.m_dwType & ET_MONSTER;
}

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
	SetState(WAIT);
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
	m_dwState |= AIBS_CHECKTARGETMOVE;
	return true;
}

void CTAIBFollow::Stop() {
	ReleaseBody();
	m_NoEscape.PutBackFlag(m_pActor->m_dwActorSettings, AIAP_NOESCAPEPRJ);
}

// A driver's place sways with the camera of his vehicle, so it is that which his companions stay with. A gun would have them in the
// gunner's back.
static const CEntity* FindVehicle(CEntity* leader) {
	const CMonster* driver = leader ? leader->GetMonster() : nullptr;
	const CEntity* vehicle = driver ? driver->m_nVehicle.Get() : nullptr;
	const bool drives = vehicle && vehicle->m_dwType == ET_TECHNICS && static_cast<const CTechnics*>(vehicle)->m_eTechKind == ETK_VEHICLE;
	return drives ? vehicle : leader;
}

bool CTAIBFollow::Evaluate() {
	if (UpdateSubBehavior()) {
		return true;
	}
	const CEntity* leader = FindVehicle(m_Leader.Get());
	if (!leader) {
		return End(ebrResultError);
	}
	TakeGait();
	InvalidateNodeDistance();
	FindSpot(*leader);
	ChooseState(*leader);
	if (!IsStanding(*leader) || m_eState == EXACT_MOVE) {
		m_pActor->YieldToPlayers();
	}
	switch (m_eState) {
	case MOVE_TO_POINT:
		if (!MoveToSpot()) {
			return End(ebrResultError);
		}
		if (m_eState == EXACT_MOVE) {
			StepOntoSpot(); // now: in the next frame he may be sent to the path again, and would stand for ever
		}
		break;
	case EXACT_MOVE: StepOntoSpot(); break;
	default: Wait(*leader); break;
	}
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
	UpdateAttack(2);
	return true;
}

void CTAIBFollow::TakeGait() {
	if (m_eMoveMode != TG_AUTO || m_pPath) {
		TakeTravelGait(*m_pActor, m_eMoveMode, GetDistance() <= m_fFollowDistance ? EMT_MOVE_WALK : EMT_MOVE_RUN);
	}
}

// --- Where to

f32 CTAIBFollow::GetDistance() const {
	return LevelDistance(m_pActor->origin, m_vSpot);
}

// Whether a wall or a floor is between the two places. The edge of a doorway and a wall with a window would hold him up, too.
bool CTAIBFollow::IsCutOff(const QVec3& from, const QVec3& to) {
	static constexpr f32 STOREY = 1900; // on stairs the two are nearer in height
	static constexpr BBox BODY = {{-250, 800, -250}, {250, 1300, 250}};
	const TraceResult way = NavTrace(from, to, BODY, GROUND_MASK);
	return !way.startSolid && (way.fraction < 1 || std::fabs(from.y - to.y) > STOREY);
}

// Round a vehicle there has to be more room than round a person.
f32 CTAIBFollow::GetGirth(const CEntity& leader) {
	static constexpr f32 PERSON = 300;
	const BBox& box = leader.localBox;
	return leader.m_dwType == ET_TECHNICS ? std::max(box.max.x, box.max.z) - PERSON : 0;
}

f32 CTAIBFollow::GetDistanceFrom(const CEntity& leader) const {
	const f32 girth = GetGirth(leader);
	return girth > 0 ? std::max(m_fFollowDistance, CLOSEST + girth) : m_fFollowDistance;
}

// A soldier who speaks to him, or keeps an eye on him, turns to him. His place behind or beside him would turn, too, and he would circle
// about him for ever.
bool CTAIBFollow::IsLookedAt(const CEntity& leader) const {
	static constexpr f32 STRAIGHT = 0.97f;
	const QVec3 way = m_pActor->origin - leader.origin;
	return leader.m_dwType == ET_ACTOR && IsStanding(leader) && !m_pActor->AIR_GetEnemyPtr() &&
	       Dot(AngleForward(leader.angles), Normalized({way.x, 0, way.z})) > STRAIGHT;
}

QVec3 CTAIBFollow::GetSpot(const CEntity& leader) const {
	if (IsLookedAt(leader)) {
		return leader.origin + AngleForward(leader.angles) * GetDistanceFrom(leader);
	}
	const QVec3 left = AngleSideVector(leader.angles), back = -AngleForward(leader.angles);
	const QVec3 ways[] = {back, left, -left, back, Normalized(back + left), Normalized(back - left)};
	return leader.origin + ways[m_nReserved16] * GetDistanceFrom(leader);
}

// Whom the other one follows, if he does.
const CEntity* CTAIBFollow::FindLeaderOf(const CEntity& other) {
	const CBehavior* behavior = other.m_dwType == ET_ACTOR ? static_cast<const CActor&>(other).GetRunningBehavior() : nullptr;
	return behavior && behavior->GetType() == behavior_follow ? static_cast<const CTAIBFollow*>(behavior)->m_Leader.Get() : nullptr;
}

bool CTAIBFollow::HasCompanion(const CMonster& other) const {
	const CEntity* leader = &other != m_pActor ? FindLeaderOf(other) : nullptr;
	return leader && leader == m_Leader.Get();
}

CTAIBFollow::Company CTAIBFollow::FindCompany(const CEntity& leader) const {
	Company company;
	for (i32 slot : g_pAIManager->m_Monsters) {
		const CMonster* monster = g_pAIManager->m_Monsters[slot];
		if (HasCompanion(*monster) && Distance(leader.origin, monster->origin) <= GetDistanceFrom(leader) + STEPS) {
			company.last = monster;
			company.count++;
		}
	}
	return company;
}

// Of two companions, each takes the side on which he is from the other. Of more, those told a side take that one; the others, and who is
// alone, take the nearer side.
bool CTAIBFollow::TakesLeft(const CEntity& leader, const QVec3& left, const Company& others) const {
	if (others.count > 1 && IsBeside()) {
		return m_nReserved16 == LEFT;
	}
	return Dot(left, m_pActor->origin - (others.count == 1 ? others.last->origin : leader.origin)) >= 0;
}

bool CTAIBFollow::IsTaken(const QVec3& place) const {
	static constexpr f32 BODY = 700;
	const CMonster* known[] = {m_pActor, m_Leader.Get()->GetMonster()};
	return LevelDistance(m_pActor->origin, place) > BODY && g_pAIManager->FindMonsterNear(known, 2, place, BODY);
}

// A leader who sidesteps while he shoots stays, too: of several companions, all but the first would lose their places with each of his steps.
// A single one would push him out of a doorway.
bool CTAIBFollow::IsStaying(const CEntity& leader) {
	static constexpr f32 WALKS = 1000; // faster than he pushes his leader when he goes round him
	static constexpr f32 SIDESTEPS = 2500;
	static constexpr f32 SOON = 1; // seconds, in which who runs on has left that place
	if (Distance(leader.origin, m_vLeaderPlace) > SIDESTEPS) {
		m_vLeaderPlace = leader.origin;
		m_fLeaderCame = g_fAITime;
	}
	return VectorLength(leader.m_vVelocity) < WALKS || (g_fAITime - m_fLeaderCame > SOON && FindCompany(leader).count > 0);
}

// Players tell nobody whom they shoot at. So while his leader shoots and he sees no enemy himself, he behaves as if one stood before his leader.
// Otherwise he would stay behind the wall beside his leader's doorway, and think of somebody far away whom he once saw. Only friends help.
bool CTAIBFollow::HelpsLeader(const CEntity& leader) {
	static constexpr f32 AHEAD = 5000, SAME_FIGHT = 2, PAUSE = 2; // seconds
	CMonster* player = leader.m_dwType == ET_PLAYER ? m_Leader.Get()->GetMonster() : nullptr;
	CWeapon* weapon = player && IsFriendParty(i32(m_pActor->m_nParty), i32(player->m_nParty)) ? player->GetCurrentWeapon() : nullptr;
	const QVec3 eyes = player ? player->GetEyePosition() : leader.origin; // on stairs they are just above the upper floor
	const QVec3 ahead = eyes + AngleForward(leader.angles) * AHEAD;
	if (weapon && weapon->IsFiring() && g_fAITime > m_fHelpsUntil - PAUSE && TStrafeMovement::IsLineFree(nullptr, eyes, ahead)) {
		m_vFight = ahead - CHEST;
		m_fHelpsUntil = g_fAITime + SAME_FIGHT + PAUSE;
	}
	CWeapon* own = m_pActor->GetCurrentWeapon();
	return g_fAITime < m_fHelpsUntil && !m_pActor->AIR_LastEnemyTrue() && (m_pActor->m_dwActorSettings & AIAP_ENEMYDETECTOR) && own &&
	       !own->IsMelee();
}

void CTAIBFollow::FindSpot(const CEntity& leader) {
	const bool helps = HelpsLeader(leader);
	if (IsStaying(leader) && (helps || m_pActor->AIR_GetEnemyPtr()) && HasBody(leader)) {
		FindSpotInFight(leader, helps ? m_vFight : m_pActor->AIR_LastEnemyPos());
		return;
	}
	m_bPosted = false;
	if (!IsBeside()) {
		ChooseSideBehind(leader);
	}
	m_vSpot = GetSpot(leader);
}

// Behind his leader he would neither see nor shoot past him. So he goes to a side of him as seen towards the enemy, and a little ahead,
// wherever his leader looks.
void CTAIBFollow::FindSpotInFight(const CEntity& leader, const QVec3& enemy) {
	static constexpr f32 AHEAD = 0.4f, ASIDE = 0.7f;
	const QEuler line = {0, VectorYaw(enemy - leader.origin), 0};
	const QVec3 left = AngleSideVector(line), ahead = AngleForward(line) * AHEAD;
	const f32 distance = GetDistanceFrom(leader);
	const auto isOpen = [&](const QVec3& side) {
		const QVec3 place = leader.origin + Normalized(side + ahead) * distance;
		return !IsCutOff(leader.origin, place) && CanShoot(place, enemy);
	};
	const Company others = FindCompany(leader);
	const QVec3 nearer = TakesLeft(leader, left, others) ? left : -left;
	const bool isNearerOpen = isOpen(nearer), isOtherOpen = !isNearerOpen && isOpen(-nearer);
	const QVec3 side = others.count == 0 && isOtherOpen ? -nearer : nearer; // his leader may stand beside a gatepost

	// From beyond his leader he goes there in an arc. The straight way would push his leader ahead.
	const QVec3 way = m_pActor->origin - leader.origin, here = Normalized({way.x, 0, way.z}), there = Normalized(side + ahead);
	const bool goesRound = Dot(here, there) < ASIDE;
	const QVec3 place = leader.origin + (goesRound ? Normalized(here + Normalized(here + there)) : there) * distance;

	const bool isShut = goesRound && IsCutOff(leader.origin, place); // by the wall in whose gateway his leader stands
	const bool isCrowded = others.count > 1 && !IsLineFree(m_pActor->origin, enemy);
	ChoosePost(leader, (isNearerOpen || isOtherOpen) && !isShut && !isCrowded, others.count == 0, enemy);
	m_vSpot = m_bPosted ? m_vPost : place;
}

// Straight behind his leader, or a little aside when there is an enemy or an alarm ahead: in a doorway he would never see past him.
void CTAIBFollow::ChooseSideBehind(const CEntity& leader) {
	static constexpr f32 WIDTH = 450;
	static constexpr f32 PEEK = 1; // seconds in which a leader looks out of a doorway, and steps back
	if (IsStanding(leader)) {
		m_fLeaderStood = g_fAITime;
	}
	QVec3 danger = m_pActor->AIR_LastEnemyPos();
	i32 kind = 0;
	if (!m_pActor->AIR_GetEnemyPtr() && (g_fAITime - m_fLeaderStood > PEEK || !m_pActor->AIR_AlarmInFrame(danger, kind))) {
		m_nReserved16 = BEHIND;
	} else if (PointSegmentDistance(leader.origin, GetSpot(leader), danger) < std::min(WIDTH, m_fFollowDistance / 2)) {
		m_nReserved16 = Dot(danger - leader.origin, AngleSideVector(leader.angles)) > 0 ? BEHIND_LEFT : BEHIND_RIGHT;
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
	if (state == MOVE_TO_POINT && m_eState != MOVE_TO_POINT && g_fAITime > m_flNodeTime) {
		m_dwState |= AIBS_PATHNOTACTUAL; // he hasn't failed to reach the node: he didn't walk there meanwhile
	}
	m_eState = state;
}

// Whether he can go straight to his leader, and since when he has been near his place, which also changes when his leader only turns.
// In a fight it would change with every step of the enemy.
void CTAIBFollow::NoteLeader(const CEntity& leader) {
	static constexpr f32 SAME_PLACE = 300;
	m_bCutOff = IsCutOff(m_bPosted ? m_vSpot : leader.origin, m_pActor->origin);
	const QVec3& place = m_pActor->AIR_GetEnemyPtr() && !m_bPosted ? leader.origin : m_vSpot;
	if (Distance(place, m_vPlace) > SAME_PLACE) {
		m_vPlace = place;
		m_fNearSince = -1;
		m_dwState &= ~AIBS_WENTROUND; // GoRound may help him again
	} else if (m_fNearSince < 0 && GetDistance() <= FAR) {
		m_fNearSince = g_fAITime;
	}
}

// Players sidestep while they shoot. If he went along with each of their steps he would hardly shoot, and with a rifle never.
// He only leaves for a post when a wall or another companion is before his gun.
bool CTAIBFollow::CanFightFromHere(const CEntity& leader) const {
	static constexpr f32 LINE = 1050, ASIDE = 700; // from his own line of fire, and from his leader's
	static constexpr f32 SIDESTEP = 950;           // instead of LINE, while his leader moves
	const QVec3 &here = m_pActor->origin, &enemy = m_pActor->AIR_LastEnemyPos();
	const f32 girth = GetGirth(leader);
	return HasBody(leader) && m_pActor->AIR_LastEnemyTrue() && Distance(here, leader.origin) <= GetDistanceFrom(leader) + STEPS &&
	       PointSegmentDistance(leader.origin, here, enemy) >= (IsStanding(leader) ? LINE : SIDESTEP) + girth &&
	       PointSegmentDistance(here, leader.origin, enemy) >= ASIDE + girth && !IsCutOff(leader.origin, here) &&
	       (!m_bPosted || (IsLineFree(here, enemy) && CanShoot(here, enemy)));
}

// Whether his place isn't where it was when he came to rest. A little doesn't count while his leader stands, as nobody stands quite still, nor
// if his place is in a wall: he would only push his leader along it, with each new attempt.
bool CTAIBFollow::HasPlaceMoved(const CEntity& leader) const {
	static constexpr f32 SAME = 1, LAST_STEP = 300;
	const f32 change = std::fabs(GetDistance() - m_fHoldDistance);
	return change > SAME && (change > LAST_STEP || (!IsStanding(leader) && !IsCutOff(leader.origin, m_vSpot)));
}

// Near a standing leader he gives up the last steps after a while. Otherwise he would walk against a wall before his place, or to and fro
// where no way leads to it.
bool CTAIBFollow::GivesUp(const CEntity& leader, bool isNearLeader) {
	static constexpr f32 PATIENCE = 3, BEFORE_WALLS = 0.7f, LONGEST = 15;
	const f32 distance = GetDistance();
	// A wall may stand between him and his place, or his place may lie inside it.
	const bool isBlocked = m_eState == EXACT_MOVE && IsBlocked();
	const bool isInWall = isNearLeader && !m_pActor->AIR_GetEnemyPtr() && IsCutOff(leader.origin, m_vSpot);
	const f32 longest = isInWall ? PATIENCE : LONGEST;
	const bool hasTriedAll = m_fNearSince >= 0 && g_fAITime - m_fNearSince > longest && distance <= FAR + m_fFollowDistance;
	const bool isAlmostThere = (distance <= NEAR && !m_bCutOff) || isBlocked || hasTriedAll;
	if (!IsStanding(leader) || !isAlmostThere) {
		m_fStillTimer = -1;
		return false;
	}
	if (m_fStillTimer < 0) {
		m_fStillTimer = g_fAITime + (hasTriedAll ? 0 : isBlocked ? BEFORE_WALLS : PATIENCE);
		return false;
	}
	return g_fAITime > m_fStillTimer;
}

// Whether his enemy has gone to where his leader, who stands, is before his gun.
bool CTAIBFollow::AimsInVain() const {
	static constexpr f32 SIDESTEP = 1.5f; // seconds in which his leader may be there
	return m_fFought >= 0 && g_fAITime - m_fFought > SIDESTEP && m_pActor->AIR_LastEnemyTrue();
}

// If he holds, he stays until HasPlaceMoved or AimsInVain.
void CTAIBFollow::Rest(bool holds) {
	m_fHoldDistance = GetDistance();
	m_bHolding = holds;
	m_fFought = -1;
	SetState(WAIT);
}

void CTAIBFollow::ChooseState(const CEntity& leader) {
	static constexpr f32 THERE = 50;
	if (m_pActor->m_pShadow && m_pActor->m_pShadow->GetPassengerData()) {
		SetState(WAIT); // he rides, perhaps beside his leader, and keeps his seat
		return;
	}
	const bool canFight = CanFightFromHere(leader);
	m_fFought = canFight ? g_fAITime : m_fFought;
	m_bHolding = m_bHolding && (canFight || !HasPlaceMoved(leader));
	if (m_bHolding && AimsInVain()) {
		m_bHolding = false;
		m_fStillTimer = m_fNearSince = -1; // he is given the whole time again
	}
	if (m_bHolding) {
		return;
	}
	NoteLeader(leader);
	const bool isNearLeader = !m_bCutOff && LevelDistance(m_pActor->origin, leader.origin) <= m_fFollowDistance + FAR;
	if (IsStanding(leader) && isNearLeader && HasBody(leader) && m_pActor->AIR_GetEnemyPtr() && IsTaken(m_vSpot)) {
		SetState(WAIT); // or in a fight the two would push each other and their leader about
		return;
	}
	const f32 distance = GetDistance();
	if (distance <= (canFight ? NEAR : THERE) && !m_bCutOff) {
		Rest(IsStanding(leader) || canFight); // to correct his last step he would make another one, and push his leader with each
		return;
	}
	if (isNearLeader && IsInTheAir(m_vSpot) && LeadsOverEdge(m_pActor->origin, m_vSpot - m_pActor->origin)) {
		Rest(false);
		return;
	}
	const bool givesUp = GivesUp(leader, isNearLeader);
	SetState(distance > FAR || m_bCutOff ? MOVE_TO_POINT : EXACT_MOVE);
	if (givesUp) {
		Rest(true);
	}
}

// Who has his gun up turns to enemies and alarms. Otherwise he would only shoot at those beyond his leader.
void CTAIBFollow::Wait(const CEntity& leader) {
	m_pActor->AIC_StopMove();
	UpdateMovementOfGait();
	if ((m_dwState & AIBS_FACELOOKPOINT) && (m_dwState & AIBS_LOOKPOINT)) {
		TurnTo(m_vLookPoint);
		return;
	}
	TurnToYaw(VectorYaw(IsBeside() && !IsLookedAt(leader) ? AngleForward(leader.angles) : leader.origin - m_pActor->origin));
}

// He goes round his leader, and round the head of the column, instead of pushing them ahead.
QVec3 CTAIBFollow::GetNextStep(const CEntity& leader) const {
	static constexpr f32 ROOM = 800, ASIDE = 960; // of which enough is left when he comes to the side
	const QVec3& here = m_pActor->origin;
	for (const CEntity* other : {&leader, FindLeaderOf(leader)}) {
		const f32 girth = other ? GetGirth(*other) : 0;
		if (m_bPosted || !other || other == m_pActor || !HasBody(*other) ||
		    PointSegmentDistance(other->origin, here, m_vSpot) >= ROOM + girth) {
			continue;
		}
		const QVec3 side = Normalized(QVec3{m_vSpot.z - here.z, 0, here.x - m_vSpot.x});
		return other->origin + side * (Dot(side, here - other->origin) < 0 ? -ASIDE - girth : ASIDE + girth);
	}
	return m_vSpot;
}

void CTAIBFollow::StepOntoSpot() {
	const QVec3 step = GetNextStep(*FindVehicle(m_Leader.Get()));
	const CPhysicShadow* body = m_pActor->GetMover();
	if (body && body->m_nMoveMode == MSJM_EXACT) {
		SteerToPoint(step);
		LookStraight();
	}
	if (!ApplyMoveDirection(step, false)) {
		SetState(WAIT);
	}
}

bool CTAIBFollow::ApplyMoveDirection(const QVec3& point, bool stopAtArrival) {
	static constexpr f32 THERE = 30, BRAKING = 0.15f; // seconds; at full speed a runner would run past his place again and again
	SetMoveBit();
	const f32 distance = GetWayOfBody(point);
	if (distance <= THERE) {
		return false;
	}
	if (CPhysicShadow* body = m_pActor->GetMover()) {
		body->SetMoveModeToPoint(MSJM_EXACT, point, std::min(GetGaitSpeed(), distance / BRAKING));
	}
	return true;
}

// --- Along a path. False when he can't walk on.

bool CTAIBFollow::MoveToSpot() {
	if (m_pPath && m_pCurrent) {
		PassNode();
		const bool isLast = m_pCurrent && m_pPath->m_nCount > 0 && m_pCurrent == m_pPath->m_ppNodes[m_pPath->m_nCount - 1];
		// While that is far away, the path is an old one, and he needs another.
		const f32 left = isLast ? LevelDistance(m_pActor->origin, m_pCurrent->pos) : 0;
		if (left <= FAR && GetDistance() < left && !m_bCutOff) {
			SetState(EXACT_MOVE);
			return true;
		}
	}
	if (PathNotActual(m_vSpot) && !PlanWay()) {
		return true;
	}
	UpdateMovement();
	return !m_pCurrent || MoveAlongPath(true);
}

// False when he needs no path any more, and when there is none. Then he stands and fights, and tries again after a while.
bool CTAIBFollow::PlanWay() {
	static constexpr f32 PAUSE = 0.5f;
	if (!ChangeGoal()) {
		m_pActor->AIC_StopMove();
	}
	m_pCurrent = m_pActor->GetFrameNode();
	if (!m_pCurrent || !m_pMoveGoal) {
		return true;
	}
	const bool isNearer = !m_bCutOff && GetDistance() < LevelDistance(m_pMoveGoal->pos, m_vSpot);
	if (m_pCurrent == m_pMoveGoal || isNearer) {
		// The two may be on two sides of a wall, and nearest to the same node.
		if (!m_bCutOff || !GoRound()) {
			SetState(EXACT_MOVE); // if he is far from his place, he first goes to the node
		}
		return true;
	}
	const bool hasJustFailed = !m_pPath && g_fAITime - m_flPathSearchTime < PAUSE;
	if (hasJustFailed || !FindNewPath(true)) {
		Wait(*m_Leader.Get());
		return false;
	}
	if (PathFinished()) {
		SetState(EXACT_MOVE);
		return false;
	}
	return true;
}

// The path leads to his leader, because his own place may lie in a wall, beyond it or in the air. The node that is nearest to his leader
// may be behind a wall, too.
bool CTAIBFollow::ChangeGoal() {
	static constexpr f32 CRATE = 750; // on a higher one no node is better
	CEntity* leader = m_Leader.Get();
	const CEntity* vehicle = FindVehicle(leader);
	const bool isParked = vehicle && vehicle->m_dwType == ET_TECHNICS && static_cast<const CTechnics*>(vehicle)->IsParked();
	if (m_bPosted || (isParked && !IsCutOff(vehicle->origin, m_vSpot))) { // the node nearest to a vehicle is inside it
		return TakeGoal(g_pGroundNodes->FindNode(m_vSpot));
	}
	m_pMoveGoal = leader ? leader->GetFrameNode() : nullptr;
	if (m_pMoveGoal && m_pMoveGoal->pos.y > leader->origin.y - CRATE && IsCutOff(leader->origin, m_pMoveGoal->pos)) {
		TakeGoal(g_pGroundNodes->FindWayOut(leader->origin, *leader, nullptr));
	}
	return m_pMoveGoal != nullptr;
}

bool CTAIBFollow::FindNewPath(bool skipPassedNode) {
	if (m_bPosted) {
		TNodeSearch<TNodeMovement> shortest; // past his leader in the doorway, not round the house
		return SearchPath(shortest, skipPassedNode, m_vSpot, OneNode::KEEP);
	}
	TNodeSearch<TPositionMovement> search;
	search.m_fCoolLinkFactor = 50;
	search.m_wOptions = NSO_PATIENT; // includes locked nodes
	return SearchPath(search, skipPassedNode, m_vSpot, OneNode::KEEP);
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
		m_vLeaderPlace = {};
		m_bPosted = false;
		m_fServedTime = m_fLeaderStood = m_fHelpsUntil = -1;
		m_fFought = 0; // a leader may just have come before his gun
	});
	media.Require(m_eMoveMode < TG_COUNT && m_nReserved16 >= 0 && m_nReserved16 <= BEHIND_RIGHT, "gait or side of a follower");
}
