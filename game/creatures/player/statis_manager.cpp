#include "game/creatures/player/statis_manager.h"

#include "game/physics/objects/physic_bullet.h"

CStatisManager* g_pStatisManager = nullptr;

CStatisManager::CStatisManager() {}
CStatisManager::~CStatisManager() {}
void CStatisManager::Reset() {}
void CStatisManager::AllocateBullets() {}

bool CStatisManager::Start(CEntity* owner, const CStatisParameters& parameters) {
	return false;
}

void CStatisManager::QueueStart(CEntity* owner, const CStatisParameters& parameters) {}

bool CStatisManager::StopFor(CEntity* owner) {
	return false;
}

void CStatisManager::Update() {}

CEntity* CStatisManager::GetOwner() {
	return nullptr;
}

void CStatisManager::GetCenter(QVec3& out) {
	out = {};
}

bool CStatisManager::IsInShell(const QVec3& point) {
	return false;
}

bool CStatisManager::IsInsideField(const QVec3& point) {
	return false;
}

bool CStatisManager::HasEnoughEnergy() {
	return false;
}

i32 CStatisManager::CatchBullet(QVec3& point, const QVec3& direction) {
	return 0;
}

CPhysicBullet* CStatisManager::AllocateCaughtBullet(bool splinter) {
	return nullptr;
}

void CStatisManager::ReleaseCaughtBullet(CPhysicBullet* bullet) {
	bullet->Release();
}

void CStatisManager::PlayCatchSound(CEntity* bullet) {}

void CStatisManager::Archive(CMedia& media) {}
