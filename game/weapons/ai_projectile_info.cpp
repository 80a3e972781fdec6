#include "game/weapons/ai_projectile_info.h"

#include "engine/stream/media.h"
#include "game/ai/ai_manager.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

void CAIProjectileInfo::UpdateOwner(CEntity* projectile) {
	if (m_nAIIndex == -1 && g_pAIManager) {
		g_pAIManager->RegisterProjectile(this);
	}
	if (const CEntity* owner = g_pEM->GetEntityAt(projectile->m_nGroundEntity)) {
		m_OwnerUid = owner->m_nUID;
	} else {
		m_OwnerUid = EntityUid::None;
		projectile->m_nGroundEntity = NO_ENTITY;
	}
}

void CAIProjectileInfo::Unregister() {
	if (g_pAIManager) {
		g_pAIManager->UnregisterProjectile(this);
	}
}

CAIProjectileInfo::~CAIProjectileInfo() {
	Unregister();
}

void CAIProjectileInfo::Archive(CMedia& media) {
	media.ArchiveUnsigned(m_nKind);
	media.Archive(m_fRadius);
	i32 owner = i32(m_OwnerUid);
	media.Archive(owner);
	m_OwnerUid = EntityUid(owner);
	media.ArchiveUnsigned(m_nAIIndex);
}
