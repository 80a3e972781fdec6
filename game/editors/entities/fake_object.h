// What stands for an entity while the entity editor is open.
#pragma once

#include "game/entities/entity.h"

class CFakeObject : public CEntity {
public:
	CFakeObject();

	u32 m_dwRealType = ET_INVALID_TYPE;
	i32 m_nEffectId = -1;
	u32 m_dwObjectMask = 0; // activators of a trigger
	i32 m_nTriggerType = -1;
	f32 m_fForce = 0; // of a charge
	f32 m_fDamage = 0;
	bool m_bSelected = false;
	bool m_bCurrent = false;
};
