// What stops an actor on his path: doors, others who stand on it, and turns.
#include <algorithm>
#include <cmath>

#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/move/way_round_people.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/bits.h"
#include "game/core/random.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/doors/door_ex.h"

static CDoor* GetDoor(CEntity* entity) {
	return entity && IsDoorEntity(*entity) ? static_cast<CDoor*>(entity) : nullptr;
}

// Who is through a door leaves it to the next one, instead of waiting for him behind it.
static bool IsBehind(const QVec3& door, const QVec3& place, const QVec3& next) {
	static constexpr f32 DOORWAY = 400;
	return LevelDistance(place, door) > DOORWAY && Dot(next - place, door - place) < 0;
}

// Behind the entrance its leaf would throw him ahead when the next one comes in.
static bool StandsBeforeLeafOfOther(const QVec3& place, const CDoor& next) {
	static constexpr f32 BODY = 400;
	for (CEntity* entity = g_pEM->m_pTypeHead[LowestSetBit(ET_DOOREX)]; entity; entity = entity->m_pTypeNext) {
		CDoorEx& door = *static_cast<CDoorEx*>(entity);
		const BBox& leaf = *door.GetWorldBoxCached();
		const f32 width = std::max(leaf.max.x - leaf.min.x, leaf.max.z - leaf.min.z), way = LevelDistance(place, door.m_vCentre);
		if (&door != &next && (door.m_dwDoorFlags & DXF_TURNS) && way < width + BODY && way < LevelDistance(place, next.m_vCentre)) {
			return true;
		}
	}
	return false;
}

// Whether he stands at the leaf of a door that doesn't open for him, but only when a script says so.
static bool IsShutOut(const CEntity& person, CDoor& door) {
	static constexpr f32 AT_THE_LEAF = 600;
	return LevelDistance(person.origin, door.m_vCentre) < AT_THE_LEAF && !door.IsOpened() && !door.IsPassable() && !door.IsTriggered();
}

// Only those who come towards one another need the doorway one at a time.
static bool GoesTheSameWay(const QVec3& place, const QVec3& next, CDoor& door) {
	const CEntity* passer = door.m_nPasser.Get();
	return passer && !IsShutOut(*passer, door) &&
	       (Dot(passer->m_vVelocity, door.m_vCentre - place) > 0 || Dot(passer->m_vVelocity, next - place) > 0);
}

// Whether he stands still until others are through the doorway to which his path leads.
static bool MustLetOthersThrough(CActor& actor, const QVec3& next, CDoor& door, bool hasWaited) {
	static constexpr f32 STOREY = 2000; // in the cellar below the door he would block the stairs to it
	const QVec3 &here = actor.origin, &middle = door.m_vCentre;
	const bool isBefore =
		std::fabs(here.y - middle.y) < STOREY && LevelDistance(here, middle) < door.m_fPassRadius && !IsBehind(middle, here, next);
	if (!isBefore || door.RequestPassage(&actor, hasWaited) || GoesTheSameWay(here, next, door)) {
		return false;
	}
	return !actor.StandsInFigure() && !StandsBeforeLeafOfOther(here, door); // there he would be in the way himself
}

EStopKind CTAIBaseBehavior::NeedStop() {
	static constexpr f32 PATIENCE = 2;
	const bool hasWaited = m_flWaitsSince > 0 && g_fAITime - m_flWaitsSince > PATIENCE;
	CDoor* door = m_pPath ? GetDoor(m_pPath->m_Door.Get()) : nullptr;
	if (door && MustLetOthersThrough(*m_pActor, m_pCurrent->pos, *door, hasWaited)) {
		return ESK_STOP_AND_HOLD;
	}
	if (NeedStopForDirection() || NeedStopForDoorWait() || MustFallBehind(*m_pActor, m_pCurrent->pos - m_pActor->origin)) {
		return ESK_STOP;
	}
	const EStopKind wait = WaitForOccupant();
	return wait == ESK_GO && NeedStopForAngle() ? ESK_STOP : wait;
}

bool CTAIBaseBehavior::NeedStopForDirection() const {
	return !IsDirectionAllowed();
}

bool CTAIBaseBehavior::NeedStopForDoorWait() {
	static constexpr f32 LONGEST_WAIT = 10, NEAR = 2000;
	CDoor* door = m_pCurrent && m_pLink && (m_pLink->flags & NLF_DOOR) ? GetDoor(g_pEM->GetEntityAt(m_pLink->door)) : nullptr;
	if (!door || door->IsPassable()) {
		if (door) {
			m_flDoorWait = 0;
		}
		SetState(AIBS_DOORWAITTIMER | AIBS_DOORCHECKOBSTACLE, false);
		return false;
	}
	const bool isNear = (m_pCurrent->flags & NNF_DOOR) || LevelDistance(m_pActor->origin, door->origin) < NEAR;
	const bool waits = isNear && door->IsTriggered();
	if (!(m_dwState & AIBS_DOORWAITTIMER)) {
		m_flDoorWait = g_fAITime + LONGEST_WAIT;
		SetState(AIBS_DOORWAITTIMER | AIBS_DOORCHECKOBSTACLE, true);
		return waits;
	}
	const bool stillWaits = g_fAITime <= m_flDoorWait;
	SetState(AIBS_DOORCHECKOBSTACLE, stillWaits);
	if (!stillWaits && m_pLink->lockCount < 255) {
		m_pLink->lockCount++; // others take another way
	}
	return stillWaits && waits;
}

// A companion doesn't wait for his leader, who goes on: behind him others would step round him, and off the side of stairs.
CEntity* CTAIBaseBehavior::GetOccupant(const TNavNode& node) const {
	const TNodeState& state = g_pGroundNodes->states[node.id];
	CEntity* owner = state.owner == m_pActor->dwNumber || state.until <= g_fAITime ? nullptr : g_pEM->GetEntityAt(state.owner);
	return owner == m_pActor->AIR_GetEnemyPtr() || owner == CActor::FindLeaderOf(*m_pActor) ? nullptr : owner;
}

// Each occupation is waited for once.
EStopKind CTAIBaseBehavior::WaitForOccupant() {
	static constexpr f32 BEFORE_CLIMBERS = 10;
	CEntity* occupant = nullptr;
	const EStopKind kind = NeedStopForOccupied(&occupant);
	if (kind == ESK_GO) {
		SetState(AIBS_OCCUPIEDWAIT, false);
		return ESK_GO;
	}
	if (!(m_dwState & AIBS_OCCUPIEDWAIT)) {
		SetState(AIBS_OCCUPIEDWAIT, true);
		const bool givesWay = occupant->m_nUID > m_pActor->m_nUID;
		m_flOccupiedWaitUntil = g_fAITime + (kind == ESK_STOP ? BEFORE_CLIMBERS
		                                     : givesWay       ? 0.9f + 0.6f * RandomShare()
		                                                      : 0.5f + 0.1f * RandomShare());
	}
	if (g_fAITime >= m_flOccupiedWaitUntil) {
		return ESK_GO;
	}
	return kind == ESK_STOP ? ESK_STOP_AND_HOLD : ESK_STOP;
}

// Stop for an actor who keeps his place. Stop and hold for one who has only just arrived there.
EStopKind CTAIBaseBehavior::NeedStopForOccupied(CEntity** occupant) {
	static constexpr f32 NEAR = 1000;
	CEntity* owner = GetOccupant(*m_pCurrent);
	if (!owner) {
		return ESK_GO;
	}
	*occupant = owner;
	const f32 stoodFor = owner->GetStillTime();
	if (stoodFor < 0) {
		return ESK_STOP;
	}
	const bool isNearer = Distance(owner->origin, m_pCurrent->pos) < Distance(m_pActor->origin, m_pCurrent->pos);
	const bool isClose = Distance(owner->origin, m_pActor->origin) < NEAR + owner->m_fWorldRadius + m_pActor->m_fWorldRadius;
	const QVec3 way = m_pCurrent->pos - m_pActor->origin;
	// Two who come towards each other would each wait for the other's place.
	const bool comes = owner->m_dwType == ET_ACTOR && Dot(static_cast<CActor*>(owner)->m_vObstaclePoint, way) < 0;
	return !comes && isNearer && isClose && stoodFor < ai_timewaitonstop_max.Float() ? ESK_STOP_AND_HOLD : ESK_GO;
}

bool CTAIBaseBehavior::NeedStopForAngle() {
	static constexpr u32 RUNNING = 1u << EMT_MOVE_RUN | 1u << EMT_MOVE_EXACTRUN | 1u << EMT_MOVE_RUNWARY | 1u << EMT_MOVE_RUNCROOKED |
	                               1u << EMT_MOVE_RUSH | 1u << EMT_MOVE_MELEE | 1u << EMT_MOVE_RUSHNOHACK;
	static constexpr u16 NARROW = 1300; // than the circle in which he turns as he runs: he would pass such a doorway again and again,
										// and a wider one when he comes from beside it
	static constexpr QVec3 ABOVE_GROUND = {0, NODE_HEIGHT, 0}; // there lie the links
	const f32 turn = GetTurnLeft();
	const i32 gait = m_pActor->CalcMoveType();
	m_flLinkDistance = m_pLink && m_pPrevious && m_pCurrent
	                       ? PointSegmentDistance(m_pActor->origin + ABOVE_GROUND, m_pPrevious->pos, m_pCurrent->pos)
	                       : -1;
	const bool reruns = gait == EMT_MOVE_RERUN;
	const auto mayMiss = [this] {
		return m_pLink ? m_pLink->passableWidth < NARROW || m_flLinkDistance > f32(m_pLink->passableWidth) / 2
		               : m_pCurrent && LeadsRoundCorner(*m_pCurrent); // else he may pass the first node of his way at some distance
	};
	const bool runs = (RUNNING & (1u << gait)) || (reruns && mayMiss());
	if (m_pLink && (m_pLink->flags & NLF_JUMP) && turn > MOST_TURN_TO_LEAP) {
		return true; // or he would be in the gap before he can leap
	}
	if (!IsHeldOnLink()) {
		return turn > (runs ? 30 : reruns ? 90 : 120);
	}
	if (m_flLinkDistance < 0) {
		return turn > 3;
	}
	// The nearer he is to the line, the less it matters.
	const f32 limit = runs || reruns ? 3 : 6;
	const BBox& body = *m_pActor->GetLocalBox();
	const f32 width = std::hypot(body.max.x - body.min.x, body.max.z - body.min.z) / 2;
	return m_flLinkDistance > width ? turn > limit : m_flLinkDistance > width / 2 && turn > 2 * limit;
}
