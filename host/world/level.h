// The contents of a level file, prepared for queries.
#pragma once

#include "engine/level_info.h"
#include "engine/world.h"
#include "host/world/level_object.h"
#include "host/world/rooms.h"
#include "host/world/sweep.h"

#include <map>
#include <memory>
#include <unordered_map>
#include <utility>

struct Water {
	Convex body;
	i32 model; // handle of its level object
};

struct Level {
	// Reads the text of the file. Throws TextFault.
	void Read(const std::string& file, const std::string& text, const CSysTimer& clock, Recorder& recorder);

	// Moves the sweep through the solids. True when something stops it.
	bool TraceSolids(const Sweep& sweep, i32 mask, TraceResult* out) const;
	bool TraceWater(const Sweep& sweep, i32 mask, TraceResult* out) const;
	bool TraceWaterSurface(const Sweep& sweep, i32 mask, TraceResult* out) const;
	// The solids that a box touches, in file order. The list keeps its memory.
	void FindSolids(const Bounds& box, std::vector<i32>* out) const;

	struct RoomObject final : IRoom {
		i32 handle = -1;
		i32 GetModelHandle() override { return handle; }
	};

	std::string file;
	std::map<i32, i32> surfaces; // and the first line that uses each
	std::vector<Convex> solids;
	BoxTree solidTree;
	std::vector<Water> waters;
	Rooms rooms;
	std::vector<RoomObject> roomObjects;
	std::vector<std::unique_ptr<LevelObject>> objects; // in file order
	std::unordered_map<i32, LevelObject*> objectsById;
	Bounds bounds;
	std::vector<std::pair<std::string, std::string>> serverSettings;
	LevelInfo info{};

private:
	bool IsSurrounded(const Vec& place, const Vec& way, f64 touch, i32 mask) const;
};
