#include "host/host.h"

#include "host/format.h"
#include "host/world/model_store.h"
#include "host/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

Host::Host() {
	gm = &import;
	im = &memory;
	// Puts saved games into the game folder instead of the user's documents. Tests have a folder of their own.
	setenv("halvorstein2_dev_vers", "1", 0);

	models = std::make_unique<ModelStore>(MakeReader(), clock, recorder);
	world = MakeWorld();

	import.pConsole = &console;
	import.pCmd = &commands;
	import.pFS = &files;
	import.pMemory = &memory;
	import.pClock = &clock;
	import.pCM = &resources;
	import.pWorld = world.get();
	import.pInput = &input;
	import.pRender = &renderer;
	import.pSound = &sounds;
	import.pStrings = &strings;

	commands.onClientLine = [this](i32 client, const char* line) {
		if (levelRunning && exports.pEntityManager) {
			exports.pEntityManager->ClientCommand(client, line);
		}
	};
	commands.mayDoAll = [this](i32 client) { return IsAdmin(client); };
	std::string content;
	if (files.ReadAll("texts.txt", &content)) {
		texts.Load(content);
	} else {
		recorder.Add(LogKind::Warning, 0, "texts.txt is missing, so players get no notices");
	}
}

FileReader Host::MakeReader() {
	return [this](const std::string& name, std::string* text) { return files.ReadAll(name.c_str(), text); };
}

std::unique_ptr<World> Host::MakeWorld() {
	return std::make_unique<World>(MakeReader(), *models, clock, recorder);
}

Host::~Host() {
	StopModule();
	if (gm == &import) {
		gm = nullptr;
		im = nullptr;
	}
}

void Host::SetRenderer(bool on) {
	import.pRender = on ? &renderer : nullptr;
	services.pScreenText = on ? &services.screenText : nullptr;
}

const char* Client::Setting(const std::string& setting) const {
	const auto found = settings.find(setting);
	return found == settings.end() ? "" : found->second.c_str();
}

// What else others learn about him.
std::string Client::Info() const {
	return settings.count("gender") ? Format("gender '%s'", Setting("gender")) : "gender 'male'";
}

bool Host::IsClientConnected(i32 client) const {
	return client >= 0 && client < i32(clients.size()) && clients[size_t(client)].connected;
}

bool Host::IsAdmin(i32 client) {
	const bool owns = client == 0 && console.GetVariableInt("sv_localhost") && !console.GetVariableInt("sv_dedicated");
	return client < 0 || owns || admins.count(client) != 0;
}

i32 Host::FindFreeClient() {
	const i32 limit = serverFull ? 0 : console.GetVariableInt("sv_maxclients");
	for (i32 client = 0; client < limit; client++) {
		if (!IsClientConnected(client)) {
			return client;
		}
	}
	return -1;
}

std::string Host::ConnectClient(i32 client, const std::string& name) {
	if (client < 0 || client >= MAX_CLIENTS) {
		return Format("there is no client number %d", client);
	}
	if (IsClientConnected(client)) {
		return Format("client %d is connected already", client);
	}
	const i32 limit = console.GetVariableInt("sv_maxclients");
	if (std::count_if(clients.begin(), clients.end(), [](const Client& other) { return other.connected; }) >= limit) {
		return Format("the server is full: sv_maxclients is %d", limit);
	}
	AddClient(client, name, false);
	if (levelRunning) {
		JoinLevel(client, NO_ENTITY);
	}
	return "";
}

void Host::AddClient(i32 client, const std::string& name, bool bot) {
	clients.resize(std::max(clients.size(), size_t(client) + 1));
	Client& who = clients[size_t(client)];
	who = {};
	who.connected = true;
	who.bot = bot;
	who.name = name;
}

// Tells the module about a client and gives him a body, or the body that a bot has already.
void Host::JoinLevel(i32 client, i32 body) {
	IEntityManager* entities = exports.pEntityManager;
	if (!entities) {
		return;
	}
	const Client& who = clients[size_t(client)];
	entities->ClientConnect(client, who.name.c_str(), who.Setting("model"), "", who.Info().c_str());
	SendSettings(client);
	entities->ClientSpawn(client, body);
	// He sends commands from the next frame on.
	clients[size_t(client)].entity = entities->GetClientEntity(client);
}

void Host::SendSettings(i32 client) {
	static constexpr i32 MAX_SETTINGS = 64;
	IEntityManager* entities = exports.pEntityManager;
	entities->InitClientConfigVars(client, MAX_SETTINGS);
	for (const auto& [name, value] : clients[size_t(client)].settings) {
		entities->SetClientConfigVar(client, name.c_str(), value.c_str());
	}
}

void Host::SetClientSetting(i32 client, const std::string& name, const std::string& value) {
	if (!IsClientConnected(client)) {
		return;
	}
	Client& who = clients[size_t(client)];
	(name == "name" ? who.name : who.settings[name]) = value;
	IEntityManager* entities = levelRunning ? exports.pEntityManager : nullptr;
	if (entities && (name == "name" || name == "model" || name == "gender")) {
		entities->ChangeClientInfo(client, who.name.c_str(), who.Setting("model"), "", who.Info().c_str());
	} else if (entities) {
		entities->SetClientConfigVar(client, name.c_str(), value.c_str());
	}
}

void Host::DisconnectClient(i32 client) {
	if (IsClientConnected(client)) {
		clients[size_t(client)].connected = false;
		if (levelRunning && exports.pEntityManager) {
			exports.pEntityManager->ClientDisconnect(client);
		}
	}
}

void Host::RunQueued() {
	commands.RunWaiting();
	// A request may add new ones, which wait for the next frame.
	for (i32 item : std::exchange(menuChoices, {})) {
		services.menu.Choose(item);
	}
	for (i32 client : std::exchange(kicks, {})) {
		if (!IsClientConnected(client)) {
			recorder.Add(LogKind::Warning, 0, Format("nobody has the number %d; show_players_id lists the players", client));
		}
		DisconnectClient(client);
	}
	for (const Bot& bot : std::exchange(bots, {})) {
		i32 client = FindFreeClient();
		if (client < 0) {
			recorder.Add(LogKind::Warning, 0, "Server: no room for the bot \"" + bot.name + "\"");
			continue;
		}
		AddClient(client, bot.name, true);
		JoinLevel(client, bot.body);
	}
}
