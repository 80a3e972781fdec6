#include "game/ai/ai_manager.h"

#include <algorithm>
#include <cfloat>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "game/ai/behaviours/ai_defence.h"
#include "game/ai/behaviours/behavior_registry.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/squads/master_pool.h"
#include "game/ai/squads/tai_master.h"
#include "game/ai/tai_debugger.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/ai_item_info.h"
#include "game/weapons/ai_projectile_info.h"

CAIManager* g_pAIManager = nullptr;

static constexpr i32 MAX_PROJECTILES = 128;
static constexpr i32 MAX_ITEMS = 256;

static i32 GetPathCapacity() {
	static constexpr i32 USUAL = 128;
	static constexpr i32 MOST = 16384; // without memory for them, nobody could walk
	return ai_pathcache.Int() > 0 ? std::min(ai_pathcache.Int(), MOST) : USUAL;
}

CAIManager::CAIManager()
	: m_Monsters(GetAICapacity(), TAG_LEVEL), m_Masters(GetAICapacity(), TAG_LEVEL), m_Projectiles(MAX_PROJECTILES, TAG_LEVEL),
	  m_Items(MAX_ITEMS, TAG_LEVEL), m_WorldBounds{{-FLT_MAX, -FLT_MAX, -FLT_MAX}, {FLT_MAX, FLT_MAX, FLT_MAX}} {
	InitPathCache(GetPathCapacity());
	g_MasterPool.Create(GetAICapacity());
	LoadDifficulty(m_Difficulty);
}

CAIManager::~CAIManager() {
	ReleaseBehaviorPools();
	g_MasterPool.Destroy();
	m_Brain.Release();
	DeleteObject(g_pTAIDebugger);
	FreePathCache();
}

i32 CAIManager::GetMemoryUsage() const {
	static constexpr i32 ENTRY_SIZE = 16, PATH_SIZE = 44, FIXED_SIZE = 3264;
	return ENTRY_SIZE * (m_Monsters.GetCapacity() + m_Projectiles.GetCapacity() + m_Masters.GetCapacity()) + g_MasterPool.GetTotalBytes() +
	       PATH_SIZE * GetPathCapacity() + FIXED_SIZE + i32(GetBehaviorPoolSize());
}

// --- Who takes part

// The object's number in the list, or -1 when the list is full.
template <class Object>
static i32 Enter(TIndexList<Object*>& list, Object* object) {
	const i32 slot = list.Take();
	if (slot != -1) {
		list[slot] = object;
	}
	return slot;
}

// Clears the number. False when the object wasn't in the list. A cursor that stands at it moves on.
template <class Object>
static bool Leave(TIndexList<Object*>& list, i32& number, i32* cursor = nullptr) {
	const i32 slot = std::exchange(number, -1);
	if (!list.IsUsed(slot)) {
		return false;
	}
	if (cursor && *cursor == slot) {
		*cursor = list.GetNext(slot);
	}
	list.Release(slot);
	return true;
}

void CAIManager::RegisterMonster(CMonster* monster) {
	monster->m_nAIIndex = Enter(m_Monsters, monster);
}

void CAIManager::UnregisterMonster(CMonster* monster) {
	if (Leave(m_Monsters, monster->m_nAIIndex, &m_nMonsterCursor)) {
		for (i32 slot : m_Masters) {
			m_Masters[slot]->OnMonsterUnregistered(monster);
		}
	}
}

void CAIManager::RegisterMaster(CTAIMaster* master) {
	master->m_nActiveIndex = Enter(m_Masters, master);
	master->WakeFriends();
}

void CAIManager::UnregisterMaster(CTAIMaster* master) {
	Leave(m_Masters, master->m_nActiveIndex, &m_nMasterCursor);
}

void CAIManager::RegisterProjectile(CAIProjectileInfo* projectile) {
	projectile->m_nAIIndex = Enter(m_Projectiles, projectile);
}

void CAIManager::UnregisterProjectile(CAIProjectileInfo* projectile) {
	Leave(m_Projectiles, projectile->m_nAIIndex);
}

i32 CAIManager::RegisterItem(CEntity* item) {
	const CAIItemInfo* info = item->GetItemInfo();
	const bool isPowerup = info && info->m_nItemType == AIT_POWERUP;
	if (!info || info->m_nItemType == AIT_SPECIAL || info->m_nItemType == AIT_MARKER ||
	    (isPowerup && (info->m_nSubType == PUT_FLY || info->m_nSubType == PUT_SPEED_BOOST))) {
		return -1;
	}
	return Enter(m_Items, item);
}

void CAIManager::UnregisterItem(CEntity* item) {
	if (CAIItemInfo* info = item->GetItemInfo()) {
		Leave(m_Items, info->m_nAIIndex);
	}
}

// --- Events

// Only creatures in the entity table get events, because a ragdoll may have replaced a dead one.
static bool CanReceive(const CMonster& monster) {
	return g_pEM->GetEntityAt(monster.dwNumber) == &monster;
}

// The event pool is small, and when it is empty hits are lost. So nobody gets events that he would certainly ignore.
static bool PostCopy(CMonster& monster, const CEvent& event) {
	if (monster.IgnoresEvent(event)) {
		return true;
	}
	EventPtr copy = event.Clone();
	if (!copy) {
		return false;
	}
	monster.Post(std::move(copy));
	return true;
}

template <class Accept>
static void Broadcast(const TIndexList<CMonster*>& monsters, const EventPtr& event, u32 typeMask, Accept accept) {
	for (i32 slot : monsters) {
		CMonster& monster = *monsters[slot];
		const bool isMeant = !monster.IsDead() && (monster.m_dwType & typeMask) && CanReceive(monster) && accept(monster);
		if (!event || (isMeant && !PostCopy(monster, *event))) {
			return;
		}
	}
}

void CAIManager::BroadcastEvent(EventPtr event, u32 typeMask) {
	Broadcast(m_Monsters, event, typeMask, [](const CMonster&) { return true; });
}

void CAIManager::BroadcastEventToFriends(EventPtr event, u32 typeMask, const CMonster& sender) {
	Broadcast(m_Monsters, event, typeMask, [&](const CMonster& monster) {
		return monster.m_nUID != sender.m_nUID && IsFriendParty(i32(monster.m_nParty), i32(sender.m_nParty));
	});
}

void CAIManager::SendEventToProjectiles(EventPtr event, i32 kind) {
	for (i32 slot : m_Projectiles) {
		if (m_Projectiles[slot]->m_nKind != kind) {
			continue;
		}
		EventPtr copy = event ? event->Clone() : nullptr;
		if (!copy) {
			return;
		}
		m_Projectiles[slot]->GetEntity()->Post(std::move(copy));
	}
}

// --- Questions

i32 CAIManager::CountProjectiles(i32 kind) const {
	i32 count = 0;
	for (i32 slot : m_Projectiles) {
		count += m_Projectiles[slot]->m_nKind == kind && !m_Projectiles[slot]->GetEntity()->IsDead();
	}
	return count;
}

CMonster* CAIManager::FindMonsterNear(const CMonster* const* exclude, i32 count, const QVec3& position, f32 radius) const {
	for (i32 slot : m_Monsters) {
		CMonster* monster = m_Monsters[slot];
		const QVec3 offset = Horizontal(monster->origin - position);
		if (VectorLengthSquared(offset) <= radius * radius && std::find(exclude, exclude + count, monster) == exclude + count) {
			return monster;
		}
	}
	return nullptr;
}

void CAIManager::SignalAllMasters(u32 bits) {
	for (i32 slot : m_Masters) {
		m_Masters[slot]->SignalAllRoles(bits);
	}
}

// --- Behaviours of level scripts

void CAIManager::RegisterUBehaviorDesc(const CLuaValue& table, const char* name, const char* baseName) {
	if (g_pLuaScript) {
		m_UBehaviors.Register(*g_pLuaScript, table, name, baseName);
	}
}

void CAIManager::ArchiveUBehaviorRef(CMedia& media, const CLuaSMDesc*& desc) const {
	media.Mark("UBCache");
	i32 index = desc ? m_UBehaviors.FindIndex(desc->m_Name.text) : -1;
	media.ArchiveUnsigned(index);
	if (!media.saving) {
		desc = media.failed ? nullptr : m_UBehaviors.Get(index);
	}
}

// --- Presentation

void CAIManager::Render() {
	for (i32 slot : m_Monsters) {
		m_Monsters[slot]->DrawAIDebug();
	}
	if (ai_drawdefenceinfo) {
		DrawAIDefences();
	}
}

void CAIManager::LoadDebugMarkers() {
	struct Marker {
		i32 CAIManager::*texture;
		const char* name;
	};
	static constexpr Marker MARKERS[] = {{&CAIManager::m_hMarkerAlarm, "textures\\system\\alarm"},
	                                     {&CAIManager::m_hMarkerQuestion, "textures\\system\\question"},
	                                     {&CAIManager::m_hMarkerCurActor, "textures\\system\\curactor"},
	                                     {&CAIManager::m_hMarkerMemory, "textures\\system\\memory"},
	                                     {&CAIManager::m_hMarkerSafer, "textures\\system\\safer"},
	                                     {&CAIManager::m_hMarkerMasterActor, "textures\\system\\masteractor"},
	                                     {&CAIManager::m_hMarkerGroupCenter, "textures\\system\\groupcenter"},
	                                     {&CAIManager::m_hMarkerCurEnemy, "textures\\system\\curenemy"},
	                                     {&CAIManager::m_hMarkerNull, "textures\\system\\ai_null"},
	                                     {&CAIManager::m_hMarkerMoveGoal, "textures\\system\\movegoal"}};
	for (const Marker& marker : MARKERS) {
		if (gm->pRender) {
			this->*marker.texture = gm->pRender->LoadTexture(marker.name);
		}
	}
}

void CAIManager::SetRelaxMusic(bool on, const char* name, f32 delay) {
	if (on && name) {
		m_bRelaxMusic = true;
		m_fRelaxMusicTime = g_fAITime + delay;
		m_RelaxMusicName.Set(name);
	} else if (m_bRelaxMusic) {
		m_bRelaxMusic = false;
		g_pEM->EndTrackOnClient();
	}
}
