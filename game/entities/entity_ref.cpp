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
	return g_pEM ? g_pEM->GetEntity(*this) : nullptr;
}

void ArchiveUid(EntityUid& uid, CMedia& media) {
	i32 value = i32(uid);
	media.Archive(value);
	uid = EntityUid(value);
}

void ArchiveRef(TEntityRef& ref, CMedia& media) {
	media.ArchiveUnsigned(ref.index);
	ArchiveUid(ref.uid, media);
}

static void ArchiveIndexAs(void (CMedia::*archive)(i32&), TEntityRef& ref, CMedia& media) {
	// Whoever is gone stays so, though another one may have his index by now: his is saved inverted, which makes it negative.
	i32 index = ref.Get() || ref.IsEmpty() ? ref.index : std::min(ref.index, ~ref.index);
	(media.*archive)(index);
	if (!media.saving) {
		ref = TEntityRef::At(index);
		ref.index = std::max(ref.index, ~ref.index);
	}
}

void ArchiveIndex(TEntityRef& ref, CMedia& media) {
	ArchiveIndexAs(&CMedia::Archive, ref, media);
}

void ArchiveUnsignedIndex(TEntityRef& ref, CMedia& media) {
	ArchiveIndexAs(&CMedia::ArchiveUnsigned, ref, media);
}
