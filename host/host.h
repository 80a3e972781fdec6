// The headless host. It provides every service that the module uses and runs levels in the order in which an engine would.
// Tests use its controls for players and operators.
#pragma once

#include "engine/client_records.h"
#include "engine/game_export.h"
#include "engine/level_info.h"
#include "engine/sys_timer.h"
#include "host/commands.h"
#include "host/console.h"
#include "host/file_system.h"
#include "host/game_import.h"
#include "host/memory_manager.h"
#include "host/profiler.h"
#include "host/recorder.h"
#include "host/render.h"
#include "host/resources.h"
#include "host/services.h"
#include "host/string_pool.h"
#include "host/world/file_reader.h"

#include <bitset>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

class CMedia;
class ModelStore;
class World;
struct HostState;

// What a client is sent of an entity. The rest of its state is the same for all and can be seen on the entity itself.
struct SentEntity {
	i32 number;
	u32 flags, renderFlags;
	u32 poseBegin, poseSize; // bytes of Client::poses
};

// What a client sees and does. Read back from the module after every frame.
struct Client {
	bool connected = false;
	bool bot = false;
	std::string name;
	std::map<std::string, std::string> settings; // his own settings, which scripts may ask for
	UserCmd input{};                             // sent with every frame
	i32 entity = NO_ENTITY;                      // the entity through whose eyes he looks
	PlayerStateRecord player{};
	std::vector<SentEntity> sent;
	std::string poses;

	const char* Setting(const std::string& setting) const; // empty when he hasn't set it
	std::string Info() const;
};

// How long the module took for its frames, in seconds of real time: for the game, for physics, and for what is sent to
// clients.
struct FrameTimes {
	u64 frames = 0;
	f64 total = 0;
	f64 longest = 0;
};

// Operations that can fail return the text of an error, or an empty text on success.
class Host {
public:
	Host();
	~Host();
	Host(const Host&) = delete;

	// --- The module ---
	// Loads the library and starts the game. The second function starts a module that is linked into the program.
	std::string LoadModule(const std::string& path);
	std::string StartModule(GetQuarnGameAPIFunction getAPI);
	// Ends the level, shuts the game down and unloads the library.
	void StopModule();
	// Starts anew as if in a new process: no name, handle or memory block from before is left.
	std::string RestartModule();
	bool IsModuleRunning() const { return moduleRunning; }
	// The game seeds its random numbers from its clock, so a seed is an amount of time that passes before the first level.
	void SetSeed(i32 seed);
	const std::string& ModuleVersion() const { return moduleVersion; }

	// --- Levels ---
	// A level "town" is the folder "levels/town" with the file "town.map". Clients that are connected take part. If the
	// level can't be read, the running one continues.
	std::string StartLevel(const std::string& name);
	void EndLevel();
	bool IsLevelRunning() const { return levelRunning; }
	const std::string& LevelName() const { return levelName; }
	// Call these two in pairs. While the game is paused, frames only handle waiting requests.
	void Pause();
	void Resume();
	bool IsPaused() const { return levelRunning && pauses > 0; }
	// Runs a frame: waiting requests, the clients' input, the game, physics. Then reads back what clients see.
	void RunFrame();
	void RunFrames(i32 count);
	// Lets the module draw into the recorder. This also runs its editors.
	void Render();
	std::string Save(const std::string& name);
	std::string Load(const std::string& name);

	// --- Clients ---
	// Connects a client and gives him a body. A client who connects before a level starts takes part from its beginning.
	std::string ConnectClient(i32 client, const std::string& name);
	void DisconnectClient(i32 client);
	// His "name", "model" and "gender" are told to everybody. The others are his own, and only scripts ask for them.
	void SetClientSetting(i32 client, const std::string& name, const std::string& value);
	bool IsClientConnected(i32 client) const;
	i32 FindFreeClient(); // -1 when the server is full
	// True for the server, for administrators, and for the player at the server's own machine.
	bool IsAdmin(i32 client);
	Client& GetClient(i32 client) { return clients[size_t(client)]; }
	i32 ClientCount() const { return i32(clients.size()); }
	// Handled between frames.
	void QueueKick(i32 client) { kicks.push_back(client); }
	void QueueBot(i32 body, const std::string& name, const std::string& kind) { bots.push_back({body, name, kind}); }
	void QueueMenuChoice(i32 item) { menuChoices.push_back(item); }

	// --- What tests and scripts set ---
	i32 frameMilliseconds = 16;
	std::set<i32> admins;
	bool serverFull = false;
	bool toolMode = false;
	bool autosaves = true;         // save when the module asks for it
	bool renders = true;           // draw after each frame
	std::function<void()> onFrame; // called after each frame; may be empty
	void SetRenderer(bool on);     // without it the module gets neither IRender nor IScreenText

	// --- The services ---
	Recorder recorder;
	Profiler profiler;
	MemoryManager memory{recorder};
	StringPool strings{recorder};
	Console console{recorder};
	Commands commands{recorder, console};
	FileSystem files{recorder};
	CSysTimer engineClock;         // counts the frames that were run
	CSysTimer clock{&engineClock}; // follows engineClock; the module reads this one
	SoundTable sounds{recorder};
	ResourceManager resources{*this};
	RenderRecorder renderer{recorder, clock};
	Input input{recorder};
	TextDatabase texts{recorder};
	Services services{*this};
	LevelInfo levelInfo{};
	GameExport exports{};
	HostImport import{*this};
	std::unique_ptr<ModelStore> models;
	std::unique_ptr<World> world;
	i32 serverState = 0; // 2 loading, 4 running
	FrameTimes frameTimes;
	RemovalList removed{};                    // entities that left the world in the last frame
	std::vector<TagReport> memoryAfterLevel;  // memory that was still in use after the last level
	std::vector<TagReport> memoryAfterModule; // memory that the unloaded library never released

private:
	static constexpr i32 MAX_CLIENTS = 64;
	struct Bot {
		i32 body;
		std::string name;
		std::string kind;
	};

	FileReader MakeReader();
	std::unique_ptr<World> MakeWorld();
	std::string LoadWorld(const std::string& level);
	void JoinLevel(i32 client, i32 body);
	void SendSettings(i32 client);
	void AddClient(i32 client, const std::string& name, bool bot);
	void WarnOfMissingRules();
	void WarnOfMistakes();
	i32 SumOfLevel();
	void BeginPlay();
	void RunQueued();
	void SendInput();
	f64 ReadBack();
	void ReadEntities(i32 number, const std::bitset<MAX_ENTITIES>& known);
	void NoteMissionEnd();
	std::string WriteSave(const std::string& name);
	void AutosaveWhenAsked();
	HostState TakeState();
	void SetState(const HostState& state);

	void* library = nullptr;
	std::string libraryPath;
	std::string moduleVersion;
	bool moduleRunning = false;
	bool levelRunning = false;
	i32 pauses = 0;
	i32 missionResult = 0;
	u32 commandWord = 0;
	u32 nextAutosaveFrame = 0;
	std::string autosaveRefusal; // why the module last refused one
	std::string levelName;
	i32 levelSum = 0; // of its file, as it was when the level began
	std::vector<Client> clients;
	std::vector<CEntityState> sentStates = std::vector<CEntityState>(MAX_ENTITIES); // where the module writes them
	std::vector<i32> kicks;
	std::vector<Bot> bots;
	std::vector<i32> menuChoices;
};
