// What the physics library asks of the game.
#pragma once

// Before a physics world is made.
void PhysicSetLibraryHooks();
