// The common base of bodies and joints: their world, and their place in one of its lists.
#pragma once

#include "game/physics/library/object.h"
#include "game/physics/library/state/state_stream.h"

namespace physics {

template <class T>
struct dxWorldObject : dxSerializable {
	// Null once the object is destroyed.
	dxWorld* world = nullptr;
	T* next = nullptr;
	// The pointer that points at this object: the list's head or the predecessor's next.
	T** tome = nullptr;
	// The game's; see dGameHooks.
	void* userdata = nullptr;
	i32 tag = 0;

	using dxSerializable::dxSerializable;

	void LinkAt(T*& head) {
		next = head;
		tome = &head;
		if (head)
			head->tome = &next;
		head = static_cast<T*>(this);
	}

	void Unlink() {
		if (next)
			next->tome = tome;
		if (tome)
			*tome = next;
		next = nullptr;
		tome = nullptr;
	}

	// The common part of their records.
	void dObjectSerialize(dxSerializeContext& context) {
		context.Int(tag, 1);
		context.Object(world, 2);
		context.Object(next, 2);
		context.UserData(userdata, 3);
	}
};

} // namespace physics
