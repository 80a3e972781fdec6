// The base of everything that lives or is driven: players, actors, vehicles.
#pragma once

#include "game/ai/parties.h"
#include "game/entities/entity.h"
#include "game/physics/world/physic_geom.h"
#include "game/weapons/ammo_types.h"

class CAttackBrain;
class CHitZoneSet;
class CMonsterShadow;
class CPhysic;
class CRagdollPhysic;
class CTelekineticStorm;
class CWeapon;

// Bits of m_dwMonsterFlags.
enum MonsterFlags : u32 {
	MNF_IGNORES_FRIENDS = 0x20000,
	MNF_DUCKED = 0x100000
};

class CMonster : public CEntity {
public:
	CMonster();

	CMonster* GetMonster() override { return this; }
	bool IsCreature() override { return true; }
	CPhysicShadow* GetMover() override;
	void SetGender(i32 gender) override { m_nGender = gender; }
	virtual f32 GetDamageMult() { return m_fDamageMult; }
	// Shows or hides what the model holds in that slot; only what it had there from the start can be shown.
	virtual void SetItemFlag(i32 slot, bool on);
	i32 GetCurrentWeaponSlot() const;
	bool IsPassenger(i32 vehicle) const { return m_nVehicle != NO_ENTITY && m_nVehicle == vehicle; }

	// --- What the AI knows and does; creatures that it doesn't drive know of no enemy ---
	// How well it sees the entity, in per cent.
	virtual i32 AIT_EvalVisibility(CEntity* target) { return 0; }
	virtual CEntity* AIR_GetEnemyPtr() { return nullptr; }
	virtual bool AIR_IsMoved();
	virtual bool AIR_LastEnemyActual() { return false; }
	virtual bool AIR_LastEnemyTrue() { return false; }
	virtual bool AIR_LastEnemyNoDoubt() { return false; }
	virtual QVec3& AIR_LastEnemyPos();

	// Reads the parameters of a carried weapon anew; false when it can't.
	bool ReloadWeaponParameters(i32 weapon);
	// One more in the other hand.
	bool HasSecondGun() const { return dwAttachedItems & (1u << 7); }

	// The body that physics objects feel.
	CPhysicGeom m_Contact;
	BBox m_DuckedBox = localBox;
	i32 m_nGender = 0; // 2 male, 1 female, 0 neither
	i32 m_nTeam = 0;   // in multiplayer
	u32 m_dwMonsterFlags = 0;
	CWeapon* m_pWeapons[EWI_TOTAL] = {}; // by weapon id
	i32 m_nCurrentWeapon = EWI_TOTAL;
	u32 m_dwWeaponMask = 0; // one bit for each weapon id
	i32 m_nAmmo[AMMO_TOTAL] = {};
	f32 m_fArmor = 0;
	f32 m_fDamageMult = 1;       // on the damage that it deals
	u32 m_dwParsedItemSlots = 0; // those that held something when the model was read
	i32 m_nBodySoundTime;        // game time of the last sound of its body; -1 for no such sounds
	QVec3 m_vViewOffset;         // the eyes while standing
	CAttackBrain* m_pAttackBrain = nullptr;
	CMonsterShadow* m_pShadow = nullptr;
	CPhysic* m_pAttachedPhysic = nullptr; // chain of the physics objects in the item slots
	CHitZoneSet* m_pHitZones = nullptr;
	CRagdollPhysic* m_pRagdoll = nullptr;
	CTelekineticStorm* m_pStorm = nullptr;
	i32 m_nVehicle = NO_ENTITY;
	u32 m_nParty = EAP_UNKNOWN; // also says which set of weapon parameters it uses
	i32 m_nAIIndex = -1;        // in the AI's list; -1 while it sleeps
};
