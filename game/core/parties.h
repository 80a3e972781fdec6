// The parties of creatures, which decide who is whose enemy.
#pragma once

#include "engine/named_value.h"

enum EAIParty : i32 { EAP_UNKNOWN, EAP_NEUTRAL, EAP_PLAYER, EAP_REBEL, EAP_NAZI, EAP_CRAZY, EAP_CIVILIAN, EAP_COUNT };

inline constexpr const char* PARTY_NAMES[] = {"UnknowParty", "neutral", "player", "rebel", "nazi", "crazy", "civilian"};

// Matches exactly; EAP_UNKNOWN for any other name.
EAIParty GetPartyByName(const char* name);
const char* GetPartyName(i32 party);

// The neutral party has no friends and no enemies; its members aren't friends either.
bool IsFriendParty(i32 a, i32 b);
bool IsEnemyParty(i32 a, i32 b);
// Prints who is whose friend and enemy, for developers.
void PrintPartyRelations();

static_assert(std::size(PARTY_NAMES) == EAP_COUNT);
