#include "game/scripting/statemachine/sm_scheduler.h"

CSMScheduler* g_pSMScheduler = nullptr;

CSMScheduler::CSMScheduler() {}
CSMScheduler::~CSMScheduler() {}
void CSMScheduler::Update() {}

i32 CSMScheduler::NewThread(const char* script, const char* threadName, i32 entity) {
	return -1;
}

void CSMScheduler::KillThread(i32 thread) {}
void CSMScheduler::KillAllThreads() {}
void CSMScheduler::SuspendThread(i32 thread, bool on) {}

const char* CSMScheduler::GetThreadScriptName(i32 thread) {
	return "";
}

bool CSMScheduler::IsThreadOfEntity(i32 thread, i32 entity) const {
	return false;
}

void CSMScheduler::AddTimer(const char* name) {}

f32 CSMScheduler::GetTimer(const char* name) {
	return 0.0f;
}

void CSMScheduler::DeleteTimer(const char* name) {}
void CSMScheduler::DeleteAllTimers() {}
void CSMScheduler::Archive(CMedia& media) {}
void CSMScheduler::DebugPrintf(const char* format, ...) {}
