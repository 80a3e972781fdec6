// How an actor's body moves.
//
// An actor has no speed of its own: it goes as far as its animation has moved in this frame. PreMove turns this into a
// command, and Move passes the command to the shadow, with which physics moves the body.
#include <utility>

#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/navigation/graph/node_records.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/parties.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/world/physic_cvars.h"

void CActor::PreMove() {
	static constexpr f32 JUMP = 100;
	m_MoveCommand = {};
	m_MoveCommand.yaw = angles.heading;
	if (m_dwActorControl & AICS_JUMP) {
		m_dwActorControl &= ~AICS_JUMP;
		m_MoveCommand.up = JUMP;
	}
	if (g_bAIPaused && !IsScriptDriven()) {
		if (m_pShadow && m_pShadow->m_nMoveMode == MSJM_EXACT) {
			m_pShadow->SetMoveModeToPoint(MSJM_EXACT, origin, 0); // else physics would lead him on to his marker
		}
		return;
	}
	const bool isHeld = m_fMoveDirTimeout > 0 && m_fMoveDirTimeout > g_fAITime;
	if (!isHeld) {
		m_MoveCommand.forward = channels[0].frameMotion.x * g_fAIFps * m_fSpeedFactor;
		m_MoveCommand.side = -channels[0].frameMotion.z * g_fAIFps * m_fSpeedFactor;
	}
	m_MoveCommand.ducks = (m_dwActorControl & AICS_DUCK) && AIR_CanDuck();
}

bool CActor::Move() {
	if (m_pRagdollForBackUp) {
		return true;
	}
	const QVec3 start = origin;
	const BBox before = *GetWorldBoxCached();
	ShadowMove();
	DropWorldBox();
	// The triggers get the way from the box that they saw last. A script may have moved him since, and his limbs may have
	// reached out of the box and back.
	const BBox now = BBoxMoved(before, origin - start);
	TouchTriggers(std::exchange(m_SpawnBox, now), now);
	UpdateOrientation();
	UpdateMoveSignal(!(m_dwMonsterFlags & MNF_IGNORES_PHYSIC));
	return m_nAIIndex != -1;
}

void CActor::ShadowMove() {
	if (!m_pShadow) {
		return;
	}
	CMonsterShadow& shadow = *m_pShadow;
	shadow.FetchMove();
	origin = shadow.m_vOrigin;
	m_vVelocity = shadow.m_vVelocity;
	const f32 speed = std::hypot(m_MoveCommand.forward, m_MoveCommand.side);
	if ((m_dwActorControl & AICS_MOVE) || speed >= game_physic_shadow_enable_threshold.Float() ||
	    (m_dwMonsterFlags & (MNF_IGNORES_CREATURES | MNF_WAKE_REQUEST))) {
		shadow.m_dwState |= SHS_KEEP_AWAKE;
	} else {
		shadow.m_dwState &= ~SHS_KEEP_AWAKE;
	}
	shadow.SetMoveFlag(m_MoveCommand.ducks);
	AngleVectors({0, m_MoveCommand.yaw, 0}, &shadow.m_vMoveDir, nullptr, &shadow.m_vSideDir);
	shadow.m_bBodyActorFlag = m_fDelay1End <= g_fAITime;
	shadow.m_fMoveSpeed = m_MoveCommand.forward;
	shadow.m_fSideSpeed = -m_MoveCommand.side;
	shadow.m_fJump = m_MoveCommand.up;
	shadow.OnMove(this, origin, m_vVelocity);
}

// --- Whether and where it goes

bool CActor::AIR_IsMoved() {
	return IsMoving() || m_fMoveDirTimeout > g_fAITime;
}

void CActor::GetMoveVelocity(QVec3& out) {
	if (m_dwActorControl & (AICS_FORWARD | AICS_BACKWARD)) {
		const QVec3 forward = AngleForward(angles);
		out = m_dwActorControl & AICS_FORWARD ? forward : -forward;
	} else if (m_dwActorControl & (AICS_LEFT | AICS_RIGHT)) {
		const QVec3 left = AngleSideVector(angles);
		out = m_dwActorControl & AICS_LEFT ? left : -left;
	}
}

void CActor::FilterSpeed(const QVec3& velocity, f32& filteredSpeed, f32& dropTime) {
	static constexpr f32 DROP = 0.3f, DROP_LASTS = 0.1f, NO_DROP = -1;
	const f32 speed = std::hypot(velocity.x, velocity.z);
	if (filteredSpeed > 0 && speed < DROP * filteredSpeed) {
		if (dropTime < 0) {
			dropTime = g_fAITime + DROP_LASTS;
			return;
		}
		if (g_fAITime <= dropTime) {
			return;
		}
		filteredSpeed = speed;
	} else {
		filteredSpeed = filteredSpeed > 0 ? 0.7f * speed + 0.3f * filteredSpeed : speed;
	}
	dropTime = NO_DROP;
}

// --- Requests of behaviours apart from directions

void CActor::AIC_Duck() {
	if (AIR_CanDuck()) {
		m_dwActorControl |= AICS_DUCK;
		m_dwActorState |= AISS_DUCKREQUEST;
	} else {
		m_dwActorControl &= ~AICS_DUCK;
		m_dwActorState &= ~AISS_DUCKREQUEST;
	}
}

void CActor::AIC_Jump() {
	if (m_nJumpState == AJS_NONE || m_nJumpState == AJS_LANDING) {
		m_dwActorControl |= AICS_JUMP;
		m_nJumpState = AJS_START;
		AllowAnimChange(); // the body is in the air with the next step
	}
}

// Doesn't extend a hold that is still running, unless forced.
void CActor::AIC_HoldMoveDirection(bool force, f32 seconds) {
	if (force || m_fMoveDirTimeout <= 0) {
		m_fMoveDirTimeout = g_fAITime + seconds;
	}
}

void CActor::AIC_SetMoveSegment(const QVec3& to, const QVec3& from) {
	if (m_pShadow) {
		m_pShadow->m_bDriveByDirection = true;
		m_pShadow->m_vDriveDir = Normalized(to - from);
		m_pShadow->m_vDrivePoint = to;
	}
}

// Nobody may wait in a door, or where others must pass.
bool CActor::AIR_CanStopOnCurrentNode() {
	const TNavNode* node = GetFrameNode();
	return node && !(node->flags & (NNF_DOOR | NNF_NOSTOP));
}

void CActor::ExpireMoveSector(f32 angle) {
	static constexpr f32 KEPT = 2, PAUSE = 0.7f;
	const bool isFresh = g_fAITime <= m_fMoveSectorRefresh + KEPT && GetMoveSector(angle) == m_nMoveSector;
	if (m_nMoveSector != 0 && g_fAITime > m_fMoveSectorHold && !isFresh) {
		m_fMoveSectorHold = g_fAITime + PAUSE;
		m_nMoveSector = 0;
	}
}

// Must be requested in every frame. The first half second is run exactly, the rest normally.
void CActor::RequestExactRun() {
	static constexpr f32 EXACT_TIME = 0.5f, WINDOW = 0.2f;
	auto& [windowEnd, plainStart] = m_fExactRunWindow;
	if (windowEnd < g_fAITime) {
		plainStart = g_fAITime + EXACT_TIME;
	}
	windowEnd = g_fAITime + WINDOW;
}

bool IsInScene(const CEntity& entity) {
	const auto* actor = entity.m_dwType == ET_ACTOR ? static_cast<const CActor*>(&entity) : nullptr;
	const bool isPosed = actor && actor->m_iForcedAnimIndexLo != -1 && !(actor->m_dwActorState & AISS_SHELLSHOCKED);
	return isPosed || (actor && (actor->m_dwActorState & AISS_SCRIPTDRIVEN));
}

// Whether a player whom he lets through has stopped between him and a wall.
static bool IsPressedToWall(const CActor& actor, const CEntity& other) {
	static constexpr BBox BODY = {{-250, 800, -250}, {250, 1300, 250}};
	static constexpr f32 ROOM = 900;
	const QVec3 way = Normalized(Horizontal(other.origin - actor.origin));
	return other.m_dwType == ET_PLAYER && !IsEnemyParty(i32(static_cast<const CMonster&>(other).m_nParty), i32(actor.m_nParty)) &&
	       NavTrace(other.origin, other.origin + way * ROOM, BODY, GROUND_MASK).fraction < 1;
}

// Soldiers aren't walls to each other: their feelers lead them round one another, or through each other where it is narrow. But
// a soldier who ends up inside somebody, for example after a jump, is solid for a moment, and physics moves the two apart. False
// when one of them is in a scene, which keeps him in his place.
bool CActor::SeparateFrom(const CEntity& other) {
	if (IsInScene(*this) || IsInScene(other)) {
		return false;
	}
	StartDelay3();
	if (IsPressedToWall(*this, other)) {
		StartDelay1(); // so that he gives way: the other one would be thrown onto his head
	}
	SetMonsterFlag(MNF_WAKE_REQUEST, true);
	return true;
}

// He walks through a player who isn't his enemy, where there is no room beside him, instead of pushing him ahead. Must be told in every frame.
void CActor::YieldToPlayers(const CEntity* except) {
	static constexpr f32 CLOSE = 2000;
	for (CEntity* entity = g_pEM->m_pTypeHead[LowestSetBit(ET_PLAYER)]; entity && m_pShadow; entity = entity->m_pTypeNext) {
		const CMonster& player = *static_cast<CMonster*>(entity);
		if (&player != except && Distance(player.origin, origin) < CLOSE && !IsEnemyParty(i32(player.m_nParty), i32(m_nParty))) {
			m_pShadow->m_dwState |= SHS_YIELDS;
		}
	}
}

// Who keeps a post in a doorway or corridor, or has nothing to do there, would lock players in. But who stops inside him has to come out.
void CActor::LetPlayersThrough() {
	if (!IsDelay3Running() && !AIR_IsPlaceTaken(origin)) {
		YieldToPlayers();
	}
}

static constexpr f32 PASSES = 500; // who is faster doesn't stand

// A player who presses against a door.
static bool PressesOn(const CMonster& creature) {
	return creature.m_dwType == ET_PLAYER && creature.m_pShadow && GetGameTime() < creature.m_pShadow->m_nInputUntil;
}

// Doesn't count who only passes by or is hidden, nor a player who presses on: he would be thrown to and fro.
static bool StandsAt(const CMonster& creature, const QVec3& place) {
	static constexpr f32 INSIDE = 400, HIGH = 1000; // HIGH: he may lie on a crate
	const QVec3 way = creature.origin - place;
	return std::fabs(way.x) < INSIDE && std::fabs(way.z) < INSIDE && std::fabs(way.y) < HIGH &&
	       VectorLength(creature.m_vVelocity) < PASSES && !(creature.dwFlags & EF_HIDDEN) && !PressesOn(creature);
}

bool CActor::AIR_IsPlaceTaken(const QVec3& place) const {
	if (!g_pAIManager) {
		return false;
	}
	for (i32 slot : g_pAIManager->m_Monsters) {
		CMonster& other = *g_pAIManager->m_Monsters[slot];
		if (&other != this && StandsAt(other, place) && !other.IsDying()) {
			return true;
		}
	}
	return false;
}

// Nothing parts him from somebody who plays a scene.
bool CActor::StandsInFigure() const {
	for (CEntity* other = g_pEM->m_pTypeHead[LowestSetBit(ET_ACTOR)]; other; other = other->m_pTypeNext) {
		CMonster& person = *static_cast<CMonster*>(other);
		if (other != this && IsInScene(*other) && !person.IsDying() && StandsAt(person, origin)) {
			return true;
		}
	}
	return false;
}

// While he walks he would push the other one ahead of him. The lorry that he drives belongs to him: the two would slide down a slope.
void CActor::ComeOutOf(const CMonster& other) {
	const bool stands = VectorLength(m_vVelocity) < PASSES, isOnFeet = m_pShadow && m_pShadow->m_nMoveMode == MSJM_GROUND_MOVING;
	if (stands && isOnFeet && other.m_Link.Get() != this && StandsAt(other, origin)) {
		SeparateFrom(other);
	}
}
