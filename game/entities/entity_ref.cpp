#include "game/entities/entity_ref.h"

#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

TEntityRef::TEntityRef(const CEntity* entity) {
	if (entity) {
		*this = entity->GetRef();
	}
}

CEntity* TEntityRef::Get() const {
	return g_pEM ? g_pEM->GetEntity(*this) : nullptr;
}
