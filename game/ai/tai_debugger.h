// Shows one squad and one actor while the game runs.
#pragma once

#include "engine/types.h"

class CTAIDebugger {
public:
	void Update(); // at the end of an AI frame
	void Render();

	i32 m_nSelectedMaster = 0; // id of the squad; 0 for none
};

// Made by the console command "startdebug"; it lives as long as the AI of the level. Null without it.
extern CTAIDebugger* g_pTAIDebugger;
