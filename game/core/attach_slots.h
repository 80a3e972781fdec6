// The places of a model where items hang, and what happens to an item that comes off.
#pragma once

#include "engine/named_value.h"

// Slot n is the model's tag "itemslot" with the number n; eAttSlotTotal stands for no slot.
enum AttachSlot : i32 {
	eAttSlotFirst = 0,
	eAttSlotGasMask = 0,
	eAttSlotMedikit = 1,
	eAttSlotBackSecondary = 2,
	eAttSlotBackPrimary = 3,
	eAttSlotBackWeapon1 = 4,
	eAttSlotBackWeapon2 = 5,
	eAttSlotBackWeapon3 = 6,
	eAttSlotSecondGun = 7,
	eAttSlotGrenade = 8,
	eAttSlotItemBox0 = 0, // the contents of item crates
	eAttSlotItemBox1,
	eAttSlotItemBox2,
	eAttSlotItemBox3,
	eAttSlotItemBox4,
	eAttSlotItemBox5,
	eAttSlotItemBox6,
	eAttSlotItemBox7,
	eAttSlotItemBox8,
	eAttSlotItemBox9,
	eAttSlotFirstForOther = 10,
	eAttSlotTotal = 32
};

// The mode of an entry of the items table, with the word that the table's file uses.
#define FOR_EACH_SLOT_MODE(X) \
	X(easmNonPhysic, "nonphysic") \
	X(easmHide, "hide") \
	X(easmItem, "item") \
	X(easmComposite, "composite") \
	X(easmSimple, "simple") \
	X(easmJointedItem, "jointeditem") \
	X(easmJointedComposite, "jointedcomposite") \
	X(easmJointedSimple, "jointedsimple") \
	X(easmHideArmor, "hidearmor")

enum SlotMode : i32 { FOR_EACH_SLOT_MODE(ENUMERATOR) };

inline constexpr const char* SLOT_MODE_WORDS[] = {
#define SLOT_MODE_WORD(id, word) word,
	FOR_EACH_SLOT_MODE(SLOT_MODE_WORD)
#undef SLOT_MODE_WORD
};

inline constexpr NamedValue ATTACH_CONSTANTS[] = {
	FOR_EACH_SLOT_MODE(NAMED_ROW) NAMED_VALUE(eAttSlotFirst),
	NAMED_VALUE(eAttSlotGasMask),
	NAMED_VALUE(eAttSlotMedikit),
	NAMED_VALUE(eAttSlotBackSecondary),
	NAMED_VALUE(eAttSlotBackPrimary),
	NAMED_VALUE(eAttSlotBackWeapon1),
	NAMED_VALUE(eAttSlotBackWeapon2),
	NAMED_VALUE(eAttSlotBackWeapon3),
	NAMED_VALUE(eAttSlotSecondGun),
	NAMED_VALUE(eAttSlotGrenade),
	NAMED_VALUE(eAttSlotItemBox0),
	NAMED_VALUE(eAttSlotItemBox1),
	NAMED_VALUE(eAttSlotItemBox2),
	NAMED_VALUE(eAttSlotItemBox3),
	NAMED_VALUE(eAttSlotItemBox4),
	NAMED_VALUE(eAttSlotItemBox5),
	NAMED_VALUE(eAttSlotItemBox6),
	NAMED_VALUE(eAttSlotItemBox7),
	NAMED_VALUE(eAttSlotItemBox8),
	NAMED_VALUE(eAttSlotItemBox9),
	NAMED_VALUE(eAttSlotFirstForOther),
	NAMED_VALUE(eAttSlotTotal),
};
