#include "host/visit.h"

#include "host/format.h"
#include "host/host.h"
#include "host/script.h"
#include "host/show.h"
#include "host/teller.h"
#include "host/world/world.h"

#include <cmath>
#include <cstdio>
#include <fstream>
#include <map>

static constexpr const char* VISIT = "visit.txt"; // in the game folder
static constexpr i32 SECONDS = 10;                // length of a visit without that file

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
	// Whether he hasn't got nearer for a while.
	bool IsStuck(f32 left) {
		static constexpr f32 LEAST_WAY = 100, PATIENCE = 2;
		if (left < nearest - LEAST_WAY) {
			nearest = left;
			nearestTime = host.clock.f;
		}
		return host.clock.f - nearestTime > PATIENCE;
	}

	// Adds the way through all rooms that can be reached from this one, and back.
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
	f32 nearest = INFINITY; // shortest distance so far to the next point, and when he got there
	f32 nearestTime = 0;
};

static bool HasFallen(const Host& host, const Client& visitor) {
	return visitor.player.health <= 0 && host.frameTimes.frames > 0;
}

// Returns the text of an error with the line of the step, or an empty text.
static std::string PlayVisit(Host& host, std::istream& steps) {
	ScriptRunner runner(host, [](const std::string&) {});
	i32 number = 0;
	const Client& visitor = host.GetClient(0);
	for (std::string line; std::getline(steps, line);) {
		number++;
		std::string error = runner.RunLine(line);
		if (HasFallen(host, visitor)) {
			break;
		}
		if (!error.empty()) {
			return Format("%s:%d: %s", VISIT, number, error.c_str());
		}
	}
	return "";
}

static void WalkAround(Host& host, Teller& teller) {
	Walker walker(host, teller);
	const i32 frames = SECONDS * 1000 / host.frameMilliseconds;
	const Client& visitor = host.GetClient(0);
	for (i32 frame = 0; frame < frames && !HasFallen(host, visitor); frame++) {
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
	// The same for state machines. It is set only now, because it prints too much while a level starts.
	host.console.SetVariableInt("g_developer", 1);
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
