// A creature's frame: reports from its body, effects that wear off, hits, and the vehicle that it rides.
#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/render.h"
#include "engine/sys_timer.h"
#include "game/core/ai_timer.h"
#include "game/core/game_clock.h"
#include "game/core/means_of_death.h"
#include "game/core/profile_section.h"
#include "game/core/random.h"
#include "game/core/units.h"
#include "game/creatures/damage_event.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/forces/storm_settings.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/shadows/common_shadow.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_rotation.h"
#include "game/weapons/shots/hit_events.h"
#include "game/weapons/weapon.h"

i32 CMonster::Update() {
	const ProfileSection section("CMonster::Update");
	m_fFrameFlameDamage = 0;
	CEntity::Update(); // poses the model first
	m_dwState |= ESB_CHANGED_BY_EVENT;
	PhysicQueueGeomSync(m_Contact, this);
	UpdateWeaponSwitch();
	UpdateStillTime();
	ShowWeapon();
	ReadShadow();
	for (i32 type = 0; type < PUT_TOTAL; type++) {
		TTimedEffect& effect = m_TimedEffects[type];
		if (effect.bActive && (effect.fTimeLeft -= m_fFrameTime) <= 0) {
			SetTimedEffect(type, false);
		}
	}
	if (m_nTeleportFrames == 0) {
		dwFlags &= ~EF_TELEPORTED;
		m_dwState2 &= ~ESB2_JUMP_SHOWN;
	}
	if (!(m_dwState & ESB_DYING) && g_pEM->m_nFrameCounter - u32(m_nContactFrame) <= 1) {
		TakeContactDamage();
	}
	if (!m_nVehicle.IsEmpty() && m_dwType != ET_PLAYER) {
		TestVehicle();
	}
	return 1;
}

void CMonster::UpdateStillTime() {
	static constexpr f32 STANDS = 10.001f;
	m_fStillTime = VectorLength(m_vVelocity) <= STANDS ? m_fStillTime + g_fAIFrameTime : 0;
}

// Shows clients the weapon in the hand, unless it is one that stays hidden.
void CMonster::ShowWeapon() {
	CWeapon* weapon = GetCurrentWeapon();
	if (weapon && !(m_dwMonsterFlags & MNF_BUILT_IN_WEAPON) && m_nVehicle.IsEmpty() && !(m_dwHiddenWeapons & (1u << m_nCurrentWeapon))) {
		SyncWeaponState();
	} else {
		dwFlags &= ~EF_SHOWN_WEAPON_MASK;
	}
}

void CMonster::ReadShadow() {
	static constexpr f32 CHANGE_TIME = 0.6f;
	if (!m_pShadow) {
		m_vGroundNormal = {0, 1, 0};
		m_dwMonsterFlags = (m_dwMonsterFlags & ~(MNF_DUCKED | MNF_DUCKED_TOO)) | MNF_ON_GROUND;
		return;
	}
	m_vGroundNormal = m_pShadow->m_vGroundNormal;
	if (m_pShadow->m_dwContacts & SHC_ON_GROUND) {
		m_dwMonsterFlags |= MNF_ON_GROUND;
	} else {
		m_dwMonsterFlags &= ~MNF_ON_GROUND;
	}
	const bool isDucked = m_pShadow->m_dwState & SHS_DUCKED;
	if (isDucked != bool(m_dwMonsterFlags & MNF_DUCKED)) {
		m_fDuckChangeTime = g_fAITime + CHANGE_TIME;
	}
	if (isDucked) {
		m_dwMonsterFlags |= MNF_DUCKED | MNF_DUCKED_TOO;
	} else {
		m_dwMonsterFlags &= ~(MNF_DUCKED | MNF_DUCKED_TOO);
	}
}

// --- Hits by what physics moves

// How directly something approaches: 1 for a direct hit, below 0 for something that moves away. The vector points from the
// creature to it.
static f32 GetApproachFactor(const QVec3& toOther, const QVec3& velocity) {
	return -CosineBetween(toOther, velocity);
}

CMonsterGeom::CMonsterGeom(CMonster& monster) : CPhysicGeom(POK_CREATURE, &monster), m_Monster(monster) {}

bool CMonsterGeom::ApplyHit(i32 flags, i32 frame, f32 depth, CPhysicBase* other, const f32 position[4], const f32 normal[4], i32 surface1,
                            i32 surface2, physics::dxBody* otherBody) {
	// The normal points from the second object to the first.
	const QVec3 toFirst = {normal[0], normal[1], normal[2]};
	m_Monster.TakeHit(frame, other, flags & PHF_SECOND ? toFirst : -toFirst, otherBody);
	return CPhysicGeom::ApplyHit(flags, frame, depth, other, position, normal, surface1, surface2, otherBody);
}

void CMonster::TakeHit(i32 frame, const CPhysicBase* other, const QVec3& toOther, physics::dxBody* otherBody) {
	CEntity* entity = PhysicUserDataGetEntity(other);
	if (!entity) {
		return;
	}
	const f32 factor = game_physic_contact_damage_factor.Float(), leastSpeed = game_physic_contact_damage_speed_min.Float();
	if (!otherBody) {
		const f32 speed = VectorLength(entity->m_vVelocity), approach = GetApproachFactor(toOther, entity->m_vVelocity);
		if ((entity->m_dwType & ET_TECHNICS) && approach > 0 && speed > leastSpeed) {
			RecordContact(frame, entity->m_fMass * speed * approach * factor, entity);
		}
	} else if (const CPhysic* physic = CPhysic::From(entity)) {
		const f32 speed = VectorLength(entity->m_vVelocity), approach = GetApproachFactor(toOther, entity->m_vVelocity);
		const f32 mass = physic->GetDamageMass();
		// Whoever stands on a crate that a lift takes up moves along with it.
		physics::dxBody* body = m_pShadow ? m_pShadow->m_pBody : nullptr;
		const f32 leaves = body ? std::max(-ToGame(Dot(VectorToGame(physics::dBodyGetLinearVel(body)), toOther)), 0.0f) : 0;
		if (speed * approach > leaves && speed > leastSpeed && mass > game_physic_contact_damage_mass_min.Float()) {
			RecordContact(frame, (speed * approach - leaves) * mass * factor, entity);
		}
	} else if (entity->m_dwType == ET_CUSTOM) {
		const CPhysicShadow* shadow = entity->GetMover();
		if (shadow && shadow->m_nShadowKind == PSK_COMMON) {
			const CommonShadowValues& values = static_cast<const CCommonShadow*>(shadow)->m_Template;
			const f32 speed = ToGame(VectorLength(VectorToGame(physics::dBodyGetLinearVel(otherBody))));
			if (speed > values.speeddamagelimit) {
				RecordContact(frame, speed * values.damagefactor, nullptr);
			}
		}
	}
}

// Keeps the strongest hit of the latest frame.
void CMonster::RecordContact(i32 frame, f32 strength, const CEntity* entity) {
	if (frame > m_nContactFrame || strength > m_fContactStrength) {
		m_nContactFrame = frame;
		m_fContactStrength = strength;
		m_ContactEntity = TEntityRef(entity);
	}
}

void CMonster::TakeContactDamage() {
	static constexpr f32 LONGEST_FRAME = 1.0f / 60; // seconds; a hit counts for two frames, and would be worse on a slower server
	CEntity* entity = m_ContactEntity.Get();
	const bool wasThrown = entity && entity->IsRecentlyThrown();
	f32 damage = m_fContactStrength * std::min(g_pSysTimer->df, LONGEST_FRAME);
	if (wasThrown) {
		static constexpr f32 LEAST_THROWN = 1;
		const TMoment now = GetGameTime();
		if (now > m_nContactDelayTime && damage > LEAST_THROWN) {
			const CStormSettings& storm = g_StormSettings;
			m_nContactDelayTime = now + storm.minfreqdamage + RandomBelow(storm.maxfreqdamage - storm.minfreqdamage);
		} else {
			damage = 0;
		}
	}
	if (damage > game_physic_contact_damage_min.Float()) {
		EventPtr event = NewDamage(NO_ENTITY, NO_ENTITY, damage, i32(MOD_CLAMP) | MODF_NOKNOCKBACK);
		if (event && entity && (entity->m_dwType & ET_TECHNICS)) {
			event->args.values[4].SetVector(entity->m_vVelocity);
			event->args.values[5].SetVector(BBoxCenter(*entity->GetWorldBoxCached()));
			event->args.values[6].SetVector(BBoxCenter(*GetWorldBoxCached()));
		}
		Send(std::move(event));
	}
	if (wasThrown) {
		KickCamera(*entity);
	}
}

void CMonster::KickCamera(const CEntity& thrown) {
	const TCameraKickInfo& kick = g_StormSettings.m_CameraKickInfo;
	if (kick.m_fKickFreq > 0) {
		const QVec3 way = origin - thrown.origin;
		PostCameraKick(*this, Normalized(Horizontal(way)), kick.m_fKickDistance, kick);
	}
}

// --- Vehicles

void CMonster::TestVehicle() {
	CEntity* vehicle = m_nVehicle.Get();
	const bool isDead = m_dwState & ESB_DYING;
	if (!vehicle || (vehicle->m_dwState & ESB_DELETED) || isDead) {
		Dismount();
	}
	if (vehicle && isDead) {
		vehicle->ResetVehicle();
	}
}

void CMonster::MountVehicle(i32 index) {
	CEntity* vehicle = g_pEM->GetEntityAt(index);
	if (!vehicle) {
		return;
	}
	vehicle->Mount(dwNumber);
	m_nVehicle = vehicle->GetRef();
	if (IsHiddenByVehicle()) {
		SetFlags(true, EF_HIDDEN);
	}
}

bool CMonster::IsHiddenByVehicle() const {
	CEntity* vehicle = m_nVehicle.Get();
	const CMonster* monster = vehicle ? vehicle->GetMonster() : nullptr;
	return monster && (monster->m_dwMonsterFlags & MNF_HIDES_CREW);
}

void CMonster::Dismount() {
	if (m_nVehicle.IsEmpty()) {
		return;
	}
	if (CEntity* vehicle = m_nVehicle.Get()) {
		vehicle->Dismount();
	}
	m_nVehicle = {};
	SetFlags(false, EF_HIDDEN);
	if (m_pShadow) {
		m_pShadow->SetMoveMode(MSJM_GROUND_MOVING);
	}
	dwFlags |= EF_TELEPORTED;
	NotifyPositionJump(JUMP_FRAMES);
}

// --- For the updates of players and actors

void CMonster::PushPhysicsAhead() {
	static constexpr f32 REACH = 3000;
	static constexpr i32 PUSH_FLAGS = PPF_FORCED | PPF_BULLET;
	QVec3 start, forward;
	GetCenter(start);
	GetForward(forward);
	TraceResult hit{};
	g_pEM->TraceEx(&hit, this, start, start + forward * REACH, {}, 0, 0, false);
	CEntity* target = !hit.startSolid && hit.fraction < 1 ? g_pEM->GetEntityAt(hit.entity) : nullptr;
	if (target && (target->m_dwType & ET_ODEPHYSIC)) {
		target->Post(MakeEvent(ET_PushPhysics, dwNumber, game_physic_pushforce.Float(), hit.end, start, hit.part, PUSH_FLAGS));
	}
}

// Starts a transition of the target to the animation of the other channel.
void CMonster::CopyAnimChannel(const TAnimChannelState& source, TAnimChannelState& target) {
	static constexpr u32 NONE = 0xFFFFFFFF;
	if (HasJumped() || source.animation == NONE || source.animation == target.animation) {
		return;
	}
	target.blendAnimation = source.animation;
	target.speed = source.speed;
	target.blendStart = gm->pRender ? gm->pRender->GetTime() : gm->pClock->f;
	target.blendFrame = 0;
	target.changed = 1;
}

void CMonster::ClearRagdollImpulses() {
	if (m_dwState & ESB_DYING) {
		return;
	}
	for (CRagdollPhysic* ragdoll : {m_pRagdoll, GetSplinterRagdoll()}) {
		if (ragdoll) {
			ragdoll->ClearImpulses();
		}
	}
}
