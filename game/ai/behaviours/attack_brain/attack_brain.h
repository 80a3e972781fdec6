// Decides when and how a creature of the AI attacks.
//
// Behaviours don't fire themselves. They set some requests and call Update once in a frame. The brain then finds out
// whether there is something to attack (attack_brain.cpp), chooses an attack type and takes its weapon into the hand
// (attack_choice.cpp, attack_scores.cpp), aims at a part of the target's body (aiming.cpp, throwing.cpp), makes sure that
// nobody else is in the way (line_of_fire.cpp), and gives the command. When it doesn't fire, it checks whether the weapon
// needs to be reloaded.
#pragma once

#include "game/ai/behaviours/attack_brain/attack_type_info.h"
#include "game/core/bits.h"
#include "game/entities/entity_ref.h"

class CEntity;
class CMedia;
class CMonster;
class CWeapon;
struct TNavNode;
struct TraceResult;

// Bits of m_dwFlags. Callers set the requests before Update. Flags that are cleared at the start of a frame are only valid
// in that frame.
enum AttackBrainFlags : u32 {
	ABF_POINT_ONLY = 0x2, // the point counts without an entity there
	ABF_POINT_SET = 0x4,  // attacks the point, as if it saw everything there
	ABF_ATTACK_READY = 0x8,
	ABF_HOLD_FIRE = 0x10, // request: doesn't shoot
	ABF_ZONE_CHOSEN = 0x20,
	ABF_FLAME_LINGER = 0x40,
	ABF_AIM_VALID = 0x80,         // frame: there is a point to aim at
	ABF_FRIEND_IN_LINE = 0x100,   // frame
	ABF_TARGET_VALID = 0x200,     // frame: there is something to attack
	ABF_RELOAD_WANTED = 0x400,    // frame
	ABF_SHOT_IN_PROGRESS = 0x800, // until the weapon has finished the shot
	ABF_CHOSEN_BLIND = 0x1000,    // the attack type, without a target
	ABF_RECHOOSE = 0x2000,        // request: another attack type
	ABF_FRIEND_BLOCKS = 0x4000,
	ABF_RELOAD_EARLY = 0x10000, // request, for one frame without a shot: reloads half a clip
	ABF_DISABLED = 0x20000,     // request: attacks nothing
	ABF_IGNORE_ENEMY = 0x40000, // request
	ABF_NO_RELOAD = 0x80000,    // request, for one frame without a shot
	ABF_FIRE_AHEAD = 0x100000,  // request: shoots where it looks
	ABF_BLOCKED = 0x200000,     // frame: the enemy is seen, but no way to him is free
	ABF_NEW_AIM = 0x400000,     // allows a warning shot beside the target
	ABF_BURST_ON = 0x800000,    // in automatic fire; otherwise it pauses
	ABF_MOVED_WHILE_FIRING = 0x1000000,
	ABF_MUST_TURN = 0x2000000, // frame: to strike
	ABF_NO_LINE = ABF_FRIEND_IN_LINE | ABF_FRIEND_BLOCKS | ABF_BLOCKED
};

// The weapons of the owner, as the brain knows them.
class CAttackBrainSafer {
public:
	void Archive(CMedia& media);
	// Which fire mode the weapon is believed to be in: 1 to 3, 0 for any and -1 for none. False for others.
	bool SetWeaponMode(i32 weapon, i32 mode);

	u32 m_anWeaponModes[EWI_TOTAL] = {}; // a bit for each mode, see WeaponModeBits
	CAttackTypeInfo m_aAttackTypes[EAT_COUNT];
};

// Creatures that fight without a player own one. All times are AI time.
class CAttackBrain : public CAttackBrainSafer {
public:
	explicit CAttackBrain(CMonster* owner);
	CAttackBrain(const CAttackBrain&) = delete;
	CAttackBrain& operator=(const CAttackBrain&) = delete;

	// A frame; true when a shot was commanded in it.
	bool Update();
	// Forgets the target and the choice of attack, but not the abilities of the weapons.
	void Reset();
	void ForgetNodes() { m_pTargetNode = m_pCoverNode = nullptr; } // the graph is about to go
	void Archive(CMedia& media);
	void ArchiveLater(CMedia& media); // what saves have gained since

	// --- Requests, beside the flags and m_nAimModeRequest ---
	// Attacks that point, until a shot is fired; the entity is the one that stands there.
	void SetTargetPoint(const QVec3& point, EntityUid entity);
	void LockTargetPoint() { m_dwFlags |= ABF_POINT_SET; } // the one in m_vAimPoint

	// --- The weapons ---
	// To be called for every weapon that the owner gets.
	void AddWeaponAttacks(i32 weapon, CWeapon* object);
	bool IsWeaponEnabled(i32 weapon) const;
	void DisableWeaponAttacks(i32 weapon);
	i32 GetWeaponOfType(i32 type) const; // EWI_TOTAL when it can't be used now
	bool IsTypeReady(i32 type) const;
	bool IsTypeEnabled(i32 type) const { return m_dwEnabledTypes & (1u << type); }

	CMonster* m_pOwner;
	u32 m_nAimModeRequest = 1; // 0 turns the legs, 1 does so only when the body can't turn far enough, 2 never does
	f32 m_fShotDelayScale = 1;
	u32 m_nMeleeZoneType = BP_TORSO; // the part of the body that it strikes
	u32 m_nAimZoneType = BP_UNDEFINED;
	u32 m_dwVisibleZones = 0; // masks of VISIBILITY_POINTS
	QVec3 m_vAimPoint;
	QVec3 m_vAimMidPoint; // the top of a throw
	QVec3 m_vAimEndPoint; // and where it lands
	u32 m_dwFlags = 0;
	f64 m_fNextShotTime = 0;
	f32 m_fFlameLingerTime = 0;
	f32 m_fNextTypeChoiceTime = 0;
	u32 m_dwEnabledTypes = u32(-1); // a bit for each attack type
	f32 m_fZoneScore = 0;
	i32 m_nAimZone = -1; // row of VISIBILITY_POINTS
	i32 m_nTypeScore = -1;
	QVec3 m_vLeadOffset;
	i32 m_nTargetVisibility = 0; // per cent
	i32 m_nZoneClearShare = 0;   // per cent of the zones to which the way was free
	i32 m_nTargetNodeScore = 0;  // how well a grenade suits the target's node: 0, 70 or 100
	i32 m_nCoverLink = -1;       // this and the next are only kept in saves
	TNavNode* m_pCoverNode = nullptr;
	TNavNode* m_pTargetNode = nullptr;
	u32 m_nAimMode = 1;                       // the mode in use
	CEntity* m_pTarget = nullptr;             // target in this frame
	TEntityRef m_LastTarget;                  // and in the frame before
	EntityUid m_nTargetUid = EntityUid::None; // the creature at that point
	f32 m_fBurstToggleTime = 0;
	f32 m_fScareSpeed = 0; // speed at which warning shots move towards the target
	f32 m_fScareEndTime = -1;
	QVec3 m_vScarePoint;
	i32 m_nAttackType = EAT_UNDEFINED;
	i32 m_nWeaponId = EWI_TOTAL;

private:
	enum NoFireReason : i32;
	struct AimPoints {
		QVec3 aim, mid, end;
	};

	void SetFlags(u32 flags, bool on) { SetBits(m_dwFlags, flags, on); }
	bool HasFlags(u32 flags) const { return (m_dwFlags & flags) == flags; }
	CAttackTypeInfo& GetCurrentType() { return m_aAttackTypes[m_nAttackType]; }

	// --- attack_brain.cpp ---
	void TakeTarget();
	void BeginNewAim();
	bool EvaluateTarget();
	void ScoreTargetNode();
	f32 GetTargetNodeRange() const;
	bool IsShotOver();
	void WaitWithoutTarget();
	void AimAtTarget(bool stopMove);
	void Fire();
	bool HandleNoFire(NoFireReason reason);
	void RequestReload();

	// --- fire_conditions.cpp ---
	bool CanFire();
	bool IsShotAheadSafe();
	bool IsSwingSafe();
	QVec3 GetPointAhead();
	bool MayStrike(f32* distance);
	bool MayShoot(f32* distance);
	bool IsWeaponOnTarget();
	bool IsInBurst();
	bool IsFlameOnTarget();
	bool IsHitLikely(f32 radius, i32 leastChance, i32 spread);
	void ResetBurst();

	// --- attack_choice.cpp ---
	enum class TypeChoice { NONE, WEAPON_NOT_IN_HAND, READY };
	TypeChoice ChooseType();
	f32 GetTargetDistance();
	void ChooseBestType(f32 distance);
	bool NeedRechoose(f32 distance);
	i32 GetKeepThreshold();
	void SelectType(i32 type);
	bool EnsureWeapon();
	bool EnsureFireMode();
	void AddMeleeAttacks(i32 weapon, CWeapon* object);

	// --- attack_scores.cpp: -1 for a type that can't be used now, and 100 for most that suit ---
	i32 ScoreType(i32 type, f32 distance);
	i32 ScoreButt(i32 type, f32 distance);
	i32 ScoreMelee(i32 type, f32 distance);
	i32 ScoreGrenade(f32 distance);
	bool CanThrow();
	i32 ScoreGun(i32 type, f32 distance);
	i32 ScoreRocket(f32 distance);
	bool IsPreferred(i32 type) const;

	// --- aiming.cpp ---
	bool ComputeAim();
	void AimAhead();
	bool NeedNewZone();
	void ChooseZone();
	f32 ScoreZone(i32 row, const QVec3& point, bool keepRule);
	bool GetZoneAimPoint(i32 row, AimPoints& points);
	void AddLead(QVec3& point);
	f32 GetLeadTime(const QVec3& point);
	void SweepFlame(QVec3& point);
	void WalkScarePoint(QVec3& point);
	void SetAimPoints(const AimPoints& points);

	// --- throwing.cpp ---
	bool GetGrenadePoints(AimPoints& points);
	// Takes the target from the aim point.
	bool SolveThrow(i32 type, AimPoints& points, bool flatOnly);

	// --- line_of_fire.cpp ---
	// Whether the way to a zone is free. The factor tells how far it is.
	bool TraceZone(i32 type, const AimPoints& points, i32 row, f32* factor);
	bool AcceptHit(const TraceResult& hit, f32 leastFraction);
	bool IsFriendSafe(i32 type, const QVec3& aim, const QVec3& target);
	bool CanStrike(i32 type);
};

// Those that keep firing at the place where the enemy was last.
bool IsSprayWeapon(i32 weapon);
f32 GetGrenadeMaxRange(CWeapon& weapon, i32 fireMode);
