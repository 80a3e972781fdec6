// The steps of players: connecting, looking, walking, pressing keys.
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "host/format.h"
#include "host/script.h"
#include "host/show.h"

#include <cmath>

static std::string NotConnected(const std::string& client) {
	return "client \"" + client + "\" is not connected";
}

static bool ReadClient(const Host& host, const std::string& word, i32* client) {
	return ReadNumber(word, client) && host.IsClientConnected(*client);
}

std::string ScriptRunner::Connect(const std::string& rest) {
	std::string name = rest;
	i32 client;
	if (!ReadNumber(TakeWord(name), &client) || name.empty()) {
		return "connect needs a client's number and his name";
	}
	return host.ConnectClient(client, name);
}

std::string ScriptRunner::Change(const std::string& rest) {
	std::string value = rest;
	const std::string who = TakeWord(value), setting = TakeWord(value);
	i32 client;
	if (!ReadClient(host, who, &client)) {
		return NotConnected(who);
	}
	if (value.empty()) {
		return "change needs a client, the name of a setting and its value";
	}
	host.SetClientSetting(client, setting, value);
	return "";
}

std::string ScriptRunner::Disconnect(const std::string& rest) {
	i32 client;
	if (!ReadClient(host, rest, &client)) {
		return NotConnected(rest);
	}
	host.DisconnectClient(client);
	return "";
}

static u32 FindButton(const std::string& word) {
#define BUTTON_ROW(id, bit, name) {name, bit},
	static constexpr std::pair<const char*, u32> buttons[] = {FOR_EACH_USER_BUTTON(BUTTON_ROW)};
#undef BUTTON_ROW
	for (const auto& [name, bit] : buttons) {
		if (name && word == name) {
			return bit;
		}
	}
	return 0;
}

// Reads "forward=4800". Returns an empty text, or what is wrong.
static std::string ReadInputValue(UserCmd& command, const std::string& word) {
	const std::pair<const char*, f32*> fields[] = {
		{"pitch", &command.pitch}, {"yaw", &command.yaw}, {"forward", &command.forward}, {"side", &command.side}, {"up", &command.up}};
	const size_t equals = std::min(word.find('='), word.size());
	const std::string key = word.substr(0, equals), value = word.substr(std::min(equals + 1, word.size()));
	i32 buttons;
	if (key == "buttons") {
		if (!ReadNumber(value, &buttons)) {
			return "\"" + word + "\" needs a number";
		}
		command.buttons |= u32(buttons);
		return "";
	}
	for (auto [name, field] : fields) {
		if (key == name) {
			return ReadDecimal(value, field) ? "" : "\"" + word + "\" needs a number";
		}
	}
	return "unknown input \"" + word + "\"";
}

// A line names all the keys that the player holds down, and the others are released. He continues to look in the same
// direction.
std::string ScriptRunner::Input(const std::string& rest) {
	std::string words = rest;
	const std::string who = TakeWord(words);
	i32 client;
	if (!ReadClient(host, who, &client)) {
		return NotConnected(who);
	}
	UserCmd command{};
	command.pitch = host.GetClient(client).input.pitch;
	command.yaw = host.GetClient(client).input.yaw;
	while (!words.empty()) {
		const std::string word = TakeWord(words);
		if (const u32 button = FindButton(word)) {
			command.buttons |= button;
		} else if (std::string error = ReadInputValue(command, word); !error.empty()) {
			return error;
		}
	}
	host.GetClient(client).input = command;
	return "";
}

static CEntityState* FindBody(Host& host, i32 client) {
	IEntityManager* entities = host.exports.pEntityManager;
	const i32 body = entities && host.IsLevelRunning() ? host.GetClient(client).entity : NO_ENTITY;
	return body == NO_ENTITY ? nullptr : entities->GetEntityState(body);
}

static void TurnTo(UserCmd& command, const QVec3& direction) {
	const QEuler angles = VectorToAngles(direction);
	command.pitch = -angles.elevation;
	command.yaw = -angles.heading;
}

std::string ScriptRunner::Look(const std::string& rest) {
	std::string name = rest;
	const std::string who = TakeWord(name);
	i32 client;
	if (!ReadClient(host, who, &client)) {
		return NotConnected(who);
	}
	const CEntityState* body = FindBody(host, client);
	const i32 index = FindEntity(host, name);
	const CEntityState* target = index < 0 ? nullptr : host.exports.pEntityManager->GetEntityState(index);
	if (!body || !target) {
		return body ? "there is no entity \"" + name + "\"" : "client " + who + " has no body";
	}
	Client& player = host.GetClient(client);
	TurnTo(player.input, target->origin + BBoxCenter(target->localBox) - body->origin - player.player.eyeOffset);
	return "";
}

// Walks straight to the place at full speed. Only the horizontal distance counts, because he may climb or fall.
std::string ScriptRunner::Walk(const std::string& rest) {
	static constexpr f32 ARRIVED = 150, SPEED = 4800;
	static constexpr i32 PATIENCE = 1000; // milliseconds without getting nearer
	std::string words = rest;
	const std::string who = TakeWord(words), x = TakeWord(words);
	i32 client;
	QVec3 goal;
	if (!ReadClient(host, who, &client)) {
		return NotConnected(who);
	}
	if (!ReadDecimal(x, &goal.x) || !ReadDecimal(words, &goal.z)) {
		return "walk needs a client and a place x z";
	}
	if (!FindBody(host, client)) {
		return "client " + who + " has no body";
	}
	f32 nearest = INFINITY;
	for (i32 waited = 0; waited <= PATIENCE; waited += std::max(host.frameMilliseconds, 1)) {
		const CEntityState* body = FindBody(host, client);
		if (!body) {
			return "client " + who + " has lost his body on the way";
		}
		const QVec3 way = Horizontal(goal - body->origin);
		const f32 left = std::hypot(way.x, way.z);
		UserCmd& input = host.GetClient(client).input;
		input.forward = left < ARRIVED ? 0 : SPEED;
		if (left < ARRIVED) {
			return "";
		}
		if (left < nearest - 1) {
			nearest = left;
			waited = 0;
		}
		TurnTo(input, way);
		host.RunFrame();
	}
	const CEntityState* body = FindBody(host, client);
	Client& walker = host.GetClient(client);
	walker.input.forward = 0;
	if (!body) {
		return "client " + who + " has lost his body on the way";
	}
	const char* state = walker.player.health > 0 ? " is stuck at " : " lies dead at ";
	return "client " + who + state + TripleText(body->origin.x, body->origin.y, body->origin.z);
}

std::string ScriptRunner::Admin(const std::string& rest) {
	std::string words = rest;
	const std::string who = TakeWord(words);
	i32 client;
	if (!ReadClient(host, who, &client)) {
		return NotConnected(who);
	}
	if (words != "on" && words != "off") {
		return "admin needs a client, and \"on\" or \"off\"";
	}
	words == "on" ? void(host.admins.insert(client)) : void(host.admins.erase(client));
	return words == "off" && host.IsAdmin(client) ? "client " + who + " plays at the server's own machine and keeps his rights" : "";
}
