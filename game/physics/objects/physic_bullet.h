// A bullet that hangs in a creature's shield.
#pragma once

#include "game/physics/objects/simple_physic.h"

struct TLeadShot;

// The bullets are made at the start of the level. The shield's manager keeps them, and uses one for each shot that the
// field stops. The bullet floats to its place in the field, which turns with the view of the player who raised it. While it
// is fast enough, it acts like the shot and hits what it touches. When the field ends, the bullet flies back, or falls down
// if there is no energy left.
class CPhysicBullet : public CSimplePhysic {
public:
	enum State : u32 {
		PARKED,
		FLYING, // moves inside the field
		DROPPED
	};

	CPhysicBullet();

	// Shows a queued shot from now on, in the field of that entity.
	void Launch(TLeadShot* shot, CEntity* fieldOwner);
	// The creature that raised the field, or null when it no longer exists.
	CEntity* GetShooter() const { return m_nGroundEntity.Get(); }
	// Ends its hold on the shot and hides the bullet.
	void Release();
	void ReturnToPool();

	void Archive(CMedia& media) override;
	void ReadPropertiesFromScript(CScript* settings, IModel* object) override;
	bool Move() override;
	i32 Update() override;
	void DebugDraw() override;
	bool UpdatePhysic() override;
	void Destroy() override;

	bool IsParked() const { return m_nState == PARKED; }
	bool IsFlying() const { return m_nState == FLYING; }

	u32 m_nState = PARKED;
	bool m_bSplinter = false;         // comes from a pellet shot
	i32 m_nShot = -1;                 // the queued shot that it shows
	QVec3 m_vFieldOffset;             // place relative to the field's centre, which turns with the shooter's view
	f32 m_fStep = 0;                  // way of the last frame, smoothed
	TMoment m_dwWakeTime = NEVER;     // when a dropped one falls
	CPhysicBullet* m_pNext = nullptr; // next bullet in the manager's list
	CPhysicBullet* m_pPrev = nullptr;

private:
	TLeadShot* GetShot() const;
	void Fly();
	bool HitAsShot(CEntity* shooter, f32 step);
	void GoBack();
	void Drop();
};
