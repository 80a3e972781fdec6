// Everything that flies by itself: rockets, torpedoes, flame chunks, and also bodies that lie on the floor.
//
// Projectiles aren't part of physics. In each frame a projectile first flies: it computes the way of the frame from its
// velocity, and changes the velocity for the next frame. Then it moves along that way, and reacts to what it meets.
#pragma once

#include "game/core/events/event_table.h"
#include "game/core/turn_angle.h"
#include "game/entities/entity.h"
#include "game/weapons/ai_projectile_info.h"

struct TraceResult;

// projectile_kinds.cpp tells how each kind flies and ends.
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

// At most 32 exist at a time. After making one, set its values, link it to its rooms and call m_Info.UpdateOwner. The
// shooter or launcher is m_nGroundEntity.
class CProjectile : public CEntity {
public:
	CProjectile();

	static void* operator new(size_t size) noexcept;
	static void operator delete(void* memory);
	// Frees the whole pool, after a flush has destroyed its entities.
	static void InitPool();
	static i32 CountFree();

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	void CopyAppearance(CEntity* from) override;
	void PreMove() override;
	bool Move() override;
	i32 Update() override;
	CAIProjectileInfo* GetProjectileInfo() override { return &m_Info; }
	void SetCompasMark(i32 kind) override;

	// Turns it into a corpse that lies where it is and disappears after that many seconds, or never for -1.
	void BecomeBody(f32 seconds);

	struct Info final : CAIProjectileInfo {
		explicit Info(CProjectile* owner) : m_pOwner(owner) {}
		// The seconds until it explodes, or the largest float when that isn't known.
		f32 GetParam(i32 number) override;
		CEntity* GetEntity() override { return m_pOwner; }
		CProjectile* m_pOwner;
	};

	Info m_Info{this};
	TEntityRef m_nHitEntity; // the entity it struck last
	// Units a second; for a flame chunk only the direction. Others read m_vVelocity, which is the way it has gone.
	QVec3 m_vFlight;
	f32 m_fTravelled = 0;
	f64 m_fDetonateTime = -1; // game seconds at which a proximity projectile explodes after it has stopped
	f32 m_fDamage = 0;        // damage of a direct hit; for a flame chunk, damage a second
	f32 m_fSplashDamage = 0;
	f32 m_fImpactForce = 0;
	f32 m_fSplashPush = 0; // below 0 the force is used
	// For a flame chunk its speed; for a guided projectile the most it can turn in a frame; for grenades and bodies the
	// health they lose each second: all as the bits of a float. For a torpedo the tag that holds it, or TORPEDO_RELEASED.
	u32 m_dwKindParam = 0;
	QEuler m_vSpin;          // degrees a second
	f32 m_fMaxRange = 0;     // for a flame chunk, m_fTimer when it last burned something
	f32 m_fCreatorValue = 0; // this and the acceleration are unused, but saved
	// For flame chunks and torpedoes the seconds that are left. For others the moment in game seconds when a guided one
	// begins to steer, a homing one explodes, or a body disappears (-1: never).
	f64 m_fTimer = 0;
	f32 m_fBounceFactor = 0; // share of the vertical velocity that remains
	TEntityRef m_nTarget;
	f32 m_fAcceleration = 0;
	f32 m_fGravityFactor = 0;
	i32 m_nDamageMod = 0; // MOD_
	i32 m_nSplashMod = 0;
	i32 m_nExplosionEffect = -1;
	bool m_bCompasMark = false;
	TTurnAngle m_tYaw{.speed = 200}; // heading of a homing missile
	TTurnAngle m_tPitch{.speed = 200};
	i32 m_nFlyNode = -1;     // node of the fliers' graph that a homing missile heads for
	f32 m_fShieldDamage = 0; // energy that a player's shield loses by stopping the missile

	static constexpr u32 TORPEDO_RELEASED = ~0u;

private:
	struct Kind; // describes how one flies, moves and ends
	static const Kind s_Kinds[EPK_TOTAL];
	const Kind& GetKind() const;
	bool Has(u32 trait) const;

	// The way of this frame, in a field of the entity that saves hold already.
	QVec3& Way() { return m_vPushVelocity; }
	f32 GetKindValue() const;
	void SetKindValue(f32 value);
	void SetLifetime(f32 seconds);
	void CheckLoaded(CMedia& media);
	bool IsOwner(i32 entity) const { return entity != NO_ENTITY && entity == m_nGroundEntity.GetIndex(); }

	// --- Flight: one function for each way of flying ---
	void FlyAsFlame();
	void FlyStraight();
	void FlyGuided();
	void FlyTumbling();
	void FlyFalling(); // pulled down by its share of gravity
	void FlyFallingFreely();
	void FlyOnLauncher();
	void FlyHoming();
	void Fall(f32 share);
	bool SeesTarget(const QVec3& aim);
	void PlanWay(const QVec3& aim);
	void TurnTo(const QVec3& heading, f32 haste);

	// --- Moving and ending: one function for each way of ending ---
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

	// The ends of the last path search. Another search between the same nodes would give the same result.
	i32 m_nPlannedFrom = -1;
	i32 m_nPlannedTo = -1;
};
