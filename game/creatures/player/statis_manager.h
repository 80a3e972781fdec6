// The shield that catches bullets.
#pragma once

#include "game/core/moment.h"
#include "game/entities/entity_ref.h"

class CEntity;
class CMedia;
class CPhysicBullet;

// How the field uses up the energy of the creature that holds it.
class CStatisOwner {
public:
	virtual ~CStatisOwner() = default;
	virtual void SetEnergy(f32 energy) = 0;
	virtual f32 GetEnergy() = 0;
	virtual f32 GetMaxEnergy() = 0;
};

// Scripts can read and write these while the field is up.
struct CStatisParameters {
	f32 m_fSumWeight = 1.0f;     // total weight of the bullets caught so far
	f32 m_fMaxRadius = 10000.0f; // bullets stay between the two radii
	f32 m_fMinRadius = 2000.0f;
	f32 m_fKick = 2000.0f;
	i32 m_nLevel = 1;
	f32 m_fHealths = 0;
	f32 m_fEnergyPerSecond = 1.0f;
	f32 m_fEnergyForReturn = 1.0f;
	CStatisOwner* m_pOwner = nullptr;
};

enum StatisState : u32 { STS_OFF, STS_STARTING, STS_STOPPING, STS_EXHAUSTED, STS_UP };

// There is one, g_pStatisManager, while a level runs. Only one field can exist at a time.
class CStatisManager {
public:
	CStatisManager() = default;

	void Reset();
	// Makes the bullets that represent caught shots. A level makes no others.
	void AllocateBullets();
	// The field goes up in the next update. False when there is one already, or without energy.
	bool Start(CEntity* owner, const CStatisParameters& parameters);
	// Starts another field once the running one has ended.
	void QueueStart(CEntity* owner, const CStatisParameters& parameters);
	bool StopFor(CEntity* owner);
	void Update();
	CEntity* GetOwner() const { return m_Owner.Get(); }
	void GetCenter(QVec3& out) const; // the zero vector without a field
	// Whether the point is between the two radii. The frame pass asks this for every entity.
	bool IsInShell(const QVec3& point) const { return m_nState != STS_OFF && IsWithin(point, m_Parameters.m_fMinRadius); }
	bool IsInsideField(const QVec3& point) const { return m_nState != STS_OFF && IsWithin(point, -1); }
	// Whether it is enough to send the bullets back. Also used after the field's end.
	bool HasEnoughEnergy() const;
	bool IsOn() const { return m_nState != STS_OFF; }
	// Whether the field stops a shot from that point in that direction, which must have length 1. If not, returns 0.
	// Otherwise moves the point to where the shot stops.
	i32 CatchBullet(QVec3& point, const QVec3& direction) const;
	void AddCaught(f32 weight) { m_Parameters.m_fSumWeight += weight; }
	// A free bullet to represent a caught shot, or null.
	CPhysicBullet* AllocateCaughtBullet(bool splinter);
	// Takes the bullet back and hides it. It will be the next one to be used.
	void ReleaseCaughtBullet(CPhysicBullet* bullet);
	// The sound of a bullet that enters the field. When there are many, only some are heard.
	void PlayCatchSound(CEntity* bullet);
	void Archive(CMedia& media);
	// The field that waits for the end of the running one.
	static void ArchivePending(CMedia& media);

	CStatisParameters m_Parameters; // of the running field
	u32 m_nState = STS_OFF;

private:
	struct Sounds {
		i32 shield = -1, noenergy = -1, shieldEnd = -1, returnBullet = -1, pelletIn = -1;
	};

	bool IsWithin(const QVec3& point, f32 innerRadius) const;
	CStatisOwner* GetEnergySource() const;
	void StartPending();
	void Drain(CEntity& owner);
	void ShowField(CEntity& owner);
	void End(CEntity* owner);
	void MakeBullet(const char* model);

	TMoment m_nStartTime;
	TEntityRef m_Owner;
	TEntityRef m_EnergyOwner; // kept after the field's end, while its bullets fly back
	// Free bullets come first. The one that was used last is at the end.
	CPhysicBullet* m_pHead = nullptr;
	CPhysicBullet* m_pTail = nullptr;
	Sounds m_Sounds;
	TMoment m_nNextCatchSound;
	TEntityRef m_PendingOwner;
	CStatisParameters m_Pending;
};

extern CStatisManager* g_pStatisManager;
