#include "game/physics/objects/telekinetic_storm.h"

void CTelekineticStorm::ReadSettings() {}
