// How an actor that was knocked down gets up again.
//
// First its ragdoll moves, and the actor follows it. When the ragdoll lies still, the actor is placed where it can stand,
// and an animation lets it rise. Enemies whom the player doesn't see stay down for good.
#include <algorithm>

#include "engine/math/angles.h"
#include "engine/model.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/behavior.h"
#include "game/core/game_clock.h"
#include "game/core/means_of_death.h"
#include "game/core/parties.h"
#include "game/core/units.h"
#include "game/creatures/damage_event.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/world/physic_rotation.h"

enum GetUpPhase : i32 { // values of m_nRagdollBlend
	GUP_LYING,
	GUP_FACE_UP,
	GUP_FACE_DOWN
};

// Clients don't draw the way from the old place to the new one.
void CActor::NoteJump() {
	dwFlags |= EF_TELEPORTED;
	m_nTeleportFrames += 2;
}

static bool IsAwake(const CRagdollPhysic& ragdoll) {
	return ragdoll.m_dwPhysicFlags & EPHF_ENABLED;
}

bool CActor::UpdateGetUp() {
	CRagdollPhysic* ragdoll = m_pRagdollForBackUp;
	if (!ragdoll) {
		return false;
	}
	m_nTagStamp = -1;
	ragdoll->dwFlags &= ~EF_PHYSIC;
	const bool wasAwake = IsAwake(*ragdoll);
	ragdoll->Update();
	if (m_pShadow) {
		m_pShadow->SetCollide(false);
		m_pShadow->SetMoveMode(MSJM_FREEZE);
	}
	if (ragdoll->m_dwState & ESB_DELETED) {
		ReleaseLinkedObject();
		Delete();
		return true;
	}
	SetRagdollPoseMode(RPM_RAGDOLL);
	if (m_nRagdollBlend != GUP_LYING) {
		PlayGetUp();
		return false;
	}
	if (room != ragdoll->room) {
		room = ragdoll->room;
		g_pEM->LinkToRooms(this);
	}
	PutAt(ragdoll->origin, angles, localBox);
	TraceResult ground;
	if (IsRagdollSettled(*ragdoll, ground) || (wasAwake && !IsAwake(*ragdoll))) {
		m_dwActorState &= ~AISS_SHELLSHOCKED;
		if (MustStayDown(*ragdoll)) {
			StayDown();
		} else {
			BeginGetUp(*ragdoll, ground.end);
		}
	}
	return false;
}

// How fast the ground moves there, which may be a lift, a wagon or a turntable.
static QVec3 GetGroundVelocity(const TraceResult& ground) {
	CEntity* entity = ground.fraction < 1 ? g_pEM->GetEntityAt(ground.entity) : nullptr;
	const CPhysicShadow* mover = entity ? entity->GetMover() : nullptr;
	if (!mover || !mover->m_pBody) {
		return {};
	}
	const QVec3 turn = VectorToGame(dBodyGetAngularVel(mover->m_pBody));
	return ToGame(VectorToGame(dBodyGetLinearVel(mover->m_pBody))) + Cross(turn, ground.end - entity->origin);
}

// Whether the ragdoll lies still on the ground, where he has room to stand. Also finds the place there, or without room the
// ground below.
bool CActor::IsRagdollSettled(const CRagdollPhysic& ragdoll, TraceResult& ground) {
	static constexpr f32 REACH = 500, STILL = 50;
	static constexpr BBox LINE = {};
	const QVec3 below = ragdoll.origin - QVec3{0, REACH, 0};
	ground = {};
	g_pEM->Trace(&ground, this, ET_OBSTACLES, &ragdoll.origin, &below, GetLocalBox(), 0);
	if (ground.startSolid) {
		ground = {};
		g_pEM->Trace(&ground, this, ET_OBSTACLES, &ragdoll.origin, &below, &LINE, 0);
		return false;
	}
	return g_fAITime - m_fShellShockStart > m_fShellShockMinTime && ground.fraction < 1 &&
	       VectorLength(ragdoll.m_vVelocity - GetGroundVelocity(ground)) < STILL;
}

// Nobody gets up far away behind the backs of his enemies, the players.
bool CActor::MustStayDown(const CRagdollPhysic& ragdoll) {
	static constexpr f32 FAR_AWAY = 5000, IN_VIEW = 0.866f; // cosine of 30 degrees
	auto players = g_pEM->m_pClients->GetPlayers();
	return !(m_dwMonsterFlags & MNF_UNDEAD) && !players.empty() && std::ranges::all_of(players, [&](CEntity* player) {
		const CMonster* creature = player->GetMonster();
		QVec3 centre, forward;
		player->GetCenter(centre);
		player->GetForward(forward);
		const QVec3 way = ragdoll.origin - centre;
		return creature && IsEnemyParty(i32(creature->m_nParty), i32(m_nParty)) && VectorLength(way) > FAR_AWAY &&
		       CosineBetween(forward, way) < IN_VIEW;
	});
}

// When no event is free, this is tried again in the next frame.
void CActor::StayDown() {
	if (EventPtr death = NewDamage(NO_ENTITY, dwNumber, -1, MOD_FORCED_DEATH)) {
		Post(std::move(death));
		NoteJump();
	}
}

void CActor::BeginGetUp(const CRagdollPhysic& ragdoll, const QVec3& place) {
	static constexpr f32 PAUSE = 0.5f;
	const bool isFaceUp = AngleSideVector(ragdoll.angles).y > 0;
	m_nRagdollBlend = isFaceUp ? GUP_FACE_UP : GUP_FACE_DOWN;
	m_fRagdollBlend = -PAUSE;
	QVec3 head;
	ragdoll.GetLimbPosition(head);
	const QVec3 toHead = head - ragdoll.origin;
	const f32 yaw = WrapDegrees(VectorYaw(isFaceUp ? -toHead : toHead));
	if (m_pRootBehavior) {
		ChainCall call(*this);
		m_pRootBehavior->SignalGetUpStart();
	}
	SetPosition(place, {angles.elevation, yaw, angles.roll}, ragdoll.room);
	m_LegsYaw.target = m_LegsYaw.current = m_BodyYaw.target = m_BodyYaw.current = yaw;
	NoteJump();
}

// His own body doesn't touch anything while he rises, so the ground wouldn't take it along.
void CActor::RideWhileRising() {
	static constexpr QVec3 STEP = {0, 200, 0};
	static constexpr BBox LINE = {};
	const QVec3 above = origin + STEP, below = origin - STEP;
	TraceResult ground{};
	g_pEM->Trace(&ground, this, ET_OBSTACLES, &above, &below, &LINE, 0);
	const QVec3 way = GetGroundVelocity(ground) * g_pSysTimer->df;
	if (m_pShadow && VectorLength(way) > 0) {
		SetOrigin({origin.x + way.x, ground.end.y, origin.z + way.z});
		m_pShadow->SetPosition(this, origin, {});
	}
}

void CActor::PlayGetUp() {
	static constexpr f32 LONGEST = 15;
	RideWhileRising();
	const f32 before = m_fRagdollBlend;
	m_fRagdollBlend += g_pSysTimer->df;
	if (m_fRagdollBlend < 0) {
		return;
	}
	UpdateAnimStates(false);
	if (before < 0) {
		const char* name = m_nRagdollBlend == GUP_FACE_UP ? "downup_faceup" : "downup_facedown";
		SetAnim(name, 0);
		SetAnim(name, 1);
		m_nLastAnimIndexHi = m_nLastAnimIndexLo = m_pModel ? m_pModel->FindAnimation(name) : -1;
		m_fAnimChangeTimeoutHi = m_fAnimChangeTimeoutLo = g_fAITime + ANIM_CHANGE_TIMEOUT;
	}
	AdvanceModel();
	if (m_fRagdollBlend > LONGEST || channels[0].finished || (m_dwActorState & AISS_SHELLSHOCKED)) {
		EndGetUp();
	}
}

void CActor::EndGetUp() {
	m_dwActorState &= ~AISS_SHELLSHOCKED;
	ReleaseLinkedObject();
	m_nRagdollBlend = GUP_LYING;
	SetRagdollPoseMode(RPM_FIXED);
	if (m_pShadow) {
		m_pShadow->SetCollide(true);
		m_pShadow->SetMoveMode(MSJM_GROUND_MOVING);
		if (AIR_CanDuck()) {
			m_pShadow->DuckWhereLow();
		}
	}
	if (m_pRootBehavior) {
		ChainCall call(*this);
		m_pRootBehavior->SignalGetUpComplete();
	}
}

// A script that moves him doesn't wait until he has risen: his body would draw him back.
void CActor::StandUpAtOnce() {
	if (!m_pRagdollForBackUp || m_nRagdollBlend != GUP_LYING) {
		return;
	}
	if (m_pRootBehavior) {
		ChainCall call(*this);
		m_pRootBehavior->SignalGetUpStart();
	}
	EndGetUp();
}

void CActor::EH_Teleport(CEvent* event) {
	StandUpAtOnce();
	AllowAnimChange(); // who walked and has a scene to play there would take some more steps
	CMonster::EH_Teleport(event);
}

void CActor::EH_SetPosition(CEvent* event) {
	StandUpAtOnce();
	CMonster::EH_SetPosition(event);
}

// Creatures that lie or duck have to be struck lower.
bool CActor::IsBodyLow() {
	static constexpr f32 LOW_EYES = 700;
	const bool isKnockedDown = m_pRagdollForBackUp && (m_dwActorState & AISS_SHELLSHOCKED);
	return isKnockedDown || (m_dwMonsterFlags & MNF_LYING) || GetEyePosition().y - origin.y < LOW_EYES;
}
