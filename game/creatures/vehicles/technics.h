// Stationary guns and vehicles.
#pragma once

#include "engine/math/box.h"
#include "game/creatures/monster.h"

class CTechnicShadow;

class CTechnics : public CMonster {
public:
	CTechnics();

	bool IsCreature() override { return false; }
	CPhysicShadow* GetMover() override;
	void TraceAgainst(TraceRequest& request) override;
	BBox GetTraceBounds() override { return EVERYWHERE; }

	i32 m_iDriverEnt = NO_ENTITY;
	CTechnicShadow* m_pTechnicShadow = nullptr; // what traces hit; without it nothing does
};
