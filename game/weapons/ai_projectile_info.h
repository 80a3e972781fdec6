// Describes a dangerous flying object to actors.
#pragma once

#include "game/entities/entity_ref.h"

class CMedia;

// A part of projectiles and physics grenades. The AI lists it while they fly.
class CAIProjectileInfo {
public:
	CAIProjectileInfo() = default;
	CAIProjectileInfo(const CAIProjectileInfo&) = delete;
	CAIProjectileInfo& operator=(const CAIProjectileInfo&) = delete;

	virtual f32 GetParam(i32 number) = 0;
	virtual CEntity* GetEntity() = 0;

	// Registers the projectile if necessary, and stores the unique id and the team of who sent it off.
	void UpdateOwner(CEntity* projectile);
	void Unregister();
	void Archive(CMedia& media);

	i32 m_nKind = 1;
	f32 m_fRadius = 1000; // of the danger
	EntityUid m_OwnerUid = EntityUid::None;
	i32 m_nTeam = 0; // in multiplayer; he may leave before it explodes
	i32 m_nAIIndex = -1;

protected:
	~CAIProjectileInfo();
};
