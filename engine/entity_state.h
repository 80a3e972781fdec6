// The part of every entity that the host reads to show it to the clients.
#pragma once

#include "engine/types.h"

// One animation channel. The model object that it is bound to advances it (see IModel::SetAnimState).
struct TAnimChannelState {
	u8 finished = 0; // a non-looping animation stands on its last frame
	u8 one = 1;
	u8 changed = 0;    // another animation has started
	i32 poseMode = 0;  // 0 animation, 1 to 3 ragdoll stages
	u32 flags = 0;     // 1 paused
	u32 animation = 0; // 0xFFFFFFFF for none
	f32 frame = 0;
	f32 startTime = 0; // the clock's seconds when the animation began
	u32 blendAnimation = 0;
	f32 blendFrame = 0;
	f32 blendStart = 0;
	f32 blendWeight = 0;
	f32 speed = 0;     // 0 counts as 1
	QVec3 origin;      // position of the root while poseMode isn't 0
	QVec3 motion;      // movement since the start, in the model's axes
	QVec3 frameMotion; // movement of the last advance
	f32 played = 0;    // seconds played
	i32 hostWord = -1; // this and the rest belong to the host
	i32 hostRest[3] = {};
};

struct CEntityState {
	i32 dwNumber = 0; // index in the entity table
	i32 nClient = -1; // -1 for all but clients' bodies
	i32 dwSelfNumber = NO_ENTITY;
	i32 nModel = -1; // bit 0x10000000 marks the level's own models
	i32 nLoopSound = -1;
	u32 dwFlags = 0;
	u32 dwRenderFlags = 1;
	i32 room = -1;
	QVec3 origin;
	QEuler angles;
	i32 nBoneController[2] = {-1, -1}; // model tags
	QEuler aBoneController[2];
	TAnimChannelState channels[2];
	BBox localBox{{-10, -10, -10}, {10, 10, 10}};
	u32 dwAttachedItems = 0; // one bit for each attachment slot
};

static_assert(sizeof(TAnimChannelState) == 100 && offsetof(TAnimChannelState, origin) == 44);
static_assert(offsetof(TAnimChannelState, played) == 80 && offsetof(TAnimChannelState, hostWord) == 84);
static_assert(sizeof(CEntityState) == 316 && offsetof(CEntityState, channels) == 88);
static_assert(offsetof(CEntityState, origin) == 32 && offsetof(CEntityState, localBox) == 288);
