// Who owns what in a physics world that was loaded.
#pragma once

// What a save leaves open: the space inside a construction belongs to whoever has its body, and an object pulls at no
// body that has gone to another one.
void PhysicBindOwners();
// False, after an error that names the object, when a body, shape or joint and the game object that it
// names as its owner don't know each other. Such a save was damaged: two objects would destroy the same
// shape, or leave one behind that names an owner long gone.
bool PhysicAreOwnersRight();
