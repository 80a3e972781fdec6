// The memory for constructions, and the manager that updates them.
#include <cstdlib>
#include <cstring>
#include <initializer_list>
#include <new>

#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/library/world.h"

namespace physics {

namespace {

constexpr i32 POOL_SIZE = 1024;
// Can't be mistaken for a record number or for POOL_SIZE, so the link alone tells whether a record
// is taken.
constexpr i32 IN_USE = -1;

// Records without an owner are chained through their links, which end with POOL_SIZE.
struct dConstructionPool {
	// Raw storage, so that a construction exists only while its record is in use.
	struct Record {
		alignas(dxConstruction) u8 storage[sizeof(dxConstruction)];
		i32 link;

		dxConstruction* Get() { return std::launder(reinterpret_cast<dxConstruction*>(storage)); }
	};

	Record records[POOL_SIZE];
	i32 free;
	i32 used;

	dConstructionPool() { Reset(); }

	// Chains the records 0, 1, 2 and so on up to 1023, whose link is the end mark 1024. No
	// destructors run.
	void Reset() {
		for (i32 i = 0; i < POOL_SIZE; i++)
			records[i].link = i + 1;
		free = 0;
		used = 0;
	}

	// Takes one record out of the free list and makes a construction in it.
	dxConstruction* Take(i32* link) {
		// The argument is the place that names the record, either the start of the chain or
		// another record's link. Overwriting it therefore unchains a record from anywhere in the
		// list.
		const i32 index = *link;
		*link = records[index].link;
		records[index].link = IN_USE;
		used++;
		return new (records[index].storage) dxConstruction(index);
	}

	dxConstruction* TakeNext() { return free == POOL_SIZE ? nullptr : Take(&free); }

	// The record of that number, made when it is free.
	dxConstruction* Claim(i32 index) {
		// A construction and its space are stored under the same number, so whichever is looked up
		// first makes the record and the other finds it.
		if (records[index].link == IN_USE)
			return records[index].Get();
		// A record not in use is always in the chain, so the walk ends. The index must be below
		// POOL_SIZE.
		i32* link = &free;
		while (*link != index)
			link = &records[*link].link;
		return Take(link);
	}

	void Free(dxConstruction* construction) {
		// Read now, because the construction is gone after its destructor. The record goes to the
		// front of the chain and is the next to be reused.
		const i32 index = construction->index;
		construction->~dxConstruction();
		records[index].link = free;
		free = index;
		used--;
	}

	// The links needn't be mended one by one, as Reset builds the whole chain anew.
	void DestroyAll() {
		for (Record& record : records)
			if (record.link == IN_USE)
				record.Get()->~dxConstruction();
		Reset();
	}
};

dConstructionPool g_pool;

} // namespace

dxConstruction* dConstructionPoolTake(dxSpace* parent) {
	dxConstruction* construction = g_pool.TakeNext();
	if (construction && parent)
		dSpaceAdd(parent, &construction->space);
	return construction;
}

void dConstructionPoolFree(dxConstruction* construction) {
	g_pool.Free(construction);
}

void dConstructionPoolForget() {
	// Destructors must not run here, since they would reach into memory that no longer exists.
	g_pool.Reset();
}

dxSerializable* dConstructionForName(const char* storedName) {
	const char* number = std::strchr(storedName, '$');
	if (!number || !number[1])
		return nullptr;
	char* end;
	const long index = std::strtol(number + 1, &end, 10);
	// "dxConstruction$12" gives record 12, while "$1024", "$-1" and "$12x" give null. Claiming
	// makes the construction if the record was free.
	return *end || index < 0 || index >= POOL_SIZE ? nullptr : g_pool.Claim(static_cast<i32>(index));
}

dxSerializable* dSimpleSpaceForName(const char* storedName) {
	if (!std::strchr(storedName, '$'))
		return new dxSimpleSpace(dForLoading{});
	auto* construction = static_cast<dxConstruction*>(dConstructionForName(storedName));
	// The space is a member of the construction, so it is never allocated by itself.
	return construction ? &construction->space : nullptr;
}

dxConstructionManager::~dxConstructionManager() {
	g_pool.DestroyAll();
}

i32 dxConstructionManager::Update() {
	i32 processed = 0;
	// Walks by the address of the link, so a construction can be taken out without knowing the one
	// before it.
	for (dxConstruction** link = &common; *link;) {
		dxConstruction* construction = *link;
		if (construction->IsOver()) {
			*link = construction->next;
			// Comes after the link was read, as the record's next is lost with it. The link isn't
			// advanced, since it already names the following construction.
			dConstructionPoolFree(construction);
			continue;
		}
		if (construction->HasWork()) {
			construction->Processing();
			processed++;
		}
		link = &construction->next;
	}
	// Parts that split off may split again.
	while (dxConstruction* taken = added) {
		// Emptied before the round starts, so that constructions made during it gather in a new
		// list for the next round. The loop ends after a round that adds none.
		added = nullptr;
		dxConstruction** last = &taken;
		for (; *last; last = &(*last)->next) {
			(*last)->Processing();
			processed++;
		}
		*last = common;
		// The inner loop left last at the end of the round's list, to which the older
		// constructions have just been appended.
		common = taken;
	}
	return processed;
}

void dxConstructionManager::Serialize(dxSerializeContext& context) {
	context.Object(common, 2);
	context.Object(added, 2);
}

void dxConstructionManager::LinkLoaded(dxSerializeContext& context) {
	i32 count = 0;
	const dxConstruction* construction = common;
	// Stops after POOL_SIZE steps. A sound list has reached null by then, even a full one, while a
	// circle has not.
	while (construction && count++ < POOL_SIZE)
		construction = construction->next;
	// No update runs while a state is saved.
	if (construction || added)
		context.Error("The list of constructions is broken");
}

i32 dWorldUpdateConstructions(dxWorld* world) {
	return world->construction_manager ? world->construction_manager->Update() : 0;
}

i32 dWorldGetConstructionCount(dxWorld* world) {
	return world->construction_manager ? g_pool.used : 0;
}

void dWorldDestroyConstructions(dxWorld* world) {
	dxConstructionManager* manager = world->construction_manager;
	// Cleared first, so that calls such as dConstructionForgetJoint return early while the manager
	// is being torn down.
	world->construction_manager = nullptr;
	delete manager;
}

// Parts that have broken off are in none of these lists, but Leave has already cleared their joint
// pointers.
void dConstructionForgetJoint(dxWorld* world, const dxJoint* joint) {
	if (!world->construction_manager)
		return;
	for (dxConstruction* first : {world->construction_manager->common, world->construction_manager->added})
		for (dxConstruction* construction = first; construction; construction = construction->next)
			for (const dxConstructionList* list :
			     {&construction->current_list, &construction->update_list, &construction->overloaded_list, &construction->queue})
				for (dxConstructionNode* node = list->head; node; node = node->next)
					node->ForgetJoint(joint);
}

} // namespace physics
