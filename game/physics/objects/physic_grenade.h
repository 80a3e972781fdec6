// A thrown grenade.
#pragma once

#include "game/physics/objects/physic_item_base.h"

struct TSplinterParameters;

// From the pool it comes with Throw; who throws it then names himself in m_nGroundEntity, sets the fuse and gives the
// AI's description its owner.
class CPhysicGrenade : public CPhysicItemBase {
public:
	CPhysicGrenade();

	void Throw(const QVec3& start, const QVec3& velocity, CEntity* thrower);
	// Seconds from now; the splinters are copied, null means none.
	void SetFuse(f32 seconds, const TSplinterParameters* splinters);
};
