// How physics objects feel the entities that physics doesn't move: doors, custom objects, creatures.
#pragma once

#include "game/physics/world/physic_base.h"

namespace physics {
struct dxGeom;
}

// Each such entity holds one; its geom follows the entity and is off while the entity is hidden.
class CPhysicGeom : public CPhysicBase {
public:
	explicit CPhysicGeom(i32 kind = POK_NONE, CEntity* owner = nullptr, i32 flags = 0);
	~CPhysicGeom() override;

	void ReleaseGeom();
	void LeaveWorld(); // nothing touches it any more
	void Archive(CMedia& media);

	physics::dxGeom* m_pGeom = nullptr;

private:
	friend void PhysicQueueGeomSync(CPhysicGeom& geom, CEntity* entity);
	friend void PhysicSyncEntityGeoms();
	friend void PhysicMakeWaitingGeoms();
	void LeaveSync();
	void SyncToEntity(CEntity* entity);

	CEntity* m_pSyncEntity = nullptr; // set while it waits for the synchronisation
	CPhysicGeom* m_pNextSync = nullptr;
};

// An entity that has moved or changed; the next synchronisation, once in a frame, brings its geom there.
void PhysicQueueGeomSync(CPhysicGeom& geom, CEntity* entity);
void PhysicSyncEntityGeoms();
// Makes the geoms of all entities that still wait for their first one. Loose objects come to rest before the first frame of
// a level, and need them.
void PhysicMakeWaitingGeoms();

// Sets what a geom is (GeomCategory), and lets it touch what the entity's collision settings allow.
void PhysicSetGeomCollideBits(physics::dxGeom* geom, const CEntity* entity, i32 category);
