// The functions of the game that the physics library calls.
#pragma once

// Before a physics world is made.
void PhysicSetLibraryHooks();
