#include "game/core/parties.h"

#include <cstring>

#include "engine/game_import.h"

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

void PrintPartyRelations() {
	static constexpr char RULE[] = "============================";
	static constexpr struct {
		bool (*holds)(i32 a, i32 b);
		const char* format;
	} RELATIONS[] = {{IsFriendParty, "Friends: %s - %s "}, {IsEnemyParty, "Enemys: %s - %s "}};
	gm->DPrintf("%s", "");
	for (const auto& relation : RELATIONS) {
		gm->DPrintf("%s", RULE);
		for (i32 a = 0; a < EAP_COUNT; a++) {
			for (i32 b = 0; b < EAP_COUNT; b++) {
				if (relation.holds(a, b)) {
					gm->DPrintf(relation.format, GetPartyName(a), GetPartyName(b));
				}
			}
		}
		gm->DPrintf("%s", "");
	}
}
