// The rooms of a level, and the portals that join them.
#pragma once

#include "engine/trace_records.h"
#include "host/world/box_tree.h"

#include <string>

struct Portal {
	i32 id;
	i32 rooms[2];
	Vec centre;
	i32 line = 0; // in the level's file
	bool open = true;
	i32 nextOfPair = -1; // another portal between the same two rooms
};

class Rooms {
public:
	i32 AddRoom(const std::string& name); // returns its number
	void AddVolume(i32 room, const Bounds& volume);
	void AddPortal(const Portal& portal);
	// Call this when all rooms and portals have been added.
	void Finish();

	i32 Count() const { return i32(names.size()); }
	const std::string& Name(i32 room) const { return names[size_t(room)]; }
	i32 Find(const std::string& name) const;        // -1 none
	i32 At(const Vec& place) const;                 // -1 none
	bool Touches(i32 room, const Vec& place) const; // the place is in the room or on its border
	i32 FindFirst(const Bounds& box) const;         // of the rooms that the box meets; -1 none
	// The share of the way after which a point leaves the room where it starts. If it starts in none, the share after which
	// it enters the room where it ends. -1 when it doesn't enter another room.
	f64 FindBorder(const Vec& start, const Vec& way, i32* endRoom) const;

	i32 FindPortal(i32 id) const;
	i32 PortalBetween(i32 a, i32 b) const; // prefers an open one
	// The room itself, and all rooms that are joined to it by open portals, nearest first.
	i32 Collect(i32 room, i32 out[MAX_ROOMS]) const;
	void FindDistance(TDistanceQuery* query) const;

	std::vector<Portal> portals;

private:
	void FindWays();
	bool IsApart(const Bounds& volume) const; // no other volume reaches into it

	struct Way {
		f64 length;
		i32 rooms; // between the two portals
	};

	std::vector<std::string> names;
	std::vector<Bounds> volumes;
	std::vector<i32> volumeRooms;
	BoxTree tree;
	std::vector<bool> areApart;          // the volumes into which no other one reaches
	mutable i32 lastFound = -1;          // the volume of the last answer of At, if it is one of these
	std::vector<std::vector<i32>> doors; // the portals of each room
	std::vector<i32> pairs;              // the first portal between two rooms
	std::vector<Way> ways;               // between every two portals
};
