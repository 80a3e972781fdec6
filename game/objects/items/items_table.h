// The meaning of the item names on models' tags.
#pragma once

#include "engine/game_export.h"
#include "game/core/hash_table.h"

class CScript;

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
	ITF_INVISIBLE = 0x400, // doesn't leave a physics item behind when it drops
};

// There is one, g_pItemstableMgr, from InitGame to ShutdownGame. Each level has a table of its own, a file with the blocks
// include, items and item_groups. Every precached weapon is added as "weapon$" and its name.
class CItemstableMgr final : public IItemsTable {
public:
	static constexpr i32 CAPACITY = 256;

	void Load(const char* folder) override;
	void AddWeaponEntry(i32 weapon) override;
	void Clear() override;
	const CItemstableEntry* Find(const char* name) override;

	i32 GetCount() const { return m_nCount; }
	const CItemstableEntry* GetEntry(i32 index) const { return &m_Entries[index]; }

private:
	struct OpenFile;

	void ReadFile(const char* name, const OpenFile* outer);
	void ReadIncludes(CScript& file, const OpenFile& open);
	void ReadItems(CScript& file);
	void ReadItem(CScript& file, const char* name);
	void AddWeapons();
	CItemstableEntry* Add(const char* name);
	void AddWeapon(const char* name, i32 model);

	CItemstableEntry m_Entries[CAPACITY];
	i32 m_nCount = 0;
	CHashTable m_Index; // indices in m_Entries by name
};

extern CItemstableMgr* g_pItemstableMgr;
