// What actors know of a dangerous thing in flight.
#pragma once

#include "game/entities/entity_ref.h"

class CMedia;

// Projectiles and physics grenades carry one; the AI lists it while they fly.
class CAIProjectileInfo {
public:
	CAIProjectileInfo() = default;
	CAIProjectileInfo(const CAIProjectileInfo&) = delete;
	CAIProjectileInfo& operator=(const CAIProjectileInfo&) = delete;

	virtual f32 GetParam(i32 number) = 0;
	virtual CEntity* GetEntity() = 0;

	// Registers the projectile when needed, and notes the unique id of the entity that sent it.
	void UpdateOwner(CEntity* projectile);
	void Unregister();
	void Archive(CMedia& media);

	i32 m_nKind = 1;
	f32 m_fRadius = 1000; // of the danger
	EntityUid m_OwnerUid = EntityUid::None;
	i32 m_nAIIndex = -1;

protected:
	~CAIProjectileInfo();
};
