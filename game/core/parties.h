// The parties that creatures belong to; who is whose enemy follows from them.
#pragma once

#include "engine/named_value.h"

enum EAIParty : i32 { EAP_UNKNOWN, EAP_NEUTRAL, EAP_PLAYER, EAP_REBEL, EAP_NAZI, EAP_CRAZY, EAP_CIVILIAN, EAP_COUNT };

inline constexpr const char* PARTY_NAMES[] = {"UnknowParty", "neutral", "player", "rebel", "nazi", "crazy", "civilian"};

// Compared exactly; EAP_UNKNOWN for any other name.
EAIParty GetPartyByName(const char* name);
const char* GetPartyName(i32 party);

// Nobody is the neutral party's friend or enemy, not even itself.
bool IsFriendParty(i32 a, i32 b);
bool IsEnemyParty(i32 a, i32 b);
// Tells developers who is whose friend and enemy.
void PrintPartyRelations();

static_assert(std::size(PARTY_NAMES) == EAP_COUNT);
