// The game with a small level whose scripts a test writes.
#pragma once

#include <doctest/doctest.h>

#include <functional>

#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/text_machines/sm_scheduler.h"
#include "tests/support/test_host.h"

struct ScriptGame : TestFolder, TestGame {
	ScriptGame() {
		Write("levels/hall/hall.map", "room hall\nvolume -50000 0 -50000  50000 100000 50000\n");
		host.console.SetVariableInt("g_developer", 1);
		const std::string error = host.StartLevel("hall");
		REQUIRE(error == "");
	}
	// Starts a thread for a script with this text, and returns its number.
	i32 Run(const std::string& text, i32 entity = NO_ENTITY) {
		const std::string name = "test" + std::to_string(scripts++);
		Write("levels/hall/scripts/" + name, text);
		return g_pSMScheduler->NewThread(name.c_str(), name.c_str(), entity);
	}
	// The lines that frames print about threads, without their "TID0: ".
	std::vector<std::string> Frame(i32 count = 1) {
		recorder.Clear();
		host.RunFrames(count);
		std::vector<std::string> lines;
		for (const std::string& line : recorder.Texts(LogKind::Print)) {
			if (line.starts_with("TID")) {
				lines.push_back(line.substr(line.find(' ') + 1));
			}
		}
		return lines;
	}

private:
	i32 scripts = 0;
};
