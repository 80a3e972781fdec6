// The base of every weapon.
#pragma once

#include "game/core/events/evt_target.h"
#include "game/weapons/weapon_ids.h"

class CMonster;

// A weapon belongs to the creature that carries it.
class CWeapon : public CEvtTarget {
public:
	CWeapon(CMonster* owner, bool hidden);
	~CWeapon() override;

	// The weapons' step when a level is precached.
	static void PrecacheWeaponry();

	// Shots that are still on their way; all weapons share one queue.
	static void UpdateLeadShots();
	static void ClearFireLead();
	static void GlobalArchive(CMedia& media);

	void Archive(CMedia& media) override;

	CMonster* m_pOwner;
	bool m_bHidden;
};
