// Physics files that a level has read, by name.
#pragma once

#include "game/core/hash_table.h"

class PhysicCompositeScript;
class PhysicSystemScript;

// There is one, g_pPhysicLoaderCache, from InitGame to ShutdownGame. It owns the records that it
// hands out; they stay valid until Clear. Names are bare: no folder of the game, no extension.
class CPhysicLoaderCache {
public:
	CPhysicLoaderCache() = default;
	~CPhysicLoaderCache();

	// The shapes of one body (.cph), a system of bodies and joints (.psy), and a ragdoll's system.
	// Null when the file is missing or damaged; the next call tries again.
	PhysicCompositeScript* LoadObject(const char* name);
	PhysicSystemScript* LoadSystem(const char* name);
	PhysicSystemScript* LoadRagdollSystem(const char* name);
	void Clear();

	// Write the files of all records again, in the present format.
	void ResaveSystems();
	void ResaveComposites();
	void PrintAll();

private:
	PhysicSystemScript* ReadSystem(const char* name, const char* path, bool useContents);

	CHashTable m_Composites;
	CHashTable m_Systems;
};

extern CPhysicLoaderCache* g_pPhysicLoaderCache;
