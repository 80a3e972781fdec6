// The flag words of every entity. dwFlags and dwRenderFlags are sent to the clients; m_dwState and m_dwState2 stay on the
// server.
#pragma once

#include "engine/types.h"

enum EntityFlags : u32 {
	EF_SHOWN_WEAPON_MASK = 0x1F, // shown weapon id + 1
	EF_FX_CODE_MASK = 0x7E0,     // client effect code in bits 5 to 10
	EF_FX_CODE_SHIFT = 5,
	EF_NOT_SOLID = 0x800,
	EF_NO_MODEL_ANIMATION = 0x1000, // no model object, or a model without animations
	EF_TWO_CHANNELS = 0x2000,
	EF_SPEED_BOOST = 0x4000,
	EF_TEAMMATE = 0x8000, // only in the copies that are sent to clients
	EF_HELP_FRAME = 0x80000,
	EF_NO_MODEL_BOX = 0x100000,   // traced and drawn by the world box
	EF_CONTROLLED_PWS = 0x200000, // the model is placed from origin and angles every frame
	EF_PHYSIC = 0x400000,         // moved by physics; the clients know how to treat that
	EF_FILTERED = 0x800000,       // written by the client entity filter
	EF_EXTRA_CLIENT_DATA = 0x4000000,
	EF_NO_RENDER = 0x1000000,
	EF_OWN_VIEW = 0x2000000,     // only in the copies that are sent to clients
	EF_TELEPORTED = 0x8000000,   // moved by a teleport this frame: no velocity
	EF_EVENTS_ONLY = 0x10000000, // processes its queue but does not update
	EF_HIDDEN = 0x20000000,
	EF_NO_CLIENT = 0x40000000,                 // nothing about the entity is sent to clients
	EF_NOT_COUNTED = EF_HIDDEN | EF_NOT_SOLID, // neither traced nor counted in its room
};

enum EntityRenderFlags : u32 {
	ERF_DRAWN = 0x1,
	ERF_TEXTURE_MASK = 0x3C, // texture variant 0 to 15
	ERF_TEXTURE_SHIFT = 2,
	ERF_ALWAYS_BLINKING = 0x80,
	ERF_CARRIED = 0x100, // carried by a telekinetic storm
	ERF_NO_SHADOW = 0x8000,
};

enum EntityStateBits : u32 {
	ESB_ACTIVE = 0x1,
	ESB_CREWED = 0x2,
	ESB_PICKED = 0x4,
	ESB_DYING = 0x8,
	ESB_TRIGGERED = 0x10,
	ESB_LOCKED = 0x20,
	ESB_OPENED = 0x40,
	ESB_ANIM_DONE = 0x80,
	ESB_SPECTATOR = 0x100,
	ESB_IN_VIEW_LIST = 0x200, // stands in some room's view list
	ESB_SHOOTABLE = 0x400,
	ESB_CLOCK_HELD = 0x800, // the local clock stands still
	ESB_ROOM_NOT_TRACKED = 0x1000,
	ESB_INVULNERABLE = 0x2000,
	ESB_FROM_SCRIPT = 0x4000,     // created by a level script
	ESB_WORLD_BOX_VALID = 0x8000, // valid for this frame; only DropWorldBox may clear it
	ESB_PLAYERS_ONLY = 0x10000,   // door for players only
	ESB_LEVEL_MODEL = 0x20000,    // the host animates the model itself
	ESB_DAMAGED = 0x40000,
	ESB_CHANGED_BY_EVENT = 0x80000, // hidden or solidity changed by an event
	ESB_MODEL_AXES_VALID = 0x100000,
	ESB_DELETED = 0x200000,         // dead or deleted
	ESB_CHANNELS_PUSHED = 0x400000, // valid for this frame
	ESB_TRACE_WATER = 0x800000,
	ESB_ALWAYS_BLINKING = 0x1000000,
	ESB_FILTER = 0x2000000, // read by the client entity filter
	ESB_BLINKING_ITEM = 0x4000000,
	ESB_NO_BLOOD = 0x8000000,
	ESB_NO_FLAME_DAMAGE = 0x10000000,
	ESB_NO_RELINK = 0x20000000,      // room tracking neither relinks nor tests the box
	ESB_PENDING_ACTION = 0x40000000, // the next update calls OnPendingAction
};

enum EntityStateBits2 : u32 {
	ESB2_IN_WATER = 0x1,
	ESB2_IN_HUD = 0x2,
	ESB2_DOOR_FREED = 0x4,     // a ragdoll that freed its door
	ESB2_JUMP_TAKEN = 0x8,     // EF_TELEPORTED has counted for an update
	ESB2_JUMP_SHOWN = 0x10,    // EF_TELEPORTED is for the clients only: nothing has moved
	ESB2_REMOVED_LATER = 0x20, // the removal has been prolonged for a loaded game
	ESB2_CLOSING = 0x40,       // a door that closes its portals when its animation has ended
};

// The five category lists of a room (m_dwListMask).
enum RoomListBits : u32 {
	RLB_SHOOTABLE = 1,
	RLB_PVS = 2,
	RLB_LADDER = 4,
	RLB_TOUCH = 8,
	RLB_RAGDOLL = 16,
};

// Their numbers.
enum RoomList : i32 { RL_SHOOTABLE, RL_PVS, RL_LADDER, RL_TOUCH, RL_RAGDOLL, ROOM_LIST_COUNT };
