// The pools in saved games: which slots are taken, and the entity of every slot.
#include "game/core/stream/media.h"
#include "game/physics/world/physic_pool.h"

void CPhysicPool::Archive(CMedia& media) {}
