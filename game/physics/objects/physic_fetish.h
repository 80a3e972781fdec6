// Loose debris that disappears when nobody looks.
#pragma once

#include "game/physics/objects/physic_item_base.h"

// Things that fall off dead creatures, or that storms throw about.
class CPhysicFetish : public CPhysicItemBase {
public:
	CPhysicFetish();

	void Place(const QVec3& position, const QVec3 rotation[3], i32 newRoom) override;
	// Deletes an object that is old enough and far from the viewer, unless he may see it; with force, even then. Returns
	// whether it does so.
	bool PoolUpdate(CEntity* viewer, bool force);
	// Removes it after that many milliseconds, even if somebody sees it.
	void SetLifeTime(u32 time) { m_dwLifeTime = time; }

	void Archive(CMedia& media) override;
	i32 Update() override;
	void SetMaxHitPoints(f32 points) override { m_fMaxHitPoints = points; }
	f32 GetMaxHealth() override { return m_fMaxHitPoints; }

	TMoment m_dwPlaceTime;
	TMoment m_dwDeleteDeadline; // when it goes if nobody has looked meanwhile; NEVER while somebody does
	u32 m_dwLifeTime = 0;       // 0 for none
	f32 m_fMaxHitPoints = 0;

private:
	bool MayBeSeen(CEntity& viewer) const;
};
