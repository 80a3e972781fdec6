// How physics shadows of creatures and of doors are tuned.
#pragma once

#include <limits>

#include "engine/types.h"

// Times are in milliseconds, the rest is in units of the game.
struct MonsterShadowValues {
	f32 jointvelerp = 1;
	f32 jointvelexacterp = 0.1f;
	f32 jointvelcfm = 1e-10f;
	f32 jointvelfmin = 10;
	f32 jointvelfmax = 150;
	f32 jointvelfpositioning = -1;
	f32 jumpforce = 1500;
	f32 jumpforceratio = 1;
	f32 velocitythreshold = 300;
	f32 gravity = -20000;
	f32 mass = 9;
	f32 dumpangfactor = 0;
	f32 dumplinfactor = 0;
	f32 fallingspeedlimit = 4000;
	f32 defaultpositionmovespeed = 1000000;
	f32 sphereaddradius = 20;
	f32 groundtraceadd = 20;
	f32 statisforce = 2000;
	f32 statisradiusfix = 1000;
	f32 updatepositionshiftspeed = 150;
	i32 groundtimeout = 100;
	i32 jumptimeout = 100;
	i32 nextjumptimeout = 500; // no file changes it
	i32 fallingtimeout = 100;
	i32 dropladdertimeout = 1500;
};

struct CommonShadowValues {
	f32 linearerp = 0.1f;
	f32 linearcfm = 0.001f;
	f32 linearfmax = -1;
	f32 angularerp = 0.1f;
	f32 angularcfm = 0.001f;
	f32 angularfmax = -1;
	f32 mass = 200;
	f32 damagefactor = 0;
	f32 speeddamagelimit = std::numeric_limits<f32>::max();
	bool lift = true;
};
