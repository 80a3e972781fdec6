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
	void Archive(CMedia& media);

	CEntity* m_pNextSync = nullptr;
	physics::dxGeom* m_pGeom = nullptr;
};

// An entity that has moved or changed; the next synchronisation brings its geom there.
void PhysicQueueGeomSync(CPhysicGeom& geom, CEntity* entity);
void PhysicSyncEntityGeoms();
