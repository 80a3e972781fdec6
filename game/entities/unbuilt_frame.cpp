// Operations that are still to be built; each answers as if the thing were absent.
#include "game/entities/entity.h"
#include "game/entities/entity_manager.h"

i32 CEntityManager::GetClientEntityStates(i32 client, CEntityState* out, i32 max) { return 0; }
void CEntityManager::Think() {}
bool CEntityManager::ThinkRelevant() { return false; }
bool CEntityManager::GatherRelevantSP() { return false; }
bool CEntityManager::GatherRelevantMP() { return false; }
void CEntityManager::GatherRoom(CRoom& room) {}
void CEntityManager::JoinPassLists() {}
void CEntityManager::ActivateRoom(i32 room) {}
void CEntityManager::UpdateRoomActivation() {}
i32 CEntityManager::AddToFramePass(CEntity* entity) { return 0; }
void CEntityManager::AddAlwaysSentEntity(CEntity* entity) {}
void CEntityManager::DrawClientFilterStats() {}
void CEntityManager::FilterRoomForClient(CRoom& room, i32 mark, i32 roomNumber, CEntity* camera, i32 client) {}
