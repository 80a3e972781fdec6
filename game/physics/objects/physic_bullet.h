// A bullet that hangs in a creature's shield.
#pragma once

#include "game/physics/objects/simple_physic.h"

struct TLeadShot;

// The level's bullets are made ahead; the shield's manager keeps them, and gives one to each shot that the field stops. The
// bullet floats to its place in the field, which turns with the view of whoever raised it. As long as it is fast enough it
// is the shot, and hits what it touches. When the field ends it goes back, or falls down if there is no energy left.
class CPhysicBullet : public CSimplePhysic {
public:
	enum State : u32 {
		PARKED,
		FLYING, // in the field
		DROPPED
	};

	CPhysicBullet();

	// Shows a queued shot from now on, in the field of that entity.
	void Launch(TLeadShot* shot, CEntity* fieldOwner);
	// Who raised the field, or null when he is gone.
	CEntity* GetShooter() const;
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
	bool m_bSplinter = false;   // of a pellet shot
	i32 m_nShot = -1;           // the queued shot that it shows
	QVec3 m_vFieldOffset;       // its place from the field's centre, in the view of who raised it
	f32 m_fStep = 0;            // way of the last frame, smoothed
	u32 m_dwWakeTime = NO_TIME; // game time at which a dropped one falls
	EntityUid m_nShooterUid = EntityUid::None;
	CPhysicBullet* m_pNext = nullptr; // in the manager's list
	CPhysicBullet* m_pPrev = nullptr;

private:
	TLeadShot* GetShot() const;
	void Fly();
	bool HitAsShot(CEntity* shooter, f32 step);
	void GoBack();
	void Drop();
};
