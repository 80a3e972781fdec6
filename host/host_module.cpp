// Loads and unloads the module.
#include "host/format.h"
#include "host/host.h"
#include "host/world/model_store.h"

#include <dlfcn.h>

std::string Host::LoadModule(const std::string& path) {
	StopModule();
	// Without a slash in the name, the library would be searched for in the system's folders.
	libraryPath = path.find('/') == path.npos ? "./" + path : path;
	library = dlopen(libraryPath.c_str(), RTLD_NOW | RTLD_LOCAL);
	if (!library) {
		return Format("the module library can't be loaded: %s", dlerror());
	}
	auto getAPI = reinterpret_cast<GetQuarnGameAPIFunction>(dlsym(library, "GetQuarnGameAPI"));
	auto getVersion = reinterpret_cast<GetQuarnGameVersionFunction>(dlsym(library, "GetQuarnGameVersion"));
	std::string error;
	if (!getAPI || !getVersion) {
		error = Format("%s is no game module: it has no %s", path.c_str(), getAPI ? "GetQuarnGameVersion" : "GetQuarnGameAPI");
	} else {
		moduleVersion = getVersion("srv");
		error = StartModule(getAPI);
	}
	if (!error.empty()) {
		dlclose(library);
		library = nullptr;
	}
	return error;
}

std::string Host::StartModule(GetQuarnGameAPIFunction getAPI) {
	exports = {};
	getAPI(&import, &exports);
	if (!exports.InitGame) {
		return "the module refuses to start: its physics library was built with another configuration";
	}
	exports.InitGame();
	if (exports.pGameItems) {
		exports.pGameItems->RegisterResources();
	}
	if (exports.pEntityEditor && !exports.pEntityEditor->IsTypesRegistered()) {
		exports.pEntityEditor->RegisterTypes();
	}
	moduleRunning = true;
	return "";
}

void Host::SetSeed(i32 seed) {
	engineClock.elapsed += u64(seed) * 1'000'000;
	clock.Update(0);
	// A pause makes the game's clock take in that time. Otherwise the first frame would be that long.
	if (exports.PauseGame && exports.ResumeGame) {
		exports.PauseGame();
		exports.ResumeGame();
	}
}

void Host::StopModule() {
	if (!moduleRunning) {
		return;
	}
	EndLevel();
	services.menu.Close();
	if (exports.ShutdownGame) {
		exports.ShutdownGame();
	}
	moduleRunning = false;
	exports = {};
	commands.Forget();
	if (!library) {
		return;
	}
	// Static destructors of the library run now, and still use memory and strings.
	dlclose(library);
	library = nullptr;
	if (void* remains = dlopen(libraryPath.c_str(), RTLD_NOW | RTLD_NOLOAD)) {
		recorder.Add(LogKind::Error, 0, "Host: the module library stays loaded");
		dlclose(remains);
	}
	memoryAfterModule = memory.Report();
	for (const TagReport& tag : memoryAfterModule) {
		// The slots of the string pool keep their texts.
		if (tag.blocks && tag.tag != TAG_TEXTS) {
			recorder.Add(LogKind::Warning, 0,
			             Format("Memory: the unloaded module left tag=%d name=%s bytes=%zu blocks=%zu", tag.tag, tag.name.c_str(),
			                    tag.bytes, tag.blocks));
		}
	}
	memory.Reset();
	strings.Reset();
}

std::string Host::RestartModule() {
	std::string path = libraryPath;
	StopModule();
	models->Clear();
	resources.Clear();
	sounds.Clear();
	return LoadModule(path);
}
