// A fire on the ground or on an entity.
#pragma once

#include "game/ai/navigation/obstacles/link_locker.h"
#include "game/entities/entity.h"

// It hurts everything that touches it, and the AI walks around it while it stands still. At most 256 burn at a time, and
// none outside a level.
//
// It has its own clock, in milliseconds, which stands still while nobody plays.
class CFlame : public CEntity {
public:
	CFlame();

	static void* operator new(size_t size) noexcept;
	static void operator delete(void* memory);
	// At the start of a level, and at its end.
	static void Initialize();
	static void ReleaseAll();
	// Iterates over the burning flames: start with null, and stop when null comes back.
	static CFlame* GetNext(const CFlame* previous);
	// Shows a client who has just joined which entities burn.
	static void ShowBurning(i32 client);
	// Limits how many fires are heard at a time. Runs once in each frame, before the flames ask for a sound.
	static void CountFireSounds();

	// Starts a fire on the ground below the point. Null when nothing can burn there. Without a model (-1) it is invisible.
	static CFlame* IgniteAt(const QVec3& point, i32 room, i32 duration, f32 damagePerSecond, i32 model, const TEntityRef& attacker);
	// Sets an entity on fire for that many milliseconds. Null when it can't burn.
	static CFlame* Ignite(CEntity* entity, i32 duration, f32 damagePerSecond);
	// Makes it burn for that many milliseconds from now on.
	void Prolong(i32 duration);

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CEntity>(this, event, keep); }
	i32 Update() override;
	void DebugDraw() override;
	void OnTouch(CEntity* other) override;

	f32 m_fDamagePerSecond = 5;
	TMoment m_nExpiry;
	i32 m_nFireModel = -1; // only until the clients have been told
	i32 m_nMod;
	TEntityRef m_Burning; // the burning entity
	CLinkLocker m_Locker;

private:
	static const EventTable<CFlame> s_Events;

	void EH_BoundBox(CEvent* event);

	static CFlame* Make(const QVec3& position, i32 inRoom, const BBox& box, i32 duration, f32 damagePerSecond);
	static i32 GetFreeSound();
	bool IsOver() const { return m_nExpiry < m_nLocalClockBase; }
	CEntity* GetTarget();
	void LockLinks();
	void Burn();
	void BurnOn(CEntity* entity);
	void Follow(CEntity& entity);
};

// The flame that burns on that entity, or null.
CFlame* FindFlameOnEntity(const CEntity* entity);
