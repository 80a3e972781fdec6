#include "game/physics/objects/physic_geom_record.h"

void PhysicGeomRecord::Archive(CMedia& media) {}
