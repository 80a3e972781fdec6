#include "host/world/world.h"

#include "host/recorder.h"
#include "host/world/contacts.h"
#include "host/world/level.h"
#include "host/world/model_store.h"
#include "host/world/text_lines.h"

#include <map>
#include <sstream>
#include <string_view>

World::World(FileReader reader, ModelStore& models, const CSysTimer& clock, Recorder& recorder)
	: reader(std::move(reader)), models(models), clock(clock), recorder(recorder), level(std::make_unique<Level>()),
	  contacts(std::make_unique<Contacts>()) {}

World::~World() = default;

std::string World::Load(const std::string& file) {
	Clear();
	std::string text;
	if (!reader(file, &text)) {
		return file + ": there is no such file";
	}
	auto loaded = std::make_unique<Level>();
	try {
		loaded->Read(file, text, clock, recorder);
	} catch (const TextFault& fault) {
		return fault.message;
	}
	level = std::move(loaded);
	isLoaded = true;
	near.reserve(level->solids.size());
	return "";
}

void World::TakeLevel(World& other) {
	Clear();
	std::swap(level, other.level);
	std::swap(isLoaded, other.isLoaded);
	std::swap(near, other.near);
}

void World::Clear() {
	level = std::make_unique<Level>();
	isLoaded = false;
	openQuery = 0;
}

IModel* World::FindLevelModel(i32 id) {
	auto known = level->objectsById.find(id | LEVEL_MODEL_BIT);
	return known == level->objectsById.end() ? nullptr : known->second;
}

const std::vector<std::pair<std::string, std::string>>& World::ServerSettings() const {
	return level->serverSettings;
}

// The text in apostrophes after a keyword in an object's properties, or the first word. Empty when no line has that
// keyword.
static std::string GetSetting(const std::string& properties, std::string_view keyword) {
	std::istringstream settings(properties);
	for (std::string line; std::getline(settings, line);) {
		std::istringstream words(line);
		std::string word, value;
		if (words >> word && word == keyword) {
			std::getline(words >> std::ws, value);
			const size_t begin = value.starts_with('\'');
			return value.substr(begin, value.find_first_of(begin ? "'" : " \t\r", begin) - begin);
		}
	}
	return "";
}

// The name by which scripts and other entities will find the entity that the game makes from the object.
static std::string GetEntityName(const LevelObject& object) {
	const std::string type = GetSetting(object.properties, "entity_type");
	if (type.empty() || type == "spawn_position") {
		return "";
	}
	const std::string name = GetSetting(object.properties, "name");
	return name.empty() && GetSetting(object.properties, "model").empty() ? object.name : name;
}

std::vector<std::string> World::FindMistakes(const std::function<bool(i32)>& isSurface) const {
	std::vector<std::string> mistakes;
	const auto add = [&](i32 line, const std::string& text) { mistakes.push_back(level->file + ":" + std::to_string(line) + ": " + text); };
	const Rooms& rooms = level->rooms;
	std::vector<bool> hasPortal(size_t(rooms.Count()), rooms.Count() == 1);
	for (const Portal& portal : rooms.portals) {
		for (i32 room : portal.rooms) {
			hasPortal[size_t(room)] = true;
			if (!rooms.Touches(room, portal.centre)) {
				add(portal.line,
				    "the portal's middle should lie where its two rooms meet, and \"" + rooms.Name(room) + "\" doesn't reach it");
			}
		}
	}
	for (const auto& object : level->objects) {
		if (object->kind == LevelObject::ROOM_VOLUME) {
			const Vec middle = object->rest.position, toCorner = Vec(object->bounds.max) - Vec{1, 1, 1};
			if (const i32 first = rooms.FindFirst({middle - toCorner, middle + toCorner}); first != -1 && first != object->room) {
				add(object->line, "rooms can't overlap, and \"" + rooms.Name(first) + "\" reaches into this volume");
			}
			if (!hasPortal[size_t(object->room)]) {
				hasPortal[size_t(object->room)] = true;
				add(object->line, "no portal leads to the room \"" + rooms.Name(object->room) + "\": nobody can see into it");
			}
		} else if (!object->properties.empty() && object->properties.find("entity_type") == std::string::npos) {
			add(object->line, "the properties name no entity_type, so nothing comes of them");
		} else if (!object->isOwnGeometry && GetSetting(object->properties, "entity_type") == "doorex" &&
		           GetSetting(object->properties, "model").empty()) {
			add(object->line, "this doorex has no line own_geometry: it will stay in the way when it opens");
		}
	}
	for (const auto& [surface, line] : level->surfaces) {
		if (!isSurface(surface)) {
			add(line, "the game has no surface " + std::to_string(surface) + ": see scripts/surfaces.phs");
		}
	}
	std::map<std::string, i32> named; // name and line
	for (const auto& object : level->objects) {
		for (const char* link : {"triggedby", "jointedby"}) {
			const std::string id = GetSetting(object->properties, link);
			if (!id.empty() && !level->objectsById.contains(std::atoi(id.c_str()) | LEVEL_MODEL_BIT)) {
				add(object->line, std::string(link) + " names the object " + id + ", which doesn't exist");
			}
		}
		const std::string name = GetEntityName(*object);
		if (const auto [first, isNew] = named.emplace(name, object->line); !isNew && !name.empty()) {
			add(object->line,
			    "line " + std::to_string(first->second) + " has an entity \"" + name + "\", too: scripts find only one of them");
		}
	}
	return mistakes;
}

const LevelInfo& World::Info() const {
	return level->info;
}

QVec3 World::PortalCentre(i32 portal) const {
	return ToFloat(level->rooms.portals[size_t(portal)].centre);
}

World::PortalPlace World::DescribePortal(i32 index) const {
	const Portal& portal = level->rooms.portals[size_t(index)];
	return {portal.id, {portal.rooms[0], portal.rooms[1]}};
}

// --- traces

// Resets the result to "nothing hit".
static void ResetResult(TraceResult* out, const QVec3& end) {
	out->allSolid = 0;
	out->startSolid = 0;
	out->fraction = 1;
	out->end = end;
	out->normal = {};
	out->planeDistance = 0;
	out->planeCode = 0;
	out->surface = 0;
	out->entity = NO_ENTITY;
	out->zoneDetail = 0;
	out->zone = -1;
	out->part = 0;
}

static QVec3 PlaceOnWay(const QVec3& start, const QVec3& end, f32 fraction) {
	return fraction == 0 ? start : ToFloat(Vec(start) + (Vec(end) - Vec(start)) * fraction);
}

void World::Trace(TraceResult* out, const QVec3* start, const QVec3* end, const BBox* box, i32 mask) {
	recorder.Call("IWorld::Trace", start, end, box, mask);
	ResetResult(out, *end);
	if (mask & TRACE_ROOMS) {
		i32 room = -1;
		f64 border = level->rooms.FindBorder(*start, Vec(*end) - Vec(*start), &room);
		if (border >= 0) {
			out->fraction = std::fmin(f32(border), 0x1.fffffep-1f);
			out->end = PlaceOnWay(*start, *end, out->fraction);
		}
		out->room = room;
		return;
	}
	Sweep sweep(*start, *end, box ? *box : BBox{});
	const bool isForWater = (mask & TRACE_WATER) == TRACE_WATER;
	const bool isForSurfaces = (mask & TRACE_WATER_SURFACES) == TRACE_WATER_SURFACES;
	const bool hit = isForSurfaces ? level->TraceWaterSurface(sweep, mask, out)
	                 : isForWater  ? level->TraceWater(sweep, mask, out)
	                               : level->TraceSolids(sweep, mask, out);
	if (hit) {
		out->end = PlaceOnWay(*start, *end, out->fraction);
	}
	if (!isForWater) {
		out->room = level->rooms.At(out->end);
	}
}

void World::TraceEx(TraceResult* out, const QVec3* start, const QVec3* end, const BBox* part, const QVec3 axes[3], const BBox* moving) {
	recorder.Call("IWorld::TraceEx", start, end, part, moving);
	ResetResult(out, *end);
	Vec sides[3] = {axes[0], axes[1], axes[2]};
	Vec middle = (Vec(part->min) + Vec(part->max)) * 0.5, half = (Vec(part->max) - Vec(part->min)) * 0.5;
	Stop stops[MAX_BOX_STOPS];
	i32 count = FindBoxStops(sides[0] * middle.x + sides[1] * middle.y + sides[2] * middle.z, half, sides, stops);
	SweepHit hit;
	if (SweepStops(Sweep(*start, *end, *moving), stops, count, &hit) && hit.grazes < 0) {
		WriteHit(hit, stops[hit.stop], 0, out);
		out->end = PlaceOnWay(*start, *end, out->fraction);
	}
}

// --- models and objects

IModel* World::GetModel(i32 handle) {
	IModel* model = handle < 0 ? nullptr : handle & LEVEL_MODEL_BIT ? FindLevelModel(handle) : models.Find(handle);
	return recorder.Answer("IWorld::GetModel", model, handle);
}

IModel* World::GetLevelObject(i32 index) {
	bool known = index >= 0 && size_t(index) < level->objects.size();
	LevelObject* object = known ? level->objects[size_t(index)].get() : nullptr;
	recorder.place = object ? object->where : "";
	return recorder.Answer<IModel*>("IWorld::GetLevelObject", object, index);
}

void World::SetFrameModels(IModel* const* list) {
	recorder.Call("IWorld::SetFrameModels");
	// Whenever a level model is asked for its place, it reads its parent's record. So all records are advanced first, and
	// the order in the list doesn't matter.
	for (bool advance : {true, false}) {
		for (i32 i = 0; list && i < MAX_ENTITIES && list[i]; i++) {
			if (list[i]->GetId() & LEVEL_MODEL_BIT) {
				list[i]->Update(advance);
			}
		}
	}
}

// --- rooms and portals

IRoom* World::GetRoom(i32 room) {
	bool known = room >= 0 && room < level->rooms.Count();
	return recorder.Answer("IWorld::GetRoom", known ? (IRoom*)&level->roomObjects[size_t(room)] : nullptr, room);
}

i32 World::GetPortalCount() {
	return recorder.Answer("IWorld::GetPortalCount", i32(level->rooms.portals.size()));
}

i32 World::FindPortal(i32 id) {
	return recorder.Answer("IWorld::FindPortal", level->rooms.FindPortal(id), id);
}

i32 World::GetPortalBetween(i32 a, i32 b) {
	return recorder.Answer("IWorld::GetPortalBetween", level->rooms.PortalBetween(a, b), a, b);
}

bool World::IsPortalOpen(i32 portal) {
	bool known = portal >= 0 && portal < i32(level->rooms.portals.size());
	return recorder.Answer("IWorld::IsPortalOpen", known && level->rooms.portals[size_t(portal)].open, portal);
}

void World::SetPortalState(i32 portal, bool open) {
	recorder.Call("IWorld::SetPortalState", portal, open);
	if (portal >= 0 && portal < i32(level->rooms.portals.size())) {
		level->rooms.portals[size_t(portal)].open = open;
	}
}

void World::SetPortalStates(const i32* counters) {
	recorder.Call("IWorld::SetPortalStates", (const void*)counters);
	for (size_t i = 0; counters && i < level->rooms.portals.size(); i++) {
		level->rooms.portals[i].open = counters[i] > 0;
	}
}

i32 World::CollectRooms(i32 room, const BBox* view, i32 out[MAX_ROOMS]) {
	return recorder.Answer("IWorld::CollectRooms", level->rooms.Collect(room, out), room, view);
}

void World::QueryDistance(TDistanceQuery* query) {
	recorder.Call("IWorld::QueryDistance", &query->a, query->roomA, &query->b, query->roomB);
	level->rooms.FindDistance(query);
}

void World::GetWorldBounds(BBox* out) {
	recorder.Call("IWorld::GetWorldBounds");
	*out = {ToFloat(level->bounds.min), ToFloat(level->bounds.max)};
}

// --- contacts of physics shapes

// The solids near a shape: those of the open query, or all that its box touches.
const std::vector<i32>& World::FindNear(const Bounds& box, i32 query) {
	if (query == 0 || query != openQuery) {
		openQuery = 0;
		level->FindSolids(box.Grown({1, 1, 1}), &near);
	}
	return near;
}

static Frame ToFrame(const QMatrix4& matrix) {
	Frame frame;
	for (i32 row = 0; row < 4; row++) {
		const f32* from = matrix.m[row];
		(row < 3 ? frame.rotation.rows[row] : frame.position) = {from[0], from[1], from[2]};
	}
	return frame;
}

i32 World::CollideBox(const QVec3* half, const QMatrix4* at, WorldContact* out, i32 max, i32 mask, i32 query, i32 begin) {
	recorder.Call("IWorld::CollideBox", half, max, mask, query, begin);
	Frame frame = ToFrame(*at);
	Vec reach;
	for (i32 axis = 0; axis < 3; axis++) {
		const Vec* rows = frame.rotation.rows;
		reach[axis] = std::fabs(rows[0][axis]) * half->x + std::fabs(rows[1][axis]) * half->y + std::fabs(rows[2][axis]) * half->z;
	}
	Bounds box = {frame.position - reach, frame.position + reach};
	if (begin) {
		FindNear(box, 0);
		openQuery = near.empty() ? 0 : ++lastQuery;
		return near.empty() ? -1 : openQuery;
	}
	contacts->Begin(level->solids, FindNear(box, query), u32(mask));
	contacts->Box(frame, *half);
	return contacts->Write(out, max, false);
}

i32 World::CollideSphere(const QVec3* centre, f32 radius, WorldContact* out, i32 max, i32 mask, i32 query) {
	recorder.Call("IWorld::CollideSphere", centre, radius, max, mask, query);
	Vec middle = *centre;
	contacts->Begin(level->solids, FindNear(Bounds{middle, middle}.Grown({radius, radius, radius}), query), u32(mask));
	contacts->Capsule(middle, middle, radius);
	return contacts->Write(out, max, true);
}

i32 World::CollideCapsule(const QMatrix4* at, f32 radius, f32 length, WorldContact* out, i32 max, i32 mask, i32 query) {
	Frame frame = ToFrame(*at);
	QVec3 centre = ToFloat(frame.position);
	recorder.Call("IWorld::CollideCapsule", &centre, radius, length, max, mask, query);
	Vec along = frame.rotation.rows[2] * (length * 0.5);
	Bounds box;
	box.Add(frame.position - along);
	box.Add(frame.position + along);
	contacts->Begin(level->solids, FindNear(box.Grown({radius, radius, radius}), query), u32(mask));
	contacts->Capsule(frame.position - along, frame.position + along, radius);
	return contacts->Write(out, max, false);
}

void World::EndCollide() {
	recorder.Call("IWorld::EndCollide");
	openQuery = 0;
}
