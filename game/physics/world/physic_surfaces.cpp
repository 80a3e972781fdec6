#include "game/physics/world/physic_surfaces.h"

CPhysicSurfaces::CPhysicSurfaces() {}
CPhysicSurfaces::~CPhysicSurfaces() {}

bool CPhysicSurfaces::IsValidSurface(i32 surface) {
	return false;
}

bool CPhysicSurfaces::IsValidContactType(i32 type) {
	return false;
}

bool CPhysicSurfaces::IsValidPairIndex(i32 pair) {
	return false;
}

i32 CPhysicSurfaces::GetPairIndex(i32 a, i32 b) {
	return 0;
}

const char*CPhysicSurfaces::GetPairContactName(i32 pair) {
	return "";
}

i32 CPhysicSurfaces::FindSurface(const char* name) {
	return 0;
}

const char*CPhysicSurfaces::GetSurfaceName(i32 surface) {
	return "";
}

i32 CPhysicSurfaces::GetSurfaceEffect(i32 surface) {
	return 0;
}

i32 CPhysicSurfaces::GetPairSound(i32 pair, i32* interval) {
	return -1;
}

i32 CPhysicSurfaces::GetPairParticles(i32 pair) {
	return -1;
}

const char*CPhysicSurfaces::GetPairParticlesName(i32 pair) {
	return "";
}

i32 CPhysicSurfaces::GetPairParticlesInterval(i32 pair) {
	return 0;
}

bool CPhysicSurfaces::ReadScript(const char* fileName) {
	return false;
}

PhysicContactType*CPhysicSurfaces::GetPairContactType(i32 pair) {
	return nullptr;
}

PhysicContactType*CPhysicSurfaces::FindContactType(const char* name) {
	return nullptr;
}

bool CPhysicSurfaces::IsEffectSurface(i32 surface) {
	return false;
}

i32 CPhysicSurfaces::FindEffectSurface(const char* name) {
	return -1;
}
