// A figure that scripts drive by events, without an AI.
#pragma once

#include "game/entities/entity.h"

class CScriptedActor : public CEntity {
public:
	CScriptedActor();
};
