// The base of the physics objects that come from a pool and go back there.
#pragma once

#include "game/physics/objects/base/physic_pool.h"
#include "game/physics/objects/composite_physic.h"

class CPhysicItemBase : public CCompositePhysic {
public:
	CPhysicItemBase();

	// Builds the object, hidden, from its pool's model.
	virtual void LoadModel(const char* path);

	void Archive(CMedia& media) override;

	i32 m_nPoolType = NO_PHYSIC_POOL;
	i32 m_nPoolSlot = -1;
	u32 m_dwDeleteTimer = NO_TIME; // game time at which it goes by itself
};
