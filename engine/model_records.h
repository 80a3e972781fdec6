// Records of the model interface.
#pragma once

#include "engine/types.h"

struct BoneRotation {
	i32 bone;
	f32 quaternion[4]; // x, y, z, w
};

// The lines at the frames of an animation. The texts exist as long as the model.
struct FrameEventList {
	i32 count; // at most 256
	const char* lines[256];
};

static_assert(sizeof(BoneRotation) == 20 && sizeof(FrameEventList) == 2056);
