#include "game/physics/surfaces/physic_surfaces.h"

#include <cstring>

#include "engine/game_import.h"
#include "game/physics/shadows/shadow_templates.h"
#include "game/physics/surfaces/physic_contact_type.h"
#include "game/physics/surfaces/physic_surface_info.h"

CPhysicSurfaces::CPhysicSurfaces() {}

CPhysicSurfaces::~CPhysicSurfaces() {
	Clear();
}

void CPhysicSurfaces::Clear() {
	FreeStructs(m_pCommonShadows, m_nCommonShadows);
	FreeStructs(m_pMonsterShadows, m_nMonsterShadows);
	FreeStructs(m_pContactTypes, m_nContactTypes);
	FreeStructs(m_pSurfaces, m_nSurfaces);
	FreeStructs(m_pPairs, m_nPairs);
	m_SurfaceIds.Clear();
	m_MonsterShadowIds.Clear();
	m_CommonShadowIds.Clear();
}

// --- Surfaces

i32 CPhysicSurfaces::FindSurface(const char* name) {
	const i32 surface = i32(m_SurfaceIds.Find(name, -1));
	if (surface < 0) {
		gm->Warning(0, "Unknow surface name '%s'", name);
		return 0;
	}
	return surface;
}

const PhysicSurfaceInfo& CPhysicSurfaces::GetInfo(i32 surface) const {
	static const PhysicSurfaceInfo nothing;
	if (m_nSurfaces == 0) {
		return nothing;
	}
	return m_pSurfaces[surface >= 0 && surface < m_nSurfaces ? surface : 0];
}

const char* CPhysicSurfaces::GetSurfaceName(i32 surface) {
	return GetInfo(surface).name.text;
}

i32 CPhysicSurfaces::GetSurfaceEffect(i32 surface) {
	return GetInfo(surface).effect;
}

i32 CPhysicSurfaces::FindEffectSurface(const char* name) const {
	const i32 surface = i32(m_SurfaceIds.Find(name, -1));
	return IsEffectSurface(surface) ? surface : -1;
}

// --- Pairs

const PhysicContactType* CPhysicSurfaces::GetPairContactType(i32 pair) const {
	if (m_nPairs == 0) {
		return nullptr;
	}
	return m_pPairs[pair >= 0 && pair < m_nPairs ? pair : 0];
}

const PhysicContactType* CPhysicSurfaces::FindContactType(const char* name) const {
	for (i32 i = 0; i < m_nContactTypes; i++) {
		if (std::strcmp(m_pContactTypes[i].name.text, name) == 0) {
			return &m_pContactTypes[i];
		}
	}
	return nullptr;
}

const char* CPhysicSurfaces::GetPairContactName(i32 pair) {
	const PhysicContactType* type = GetPairContactType(pair);
	return type ? type->name.text : "";
}

i32 CPhysicSurfaces::GetPairSound(i32 pair, i32* interval) {
	const PhysicContactType* type = GetPairContactType(pair);
	if (interval) {
		*interval = type ? type->soundInterval : 0;
	}
	return type ? type->soundIndex : -1;
}

i32 CPhysicSurfaces::GetPairParticles(i32 pair) {
	const PhysicContactType* type = GetPairContactType(pair);
	return type ? type->particlesIndex : -1;
}

const char* CPhysicSurfaces::GetPairParticlesName(i32 pair) {
	const PhysicContactType* type = GetPairContactType(pair);
	return type ? type->particlesName.text : "";
}

i32 CPhysicSurfaces::GetPairParticlesInterval(i32 pair) {
	const PhysicContactType* type = GetPairContactType(pair);
	return type ? type->particlesInterval : 0;
}

// --- Shadows

template <class Template, class Values>
static bool CopyValues(const CHashTable& ids, const Template* templates, const char* name, Values& out) {
	const i32 index = i32(ids.Find(name, -1));
	out = index >= 0 ? templates[index].values : Values{};
	return index >= 0;
}

bool CPhysicSurfaces::FindShadowTemplate(const char* name, MonsterShadowValues& out) const {
	return CopyValues(m_MonsterShadowIds, m_pMonsterShadows, name, out);
}

bool CPhysicSurfaces::FindCommonShadowTemplate(const char* name, CommonShadowValues& out) const {
	return CopyValues(m_CommonShadowIds, m_pCommonShadows, name, out);
}
