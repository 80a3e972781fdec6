#include "game/ai/behaviours/behavior_registry.h"

#include <cassert>
#include <new>
#include <utility>

#include "engine/game_import.h"
#include "game/ai/behaviours/behavior.h"
#include "game/core/tagged_memory.h"

// The headers of all implemented kinds. A kind without a header here has no class, and can't run.
#include "game/ai/behaviours/attack/alt_stay_attack.h"
#include "game/ai/behaviours/attack/attack_to_position.h"
#include "game/ai/behaviours/attack/contact_attack.h"
#include "game/ai/behaviours/attack/contact_main.h"
#include "game/ai/behaviours/attack/contact_stay_attack.h"
#include "game/ai/behaviours/attack/crazy.h"
#include "game/ai/behaviours/attack/direct_attack.h"
#include "game/ai/behaviours/attack/distance_stay_attack.h"
#include "game/ai/behaviours/attack/flamethrower_main.h"
#include "game/ai/behaviours/attack/kamikadzing.h"
#include "game/ai/behaviours/attack/rush.h"
#include "game/ai/behaviours/attack/simple_attack.h"
#include "game/ai/behaviours/attack/telekinetic_main.h"
#include "game/ai/behaviours/attack/throw_grenade.h"
#include "game/ai/behaviours/calm/check_alarm.h"
#include "game/ai/behaviours/calm/idle.h"
#include "game/ai/behaviours/calm/look_to_mark.h"
#include "game/ai/behaviours/calm/mechanic.h"
#include "game/ai/behaviours/calm/smoking.h"
#include "game/ai/behaviours/calm/stand_still.h"
#include "game/ai/behaviours/companions/follow.h"
#include "game/ai/behaviours/cover/duck_safer.h"
#include "game/ai/behaviours/cover/fire_from_tp.h"
#include "game/ai/behaviours/cover/hide_to_safer.h"
#include "game/ai/behaviours/cover/low_safer.h"
#include "game/ai/behaviours/cover/move_to_safer_exact.h"
#include "game/ai/behaviours/cover/wall_safer.h"
#include "game/ai/behaviours/guns/shooting_from_cover.h"
#include "game/ai/behaviours/guns/stationary_weapon.h"
#include "game/ai/behaviours/guns/window_sniper.h"
#include "game/ai/behaviours/move/activate_light.h"
#include "game/ai/behaviours/move/bypass.h"
#include "game/ai/behaviours/move/camp.h"
#include "game/ai/behaviours/move/climb.h"
#include "game/ai/behaviours/move/find_enemy.h"
#include "game/ai/behaviours/move/find_items.h"
#include "game/ai/behaviours/move/flee_to_friend.h"
#include "game/ai/behaviours/move/move_to_point.h"
#include "game/ai/behaviours/move/move_to_point_exact.h"
#include "game/ai/behaviours/move/retreat.h"
#include "game/ai/behaviours/move/simple_move.h"
#include "game/ai/behaviours/move/skulk.h"
#include "game/ai/behaviours/move/tank_mover.h"
#include "game/ai/behaviours/move/trace_door.h"
#include "game/ai/behaviours/move/traveling.h"
#include "game/ai/behaviours/move/walk_to_cover.h"
#include "game/ai/behaviours/move/withdrawal.h"
#include "game/ai/behaviours/orders/composite.h"
#include "game/ai/behaviours/orders/defence.h"
#include "game/ai/behaviours/orders/hold_position.h"
#include "game/ai/behaviours/orders/offence.h"
#include "game/ai/behaviours/orders/wait_on_position.h"
#include "game/ai/behaviours/reactions/death_shock.h"
#include "game/ai/behaviours/reactions/firing.h"
#include "game/ai/behaviours/reactions/flee_from_projectile.h"
#include "game/ai/behaviours/reactions/pistol_use.h"
#include "game/ai/behaviours/reactions/reloading.h"
#include "game/ai/behaviours/reactions/repair_weapon.h"
#include "game/ai/behaviours/reactions/shell_shock.h"
#include "game/ai/behaviours/scripted/scene.h"
#include "game/ai/behaviours/universal_behavior.h"

// Whose behaviour is being made: constructors take it from here.
static CActor* s_pOwner = nullptr;

static CBehaviorPool s_Pools[BEHAVIOR_TYPE_COUNT];

template <class Kind>
static TBehaviorRow MakeRow(const char* name, i32 type, i32 capacity) {
	TBehaviorRow row = {name, type, capacity, 0, nullptr, &s_Pools[type]};
	if constexpr (requires { sizeof(Kind); }) {
		row.size = sizeof(Kind);
		row.construct = [](void* place) -> CBehavior* { return new (place) Kind; };
	}
	return row;
}

#define BEHAVIOR_CLASS(name, Class, ...) class Class;
FOR_EACH_BEHAVIOR_TYPE(BEHAVIOR_CLASS)
#undef BEHAVIOR_CLASS

#define BEHAVIOR_ROW(name, Class, capacity) MakeRow<Class>(#name, behavior_##name, capacity),
static const TBehaviorRow s_Rows[] = {FOR_EACH_BEHAVIOR_TYPE(BEHAVIOR_ROW)};
#undef BEHAVIOR_ROW

const TBehaviorRow* GetBehaviorRow(i32 type) {
	return type >= 0 && type < BEHAVIOR_TYPE_COUNT ? &s_Rows[type] : nullptr;
}

bool HasBehaviorClass(i32 type) {
	const TBehaviorRow* row = GetBehaviorRow(type);
	return row && row->construct;
}

CActor* GetBehaviorOwner() {
	return s_pOwner;
}

// A behaviour may make others while it is made or read, so the owner before comes back.
CBehavior* CreateBehavior(i32 type, CActor* owner) {
	if (!HasBehaviorClass(type)) {
		return nullptr;
	}
	const TBehaviorRow& row = s_Rows[type];
	i32 slot = -1;
	void* place = row.pool->Alloc(&slot);
	if (!place) {
		gm->Printf("WARNING: Allocate memory for behavior '%s' from temp memory tag", row.name);
		place = TaggedNew(row.size, TAG_BEHAVIOUR_TEMP);
		if (!place) {
			return nullptr;
		}
	}
	CActor* ownerBefore = std::exchange(s_pOwner, owner);
	CBehavior* behavior = row.construct(place);
	s_pOwner = ownerBefore;
	behavior->m_pRow = &row;
	behavior->m_nPoolSlot = slot;
	behavior->FillEventInfo();
	return behavior;
}

void DeleteBehavior(CBehavior* behavior) {
	if (!behavior) {
		return;
	}
	void* place = dynamic_cast<void*>(behavior);
	const i32 slot = behavior->m_nPoolSlot;
	CBehaviorPool* pool = behavior->m_pRow->pool;
	behavior->~CBehavior();
	if (slot == -1) {
		TaggedDelete(place);
	} else {
		pool->Free(slot);
	}
}

void InitBehaviorPools() {
	for (const TBehaviorRow& row : s_Rows) {
		if (row.construct) {
			row.pool->Init(row.capacity, row.size);
		}
	}
}

void ReleaseBehaviorPools() {
	for (CBehaviorPool& pool : s_Pools) {
		pool.Release();
	}
}

size_t GetBehaviorPoolSize() {
	size_t size = 0;
	for (const CBehaviorPool& pool : s_Pools) {
		size += pool.GetReservedSize();
	}
	return size;
}

// --- The pools

static constexpr size_t PLACE_ALIGNMENT = 32; // that of the host's memory

static constexpr size_t AlignPlace(size_t size) {
	return (size + PLACE_ALIGNMENT - 1) / PLACE_ALIGNMENT * PLACE_ALIGNMENT;
}

bool CBehaviorPool::Init(i32 capacity, size_t objectSize) {
	Release();
	m_nPlaceSize = AlignPlace(objectSize);
	const size_t headSize = AlignPlace(sizeof(i32) * size_t(capacity));
	u8* memory = static_cast<u8*>(TaggedNew(headSize + m_nPlaceSize * size_t(capacity), TAG_LEVEL));
	if (!memory) {
		return false;
	}
	m_pNextFree = reinterpret_cast<i32*>(memory);
	m_pPlaces = memory + headSize;
	m_nCapacity = capacity;
	for (i32 slot = 0; slot < capacity; slot++) {
		m_pNextFree[slot] = slot + 1;
	}
	return true;
}

void CBehaviorPool::Release() {
	assert(m_nInUse == 0);
	TaggedDelete(m_pNextFree);
	*this = {};
}

void* CBehaviorPool::Alloc(i32* slot) {
	if (IsFull()) {
		return nullptr;
	}
	*slot = m_nFreeHead;
	m_nFreeHead = std::exchange(m_pNextFree[*slot], -1);
	m_nInUse++;
	return m_pPlaces + m_nPlaceSize * size_t(*slot);
}

void CBehaviorPool::Free(i32 slot) {
	assert(slot >= 0 && slot < m_nCapacity && m_pNextFree[slot] == -1);
	m_pNextFree[slot] = std::exchange(m_nFreeHead, slot);
	m_nInUse--;
}

size_t CBehaviorPool::GetReservedSize() const {
	return size_t(m_nCapacity) * m_nPlaceSize;
}
