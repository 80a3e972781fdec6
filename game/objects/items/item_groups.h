// Named lists that decide which attached items a creature shows.
#pragma once

#include "engine/types.h"

class CEntity;
class CMedia;
class CScript;
struct CItemGroupe;
struct CVarsContainer;

// There is one, g_pItemGroupeStorage, from InitGame to ShutdownGame; its groups end with the level.
class CItemGroupeStorage {
public:
	virtual ~CItemGroupeStorage() { Clear(); }

	// Each word is the name of an item. A colon and a number may follow: the item with the number before it then protects
	// this one, as a helmet protects the hat under it.
	void CreateGroupe(const char* name, const CVarsContainer& words);
	void ApplyGroupe(const char* groupe, CEntity* creature);
	void ApplyGroupeToMonster(const char* groupe, const char* creature);
	void Clear();
	// A loaded game has the groups of the items table already, but not those that its scripts have made.
	void Archive(CMedia& media);

private:
	CItemGroupe* Find(const char* name) const;
	void Append(CItemGroupe* groupe);

	CItemGroupe* m_pFirst = nullptr;
	CItemGroupe* m_pLast = nullptr;
};

extern CItemGroupeStorage* g_pItemGroupeStorage;
