// The materials of the physics world and what happens where two of them touch.
#pragma once

#include "engine/game_export.h"

struct PhysicContactType;

// Materials have ids from 0 without gaps; a pair index names two of them. The stepper owns the one
// object; without a level there is none.
class CPhysicSurfaces final : public IPhysicSurfaces {
public:
	CPhysicSurfaces();
	~CPhysicSurfaces();

	bool IsValidSurface(i32 surface) override;
	bool IsValidContactType(i32 type) override;
	bool IsValidPairIndex(i32 pair) override;
	i32 GetPairIndex(i32 a, i32 b) override;
	const char* GetPairContactName(i32 pair) override;
	// An unknown name is warned about and gives 0.
	i32 FindSurface(const char* name) override;
	const char* GetSurfaceName(i32 surface) override;
	i32 GetSurfaceEffect(i32 surface) override;
	i32 GetPairSound(i32 pair, i32* interval) override;
	i32 GetPairParticles(i32 pair) override;
	const char* GetPairParticlesName(i32 pair) override;
	i32 GetPairParticlesInterval(i32 pair) override;

	bool ReadScript(const char* fileName);
	PhysicContactType* GetPairContactType(i32 pair);
	PhysicContactType* FindContactType(const char* name);
	bool IsEffectSurface(i32 surface);
	i32 FindEffectSurface(const char* name);
};
