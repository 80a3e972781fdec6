// Small records and flags for creatures.
#pragma once

#include <iterator>

#include "engine/client_effects.h"
#include "game/entities/entity_ref.h"

// Bits of m_dwMonsterFlags.
enum MonsterFlags : u32 {
	MNF_ALWAYS_DISMEMBER = 0x1,
	MNF_DISMEMBERED = 0x2,
	MNF_NEVER_DISMEMBER = 0x4,
	MNF_NO_FLAMETHROWER_SCATTER = 0x8,
	MNF_HALF_FLAME_DAMAGE = 0x10,
	MNF_IGNORES_BIGGUN_DAMAGE = 0x20,
	MNF_HIDES_CREW = 0x40, // a vehicle that hides its riders
	MNF_INVISIBLE = 0x80,  // this and the next five come from power-ups
	MNF_LOW_GRAVITY = 0x100,
	MNF_DAMAGE_BOOST = 0x200,
	MNF_SPEED_BOOST = 0x400,
	MNF_EMOTION_GOD_MODE = 0x800, // also set by emotions
	MNF_SHOCKER = 0x1000,
	MNF_BUILT_IN_WEAPON = 0x2000, // the current weapon is never shown to clients
	MNF_SPY = 0x4000,
	MNF_UNDEAD = 0x8000,
	MNF_LYING = 0x10000, // blasts hurt it less
	MNF_IGNORES_FRIENDS = 0x20000,
	MNF_ON_GROUND = 0x40000,
	MNF_DUCKED_TOO = 0x80000, // always set together with the next one
	MNF_DUCKED = 0x100000,
	MNF_VEHICLE_WEAPON = 0x200000,
	MNF_IGNORES_PHYSIC = 0x400000, // its shadow doesn't touch physics objects
	MNF_IGNORES_MELEE_DAMAGE = 0x800000,
	MNF_IGNORES_HEAD_SHOTS = 0x1000000,
	MNF_BURNING = 0x2000000, // cries while it burns
	MNF_IGNORES_STATIS = 0x4000000,
	MNF_SECOND_GUN = 0x8000000, // came with one
	MNF_KEEPS_ATTACHMENTS = 0x10000000,
	MNF_IGNORES_CREATURES = 0x20000000, // its shadow doesn't touch others
	MNF_WAKE_REQUEST = 0x40000000       // the shadow keeps its body awake for a frame
};

enum PowerupType : i32 { PUT_FLY, PUT_INVISIBILITY, PUT_DAMAGE_BOOST, PUT_SPEED_BOOST, PUT_INVULNERABILITY, PUT_SHOCKER, PUT_TOTAL };

// The effects of a power-up while it lasts.
struct TTimedEffect {
	bool bActive = false;
	u32 dwStateBits = 0; // MonsterFlags that are set in the meantime
	i32 nClientCode = 0; // 0 to 63, shown in EF_FX_CODE_MASK
	f32 fTimeLeft = 0;   // seconds
	f32 fValue = 0;
};

// A timer that level scripts set with ET_SetTimer. It runs in AI time.
struct TLocalTimer {
	u32 nId = 0;
	bool bRunning = false;
	f32 fDuration = 0;
	f32 fStart = 0;
};

inline constexpr i32 LOCAL_TIMER_COUNT = 11;

// The pieces into which a creature bursts. The first one holds the chain of the others.
struct TSplinter {
	TEntityRef Ragdoll;
	QVec3 vUnused; // models can set these two, and saves hold them
	f32 fUnused = 100000.0f;
	i32 nEffect = EFX_TOTAL; // none
};

enum RagdollPoseMode : i32 {
	RPM_ANIMATION,
	RPM_RAGDOLL, // the back-up ragdoll determines the pose
	RPM_FIXED
};

// The points of a body at which others can see it.
enum BodyPoint : i32 { BP_BASE, BP_HEAD, BP_LEFT_HAND, BP_RIGHT_HAND, BP_TORSO, BP_LEFT_LEG, BP_RIGHT_LEG, BP_SCARE, BP_UNDEFINED };

struct TVisibilityPoint {
	i32 nId;
	i32 nWeight; // per cent of the body
	const char* pszName;
	u32 dwMask;
};

// Tested in this order; "Undefined" ends the list.
inline constexpr TVisibilityPoint VISIBILITY_POINTS[] = {
	{BP_BASE, 5, "Base", 0x1},
	{BP_HEAD, 10, "Head", 0x2},
	{BP_TORSO, 35, "Torso", 0x10},
	{BP_LEFT_HAND, 10, "LeftHand", 0x4},
	{BP_RIGHT_HAND, 10, "RightHand", 0x8},
	{BP_LEFT_LEG, 15, "LeftLeg", 0x20},
	{BP_RIGHT_LEG, 15, "RightLeg", 0x40},
	{BP_SCARE, 5, "Scare", 0x80},
	{BP_UNDEFINED, 0, "Undefined", 0x100},
};

// How much of a body another creature sees, and what hides the rest.
struct TVisibilityResult {
	QVec3 vNearestBlock;
	QVec3 vFarthestBlock;
	u32 dwVisible = 0; // masks of the visible points
	u32 dwFlags = 0;   // 0x4: blocked close to a point; 0x8: all blocked close to the eye
	f32 fNearRadius = 0;
	f32 fFarRadius = 0;
	bool bWantsBlocks = true; // false: the answer may leave out what is in the way, which is faster
};
