#include "game/scripting/text_machines/sm_scheduler.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "engine/game_import.h"
#include "engine/paths.h"
#include "engine/text.h"
#include "game/clients/player_messages.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/text/path_text.h"
#include "game/effects/sound_cache.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/text_machines/state_machine.h"

CSMScheduler* g_pSMScheduler = nullptr;

constexpr EventTable<CSMScheduler> CSMScheduler::s_Events = {
	{ET_MsgToLastActivator, &CSMScheduler::EH_MsgToLastActivator},
	{ET_RadioToLastActivator, &CSMScheduler::EH_RadioToLastActivator},
	{ET_PrecacheSound, &CSMScheduler::EH_PrecacheSound},
};

CSMScheduler::CSMScheduler() {
	m_Threads.Allocate(std::min(game_maxsmthreads.Int(), MOST_SLOTS), TAG_PERMANENT);
	m_Timers.Allocate(std::min(game_maxsmtimers.Int(), MOST_SLOTS), TAG_PERMANENT);
}

CSMScheduler::~CSMScheduler() {
	KillAllThreads();
}

// The entity, unless it is about to leave the level.
static CEntity* FindLive(i32 entity) {
	CEntity* found = g_pEM ? g_pEM->GetEntityAt(entity) : nullptr;
	return found && !(found->m_dwState & ESB_DELETED) ? found : nullptr;
}

// --- The frame

void CSMScheduler::Update() {
	gm->ProfileBegin("CSMScheduler::Update");
	ProcessQueue(true);
	for (CSMTimer& timer : m_Timers) {
		if (timer.inUse) {
			timer.elapsed = f32(GetScriptMoment() - timer.start);
		}
	}
	for (i32 i = 0; i < m_Threads.GetCount(); i++) {
		if (!(m_Threads[i].flags & CSMThread::FREE)) {
			RunThread(i);
		}
	}
	m_nCurrentThread = -1;
	gm->ProfileEnd();
}

void CSMScheduler::RunThread(i32 index) {
	CSMThread& thread = m_Threads[index];
	m_nCurrentThread = index;
	CSMObject* object = this;
	if (thread.flags & CSMThread::BOUND) {
		CEntity* entity = thread.entity.Get();
		if (!entity || (entity->m_dwState & ESB_DELETED)) {
			Release(thread);
			return;
		}
		object = entity;
	}
	if (thread.flags & CSMThread::SUSPENDED) {
		return;
	}
	CStateMachine* machine = m_pStepping = thread.machine;
	m_bSteppingReleased = false;
	if (thread.flags & CSMThread::TRACED) {
		machine->ProcessStateTraced(*object);
	} else {
		machine->ProcessState(*object);
	}
	m_pStepping = nullptr;
	if (m_bSteppingReleased) {
		DeleteObject(machine);
	} else if (machine->IsFinished()) {
		Release(thread);
	}
}

// --- Threads

i32 CSMScheduler::NewThread(const char* script, const char* threadName, i32 entity) {
	CSMThread* thread = std::find_if(m_Threads.begin(), m_Threads.end(), [](const CSMThread& t) { return t.flags & CSMThread::FREE; });
	if (thread == m_Threads.end()) {
		gm->Printf("CSMScheduler::NewThread : Can't start new thread - out of threads. Kill any existing or increase game_maxsmthreads");
		return -1;
	}
	CStateMachine* machine = MakeObject<CStateMachine>(TAG_LEVEL);
	if (!machine || !machine->Compile(PathFileName(script))) {
		DeleteObject(machine);
		gm->Printf("CSMScheduler::NewThread : Can't compile script %s, thread is not created", script);
		return -1;
	}
	*thread = {};
	thread->machine = machine;
	thread->name.Set(threadName);
	thread->flags = 0;
	if (entity != NO_ENTITY) {
		if (const CEntity* driven = FindLive(entity)) {
			thread->entity = driven->GetRef();
			thread->flags = CSMThread::BOUND;
		} else {
			gm->Printf("CSMScheduler::NewThread : Warning: can't link thread to invalid or dead entity %d", entity);
		}
	}
	return i32(thread - m_Threads.begin());
}

void CSMScheduler::Release(CSMThread& thread) {
	thread.flags |= CSMThread::FREE;
	thread.entity = {};
	if (thread.machine && thread.machine == m_pStepping) {
		m_bSteppingReleased = true;
		thread.machine = nullptr;
	} else {
		DeleteObject(thread.machine);
	}
}

void CSMScheduler::KillThread(i32 thread) {
	if (!m_Threads.Has(thread)) {
		gm->Printf("CSMScheduler::KillThread : wrong TID %d", thread);
	} else if (!(m_Threads[thread].flags & CSMThread::FREE)) {
		Release(m_Threads[thread]);
	}
}

void CSMScheduler::KillAllThreads() {
	for (i32 i = 0; i < m_Threads.GetCount(); i++) {
		KillThread(i);
	}
}

static void SetFlag(CSMThread& thread, u32 flag, bool on) {
	SetBits(thread.flags, flag, on);
}

void CSMScheduler::SuspendThread(i32 thread, bool on) {
	if (m_Threads.Has(thread)) {
		SetFlag(m_Threads[thread], CSMThread::SUSPENDED, on);
	} else {
		gm->Printf("CSMScheduler::SuspendThread : wrong TID %d", thread);
	}
}

void CSMScheduler::SuspendAllThreads(bool on) {
	for (CSMThread& thread : m_Threads) {
		SetFlag(thread, CSMThread::SUSPENDED, on);
	}
}

void CSMScheduler::DebugThread(i32 thread, bool on) {
	if (m_Threads.Has(thread)) {
		SetFlag(m_Threads[thread], CSMThread::TRACED, on);
	} else {
		gm->Printf("CSMScheduler::DebugThread : wrong TID %d", thread);
	}
}

void CSMScheduler::ListThreads() {
	gm->Printf("----------------------- Thread list -----------------------");
	i32 used = 0, working = 0;
	for (i32 i = 0; i < m_Threads.GetCount(); i++) {
		const CSMThread& thread = m_Threads[i];
		if (thread.flags & CSMThread::FREE) {
			continue;
		}
		const bool suspended = thread.flags & CSMThread::SUSPENDED;
		used++;
		working += !suspended;
		gm->Printf("%3d %30s %s %s %s", i, thread.name.text, thread.flags & CSMThread::BOUND ? "ENT" : "   ", suspended ? "SUSP" : "    ",
		           thread.flags & CSMThread::TRACED ? "DBG" : "   ");
	}
	gm->Printf("-----------------------------------------------------------");
	gm->Printf("Total: %d (working: %d) Max: %d ", used, working, m_Threads.GetCount());
}

const char* CSMScheduler::GetThreadScriptName(i32 thread) {
	const CStateMachine* machine = m_Threads.Has(thread) ? m_Threads[thread].machine : nullptr;
	return machine ? machine->GetScriptName() : "";
}

bool CSMScheduler::IsThreadOfEntity(i32 thread, i32 entity) const {
	return m_Threads.Has(thread) && !(m_Threads[thread].flags & CSMThread::FREE) && (m_Threads[thread].flags & CSMThread::BOUND) &&
	       m_Threads[thread].entity == TEntityRef::At(entity);
}

// --- Timers

CSMTimer* CSMScheduler::FindTimer(const char* name) {
	CSMTimer* timer =
		std::find_if(m_Timers.begin(), m_Timers.end(), [name](const CSMTimer& t) { return t.inUse && !std::strcmp(t.name.text, name); });
	return timer == m_Timers.end() ? nullptr : timer;
}

void CSMScheduler::AddTimer(const char* name) {
	for (CSMTimer& timer : m_Timers) {
		if (!timer.inUse) {
			timer.inUse = true;
			timer.start = GetScriptMoment();
			timer.elapsed = 0;
			timer.name.Set(name);
			return;
		}
	}
	gm->Printf("CSMScheduler::AddTimer : can't add timer - limit of %d timers hit", m_Timers.GetCount());
}

f32 CSMScheduler::GetTimer(const char* name) {
	const CSMTimer* timer = FindTimer(name);
	if (!timer) {
		gm->Printf("CSMScheduler::GetTimer : no timer '%s' exists", name);
		return 0;
	}
	return timer->elapsed;
}

void CSMScheduler::DeleteTimer(const char* name) {
	if (CSMTimer* timer = FindTimer(name)) {
		timer->inUse = false;
	} else {
		gm->Printf("CSMScheduler::DeleteTimer : no timer '%s' exists", name);
	}
}

void CSMScheduler::DeleteAllTimers() {
	for (CSMTimer& timer : m_Timers) {
		timer = {};
	}
}

// --- Answers for threads without an entity

void CSMScheduler::EH_MsgToLastActivator(CEvent* event) {
	SendMessageToPlayers(event->args.GetInt(0), event->args.GetString(1));
}

void CSMScheduler::EH_RadioToLastActivator(CEvent* event) {
	SendRadioToPlayers(event->args.GetString(0), 0);
}

void CSMScheduler::EH_PrecacheSound(CEvent* event) {
	g_CommonSoundCache.Precache(event->args.GetString(1));
}

void CSMScheduler::DebugPrintf(const char* format, ...) {
	char text[1024];
	va_list arguments;
	va_start(arguments, format);
	FormatTextV(text, sizeof text, format, arguments);
	va_end(arguments);
	gm->Printf("TID%d: %s", m_nCurrentThread, text);
}

void CSMScheduler::Trace(const char* text) {
	const std::string path = GamePath("sm.log", true);
	std::FILE* file = std::fopen(path.c_str(), "a");
	if (!file) {
		return;
	}
	const CSMThread* thread = m_Threads.Has(m_nCurrentThread) ? &m_Threads[m_nCurrentThread] : nullptr;
	const char* threadName = thread ? thread->name.text : "";
	const CEntity* entity = thread ? thread->entity.Get() : nullptr;
	if (entity) {
		std::fprintf(file, "TID%d %d:[%s](%s): %s\n", m_nCurrentThread, entity->dwNumber, entity->GetPrintName(), threadName, text);
	} else {
		std::fprintf(file, "TID%d [%s](%s): %s\n", m_nCurrentThread, "NOENT", threadName, text);
	}
	std::fclose(file);
}
