// What the item names on the tags of models stand for.
#pragma once

#include "engine/game_export.h"

enum ItemFlags : u32 {
	ITF_ARMOR = 0x1,
	ITF_DONTDROP = 0x2,
	ITF_MUTABLE = 0x4,
	ITF_RANDOM = 0x8,
	ITF_HIDE = 0x10,
	ITF_RARELY = 0x20,
	ITF_WEAPON = 0x40,
	ITF_ONLYWOUNDED = 0x80,
	ITF_THINHAT = 0x100,
	ITF_EFFECT = 0x200,
	ITF_INVISIBLE = 0x400, // leaves no physics item behind when it drops
};

// There is one, g_pItemstableMgr, from InitGame to ShutdownGame. Each level brings its own table.
class CItemstableMgr final : public IItemsTable {
public:
	CItemstableMgr();
	~CItemstableMgr();

	void Load(const char* folder) override;
	void AddWeaponEntry(i32 weapon) override;
	void Clear() override;
	const CItemstableEntry* Find(const char* name) override;

	// The entries by number; some may be null.
	i32 GetCount() const { return 0; }
	const CItemstableEntry* GetEntry(i32 index) const { return nullptr; }
};

extern CItemstableMgr* g_pItemstableMgr;
