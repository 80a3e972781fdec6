// Saved games: the module's archive, and a file with everything that the host itself has to remember.
#include "engine/paths.h"
#include "engine/save_folder.h"
#include "engine/stream/media.h"
#include "host/format.h"
#include "host/host.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string_view>
#include <sys/file.h>
#include <unistd.h>
#include <utility>

static constexpr const char* GAME_FILE = "sav";
static constexpr const char* HOST_FILE = "host";
static constexpr const char* SCRIPT_FILE = "kls"; // written by the module beside its archive

// Like the save stream, ignores case.
static std::string PathOf(const std::string& name, const char* extension) {
	return GamePath((SaveFolderChoice("saves/") + name + "." + extension).c_str(), false);
}

// --- The files of a save
//
// A new save is written to a folder of its own. Only when it is complete do all its files together replace those of an
// older save. Meanwhile the older files are kept aside, and as long as the first of them is there, they are the valid ones.
// Every save has all the files, so that none of an older one can remain among them.

static constexpr const char* FILES[] = {HOST_FILE, GAME_FILE, SCRIPT_FILE};

// The name of a save can never lead into these folders.
static std::string NewFiles(const std::string& name) {
	return "new/" + name;
}

static std::string OlderFiles(const std::string& name) {
	return "old/" + name;
}

static bool HasFile(const std::string& name, const char* extension) {
	std::error_code error;
	return std::filesystem::is_regular_file(PathOf(name, extension), error);
}

static bool MoveFile(const std::string& from, const std::string& to, const char* extension) {
	return !HasFile(from, extension) || std::rename(PathOf(from, extension).c_str(), PathOf(to, extension).c_str()) == 0;
}

static bool MoveFiles(const std::string& from, const std::string& to) {
	return std::all_of(std::begin(FILES), std::end(FILES), [&](const char* extension) { return MoveFile(from, to, extension); });
}

static void RemoveFiles(const std::string& name) {
	for (const char* extension : FILES) {
		std::remove(PathOf(name, extension).c_str());
	}
}

// Waits until the file's content is on the disk, where it survives a loss of power. If the module has written no scripts,
// the file is created here.
static bool SettleFile(const std::string& name, const char* extension) {
	const int file = open(PathOf(name, extension).c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0666);
	const bool settled = file >= 0 && fsync(file) == 0;
	return file >= 0 && close(file) == 0 && settled;
}

// --- Damage is noticed before anything of a save is used: the host's file holds a checksum of the module's files and, at
// its end, one of itself.

static constexpr u32 EMPTY_SUM = 2166136261u;

static u32 AddToSum(u32 sum, std::string_view bytes) {
	for (char byte : bytes) {
		sum = (sum ^ u8(byte)) * 16777619u;
	}
	return sum;
}

static std::string ReadFile(const std::string& name, const char* extension) {
	const std::string path = PathOf(name, extension);
	std::error_code error;
	const std::uintmax_t size = std::filesystem::file_size(path, error);
	std::string content(error ? 0 : size, 0);
	std::ifstream(path, std::ios::binary).read(content.data(), std::streamsize(content.size()));
	return content;
}

// Four bytes at a time, because these files are large.
static u32 AddToSumFast(u32 sum, const std::string& bytes) {
	const size_t end = bytes.size() / sizeof sum * sizeof sum;
	for (size_t at = 0; at < end; at += sizeof sum) {
		u32 word;
		std::memcpy(&word, bytes.data() + at, sizeof word);
		sum = (sum ^ word) * 16777619u;
	}
	return AddToSum(sum, std::string_view(bytes).substr(end));
}

static u32 SumOfGame(const std::string& name) {
	return AddToSumFast(AddToSumFast(EMPTY_SUM, ReadFile(name, GAME_FILE)), ReadFile(name, SCRIPT_FILE));
}

// How older saves were summed up.
static u32 OlderSumOfGame(const std::string& name) {
	return AddToSum(AddToSum(EMPTY_SUM, ReadFile(name, GAME_FILE)), ReadFile(name, SCRIPT_FILE));
}

i32 Host::SumOfLevel() {
	std::string text;
	files.ReadAll(("levels/" + levelName + "/" + levelName + ".map").c_str(), &text);
	return i32(AddToSumFast(EMPTY_SUM, text));
}

static bool SealHostFile(const std::string& name) {
	const u32 sum = AddToSum(EMPTY_SUM, ReadFile(name, HOST_FILE));
	std::ofstream file(PathOf(name, HOST_FILE), std::ios::binary | std::ios::app);
	file.write(reinterpret_cast<const char*>(&sum), sizeof sum);
	return bool(file.flush());
}

static bool IsHostFileWhole(const std::string& name) {
	const std::string content = ReadFile(name, HOST_FILE);
	u32 sum;
	if (content.size() < sizeof sum) {
		return false;
	}
	const size_t end = content.size() - sizeof sum;
	std::memcpy(&sum, content.data() + end, sizeof sum);
	return sum == AddToSum(EMPTY_SUM, std::string_view(content).substr(0, end));
}

// Restores an older save that was not completely replaced because something failed or the program ended. The file that
// tells this is moved last, so that whatever can't be moved now will be moved the next time.
static bool RecoverSave(const std::string& name) {
	const std::string older = OlderFiles(name);
	const bool counts = HasFile(older, HOST_FILE);
	if (counts &&
	    !std::all_of(std::rbegin(FILES), std::rend(FILES), [&](const char* extension) { return MoveFile(older, name, extension); })) {
		return false;
	}
	RemoveFiles(older);
	return true;
}

static bool ReplaceSave(const std::string& name, const std::string& fresh) {
	if (!RecoverSave(name)) {
		return false;
	}
	if (!MoveFiles(name, OlderFiles(name)) || !MoveFiles(fresh, name)) {
		const int reason = errno;
		RecoverSave(name);
		errno = reason;
		return false;
	}
	RemoveFiles(OlderFiles(name));
	return true;
}

// Other servers may use the same folder: while one of them saves or loads, this one waits.
class SavesLock {
public:
	SavesLock() : file(open(GamePath(SaveFolderChoice("saves/lock").c_str(), true).c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666)) {
		flock(file, LOCK_EX);
	}
	~SavesLock() { close(file); }
	SavesLock(const SavesLock&) = delete;

private:
	const int file; // without a folder to write to there is nothing to wait for
};

// Saves lie flat in their folder.
static bool IsSaveName(const std::string& name) {
	return !name.empty() && name.find_first_of("/\\:") == name.npos && name != "." && name != "..";
}

// Everything that the host has to remember. It is read completely before anything of the running game changes.
struct HostState {
	std::string level;
	CSysTimer clock;
	std::vector<std::pair<i32, std::string>> models; // handles with their names
	std::vector<std::pair<i32, std::string>> sounds;
	std::vector<std::pair<std::string, std::string>> variables;
	std::vector<std::pair<i32, std::string>> clients; // numbers with their names
	std::vector<std::pair<i32, std::string>> bots;
	std::map<i32, std::vector<std::pair<std::string, std::string>>> clientSettings;
	u32 checksum = 0; // of the module's files
	i32 levelSum = 0; // of the level's file; older saves don't have it

	explicit HostState(CSysTimer* engineClock) : clock(engineClock) {}
	void Archive(CMedia& media);
};

static void ArchiveValue(CMedia& media, i32& number) {
	media.Archive(number);
}

static void ArchiveValue(CMedia& media, std::string& text) {
	char* buffer = media.saving ? text.data() : nullptr;
	media.ArchiveString(buffer);
	if (!media.saving) {
		text = buffer ? buffer : "";
		im->Free(buffer);
	}
}

template <class Key>
static void ArchivePairs(CMedia& media, std::vector<std::pair<Key, std::string>>& pairs) {
	u32 count = u32(pairs.size());
	media.Archive(count);
	for (u32 i = 0; i < count && !media.failed; i++) {
		std::pair<Key, std::string> read;
		std::pair<Key, std::string>& pair = media.saving ? pairs[i] : read;
		ArchiveValue(media, pair.first);
		ArchiveValue(media, pair.second);
		if (!media.saving && !media.failed) {
			pairs.push_back(std::move(read));
		}
	}
}

void HostState::Archive(CMedia& media) {
	media.Mark("HOST");
	ArchiveValue(media, level);
	clock.Archive(media);
	ArchivePairs(media, models);
	ArchivePairs(media, sounds);
	ArchivePairs(media, variables);
	ArchivePairs(media, clients);
	ArchivePairs(media, bots);
	for (const auto& [client, name] : clients) {
		ArchivePairs(media, clientSettings[client]);
	}
	media.Archive(checksum);
	media.ArchiveUnsignedRows({&levelSum, 1});
}

static std::vector<std::pair<i32, std::string>> ListNames(const HandleTable& table) {
	std::vector<std::pair<i32, std::string>> names;
	for (const auto& [handle, key] : table.Keys()) {
		names.emplace_back(handle, *table.Name(handle));
	}
	return names;
}

HostState Host::TakeState() {
	HostState state(&engineClock);
	state.level = levelName;
	state.levelSum = levelSum;
	state.clock = clock;
	state.models = ListNames(resources.Models());
	state.sounds = ListNames(sounds.Handles());
	for (const Variable& variable : console.Variables()) {
		state.variables.emplace_back(variable.name, variable.record.text);
	}
	for (i32 client = 0; client < ClientCount(); client++) {
		const Client& who = clients[size_t(client)];
		if (who.connected && who.bot) {
			state.bots.emplace_back(client, who.name);
		} else if (who.connected) {
			state.clients.emplace_back(client, who.name);
			state.clientSettings[client].assign(who.settings.begin(), who.settings.end());
		}
	}
	return state;
}

void Host::SetState(const HostState& state) {
	clock = state.clock;
	recorder.time = clock.f;
	for (const auto& [handle, name] : state.models) {
		resources.Restore(name, handle);
	}
	for (const auto& [handle, name] : state.sounds) {
		sounds.Handles().Restore(NormaliseSoundName(name), name, handle);
	}
	for (const auto& [name, value] : state.variables) {
		console.SetVariableString(name.c_str(), value.c_str());
	}
	// This was set when the autosave was made.
	console.SetVariableInt("g_need2autosave", 0);
	// A client who continues to play keeps his input. A client who connected after the save was made has no body in it.
	const std::vector<Client> before = std::exchange(clients, {});
	for (const auto& [client, name] : state.clients) {
		AddClient(client, name, false);
		Client& who = clients[size_t(client)];
		const auto& settings = state.clientSettings.at(client);
		who.settings.insert(settings.begin(), settings.end());
		who.input = size_t(client) < before.size() ? before[size_t(client)].input : UserCmd{};
	}
	for (const auto& [client, name] : state.bots) {
		AddClient(client, name, true);
	}
	for (i32 client = 0; client < i32(before.size()); client++) {
		if (before[size_t(client)].connected && !IsClientConnected(client)) {
			recorder.Add(LogKind::Warning, 0,
			             Format("Server: \"%s\" is not in the saved game and leaves", before[size_t(client)].name.c_str()));
		}
	}
}

// The module prints why it refuses, unless it has no reason to give.
static std::string ReasonSince(const Recorder& recorder, u64 number) {
	const size_t first = recorder.IndexAfter(number);
	if (first == recorder.log.size()) {
		return "";
	}
	static constexpr std::string_view MARK = "WARNING: ";
	const std::string& reason = recorder.log[first].text;
	return ": " + reason.substr(reason.starts_with(MARK) ? MARK.size() : 0);
}

// While g_need2autosave is set the module takes a save for the one that it has asked for.
std::string Host::Save(const std::string& name) {
	static constexpr const char* ASKED = "g_need2autosave";
	const i32 asked = console.GetVariableInt(ASKED);
	console.SetVariableInt(ASKED, 0);
	std::string error = WriteSave(name);
	console.SetVariableInt(ASKED, asked);
	return error;
}

std::string Host::WriteSave(const std::string& name) {
	if (!IsSaveName(name)) {
		return "\"" + name + "\" is no name of a saved game";
	}
	if (!levelRunning) {
		return "there is no running level to save";
	}
	const u64 before = recorder.LastNumber();
	if (exports.pEntityManager && !exports.pEntityManager->IsSavingAllowed()) {
		return "the game can't be saved now" + ReasonSince(recorder, before);
	}
	std::error_code error;
	std::filesystem::create_directories(SaveFolderChoice("saves/old"), error);

	const SavesLock lock;
	const std::string fresh = NewFiles(name);
	std::remove(PathOf(fresh, SCRIPT_FILE).c_str()); // not every game has one
	errno = 0;
	CMedia hostFile(false), gameFile(false);
	bool good = gameFile.OpenForWrite(fresh.c_str(), GAME_FILE);
	if (good) {
		exports.ArchiveGame(&gameFile);
		gameFile.Close();
		good = !gameFile.failed && hostFile.OpenForWrite(fresh.c_str(), HOST_FILE);
	}
	if (good) {
		HostState state = TakeState();
		state.checksum = SumOfGame(fresh);
		state.Archive(hostFile);
		hostFile.Close();
		good = !hostFile.failed && SealHostFile(fresh);
	}
	for (const char* extension : FILES) {
		good = good && SettleFile(fresh, extension);
	}
	if (!good || !ReplaceSave(name, fresh)) {
		const std::string reason = errno != 0 ? std::string(": ") + std::strerror(errno) : "";
		RemoveFiles(fresh);
		return "the game can't be saved as \"" + PathOf(name, GAME_FILE) + "\"" + reason;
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
	const SavesLock lock;
	RecoverSave(name);
	for (const char* extension : FILES) {
		if (!HasFile(name, extension)) {
			return "there is no saved game \"" + PathOf(name, extension) + "\"";
		}
	}
	CMedia hostFile(false), gameFile(false);
	hostFile.OpenForRead(name.c_str(), HOST_FILE);
	HostState state(&engineClock);
	state.Archive(hostFile);
	hostFile.Close();
	if (hostFile.failed || !IsHostFileWhole(name)) {
		return "the saved game \"" + PathOf(name, HOST_FILE) + "\" is damaged";
	}
	const bool isWhole = state.checksum == SumOfGame(name) || state.checksum == OlderSumOfGame(name);
	if (!isWhole || !gameFile.OpenForRead(name.c_str(), GAME_FILE)) {
		return "the saved game \"" + PathOf(name, GAME_FILE) + "\" is damaged";
	}

	if (std::string error = LoadWorld(state.level); !error.empty()) {
		return error;
	}
	SetState(state);
	// A save refers to the rooms and objects of the level's file by their numbers.
	if (state.levelSum != 0 && state.levelSum != levelSum) {
		recorder.Add(LogKind::Warning, 0,
		             "levels/" + levelName + "/" + levelName +
		                 ".map has been changed since this game was saved: things may be missing, or in the wrong rooms");
	}
	exports.SpawnEntities(nullptr, nullptr, (levelName + ".map").c_str());
	exports.ArchiveGame(&gameFile);
	gameFile.Close();
	levelRunning = true;
	if (gameFile.failed) {
		EndLevel();
		return "the saved game \"" + PathOf(name, GAME_FILE) + "\" can't be loaded";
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
	// The game prints the reason each time it refuses to save. Players should read that once, not once a second.
	static constexpr u32 FRAMES_BETWEEN_QUESTIONS = 60;
	if (!autosaves || console.GetVariableInt("g_need2autosave") == 0 || recorder.frame < nextAutosaveFrame) {
		return;
	}
	nextAutosaveFrame = recorder.frame + FRAMES_BETWEEN_QUESTIONS;
	const u64 before = recorder.LastNumber();
	recorder.ignoredPrint = autosaveRefusal;
	const bool isAllowed = !exports.pEntityManager || exports.pEntityManager->IsSavingAllowed();
	recorder.ignoredPrint.clear();
	if (!isAllowed) {
		if (const size_t reason = recorder.IndexAfter(before); reason < recorder.log.size()) {
			autosaveRefusal = recorder.log[reason].text;
		}
		return;
	}
	autosaveRefusal.clear();
	std::string error = WriteSave("autosave");
	recorder.Add(error.empty() ? LogKind::Developer : LogKind::Error, 0, error.empty() ? "Host: autosave" : "Host: " + error);
	console.SetVariableInt("g_need2autosave", 0);
}
