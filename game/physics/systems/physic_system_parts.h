// Shared by both ways of spawning a physics system.
#pragma once

#include <vector>

#include "engine/math/matrix.h"

class CPhysic;
class CScript;
class PhysicSystemScript;

inline constexpr i32 MOST_SYSTEM_BODIES = 1024;

// The entities made for the bodies of a file, in its order; null for a body that has none. Joints name
// bodies by their place in the file.
class PhysicSystemParts {
public:
	explicit PhysicSystemParts(i32 count) : parts(size_t(count)) {}

	// Null also for a number that is no body of the file.
	CPhysic* Get(i32 body) const { return body >= 0 && body < Count() ? parts[size_t(body)] : nullptr; }
	void Set(i32 body, CPhysic* part) { parts[size_t(body)] = part; }
	i32 Count() const { return i32(parts.size()); }
	CPhysic* GetFirst() const;

private:
	std::vector<CPhysic*> parts;
};

QMatrix4 PhysicMakeFrame(const QVec3& position, const QEuler& angles);
// The text behind "name" in the options, or the default.
TShortString PhysicReadPartPrefix(CScript& settings, const char* defaultName);
// Puts a new part into its room and gives it the model.
void PhysicInitPart(CPhysic& part, i32 room, const char* model);
// Only a part with a name in the file gets one, which begins with the system's name.
void PhysicNamePart(CPhysic& part, const TShortString& prefix, const TShortString& name);
