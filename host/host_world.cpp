// The level's geometry and the models.
#include "host/host.h"
#include "host/world/model_store.h"
#include "host/world/world.h"

void Host::MakeWorld() {
	FileReader reader = [this](const std::string& name, std::string* text) { return files.ReadAll(name.c_str(), text); };
	models = std::make_shared<ModelStore>(reader, clock, recorder);
	world = std::make_shared<World>(reader, *models, clock, recorder);
	import.pWorld = world.get();
}

// A level "town" is the folder "levels/town" with the file "town.map".
std::string Host::LoadWorld(const std::string& level) {
	std::string name = NormaliseName(level);
	if (name.empty() || name.find('/') != name.npos) {
		return "\"" + level + "\" is no name of a level";
	}
	serverState = 2;
	std::string error = world->Load("levels/" + name + "/" + name + ".map");
	if (!error.empty()) {
		serverState = 0;
		return "the level \"" + level + "\" can't be loaded: " + error;
	}
	levelName = name;
	levelInfo = world->Info();
	services.levelStrings.Clear();
	for (const auto& [setting, value] : world->ServerSettings()) {
		services.levelStrings.SetEntry(setting.c_str(), value.c_str());
	}
	return "";
}

void Host::ClearWorld() {
	world->Clear();
}
