#include "game/physics/world/physic_loader_cache.h"

CPhysicLoaderCache*g_pPhysicLoaderCache = nullptr;

CPhysicLoaderCache::CPhysicLoaderCache() {}
CPhysicLoaderCache::~CPhysicLoaderCache() {}

PhysicCompositeScript*CPhysicLoaderCache::LoadObject(const char* name) {
	return nullptr;
}

PhysicSystemScript*CPhysicLoaderCache::LoadSystem(const char* name) {
	return nullptr;
}

PhysicSystemScript*CPhysicLoaderCache::LoadRagdollSystem(const char* name) {
	return nullptr;
}

void CPhysicLoaderCache::Clear() {}
void CPhysicLoaderCache::ResaveSystems() {}
void CPhysicLoaderCache::ResaveComposites() {}
void CPhysicLoaderCache::PrintAll() {}
