// The questions that state-machine scripts can ask.
#pragma once

#include "game/core/events/evt_target.h"

class CEntity;

// Answered by entities, and by the scheduler for scripts that run without an entity.
class CSMObject : public CEvtTarget {
public:
	virtual void DebugPrintf(const char* format, ...) __attribute__((format(printf, 2, 3))) = 0;
	virtual void ResetAnimDone() {}
	virtual bool IsUserControl() = 0;
	virtual bool IsActive() = 0;
	virtual bool IsPicked() = 0;
	virtual bool IsOpened() = 0;
	virtual bool IsLocked() = 0;
	virtual bool IsDead() = 0;
	virtual bool IsDying() = 0;
	virtual bool IsAnimDone() = 0;
	virtual bool IsCrewed() = 0;
	virtual bool IsTriggered() = 0;
	virtual bool IsPhysicTouched() = 0;
	virtual bool IsDamaged() = 0;
	virtual bool IsBehaviorDone() = 0;
	virtual bool IsEnemyDetected() = 0;
	virtual bool HearSound(const char* name, f32 distance) = 0;
	virtual bool HasBehavior() = 0;
	virtual bool HasEnemy() = 0;
	virtual CEntity* GetEntityPtr() { return nullptr; }
};
