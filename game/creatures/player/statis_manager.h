// The shield that catches bullets.
#pragma once

#include "engine/types.h"

class CEntity;
class CMedia;

// How the field drains the creature that holds it.
class CStatisOwner {
public:
	virtual ~CStatisOwner() = default;
	virtual void SetEnergy(f32 energy) = 0;
	virtual f32 GetEnergy() = 0;
	virtual f32 GetMaxEnergy() = 0;
};

// Scripts read and write these while the field is up.
struct CStatisParameters {
	f32 m_fSumWeight = 1.0f;     // of the bullets caught so far
	f32 m_fMaxRadius = 10000.0f; // bullets stay in the shell between the two radii
	f32 m_fMinRadius = 2000.0f;
	f32 m_fKick = 2000.0f;
	i32 m_nLevel = 1;
	f32 m_fHealths = 0;
	f32 m_fEnergyPerSecond = 1.0f;
	f32 m_fEnergyForReturn = 1.0f;
	CStatisOwner* m_pOwner = nullptr;
};

// There is one, g_pStatisManager, while a level runs, and at most one field at a time.
class CStatisManager {
public:
	CStatisManager();
	~CStatisManager();

	void Reset();
	// Makes the models of caught bullets.
	void AllocateBullets();
	bool Start(CEntity* owner, const CStatisParameters& parameters);
	// Remembers a start until the running field has ended.
	void QueueStart(CEntity* owner, const CStatisParameters& parameters);
	bool StopFor(CEntity* owner);
	void Update();
	CEntity* GetOwner();
	void GetCenter(QVec3& out); // the zero vector without a field
	bool IsInShell(const QVec3& point);
	bool IsInsideField(const QVec3& point);
	bool HasEnoughEnergy();
	void Archive(CMedia& media);

	CStatisParameters m_Parameters; // of the running field
};

extern CStatisManager* g_pStatisManager;
