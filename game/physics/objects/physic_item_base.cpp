#include "game/physics/objects/physic_item_base.h"

CPhysicItemBase::CPhysicItemBase() {}
