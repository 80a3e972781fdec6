// Stationary guns and vehicles.
#pragma once

#include "engine/math/box.h"
#include "game/creatures/monster.h"

class CTechnicShadow;

enum TechKind : i32 {
	ETK_STATIONARY, // a gun
	ETK_VEHICLE
};

class CTechnics : public CMonster {
public:
	CTechnics();
	~CTechnics() override;

	bool IsCreature() override { return false; }
	CPhysicShadow* GetMover() override;
	void TraceAgainst(TraceRequest& request) override;
	BBox GetTraceBounds() override { return EVERYWHERE; }

	i32 m_iDriverEnt = NO_ENTITY;
	i32 m_eTechKind = ETK_STATIONARY;
	f32 m_fLR = 0;                              // how far the turret is turned, in degrees
	CTechnicShadow* m_pTechnicShadow = nullptr; // what traces hit; without it nothing does
	TShortString m_PhysicFile;                  // of its shapes; without one it is a box
};
