// How scripts name an entity to a function.
#pragma once

#include "engine/types.h"

class CActor;
class CEntity;
class CLuaStack;
class CPlayer;

// By its index, its name, or as an object; null when the argument stands for none.
CEntity* GetDesignatedEntity(const CLuaStack& stack, i32 index);
// Null for an index that names no actor.
CActor* GetActor(i32 index);
// The first client's, if he has one.
CPlayer* GetPlayer();
