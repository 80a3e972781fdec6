// What several facts read about a squad's places and neighbours. What is old is looked at anew first.
#pragma once

#include "game/ai/squads/tai_master.h"

const TGroupCenter& GetFriendCenter(CTAIMaster& master);
const TGroupCenter& GetEnemyCenter(CTAIMaster& master);

// What the nodes around somebody offer.
const TNodeStats& GetFriendNodes(CTAIMaster& master, i32 slot);
const TNodeStats& GetEnemyNodes(CTAIMaster& master, i32 slot);
const TNodeStats& GetGroupNodes(CTAIMaster& master); // around the friends' centre

// Whether the squad is in a step of its template that has the bit of TAITemplateStep::Involvement.
bool IsInvolved(const CTAIMaster& master, u32 involvement);
