// The base of everything that lives or is driven: players, actors, vehicles.
#pragma once

#include "game/ai/brain/parties.h"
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

class CMonster : public CEntity {
public:
	CMonster();

	CMonster* GetMonster() override { return this; }
	bool IsCreature() override { return true; }
	CPhysicShadow* GetMover() override;
	void SetGender(i32 gender) override { m_nGender = gender; }
	// Reads the parameters of a carried weapon anew; false when it can't.
	bool ReloadWeaponParameters(i32 weapon);
	// One more in the other hand.
	bool HasSecondGun() const { return dwAttachedItems & (1u << 7); }

	// The body that physics objects feel.
	CPhysicGeom m_Contact;
	BBox m_DuckedBox = localBox;
	i32 m_nGender = 0;                       // 2 male, 1 female, 0 neither
	i32 m_nTeam = 0;                         // in multiplayer
	CWeapon* m_pWeapons[EWI_TOTAL] = {};     // by weapon id
	i32 m_nCurrentWeapon = EWI_TOTAL;
	u32 m_dwWeaponMask = 0;                  // one bit for each weapon id
	i32 m_nAmmo[AMMO_TOTAL] = {};
	f32 m_fArmor = 0;
	QVec3 m_vViewOffset;                     // the eyes while standing
	CAttackBrain* m_pAttackBrain = nullptr;
	CMonsterShadow* m_pShadow = nullptr;
	CPhysic* m_pAttachedPhysic = nullptr;    // chain of the physics objects in the item slots
	CHitZoneSet* m_pHitZones = nullptr;
	CRagdollPhysic* m_pRagdoll = nullptr;
	CTelekineticStorm* m_pStorm = nullptr;
	i32 m_nVehicle = NO_ENTITY;
	u32 m_nParty = EAP_UNKNOWN;              // also says which set of weapon parameters it uses
	i32 m_nAIIndex = -1;                     // in the AI's list; -1 while it sleeps
};
