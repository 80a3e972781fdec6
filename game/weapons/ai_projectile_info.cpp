#include "game/weapons/ai_projectile_info.h"

#include "engine/stream/media.h"
#include "game/ai/ai_manager.h"
#include "game/entities/entity.h"

void CAIProjectileInfo::UpdateOwner(CEntity* projectile) {
	if (m_nAIIndex == -1 && g_pAIManager) {
		g_pAIManager->RegisterProjectile(this);
	}
	const CEntity* owner = projectile->m_nGroundEntity.Get();
	m_OwnerUid = owner ? owner->m_nUID : EntityUid::None;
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
