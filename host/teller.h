// Tells what happens in a level as a person would see it: who goes where, who shoots at whom, who falls.
#pragma once

#include "host/host.h"

#include <map>
#include <string>
#include <vector>

class Teller {
public:
	explicit Teller(Host& host) : host(host) {}

	// What has happened since the last call.
	void Tell();
	// The same line again and again is only counted.
	void Line(const std::string& text);
	// All of a player's way on the ground, in thousandths of a metre.
	f32 GetWay(i32 client) { return players[client].way; }

private:
	// What was seen of them last.
	struct Player {
		i32 room = -1;
		i32 weapon = 0;
		f32 height = 0;
		f32 way = 0;
		QVec3 place;
	};
	struct Creature {
		std::string name;
		std::string deed;
		f32 health = 0;
	};
	// Shots that follow one another.
	struct Burst {
		i32 target = NO_ENTITY;
		i32 shots = 0, hits = 0;
		f32 first = 0, last = 0; // time
	};

	// --- The level (teller.cpp)
	void TellLog();
	void TellEntry(const LogEntry& entry);
	void TellSound(const std::string& text);
	void TellText(const ClientFXRecord& text);
	void TellPlayer(const Client& client, const CEntityState& state, Player& seen);
	void TellGone();

	// --- The fight (teller_fight.cpp)
	void TellShots();
	void AddShot(const ClientFXRecord& shot, i32 victim);
	void EndBurst(i32 shooter, Burst& burst);
	void TellCreatures();
	void TellDeed(Creature& creature, const CEntityState& state);
	i32 FindAimedAt(i32 shooter, const QVec3& start, const QVec3& end);
	std::string GetName(i32 entity);
	f32 GetHealth(i32 entity);

	Host& host;
	f32 start = host.clock.f;
	u64 told = 0;
	size_t effectsTold = 0;
	std::map<i32, Player> players;     // by client
	std::map<i32, Creature> creatures; // by entity
	std::map<i32, Burst> bursts;       // by the shooter
	std::map<i32, std::string> things; // with a name, that are still there
	std::string last;
	i32 repeats = 0;
};
