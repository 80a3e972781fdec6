// Decides when and how a creature of the AI attacks.
#pragma once

#include "engine/types.h"

enum AttackBrainFlags : u32 {
	ABF_AIM_VALID = 0x80 // there is a point to aim at in this frame
};

class CAttackBrain {
public:
	QVec3 m_vAimPoint;
	u32 m_dwFlags = 0;
};
