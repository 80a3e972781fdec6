#include "game/ai/parties.h"

#include <cstring>

EAIParty GetPartyByName(const char* name) {
	for (i32 party = 0; party < EAP_COUNT; party++) {
		if (!std::strcmp(PARTY_NAMES[party], name)) {
			return EAIParty(party);
		}
	}
	return EAP_UNKNOWN;
}

const char* GetPartyName(i32 party) {
	return PARTY_NAMES[party > 0 && party < EAP_COUNT ? party : EAP_UNKNOWN];
}

// Rebels and civilians are on the player's side.
static i32 GetSide(i32 party) {
	return party == EAP_REBEL || party == EAP_CIVILIAN ? EAP_PLAYER : party;
}

bool IsFriendParty(i32 a, i32 b) {
	return a != EAP_NEUTRAL && GetSide(a) == GetSide(b);
}

bool IsEnemyParty(i32 a, i32 b) {
	return a != EAP_NEUTRAL && b != EAP_NEUTRAL && GetSide(a) != GetSide(b);
}
