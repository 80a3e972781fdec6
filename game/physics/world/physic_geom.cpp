#include "game/physics/world/physic_geom.h"

CPhysicGeom::CPhysicGeom(i32 kind, CEntity* owner, i32 flags) : CPhysicBase(flags) {
	m_nKind = kind;
	m_pOwner = owner;
}

CPhysicGeom::~CPhysicGeom() {}
void CPhysicGeom::ReleaseGeom() {}
void CPhysicGeom::Archive(CMedia& media) {}

void PhysicQueueGeomSync(CPhysicGeom& geom, CEntity* entity) {}
void PhysicSyncEntityGeoms() {}
