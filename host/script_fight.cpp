// The script step with which a player fights by himself.
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "host/script.h"
#include "host/show.h"
#include "host/world/world.h"

#include <cmath>

namespace {

// He looks out for soldiers where he begins, and shoots at the nearest one in short bursts. As long as they are far, and when he is
// hit or has to load, he hides behind his cover.
class Fighter {
public:
	Fighter(Host& host, Client& client, const QVec3& cover, const std::string& friends)
		: host(host), client(client), cover(cover), friends(friends) {}

	void Steer();
	// Nobody has been in sight for a while.
	bool IsOver() const { return host.clock.f - lastSeen > 8; }

private:
	struct Target {
		QVec3 way; // from his eyes
		f32 distance = INFINITY;
	};
	Target FindTarget() const;
	void Shoot(const Target& target);
	bool RunTo(const QVec3& place); // false when he is there

	Host& host;
	Client& client;
	const QVec3 cover;
	const std::string friends; // their names between blanks
	const QVec3 post = client.player.origin;
	f32 health = f32(client.player.health);
	f32 lastSeen = host.clock.f;
	f32 hiddenUntil = 0;
	f32 lookedOut = 0; // when he did something else last
};

} // namespace

Fighter::Target Fighter::FindTarget() const {
	static constexpr i32 LETS_SHOTS_PASS = 2;
	static constexpr BBox LINE = {};
	IEntityManager* entities = host.exports.pEntityManager;
	IEntityEditor* editor = host.exports.pEntityEditor;
	static constexpr QVec3 STANDING_EYES = {0, 1650, 0};
	const QVec3 eyes = client.player.origin + STANDING_EYES;
	Target best;
	for (i32 index = entities->GetFirstEntity(); index >= 0; index = entities->GetNextEntity(index)) {
		const CEntityState& state = *entities->GetEntityState(index);
		if (state.room < 0 || EntityTypeName(host, index) != "monster" || editor->GetEntityHealth(editor->GetEntityByIndex(index)) <= 0 ||
		    friends.find(' ' + EntityName(host, index) + ' ') != std::string::npos) {
			continue;
		}
		const QVec3 chest = state.origin + BBoxCenter(state.localBox) + QVec3{0, 250, 0};
		const f32 distance = Distance(chest, eyes);
		TraceResult way{};
		host.world->Trace(&way, &eyes, &chest, &LINE, LETS_SHOTS_PASS);
		if (way.fraction >= 1 && distance < best.distance) {
			best = {chest - eyes, distance};
		}
	}
	return best;
}

void Fighter::Steer() {
	static constexpr f32 WHEN_HIT = 1.5f, WHILE_LOADING = 3, WAITS = 3, LOOKS_OUT = 1, RANGE = 30000, CLOSE = 10000;
	const f32 now = host.clock.f, healthNow = f32(client.player.health);
	UserCmd& input = client.input;
	input.buttons = 0;
	input.forward = 0;
	const auto hide = [&](f32 seconds) { hiddenUntil = std::max(hiddenUntil, now + seconds); };
	if (healthNow < health) {
		hide(WHEN_HIT);
	}
	health = healthNow;
	const bool isEmpty = client.player.weapon.ammo == 0;
	if (isEmpty && now >= hiddenUntil) {
		input.buttons = UB_RELOAD;
		hide(WHILE_LOADING);
	}
	const Target target = FindTarget();
	if (std::isfinite(target.distance)) {
		lastSeen = now;
	}
	if (!isEmpty && target.distance < (now < hiddenUntil ? CLOSE : RANGE)) {
		Shoot(target);
		lookedOut = now;
	} else if (now < hiddenUntil) {
		input.buttons |= RunTo(cover) ? 0u : u32(UB_DUCK);
		lookedOut = now;
	} else if (!RunTo(post) && now - lookedOut > LOOKS_OUT) {
		hide(WAITS);
	}
}

bool Fighter::RunTo(const QVec3& place) {
	static constexpr f32 THERE = 200, SPEED = 4800;
	const QVec3 way = place - client.player.origin;
	if (std::hypot(way.x, way.z) < THERE) {
		return false;
	}
	client.input.yaw = -VectorToAngles(way).heading;
	client.input.forward = SPEED;
	return true;
}

void Fighter::Shoot(const Target& target) {
	static constexpr f32 PERIOD = 0.7f, BURST = 0.25f;
	const QEuler angles = VectorToAngles(target.way);
	client.input.pitch = -angles.elevation;
	client.input.yaw = -angles.heading;
	if (std::fmod(host.clock.f, PERIOD) < BURST) {
		client.input.buttons |= UB_FIRE;
	}
}

std::string ScriptRunner::Fight(const std::string& rest) {
	std::string seconds = rest;
	const std::string who = TakeWord(seconds);
	i32 number;
	f32 longest;
	if (!ReadNumber(who, &number) || !host.IsClientConnected(number)) {
		return "client \"" + who + "\" is not connected";
	}
	const std::string time = TakeWord(seconds), x = TakeWord(seconds), z = TakeWord(seconds);
	QVec3 cover;
	if (!ReadDecimal(time, &longest) || !ReadDecimal(x, &cover.x) || !ReadDecimal(z, &cover.z)) {
		return "fight needs a client, how many seconds at most, a place x z for cover, and perhaps the names of his friends";
	}
	if (!host.IsLevelRunning() || host.GetClient(number).entity == NO_ENTITY) {
		return "client " + who + " has no body";
	}
	Client& client = host.GetClient(number);
	Fighter fighter(host, client, cover, ' ' + seconds + ' ');
	for (const f32 end = host.clock.f + longest; host.clock.f < end && client.player.health > 0 && !fighter.IsOver();) {
		fighter.Steer();
		host.RunFrame();
	}
	client.input.buttons = 0;
	return "";
}
