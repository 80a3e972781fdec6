// Operations that are still to be built; each answers as if the thing were absent.
#include "game/entities/entity.h"
#include "game/entities/entity_manager.h"

i32 CEntityManager::GetClientEntityStates(i32 client, CEntityState* out, i32 max) { return 0; }
void CEntityManager::AddAlwaysSentEntity(CEntity* entity) {}
void CEntityManager::DrawClientFilterStats() {}
void CEntityManager::FilterRoomForClient(CRoom& room, i32 mark, i32 roomNumber, CEntity* camera, i32 client) {}
