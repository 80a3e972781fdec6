// Runs the scripts of state machines.
#pragma once

#include "game/core/events/event_table.h"
#include "game/core/events/sm_object.h"
#include "game/core/tagged_array.h"
#include "game/entities/entity_ref.h"

class CStateMachine;

struct CSMThread {
	enum Flags : u32 { FREE = 1, SUSPENDED = 2, BOUND = 4, TRACED = 8 };

	CStateMachine* machine = nullptr;
	TEntityRef entity; // none unless BOUND
	TShortString name;
	u32 flags = FREE;
};

struct CSMTimer {
	bool inUse = false;
	f64 start = 0; // seconds of the game clock
	f32 elapsed = 0;
	TShortString name;
};

// There is one, g_pSMScheduler, from InitGame to ShutdownGame. A thread is a machine that drives an entity, or the
// scheduler itself when there is no entity. Threads are named by number. A script's commands may start, stop and suspend
// any thread, including their own.
class CSMScheduler : public CSMObject {
public:
	CSMScheduler();
	~CSMScheduler() override;

	// Runs a frame: the events of the last frame, the timers, then one step of each thread.
	void Update();
	// The thread's id, or -1 when none is free or the script can't be read.
	i32 NewThread(const char* script, const char* threadName, i32 entity);
	void KillThread(i32 thread);
	void KillAllThreads();
	void SuspendThread(i32 thread, bool on);
	void SuspendAllThreads(bool on);
	// Sets whether the thread prints everything that it does.
	void DebugThread(i32 thread, bool on);
	void ListThreads();
	// Empty for a free or unknown thread.
	const char* GetThreadScriptName(i32 thread);
	// Whether that thread is in use and drives that entity.
	bool IsThreadOfEntity(i32 thread, i32 entity) const;

	// When several timers have the same name, the first one counts.
	void AddTimer(const char* name);
	f32 GetTimer(const char* name); // seconds
	void DeleteTimer(const char* name);
	void DeleteAllTimers();

	// Adds a line about the running thread to the file sm.log.
	void Trace(const char* text);

	static constexpr i32 MOST_SLOTS = 1 << 16; // of threads or timers, also in a save

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch(this, event, keep); }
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

private:
	static const EventTable<CSMScheduler> s_Events;

	void EH_MsgToLastActivator(CEvent* event);
	void EH_RadioToLastActivator(CEvent* event);
	void EH_PrecacheSound(CEvent* event);

	void RunThread(i32 index);
	void Release(CSMThread& thread);
	CSMTimer* FindTimer(const char* name);
	void ArchiveThread(CMedia& media, i32 index);
	void RemindEntities();

	TTaggedArray<CSMThread> m_Threads;
	TTaggedArray<CSMTimer> m_Timers;
	i32 m_nCurrentThread = -1;            // the one whose step is running
	CStateMachine* m_pStepping = nullptr; // its machine, which must live until the step has returned
	bool m_bSteppingReleased = false;     // the thread has already released that machine
};

extern CSMScheduler* g_pSMScheduler;
