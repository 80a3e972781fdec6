// Shows one squad and one actor while the game runs.
#pragma once

class CTAIDebugger {
public:
	void Render();
};

// Made by the console command "startdebug"; null without it.
extern CTAIDebugger* g_pTAIDebugger;
