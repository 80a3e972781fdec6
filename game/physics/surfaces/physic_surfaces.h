// The materials of the physics world, and the contacts between them.
#pragma once

#include "engine/game_export.h"
#include "game/core/hash_table.h"

struct CommonShadowTemplate;
struct CommonShadowValues;
struct MonsterShadowTemplate;
struct MonsterShadowValues;
struct PhysicContactType;
struct PhysicSurfaceInfo;
struct PhysicSurfacesFile;

// The materials that every level has. The surfaces file adds others from SURFACE_FIRST_OWN on.
enum PhysicSurface : i32 {
	SURFACE_METAL,
	SURFACE_SAND,
	SURFACE_WOOD,
	SURFACE_BETON,
	SURFACE_CARPET,
	SURFACE_KAFEL,
	SURFACE_SETKA,
	SURFACE_NOTNORMAL,
	SURFACE_WALL,
	SURFACE_CURTAIN,
	SURFACE_GLASS,
	SURFACE_BLOCKER,
	SURFACE_BIO,
	SURFACE_WATER,
	SURFACE_FOREST,
	SURFACE_SLIDE,
	SURFACE_COCAINE,
	SURFACE_NONE,
	SURFACE_BULLET,
	SURFACE_MONSTER,
	SURFACE_MELEE,
	SURFACE_KNIFE,
	SURFACE_PLAYER,
	SURFACE_STEEL,
	SURFACE_FIRST_OWN
};

// Materials have ids from 0 without gaps; a pair index names two of them. The stepper owns the one
// object; without a level there is none. An id or index that doesn't exist counts as 0.
class CPhysicSurfaces final : public IPhysicSurfaces {
public:
	CPhysicSurfaces();
	~CPhysicSurfaces();
	CPhysicSurfaces(const CPhysicSurfaces&) = delete;
	CPhysicSurfaces& operator=(const CPhysicSurfaces&) = delete;

	bool IsValidSurface(i32 surface) override { return surface >= 0 && surface < m_nSurfaces; }
	bool IsValidContactType(i32 type) override { return type >= 0 && type < m_nContactTypes; }
	bool IsValidPairIndex(i32 pair) override { return pair >= 0 && pair < m_nPairs; }
	i32 GetPairIndex(i32 a, i32 b) override { return (IsValidSurface(a) ? a : 0) * m_nSurfaces + (IsValidSurface(b) ? b : 0); }
	const char* GetPairContactName(i32 pair) override;
	// An unknown name is warned about and gives 0.
	i32 FindSurface(const char* name) override;
	const char* GetSurfaceName(i32 surface) override;
	// The material whose hit effects this one uses.
	i32 GetSurfaceEffect(i32 surface) override;
	i32 GetPairSound(i32 pair, i32* interval) override;
	i32 GetPairParticles(i32 pair) override;
	const char* GetPairParticlesName(i32 pair) override;
	i32 GetPairParticlesInterval(i32 pair) override;

	// Once for each object. After a failure there are the built-in materials, which all touch alike.
	bool ReadScript(const char* fileName);
	// Null only when memory has run out.
	const PhysicContactType* GetPairContactType(i32 pair) const;
	const PhysicContactType* FindContactType(const char* name) const;
	static bool IsEffectSurface(i32 surface);
	// -1 for a name without hit effects of its own.
	i32 FindEffectSurface(const char* name) const;

	// Tuning of physics shadows by name. False, and the usual values, for an unknown name.
	bool FindShadowTemplate(const char* name, MonsterShadowValues& out) const;
	bool FindCommonShadowTemplate(const char* name, CommonShadowValues& out) const;

private:
	bool ReadFile(const char* fileName);
	bool Build(PhysicSurfacesFile& file);
	bool BuildSurfaces(const PhysicSurfacesFile& file);
	void ResolveEffect(i32 surface);
	bool BuildContactTypes();
	bool BuildPairs(const PhysicSurfacesFile& file);
	bool ApplyPair(const PhysicSurfacesFile& file, i32 pair);
	// -1 stands for every surface.
	void SetPair(i32 a, i32 b, const PhysicContactType* type);
	bool NameShadowTemplates();
	void Clear();
	const PhysicSurfaceInfo& GetInfo(i32 surface) const;

	i32 m_nContactTypes = 0;
	i32 m_nSurfaces = 0;
	i32 m_nPairs = 0;
	const PhysicContactType** m_pPairs = nullptr; // row by row, and the same across the diagonal
	PhysicContactType* m_pContactTypes = nullptr;
	PhysicSurfaceInfo* m_pSurfaces = nullptr;
	CHashTable m_SurfaceIds;
	CHashTable m_MonsterShadowIds;
	CHashTable m_CommonShadowIds;
	MonsterShadowTemplate* m_pMonsterShadows = nullptr;
	i32 m_nMonsterShadows = 0;
	CommonShadowTemplate* m_pCommonShadows = nullptr;
	i32 m_nCommonShadows = 0;
};
