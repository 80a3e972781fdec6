// Records between the module and the players' clients.
#pragma once

#include "engine/entity_state.h"

// The buttons that a player holds down (UserCmd::buttons), named as in the host's scripts.
#define FOR_EACH_USER_BUTTON(X) \
	X(UB_FIRE, 0x1, "fire") \
	X(UB_MODE, 0x2, "mode") /* of the weapon: guns zoom with it */ \
	X(UB_RELOAD, 0x4, "reload") \
	X(UB_USE, 0x8, "use") \
	X(UB_KNIFE, 0x10, "knife") \
	X(UB_FORWARD, 0x20, nullptr) /* the five keys that move come with a speed */ \
	X(UB_BACK, 0x40, nullptr) \
	X(UB_RIGHT, 0x80, nullptr) \
	X(UB_LEFT, 0x100, nullptr) \
	X(UB_DUCK, 0x200, "duck") \
	X(UB_UP, 0x400, nullptr) \
	X(UB_RUN, 0x800, "run") \
	X(UB_SCORES, 0x1000, "scores") \
	X(UB_PUSH, 0x40000, "push") \
	X(UB_SHIELD, 0x200000, "shield") \
	X(UB_GRENADE, 0x400000, "grenade")

enum UserButtons : u32 {
#define BUTTON_VALUE(id, bit, name) id = bit,
	FOR_EACH_USER_BUTTON(BUTTON_VALUE)
#undef BUTTON_VALUE
};

// One frame of a player's input. Pitch and yaw have the opposite sign of QEuler.
struct UserCmd {
	u32 word; // returned in the player state
	u32 buttons;
	f32 pitch, yaw;
	f32 forward, side, up;
	f32 seconds; // length of the frame
};

// Which members of a ClientFXRecord are set.
enum ClientFXFields : u32 {
	FXF_ORIGIN = 1,
	FXF_INFO = 2,
	FXF_ENTITY = 4,
	FXF_TEXT = 8,
	FXF_AUXPOS = 0x10,
	FXF_CLIENT = 0x40, // no member; only clients know its meaning
	FXF_EXTRA = 0x400,
};

// An effect or a piece of information that the clients show.
struct ClientFXRecord {
	ClientFXRecord() = default;
	explicit ClientFXRecord(i32 type, i32 originator = NO_ENTITY) : originator(originator), type(type) {}

	i32 originator = NO_ENTITY;
	i32 type = 0;  // an EFX_ id
	u32 flags = 0; // ClientFXFields
	i32 info = 0;
	QVec3 origin;
	QVec3 auxpos;
	i32 entity = NO_ENTITY;
	i32 textLength = 0;
	char text[128] = {};
	f32 extra[3] = {};

	// Each of these stores a member and marks it as set. A text is cut if it is too long.
	ClientFXRecord& SetInfo(i32 value) { return info = value, Mark(FXF_INFO); }
	ClientFXRecord& SetOrigin(const QVec3& place) { return origin = place, Mark(FXF_ORIGIN); }
	ClientFXRecord& SetAuxpos(const QVec3& place) { return auxpos = place, Mark(FXF_AUXPOS); }
	ClientFXRecord& SetEntity(i32 value, u32 fields = FXF_ENTITY | FXF_CLIENT) { return entity = value, Mark(fields); }
	ClientFXRecord& SetExtra(f32 a, f32 b, f32 c) { return extra[0] = a, extra[1] = b, extra[2] = c, Mark(FXF_EXTRA); }
	ClientFXRecord& SetText(const char* newText);
	ClientFXRecord& Mark(u32 fields) { return flags |= fields, *this; }
};

// What the host can ask about a client. The game keeps the three values for the host, and doesn't use them itself.
struct ClientInfoRecord {
	TShortString name;
	TShortString gender;
	i32 reserved = -1;
	i32 valueOne = 0;
	i32 model = 0;
	i32 valueThree = 0;
	i32 valueTwo = 0;
};

// Entities that left the world since the last frame.
struct RemovalList {
	i32 index[4095];
	i32 count;
};

struct TWeaponStatusRecord {
	u8 visible;
	QVec3 viewOffset;
	QVec3 viewAngles;
	i32 model;
	TAnimChannelState animation;
	i32 status;
	i32 weapon;
	i32 ammoType;
	f32 spread;
	i32 ammo;
	i32 clip;
	i32 quickModel;
	TAnimChannelState quickAnimation;
	i32 clipM39;
	i32 clipStun;
	i32 clipMolotov;
	i32 quickGrenade;
};

// Everything that a player's own client shows about him: body, view, weapon and display.
struct PlayerStateRecord {
	i32 moveType;
	QVec3 origin;
	QVec3 velocity;
	u16 state;
	u8 constants30[50];
	BBox duckedBox;
	u8 constants104[16];
	BBox localBox;
	u8 constants144[20];
	i32 groundEntity;
	i32 groundSurface;
	u8 constants172[32];
	QEuler viewAngles;
	QVec3 eyeOffset;
	QEuler viewKick;
	TWeaponStatusRecord weapon;
	i32 health;
	i32 maxHealth;
	i32 armor;
	i32 vehicle;
	i32 viewEntity;
	f32 fov;
	u32 lastCommandWord;
	i32 teleportRoom;
	u32 weaponsWithAmmo;
	u32 weaponsWithoutAmmo;
	i32 cameraRoom;
	QVec3 cameraPosition;
	QEuler cameraAngles;
	f32 cameraFov;
	u8 cameraValid;
	u8 cameraFlag;
	i32 cameraMode;
	u8 gameItems[17];
	f32 energy;
	u32 hudValues[14];
	i32 statisEnergy;
};

static_assert(sizeof(UserCmd) == 32 && sizeof(ClientFXRecord) == 188 && offsetof(ClientFXRecord, text) == 48);
static_assert(sizeof(ClientInfoRecord) == 284 && sizeof(RemovalList) == 16384);
static_assert(sizeof(TWeaponStatusRecord) == 276 && offsetof(TWeaponStatusRecord, status) == 132);
static_assert(offsetof(TWeaponStatusRecord, quickAnimation) == 160 && offsetof(TWeaponStatusRecord, clipM39) == 260);
static_assert(sizeof(PlayerStateRecord) == 680 && offsetof(PlayerStateRecord, duckedBox) == 80);
static_assert(offsetof(PlayerStateRecord, localBox) == 120 && offsetof(PlayerStateRecord, groundEntity) == 164);
static_assert(offsetof(PlayerStateRecord, viewAngles) == 204 && offsetof(PlayerStateRecord, weapon) == 240);
static_assert(offsetof(PlayerStateRecord, health) == 516 && offsetof(PlayerStateRecord, lastCommandWord) == 540);
static_assert(offsetof(PlayerStateRecord, cameraRoom) == 556 && offsetof(PlayerStateRecord, cameraMode) == 592);
static_assert(offsetof(PlayerStateRecord, gameItems) == 596 && offsetof(PlayerStateRecord, energy) == 616);
static_assert(offsetof(PlayerStateRecord, statisEnergy) == 676);
