// Tables of weapons, ammunition and items, which the host shows to players and tools.
#pragma once

#include "engine/types.h"

class CWeapon;
class CMonster;

struct TAmmoRecord {
	i32 type;
	const char* name;
	const char* helpKey;
	i32 weapon;
};

struct TWeaponRecord {
	i32 type;
	i32 slot;
	i32 id;
	TShortString model;
	TShortString fullModel;
	TShortString displayKey;
	i32 ammoTypes[21];
	i32 clips[21];
	u32 code;
	CWeapon* (*factory)(CMonster* owner, bool hidden); // the host doesn't use it
};

// An attached item from the items table. The virtual table at the front belongs to the module.
struct CItemstableEntry {
	virtual void Release() {}
	TShortString name;
	i32 model;
	i32 slotMode;
	f32 overforce;
	u32 flags;
};

struct GameItemInfo {
	TShortString name;
	TShortString comment;
	TShortString fixedHudSlotName;
	TShortString hudImage;
	i32 hudImageHandle;
	TShortString hudImageActive;
	i32 hudImageActiveHandle;
	TShortString sound;
	i32 soundId;
	bool canActivate;
	i32 number;
	i32 activeNumber;
};

static_assert(sizeof(TAmmoRecord) == 32 && sizeof(TWeaponRecord) == 592 && offsetof(TWeaponRecord, ammoTypes) == 408);
static_assert(offsetof(TWeaponRecord, code) == 576 && offsetof(TWeaponRecord, factory) == 584);
static_assert(sizeof(CItemstableEntry) == 160);
static_assert(sizeof(GameItemInfo) == 816 && offsetof(GameItemInfo, soundId) == 800 && offsetof(GameItemInfo, number) == 808);
