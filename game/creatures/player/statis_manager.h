// The shield that catches bullets.
#pragma once

#include "engine/types.h"

class CEntity;
class CMedia;
class CPhysicBullet;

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
	bool IsOn() const { return m_nState != 0; }
	// Whether the field stops a shot from there along that direction, which has length 1; 0 when it doesn't. Moves the
	// point to where it does.
	i32 CatchBullet(QVec3& point, const QVec3& direction);
	void AddCaught(f32 weight) { m_Parameters.m_fSumWeight += weight; }
	// A free bullet to show a caught one, or null.
	CPhysicBullet* AllocateCaughtBullet(bool splinter);
	// Takes it back and hides it; it is the next one to be given.
	void ReleaseCaughtBullet(CPhysicBullet* bullet);
	// What a bullet sounds like that comes into the field; not for each of many.
	void PlayCatchSound(CEntity* bullet);
	void Archive(CMedia& media);

	CStatisParameters m_Parameters; // of the running field
	u32 m_nState = 0;               // 0 for no field
};

extern CStatisManager* g_pStatisManager;
