#include <doctest/doctest.h>

#include <vector>

#include "game/effects/flame.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/items/item.h"
#include "game/physics/objects/base/physic.h"
#include "game/weapons/projectiles/projectile.h"
#include "tests/support/test_host.h"

TEST_CASE("every type with a class makes an entity of that type") {
	TestGame host;
	CFlame::Initialize();
	for (const EntityTypeInfo& info : ENTITY_TYPES) {
		CAPTURE(info.keyword);
		const bool hasClass = info.type != ET_SPAWNPOSITION && info.type != ET_CONSTRUCTION;
		CEntity* entity = CreateEntity(info.type);
		REQUIRE((entity != nullptr) == hasClass);
		if (!entity)
			continue;
		CHECK(entity->GetEntityType() == info.type);

		// The physics part of an entity leads back to the entity.
		const bool movedByPhysics = info.type & (ET_ODEPHYSIC | ET_PHYSICJOINT);
		CPhysicBase* physic = entity->GetPhysicObject();
		if (movedByPhysics)
			REQUIRE(physic);
		if (physic && physic->m_nKind != POK_NONE)
			CHECK(PhysicUserDataGetEntity(physic) == entity);
		CHECK((entity->GetContactObject() != nullptr) == (physic && !movedByPhysics));
		delete entity;
	}
	CHECK(host.Printed("Invalid entity type = 4096"));
	CHECK(host.Printed("Invalid entity type = 8388608"));

	CHECK(CreateEntity(ET_MONSTER) == nullptr);
	CHECK(host.Printed("Invalid entity type = 2054"));
	CHECK(CreateEntity(0) == nullptr);
	CFlame::ReleaseAll();
}

// Fills the pool of a type, and shows that one place more or less makes the difference.
static void CheckPool(u32 type, size_t capacity) {
	std::vector<CEntity*> entities;
	while (CEntity* entity = CreateEntity(type))
		entities.push_back(entity);
	CHECK(entities.size() == capacity);

	CEntity* freed = entities[capacity / 2];
	delete freed;
	CHECK(CreateEntity(type) == freed);
	CHECK(CreateEntity(type) == nullptr);
	for (CEntity* entity : entities)
		delete entity;
}

TEST_CASE("items, projectiles and flames exist in fixed numbers") {
	TestGame host;
	CheckPool(ET_ITEM, 251);
	CheckPool(ET_PROJECTILE, 32);

	CHECK(CreateEntity(ET_FLAME) == nullptr);
	CFlame::Initialize();
	CheckPool(ET_FLAME, 256);

	CEntity* first = CreateEntity(ET_FLAME);
	CEntity* second = CreateEntity(ET_FLAME);
	std::vector<CEntity*> burning;
	for (CFlame* flame = CFlame::GetNext(nullptr); flame; flame = CFlame::GetNext(flame))
		burning.push_back(flame);
	CHECK(burning.size() == 2);
	delete first;
	delete second;
	CHECK(CFlame::GetNext(nullptr) == nullptr);
	CFlame::ReleaseAll();
}

TEST_CASE("without memory no entity is made") {
	TestGame host;
	host.host.memory.FailAllocation(1);
	CHECK(CreateEntity(ET_TRIGGER) == nullptr);
}
