// A fire on the ground or on an entity.
#pragma once

#include "game/ai/navigation/obstacles/link_locker.h"
#include "game/entities/entity.h"

// It hurts what touches it, and the AI walks round it while it stands still. At most 256 burn at a time, and none
// outside a level.
//
// Its times are its own, in milliseconds: they stand still while nobody plays.
class CFlame : public CEntity {
public:
	CFlame();

	static void* operator new(size_t size) noexcept;
	static void operator delete(void* memory);
	// At level start, and at its end.
	static void Initialize();
	static void ReleaseAll();
	// Walks the burning flames: null begins, and null comes back at the end.
	static CFlame* GetNext(const CFlame* previous);
	// Only so many fires are heard at a time. Once in each frame, before the flames ask for a sound.
	static void CountFireSounds();

	// A fire on the ground below the point; null when nothing can burn there. Without a model (-1) nobody sees it.
	static CFlame* IgniteAt(const QVec3& point, i32 room, i32 duration, f32 damagePerSecond, i32 model, i32 attacker);
	// Sets an entity on fire for so many milliseconds; null when nothing can burn.
	static CFlame* Ignite(CEntity* entity, i32 duration, f32 damagePerSecond);
	// Burns for so many milliseconds from now on.
	void Prolong(i32 duration);

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override;
	i32 Update() override;
	void DebugDraw() override;
	void OnTouch(CEntity* other) override;

	f32 m_fDamagePerSecond = 5;
	i32 m_nExpiry;
	i32 m_nFireModel = -1; // until the clients have been told
	i32 m_nMod;
	TEntityRef m_Burning; // the entity that it is on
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
