// Restores the owners in a physics world that was loaded.
#pragma once

// Saves leave two things open. The space inside a construction belongs to the owner of its body, and an object can't pull
// at a body that now belongs to another one.
void PhysicBindOwners();
// False, after an error that names the object, when a body, shape or joint and the game object that it
// names as its owner don't know each other. Such a save was damaged: two objects would destroy the same
// shape, or leave one behind that names an owner long gone.
bool PhysicAreOwnersRight();
