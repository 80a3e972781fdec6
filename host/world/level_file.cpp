// Reads level files. data/FORMAT.md describes their form.
#include "engine/skip_bits.h"
#include "host/world/level.h"
#include "host/world/text_lines.h"

#include <algorithm>
#include <cctype>
#include <cstring>

// The ids of rooms' volumes start here.
static constexpr i32 FIRST_ROOM_ID = 0x0F000000;

static constexpr struct {
	const char* name;
	u32 bit;
} PASSES[] = {{"see", LETS_SIGHT_PASS},
              {"fire", LETS_SHOTS_PASS},
              {"walk", LETS_WALKERS_PASS},
              {"physics", LETS_PHYSICS_PASS},
              {"randomfire", LETS_SOME_SHOTS_PASS},
              {"storm", LETS_STORMS_PASS},
              {"actors", LETS_ACTORS_PASS}};

namespace {

class LevelReader {
public:
	LevelReader(Level& level, const std::string& file, const std::string& text, const CSysTimer& clock, Recorder& recorder)
		: level(level), lines(file, text), clock(clock), recorder(recorder) {}

	void Read();

private:
	bool ReadSolid();
	bool ReadOfRoom();
	bool ReadOfObject();
	bool ReadInfo();
	void AddSolid(const std::vector<Vec>& corners);
	void AddObject(std::unique_ptr<LevelObject> object);
	i32 RoomByName();
	i32 ReadSurface(const char* what);
	std::string ReadProperties();
	Bounds ReadBox();
	void Finish();

	Level& level;
	TextLines lines;
	const CSysTimer& clock;
	Recorder& recorder;
	i32 room = -1; // the room or object to which the lines belong
	LevelObject* object = nullptr;
	// A check that needs the whole file, with its line.
	struct Later {
		LevelObject* object;
		i32 value;
		i32 line;
	};
	std::vector<Later> parents;
	std::vector<LevelObject*> roomless;
	std::vector<Later> waters; // with the surface
	std::vector<i32> roomLines;
};

void LevelReader::Read() {
	while (lines.Next()) {
		if (!object && lines.Take("room")) {
			std::string name = lines.Word("the room's name");
			if (level.rooms.Find(name) >= 0) {
				lines.Fail("the room \"" + name + "\" is there already");
			}
			if (level.rooms.Count() == MAX_ROOMS) {
				lines.Fail("a level has at most 128 rooms");
			}
			room = level.rooms.AddRoom(name);
			roomLines.push_back(lines.Line());
			level.roomObjects.emplace_back();
		} else if (!ReadOfRoom() && !ReadSolid() && !ReadInfo() && !ReadOfObject()) {
			lines.Fail("\"" + lines.Peek() + "\" is no statement of a level");
		}
	}
	if (level.rooms.Count() == 0 && level.solids.empty() && level.objects.empty()) {
		lines.FailAt(1, "the level is empty: begin with a line \"room NAME\", and its box as \"volume X Y Z  X Y Z\"");
	}
	Finish();
}

// Which surfaces exist is only known when the game runs.
i32 LevelReader::ReadSurface(const char* what) {
	const i32 surface = lines.Integer(what, 0, 255);
	level.surfaces.emplace(surface, lines.Line());
	return surface << 8;
}

// The game only reads texts in apostrophes, but people also use quotation marks.
std::string LevelReader::ReadProperties() {
	i32 line = lines.Line();
	std::string text = lines.Block();
	for (size_t at = 0; at < text.size(); at++) {
		const bool beginsWord = at == 0 || std::isspace(u8(text[at - 1]));
		if (text[at] == '#' && beginsWord) {
			text.erase(at, text.find('\n', at) - at); // the game marks comments in another way
		}
		const char mark = text[at];
		if (mark == '\n') {
			line++;
			if (text.compare(at + 1, 7, "object ") == 0) {
				lines.FailAt(line + 1, "the line \"end\" of the properties before this object is missing");
			}
		} else if (text.compare(at, 2, "//") == 0) {
			at = text.find('\n', at) - 1;
		} else if ((mark == '\'' || mark == '"') && beginsWord) {
			const char ends[] = {mark, '\n', 0};
			const size_t close = text.find_first_of(ends, at + 1);
			if (text[close] == '\n') {
				lines.FailAt(line + 1, "a quotation mark is missing");
			}
			if (mark == '"' && text.find('\'', at) < close) {
				lines.FailAt(line + 1, "the game reads no text that holds an apostrophe");
			}
			text[at] = text[close] = '\'';
			at = close;
		}
	}
	return text;
}

Bounds LevelReader::ReadBox() {
	Bounds box;
	box.min = lines.Place("the lower corner");
	box.max = lines.Place("the upper corner");
	if (box.min.x >= box.max.x || box.min.y >= box.max.y || box.min.z >= box.max.z) {
		lines.Fail("the upper corner should lie above the lower one on each axis");
	}
	return box;
}

i32 LevelReader::RoomByName() {
	std::string name = lines.Word("the room's name");
	i32 found = level.rooms.Find(name);
	if (found < 0) {
		lines.Fail("there is no room \"" + name + "\" before this line");
	}
	return found;
}

bool LevelReader::ReadOfRoom() {
	if (lines.Take("volume")) {
		if (room < 0) {
			lines.Fail("a volume should follow its room");
		}
		Bounds box = ReadBox();
		level.rooms.AddVolume(room, box);
		level.bounds.Add(box);
		auto volume = std::make_unique<LevelObject>(clock, recorder);
		volume->name = level.rooms.Name(room);
		volume->handle = (FIRST_ROOM_ID + i32(level.objects.size())) | LEVEL_MODEL_BIT;
		volume->kind = LevelObject::ROOM_VOLUME;
		volume->room = room;
		volume->rest.position = (box.min + box.max) * 0.5;
		volume->bounds = {ToFloat(box.min - volume->rest.position), ToFloat(box.max - volume->rest.position)};
		if (level.roomObjects[size_t(room)].handle < 0) {
			level.roomObjects[size_t(room)].handle = volume->handle;
		}
		AddObject(std::move(volume));
		return true;
	}
	if (lines.Take("portal")) {
		Portal portal;
		portal.id = lines.Integer("the portal's id", 1, FIRST_ROOM_ID - 1) | LEVEL_MODEL_BIT;
		if (level.rooms.FindPortal(portal.id) >= 0) {
			lines.Fail("the portal's id is taken already");
		}
		portal.rooms[0] = RoomByName();
		portal.rooms[1] = RoomByName();
		if (portal.rooms[0] == portal.rooms[1]) {
			lines.Fail("a portal should join two different rooms");
		}
		portal.centre = lines.Place("the portal's middle");
		portal.line = lines.Line();
		level.rooms.AddPortal(portal);
		return true;
	}
	return false;
}

bool LevelReader::ReadSolid() {
	std::vector<Vec> corners;
	if (lines.Take("box")) {
		Bounds box = ReadBox();
		for (i32 i = 0; i < 8; i++) {
			corners.push_back({i & 1 ? box.max.x : box.min.x, i & 2 ? box.max.y : box.min.y, i & 4 ? box.max.z : box.min.z});
		}
	} else if (lines.Take("ramp")) {
		Bounds box = ReadBox();
		std::string side = lines.Take("up") ? lines.Word("the side on which the ramp is high") : "";
		if (side != "+x" && side != "-x" && side != "+z" && side != "-z") {
			lines.Fail("a ramp ends with \"up\" and +x, -x, +z or -z");
		}
		i32 axis = side[1] == 'x' ? 0 : 2;
		const Vec& high = side[0] == '+' ? box.max : box.min;
		for (i32 i = 0; i < 8; i++) {
			Vec corner(i & 1 ? box.max.x : box.min.x, i & 2 ? box.max.y : box.min.y, i & 4 ? box.max.z : box.min.z);
			if (!(i & 2) || corner[axis] == high[axis]) {
				corners.push_back(corner);
			}
		}
	} else if (lines.Take("hull")) {
		while (lines.HasNumber()) {
			corners.push_back(lines.Place("a corner"));
			if (corners.size() > 64) {
				lines.Fail("a body has at most 64 corners");
			}
		}
	} else {
		return false;
	}
	AddSolid(corners);
	return true;
}

void LevelReader::AddSolid(const std::vector<Vec>& corners) {
	std::vector<Vec> placed = corners;
	u32 surface = 0, top = 0, skip = 0;
	bool hasTop = false;
	while (lines.HasMore()) {
		if (lines.Take("turn")) {
			// Turns around the middle of the body.
			Rotation turn(lines.Angles("the turn"));
			Bounds box;
			for (const Vec& p : corners) {
				box.Add(p);
			}
			Vec middle = (box.min + box.max) * 0.5;
			for (Vec& p : placed) {
				p = turn.Out(p - middle) + middle;
			}
		} else if (lines.Take("surface")) {
			surface = u32(ReadSurface("the surface"));
		} else if (lines.Take("top")) {
			top = u32(ReadSurface("the surface of the top"));
			hasTop = true;
		} else if (lines.Take("pass")) {
			do {
				std::string who = lines.Word("who passes");
				auto known = std::find_if(std::begin(PASSES), std::end(PASSES), [&](const auto& pass) { return who == pass.name; });
				if (known == std::end(PASSES)) {
					lines.Fail("\"" + who + "\" can't pass: see, fire, walk, physics, randomfire, storm and actors can");
				}
				skip |= known->bit;
			} while (std::any_of(std::begin(PASSES), std::end(PASSES), [&](const auto& pass) { return lines.Peek() == pass.name; }));
		} else {
			lines.Fail("\"" + lines.Peek() + "\" is no property of a solid");
		}
	}
	Convex solid;
	if (!solid.Build(placed)) {
		lines.Fail("the corners enclose no volume");
	}
	for (Face& face : solid.faces) {
		face.surface = hasTop && face.normal.y > 0.1 ? top : surface;
	}
	solid.skip = skip;
	solid.firstFace = level.solids.empty() ? 0 : level.solids.back().firstFace + i32(level.solids.back().faces.size());
	level.bounds.Add(Bounds{solid.min, solid.max});
	level.solids.push_back(std::move(solid));
}

void LevelReader::AddObject(std::unique_ptr<LevelObject> added) {
	if (!level.objectsById.emplace(added->handle, added.get()).second) {
		lines.Fail("the object's id is taken already");
	}
	added->line = lines.Line();
	added->where = level.file + ":" + std::to_string(lines.Line()) + ": " + added->name + ": ";
	level.objects.push_back(std::move(added));
}

bool LevelReader::ReadOfObject() {
	if (lines.Take("object")) {
		auto added = std::make_unique<LevelObject>(clock, recorder);
		added->name = lines.Word("the object's name");
		added->handle = lines.Integer("the object's id", 1, FIRST_ROOM_ID - 1) | LEVEL_MODEL_BIT;
		object = added.get();
		roomless.push_back(object);
		AddObject(std::move(added));
		return true;
	}
	if (!object) {
		return false;
	}
	if (lines.Take("at")) {
		object->rest.position = lines.Place("the place");
		if (lines.HasMore()) {
			object->rest.rotation = Rotation(lines.Angles("the angles (elevation, heading, roll)"));
		}
	} else if (lines.Take("bounds")) {
		Bounds box = ReadBox();
		object->bounds = {ToFloat(box.min), ToFloat(box.max)};
	} else if (lines.Take("room")) {
		object->room = RoomByName();
		roomless.erase(std::remove(roomless.begin(), roomless.end(), object), roomless.end());
	} else if (lines.Take("parent")) {
		parents.push_back({object, lines.Integer("the parent's id", 1, FIRST_ROOM_ID - 1) | LEVEL_MODEL_BIT, lines.Line()});
	} else if (lines.Take("own_geometry")) {
		object->isOwnGeometry = true;
	} else if (lines.Take("water")) {
		waters.push_back({object, lines.HasMore() ? ReadSurface("the surface") : 0, lines.Line()});
	} else if (lines.Take("properties")) {
		object->properties = ReadProperties();
	} else {
		return object->animations.ReadStatement(lines, nullptr);
	}
	return true;
}

static void CopyText(char* out, size_t size, const std::string& text, const TextLines& lines) {
	if (text.size() >= size) {
		lines.Fail("the text is too long");
	}
	std::memcpy(out, text.c_str(), text.size() + 1);
}

bool LevelReader::ReadInfo() {
	LevelInfo& info = level.info;
	if (lines.Take("setting")) {
		std::string name = lines.Word("the setting's name");
		level.serverSettings.emplace_back(name, lines.Word("the setting's value"));
	} else if (lines.Take("rules")) {
		CopyText(info.rulesText, sizeof(info.rulesText), lines.Word("the rules"), lines);
	} else if (lines.Take("itemstable")) {
		CopyText(info.itemsTable, sizeof(info.itemsTable), lines.Word("the items table"), lines);
	} else if (lines.Take("extra_script")) {
		CopyText(info.extraScript, sizeof(info.extraScript), lines.Word("the script"), lines);
	} else if (lines.Take("scenario")) {
		CopyText(info.scenario, sizeof(info.scenario), lines.Word("the scenario"), lines);
	} else {
		return false;
	}
	return true;
}

void LevelReader::Finish() {
	for (size_t i = 0; i < roomLines.size(); i++) {
		if (level.roomObjects[i].handle < 0) {
			lines.FailAt(roomLines[i], "the room \"" + level.rooms.Name(i32(i)) + "\" has no volume");
		}
	}
	for (auto [child, parent, line] : parents) {
		auto known = level.objectsById.find(parent);
		if (known == level.objectsById.end()) {
			lines.FailAt(line,
			             "the parent " + std::to_string(parent & ~LEVEL_MODEL_BIT) + " of the object \"" + child->name + "\" is missing");
		}
		for (LevelObject* above = known->second; above; above = above->parent) {
			if (above == child) {
				lines.FailAt(line, "the object \"" + child->name + "\" is its own parent");
			}
		}
		child->parent = known->second;
	}
	level.rooms.Finish();
	std::vector<Bounds> boxes;
	for (const Convex& solid : level.solids) {
		boxes.push_back({solid.min, solid.max});
	}
	level.solidTree.Build(boxes);
	for (auto [model, surface, line] : waters) {
		Vec at = model->rest.position, min = at + model->bounds.min, max = at + model->bounds.max;
		Water water = {{}, model->handle};
		if (!water.body.Build({min,
		                       {max.x, min.y, min.z},
		                       {min.x, max.y, min.z},
		                       {max.x, max.y, min.z},
		                       {min.x, min.y, max.z},
		                       {max.x, min.y, max.z},
		                       {min.x, max.y, max.z},
		                       max})) {
			lines.FailAt(line, "the water \"" + model->name + "\" has no volume");
		}
		for (Face& face : water.body.faces) {
			face.surface = u32(surface);
		}
		level.waters.push_back(std::move(water));
	}
	for (const auto& added : level.objects) {
		added->animations.Finish();
	}
	for (LevelObject* added : roomless) {
		added->room = level.rooms.At(added->rest.Out((Vec(added->bounds.min) + Vec(added->bounds.max)) * 0.5));
	}
	if (level.bounds.min.x > level.bounds.max.x) {
		level.bounds = {{}, {}};
	}
}

} // namespace

void Level::Read(const std::string& file, const std::string& text, const CSysTimer& clock, Recorder& recorder) {
	this->file = file;
	LevelReader(*this, file, text, clock, recorder).Read();
}
