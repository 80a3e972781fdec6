// Dropped weapons, grenades and debris that are made ahead and used again and again.
#pragma once

#include "engine/types.h"

class CMedia;
class CPhysic;

inline constexpr i32 NO_PHYSIC_POOL = 99;

// There is one for each level. Pool types 0 to 30 are the weapons by their ids; the others come from
// a fixed list and from the level's items table.
class CPhysicPool {
public:
	CPhysicPool();
	~CPhysicPool();

	// NO_PHYSIC_POOL when no pool has that model and one of those entity types.
	i32 FindType(i32 model, u32 typeMask);
	static bool IsWeaponType(i32 type);
	// Counts one object that the level will need.
	void CheckPool(i32 type);
	void AllocateEntities();
	void InitializePools();
	// A hidden object to be placed, or null.
	CPhysic* GetInstance(i32 type);
	void Update();
	void Archive(CMedia& media);
};

// Null without a level.
CPhysicPool* GetPhysicPool();
extern CPhysicPool* g_pPhysicPool;
