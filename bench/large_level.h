// A level as large as the game allows: rows of rooms with doors between them, solids, crates, triggers and soldiers, and
// a grid of ways through all of it.
#pragma once

#include "engine/types.h"

#include <random>
#include <sstream>
#include <string>
#include <vector>

namespace large_level {

// Each room has 5 rows of 8 nodes. Everything on the floor stands in the middle of four nodes, where it blocks no way.
constexpr i32 ROOM = 10000, WALL = 200, STEP_X = 1250, STEP_Z = 2000, SPOTS_X = 7, SPOTS_Z = 4;
constexpr i32 SOLID_SPOTS = 8; // of the 28 spots of a room; each of the others has room for two crates

struct Place {
	i32 x, z;
};

inline Place FindSpot(i32 spot) {
	return {(spot % SPOTS_X + 1) * STEP_X, (spot / SPOTS_X + 1) * STEP_Z};
}

inline void AddRoom(std::ostringstream& out, i32 side, i32 x, i32 z, std::mt19937& random) {
	const i32 left = x * ROOM, back = z * ROOM;
	out << "room r" << x << "_" << z << "\nvolume " << left << " 0 " << back << " " << left + ROOM << " 6000 " << back + ROOM << "\n";
	out << "box " << left << " -500 " << back << " " << left + ROOM << " 0 " << back + ROOM << " surface 3\n";
	out << "box " << left << " 0 " << back << " " << left + WALL << " 6000 " << back + 4000 << " surface 3\n";
	out << "box " << left << " 0 " << back + 6000 << " " << left + WALL << " 6000 " << back + ROOM << " surface 3\n";
	out << "box " << left << " 2500 " << back + 4000 << " " << left + WALL << " 6000 " << back + 6000 << " surface 3\n";
	for (i32 i = 0; i < 80; i++) {
		const Place spot = FindSpot(i % SOLID_SPOTS);
		const i32 size = 100 + i32(random() % 150), low = i32(random() % 1000);
		const i32 cx = left + spot.x - 225 + i32(random() % 200), cz = back + spot.z - 225 + i32(random() % 200);
		out << "box " << cx << " " << low << " " << cz << " " << cx + size << " " << low + size << " " << cz + size << " turn 0 "
			<< random() % 90 << " 0 surface 2\n";
	}
	if (x > 0) {
		out << "portal " << x * side + z + 1 << " r" << x - 1 << "_" << z << " r" << x << "_" << z << " " << left << " 1000 " << back + 5000
			<< "\n";
	}
	if (z > 0) {
		out << "portal " << 1000 + x * side + z << " r" << x << "_" << z - 1 << " r" << x << "_" << z << " " << left + 5000 << " 1000 "
			<< back << "\n";
	}
}

// Only the rooms and their solids.
inline std::string MakeRooms(i32 side) {
	std::ostringstream out;
	std::mt19937 random(1);
	for (i32 x = 0; x < side; x++) {
		for (i32 z = 0; z < side; z++) {
			AddRoom(out, side, x, z, random);
		}
	}
	return out.str();
}

// The contents of the rooms: the given number of soldiers, and as many crates as it takes to reach the given number of entities.
inline std::string MakeObjects(i32 side, i32 soldiers, i32 entities) {
	std::ostringstream out;
	i32 id = 10;
	const auto add = [&](const std::string& name, i32 x, i32 y, i32 z, const std::string& more, const std::string& properties) {
		out << "object " << name << " " << id++ << "\nat " << x << " " << y << " " << z << more << "\nproperties\n"
			<< properties << "end\n";
		entities--;
	};
	add("start", 625, 20, 1000, "", "entity_type spawn_position\n");
	for (i32 room = 0; room < side * side; room++) {
		const i32 left = room / side * ROOM, back = room % side * ROOM;
		const std::string number = std::to_string(room);
		add("plate" + number, left + 5000, 1000, back + 5000, "\nbounds -1000 -1000 -1000  1000 1000 1000",
		    "entity_type trigger\ntrigger_type multi\nactivators { player }\n");
		if (left > 0) {
			add("door" + number, left + WALL / 2, 1250, back + 5000,
			    "  0 90 0\nbounds -1000 -1250 -60  1000 1250 60\nown_geometry\nanimation default",
			    "entity_type doorex\nportalctl " + std::to_string(room + 1) +
			        "\nopen_direction +_move\nmax_move_size 1900\naction_time 600\ntime_before_close 2000\n"
			        "trigger_area_width 3000\ntrigger_area_length 1000\n");
		}
	}
	for (i32 i = 0; i < soldiers; i++) {
		const i32 room = i * side * side / soldiers;
		const std::string name = "soldier" + std::to_string(i);
		add(name, room / side * ROOM + 625 + 4 * STEP_X, 20, room % side * ROOM + 3000, "  0 180 0",
		    "entity_type monster\nname '" + name +
		        "'\nmodel 'models/mifs/characters/soldier.mif'\ninitserver\n{\nside nazi\nactorscript soldier\naddweapon mp40\n}\n");
	}
	const i32 spots = SPOTS_X * SPOTS_Z - SOLID_SPOTS;
	for (i32 i = 0; entities > 0 && i < spots * 2 * side * side; i++) {
		const i32 room = i % (side * side), layer = i / (side * side) / spots;
		const Place spot = FindSpot(SOLID_SPOTS + i / (side * side) % spots);
		const std::string name = "crate" + std::to_string(i);
		add(name, room / side * ROOM + spot.x, 251 + 501 * layer, room % side * ROOM + spot.z, "",
		    "entity_type simplephysic\nname '" + name + "'\nmodel 'models/mifs/physic/shared/crate.mif'\nmaterial_name 'wood'\n");
	}
	return out.str();
}

struct Way {
	i32 from, to;
	bool throughDoor;
};

struct Ways {
	std::vector<QVec3> places;
	std::vector<Way> ways; // the ways of a node are adjacent
};

// About 15 straight ways from each node. Ways cross a wall only at its door, and only between the two nodes next to it.
inline Ways MakeWays(i32 side) {
	constexpr i32 ROW = ROOM / STEP_X, DOOR_ROW = 2, REACH_X = 4, REACH_Z = 5;
	const i32 width = side * ROW, depth = side * ROOM / STEP_Z;
	Ways graph;
	for (i32 z = 0; z < depth; z++) {
		for (i32 x = 0; x < width; x++) {
			const i32 node = i32(graph.places.size());
			graph.places.push_back({f32(x * STEP_X + STEP_X / 2), 300, f32(z * STEP_Z + STEP_Z / 2)});
			for (i32 step = -REACH_X; step <= REACH_X; step++) {
				const i32 to = x + step;
				const bool sameRoom = to >= 0 && to / ROW == x / ROW;
				const bool throughDoor = to >= 0 && to < width && !sameRoom && std::abs(step) == 1 && z % (ROOM / STEP_Z) == DOOR_ROW;
				if (step != 0 && (sameRoom || throughDoor)) {
					graph.ways.push_back({node, node + step, throughDoor});
				}
			}
			for (i32 step = -REACH_Z; step <= REACH_Z; step++) {
				if (step != 0 && z + step >= 0 && z + step < depth) {
					graph.ways.push_back({node, node + step * width, false});
				}
			}
		}
	}
	return graph;
}

} // namespace large_level
