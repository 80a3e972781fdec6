// The character that the AI drives.
#pragma once

#include "game/creatures/monster.h"

class CActor : public CMonster {
public:
	CActor();

	void TraceAgainst(TraceRequest& request) override;
	// Whether the actor stands higher than its hit zones' box: some traces pass it then.
	bool IsHitZoneBoxLow();
};
