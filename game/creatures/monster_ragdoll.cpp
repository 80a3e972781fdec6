// The limp body of a creature that lies or is dead, and what hangs on it.
#include "game/creatures/monster.h"

#include "game/physics/ragdolls/ragdoll_physic.h"

void CMonster::PreUpdate() {
	CEntity::PreUpdate();
}

i32 CMonster::GetExtraClientData(void** data, bool full) {
	return CEntity::GetExtraClientData(data, full);
}

CEntity* CMonster::GetPhysicEntity() {
	return m_pRagdollForBackUp ? m_pRagdollForBackUp : m_pRagdoll;
}

bool CMonster::ReplaceWithRagdoll() {
	return false;
}

bool CMonster::StartKnockDown() {
	return false;
}

bool CMonster::ReleaseLinkedObject() {
	return false;
}

void CMonster::SetRagdollPoseMode(i32 mode) {}
void CMonster::SpawnCorpse() {}

i32 CMonster::GetSplinterEffect() const {
	return m_pSplinter ? m_pSplinter->nEffect : TSplinter().nEffect;
}

// --- Attached items

CEntity* CMonster::GetVehicle() {
	return m_pAttachedPhysic;
}

void CMonster::SetVehicle(CEntity* vehicle) {
	m_pAttachedPhysic = static_cast<CPhysic*>(vehicle);
}

void CMonster::InitModelTags() {}
void CMonster::ParseAttachedItems() {}
void CMonster::PassAttachmentsToRagdoll(CEntity* ragdoll) {}
void CMonster::PassAttachedPhysicsToRagdoll(CEntity* ragdoll) {}
void CMonster::PassItemSlotsToRagdoll(CEntity* ragdoll) {}
