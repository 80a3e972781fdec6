// How telekinetic storms behave.
#pragma once

#include "game/weapons/shots/shot.h"

// The type, the keyword in the settings file, and the value without one. Lengths are in game units, angles in degrees,
// times in milliseconds unless it is said.
#define FOR_EACH_STORM_SETTING(X) \
	X(f32, freqstorm, 2)               /* seconds between two throws of the storm */ \
	X(f32, freqlengthdamage, 1000)     /* way of the storm between two strikes around it */ \
	X(i32, minfreqdamage, 300)         /* between two hits of a creature by thrown objects, */ \
	X(i32, maxfreqdamage, 700)         /* less than this */ \
	X(i32, maxphysics, 32)             /* objects carried, at most 256 */ \
	X(f32, disttoenemy, 2000)          /* nearer to the enemy it steers freely, and begins to stop */ \
	X(i32, stoptimeout, 1000)          /* how long stopping takes */ \
	X(f32, rotatevelocity1, 16)        /* metres a second: how fast objects circle in a fast storm, */ \
	X(f32, rotatevelocity2, 10)        /* and in a slow one */ \
	X(f32, hvelocity, 20)              /* metres a second, towards the centre */ \
	X(f32, vvelocity, 10)              /* metres a second, upwards */ \
	X(f32, traceline, 2300)            /* how far ahead it looks for walls */ \
	X(f32, hwindow, 1800)              /* nearer to the centre objects rise */ \
	X(f32, vwindow, 1400)              /* height in which they circle */ \
	X(f32, limitrotateradius, 3600)    /* farther away they don't circle */ \
	X(f32, radiusexpansionspeed, 3000) /* a second: how the reach for objects grows while it travels, */ \
	X(f32, minradius, 10000)           /* from this */ \
	X(f32, capturewindowheight, 10000) /* the reach for objects up and down */ \
	X(f32, limitvelocityradius, 5000)  /* farther away they don't circle faster */ \
	X(f32, maxdamage, 20)              /* of a strike, */ \
	X(f32, extremedamagefactor, 10)    /* so many times that where the chase began, */ \
	X(f32, lengthextremedamage, 6000)  /* and less and less until so far from there */ \
	X(f32, damageradius, 2500)         /* */ \
	X(f32, knockback, 1500)            /* */ \
	X(f32, originspeed, 6000)          /* a second, while it travels */ \
	X(f32, steerspeed, 1000)           /* a second, sideways while it chases */ \
	X(f32, steerforwardspeed, 18000)   /* in the files, but without effect */ \
	X(f32, steereyeangle, 60)          /* from its way: farther aside the enemy is lost */ \
	X(f32, highlimit, 28000)           /* of the speed of a chase */ \
	X(f32, lowlimit, 18000)            /* */ \
	X(u32, enemylosttimeout, 100)      /* how long the enemy may be lost */ \
	X(u32, chunkspawninterval, 100)    /* between two pieces of its own */ \
	X(f32, chunkforcevertmax, 5000)    /* with which they are thrown */ \
	X(f32, chunkforcevertmin, 1000)    /* */ \
	X(f32, chunkforcehorz, 1500)       /* to either side */ \
	X(u32, chunkttlmin, 1000)          /* how long they stay */ \
	X(u32, chunkttlmax, 7000)          /* less than this */

struct CStormSettings {
#define STORM_SETTING(type, name, value) type name = value;
	FOR_EACH_STORM_SETTING(STORM_SETTING)
#undef STORM_SETTING

	// For creatures that are hit by thrown objects.
	TCameraKickInfo m_CameraKickInfo = {
		.m_fKickDistance = 1000,
		.m_fDistanceIncSpeed = 9500,
		.m_fDistanceIncAccel = 300,
		.m_fDistanceDecSpeed = 5000,
		.m_fDistanceDecAccel = 300,
		.m_fMaxKickDistance = 2000,
		.m_fAngleIncSpeed = 80,
		.m_fAngleIncAccel = 0,
		.m_fAngleDecSpeed = 200,
		.m_fAngleDecAccel = 50,
		.m_fMaxKickAngle = 40,
		.m_fKickFreq = 1,
		.m_fMinDistance = 5000,
		.m_fMaxDistance = 50000,
	};
};

extern CStormSettings g_StormSettings;
