// The part of an entity that physics knows.
#include "game/creatures/monster.h"
#include "game/objects/breakable.h"
#include "game/objects/custom.h"
#include "game/objects/destructible.h"
#include "game/objects/doors/door.h"
#include "game/objects/items/item.h"
#include "game/physics/joints/physic_joint.h"
#include "game/physics/objects/base/physic.h"

void CEntity::SetPhysicSurface(i32 surfaceWord) {
	m_nSurface = surfaceWord;
	if (CPhysicBase* base = GetPhysicObject()) {
		base->SetSurfaceFromEntity(this);
	}
}

CPhysicBase* CEntity::GetPhysicObject() {
	if (CPhysic* physic = CPhysic::From(this)) {
		return physic;
	}
	return m_dwType == ET_PHYSICJOINT ? static_cast<CPhysicJoint*>(this) : GetContactObject();
}

CPhysicBase* CEntity::GetContactObject() {
	switch (m_dwType) {
	case ET_ACTOR:
	case ET_PLAYER:
	case ET_TECHNICS: return &static_cast<CMonster*>(this)->m_Contact;
	case ET_DOOR:
	case ET_DOOREX: return &static_cast<CDoor*>(this)->m_Contact;
	case ET_BREAKABLE: return &static_cast<CBreakable*>(this)->m_Contact;
	case ET_CUSTOM: return &static_cast<CCustom*>(this)->m_Contact;
	case ET_DESTRUCTIBLE: return &static_cast<CDestructible*>(this)->m_Contact;
	case ET_ITEM: return &static_cast<CItem*>(this)->m_Contact;
	default: return nullptr;
	}
}

void CEntity::LeavePhysics() {
	if (CPhysic* physic = CPhysic::From(this)) {
		physic->LeaveWorld();
	} else if (auto* contact = static_cast<CPhysicGeom*>(GetContactObject())) {
		contact->LeaveWorld();
	}
	if (!(dwFlags & EF_NOT_SOLID)) {
		CPhysic::WakeAround(*GetWorldBoxCached());
	}
}
