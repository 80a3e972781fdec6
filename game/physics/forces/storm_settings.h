// How telekinetic storms behave.
#pragma once

#include "engine/types.h"

// Lengths are in game units, the two velocities in metres a second.
struct CStormSettings {
	f32 rotatevelocity1 = 16;       // how fast objects circle in a fast storm,
	f32 rotatevelocity2 = 10;       // and in a slow one
	f32 hvelocity = 20;             // towards the centre
	f32 vvelocity = 10;             // upwards
	f32 hwindow = 1800;             // nearer to the centre objects rise
	f32 vwindow = 1400;             // height in which they circle
	f32 limitrotateradius = 3600;   // farther away they don't circle
	f32 limitvelocityradius = 5000; // farther away they don't circle faster
};

extern CStormSettings g_StormSettings;
