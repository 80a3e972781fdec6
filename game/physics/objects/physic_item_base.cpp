#include "game/physics/objects/physic_item_base.h"

#include "engine/stream/media.h"

CPhysicItemBase::CPhysicItemBase() {}

void CPhysicItemBase::TakeFromPool() {}
void CPhysicItemBase::ReturnToPool() {}

void CPhysicItemBase::LoadModel(const char* path) {
	static constexpr i32 FIRST_GRENADE = 31, LAST_GRENADE = 33;
	m_dwPhysicFlags |= EPHF_HIDDEN;
	ReadModelSettings(path);
	// Thrown by hand they hit whom they meet.
	if (m_nPoolType < FIRST_GRENADE || m_nPoolType > LAST_GRENADE) {
		BecomeItem();
	}
	m_dwDeleteTimer = NO_TIME;
}

void CPhysicItemBase::Archive(CMedia& media) {
	CCompositePhysic::Archive(media);
	media.ArchiveUnsigned(m_nPoolType);
	media.ArchiveUnsigned(m_nPoolSlot);
	media.ArchiveSigned(m_dwDeleteTimer);
}
