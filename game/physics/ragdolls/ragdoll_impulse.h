// Pushes that wait until a ragdoll is let go.
#pragma once

#include "game/physics/objects/base/physic_link_pool.h"

struct RagdollImpulse {
	QVec3 start;
	QVec3 end;
	f32 length;
	f32 strength;
	u32 directed; // otherwise the push spreads from the start point to all limbs
};

// Adds the push to the front of a queue. When all records are in use, it is lost.
inline void PushImpulse(CPhysicLink*& first, const RagdollImpulse& impulse) {
	if (CPhysicLink* link = CPhysicLink::Alloc()) {
		link->As<RagdollImpulse>() = impulse;
		link->next = first;
		first = link;
	}
}
