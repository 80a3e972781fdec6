// A bullet that hangs in a creature's shield.
#pragma once

#include "game/physics/objects/simple_physic.h"

struct TLeadShot;

// The level's bullets are made ahead; the shield's manager keeps them.
class CPhysicBullet : public CSimplePhysic {
public:
	CPhysicBullet();

	// For the shield's manager, once.
	static void InitTemplate();
	// Shows a queued shot from now on, in the field of that entity.
	void Launch(TLeadShot* shot, CEntity* fieldOwner);
	// Who raised the field, or null when he is gone.
	CEntity* GetShooter() const;
	// Ends its hold on the shot and hides the bullet.
	void Release();
	void ReturnToPool();

	bool IsParked() const { return m_nState == 0; }
	bool IsFlying() const { return m_nState == 1; }

	u32 m_nState = 0;                 // 0 hidden, 1 in the field, 2 dropped
	bool m_bSplinter = false;         // of a pellet shot
	CPhysicBullet* m_pNext = nullptr; // in the manager's list
	CPhysicBullet* m_pPrev = nullptr;
};
