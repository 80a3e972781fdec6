// What flies by itself: rockets, torpedoes, flame chunks, and bodies that lie on the floor.
//
// A projectile knows no physics. In each frame it flies first: that tells the way of the frame from the velocity, and
// turns the velocity for the next one. Then it moves along that way, and what it meets decides how it goes on.
#pragma once

#include "game/core/events/event_table.h"
#include "game/core/turn_angle.h"
#include "game/entities/entity.h"
#include "game/weapons/ai_projectile_info.h"

struct TraceResult;

// The table in projectile_kinds.cpp tells how each flies and ends.
enum ProjectileKind : i32 {
	EPK_FLAME_CHUNK,
	EPK_ROCKET,
	EPK_STRAIGHT,
	EPK_CONTACT,
	EPK_PROXIMITY,
	EPK_GUIDED,
	EPK_GRENADE1,
	EPK_GRENADE2,
	EPK_GRENADE3,
	EPK_RICOCHET,
	EPK_SHELL1,
	EPK_SHELL2,
	EPK_INERT,
	EPK_TORPEDO,
	EPK_HOMING,
	EPK_BODY,
	EPK_TOTAL
};

// At most 32 exist at a time. Who makes one sets its values, links it to its rooms and calls m_Info.UpdateOwner. The
// shooter or launcher is m_nGroundEntity.
class CProjectile : public CEntity {
public:
	CProjectile();

	static void* operator new(size_t size) noexcept;
	static void operator delete(void* memory);
	// Frees the whole pool, after a flush has destroyed the entities.
	static void InitPool();

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override;
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	void CopyAppearance(CEntity* from) override;
	void PreMove() override;
	bool Move() override;
	i32 Update() override;
	CAIProjectileInfo* GetProjectileInfo() override { return &m_Info; }
	void SetCompasMark(i32 kind) override;

	// Makes it a corpse that lies where it is, and goes after so many seconds; never when they are -1.
	void BecomeBody(f32 seconds);

	struct Info final : CAIProjectileInfo {
		explicit Info(CProjectile* owner) : m_pOwner(owner) {}
		// The seconds until it goes off, or the largest float when nobody can tell.
		f32 GetParam(i32 number) override;
		CEntity* GetEntity() override { return m_pOwner; }
		CProjectile* m_pOwner;
	};

	Info m_Info{this};
	i32 m_nHitEntity = NO_ENTITY; // struck last
	// Units a second; for a flame chunk the direction. What others read, m_vVelocity, is the way that it went.
	QVec3 m_vFlight;
	f32 m_fTravelled = 0;
	f64 m_fDetonateTime = -1; // game seconds at which a stopped proximity projectile goes off
	f32 m_fDamage = 0;        // of a direct hit; of a flame chunk in each second
	f32 m_fSplashDamage = 0;
	f32 m_fImpactForce = 0;
	f32 m_fSplashPush = 0; // below 0 the force decides
	// A flame chunk's speed; how far a guided one may turn aside in a frame; the health that grenades and bodies lose
	// each second: the bits of a float. Of a torpedo the tag that holds it, or TORPEDO_RELEASED.
	u32 m_dwKindParam = 0;
	QEuler m_vSpin;          // degrees a second
	f32 m_fMaxRange = 0;     // of a flame chunk m_fTimer at its last burn
	f32 m_fCreatorValue = 0; // this and the acceleration are only kept
	// Seconds left of flame chunks and torpedoes. Game seconds at which a guided one begins to steer, a homing one goes
	// off, or a body goes (-1: never).
	f64 m_fTimer = 0;
	f32 m_fBounceFactor = 0; // of the vertical velocity
	i32 m_nTarget = NO_ENTITY;
	f32 m_fAcceleration = 0;
	f32 m_fGravityFactor = 0;
	i32 m_nDamageMod = 0; // MOD_
	i32 m_nSplashMod = 0;
	i32 m_nExplosionEffect = -1;
	bool m_bCompasMark = false;
	TTurnAngle m_tYaw{.speed = 200}; // a homing missile's way round
	TTurnAngle m_tPitch{.speed = 200};
	i32 m_nFlyNode = -1;     // of the fliers' graph, to which a homing missile heads
	f32 m_fShieldDamage = 0; // energy that a player's shield loses when it stops the missile

	static constexpr u32 TORPEDO_RELEASED = ~0u;

private:
	struct Kind; // how one flies, moves and ends
	static const Kind s_Kinds[EPK_TOTAL];
	const Kind& GetKind() const;
	bool Has(u32 trait) const;

	// The way of this frame. It stands in a field of the entity's that saves hold.
	QVec3& Way() { return m_vPushVelocity; }
	f32 GetKindValue() const;
	void SetKindValue(f32 value);
	void ForgetLostOwner();
	void SetLifetime(f32 seconds);
	void CheckLoaded(CMedia& media);
	bool IsOwner(i32 entity) const { return entity != NO_ENTITY && entity == m_nGroundEntity; }

	// --- Flight, a step for each way to fly ---
	void FlyAsFlame();
	void FlyStraight();
	void FlyGuided();
	void FlyTumbling();
	void FlyFalling(); // by its share of gravity
	void FlyFallingFreely();
	void FlyOnLauncher();
	void FlyHoming();
	void Fall(f32 share);
	bool SeesTarget(const QVec3& aim);
	void PlanWay(const QVec3& aim);
	void TurnTo(const QVec3& heading, f32 haste);

	// --- Moving and ending, a step for each way to end ---
	void MoveFlame();
	void MoveRocket();
	void MoveShot();
	void MoveProximity();
	void MoveGrenade();
	void MoveRicochet();
	void MoveNowhere() {}
	void MoveTorpedo();
	void MoveHoming();
	void MoveBody();

	TraceResult TraceTo(const QVec3& target, bool skipOwner = true);
	bool PassGlass(const TraceResult& hit, const QVec3& target);
	void HitEntity(const QVec3& point);
	void Strike(const TraceResult& hit);
	void Explode(const QVec3* normal);
	void End(const TraceResult& hit, const QVec3* normal = nullptr);
	void Burn();
	void Bounce(const QVec3& normal);
	void SwimOnSurface(const QVec3& surface);
	bool EndsInShield();
	void LieOnFloor(const QVec3& normal);

	void EH_InflictDamage(CEvent* event);
	void EH_ForceMove(CEvent* event);
	void EH_PlaySound(CEvent* event) {} // it makes none

	static const EventTable<CProjectile> s_Events;

	// The ends of the last search for a way: between the same nodes it would find the same.
	i32 m_nPlannedFrom = -1;
	i32 m_nPlannedTo = -1;
};
