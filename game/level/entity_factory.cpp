// Makes entities of every type.
#include "engine/game_import.h"
#include "game/ai/actor/actor.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/player/player.h"
#include "game/creatures/scripted_actor.h"
#include "game/creatures/vehicles/technics.h"
#include "game/editors/entities/fake_object.h"
#include "game/effects/flame.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/anim_object.h"
#include "game/objects/breakable.h"
#include "game/objects/custom.h"
#include "game/objects/destructible.h"
#include "game/objects/director.h"
#include "game/objects/doors/door.h"
#include "game/objects/doors/door_ex.h"
#include "game/objects/dummy.h"
#include "game/objects/items/item.h"
#include "game/objects/piro_patron.h"
#include "game/objects/sound.h"
#include "game/objects/switch.h"
#include "game/objects/triggers/trigger.h"
#include "game/physics/joints/physic_joint.h"
#include "game/physics/objects/composite_physic.h"
#include "game/physics/objects/physic_bullet.h"
#include "game/physics/objects/physic_fetish.h"
#include "game/physics/objects/physic_grenade.h"
#include "game/physics/objects/physic_item.h"
#include "game/physics/objects/simple_physic.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/weapons/projectiles/projectile.h"

void* CEntity::operator new(size_t size) noexcept {
	return TaggedNew(size, TAG_LEVEL);
}

void CEntity::operator delete(void* memory) {
	TaggedDelete(memory);
}

template <class Entity>
static CEntity* Make() {
	return new Entity;
}

struct EntityClass {
	u32 type;
	CEntity* (*make)();
};

// Spawn positions and constructions have a type, but no entity.
static constexpr EntityClass ENTITY_CLASSES[] = {
	{ET_TRIGGER, Make<CTrigger>},
	{ET_ACTOR, Make<CActor>},
	{ET_PLAYER, Make<CPlayer>},
	{ET_ITEM, Make<CItem>},
	{ET_BULLET, Make<CPhysicBullet>},
	{ET_DOOR, Make<CDoor>},
	{ET_PROJECTILE, Make<CProjectile>},
	{ET_SWITCH, Make<CSwitch>},
	{ET_DIRECTOR, Make<CDirector>},
	{ET_SOUND, Make<CSound>},
	{ET_PHYSICFETISH, Make<CPhysicFetish>},
	{ET_TECHNICS, Make<CTechnics>},
	{ET_FAKE_TYPE, Make<CFakeObject>},
	{ET_BREAKABLE, Make<CBreakable>},
	{ET_CUSTOM, Make<CCustom>},
	{ET_PHYSICITEM, Make<CPhysicItem>},
	{ET_DESTRUCTIBLE, Make<CDestructible>},
	{ET_SIMPLEPHYSIC, Make<CSimplePhysic>},
	{ET_COMPOSITEPHYSIC, Make<CCompositePhysic>},
	{ET_FLAME, Make<CFlame>},
	{ET_RAGDOLL, Make<CRagdollPhysic>},
	{ET_DUMMY, Make<CDummy>},
	{ET_DOOREX, Make<CDoorEx>},
	{ET_PIROPATRON, Make<CPiroPatron>},
	{ET_PHYSICJOINT, Make<CPhysicJoint>},
	{ET_SCRIPTEDACTOR, Make<CScriptedActor>},
	{ET_ANIMOBJECT, Make<CAnimObject>},
	{ET_PHYSICGRENADE, Make<CPhysicGrenade>},
};

CEntity* CreateEntity(u32 type) {
	for (const EntityClass& entityClass : ENTITY_CLASSES) {
		if (entityClass.type == type) {
			return entityClass.make();
		}
	}
	gm->Error(0, "Invalid entity type = %d", i32(type));
	return nullptr;
}
