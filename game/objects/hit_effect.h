// The effect that is shown where objects of a level are hit.
#pragma once

#include "engine/types.h"
#include "game/core/moment.h"

class CEntity;
class CScript;

// Reads it from the setting "hit_effect_id". An unknown name is reported together with the object's name.
void ReadHitEffect(CEntity& entity, CScript& settings, i32& effect, const char* message);
// Shows it at the point, or at the entity's origin for the zero vector; at most every 250 ms.
void CastHitEffect(CEntity& entity, i32 effect, TMoment& lastTime, const QVec3& point, const QVec3& direction);
