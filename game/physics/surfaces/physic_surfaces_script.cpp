// Reads the surfaces file and builds the tables from it.
#include <algorithm>
#include <cstring>
#include <utility>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "game/core/text/text_file.h"
#include "game/physics/shadows/shadow_templates.h"
#include "game/physics/surfaces/physic_contact_type.h"
#include "game/physics/surfaces/physic_surface_info.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/world/physic_base.h"

struct BuiltinSurface {
	const char* name;
	bool hasEffect = false; // hit effects of its own; the others borrow those of one that has
};

static constexpr BuiltinSurface BUILTIN_SURFACES[] = {
	{"metal", true}, {"sand", true},    {"wood", true},   {"beton", true}, {"carpet", true},  {"kafel", true},
	{"setka"},       {"notnormal"},     {"wall"},         {"curtain"},     {"glass"},         {"blocker"},
	{"bio", true},   {"water"},         {"forest", true}, {"slide"},       {"cocaine", true}, {"none", true},
	{"bullet"},      {"monster", true}, {"melee"},        {"knife"},       {"player"},        {"steel", true},
};
static_assert(std::size(BUILTIN_SURFACES) == SURFACE_FIRST_OWN);

static constexpr const char* ALL_SURFACES = "#all";

// --- The file

std::vector<TStructField> PhysicSurfaceInfo::GetTemplate() {
	return {MakeField("name", name, REQUIRED), MakeField("hiteffectname", hitEffectName)};
}

std::vector<TStructField> PhysicSurfacePair::GetTemplate() {
	return {MakeField("type", type, REQUIRED), MakeField("s1", s1, REQUIRED), MakeField("s2", s2, REQUIRED)};
}

PhysicSurfacesFile::~PhysicSurfacesFile() {
	FreeStructs(surfaces, surfaceCount);
	FreeStructs(contactTypes, contactTypeCount);
	FreeStructs(pairs, pairCount);
	FreeStructs(monsterShadows, monsterShadowCount);
	FreeStructs(commonShadows, commonShadowCount);
}

std::vector<TStructField> PhysicSurfacesFile::GetTemplate() {
	return {
		MakeArrayField("surfaces", surfaces, surfaceCount, TAG_LOADING, REQUIRED),
		MakeArrayField("contact_types", contactTypes, contactTypeCount, TAG_LEVEL, REQUIRED),
		MakeArrayField("pairs", pairs, pairCount, TAG_LOADING, REQUIRED),
		MakeArrayField("monstershadows", monsterShadows, monsterShadowCount, TAG_LEVEL),
		MakeArrayField("commonshadows", commonShadows, commonShadowCount, TAG_LEVEL),
	};
}

bool CPhysicSurfaces::ReadScript(const char* fileName) {
	const bool read = ReadFile(fileName);
	if (!read) {
		// The game goes on with materials that all touch alike.
		Clear();
		PhysicSurfacesFile empty;
		Build(empty);
	}
	g_PhysicLeadShots.m_nSurface = SURFACE_BULLET;
	g_PhysicWorldOwner.m_nSurface = SURFACE_FIRST_OWN;
	return read;
}

bool CPhysicSurfaces::ReadFile(const char* fileName) {
	gm->DPrintf("Loading physic surface script %s", fileName);
	const TextPtr text = LoadTextFile(fileName, TAG_LOADING);
	if (!text) {
		gm->DPrintf("Physic surface script file %s not exist", fileName);
		return false;
	}
	PhysicSurfacesFile file;
	try {
		file.Parse(text.get());
	} catch (const CStructParser::CParserError& error) {
		gm->DPrintf("Parse physic surface script error, type %s; keyword %s", error.GetName(), error.GetDetail());
		return false;
	}
	return Build(file);
}

bool CPhysicSurfaces::Build(PhysicSurfacesFile& file) {
	m_pContactTypes = std::exchange(file.contactTypes, nullptr);
	m_nContactTypes = std::exchange(file.contactTypeCount, 0);
	m_pMonsterShadows = std::exchange(file.monsterShadows, nullptr);
	m_nMonsterShadows = std::exchange(file.monsterShadowCount, 0);
	m_pCommonShadows = std::exchange(file.commonShadows, nullptr);
	m_nCommonShadows = std::exchange(file.commonShadowCount, 0);
	return BuildSurfaces(file) && BuildContactTypes() && BuildPairs(file) && NameShadowTemplates();
}

// --- Surfaces

bool CPhysicSurfaces::IsEffectSurface(i32 surface) {
	return surface >= 0 && surface < SURFACE_FIRST_OWN && BUILTIN_SURFACES[surface].hasEffect;
}

bool CPhysicSurfaces::BuildSurfaces(const PhysicSurfacesFile& file) {
	if (file.surfaceCount == 0) {
		gm->DPrintf("Warning: no surfaces - generate default");
	}
	// The block of each surface. A built-in one without a block and without effects of its own borrows
	// those of the first block.
	std::vector<const PhysicSurfaceInfo*> blocks;
	for (const BuiltinSurface& builtin : BUILTIN_SURFACES) {
		m_SurfaceIds.Insert(builtin.name, intptr_t(blocks.size()));
		blocks.push_back(builtin.hasEffect || file.surfaceCount == 0 ? nullptr : &file.surfaces[0]);
	}
	for (i32 i = 0; i < file.surfaceCount; i++) {
		const PhysicSurfaceInfo& block = file.surfaces[i];
		const char* name = block.name.text;
		const i32 known = i32(m_SurfaceIds.Find(name, -1));
		if (known >= SURFACE_FIRST_OWN) {
			gm->DPrintf("Not unique surface name '%s'", name);
			return false;
		}
		if (known >= 0) {
			blocks[size_t(known)] = &block;
			gm->DPrintf("Overriding default material '%s', ID (%d)", name, known);
			continue;
		}
		gm->DPrintf("Set ID (%d) for material '%s'", i32(blocks.size()), name);
		m_SurfaceIds.Insert(name, intptr_t(blocks.size()));
		blocks.push_back(&block);
	}

	const i32 count = i32(blocks.size());
	gm->DPrintf("Rebuilding Surface's info, from %d to %d elements", m_nSurfaces, count);
	m_pSurfaces = static_cast<PhysicSurfaceInfo*>(MakeStructs<PhysicSurfaceInfo>(count, TAG_LEVEL));
	if (!m_pSurfaces) {
		return false;
	}
	m_nSurfaces = count;
	for (i32 i = 0; i < count; i++) {
		const PhysicSurfaceInfo* block = blocks[size_t(i)];
		m_pSurfaces[i].name.Set(i < SURFACE_FIRST_OWN ? BUILTIN_SURFACES[i].name : block->name.text);
		m_pSurfaces[i].hitEffectName.Set(block ? block->hitEffectName.text : "");
	}
	for (i32 i = 0; i < count; i++) {
		ResolveEffect(i);
	}
	return true;
}

void CPhysicSurfaces::ResolveEffect(i32 surface) {
	PhysicSurfaceInfo& info = m_pSurfaces[surface];
	info.effect = IsEffectSurface(surface) ? surface : FindEffectSurface(info.hitEffectName.text);
	if (info.effect < 0) {
		if (surface >= SURFACE_FIRST_OWN || !info.hitEffectName.IsEmpty()) {
			gm->Warning(0, "Unknown or undefined effect surface name '%s', for surface '%s'", info.hitEffectName.text, info.name.text);
		}
		info.effect = 0;
	}
	info.hitEffectName = m_pSurfaces[info.effect].name;
	gm->DPrintf("SurfaceID %d, surfaceName '%s', surfaceEffect '%s'", surface, info.name.text, info.hitEffectName.text);
}

// --- Contact types and pairs

// For files without any.
static void FillDefaultContactType(PhysicContactType& type) {
	using namespace physics;
	type.surface = {dContactBounce | dContactSoftERP | dContactSoftCFM | dContactSlip1 | dContactSlip2, 40000};
	type.surface.bounce = 0.05f;
	type.surface.bounce_vel = 0.001f;
	type.surface.soft_cfm = 0.001f;
	type.surface.soft_erp = 0.4f;
	type.approx1 = type.approx2 = false;
	type.name.Set("default_contact_type");
}

bool CPhysicSurfaces::BuildContactTypes() {
	if (m_nContactTypes == 0) {
		gm->DPrintf("Warning: no contact types - generate default");
		m_pContactTypes = static_cast<PhysicContactType*>(MakeStructs<PhysicContactType>(1, TAG_LEVEL));
		if (!m_pContactTypes) {
			return false;
		}
		m_nContactTypes = 1;
		FillDefaultContactType(m_pContactTypes[0]);
	}
	for (i32 i = 0; i < m_nContactTypes; i++) {
		const char* name = m_pContactTypes[i].name.text;
		if (FindContactType(name) != &m_pContactTypes[i]) {
			gm->DPrintf("Not unique surface type name %s", name);
			return false;
		}
	}
	return true;
}

bool CPhysicSurfaces::BuildPairs(const PhysicSurfacesFile& file) {
	const size_t count = size_t(m_nSurfaces) * size_t(m_nSurfaces);
	m_pPairs = static_cast<const PhysicContactType**>(TaggedNew(count * sizeof *m_pPairs, TAG_LEVEL));
	if (!m_pPairs) {
		return false;
	}
	m_nPairs = i32(count);
	std::fill_n(m_pPairs, count, m_pContactTypes);
	for (i32 i = 0; i < file.pairCount; i++) {
		if (!ApplyPair(file, i)) {
			return false;
		}
	}
	for (i32 pair = 0; pair < m_nPairs; pair++) {
		gm->DPrintf("( %s - %s ) : %s", m_pSurfaces[pair / m_nSurfaces].name.text, m_pSurfaces[pair % m_nSurfaces].name.text,
		            m_pPairs[pair]->name.text);
	}
	return true;
}

bool CPhysicSurfaces::ApplyPair(const PhysicSurfacesFile& file, i32 pair) {
	const PhysicSurfacePair& block = file.pairs[pair];
	CVarsContainer words1, words2;
	words1.Tokenize(block.s1.text);
	words2.Tokenize(block.s2.text);
	const auto find = [&](const char* name, i32& surface, i32 list) {
		surface = i32(m_SurfaceIds.Find(name, -1));
		const bool known = surface >= 0 || std::strcmp(name, ALL_SURFACES) == 0;
		if (!known) {
			gm->DPrintf("Unknow surface #%d name %s, for %d th pair", list, name, pair);
		}
		return known;
	};
	for (i32 i = 0; i < words1.count; i++) {
		for (i32 j = 0; j < words2.count; j++) {
			i32 a, b;
			if (!find(words1.GetString(i), a, 1) || !find(words2.GetString(j), b, 2)) {
				return false;
			}
			const PhysicContactType* type = FindContactType(block.type.text);
			if (!type) {
				gm->DPrintf("Unknow surface type name %s, for %d th pair", block.type.text, pair);
				return false;
			}
			SetPair(a, b, type);
		}
	}
	return true;
}

void CPhysicSurfaces::SetPair(i32 a, i32 b, const PhysicContactType* type) {
	const auto begin = [](i32 surface) { return surface < 0 ? 0 : surface; };
	const auto end = [this](i32 surface) { return surface < 0 ? m_nSurfaces : surface + 1; };
	for (i32 i = begin(a); i < end(a); i++) {
		for (i32 j = begin(b); j < end(b); j++) {
			m_pPairs[i * m_nSurfaces + j] = m_pPairs[j * m_nSurfaces + i] = type;
		}
	}
}

// --- Shadows

template <class Template>
static bool EnterNames(CHashTable& ids, const Template* templates, i32 count, const char* kind) {
	for (i32 i = 0; i < count; i++) {
		const char* name = templates[i].name.text;
		if (ids.Find(name, -1) >= 0) {
			gm->DPrintf("Not unique %s shadow name %s", kind, name);
			return false;
		}
		ids.Insert(name, i);
	}
	return true;
}

bool CPhysicSurfaces::NameShadowTemplates() {
	return EnterNames(m_MonsterShadowIds, m_pMonsterShadows, m_nMonsterShadows, "monster") &&
	       EnterNames(m_CommonShadowIds, m_pCommonShadows, m_nCommonShadows, "common");
}
