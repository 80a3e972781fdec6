#include "host/teller.h"

#include "host/format.h"
#include "host/show.h"
#include "host/utf16.h"
#include "host/world/world.h"

#include <cmath>
#include <cstdio>

void Teller::Tell() {
	TellLog();
	TellShots();
	TellCreatures();
	for (i32 i = 0; i < host.ClientCount(); i++) {
		const Client& client = host.GetClient(i);
		const CEntityState* state = client.entity == NO_ENTITY ? nullptr : host.exports.pEntityManager->GetEntityState(client.entity);
		if (state && state->room >= 0) {
			TellPlayer(client, *state, players[i]);
		}
	}
	TellGone();
}

void Teller::Line(const std::string& text) {
	if (text == last) {
		repeats++;
		return;
	}
	if (repeats > 0) {
		std::printf("          (%s more)\n", repeats == 1 ? "once" : Format("%d times", repeats).c_str());
	}
	repeats = 0;
	last = text;
	std::printf("%7.2f s  %s\n", f64(host.clock.f - start), text.c_str());
}

void Teller::TellPlayer(const Client& client, const CEntityState& state, Player& seen) {
	static constexpr f32 STOREY = 1000;
	static constexpr u16 ON_GROUND = 1;
	const PlayerStateRecord& player = client.player;
	seen.way += seen.room == -1 ? 0 : std::hypot(player.origin.x - seen.place.x, player.origin.z - seen.place.z);
	seen.place = player.origin;
	if (state.room != seen.room) {
		seen.room = state.room;
		Line(client.name + " is in " + RoomName(host, state.room));
	}
	if ((player.state & ON_GROUND) && std::fabs(player.origin.y - seen.height) >= STOREY) {
		seen.height = std::round(player.origin.y / 100) * 100 + 0.0f; // no negative zero
		Line(Format("%s stands %.1f m high", client.name.c_str(), f64(seen.height) / 1000));
	}
	const i32 weapon = player.weapon.weapon;
	const char* name = host.exports.pWeaponManager ? host.exports.pWeaponManager->GetWeaponName(weapon) : nullptr;
	if (weapon != seen.weapon && weapon > 0 && name) {
		Line(client.name + " holds the " + name);
	}
	seen.weapon = weapon;
}

// Things that had a name when the level began.
void Teller::TellGone() {
	IEntityManager* entities = host.exports.pEntityManager;
	if (things.empty()) {
		for (i32 index = entities->GetFirstEntity(); index >= 0; index = entities->GetNextEntity(index)) {
			const std::string name = EntityName(host, index);
			if (name != std::to_string(index) && entities->GetEntityState(index)->room >= 0) {
				things[index] = name;
			}
		}
	}
	for (auto entry = things.begin(); entry != things.end();) {
		const CEntityState* state = entities->IsEntityRemoved(entry->first) ? nullptr : entities->GetEntityState(entry->first);
		if (state && state->room >= 0) {
			++entry;
			continue;
		}
		Line("gone: " + entry->second);
		entry = things.erase(entry);
	}
}

// --- What the module says

void Teller::TellLog() {
	for (size_t i = host.recorder.IndexAfter(told); i < host.recorder.log.size(); i++) {
		const LogEntry& entry = host.recorder.log[i];
		told = entry.number;
		if (!entry.isTrouble) { // warnings and errors have already been printed
			TellEntry(entry);
		}
	}
}

// Notes for developers, and what only clients understand, are left out.
void Teller::TellEntry(const LogEntry& entry) {
	static constexpr char FROM_SCRIPT[] = "LUA Message: ";
	const std::string text = entry.text.substr(0, entry.text.find_last_not_of("\t\r\n") + 1);
	if (entry.kind == LogKind::Sound) {
		TellSound(text);
	} else if (entry.kind == LogKind::Print && text.starts_with(FROM_SCRIPT)) {
		Line("a script says: " + text.substr(sizeof FROM_SCRIPT - 1));
	} else if (entry.kind == LogKind::Print && entry.frame > 0 && !text.starts_with("LUA: file")) {
		Line(text);
	} else if (entry.kind == LogKind::Message && text.starts_with("hud ")) {
		const size_t end = text.rfind('"'), begin = text.rfind('"', end - 1) + 1;
		Line("on the screen: " + text.substr(begin, end - begin));
	}
}

// A hint, or what somebody says. A key that texts.txt doesn't have is shown itself.
void Teller::TellText(const ClientFXRecord& text) {
	i32 kind = 0;
	const std::string words = Utf16ToUtf8(host.texts.GetText(text.text, &kind));
	Line((text.originator == NO_ENTITY ? "on the screen: " : GetName(text.originator) + " says: ") + words);
}

// The word behind a key, as in "name=waves/doors/slide_open entity=door_hall".
static std::string FindValue(const std::string& text, const std::string& key) {
	const size_t at = text.find(key + "=");
	const size_t from = at == text.npos ? text.size() : at + key.size() + 1;
	return text.substr(from, text.find(' ', from) - from);
}

void Teller::TellSound(const std::string& text) {
	// What soldiers of the sample game shout, as its scripts/_templates/cry_people names the files.
	static constexpr std::pair<const char*, const char*> VOICES[] = {{"there", "has noticed an enemy"},
	                                                                 {"lost", "has lost sight of his enemy"},
	                                                                 {"got_him", "cheers: his enemy is dead"},
	                                                                 {"grenade", "warns of a grenade"},
	                                                                 {"catch", "throws a grenade"},
	                                                                 {"hold", "calls to hold the position"},
	                                                                 {"charge", "leads an attack"},
	                                                                 {"go", "calls to go on"},
	                                                                 {"stunned", "is stunned"}};
	const std::string name = FindValue(text, "name"), who = FindValue(text, "entity");
	const std::string sound = name.substr(name.rfind('/') + 1);
	if (name.find("/people/") == name.npos) {
		if (name.find("/steps/") == name.npos && who != "UNNAMED" && sound != "?") {
			Line(who + " sounds: " + sound);
		}
		return;
	}
	for (const auto& [voice, meaning] : VOICES) {
		if (sound == voice) {
			Line(who + " " + meaning);
		}
	}
}
