#include "host/visit.h"

#include "host/format.h"
#include "host/host.h"
#include "host/script.h"
#include "host/show.h"
#include "host/world/world.h"

#include <cmath>
#include <cstdio>
#include <fstream>
#include <map>

static constexpr const char* VISIT = "visit.txt"; // in the game folder
static constexpr i32 SECONDS = 10;                // without it

static void TellLevel(Host& host) {
	std::string rooms;
	BBox box;
	for (i32 room = 0; FindRoomBox(host, room, &box); room++) {
		rooms += Format("%s%s (%g x %g m)", room ? ", " : "", RoomName(host, room).c_str(), (box.max.x - box.min.x) / 1000,
		                (box.max.z - box.min.z) / 1000);
	}
	std::map<std::string, i32> kinds;
	i32 kept = 0;
	IEntityManager* entities = host.exports.pEntityManager;
	for (i32 index = entities ? entities->GetFirstEntity() : -1; index >= 0; index = entities->GetNextEntity(index)) {
		const std::string kind = EntityTypeName(host, index);
		(kind.empty() ? kept : kinds[kind])++;
	}
	std::string list;
	for (const auto& [kind, count] : kinds) {
		list += (list.empty() ? "" : ", ") + Format("%d %s", count, kind.c_str());
	}
	if (kept > 0) {
		list += (list.empty() ? "" : ", ") + Format("and %d kept ready outside the rooms", kept);
	}
	std::printf("rooms: %s\nentities: %s\n\n", rooms.c_str(), list.empty() ? "none" : list.c_str());
}

// Tells changes that a person would notice: what the players do, what disappears, and what the module says and shows.
class Teller {
public:
	explicit Teller(Host& host) : host(host) {}

	void Tell() {
		TellLog();
		for (i32 i = 0; i < host.ClientCount(); i++) {
			const Client& client = host.GetClient(i);
			CEntityState* state = client.entity == NO_ENTITY ? nullptr : host.exports.pEntityManager->GetEntityState(client.entity);
			if (state && state->room >= 0) {
				TellPlayer(client, *state, seen[i]);
			}
		}
		TellGone();
	}

	// All of the way on the ground, in thousandths of a metre.
	f32 GetWay(i32 client) { return seen[client].way; }

	void Line(const std::string& text) {
		// The same line again and again tells nothing new.
		if (text == last) {
			repeats++;
			return;
		}
		if (repeats > 0) {
			std::printf("          (%d times more)\n", repeats);
		}
		repeats = 0;
		last = text;
		std::printf("%7.2f s  %s\n", f64(host.clock.f - start), text.c_str());
	}

private:
	// What was seen of a player last.
	struct Seen {
		i32 room = -1;
		i32 weapon = 0;
		i32 clip = 0;
		f32 shotTime = 0;
		f32 height = 0;
		f32 way = 0;
		QVec3 place;
	};

	void TellPlayer(const Client& client, const CEntityState& state, Seen& last) {
		static constexpr f32 STOREY = 1000, SAME_BURST = 0.5f;
		static constexpr u16 ON_GROUND = 1;
		const PlayerStateRecord& player = client.player;
		last.way += last.room == -1 ? 0 : std::hypot(player.origin.x - last.place.x, player.origin.z - last.place.z);
		last.place = player.origin;
		if (state.room != last.room) {
			last.room = state.room;
			Line(client.name + " is in " + RoomName(host, state.room));
		}
		if ((player.state & ON_GROUND) && std::fabs(player.origin.y - last.height) >= STOREY) {
			last.height = std::round(player.origin.y / 100) * 100 + 0.0f; // no negative zero
			Line(Format("%s stands %.1f m high", client.name.c_str(), f64(last.height) / 1000));
		}
		const i32 weapon = player.weapon.weapon, clip = player.weapon.ammo;
		const char* name = host.exports.pWeaponManager ? host.exports.pWeaponManager->GetWeaponName(weapon) : nullptr;
		if (weapon != last.weapon && weapon > 0 && name) {
			Line(client.name + " holds the " + name);
		} else if (weapon == last.weapon && clip < last.clip && name) {
			if (host.clock.f - last.shotTime > SAME_BURST) {
				Line(client.name + " fires the " + name);
			}
			last.shotTime = host.clock.f;
		}
		last.weapon = weapon;
		last.clip = clip;
	}

	// Things that had a name when the level began.
	void TellGone() {
		IEntityManager* entities = host.exports.pEntityManager;
		if (names.empty()) {
			for (i32 index = entities->GetFirstEntity(); index >= 0; index = entities->GetNextEntity(index)) {
				const std::string name = EntityName(host, index);
				if (name != std::to_string(index) && entities->GetEntityState(index)->room >= 0) {
					names[index] = name;
				}
			}
		}
		for (auto entry = names.begin(); entry != names.end();) {
			const CEntityState* state = entities->IsEntityRemoved(entry->first) ? nullptr : entities->GetEntityState(entry->first);
			if (state && state->room >= 0) {
				++entry;
				continue;
			}
			Line("gone: " + entry->second);
			entry = names.erase(entry);
		}
	}

	void TellLog() {
		static const std::map<LogKind, const char*> words = {
			{LogKind::Print, ""},
			{LogKind::Notice, "notice: "},
			{LogKind::Sound, "sound: "},
			{LogKind::Message, "message: "},
		};
		for (size_t i = host.recorder.IndexAfter(told); i < host.recorder.log.size(); i++) {
			const LogEntry& entry = host.recorder.log[i];
			// What is told at once; steps of the visit and footsteps, and what only clients understand.
			const auto has = [&](const char* text) { return entry.text.find(text) != std::string::npos; };
			if (entry.isTrouble || has("script_line") || has("/steps/") || entry.text.starts_with("event ")) {
				continue;
			}
			if (auto word = words.find(entry.kind); word != words.end()) {
				Line(word->second + entry.text.substr(0, entry.text.find_last_not_of("\r\n") + 1));
			}
			told = entry.number;
		}
	}

	Host& host;
	f32 start = host.clock.f;
	u64 told = 0;
	std::map<i32, Seen> seen;         // by client
	std::map<i32, std::string> names; // of what is still there
	std::string last;
	i32 repeats = 0;
};

// Walks from room to room and back, through the middles of the portals. What he can't reach he tells, and leaves out.
class Walker {
public:
	Walker(Host& host, Teller& teller) : host(host), teller(teller) {}

	void Steer(Client& client) {
		static constexpr f32 SPEED = 4000, ARRIVED = 700, DEGREES = 57.29578f;
		const QVec3& at = client.player.origin;
		if (client.entity == NO_ENTITY) {
			return;
		}
		if (way.empty()) {
			std::vector<bool> seen(MAX_ROOMS);
			Plan(host.exports.pEntityManager->GetEntityState(client.entity)->room, seen);
		}
		if (way.empty()) {
			return;
		}
		const f32 left = std::hypot(way[next].x - at.x, way[next].z - at.z);
		const bool isStuck = IsStuck(left);
		if (isStuck) {
			teller.Line(Format("%s is stuck at %.0f %.0f %.0f, on the way to %.0f %.0f", client.name.c_str(), f64(at.x), f64(at.y),
			                   f64(at.z), f64(way[next].x), f64(way[next].z)));
		}
		if (isStuck || left < ARRIVED) {
			next = (next + 1) % way.size();
			nearest = INFINITY;
		}
		client.input.forward = SPEED;
		client.input.yaw = std::atan2(way[next].z - at.z, way[next].x - at.x) * DEGREES;
	}

private:
	// He has come no nearer for a while.
	bool IsStuck(f32 left) {
		static constexpr f32 LEAST_WAY = 100, PATIENCE = 2;
		if (left < nearest - LEAST_WAY) {
			nearest = left;
			nearestTime = host.clock.f;
		}
		return host.clock.f - nearestTime > PATIENCE;
	}

	// Adds the way through all rooms that can be reached from this one, and back to it.
	void Plan(i32 room, std::vector<bool>& seen) {
		BBox box;
		if (!FindRoomBox(host, room, &box)) {
			return;
		}
		const QVec3 middle = {(box.min.x + box.max.x) / 2, box.min.y, (box.min.z + box.max.z) / 2};
		seen[size_t(room)] = true;
		way.push_back(middle);
		for (i32 other = 0; other < MAX_ROOMS && host.world->GetRoom(other); other++) {
			i32 portal = seen[size_t(other)] ? -1 : host.world->GetPortalBetween(room, other);
			if (portal >= 0) {
				way.push_back(host.world->PortalCentre(portal));
				Plan(other, seen);
				way.push_back(host.world->PortalCentre(portal));
				way.push_back(middle);
			}
		}
	}

	Host& host;
	Teller& teller;
	std::vector<QVec3> way;
	size_t next = 0;
	f32 nearest = INFINITY; // that he has come to the next point, and when
	f32 nearestTime = 0;
};

// An error text with the step's line, or empty.
static std::string PlayVisit(Host& host, std::istream& steps) {
	ScriptRunner runner(host, [](const std::string&) {});
	i32 number = 0;
	for (std::string line; std::getline(steps, line);) {
		number++;
		if (std::string error = runner.RunLine(line); !error.empty()) {
			return Format("%s:%d: %s", VISIT, number, error.c_str());
		}
	}
	return "";
}

static void WalkAround(Host& host, Teller& teller) {
	Walker walker(host, teller);
	const i32 frames = SECONDS * 1000 / host.frameMilliseconds;
	for (i32 frame = 0; frame < frames; frame++) {
		walker.Steer(host.GetClient(0));
		host.RunFrame();
	}
}

std::string VisitLevel(Host& host, const std::string& level) {
	std::printf("%s\n\nlevel: %s\n", host.ModuleVersion().c_str(), level.c_str());
	host.console.SetVariableInt("lua_script_log", 1); // for what scripts print
	host.ConnectClient(0, "Visitor");
	Teller teller(host);
	if (std::string error = host.StartLevel(level); !error.empty()) {
		return error;
	}
	host.console.SetVariableInt("g_developer", 1); // the same for state machines; while a level starts, it makes much else print
	TellLevel(host);
	teller.Tell();

	host.onFrame = [&teller] { teller.Tell(); };
	std::string problem;
	if (std::ifstream steps(VISIT); steps && level == SAMPLE_LEVEL) {
		problem = PlayVisit(host, steps);
	} else {
		WalkAround(host, teller);
	}
	host.onFrame = nullptr;

	const FrameTimes& times = host.frameTimes;
	const f32 way = teller.GetWay(0);
	const std::string walk = way >= 100 ? Format("walked %.1f m", f64(way) / 1000) : "stood still";
	std::printf("\n%.0f s played in %llu frames of %d ms; the player %s\n", f64(times.frames) * host.frameMilliseconds / 1000,
	            (unsigned long long)times.frames, host.frameMilliseconds, walk.c_str());
	std::printf("milliseconds of real time for each frame:\n%s", ShowTimes(host, "").c_str());
	host.EndLevel();
	std::printf("memory after the level:");
	for (const TagReport& tag : host.memoryAfterLevel) {
		if (tag.blocks) {
			std::printf(" %s %zu KB", tag.name.c_str(), (tag.bytes + 1023) / 1024);
		}
	}
	std::printf("\n");
	return problem;
}
