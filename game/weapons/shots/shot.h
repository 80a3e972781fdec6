// Everything that a shot carries from the trigger to its target.
#pragma once

#include "engine/types.h"
#include "game/entities/entity_ref.h"

class CEntity;

// What a shot does apart from its damage.
enum ShotFlags : u32 {
	ESF_AI_NOISE = 0x1,       // the AI hears the impact
	ESF_TRACER_ALWAYS = 0x10, // without it only in slow motion
	ESF_IMPACT_EFFECTS = 0x20,
	ESF_TRACER_FROM_SHOOTER = 0x40,
	ESF_NO_FIRE_EFFECTS = 0x80, // set for the scripted weapon
	ESF_TRACER_STYLE1 = 0x100,
	ESF_PLANE_HIT = 0x200, // leaves the marks of a beam, without ESF_IMPACT_EFFECTS
	ESF_TRACER_STYLE2 = 0x400,
	ESF_TRACER_STYLE3 = 0x800,
	ESF_HEAVY_PUSH = 0x2000,
	ESF_NEAR_MISS = 0x4000, // was turned aside to miss the creature
	ESF_SPLINTER = 0x8000,
	ESF_NO_TRACE = 0x10000,

	ESF_FIREARM = ESF_AI_NOISE | ESF_TRACER_ALWAYS | ESF_IMPACT_EFFECTS | ESF_TRACER_FROM_SHOOTER
};

// How the view of a creature is kicked when it is hit. Distances are in game units, times in seconds.
struct TCameraKickInfo {
	f32 m_fKickDistance = 0;
	f32 m_fDistanceIncSpeed = 0;
	f32 m_fDistanceIncAccel = 0;
	f32 m_fDistanceDecSpeed = 0;
	f32 m_fDistanceDecAccel = 0;
	f32 m_fMaxKickDistance = 0;
	f32 m_fAngleIncSpeed = 0;
	f32 m_fAngleIncAccel = 0;
	f32 m_fAngleDecSpeed = 0;
	f32 m_fAngleDecAccel = 0;
	f32 m_fMaxKickAngle = 0;
	f32 m_fKickFreq = 0;    // chance of a kick, 0 to 1
	f32 m_fMinDistance = 0; // up to this distance a shot kicks at full strength
	f32 m_fMaxDistance = 0; // from this distance on it doesn't kick
};

struct TShotValues {
	f32 damage = 0;
	f32 force = 0;     // of the push
	i32 hitEffect = 0; // of the clients, like the next one
	i32 ricochetEffect = 0;
	f32 horizontalSpread = 0; // largest deviation to either side, in degrees
	f32 verticalSpread = 0;
	f32 range = 0;
	f32 carried = 0;   // this and carriedWord are only passed on and saved
	i32 ricochets = 0; // how many more times it may ricochet
	u32 carriedWord = 0;
	i32 meansOfDeath = 0;
	f32 size = 0;       // edge of the cube that is swept; 0 for a line
	f32 passChance = 0; // per cent; chance to fly on through a creature
	f32 splashDamage = 0;
	f32 splashRadius = 0;
	u32 flags = ESF_FIREARM;
};

// A unit vector in a random direction around the given one, with at most that many degrees to each side.
QVec3 SpreadDirection(const QVec3& direction, f32 horizontal, f32 vertical);

// A shot that waits for the end of the frame; see CWeapon::AddLeadShot.
struct TLeadShot {
	// Without an owner the shot has no shooter.
	void Init(CEntity* owner, const QVec3& start, const QVec3& direction, const TShotValues& values, const TCameraKickInfo* kick = nullptr);

	i32 m_nShotId = -1; // its slot; see CWeapon::FindLeadShot
	TEntityRef m_Owner;
	i32 m_nOwnerRoom = -1;
	QVec3 m_vOrigin;
	QVec3 m_vDirection;
	TShotValues m_Values;
	TCameraKickInfo m_CameraKickInfo;
	i32 m_nUpdates = 0;        // number of updates while the bullet-catching field was on
	TEntityRef m_CaughtBullet; // the visible bullet while the field holds the shot
};
