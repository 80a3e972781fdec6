// The AI in saved games. Clock and brain come before the entities, so that the AI exists when these are read. The lists
// come after the table of entities, and refer to their members by index.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/ai_defence.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/attack_brain/attack_settings.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/squads/master_pool.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/archive_each_entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/ai_projectile_info.h"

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
			if (g_pAIManager) {
				g_pAIManager->m_bOtherBrain = true;
			}
			gm->Error(1, "AI system: tai file %s CRC does not match CRC in saved file", ai_taibrainfile.Text());
		}
	}
	ArchiveAIDefences(media);
	ArchiveAIOffences(media);
}

// --- Behind the table of entities

// Each object is saved with its number in the list, together with the index of its entity, or of its squad in the pool. A
// missing object and a second one with the same number are skipped.
template <class Object, class GetIndex, class FindObject>
static void ArchiveList(CMedia& media, TIndexList<Object*>& list, GetIndex getIndex, FindObject findObject) {
	i32 count = list.GetCount();
	media.ArchiveUnsigned(count);
	if (media.saving) {
		for (i32 slot : list) {
			i32 index = getIndex(*list[slot]);
			media.ArchiveUnsigned(slot);
			media.ArchiveUnsigned(index);
		}
	} else if (!media.Require(count >= 0 && count <= list.GetCapacity(), "number of objects that take part in the AI")) {
		return;
	}
	for (; !media.saving && count > 0 && !media.failed; count--) {
		i32 slot = -1, index = -1;
		media.ArchiveUnsigned(slot);
		media.ArchiveUnsigned(index);
		Object* object = media.failed ? nullptr : findObject(index);
		if (object && list.TakeAt(slot)) {
			list[slot] = object;
		}
	}
	media.Forget([&list] { list.SortFree(); });
}

template <class Object>
static Object* Tell(Object* object, const char* complaint) {
	if (!object) {
		gm->Error(1, "%s", complaint);
	}
	return object;
}

static CMonster* FindMonster(i32 index) {
	CEntity* entity = g_pEM->GetEntityAt(index);
	CMonster* monster = entity ? entity->GetMonster() : nullptr;
	return Tell(monster && (monster->m_dwType & ET_MONSTER) ? monster : nullptr, "Load AI monster storage fail");
}

static CAIProjectileInfo* FindProjectile(i32 index) {
	CEntity* entity = g_pEM->GetEntityAt(index);
	return Tell(entity ? entity->GetProjectileInfo() : nullptr,
	            entity ? "Load AI projectiles storage fail [entity not projectile]" : "Load AI projectiles storage fail [NULL entity]");
}

static CTAIMaster* FindMaster(i32 index) {
	return Tell(g_MasterPool.GetMaster(index), "Load AI master ptr storage fail");
}

static CEntity* FindItem(i32 index) {
	CEntity* entity = g_pEM->GetEntityAt(index);
	return Tell(entity && (entity->m_dwType & (ET_ITEM | ET_PHYSICITEM)) ? entity : nullptr, "Load AI items storage fail");
}

// A squad that stands twice in the list keeps its first place.
static void ArchiveMasterList(CMedia& media, TIndexList<CTAIMaster*>& list) {
	ArchiveList(
		media, list, [](const CTAIMaster& master) { return master.m_nPoolIndex; }, FindMaster);
	if (media.saving) {
		return;
	}
	for (i32 slot : list) {
		if (list[slot]->m_nActiveIndex == -1) {
			list[slot]->m_nActiveIndex = slot;
		} else {
			list.Release(slot);
		}
	}
}

void CAIManager::ArchiveStorages(CMedia& media) {
	if (!g_pAIManager) {
		return;
	}
	CAIManager& ai = *g_pAIManager;
	if (!media.saving) {
		ai.MeasureWorld();
	}
	media.Forget([&ai] { ai.m_nMonsterCursor = ai.m_nMasterCursor = -1; });
	media.ArchiveUnsigned(ai.m_nMasterWork);
	g_MasterPool.Archive(media);
	ArchiveList(
		media, ai.m_Monsters, [](const CMonster& monster) { return monster.dwNumber; }, FindMonster);
	ArchiveList(
		media, ai.m_Projectiles, [](CAIProjectileInfo& info) { return info.GetEntity()->dwNumber; }, FindProjectile);
	ArchiveMasterList(media, ai.m_Masters);
	ArchiveList(
		media, ai.m_Items, [](const CEntity& item) { return item.dwNumber; }, FindItem);
	ai.m_UBehaviors.Archive(media, g_pLuaScript);
	media.Archive(ai.m_bRelaxMusic);
	media.Archive(ai.m_fRelaxMusicTime);
	media.Archive(ai.m_RelaxMusicName);
}

void CAIManager::ArchiveLater(CMedia& media) {
	media.Mark("AI");
	for (f32& time : g_afPartyGrenadeTime) {
		media.Archive(time);
	}
	media.Archive(g_MasterPool.m_nFirstWaiting);
	ArchiveEachEntity<CMonster>(media, "Minds", ET_MONSTER, [&media](CMonster& creature) {
		if (creature.m_pAttackBrain) {
			creature.m_pAttackBrain->ArchiveLater(media);
		}
		if (creature.m_dwType == ET_ACTOR) {
			static_cast<CActor&>(creature).ArchiveBehaviorsLater(media);
		}
	});
}

void CAIManager::ArchiveOrders(CMedia& media) {
	ArchiveEachEntity<CEntity>(media, "Orders", ET_MONSTER, [&media](CEntity& creature) {
		if (creature.m_dwType == ET_ACTOR) {
			static_cast<CActor&>(creature).ArchiveOrders(media);
		}
	});
}

void CAIManager::ArchiveTimes(CMedia& media) {
	ArchiveEachEntity<CActor>(media, "Times", ET_ACTOR, [&media](CActor& soldier) {
		for (CBehavior* behavior : {soldier.m_pRootBehavior, soldier.m_pPostponedBehavior}) {
			for (; behavior; behavior = behavior->m_pSubBehavior) {
				if (f32* time = behavior->GetTimeToSave()) {
					media.Archive(*time);
				}
			}
		}
	});
}

// --- When all entities are read

void CAIManager::FinishLoading() {
	if (m_bOtherBrain) {
		m_bOtherBrain = false;
		ReleaseMasterHandles();
		RebindMasters();
	}
}
