#include "game/weapons/ai_projectile_info.h"

#include "engine/stream/media.h"
#include "game/ai/ai_manager.h"
#include "game/creatures/monster.h"

void CAIProjectileInfo::UpdateOwner(CEntity* projectile) {
	if (m_nAIIndex == -1 && g_pAIManager) {
		g_pAIManager->RegisterProjectile(this);
	}
	CEntity* owner = projectile->m_nGroundEntity.Get();
	const CMonster* thrower = owner ? owner->GetMonster() : nullptr;
	m_OwnerUid = owner ? owner->m_nUID : EntityUid::None;
	m_nTeam = thrower ? thrower->m_nTeam : 0;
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
