// Dropped weapons, grenades and debris that are made ahead and used again and again.
#pragma once

#include "game/entities/entity_ref.h"

class CEntity;
class CMedia;
class CPhysic;
class CPhysicItemBase;
class ConsoleVar;

inline constexpr i32 NO_PHYSIC_POOL = 99;

// Pools 0 to 30 are the weapons by their ids; the first of the others have fixed numbers.
enum PhysicPoolNumber : i32 {
	FIRST_GRENADE_POOL = 31,
	POOL_GRENADE_M39 = FIRST_GRENADE_POOL,
	POOL_GRENADE_STUN,
	POOL_MOLOTOV,
	POOL_GRENADE_BIGGUN,
	POOL_MEDIKIT,
	FIRST_SCRAP_POOL = 38, // the pieces that storms throw
	SCRAP_POOL_COUNT = 3
};

// One kind of pooled objects. A kind without slots has no pool.
struct PhysicPoolType {
	char path[260] = {};     // file of the model
	i32 m_nPreallocSize = 0; // objects that every level has from its start
	i32 m_nPoolSize = 0;     // slots
	u32 type = 0;            // of its entities; 0 for an empty row
	i32 model = -1;
	i32 requested = 0; // additional objects that the level will need
};

// There is one for each level. Pool types 0 to 30 are the weapons by id. The others come from a fixed list and from the
// level's items table.
//
// First AllocateEntities is called. Then the level's objects request others through CheckPool, and InitializePools makes
// them. An object that is put back keeps its slot and its entity, which is hidden, and can be taken again.
class CPhysicPool {
public:
	CPhysicPool();
	~CPhysicPool();
	CPhysicPool(const CPhysicPool&) = delete;
	CPhysicPool& operator=(const CPhysicPool&) = delete;

	// NO_PHYSIC_POOL when no pool has that model and one of those entity types.
	i32 FindType(i32 model, u32 typeMask);
	static bool IsWeaponType(i32 type);
	// The pool of a weapon's model by the weapon's id, or NO_PHYSIC_POOL.
	static i32 ClampType(i32 weapon) { return weapon >= 0 && weapon < FIRST_GRENADE_POOL ? weapon : NO_PHYSIC_POOL; }
	// Counts one object that the level will need.
	void CheckPool(i32 type);
	void AllocateEntities();
	void InitializePools();
	// A hidden object to be placed, or null.
	CPhysic* GetInstance(i32 type);
	// For an object that is put away.
	void GiveBack(i32 type, i32 slot);
	// Lets some of the debris disappear that nobody sees.
	void Update();
	void Archive(CMedia& media);

	i32 GetUsedCount(i32 type) const { return m_Slots[type].used; }
	const PhysicPoolType& GetType(i32 type) const { return m_Types[type]; }

private:
	static constexpr i32 IN_USE = -1;
	static constexpr i32 MOST_SLOTS = 1 << 16; // limit for each kind, also when loading

	struct Slot {
		i32 entity;
		i32 nextFree; // IN_USE while the slot is taken
	};
	// The free slots hang one behind the other, up to the capacity. The one given back last comes first.
	struct SlotTable {
		i32 freeHead = 0;
		i32 capacity = 0;
		i32 used = 0;
		Slot* slots = nullptr;

		bool Create(i32 newCapacity);
		void Free();
		i32 Take(); // -1 when all are taken
		bool TakeAt(i32 slot);
		void Give(i32 slot);
		void OrderFreeAsLoaded(); // as TakeAt leaves them
	};

	static i32 GetPoolSize(const ConsoleVar& size);
	void AddWeaponTypes();
	void AddFixedTypes();
	void AddItemTypes();
	bool HasPool(i32 type) const { return type >= 0 && type < m_nTypes && m_Slots[type].capacity > 0; }
	bool MakeObject(i32 type, i32 slot);
	// The object of a slot, or null when none was made or it is gone from the level.
	CPhysicItemBase* FindObject(i32 type, i32 slot) const;
	void ClearWeaponAway(i32 type);
	void Precreate(i32 type);
	void PrintTypes() const;
	void ArchiveTypes(CMedia& media);
	static void SaveSlots(CMedia& media, const SlotTable& table, i32 capacity);
	static void LoadSlots(CMedia& media, SlotTable& table, i32 capacity);

	PhysicPoolType m_Types[NO_PHYSIC_POOL];
	SlotTable m_Slots[NO_PHYSIC_POOL];
	i32 m_nTypes = 0;
	bool m_bInitialized = false;
	TEntityRef m_Cursor; // the debris at which Update goes on
};

// Null without a level.
CPhysicPool* GetPhysicPool();
extern CPhysicPool* g_pPhysicPool;
