#include "game/physics/world/physic_geom.h"

CPhysicGeom::CPhysicGeom() {}
CPhysicGeom::~CPhysicGeom() {}
void CPhysicGeom::ReleaseGeom() {}
void CPhysicGeom::Archive(CMedia& media) {}

void PhysicQueueGeomSync(CPhysicGeom& geom, CEntity* entity) {}
void PhysicSyncEntityGeoms() {}
