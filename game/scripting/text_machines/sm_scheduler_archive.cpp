// Threads and timers in saved games.
#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/core/game_clock.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/text_machines/sm_scheduler.h"
#include "game/scripting/text_machines/state_machine.h"

static u32 ArchiveCount(CMedia& media, i32 present) {
	u32 count = u32(present);
	media.Archive(count);
	return count;
}

// Makes as many new slots as the save has.
template <class Slot>
static void Renew(CMedia& media, TTaggedArray<Slot>& slots, u32 count, const char* kind) {
	if (media.failed) {
		return;
	}
	if (count != u32(slots.GetCount())) {
		gm->Printf("Warning: mismatched number of allocated %s (saved=%d current=%d). Reallocating", kind, i32(count), slots.GetCount());
	}
	if (count > u32(CSMScheduler::MOST_SLOTS) || !slots.Allocate(i32(count), TAG_PERMANENT)) {
		gm->Warning(0, "The saved game can't be read: it has %u script %s", count, kind);
		media.failed = true;
	}
}

void CSMScheduler::ArchiveThread(CMedia& media, i32 index) {
	CSMThread& thread = m_Threads[index];
	media.Mark("CSMThread");
	bool hasMachine = thread.machine;
	media.Archive(hasMachine);
	if (hasMachine && !media.failed) {
		if (!media.saving) {
			thread.machine = MakeObject<CStateMachine>(TAG_LEVEL);
		}
		if (!thread.machine) {
			gm->Warning(0, "The saved game can't be read: no memory for its scripts");
			media.failed = true;
			return;
		}
		thread.machine->Archive(media);
	}
	i32 entity = thread.entity.GetIndex();
	media.Archive(entity);
	media.Archive(thread.name);
	media.Archive(thread.flags);
	if (media.saving) {
		return;
	}
	const bool isSound = thread.machine && !media.failed && thread.machine->IsSound();
	if (thread.machine && !media.failed && !isSound) {
		gm->Warning(0, "Script %s is damaged in the saved game: it ends", thread.machine->GetScriptName());
	}
	if (!isSound || thread.flags & CSMThread::FREE) {
		DeleteObject(thread.machine);
		thread.flags = CSMThread::FREE;
	}
	thread.entity = TEntityRef(g_pEM->GetEntityAt(entity));
}

// Entities don't save their thread, so each gets the lowest one that drives it.
void CSMScheduler::RemindEntities() {
	for (i32 i = m_Threads.GetCount() - 1; i >= 0; i--) {
		if (CEntity* entity = m_Threads[i].entity.Get()) {
			entity->m_nStateMachineThread = i;
		}
	}
}

void CSMScheduler::Archive(CMedia& media) {
	MarkClass(media, "CSMScheduler");
	CSMObject::Archive(media);
	const u32 threads = ArchiveCount(media, m_Threads.GetCount());
	const u32 timers = ArchiveCount(media, m_Timers.GetCount());
	m_nCurrentThread = i32(ArchiveCount(media, m_nCurrentThread));
	if (!media.saving) {
		m_nCurrentThread = -1;
		KillAllThreads();
		Renew(media, m_Threads, threads, "threads");
		Renew(media, m_Timers, timers, "timers");
	}
	for (i32 i = 0; i < m_Threads.GetCount() && !media.failed; i++) {
		ArchiveThread(media, i);
	}
	for (CSMTimer& timer : m_Timers) {
		media.Mark("CSMTimer");
		media.Archive(timer.inUse);
		ArchiveGameSeconds(media, timer.start);
		media.Archive(timer.elapsed);
		media.Archive(timer.name);
	}
	if (!media.saving) {
		RemindEntities();
	}
}
