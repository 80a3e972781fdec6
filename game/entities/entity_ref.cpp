#include "game/entities/entity_ref.h"

#include <algorithm>

#include "engine/stream/media.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

TEntityRef::TEntityRef(const CEntity* entity) {
	if (entity) {
		*this = entity->GetRef();
	}
}

TEntityRef TEntityRef::At(i32 index) {
	const CEntity* entity = g_pEM->GetEntityAt(index);
	return entity ? entity->GetRef() : TEntityRef(index, EntityUid::None);
}

CEntity* TEntityRef::Get() const {
	return g_pEM ? g_pEM->GetEntity(m_nIndex, uid) : nullptr;
}

void ArchiveUid(EntityUid& uid, CMedia& media) {
	i32 value = i32(uid);
	media.Archive(value);
	uid = EntityUid(value);
}

void ArchiveRef(TEntityRef& ref, CMedia& media) {
	media.ArchiveUnsigned(ref.m_nIndex);
	ArchiveUid(ref.uid, media);
}

void ArchiveSignedRef(TEntityRef& ref, CMedia& media) {
	media.Archive(ref.m_nIndex);
	ArchiveUid(ref.uid, media);
}

void ArchiveUidFirst(TEntityRef& ref, CMedia& media) {
	ArchiveUid(ref.uid, media);
	media.ArchiveUnsigned(ref.m_nIndex);
}

void TEntityRef::ArchiveIndexAs(void (CMedia::*archive)(i32&), CMedia& media) {
	// Whoever is gone stays so, though another one may have his index by now: his is saved inverted, which makes it negative.
	i32 index = Get() || IsEmpty() ? m_nIndex : std::min(m_nIndex, ~m_nIndex);
	(media.*archive)(index);
	if (!media.saving) {
		*this = At(index);
		m_nIndex = std::max(m_nIndex, ~m_nIndex);
	}
}

void ArchiveIndex(TEntityRef& ref, CMedia& media) {
	ref.ArchiveIndexAs(&CMedia::Archive, media);
}

void ArchiveUnsignedIndex(TEntityRef& ref, CMedia& media) {
	ref.ArchiveIndexAs(&CMedia::ArchiveUnsigned, media);
}
