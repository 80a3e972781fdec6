// A limp body: one rigid body for each bone with shapes.
#pragma once

#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/physic_geom_record.h"

class CHitZoneSet;

struct RagdollLimb {
	physics::dxBody* pBody = nullptr; // null when another limb carries the shapes
	PhysicGeomRecord* pGeoms = nullptr;
	i32 nGeoms = 0;
	QEuler vAngles;
	i32 nBone = -1; // tag of the model
	physics::dxBody* pCarrierBody = nullptr;
	QVec3 vOffset; // of the body from its joint
	i32 nParent = -1;
};

class CRagdollPhysic : public CPhysic {
public:
	CRagdollPhysic();

	// The body that moves a limb, its own or another's; null for a number that is no limb.
	physics::dxBody* GetLimbBone(i32 limb) const;
	// Refreshes where the limbs' shapes stand; needed when m_nBonesFrame is older than the frame.
	void UpdateBones();
	// Forgets the pushes that wait for the release of the body.
	void ClearImpulses();
	// Makes the limp body of a creature, which keeps it, inactive, for its death.
	void Init(const char* description, CEntity* creature);
	// A player's ragdolls lie ready, and take his place one after the other.
	bool IsParked() const { return m_dwPhysicFlags & EPHF_HIDDEN; }
	void Deactivate();
	void CreateForPlayer(CMonster* player);
	// A push that waits until the body is released. The rest of the chain gets it, too.
	void AddImpulse(const QVec3& start, const QVec3& end, f32 length, f32 strength, bool directed);

	// Where the head's body is; the middle of the whole without one.
	void GetLimbPosition(QVec3& out) const;
	// The creature goes its own way, or is gone.
	void ClearLink(const CMonster* creature) { m_pMonster = m_pMonster == creature ? nullptr : m_pMonster; }

	// --- Splinters hang in a chain ---
	CRagdollPhysic* AppendToChain(i32 depth); // null when the chain is full
	void LoadModel(const char* model);
	void RemoveChain(); // this one and all behind it

	void TraceAgainst(TraceRequest& request) override;
	BBox GetTraceBounds() override { return m_WorldBox; }
	CMonster* GetMonster() override { return m_pMonster; }

	RagdollLimb* m_pLimbs = nullptr;
	i32 m_nLimbs = 0;
	i32 m_nBonesFrame = -1;
	CMonster* m_pMonster = nullptr; // whose body it is
	CHitZoneSet* m_pHitZones = nullptr;
};
