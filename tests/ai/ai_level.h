// The sample level with its AI, in frames of 20 ms.
#pragma once

#include "game/ai/ai_manager.h"
#include "tests/support/test_host.h"

class AILevel : SampleCopy, public TestGame {
public:
	AILevel() {
		REQUIRE(host.StartLevel("sample") == "");
		host.ConnectClient(0, "Visitor");
		host.frameMilliseconds = 20;
		REQUIRE(g_pAIManager);
	}
	~AILevel() { host.frameMilliseconds = 16; }

	void RunFrames(i32 count) { host.RunFrames(count); }
	void Command(const char* line) { host.commands.ExecuteText(line, EXEC_NOW); }
};
