// A fire on the ground or on an entity.
#pragma once

#include "game/entities/entity.h"

// At most 256 burn at a time, and none outside a level.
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
	static void CountFireSounds();

	// A fire on the ground below the point; null when nothing can burn there. Without a model (-1) nobody sees it.
	static CFlame* IgniteAt(const QVec3& point, i32 room, i32 duration, f32 damagePerSecond, i32 model, i32 attacker);
	// Sets an entity on fire for so many milliseconds; null when nothing can burn.
	static CFlame* Ignite(CEntity* entity, i32 duration, f32 damagePerSecond);
	// Burns for so many milliseconds from now on.
	void Prolong(i32 duration);
};

// The flame that burns on that entity, or null.
CFlame* FindFlameOnEntity(const CEntity* entity);
