#include "game/physics/objects/physic_item.h"

CPhysicItem::CPhysicItem() {
	m_dwType = ET_PHYSICITEM;
}
