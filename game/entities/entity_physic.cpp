// Which part of an entity the physics library knows.
#include "game/creatures/monster.h"
#include "game/physics/world/physic.h"
#include "game/physics/world/physic_joint.h"
#include "game/world/breakable.h"
#include "game/world/custom.h"
#include "game/world/destructible.h"
#include "game/world/door.h"
#include "game/world/item.h"

void CEntity::SetPhysicSurface(i32 surfaceWord) {
	m_nSurface = surfaceWord;
	if (CPhysicBase* base = GetPhysicObject()) {
		base->SetSurfaceFromEntity(this);
	}
}

CPhysicBase* CEntity::GetPhysicObject() {
	if (m_dwType & ET_ODEPHYSIC) {
		return static_cast<CPhysic*>(this);
	}
	return m_dwType == ET_PHYSICJOINT ? static_cast<CPhysicJoint*>(this) : GetContactObject();
}

CPhysicBase* CEntity::GetContactObject() {
	switch (m_dwType) {
	case ET_ACTOR:
	case ET_PLAYER:
	case ET_TECHNICS:
		return &static_cast<CMonster*>(this)->m_Contact;
	case ET_DOOR:
	case ET_DOOREX:
		return &static_cast<CDoor*>(this)->m_Contact;
	case ET_BREAKABLE:
		return &static_cast<CBreakable*>(this)->m_Contact;
	case ET_CUSTOM:
		return &static_cast<CCustom*>(this)->m_Contact;
	case ET_DESTRUCTIBLE:
		return &static_cast<CDestructible*>(this)->m_Contact;
	case ET_ITEM:
		return &static_cast<CItem*>(this)->m_Contact;
	default:
		return nullptr;
	}
}
