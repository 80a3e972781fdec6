// For tests that save a level and go on in a new process.
#pragma once

#include <string>

#include "engine/game_export.h"
#include "host/world/model_store.h"
#include "tests/support/test_host.h"

extern "C" void GetQuarnGameAPI(GameImport* import, GameExport* exports);

// A new process has forgotten all models, sounds and times.
inline void StartNewProcess(Host& host) {
	host.StopModule();
	host.models->Clear();
	host.resources.Clear();
	host.sounds.Clear();
	host.clock = CSysTimer(&host.engineClock);
	REQUIRE(host.StartModule(GetQuarnGameAPI) == "");
}

// The part of a save between the physics world and the stepper's own state.
inline std::string EntitiesOf(const std::string& save) {
	const size_t start = save.find("CEntityManager::External"), end = save.find("<CPhysicThread::Archive>");
	REQUIRE(start < end);
	REQUIRE(end != save.npos);
	return save.substr(start, end - start);
}

// The sample level with a visitor.
struct SavedLevel : SampleCopy, TestGame {
	SavedLevel() {
		REQUIRE(host.StartLevel("sample") == "");
		REQUIRE(host.ConnectClient(0, "Visitor") == "");
		host.RunFrames(40);
	}
	std::string Save(const char* name) {
		const std::string error = host.Save(name);
		REQUIRE(error == "");
		return folder.Read(std::string("saves/") + name + ".sav");
	}
};
