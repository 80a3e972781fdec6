// Operations that are still to be built; each answers as if the thing were absent.
#include "game/entities/entity.h"
#include "game/entities/entity_manager.h"
#include "game/entities/tag_array.h"

void CEntity::Archive(CMedia& media) {}
void CEntity::ArchiveIdentity(CMedia& media) {}
void CEntityManager::Archive(CMedia& media) {}
void CEntityManager::DrawDebugStats() {}
void CEntityManager::DumpEntities(void* file) {}
void CEntityManager::ListClients() {}
void CEntityManager::ClearLevel() {}
void CEntityManager::ResetWeaponConfigs() {}
void CEntityManager::PauseGameMP() {}
void CEntityManager::ResumeGameMP() {}
i32 CEntityManager::StartEntityThread(CEntity* entity, const char* script) { return 0; }
void CEntityManager::KillEntityThread(i32 thread) {}
const char*CEntityManager::GetEntityThreadScript(i32 thread) { return nullptr; }
void CEntityManager::External(CMedia& media) {}
void CEntityManager::ArchiveEntityPtr(CEntity*& entity, CMedia& media) {}
void CEntityManager::ArchiveLogicGroups(CMedia& media) {}
void CEntityManager::EH_PrecacheSound(CEvent* event) {}
void CEntityManager::EH_NextWeapon(CEvent* event) {}
void CEntityManager::EH_PrevWeapon(CEvent* event) {}
void CEntityManager::EH_Weapon(CEvent* event) {}
void CTagArray::Archive(CMedia& media) {}
