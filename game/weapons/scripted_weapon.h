// The gun of actors who fire when a script tells them to.
#pragma once

#include "game/weapons/shots/shot.h"
#include "game/weapons/weapon_ids.h"

class CEntity;
class CMedia;

// This is no CWeapon: it has no ammunition and no parameters, and fires one bullet at each update. Its owner decides when,
// sets its values when events tell him to, and deletes it with DeleteObject.
class CWeaponScripted {
public:
	CWeaponScripted(CEntity* owner, i32 weapon) : m_pOwner(owner), m_nWeapon(weapon) {}
	virtual ~CWeaponScripted() = default;

	// Null without memory.
	static CWeaponScripted* Create(i32 weapon, CEntity* owner);

	// Fires a bullet.
	void Update();
	void Archive(CMedia& media);

	CEntity* m_pOwner;
	i32 m_nWeapon; // weapon whose muzzle fire is shown; with EWI_TOTAL nothing is fired
	f32 m_fHorizontalSpread = 0;
	f32 m_fVerticalSpread = 0;
	u32 m_dwShotFlags = ESF_FIREARM;
};
