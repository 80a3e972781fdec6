// Saved games: the module's archive, and beside it what the host itself must know again.
#include "engine/save_folder.h"
#include "game/core/stream/media.h"
#include "host/format.h"
#include "host/host.h"

#include <cstdio>
#include <filesystem>

static constexpr const char* GAME_FILE = "sav";
static constexpr const char* HOST_FILE = "host";

static std::string PathOf(const std::string& name, const char* extension) {
	return SaveFolderChoice("saves/") + name + "." + extension;
}

// Saves lie flat in their folder.
static bool IsSaveName(const std::string& name) {
	return !name.empty() && name.find_first_of("/\\:") == name.npos && name != "." && name != "..";
}

static void ArchiveText(CMedia& media, std::string& text) {
	char* buffer = media.saving ? text.data() : nullptr;
	media.ArchiveString(buffer);
	if (!media.saving) {
		text = buffer ? buffer : "";
		im->Free(buffer);
	}
}

void Host::ArchiveHandles(CMedia& media, HandleTable& table) {
	u32 count = u32(table.Keys().size());
	media.Archive(count);
	if (media.saving) {
		for (const auto& [handle, key] : table.Keys()) {
			i32 number = handle;
			std::string name = key;
			media.Archive(number);
			ArchiveText(media, name);
		}
		return;
	}
	for (u32 i = 0; i < count && !media.failed; i++) {
		i32 handle = 0;
		std::string key;
		media.Archive(handle);
		ArchiveText(media, key);
		if (!media.failed) {
			table.Restore(key, handle);
		}
	}
}

void Host::ArchiveVariables(CMedia& media) {
	u32 count = u32(console.Variables().size());
	media.Archive(count);
	for (u32 i = 0; i < count && !media.failed; i++) {
		std::string name, value;
		if (media.saving) {
			name = console.Variables()[i].name;
			value = console.Variables()[i].record.text;
		}
		ArchiveText(media, name);
		ArchiveText(media, value);
		if (!media.saving && !media.failed) {
			console.SetVariableString(name.c_str(), value.c_str());
		}
	}
}

void Host::ArchiveHost(CMedia& media) {
	media.Mark("HOST");
	ArchiveText(media, levelName);
	clock.Archive(media);
	ArchiveHandles(media, resources.Models());
	ArchiveHandles(media, sounds.Handles());
	ArchiveVariables(media);
	u32 count = u32(clients.size());
	media.Archive(count);
	if (!media.saving && !media.failed) {
		clients.assign(std::min<size_t>(count, MAX_CLIENTS), {});
	}
	for (Client& client : clients) {
		media.Archive(client.connected);
		media.Archive(client.bot);
		ArchiveText(media, client.name);
	}
}

std::string Host::Save(const std::string& name) {
	if (!IsSaveName(name)) {
		return "\"" + name + "\" is no name of a saved game";
	}
	if (!levelRunning) {
		return "no level runs that could be saved";
	}
	if (exports.pEntityManager && !exports.pEntityManager->IsSavingAllowed()) {
		return "the game can't be saved now";
	}
	std::error_code error;
	std::filesystem::create_directories(SaveFolderChoice("saves/"), error);

	// Both files take the place of an older save only when they are whole.
	const std::string fresh = name + ".new";
	CMedia hostFile(false), gameFile(false);
	bool good = hostFile.OpenForWrite(fresh.c_str(), HOST_FILE);
	if (good) {
		ArchiveHost(hostFile);
		hostFile.Close();
		good = !hostFile.failed && gameFile.OpenForWrite(fresh.c_str(), GAME_FILE);
	}
	if (good) {
		exports.ArchiveGame(&gameFile);
		gameFile.Close();
		good = !gameFile.failed;
	}
	for (const char* extension : {HOST_FILE, GAME_FILE}) {
		good = good && std::rename(PathOf(fresh, extension).c_str(), PathOf(name, extension).c_str()) == 0;
	}
	if (!good) {
		std::remove(PathOf(fresh, HOST_FILE).c_str());
		std::remove(PathOf(fresh, GAME_FILE).c_str());
		return "the game can't be saved as \"" + PathOf(name, GAME_FILE) + "\"";
	}
	return "";
}

std::string Host::Load(const std::string& name) {
	if (!IsSaveName(name)) {
		return "\"" + name + "\" is no name of a saved game";
	}
	if (!moduleRunning) {
		return "no module is loaded";
	}
	CMedia hostFile(false), gameFile(false);
	if (!hostFile.OpenForRead(name.c_str(), HOST_FILE)) {
		return "there is no saved game \"" + PathOf(name, HOST_FILE) + "\"";
	}
	EndLevel();
	ArchiveHost(hostFile);
	hostFile.Close();
	if (hostFile.failed) {
		return "the saved game \"" + PathOf(name, HOST_FILE) + "\" is damaged";
	}
	if (std::string error = LoadWorld(levelName); !error.empty()) {
		return error;
	}
	exports.SpawnEntities(nullptr, nullptr, (levelName + ".map").c_str());
	bool good = gameFile.OpenForRead(name.c_str(), GAME_FILE);
	if (good) {
		exports.ArchiveGame(&gameFile);
		gameFile.Close();
		good = !gameFile.failed;
	}
	levelRunning = true;
	if (!good) {
		EndLevel();
		return "the saved game \"" + PathOf(name, GAME_FILE) + "\" can't be read";
	}
	exports.SetPhysicThreadRunning(true);
	for (i32 client = 0; exports.pEntityManager && client < ClientCount(); client++) {
		if (IsClientConnected(client)) {
			SendSettings(client);
		}
	}
	BeginPlay();
	return "";
}

void Host::AutosaveWhenAsked() {
	// While saving is not allowed the game says so at every question: ask about once a second.
	static constexpr u32 FRAMES_BETWEEN_QUESTIONS = 60;
	if (!autosaves || console.GetVariableInt("g_need2autosave") == 0 || recorder.frame < nextAutosaveFrame) {
		return;
	}
	nextAutosaveFrame = recorder.frame + FRAMES_BETWEEN_QUESTIONS;
	if (exports.pEntityManager && !exports.pEntityManager->IsSavingAllowed()) {
		return;
	}
	std::string error = Save("autosave");
	recorder.Add(error.empty() ? LogKind::Developer : LogKind::Error, 0, error.empty() ? "Host: autosave" : "Host: " + error);
	console.SetVariableInt("g_need2autosave", 0);
}
