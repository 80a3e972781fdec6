#include "game/physics/objects/base/physic_pool.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <utility>
#include <vector>

#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "engine/number_text.h"
#include "engine/resources.h"
#include "engine/text.h"
#include "engine/world.h"
#include "game/core/attach_slots.h"
#include "game/core/bits.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/entities/manager/client_table.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/items/items_table.h"
#include "game/physics/objects/physic_fetish.h"
#include "game/physics/world/physic_cvars.h"
#include "game/weapons/weapon_ids.h"
#include "game/weapons/weapon_manager.h"

CPhysicPool* g_pPhysicPool = nullptr;

CPhysicPool* GetPhysicPool() {
	return g_pPhysicPool;
}

// --- Slots

bool CPhysicPool::SlotTable::Create(i32 newCapacity) {
	Free();
	slots = static_cast<Slot*>(TaggedNew(sizeof(Slot) * size_t(newCapacity), TAG_LEVEL));
	capacity = slots ? newCapacity : 0;
	for (i32 i = 0; i < capacity; i++) {
		slots[i] = {NO_ENTITY, i + 1};
	}
	return slots != nullptr;
}

void CPhysicPool::SlotTable::Free() {
	TaggedDelete(slots);
	*this = {};
}

i32 CPhysicPool::SlotTable::Take() {
	if (freeHead == capacity) {
		return -1;
	}
	const i32 slot = freeHead;
	freeHead = std::exchange(slots[slot].nextFree, IN_USE);
	used++;
	return slot;
}

void CPhysicPool::SlotTable::Give(i32 slot) {
	slots[slot].nextFree = std::exchange(freeHead, slot);
	used--;
}

// --- The types

namespace {

struct FixedType {
	const char* path;
	i32 prealloc;
	i32 size;
	u32 type;
};

constexpr i32 FIRST_FIXED_TYPE = EWI_TOTAL, FIRST_SCRAP_TYPE = 38;
constexpr char WEAPON_FOLDER[] = "models\\mifs\\weapons\\";

constexpr FixedType FIXED_TYPES[] = {
	{"models\\mifs\\weapons\\wpn_grenade_m39_full.mif", 5, 500, ET_PHYSICGRENADE},
	{"models\\mifs\\weapons\\wpn_grenade_stun_full.mif", 5, 500, ET_PHYSICGRENADE},
	{"models\\mifs\\weapons\\wpn_molotov_full.mif", 5, 500, ET_PHYSICGRENADE},
	{"models\\mifs\\physic\\pers\\biggungrenade.mif", 5, 500, ET_PHYSICGRENADE},
	{"models\\mifs\\health\\health_medikit_medium.mif", 5, 500, ET_PHYSICITEM},
	{"models\\mifs\\physic\\pers\\faust1.mif", 1, 50, ET_PHYSICITEM},
	{"models\\mifs\\physic\\pers\\faust.mif", 1, 50, ET_PHYSICITEM},
	{"models\\mifs\\physic\\shared\\storm_piece1.mif", 0, 50, ET_PHYSICFETISH},
	{"models\\mifs\\physic\\shared\\storm_piece2.mif", 0, 50, ET_PHYSICFETISH},
	{"models\\mifs\\physic\\shared\\storm_piece3.mif", 0, 50, ET_PHYSICFETISH},
};
static_assert(i32(FIRST_FIXED_TYPE) == FIRST_GRENADE_POOL);

} // namespace

CPhysicPool::CPhysicPool() {
	AddWeaponTypes();
	AddFixedTypes();
	AddItemTypes();
}

CPhysicPool::~CPhysicPool() {
	for (SlotTable& table : m_Slots) {
		table.Free();
	}
}

i32 CPhysicPool::GetPoolSize(const ConsoleVar& size) {
	return std::clamp(size.Int(), 0, MOST_SLOTS);
}

void CPhysicPool::AddWeaponTypes() {
	for (i32 weapon = 0; weapon < EWI_TOTAL; weapon++) {
		const TWeaponRecord* record = g_pWeaponMgr ? g_pWeaponMgr->GetWeaponRecord(weapon) : nullptr;
		if (record && !record->fullModel.IsEmpty()) {
			PhysicPoolType& row = m_Types[weapon];
			FormatText(row.path, sizeof row.path, "%s%s", WEAPON_FOLDER, record->fullModel.text);
			row.type = ET_PHYSICITEM;
			row.m_nPoolSize = GetPoolSize(game_physic_item_pool_size);
			row.m_nPreallocSize = 2;
		}
	}
}

void CPhysicPool::AddFixedTypes() {
	m_nTypes = FIRST_FIXED_TYPE;
	for (const FixedType& fixed : FIXED_TYPES) {
		PhysicPoolType& row = m_Types[m_nTypes];
		CopyText(row.path, fixed.path);
		row.type = fixed.type;
		row.m_nPoolSize = std::max(fixed.size, GetPoolSize(game_physic_item_pool_size));
		row.m_nPreallocSize = m_nTypes < FIRST_SCRAP_TYPE ? fixed.prealloc : game_physic_scrap_prealloc_size.Int();
		m_nTypes++;
	}
}

void CPhysicPool::AddItemTypes() {
	for (i32 i = 0; g_pItemstableMgr && i < g_pItemstableMgr->GetCount(); i++) {
		const CItemstableEntry* entry = g_pItemstableMgr->GetEntry(i);
		if (m_nTypes == NO_PHYSIC_POOL) {
			gm->Warning(0, "Physic pool type count limit exceed.");
			return;
		}
		IModel* model = gm->pWorld->GetModel(entry->model);
		if (!model) {
			continue;
		}
		if (g_pWeaponMgr) {
			g_pWeaponMgr->PrecacheWeapon(entry->name.text);
		}
		const bool isItem = entry->slotMode == easmItem || entry->slotMode == easmJointedItem;
		const bool isComposite = entry->slotMode == easmComposite || entry->slotMode == easmJointedComposite;
		if ((entry->flags & ITF_WEAPON) || !(isItem || isComposite)) {
			continue;
		}
		PhysicPoolType& row = m_Types[m_nTypes++];
		CopyText(row.path, model->GetName());
		row.model = entry->model;
		row.type = isItem ? ET_PHYSICITEM : ET_PHYSICFETISH;
		row.m_nPoolSize = GetPoolSize(isItem ? game_physic_item_pool_size : game_physic_fetish_pool_size);
		row.m_nPreallocSize = isItem ? 2 : 0;
	}
}

bool CPhysicPool::IsWeaponType(i32 type) {
	return type < EWI_TOTAL && type != EWI_MOLOTOV && type != EWI_GRENADE_M39 && type != EWI_GRENADE_STUN;
}

i32 CPhysicPool::FindType(i32 model, u32 typeMask) {
	const PhysicPoolType* found =
		std::find_if(m_Types, m_Types + m_nTypes, [=](const PhysicPoolType& row) { return row.model == model && (row.type & typeMask); });
	return found == m_Types + m_nTypes ? NO_PHYSIC_POOL : i32(found - m_Types);
}

// --- Making objects ahead

void CPhysicPool::CheckPool(i32 type) {
	if (m_bInitialized || type < 0 || type >= m_nTypes || m_Types[type].m_nPoolSize <= 0) {
		return;
	}
	PhysicPoolType& row = m_Types[type];
	if (row.requested + row.m_nPreallocSize < row.m_nPoolSize) {
		row.requested++;
	} else {
		gm->Warning(0, "CPhysicPool error for pool '%s' ( m_nPoolSize == m_nPreallocSize ), %d %d %d", row.path, row.m_nPoolSize,
		            row.m_nPreallocSize, row.requested);
	}
}

// A new hidden object for a slot that has been taken.
bool CPhysicPool::MakeObject(i32 type, i32 slot) {
	CEntity* entity = g_pEM->Create(m_Types[type].type);
	if (!entity) {
		return false;
	}
	entity->MarkFromMap();
	m_Slots[type].slots[slot].entity = entity->dwNumber;
	CPhysicItemBase* item = static_cast<CPhysicItemBase*>(entity);
	item->m_nPoolType = type;
	item->m_nPoolSlot = slot;
	item->LoadModel(m_Types[type].path);
	return true;
}

void CPhysicPool::AllocateEntities() {
	for (i32 type = 0; type < m_nTypes; type++) {
		PhysicPoolType& row = m_Types[type];
		if (row.m_nPoolSize < row.m_nPreallocSize) {
			gm->Error(2, "CPhysicPool error ( m_nPoolSize < m_nPreallocSize )");
		}
		if (row.m_nPoolSize <= 0 || !m_Slots[type].Create(row.m_nPoolSize)) {
			continue;
		}
		ResName model;
		model.Set(row.path);
		row.model = gm->pCM->RegisterModel(&model);
		i32 last = -1;
		for (i32 i = 0; i < row.m_nPreallocSize; i++) {
			const i32 slot = m_Slots[type].Take();
			if (slot == -1) {
				break;
			}
			last = slot;
			if (!MakeObject(type, slot)) {
				break;
			}
		}
		// Runs backwards, so that the first object is taken first.
		for (i32 slot = last; slot >= 0; slot--) {
			m_Slots[type].Give(slot);
		}
	}
}

// Debris may run short without anybody noticing.
static i32 LimitRequests(const PhysicPoolType& row) {
	i32 requested = row.requested;
	if (row.type & ET_PHYSICFETISH) {
		const f32 factor = game_physic_fetish_prealloc_size_decrease_factor.Float();
		if (requested > game_physic_fetish_prealloc_size_decrease_limit.Int() && factor > 0) {
			requested = FloatToInt(f32(requested) / factor);
		}
		requested = std::min(requested, game_physic_fetish_prealloc_size_max_limit.Int());
	}
	return std::max(requested, 1);
}

void CPhysicPool::Precreate(i32 type) {
	PhysicPoolType& row = m_Types[type];
	SlotTable& table = m_Slots[type];
	row.requested = LimitRequests(row);
	gm->DPrintf("Atempt to precreate %d items of '%s'", row.requested, row.path);
	// All slots stay taken until the end, so that each comes up once.
	std::vector<i32> taken;
	for (i32 made = 0; made < row.requested;) {
		const i32 slot = table.Take();
		if (slot == -1) {
			break;
		}
		taken.push_back(slot);
		if (table.slots[slot].entity != NO_ENTITY) {
			continue;
		}
		if (!MakeObject(type, slot)) {
			gm->DPrintf("Can't precreate item of type '%s'", row.path);
			break;
		}
		made++;
	}
	std::sort(taken.begin(), taken.end());
	for (i32 slot : taken) {
		table.Give(slot);
	}
}

void CPhysicPool::PrintTypes() const {
	gm->DPrintf("Preallocated items");
	for (i32 type = 0; type < m_nTypes; type++) {
		const PhysicPoolType& row = m_Types[type];
		if (row.type) {
			gm->DPrintf("%2d: %4d %4d %4d %4d <%-20s> '%s'", type, m_Slots[type].used, row.m_nPreallocSize, row.requested, row.m_nPoolSize,
			            g_pEM->GetTypeKeyword(row.type), row.path);
		}
	}
}

void CPhysicPool::InitializePools() {
	for (i32 type = 0; type < m_nTypes; type++) {
		const PhysicPoolType& row = m_Types[type];
		if (row.m_nPoolSize < row.m_nPreallocSize + row.requested) {
			gm->Error(2, "CPhysicPool error ( m_nPoolSize < m_nPreallocSize )");
		}
		if (row.requested > 0 && HasPool(type)) {
			Precreate(type);
		}
	}
	PrintTypes();
	m_bInitialized = true;
}

// --- Using them

void CPhysicPool::GiveBack(i32 type, i32 slot) {
	if (HasPool(type) && slot >= 0 && slot < m_Slots[type].capacity && m_Slots[type].slots[slot].nextFree == IN_USE) {
		m_Slots[type].Give(slot);
	}
}

CPhysicItemBase* CPhysicPool::FindObject(i32 type, i32 slot) const {
	CEntity* entity = g_pEM->GetEntityAt(m_Slots[type].slots[slot].entity);
	if (!entity || entity->m_dwType != m_Types[type].type || (entity->m_dwState & ESB_DELETED)) {
		return nullptr;
	}
	CPhysicItemBase* item = static_cast<CPhysicItemBase*>(entity);
	return item->m_nPoolType == type && item->m_nPoolSlot == slot ? item : nullptr;
}

struct Viewer {
	CEntity* player = nullptr;
	f32 distance = std::numeric_limits<f32>::max(); // 0 when he has the thing before him, and that counts
};

// The player who would miss it most.
static Viewer FindViewer(const CEntity& item, bool countsView) {
	Viewer best;
	for (CEntity* player : g_pEM->m_pClients->GetPlayers()) {
		const QVec3 way = item.origin - player->origin;
		QVec3 forward;
		player->GetForward(forward);
		const f32 distance = countsView && Dot(forward, way) >= 0 ? 0 : VectorLength(way);
		if (distance < best.distance) {
			best = {player, distance};
		}
	}
	return best;
}

// The weapons of the fallen would pile up in a long fight until no entity finds a place in the level. Once many lie about,
// the one that players miss least makes room for the next, by the same measures as for debris.
void CPhysicPool::ClearWeaponAway(i32 type) {
	const SlotTable& table = m_Slots[type];
	const auto isFilled = [&](const ConsoleVar& share) { return f32(table.used) > f32(table.capacity) * share.Float(); };
	if (!IsWeaponType(type) || !isFilled(game_physic_fetish_clean_factor)) {
		return;
	}
	const bool countsView = !isFilled(game_physic_fetish_overload_factor);
	CPhysicItemBase* farthest = nullptr;
	f32 distance = game_physic_fetish_min_distance.Float();
	for (i32 slot = 0; slot < table.capacity; slot++) {
		CPhysicItemBase* item = table.slots[slot].nextFree == IN_USE ? FindObject(type, slot) : nullptr;
		// What a script has placed or named may be needed.
		if (!item || item->IsRemoved() || item->m_pStorm || item->m_pszName || (item->m_dwState & ESB_FROM_SCRIPT)) {
			continue;
		}
		if (const f32 itsDistance = FindViewer(*item, countsView).distance; itsDistance > distance) {
			farthest = item;
			distance = itsDistance;
		}
	}
	if (farthest) {
		farthest->Destroy();
	}
}

CPhysic* CPhysicPool::GetInstance(i32 type) {
	if (!HasPool(type)) {
		return nullptr;
	}
	ClearWeaponAway(type);
	const i32 slot = m_Slots[type].Take();
	if (slot == -1) {
		return nullptr;
	}
	CPhysic* object = FindObject(type, slot);
	if (!object) {
		// Never made, or somebody has taken it out of the level.
		m_Slots[type].slots[slot].entity = NO_ENTITY;
		if (m_bInitialized && g_developer) {
			gm->Printf("Create new preallocated instance of '%s'", m_Types[type].path);
		}
		if (MakeObject(type, slot)) {
			object = FindObject(type, slot);
		}
	}
	if (!object) {
		m_Slots[type].Give(slot);
	}
	return object;
}

// Each frame visits some of the debris, in turn. Without players it stays.
void CPhysicPool::Update() {
	CEntity* const first = g_pEM->m_pTypeHead[LowestSetBit(ET_PHYSICFETISH)];
	CEntity* const start = g_pEM->GetEntityOfType(m_Cursor, ET_PHYSICFETISH);
	CEntity* cursor = start;
	i32 left = game_physic_fetish_update_per_frame.Int();
	bool hasVisited = false;
	while (left > 0 && first) {
		cursor = cursor ? cursor->m_pTypeNext : first;
		if (hasVisited && cursor == start) {
			break;
		}
		if (!cursor) {
			continue;
		}
		CPhysicFetish* fetish = static_cast<CPhysicFetish*>(cursor);
		const i32 type = fetish->m_nPoolType;
		if (HasPool(type)) {
			const f32 size = f32(m_Types[type].m_nPreallocSize + m_Types[type].requested);
			const i32 used = m_Slots[type].used;
			const bool overloaded = used > FloatToInt(size * game_physic_fetish_overload_factor.Float());
			CEntity* player = FindViewer(*fetish, !overloaded).player;
			if (player && used > FloatToInt(size * game_physic_fetish_clean_factor.Float())) {
				fetish->PoolUpdate(player, overloaded);
			}
		}
		hasVisited = true;
		left--;
	}
	m_Cursor = cursor ? cursor->GetRef() : TEntityRef();
}
