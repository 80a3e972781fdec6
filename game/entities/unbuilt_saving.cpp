// Operations that are still to be built; each answers as if the thing were absent.
#include "game/entities/entity_manager.h"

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
void CEntityManager::EH_PrecacheSound(CEvent* event) {}
void CEntityManager::EH_NextWeapon(CEvent* event) {}
void CEntityManager::EH_PrevWeapon(CEvent* event) {}
void CEntityManager::EH_Weapon(CEvent* event) {}
