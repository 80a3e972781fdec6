// The surroundings of a squad, which several facts use. Old values are updated first.
#pragma once

#include "game/ai/squads/tai_master.h"

const TGroupCenter& GetFriendCenter(CTAIMaster& master);
const TGroupCenter& GetEnemyCenter(CTAIMaster& master);

// The nodes around a friend.
const TNodeStats& GetFriendNodes(CTAIMaster& master, i32 slot);
const TNodeStats& GetEnemyNodes(CTAIMaster& master, i32 slot);
const TNodeStats& GetGroupNodes(CTAIMaster& master); // around the friends' centre

// Whether the squad is in a step of its template that has the bit of TAITemplateStep::Involvement.
bool IsInvolved(const CTAIMaster& master, u32 involvement);
