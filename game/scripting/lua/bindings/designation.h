// The ways in which scripts name an entity to a function.
#pragma once

#include "engine/types.h"

class CActor;
class CEntity;
class CLuaStack;
class CPlayer;

// Takes an index, a name or an object; null when the argument names no entity.
CEntity* GetDesignatedEntity(const CLuaStack& stack, i32 index);
// Null when the index isn't an actor's.
CActor* GetActor(i32 index);
// The first client's, if he has one.
CPlayer* GetPlayer();
