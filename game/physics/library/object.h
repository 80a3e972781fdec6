// The base of every library object, and the registry that lists them all from construction to destruction. Saving
// writes the registered objects in registry order; loading makes each again from its class name.
#pragma once

#include "game/physics/library/common.h"

namespace physics {

enum dObjectType : i32 {
	dTypeOther = 0,
	dTypeGeom = 1,
	dTypeBody = 2,
	dTypeSpace = 3,
	dTypeJoint = 4,
	dTypeJointGroup = 5,
	dTypeWorld = 6,
};

// Chooses the constructor that only clears an object's members, for Serialize to fill: no list, no defaults, no
// counter changes.
struct dForLoading {};

struct dxSerializable {
	// Both are all ones while the object is not registered.
	dxSerializable* registry_prev;
	dxSerializable* registry_next;

	explicit dxSerializable(bool registered);
	virtual ~dxSerializable();
	dxSerializable(const dxSerializable&) = delete;
	dxSerializable& operator=(const dxSerializable&) = delete;

	// Writes or reads the object's record. It runs once for each stage; every atom names the one stage in which it
	// travels, and does nothing after a failure, so a record is a plain list of atoms.
	virtual void Serialize(dxSerializeContext&) {}
	// The class name in saved states and messages.
	virtual const char* GetName() const = 0;
	virtual dObjectType GetType() const { return dTypeOther; }

	// Called when the references of a loaded state have been set. Rebuilds links that aren't saved, and reports damage that
	// would later cause endless loops or accesses beyond an array.
	virtual void LinkLoaded(dxSerializeContext&) {}

	bool IsRegistered() const;

	// Objects live in world memory.
	static void* operator new(size_t size);
	static void operator delete(void* block, size_t size);
	// For objects inside pools, stacks and other objects.
	static void* operator new(size_t, void* place) { return place; }
	static void operator delete(void*, void*) {}
};

struct dxSerializeHash;

struct dxSerializeRegistry {
	dxSerializable* first = nullptr;
	dxSerializable* last = nullptr;
	i32 count = 0;
	// Index table of a running save or load, or null.
	dxSerializeHash* hash = nullptr;
	// Empty while nothing has failed.
	char error_text[1024] = {};
	// See dHoldObjects.
	bool held = false;
};

// Numbers that distinguish the objects of the running process.
i32 dNextObjectId();
// For a loaded object that keeps its number: later objects get higher ones.
void dReserveObjectId(i32 id);

// Null until dInitPhysicsMemory and after dClosePhysicsRegistry.
extern dxSerializeRegistry* g_pPhysicsRegistry;

void dCreatePhysicsRegistry();
void dClosePhysicsRegistry();
// While held, bodies, geoms and joints aren't really destroyed. A loaded state can then be discarded no matter what the
// game thinks it owns, because its memory is released as a whole.
void dHoldObjects(bool hold);
bool dAreObjectsHeld();
// The memory of all objects is about to go: leaves the registry empty.
void dForgetAllObjects();

// Makes an empty object of the class that a saved state names. A "$" is followed by the object's number in its pool. Null,
// after writing to the registry's error text, when that fails.
dxSerializable* create_object(const char* storedName);

} // namespace physics
