// The life of a level: start, frames, pause, end.
#include "host/format.h"
#include "host/host.h"
#include "host/world/world.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <span>
#include <utility>

// Replaces the running level, unless the new one can't be read.
std::string Host::LoadWorld(const std::string& level) {
	const std::string name = NormaliseName(level);
	if (name.empty() || name.find('/') != name.npos) {
		return "\"" + level + "\" is no name of a level";
	}
	const std::unique_ptr<World> next = MakeWorld();
	if (std::string error = next->Load("levels/" + name + "/" + name + ".map"); !error.empty()) {
		return "the level \"" + level + "\" can't be loaded: " + error;
	}
	EndLevel();
	world->TakeLevel(*next);
	serverState = 2;
	levelName = name;
	levelSum = SumOfLevel();
	levelInfo = world->Info();
	services.levelStrings.Clear();
	for (const auto& [setting, value] : world->ServerSettings()) {
		services.levelStrings.SetEntry(setting.c_str(), value.c_str());
	}
	return "";
}

std::string Host::StartLevel(const std::string& name) {
	if (!moduleRunning) {
		return "no module is loaded";
	}
	if (std::string error = LoadWorld(name); !error.empty()) {
		return error;
	}
	// Nobody else clears the results of the last level.
	for (const char* variable : {"sv_levelresult", "g_loadmap", "sv_level_comp_reason", "game_objectives", "game_objectives_acmpl"}) {
		console.ResetVariable(variable);
	}
	WarnOfMissingRules();
	const std::string folder = "levels/" + levelName, mapFile = levelName + ".map";
	exports.SpawnEntities(nullptr, nullptr, mapFile.c_str());
	exports.SpawnEntities(levelName.c_str(), folder.c_str(), mapFile.c_str());
	exports.SetPhysicThreadRunning(false);
	levelRunning = true;
	for (i32 client = 0; client < ClientCount(); client++) {
		if (IsClientConnected(client)) {
			JoinLevel(client, NO_ENTITY);
		}
	}
	WarnOfMistakes();
	BeginPlay();
	return "";
}

// The module would make the folder of a misspelt name, with its built-in values for every weapon.
void Host::WarnOfMissingRules() {
	const std::string rules = console.GetVariableString("g_game_cur_rules");
	const std::string folder = "scripts/multiplayer/" + rules + "/weapons";
	if (console.GetVariableInt("g_gamemode") && !rules.empty() && !std::filesystem::exists(folder)) {
		recorder.Add(LogKind::Warning, 0, folder + " is missing, so the rules \"" + rules + "\" begin with built-in values");
	}
}

void Host::WarnOfMistakes() {
	IPhysicSurfaces* surfaces = exports.GetPhysicWorld ? exports.GetPhysicWorld() : nullptr;
	const auto isSurface = [surfaces](i32 surface) { return !surfaces || surfaces->IsValidSurface(surface); };
	for (const std::string& mistake : world->FindMistakes(isSurface)) {
		recorder.Add(LogKind::Warning, 0, mistake);
	}
}

void Host::BeginPlay() {
	pauses = 0;
	frameTimes = {};
	profiler.Clear();
	exports.ResumeGame();
	serverState = 4;
	if (console.GetVariableInt("g_level_start_video")) {
		exports.FinishVideo();
	}
	ReadBack();
}

void Host::EndLevel() {
	if (!levelRunning) {
		return;
	}
	exports.LevelEnd();
	levelRunning = false;
	serverState = 0;
	world->Clear();
	for (Client& client : clients) {
		// The body of a bot was removed with the level.
		client.connected = client.connected && !client.bot;
		client.entity = NO_ENTITY;
		client.sent.clear();
		client.poses.clear();
	}
	bots.clear();
	memoryAfterLevel = memory.Report();
	for (const TagReport& tag : memoryAfterLevel) {
		recorder.Add(
			LogKind::Developer, 0,
			Format("Memory after the level: tag=%d name=%s bytes=%zu blocks=%zu", tag.tag, tag.name.c_str(), tag.bytes, tag.blocks));
	}
}

void Host::Pause() {
	if (levelRunning && pauses++ == 0) {
		exports.PauseGame();
	}
}

void Host::Resume() {
	if (levelRunning && pauses > 0 && --pauses == 0) {
		exports.ResumeGame();
	}
}

void Host::RunFrames(i32 count) {
	for (i32 i = 0; i < count; i++) {
		RunFrame();
	}
}

static f64 SecondsSince(std::chrono::steady_clock::time_point start) {
	return std::chrono::duration<f64>(std::chrono::steady_clock::now() - start).count();
}

void Host::RunFrame() {
	recorder.frame++;
	recorder.drawn.clear();
	const bool plays = levelRunning && pauses == 0;
	if (plays) {
		engineClock.elapsed += u64(frameMilliseconds) * 1'000'000;
		clock.Update(0);
	}
	recorder.time = clock.f;
	RunQueued();
	if (plays) {
		SendInput();
		auto start = std::chrono::steady_clock::now();
		exports.GameFrame();
		exports.PhysicFrame();
		const f64 seconds = SecondsSince(start) + ReadBack();
		frameTimes.frames++;
		frameTimes.total += seconds;
		frameTimes.longest = std::max(frameTimes.longest, seconds);
	}
	import.CheckBalance();
	if (renders) {
		Render();
	}
	input.EndFrame();
	if (plays) {
		NoteMissionEnd();
		AutosaveWhenAsked();
	}
	if (onFrame) {
		onFrame();
	}
}

// The module announces the end of a mission in variables. The level continues until somebody ends it.
void Host::NoteMissionEnd() {
	static constexpr const char* RESULTS[] = {"neither", "won", "lost"}; // for the values 3 to 5
	i32 result = console.GetVariableInt("sv_levelresult");
	if (result != missionResult && result >= 3 && result <= 5) {
		recorder.Add(LogKind::Message, 0,
		             Format("mission ended result=%s next=%s reason=%s", RESULTS[result - 3], console.GetVariableString("g_loadmap"),
		                    console.GetVariableString("sv_level_comp_reason")));
	}
	missionResult = result;
}

// Keys wake a sleeping body, speeds alone don't.
static u32 MoveButtons(const UserCmd& command) {
	const std::pair<bool, u32> keys[] = {{command.forward > 0, UB_FORWARD},
	                                     {command.forward < 0, UB_BACK},
	                                     {command.side > 0, UB_RIGHT},
	                                     {command.side < 0, UB_LEFT},
	                                     {command.up > 0, UB_UP}};
	u32 buttons = 0;
	for (const auto& [isDown, button] : keys) {
		buttons |= isDown ? button : 0;
	}
	return buttons;
}

void Host::SendInput() {
	IEntityManager* entities = exports.pEntityManager;
	commandWord++;
	for (i32 i = 0; entities && i < ClientCount(); i++) {
		const Client& client = clients[size_t(i)];
		if (client.connected && !client.bot && client.entity != NO_ENTITY) {
			UserCmd command = client.input;
			command.word = commandWord;
			command.buttons |= MoveButtons(command);
			command.seconds = f32(frameMilliseconds) / 1000;
			entities->UserInput(i, &command);
		}
	}
}

// Reads what the real host would send to the clients after a frame. Returns how many seconds the module took for it.
f64 Host::ReadBack() {
	static constexpr u16 VIEW_IS_FORCED = 0x8;
	IEntityManager* entities = exports.pEntityManager;
	if (!entities) {
		return 0;
	}
	if (const RemovalList* list = entities->GetRemovalList()) {
		removed = *list;
	}
	f64 seconds = 0;
	for (i32 i = 0; i < ClientCount(); i++) {
		Client& client = clients[size_t(i)];
		client.entity = client.connected ? entities->GetClientEntity(i) : NO_ENTITY;
		std::bitset<MAX_ENTITIES> known;
		for (const SentEntity& entity : client.sent) {
			known.set(size_t(entity.number));
		}
		client.sent.clear();
		client.poses.clear();
		if (client.entity == NO_ENTITY) {
			continue;
		}
		profiler.Begin("what clients are sent");
		const auto start = std::chrono::steady_clock::now();
		ReadEntities(i, known);
		entities->GetPlayerState(i, &client.player);
		seconds += SecondsSince(start);
		profiler.End();
		if (client.player.state & VIEW_IS_FORCED) { // somebody has turned him
			client.input.pitch = client.player.viewKick.elevation;
			client.input.yaw = client.player.viewKick.heading;
		}
	}
	return seconds;
}

// A client who gets an entity for the first time needs its whole pose, and later only the changes.
void Host::ReadEntities(i32 number, const std::bitset<MAX_ENTITIES>& known) {
	static constexpr u32 HAS_EXTRA_DATA = 0x4000000;
	IEntityManager* entities = exports.pEntityManager;
	Client& client = clients[size_t(number)];
	const i32 count = std::clamp(entities->GetClientEntityStates(number, sentStates.data(), MAX_ENTITIES), 0, MAX_ENTITIES);
	u32 end = 0; // of the poses so far
	for (const CEntityState& state : std::span(sentStates).first(size_t(count))) {
		const u32 begin = end;
		if (state.dwFlags & HAS_EXTRA_DATA) {
			void* pose = nullptr;
			const i32 size = entities->GetEntityExtraData(state.dwNumber, &pose, !known[size_t(state.dwNumber)]);
			if (size > 0 && pose) {
				client.poses.append(static_cast<const char*>(pose), size_t(size));
				end += u32(size);
			}
		}
		client.sent.push_back({state.dwNumber, state.dwFlags, state.dwRenderFlags, begin, end - begin});
	}
}

void Host::Render() {
	if (moduleRunning) {
		exports.CustomRender();
		import.CheckBalance();
	}
}
