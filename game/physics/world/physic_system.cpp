#include "game/physics/world/physic_system.h"

void CPhysicSystem::Spawn(const char* name, i32 room, const QVec3& position, const QEuler& angles,
                          CScript* settings) {}

void CPhysicSystem::SpawnEntities(const char* name, i32 room, const QVec3& position, const QEuler& angles,
                                  CScript* settings, const char* defaultName) {}

void CPhysicSystem::RegisterConstructionJoints() {}
