#include "game/objects/visitors.h"

#include "game/core/events/event.h"
#include "game/entities/entity.h"
#include "game/entities/entity_list.h"
#include "game/entities/manager/entity_manager.h"

static bool IsPlayerOrCrewed(const TEntityRef& ref) {
	const CEntity* entity = ref.Get();
	return entity && (entity->m_dwType == ET_PLAYER || (entity->m_dwType == ET_TECHNICS && entity->m_dwState & ESB_CREWED));
}

bool CVisitedArea::HasPlayerActivator() const {
	return std::any_of(m_aActivators.begin(), m_aActivators.end(), IsPlayerOrCrewed);
}

TEntityRef CVisitedArea::GetListed(const CEntity& entity) {
	return TEntityRef(g_pEM->GetEntityAt(entity.dwNumber));
}

CEntity* CVisitedArea::FindActivatorOfType(u32 typeMask) const {
	for (const TEntityRef& ref : m_aActivators) {
		CEntity* entity = ref.Get();
		if (entity && (entity->m_dwType & typeMask)) {
			return entity;
		}
	}
	return nullptr;
}

void CVisitedArea::ReviewOne(const CEvent& event, const BBox& area) {
	CEntity* entity = g_pEM->GetEntityAt(event.args.GetInt(0));
	if (!entity || !Counts(*entity) || !entity->IsPresentIn(area)) {
		RemoveOne(event);
	} else if (!(entity->dwFlags & EF_HIDDEN)) {
		OnAppear(*entity);
	}
}

// Looks for the index, because the entity may no longer exist.
void CVisitedArea::RemoveOne(const CEvent& event) {
	const i32 index = event.args.GetInt(0);
	const TEntityRef* end = m_aActivators.end();
	const TEntityRef* who = std::find_if(m_aActivators.begin(), end, [index](const TEntityRef& ref) { return ref.IsAt(index); });
	if (who != end) {
		OnGone(TEntityRef(*who)); // a copy, because the list changes
	}
}

void CVisitedArea::ForgetAbsent(const BBox& area) {
	const auto before = m_aActivators;
	for (const TEntityRef& ref : before) {
		if (CEntity* entity = ref.Get(); !entity || !entity->IsPresentIn(area)) {
			OnGone(ref);
		}
	}
}

void FindPresent(const BBox& area, u32 typeMask, TEntityList& found) {
	g_pEM->GetEntitiesInBox(AddPlayerReach(area), typeMask, EF_HIDDEN, &found);
	const auto isAbsent = [&area](CEntity* entity) { return !entity->IsPresentIn(area); };
	found.count = i32(std::remove_if(found.entities, found.entities + found.count, isAbsent) - found.entities);
}
