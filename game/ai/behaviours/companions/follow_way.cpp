// How he gets to his place: along a path, and the last steps round his leader.
#include <algorithm>
#include <cfloat>
#include <cmath>
#include <span>
#include <utility>

#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/companions/follow.h"
#include "game/ai/behaviours/move/way_round_people.h"
#include "game/ai/behaviours/move/way_round_vehicle.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/finding_criteria.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_timer.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/shadows/monster_shadow.h"

static constexpr f32 JUMP = 800; // as high as players jump

// Beside whom he passes: on the nearer side if there is room, and through him only in a doorway.
QVec3 CTAIBFollow::GetStepPast(const CEntity& other, const QVec3& place) const {
	static constexpr f32 BODY = 300, FARTHEST = 960; // of which enough is left when he comes there
	const QVec3 &here = m_pActor->origin, &at = other.origin;
	const QVec3 right = Normalized(QVec3{place.z - here.z, 0, here.x - place.x}), nearer = Dot(right, here - at) < 0 ? -right : right;
	const f32 closest = other.m_dwType == ET_PLAYER ? FARTHEST : 480; // players are solid: he would push them along
	for (f32 aside = FARTHEST; aside >= closest; aside -= 240) {
		for (const QVec3& side : {nearer, -nearer}) {
			const QVec3 step = at + side * aside;
			const bool isThroughHim = side != nearer && PointSegmentDistance(at, here, step) < BODY;
			if (!isThroughHim && !IsCutOff(here, step) && CanStepFrom(at, step) && !IsBeyondEdge(step)) {
				return step;
			}
		}
	}
	return place;
}

// He goes round vehicles, his leader and the head of the column, instead of pushing them ahead.
QVec3 CTAIBFollow::GetNextStep(const CEntity& leader) const {
	static constexpr f32 ROOM = 800;
	const QVec3 &here = m_pActor->origin, corner = FindStepRoundVehicle(here, m_vSpot);
	if (corner != m_vSpot) {
		return corner;
	}
	for (const CEntity* other : {&leader, CActor::FindLeaderOf(leader)}) {
		const bool isPerson = other && other != m_pActor && (other->m_dwType & (ET_ACTOR | ET_PLAYER));
		if (isPerson && PointSegmentDistance(other->origin, here, m_vSpot) < ROOM &&
		    Dot(other->origin - here, m_vSpot - here) >= 0 &&    // else he is past him, though a wall keeps him close
		    Dot(other->origin - m_vSpot, here - m_vSpot) >= 0) { // or won't pass him: his place is on this side
			return GetStepPast(*other, m_vSpot);
		}
	}
	return m_vSpot;
}

// To the ground of the level, or of entities of those types.
TraceResult CTAIBFollow::TraceDown(const QVec3& above, f32 depth, u32 types) {
	static constexpr BBox POINT = {};
	const QVec3 below = above - QVec3{0, depth, 0};
	TraceResult hit{};
	TraceRequest request{&hit, &above, &below, &POINT, GROUND_MASK};
	request.filter.typeMask = types;
	SweepTraceOverlap(request);
	return hit;
}

// How high the ledge right before him is, if players jump up there; 0 for none. Stairs aren't one.
f32 CTAIBFollow::GetLedge(const QVec3& place) const {
	static constexpr f32 STRIDE = 100, AHEAD = 700, STEP = 300;
	const QVec3 &here = m_pActor->origin, way = Normalized(Horizontal(place - here));
	const f32 length = std::min(AHEAD, LevelDistance(here, place)); // his place may be at the foot of it
	f32 ground = here.y;
	for (f32 at = STRIDE; at <= length; at += STRIDE) {
		const QVec3 above = here + way * at + QVec3{0, 2 * JUMP, 0};
		const TraceResult hit = TraceDown(above, 4 * JUMP, ET_CUSTOM);
		const f32 before = std::exchange(ground, hit.end.y);
		if (hit.startSolid) {
			return 0;
		}
		if (ground - before > STEP) {
			const bool isParapet = LeadsOverEdge({above.x, ground, above.z}, way); // with a depth behind it
			return ground - here.y < JUMP && !isParapet ? ground - here.y : 0;
		}
	}
	return 0;
}

// Whether the straight way there leads down an edge, such as the open side of stairs, or ends below the place, as beside a jetty. He steps
// over a chink.
bool CTAIBFollow::IsBeyondEdge(const QVec3& place) const {
	static constexpr f32 STRIDE = 250, EDGE = 450, CHINK = 750; // such as beside a boat
	const QVec3 &here = m_pActor->origin, way = Horizontal(place - here);
	const i32 count = i32(std::ceil(VectorLength(way) / STRIDE));
	f32 ground = m_pActor->m_dwMonsterFlags & MNF_ON_GROUND ? here.y : -FLT_MAX; // who runs down stairs is often in the air
	f32 gap = 0;
	for (i32 i = 0; i <= count; i++) {
		const QVec3 above = {here.x, (i == 0 ? here.y : ground) + JUMP, here.z}, from = above + way * (f32(i) / f32(std::max(count, 1)));
		const TraceResult hit = TraceDown(from, 4 * JUMP, ~u32(ET_ACTOR | ET_PLAYER));
		if (hit.startSolid) {
			break;
		}
		const bool isDeep = ground - hit.end.y > EDGE, isObstacle = ground != -FLT_MAX && hit.end.y - ground > GetStepHeight();
		if (isDeep || (isObstacle && gap > 0)) {
			gap += STRIDE;
		} else if (!isObstacle) { // behind it the ground goes on
			ground = hit.end.y;
			gap = 0;
		}
		if (gap > CHINK) {
			return true;
		}
	}
	return gap > 0 || (ground != -FLT_MAX && place.y - ground > JUMP);
}

// At an edge the nearest one may be below it.
const TNavNode* CTAIBFollow::FindNodeUpHere() const {
	const TNavNode* node = m_pActor->GetFrameNode();
	return node && node->pos.y < m_pActor->origin.y ? g_pGroundNodes->FindWayOut(m_pActor->origin, *m_pActor, nullptr) : node;
}

// The one that is nearest to the place, among those to which he can walk from here.
static TNavNode* FindNodeJoined(const TNavNode& here, const QVec3& place) {
	TNavNode* nearest = nullptr;
	for (TNavNode& node : std::span(g_pGroundNodes->nodes, size_t(g_pGroundNodes->nodeCount))) {
		const bool isNearer = !nearest || Distance(node.pos, place) < Distance(nearest->pos, place);
		nearest = isNearer && g_pGroundNodes->AreJoined(node, here) ? &node : nearest;
	}
	return nearest;
}

static i32 CountJoined(const TNavNode& node) {
	const CNodeStorage& graph = *g_pGroundNodes;
	return i32(
		std::count_if(graph.nodes, graph.nodes + graph.nodeCount, [&](const TNavNode& other) { return graph.AreJoined(node, other); }));
}

// From far below his leader goes on there.
bool CTAIBFollow::IsLadderUp(const TNavNode& here) const {
	static constexpr f32 FAR_BELOW = 25000, BESIDE = 4000;
	for (const CRoom& room : std::span(g_pEM->m_Rooms, size_t(g_pEM->m_nRooms))) {
		for (CEntity* ladder = room.m_pListHead[RL_LADDER]; ladder; ladder = ladder->m_pListNext[RL_LADDER]) {
			const BBox& box = *ladder->GetWorldBoxCached();
			const QVec3 middle = BBoxCenter(box), top = {middle.x, box.max.y, middle.z};
			if (box.min.y < m_pActor->origin.y - JUMP / 2 && Distance(top, m_vLeader) < FAR_BELOW &&
			    Distance(FindNodeJoined(here, top)->pos, top) < BESIDE) {
				return true;
			}
		}
	}
	return false;
}

// Whether his leader is in a pit, pool or dock out of which only a ladder leads: he would stay there for ever. Without one his leader goes on
// down there, too, or the graph lacks the stairs. From a roof or stage he comes down to the larger part of the graph.
bool CTAIBFollow::IsInHollow(CEntity& leader) const {
	static constexpr f32 FROM_FEET = 320; // to a node on the same ground, at most
	const CMonster* climber = leader.GetMonster();
	if (m_bInHollow && climber && !(climber->m_dwMonsterFlags & MNF_ON_GROUND)) {
		return true; // until he is off the ladder
	}
	const TNavNode* there = leader.GetFrameNode();
	if (!there || there->pos.y > m_pActor->origin.y + FROM_FEET - JUMP || FindPlatform(leader)) {
		return false;
	}
	const TNavNode* here = FindNodeUpHere();
	return here && !g_pGroundNodes->AreJoined(*there, *here) && CountJoined(*there) <= CountJoined(*here) && IsLadderUp(*here) &&
	       IsBeyondEdge(m_vLeader);
}

// The node up here that is nearest to his leader.
TNavNode* CTAIBFollow::FindEdge() const {
	const TNavNode* here = FindNodeUpHere();
	return here ? FindNodeJoined(*here, m_vLeader) : nullptr;
}

bool CTAIBFollow::IsAtEdge() const {
	const TNavNode* edge = FindEdge();
	return !edge || LevelDistance(m_pActor->origin, edge->pos) <= FAR;
}

// Whether a boat has cast off with his leader, and he would run after it over the edge of the quay. While the gap behind it is still
// narrow, a runner gets on board.
bool CTAIBFollow::HasLostBoat(const CEntity& leader, const QVec3& next) const {
	static constexpr f32 AHEAD = 700, STRIDE = 100;
	static constexpr f32 LEAP = 0.1f; // seconds
	const QVec3 &here = m_pActor->origin, way = Normalized(Horizontal(next - here));
	const CEntity* boat = IsUnderWay(leader) ? FindPlatform(leader) : nullptr;
	if (!boat || IsOnPlatform(here, *boat)) {
		return false;
	}
	const auto isGap = [&](f32 ahead) { return IsInTheAir(here + way * ahead); };
	f32 edge = 0;
	while (edge < AHEAD && !isGap(edge)) {
		edge += STRIDE;
	}
	return isGap(edge) && isGap(edge + GetGaitSpeed() * LEAP);
}

// Players also jump up low ledges and out of basins. He follows them there, as he would stay behind for ever.
void CTAIBFollow::StepOntoSpot(const CEntity& leader) {
	static constexpr f32 HIGHER = 300;
	m_pActor->ClearDelay3(); // he pushes nobody
	const QVec3 step = GetNextStep(leader);
	if (LeadsOffMovingDeck(step) || HasLostBoat(leader, step)) {
		SetState(WAIT);
		return;
	}
	CMonsterShadow* shadow = m_pActor->m_pShadow;
	const bool mayJump = shadow && (shadow->m_dwContacts & SHC_MAY_JUMP); // not again before he has landed, or he would fly up metres
	const f32 ledge = mayJump && IsBlocked() && m_vLeader.y > m_pActor->origin.y + HIGHER ? GetLedge(step) : 0;
	if (ledge > 0) {
		StopPointApproach(); // only who walks by himself can jump
		shadow->AddVelocity({0, std::sqrt(-2 * shadow->m_Template.gravity * ledge), 0});
		return;
	}
	const CPhysicShadow* body = m_pActor->GetMover();
	if (body && body->m_nMoveMode == MSJM_EXACT) {
		SteerToPoint(step);
		LookStraight();
	}
	if (!ApplyMoveDirection(step, false)) {
		SetState(WAIT);
	}
}

// Soldiers aren't walls to each other, and no feelers lead these last steps: behind a walking leader two companions would go on inside each
// other. So each keeps a body's length behind whoever is before him on the same way, and passes only those who belong far behind him. In a
// fight and around a standing leader each has his own place.
f32 CTAIBFollow::GetHaste() const {
	static constexpr f32 BETWEEN = 500, BRAKES = 400, FAR_BEHIND = 1500;
	static constexpr f32 ABREAST = 100; // of two it is always the same one who falls behind
	if (m_bChosen || m_bPosted || !g_pAIManager) {
		return 1;
	}
	const QVec3 &here = GetFrameStart(*m_pActor), ahead = Normalized(Horizontal(m_vSpot - here));
	f32 room = BETWEEN + BRAKES;
	for (i32 slot : g_pAIManager->m_Monsters) {
		const CMonster& other = *g_pAIManager->m_Monsters[slot];
		const CTAIBFollow* follower = HasCompanion(other) ? GetFollowing(other) : nullptr;
		if (!follower || follower->m_fFollowDistance > m_fFollowDistance + FAR_BEHIND) {
			continue;
		}
		const QVec3& his = GetFrameStart(other);
		const f32 lead = Dot(his - here, ahead) + (other.dwNumber < m_pActor->dwNumber ? ABREAST : -ABREAST);
		if (lead > 0 && Dot(follower->m_vSpot - his, ahead) > 0 && PointSegmentDistance(his, here, m_vSpot) < BETWEEN) {
			room = std::min(room, Distance(here, his));
		}
	}
	return std::clamp((room - BETWEEN) / BRAKES, 0.0f, 1.0f);
}

bool CTAIBFollow::ApplyMoveDirection(const QVec3& point, bool stopAtArrival) {
	static constexpr f32 THERE = 30, SLOWER = 0.5f;
	static constexpr f32 BRAKING = 0.15f; // seconds; at full speed a runner would run past his place again and again
	SetMoveBit();
	const f32 distance = GetWayOfBody(point);
	if (distance <= THERE) {
		return false;
	}
	if (CPhysicShadow* body = m_pActor->GetMover()) {
		// Each has a place of his own, but in a corridor all go the same way. Who stood still would seem to be stuck.
		const f32 haste = GetHaste() * (MustFallBehind(*m_pActor, point - m_pActor->origin) ? SLOWER : 1);
		body->SetMoveModeToPoint(MSJM_EXACT, point, std::min(GetGaitSpeed(), distance / BRAKING) * haste);
	}
	return true;
}

// --- Along a path

// From his leader, who was elsewhere when he searched it.
bool CTAIBFollow::LeadsAway() const {
	static constexpr f32 PAUSE = 0.5f, ELSEWHERE = 1500;
	const QVec3& here = m_pActor->origin;
	return m_pPath && m_pCurrent && m_pCurrent->id != m_nWayOut && g_fAITime - m_flPathSearchTime > PAUSE &&
	       Distance(m_vSpot, m_vPathTarget) > ELSEWHERE && Dot(m_pCurrent->pos - here, m_vSpot - here) < 0;
}

// False when he can't walk on.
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
	if ((PathNotActual(m_vSpot) || LeadsAway()) && !PlanWay()) {
		return true;
	}
	if (const CEntity* leader = m_Leader.Get(); m_pCurrent && leader && HasLostBoat(*leader, m_pCurrent->pos)) {
		UpdateNodeTime();
		Halt(); // his legs run on
		Wait(*leader);
		return true;
	}
	UpdateMovement();
	return !m_pCurrent || MoveAlongPath(true);
}

// Whether stairs soon bring him down to his leader. Otherwise, and where there is no way, he hops down an edge after him.
bool CTAIBFollow::LeadsDownSoon() const {
	static constexpr f32 PAUSE = 0.5f, SHORT_WAY = 8000;
	return m_pPath ? m_pPath->m_fTotalLength - m_pPath->m_fTravelled < SHORT_WAY : g_fAITime - m_flPathSearchTime > PAUSE;
}

// False when he needs no path any more, and when there is none. Then he stands and fights, and tries again after a while.
bool CTAIBFollow::PlanWay() {
	static constexpr f32 PAUSE = 0.5f, AT_THE_NODE = 300;
	if (!ChangeGoal()) {
		m_pActor->AIC_StopMove();
	}
	m_pCurrent = m_pActor->GetFrameNode();
	if (!m_pCurrent || !m_pMoveGoal) {
		return true;
	}
	if (m_bBeyondEdge && m_pCurrent == m_pMoveGoal && LevelDistance(m_pActor->origin, m_pCurrent->pos) > AT_THE_NODE &&
	    !IsBeyondEdge(m_pCurrent->pos)) {
		UpdateNodeTime(); // he is nearest to the end of the open stairs, and first goes on to it
		return true;
	}
	const bool isNearer = !m_bCutOff && GetDistance() < LevelDistance(m_pMoveGoal->pos, m_vSpot);
	if (m_pCurrent == m_pMoveGoal || isNearer) {
		// The two may be on two sides of a wall, and nearest to the same node.
		if (!m_bCutOff || !GoRound()) {
			UpdateNodeTime(); // if he is far from his place, he first goes to the node
			SetState(EXACT_MOVE);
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
// may be behind a wall, too, or on the rails below the train on which that one stands.
bool CTAIBFollow::ChangeGoal() {
	static constexpr f32 CRATE = 750;   // on a higher one no node is better
	static constexpr f32 BESIDE = 5000; // from a wagon without a platform his leader sees the hill across the street
	if (m_bInHollow) {
		return TakeGoal(FindEdge());
	}
	CEntity* leader = m_Leader.Get();
	const CEntity* vehicle = FindVehicle(leader);
	const bool isParked = vehicle && vehicle->m_dwType == ET_TECHNICS && static_cast<const CTechnics*>(vehicle)->IsParked();
	if (m_bPosted || (isParked && !IsCutOff(vehicle->origin, m_vSpot))) { // the node nearest to a vehicle is inside it
		return TakeGoal(g_pGroundNodes->FindNode(m_vSpot));
	}
	m_pMoveGoal = leader ? leader->GetFrameNode() : nullptr;
	const QVec3 at = leader ? GetFeet(*leader) : QVec3{};
	const bool isClose = m_pMoveGoal && m_pMoveGoal->pos.y > at.y - CRATE;
	const bool isParkedDeck = leader && FindPlatform(*leader) && !IsUnderWay(*leader); // he waits where another one has left
	const bool isBelow = isParkedDeck && m_pMoveGoal && m_pMoveGoal->pos.y < at.y;
	if (isBelow || (isClose && IsCutOff(at, m_pMoveGoal->pos))) {
		TNavNode* node = g_pGroundNodes->FindWayOut(at, *leader, nullptr);
		if (!isBelow || (node && Distance(node->pos, at) < BESIDE)) {
			TakeGoal(node);
		}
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
