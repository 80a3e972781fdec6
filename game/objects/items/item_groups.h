// Named lists that decide which attached items a creature shows.
#pragma once

class CEntity;
class CVarsContainer;

// There is one, g_pItemGroupeStorage, from InitGame to ShutdownGame; its groups end with the level.
class CItemGroupeStorage {
public:
	CItemGroupeStorage();
	virtual ~CItemGroupeStorage();

	void CreateGroupe(const char* name, const CVarsContainer& words);
	void ApplyGroupe(const char* groupe, CEntity* creature);
	void ApplyGroupeToMonster(const char* groupe, const char* creature);
	void Clear();
};

extern CItemGroupeStorage* g_pItemGroupeStorage;
