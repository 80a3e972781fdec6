#include "game/physics/world/physic_thread.h"

CPhysicThread*g_pPhysicThread = nullptr;

CPhysicThread::CPhysicThread() {}
CPhysicThread::CPhysicThread(CMedia& media) {}
CPhysicThread::~CPhysicThread() {}
void CPhysicThread::SetFrameTime() {}
void CPhysicThread::Frame() {}
void CPhysicThread::Start(bool settle) {}
void CPhysicThread::LevelStartSteps() {}
void CPhysicThread::StopThread() {}
void CPhysicThread::Destroy() {}
void CPhysicThread::Pause() {}
void CPhysicThread::Continue() {}
void CPhysicThread::PauseSteps() {}
void CPhysicThread::ContinueSteps() {}
void CPhysicThread::StepCount(i32 steps) {}
void CPhysicThread::SetQuickStepParams(i32 updatesPerSecond, i32 iterations, f32 w) {}
void CPhysicThread::SetStepFastParams(i32 updatesPerSecond, i32 maxIterations, i32 minIterations, i32 lcpMode) {}
void CPhysicThread::SetContactParams(i32 maxContacts, f32 pushForce, f32 pushForceDistance) {}

i32 CPhysicThread::GetQuickStepIterations() {
	return 0;
}

f32 CPhysicThread::GetQuickStepW() {
	return 0.0f;
}

void CPhysicThread::ReloadSurfaces() {}
void CPhysicThread::ResetConstructions() {}

bool CPhysicThread::GetStepStats(TPhysicStepStats* out) {
	return false;
}

void CPhysicThread::LoadStage1(CMedia& media) {}
void CPhysicThread::Archive(CMedia& media) {}
void CPhysicThread::DrawSpace() {}
void CPhysicThread::DrawConstructions() {}
void CPhysicThread::DebugDump() {}
void CPhysicThread::DebugRender() {}
void CPhysicThread::DrawWorldBounds() {}
void CPhysicThread::PrintMemory() {}
void CPhysicThread::DumpSpace(const char* fileName) {}

void PhysicArchiveGeomPtr(physics::dxGeom*& geom, CMedia& media) {}
void PhysicArchiveBodyPtr(physics::dxBody*& body, CMedia& media) {}
void PhysicArchiveSpacePtr(physics::dxSpace*& space, CMedia& media) {}
