#include <doctest/doctest.h>

#include "engine/model.h"
#include "game/core/game_cvars.h"
#include "game/creatures/hit_zones.h"
#include "game/entities/rooms/packed_rooms.h"
#include "game/entities/traces/trace_request.h"
#include "tests/entities/frame_game.h"

static const BBox RAY;
static const BBox CUBE = {{-5, -5, -5}, {5, 5, 5}};

// A room to all sides of the origin, with a wall of the level behind x = 400.
struct TraceGame : FrameGame {
	TraceGame() : FrameGame(1, "volume -10000 -5000 -5000  0 5000 5000\nbox 400 -1000 -1000  500 1000 1000  surface 3\n") {}

	CEntity* AddBox(QVec3 at) { return AddProbe(ET_CUSTOM, 0, 0, at); }
	TraceResult Trace(QVec3 start, QVec3 end, const BBox& box = RAY, i32 mask = 0, CEntity* ignore = nullptr, u32 types = ET_ANY) {
		TraceResult result{};
		em.Trace(&result, ignore, types, &start, &end, &box, mask);
		return result;
	}
};

TEST_CASE("a trace stops a little before an entity's box") {
	TraceGame game;
	CEntity* entity = game.AddBox({100, 0, 0});
	TraceResult ray = game.Trace({0, 0, 0}, {200, 0, 0});
	CHECK(ray.fraction == 0.44984375f);
	CHECK(ray.end.x == 89.96875f);
	CHECK(ray.normal == QVec3{-1, 0, 0});
	CHECK(ray.planeDistance == 90);
	CHECK(ray.planeCode == 1);
	CHECK(ray.entity == entity->dwNumber);
	TraceResult box = game.Trace({0, 0, 0}, {200, 0, 0}, CUBE);
	CHECK(box.fraction == 0.42484375f);
	CHECK(box.end.x == 84.96875f);
	CHECK(box.entity == entity->dwNumber);
}

TEST_CASE("what a trace hits") {
	TraceGame game;
	CEntity* near = game.AddBox({100, 0, 0});
	CEntity* far = game.AddBox({200, 0, 0});
	game.AddBox({3000, 0, 0});
	near->m_nSurface = 5 << 8 | 2;
	const i32 none = NO_ENTITY, first = near->dwNumber, second = far->dwNumber;
	const struct {
		const char* what;
		QVec3 start, end;
		BBox box;
		i32 mask;
		CEntity* ignore;
		u32 types;
		i32 hit;
		i32 surface;
		f32 x;
	} cases[] = {
		{"the nearer of two", {0, 0, 0}, {300, 0, 0}, RAY, 0, nullptr, ET_ANY, first, 5 << 8 | 2, 90},
		{"from the other side", {300, 0, 0}, {0, 0, 0}, RAY, 0, nullptr, ET_ANY, second, 0, 210},
		{"masked collision bits", {0, 0, 0}, {300, 0, 0}, RAY, 0x12, nullptr, ET_ANY, second, 0, 190},
		{"other collision bits", {0, 0, 0}, {300, 0, 0}, RAY, 0x11, nullptr, ET_ANY, first, 5 << 8 | 2, 90},
		{"ignored", {0, 0, 0}, {300, 0, 0}, RAY, 0, near, ET_ANY, second, 0, 190},
		{"other types", {0, 0, 0}, {300, 0, 0}, RAY, 0, nullptr, ET_DOOR, none, 0, 300},
		{"the wall before the third", {0, 0, 0}, {4000, 0, 0}, RAY, 0, near, ET_ANY & ~ET_CUSTOM, none, 3 << 8, 400},
		{"a ray beside the boxes", {0, 11, 0}, {300, 11, 0}, RAY, 0, nullptr, ET_ANY, none, 0, 300},
		{"a ray past the corner of a box", {80, 0, 0}, {101, 31, 0}, RAY, 0, nullptr, ET_ANY, none, 0, 101},
		{"a body of that height", {0, 11, 0}, {300, 11, 0}, CUBE, 0, nullptr, ET_ANY, first, 5 << 8 | 2, 85},
		{"short of the box", {0, 0, 0}, {89, 0, 0}, RAY, 0, nullptr, ET_ANY, none, 0, 89},
	};
	for (const auto& c : cases) {
		CAPTURE(c.what);
		TraceResult result = game.Trace(c.start, c.end, c.box, c.mask, c.ignore, c.types);
		CHECK(result.entity == c.hit);
		CHECK(result.surface == c.surface);
		CHECK(std::abs(result.end.x - c.x) < 0.04f);
		CHECK(!result.startSolid);
	}

	near->dwFlags |= EF_NOT_SOLID;
	far->dwFlags |= EF_HIDDEN;
	game.em.m_Rooms[0].m_dwFlags |= RF_BOUNDS_OUT_OF_DATE;
	g_PackedRooms.Renew(game.em.m_Rooms[0]);
	CHECK(game.Trace({0, 0, 0}, {300, 0, 0}).entity == NO_ENTITY);
}

TEST_CASE("a start inside something ends the trace") {
	TraceGame game;
	CEntity* entity = game.AddBox({100, 0, 0});
	CEntity* inWall = game.AddBox({450, 0, 0});
	TraceResult inside = game.Trace({95, 0, 0}, {300, 0, 0});
	CHECK(inside.startSolid);
	CHECK(!inside.allSolid);
	CHECK(inside.entity == entity->dwNumber);
	CHECK(game.Trace({95, 0, 0}, {105, 0, 0}).allSolid);
	TraceResult wall = game.Trace({450, 0, 0}, {300, 0, 0});
	CHECK(wall.startSolid);
	CHECK(wall.entity == NO_ENTITY);
	CHECK(inWall->dwNumber != NO_ENTITY);
}

TEST_CASE("traces for the host ignore an entity and its ground entity") {
	TraceGame game;
	CEntity* ground = game.AddBox({100, 0, 0});
	CEntity* behind = game.AddBox({200, 0, 0});
	CEntity* walker = game.AddBox({-50, 0, 0});
	walker->m_nGroundEntity = ground->GetRef();
	CEntityState copy = *walker;
	TraceResult result{};
	game.em.TraceEx(&result, &copy, {0, 0, 0}, {300, 0, 0}, RAY, 0, 0, false);
	CHECK(result.entity == ground->dwNumber);
	game.em.TraceEx(&result, &copy, {0, 0, 0}, {300, 0, 0}, RAY, 0, 0, true);
	CHECK(result.entity == behind->dwNumber);
	game.em.TraceEx(&result, nullptr, {-100, 0, 0}, {300, 0, 0}, RAY, 0, 0, true);
	CHECK(result.entity == walker->dwNumber);
}

TEST_CASE("entities with the same model are traced where each of them stands, turned as it is") {
	TraceGame game;
	game.Write("models/plank.mif", "bounds -100 -10 -10  100 10 10\nanimation default\n");
	ResName name;
	name.Set("plank.mif");
	const i32 model = gm->pCM->RegisterModel(&name);
	REQUIRE(model != -1);
	CEntity* planks[2];
	for (i32 i = 0; i < 2; i++) {
		planks[i] = game.AddBox({-300, f32(i) * 200, 0});
		planks[i]->nModel = model;
		planks[i]->m_pModel = gm->pWorld->GetModel(model);
		planks[i]->SetLocalBox({{-100, -100, -100}, {100, 100, 100}});
	}
	planks[1]->angles.heading = 90;
	planks[1]->m_pModel->SetTransform(&planks[1]->origin, &planks[1]->angles);
	CHECK(std::abs(game.Trace({-500, 0, 0}, {0, 0, 0}).end.x + 400) < 0.04f);
	TraceResult turned = game.Trace({-500, 200, 0}, {0, 200, 0});
	CHECK(std::abs(turned.end.x + 310) < 0.04f);
	CHECK(std::abs(Dot(turned.normal, turned.end) + turned.planeDistance - 0.03125f) < 0.01f);
	CHECK(game.Trace({-500, 200, 50}, {0, 200, 50}).entity == planks[1]->dwNumber);
	CHECK(game.Trace({-500, 0, 50}, {0, 0, 50}).entity == NO_ENTITY);
}

TEST_CASE("models of the level are traced where they have come to") {
	FrameGame game(1, "object lift 80\nat 5000 0 0\nbounds -100 -100 -100  100 100 100\n"
	                  "animation default frames 11 rate 10\nkey 0  0 0 0\nkey last  0 0 2000\n"
	                  "object lamp 81\nat 5000 500 0\nbounds -10 -10 -10  10 10 10\nparent 80\n"
	                  "object crate 82\nat 5000 1000 0\nbounds -10 -10 -10  10 10 10\nown_geometry\n");
	game.Join();
	std::vector<CEntity*> entities;
	for (i32 id : {80, 81, 82}) {
		CEntity* entity = game.AddProbe(ET_CUSTOM, 0, RLB_PVS, {5000, f32(id - 80) * 500, 0});
		entity->m_pModel = game.host.world->FindLevelModel(id);
		entity->nModel = entity->m_pModel->GetId();
		entities.push_back(entity);
	}
	entities[0]->m_dwState |= ESB_LEVEL_MODEL;
	game.Frame();
	entities[0]->channels[0] = {};
	entities[0]->channels[0].startTime = gm->pClock->f;
	entities[2]->dwFlags |= EF_CONTROLLED_PWS;
	const auto find = [&](CEntity* entity, f32 z) {
		const f32 height = f32(entity->dwNumber - entities[0]->dwNumber) * 500;
		const QVec3 start = {4000, height, z}, end = {6000, height, z};
		TraceResult result{};
		game.em.Trace(&result, nullptr, ET_CUSTOM, &start, &end, &RAY, 0);
		return result.entity == entity->dwNumber;
	};
	game.Frame(0);
	for (CEntity* entity : entities) {
		CHECK(find(entity, 0));
	}
	entities[2]->origin.z = 2000;
	game.Frame(1000);
	game.Frame();
	for (CEntity* entity : entities) {
		CAPTURE(entity->dwNumber);
		game.em.m_Rooms[0].m_dwFlags |= RF_BOUNDS_OUT_OF_DATE;
		g_PackedRooms.Renew(game.em.m_Rooms[0]);
		CHECK(find(entity, 2000));
		CHECK(!find(entity, 0));
	}
}

// --- Hit zones

namespace {

constexpr u32 ARMOR = 0x1, MUTABLE = 0x4, THIN_HAT = 0x100, INVISIBLE = 0x400;
constexpr i32 NO_SURFACE = 0;

// A creature whose zones are upright boxes in its way, from x to the far end of its box.
struct Target {
	Target(TraceGame& game) : creature(static_cast<CPlayer*>(game.em.Create(ET_PLAYER))) {
		creature->localBox = {{-100, -100, -100}, {100, 100, 100}};
		creature->origin = {200, 0, 0};
		creature->room = 0;
		game.em.LinkToRooms(creature);
		zones.m_pOwner = creature;
		zones.m_Bounds = {{100, -100, -100}, {300, 100, 100}};
		creature->m_pHitZones = &zones;
		Add(HZT_EMPTY, 0, 0);
	}
	~Target() {
		zones.m_pZones = nullptr;
		zones.m_nZones = 0;
		creature->m_pHitZones = nullptr;
	}
	void Add(i32 type, f32 x, u32 flags, i32 slot = 32, i32 surface = NO_SURFACE) {
		const i32 i = zones.m_nZones++;
		items[i].nSurface = surface;
		geoms[i].LocalBox = {{x - 200, -50, -50}, {0, 50, 50}};
		geoms[i].mOffset = MatrixTranslation(200, 0, 0); // without a model tags stand at 0
		list[i].nType = type;
		list[i].dwItemFlags = flags;
		list[i].nSlot = slot;
		list[i].pItem = slot < 32 ? &items[i] : nullptr;
		list[i].pGeoms = &geoms[i];
		list[i].nGeoms = 1;
		zones.m_pZones = list;
		if (slot < 32) {
			creature->dwAttachedItems |= 1u << slot;
		}
	}
	TraceResult Shoot(i32 kind, bool wornOnly = false) {
		TraceResult result{};
		const QVec3 start, end = {400, 0, 0};
		TraceRequest request;
		request.result = &result;
		request.start = &start;
		request.end = &end;
		request.box = &RAY;
		request.kind = kind;
		request.isRay = true;
		result.end = end;
		ResetTraceResult(result);
		zones.TraceAgainst(request, wornOnly);
		return result;
	}

	CPlayer* creature;
	CHitZoneSet zones;
	THitZone list[4];
	THitZoneGeom geoms[4];
	THitZoneItem items[4];
};

} // namespace

TEST_CASE("shots tell the parts of a creature apart") {
	const i32 steel = 7 << 8;
	const struct {
		const char* what;
		struct Zone {
			i32 type;
			f32 x;
			u32 flags;
			i32 slot;
		} zones[2];
		i32 kind;
		bool wornOnly;
		i32 zone, detail;
		f32 x;
		i32 surface;
	} cases[] = {
		{"the nearer of two parts", {{HZT_TORSO, 150, 0, 32}, {HZT_HEAD, 120, 0, 32}}, TRK_SHOT, false, 2, 0, 120, 0},
		{"a helmet on the head", {{HZT_HEAD, 130, 0, 32}, {HZT_ITEM, 120, 0, 3}}, TRK_SHOT, false, 2, 0, 120, steel},
		{"a helmet, shot through", {{HZT_HEAD, 130, 0, 32}, {HZT_ITEM, 120, ARMOR, 3}}, TRK_PIERCING_SHOT, false, 1, 0x20002, 120, steel},
		{"a hat that no shot moves",
	     {{HZT_HEAD, 130, 0, 32}, {HZT_ITEM, 120, INVISIBLE, 3}},
	     TRK_PIERCING_SHOT,
	     false,
	     1,
	     0x10002,
	     120,
	     steel},
		{"the head under a thin hat", {{HZT_HEAD, 130, 0, 32}, {HZT_ITEM, 120, THIN_HAT, 3}}, TRK_SHOT, false, 1, 0, 130, 0},
		{"a coat before the torso", {{HZT_ITEM, 120, MUTABLE, 3}, {HZT_TORSO, 110, 0, 32}}, TRK_SHOT, false, 1, 0, 120, steel},
		{"a coat close under the torso", {{HZT_TORSO, 110, 0, 32}, {HZT_ITEM, 150, MUTABLE, 3}}, TRK_SHOT, false, 2, 0, 150, steel},
		{"what a dead body wears", {{HZT_TORSO, 110, 0, 32}, {HZT_ITEM, 150, 0, 3}}, TRK_SHOT, true, 2, 0, 150, steel},
		{"the whole box", {{HZT_TORSO, 150, 0, 32}, {HZT_HEAD, 120, 0, 32}}, TRK_CREATURE_BOX, false, -1, 0, 100, 0},
		{"the world box", {{HZT_TORSO, 150, 0, 32}, {HZT_HEAD, 120, 0, 32}}, TRK_PLAIN, false, -1, 0, 100, 0},
	};
	for (const auto& c : cases) {
		CAPTURE(c.what);
		TraceGame game;
		Target target(game);
		for (const auto& zone : c.zones) {
			target.Add(zone.type, zone.x, zone.flags, zone.slot, steel);
		}
		TraceResult hit = target.Shoot(c.kind, c.wornOnly);
		CHECK(hit.zone == c.zone);
		CHECK(hit.zoneDetail == c.detail);
		CHECK(std::abs(hit.end.x - c.x) < 0.04f);
		CHECK(hit.surface == c.surface);
	}
}

TEST_CASE("traces hit a player's zones in multiplayer, and otherwise his box") {
	TraceGame game;
	Target target(game);
	target.Add(HZT_TORSO, 150, 0);
	CHECK(std::abs(game.Trace({0, 0, 0}, {400, 0, 0}).end.x - 100) < 0.04f);
	target.creature->dwAttachedItems = 0;
	g_gamemode.Record()->SetInt(2);
	TraceResult result{};
	const QVec3 start, end = {390, 0, 0};
	TraceRequest request;
	request.result = &result;
	request.start = &start;
	request.end = &end;
	request.box = &RAY;
	request.kind = TRK_SHOT;
	SweepTraceOverlap(request);
	CHECK(result.zone == 1);
	CHECK(result.entity == target.creature->dwNumber);
	CHECK(std::abs(result.end.x - 150) < 0.04f);
}

TEST_CASE("Only ladders are found, even hidden ones") {
	FrameGame game(1, "box 4000 -5000 -5000  4100 5000 5000 surface 3\n");
	Probe* ladder = game.AddProbe(ET_CUSTOM, 0, RLB_LADDER, {6000, 0, 0});
	Probe* crate = game.AddProbe(ET_CUSTOM, 0, 0, {5000, 0, 0});
	for (Probe* probe : {ladder, crate}) {
		probe->SetLocalBox({{-100, -500, -100}, {100, 500, 100}});
		probe->dwFlags |= EF_NO_MODEL_BOX | EF_HIDDEN;
	}
	const QVec3 start = {3000, 0, 0}, end = {8000, 0, 0};
	const BBox body = {{-50, -50, -50}, {50, 50, 50}};
	TraceResult result{};
	TraceRequest request;
	request.result = &result;
	request.start = &start;
	request.end = &end;
	request.box = &body;
	SweepLadders(request);
	CHECK(result.entity == ladder->dwNumber);
	CHECK(result.end.x == doctest::Approx(5850).epsilon(0.001));
	CHECK(result.normal.x == -1);
}
