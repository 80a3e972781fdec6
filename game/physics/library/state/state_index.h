// Numbers the registered objects for a save or load, so that references can be stored.
#pragma once

#include <vector>

#include "game/physics/library/object.h"

namespace physics {

struct dxSerializeHash {
	// Takes the objects as they are registered now.
	explicit dxSerializeHash(const dxSerializeRegistry& registry);

	// Distinguishes this numbering from all others in the running process.
	const i32 id = dNextObjectId();

	i32 Count() const { return static_cast<i32>(objects.size()); }
	// -1 for an object that isn't there.
	i32 IndexOf(const dxSerializable* object) const;
	// Null for a number outside the table, and for an object that was destroyed since.
	dxSerializable* ObjectAt(i32 index) const;
	void Forget(const dxSerializable* object);
	// Whether these are still all objects.
	bool IsCurrent(const dxSerializeRegistry& registry) const;

private:
	std::vector<dxSerializable*> objects;
	// Number of the first object of each chain, and of the next object in an object's chain; -1 ends a chain.
	std::vector<i32> buckets;
	std::vector<i32> chained;
	bool lost_one = false;
};

// The object of a stored number, or null, without any report; -1 stands for null.
dxSerializable* dFindByIndex(i32 index);

} // namespace physics
