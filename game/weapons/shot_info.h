// How a fire mode of a weapon shoots.
#pragma once

#include "engine/types.h"
#include "game/weapons/ammo_types.h"

// Kind, name and built-in value, in the order of saved games. Times are in seconds, angles in degrees, chances in per cent.
#define FOR_EACH_SHOT_VALUE(X) \
	X(f32, m_fChargeTime, 0.0f)                /* from the press to the shot */ \
	X(f32, m_fShotTime, 0.1f)                  /* between two shots */ \
	X(f32, m_fShotTimeQuick, 300.0f)           /* from letting go until a new press fires at once */ \
	X(f32, m_fReloadTime, 2.5f)                /* with something left in the clip */ \
	X(f32, m_fReloadTimeFull, 2.0f)            /* of an empty clip */ \
	X(f32, m_fBulletKick, 250.0f)              /* force on what is hit */ \
	X(f32, m_fShotBoxSize, 0.0f)               /* edge of the cube that a bullet sweeps; 0 for a line */ \
	X(f32, m_fShotInCenterChance, 0.0f)        /* of a bullet without spread */ \
	X(f32, m_fShotInCenterTimeout, 4000000.0f) /* between two such rolls */ \
	X(f32, m_fShotThrough, 0.0f)               /* chance to go on through a creature */ \
	X(f32, m_fCriticalShotChance, 0.0f) \
	X(f32, m_fCriticalShotDamageMultiplier, 0.0f) \
	X(f32, m_fCriticalShotTime, 0.0f) /* between two such rolls; 0.001 or less for none */ \
	X(f32, m_fSpread, 1.0f)           /* the least; that of the AI */ \
	X(f32, m_fMaxSpread, 5.0f)        /* times the factor of the stance */ \
	X(f32, m_fMaxSpreadAbsolute, 10.0f) \
	X(f32, m_fSpreadStateSpeed, 3.0f) /* growth per second when the stance asks for more */ \
	X(f32, m_fSpreadIncSpeed, 3.0f)   /* growth per bullet */ \
	X(f32, m_fSpreadIncAccel, 0.0f)   /* the same for each second of the burst */ \
	X(f32, m_fSpreadDecSpeed, 2.0f)   /* shrinks per second */ \
	X(f32, m_fSpreadDecAccel, 0.0f) \
	X(f32, m_fSpreadDucked, 0.5f) /* factors of the stances */ \
	X(f32, m_fSpreadWalkDucked, 0.75f) \
	X(f32, m_fSpreadWalk, 1.25f) \
	X(f32, m_fSpreadRun, 1.75f) \
	X(f32, m_fSpreadFly, 2.0f) \
	X(f32, m_fSpreadVyrnSniper, 0.25f)           /* of a player with the sniper emotion */ \
	X(f32, m_fMouseSpreadIncSpeed, 0.0f)         /* growth per degree of aiming */ \
	X(f32, m_fNoSpreadBulletDistanceMin, 100.0f) /* the AI's chance to hit falls between these distances */ \
	X(f32, m_fNoSpreadBulletDistanceMax, 100.0f) \
	X(f32, m_fNoSpreadMinDistanceChance, 100.0f) /* from this chance */ \
	X(f32, m_fNoSpreadMaxDistanceChance, 100.0f) /* to this one */ \
	X(i32, m_nIgnoreSpreadBullet, 0)             /* one in so many bullets of the AI has no spread; 0 for none */ \
	X(f32, m_fChanceRiseTime, 3.0f)              /* until that chance is reached after the enemy was noticed */ \
	X(f32, m_fSwayForce, 0.0f)                   /* of the player's view */ \
	X(f32, m_fSwayTime, 1.0f) \
	X(f32, m_fRockForce, 0.0f) /* of the camera at each volley */ \
	X(f32, m_fRockTime, 0.0f) \
	X(f32, m_fKickYaw, 1.0f) /* recoil of the view */ \
	X(f32, m_fKickPitch, 1.0f) \
	X(f32, m_fMaxKickYaw, 10.0f) \
	X(f32, m_fMaxKickPitch, 10.0f) \
	X(f32, m_fRandomKickYaw, 3.0f) \
	X(f32, m_fRandomKickPitch, 3.0f) \
	X(f32, m_fRandomKickYawTime, 3.0f) /* of a burst until the random part is full */ \
	X(f32, m_fRandomKickPitchTime, 3.0f) \
	X(f32, m_fKickYawIncSpeed, 10.0f) \
	X(f32, m_fKickPitchIncSpeed, 10.0f) \
	X(f32, m_fKickYawDecSpeed, 10.0f) \
	X(f32, m_fKickPitchDecSpeed, 10.0f) \
	X(f32, m_fKickYawDecAccel, 0.0f) \
	X(f32, m_fKickPitchDecAccel, 0.0f) \
	X(f32, m_fChangeModeTime, 0.5f)  /* to change away from this mode */ \
	X(i32, m_nAmmoPerShot, 1)        /* bullets of a volley */ \
	X(i32, m_nAmmoType, AMMO_9MM)    /* each kind of weapon sets its own */ \
	X(i32, m_nWaitForFireRequest, 0) /* not 0: each shot needs a new press */ \
	X(f32, m_fSpeedUp, -1.0f)        /* speed of what flies; -1 for shots that hit at once */

struct TShotInfo {
#define SHOT_VALUE(type, name, value) type name = value;
	FOR_EACH_SHOT_VALUE(SHOT_VALUE)
#undef SHOT_VALUE
};

// The values that parameter files name, in the order of the files.
#define FOR_EACH_SHOT_PARAMETER(X) \
	X(m_fChargeTime) \
	X(m_fShotTime) \
	X(m_fShotTimeQuick) \
	X(m_fReloadTime) \
	X(m_fReloadTimeFull) \
	X(m_nAmmoPerShot) \
	X(m_fBulletKick) \
	X(m_fShotBoxSize) \
	X(m_fShotInCenterChance) \
	X(m_fShotInCenterTimeout) \
	X(m_fShotThrough) \
	X(m_fCriticalShotChance) \
	X(m_fCriticalShotDamageMultiplier) \
	X(m_fCriticalShotTime) \
	X(m_fSpread) \
	X(m_fMaxSpread) \
	X(m_fMaxSpreadAbsolute) \
	X(m_fSpreadStateSpeed) \
	X(m_fSpreadIncSpeed) \
	X(m_fSpreadIncAccel) \
	X(m_fSpreadDecSpeed) \
	X(m_fSpreadDecAccel) \
	X(m_fSpreadDucked) \
	X(m_fSpreadWalkDucked) \
	X(m_fSpreadWalk) \
	X(m_fSpreadRun) \
	X(m_fSpreadFly) \
	X(m_fSpreadVyrnSniper) \
	X(m_fMouseSpreadIncSpeed) \
	X(m_fNoSpreadBulletDistanceMin) \
	X(m_fNoSpreadBulletDistanceMax) \
	X(m_fNoSpreadMinDistanceChance) \
	X(m_fNoSpreadMaxDistanceChance) \
	X(m_nIgnoreSpreadBullet) \
	X(m_fChanceRiseTime) \
	X(m_fSwayForce) \
	X(m_fSwayTime) \
	X(m_fRockForce) \
	X(m_fRockTime) \
	X(m_fKickYaw) \
	X(m_fKickPitch) \
	X(m_fMaxKickYaw) \
	X(m_fMaxKickPitch) \
	X(m_fRandomKickYaw) \
	X(m_fRandomKickPitch) \
	X(m_fRandomKickYawTime) \
	X(m_fRandomKickPitchTime) \
	X(m_fKickYawIncSpeed) \
	X(m_fKickPitchIncSpeed) \
	X(m_fKickYawDecSpeed) \
	X(m_fKickPitchDecSpeed) \
	X(m_fKickYawDecAccel) \
	X(m_fKickPitchDecAccel) \
	X(m_nWaitForFireRequest) \
	X(m_fChangeModeTime) \
	X(m_fSpeedUp)
