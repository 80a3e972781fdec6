// Runs the state-machine scripts.
#pragma once

#include "game/core/sm_object.h"

// There is one, g_pSMScheduler, from InitGame to ShutdownGame. A thread is one machine that drives an
// entity, or the scheduler itself when it has none.
class CSMScheduler : public CSMObject {
public:
	CSMScheduler();
	~CSMScheduler() override;

	void Update();
	// The thread's id, or -1 when none is free or the script can't be read.
	i32 NewThread(const char* script, const char* threadName, i32 entity);
	void KillThread(i32 thread);
	void KillAllThreads();
	void SuspendThread(i32 thread, bool on);
	// Empty for a free or unknown thread.
	const char* GetThreadScriptName(i32 thread);

	// Whether that thread is in use and drives that entity.
	bool IsThreadOfEntity(i32 thread, i32 entity) const;

	void AddTimer(const char* name);
	f32 GetTimer(const char* name);
	void DeleteTimer(const char* name);
	void DeleteAllTimers();

	void Archive(CMedia& media) override;
	void DebugPrintf(const char* format, ...) override __attribute__((format(printf, 2, 3)));
	bool IsUserControl() override { return false; }
	bool IsActive() override { return false; }
	bool IsPicked() override { return false; }
	bool IsOpened() override { return false; }
	bool IsLocked() override { return false; }
	bool IsDead() override { return false; }
	bool IsDying() override { return false; }
	bool IsAnimDone() override { return false; }
	bool IsCrewed() override { return false; }
	bool IsTriggered() override { return false; }
	bool IsPhysicTouched() override { return false; }
	bool IsDamaged() override { return false; }
	bool IsBehaviorDone() override { return false; }
	bool IsEnemyDetected() override { return false; }
	bool HearSound(const char* name, f32 distance) override { return false; }
	bool HasBehavior() override { return false; }
	bool HasEnemy() override { return false; }
};

extern CSMScheduler* g_pSMScheduler;
