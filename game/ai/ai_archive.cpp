// The AI in saved games. Clock and brain stand before the entities, so that the AI exists when they are read. The lists
// stand behind the table of entities, and name who is in them by his place there.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/ai/ai_cvars.h"
#include "game/ai/ai_manager.h"
#include "game/ai/ai_projectile_info.h"
#include "game/ai/ai_timer.h"
#include "game/ai/behaviours/ai_defence.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"

// --- Before the entities

static void ArchiveNodes(CMedia& media) {
	for (CNodeStorage* nodes : {g_pGroundNodes, g_pFlyNodes}) {
		if (!nodes) {
			continue;
		}
		if (!media.saving) {
			nodes->LoadLevelGraph();
		}
		nodes->Archive(media);
	}
}

// 0 stands for a level without AI, also after loading: a save has the lists of the AI or not.
static u32 GetBrainMark() {
	static constexpr u32 WITHOUT_BRAIN = 1;
	return !g_pAIManager ? 0 : std::max(g_pAIManager->m_Brain.m_dwBrainCRC, WITHOUT_BRAIN);
}

void CAIManager::LoadFromSave(CMedia& media) {
	ArchiveNodes(media);
	ArchiveAITimer(media);
	u32 mark = GetBrainMark();
	media.ArchiveSigned(mark);
	if (media.failed) {
		return;
	}
	if (!media.saving) {
		MakeAI(mark != 0, true);
		if (GetBrainMark() != mark) {
			gm->Error(1, "AI system: tai file %s CRC does not match CRC in saved file", ai_taibrainfile.Text());
		}
	}
	ArchiveAIDefences(media);
	ArchiveAIOffences(media);
}

// --- Behind the table of entities

// Each object is saved with its number in the list and its entity's. What the entity no longer is, or a second one with
// that number, is left out.
template <class Object, class GetEntityIndex, class FindObject>
static void ArchiveList(CMedia& media, TIndexList<Object*>& list, GetEntityIndex getEntityIndex, FindObject findObject) {
	i32 count = list.GetCount();
	media.ArchiveUnsigned(count);
	if (media.saving) {
		for (i32 slot : list) {
			i32 entity = getEntityIndex(*list[slot]);
			media.ArchiveUnsigned(slot);
			media.ArchiveUnsigned(entity);
		}
		return;
	}
	if (!media.Require(count >= 0 && count <= list.GetCapacity(), "number of objects that take part in the AI")) {
		return;
	}
	for (; count > 0 && !media.failed; count--) {
		i32 slot = -1, entity = NO_ENTITY;
		media.ArchiveUnsigned(slot);
		media.ArchiveUnsigned(entity);
		Object* object = media.failed ? nullptr : findObject(g_pEM->GetEntityAt(entity));
		if (object && list.TakeAt(slot)) {
			list[slot] = object;
		}
	}
	list.SortFree();
}

template <class Object>
static Object* Tell(Object* object, const char* complaint) {
	if (!object) {
		gm->Error(1, "%s", complaint);
	}
	return object;
}

static CMonster* FindMonster(CEntity* entity) {
	CMonster* monster = entity ? entity->GetMonster() : nullptr;
	return Tell(monster && (monster->m_dwType & ET_MONSTER) ? monster : nullptr, "Load AI monster storage fail");
}

static CAIProjectileInfo* FindProjectile(CEntity* entity) {
	return Tell(entity ? entity->GetProjectileInfo() : nullptr,
	            entity ? "Load AI projectiles storage fail [entity not projectile]"
	                   : "Load AI projectiles storage fail [NULL entity]");
}

static CEntity* FindItem(CEntity* entity) {
	return Tell(entity && (entity->m_dwType & (ET_ITEM | ET_PHYSICITEM)) ? entity : nullptr, "Load AI items storage fail");
}

void CAIManager::ArchiveStorages(CMedia& media) {
	static constexpr f32 SETTLING = 0.5f; // seconds
	if (!g_pAIManager) {
		return;
	}
	CAIManager& ai = *g_pAIManager;
	if (!media.saving) {
		ai.MeasureWorld();
		ai.m_fLoadSettleTime = g_fAITime + SETTLING;
	}
	media.ArchiveUnsigned(ai.m_nMasterWork);
	ArchiveList(
		media, ai.m_Monsters, [](const CMonster& monster) { return monster.dwNumber; }, FindMonster);
	ArchiveList(
		media, ai.m_Projectiles, [](CAIProjectileInfo& info) { return info.GetEntity()->dwNumber; }, FindProjectile);
	ArchiveList(
		media, ai.m_Items, [](const CEntity& item) { return item.dwNumber; }, FindItem);
	ai.m_UBehaviors.Archive(media, g_pLuaScript);
	media.Archive(ai.m_bRelaxMusic);
	media.Archive(ai.m_fRelaxMusicTime);
	media.Archive(ai.m_RelaxMusicName);
}
