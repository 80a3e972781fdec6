// Connects the triggers and joints of a level with the entities that use them.
#include <unordered_map>

#include "engine/game_import.h"
#include "engine/model.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

void CEntityManager::AddTriggerPair(i32 user, i32 trigger, i32 kind) {
	if (m_nTriggerPairs == i32(std::size(m_TriggerPairs))) {
		gm->Error(1, "Error: trigger buffer overrun (entity %d)", user);
		return;
	}
	m_TriggerPairs[m_nTriggerPairs++] = {user, trigger, kind};
}

// Finds the first entity of each model.
static std::unordered_map<i32, CEntity*> MapModels(const CEntityManager& em) {
	std::unordered_map<i32, CEntity*> owners;
	for (CEntity* entity : em.m_Entities) {
		owners.try_emplace(entity->GetModelId(), entity);
	}
	return owners;
}

void LinkTriggers() {
	CEntityManager& em = *g_pEM;
	const auto owners = MapModels(em);
	for (i32 i = 0; i < em.m_nTriggerPairs; i++) {
		TTriggerPair& pair = em.m_TriggerPairs[i];
		const auto owner = owners.find(i32(u32(pair.trigger) + u32(LEVEL_MODEL_BIT)));
		if (owner == owners.end()) {
			gm->Warning(0x10, "Trigger or joint with model %d not found", pair.trigger);
			continue;
		}
		CEntity* trigger = owner->second;
		pair.trigger = trigger->dwNumber;
		trigger->Send(MakeEvent(ET_AddToTriggerList, pair.entity, pair.kind));
	}
}
