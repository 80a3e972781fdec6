// Shows one squad and one actor while the game runs.
#pragma once

#include "game/entities/entity_ref.h"

class CTAIDebugger {
public:
	void Update(); // at the end of an AI frame
	void Render();

	i32 m_nSelectedMaster = 0; // id of the squad; 0 for none
	EntityUid m_nSelectedActor = EntityUid::None;
};

// Made by the console command "startdebug"; it lives as long as the AI of the level. Null without it.
extern CTAIDebugger* g_pTAIDebugger;

// The node to which developers send an actor that they steer by hand; -1 for none.
extern i32 g_nNavigatorNode;
