#include <cfloat>
#include <cmath>
#include <memory>

#include "engine/math/matrix.h"
#include "engine/model.h"
#include "engine/resources.h"
#include "game/core/random.h"
#include "game/creatures/hit_zones.h"
#include "game/creatures/monster.h"
#include "game/entities/traces/trace_way.h"
#include "host/world/world.h"
#include "tests/physics/world/crate.h"

namespace {

// The sweep in its plainest form, which asks every entity itself.
class PlainSweep {
public:
	void Run(TraceRequest& request) {
		TraceResult& result = *request.result;
		ResetTraceResult(result);
		gm->pWorld->Trace(&result, request.start, request.end, request.box, request.contentMask);
		if (result.startSolid || result.fraction == 0) {
			return;
		}
		request.sweepBounds = BBoxSweep(*request.start, result.end, *request.box);
		request.isRay = BBoxEquals(*request.box, {});
		request.segment = SegmentToCentreExtent(*request.start, result.end);
		m_Candidates.clear();
		WalkRoomsOnWay(request, TraceWay(request), [&](i32 room) {
			for (CEntity* entity = g_pEM->m_Rooms[room].m_pFirstEntity; entity; entity = entity->m_pRoomNext) {
				Collect(request, *entity);
			}
		});
		f32 limit = FLT_MAX;
		while (!m_Candidates.empty() && m_Candidates[0].distance <= limit && !result.startSolid) {
			std::pop_heap(m_Candidates.begin(), m_Candidates.end());
			CEntity* entity = m_Candidates.back().entity;
			m_Candidates.pop_back();
			const f32 before = result.fraction;
			entity->TraceAgainst(request);
			if (result.fraction != before) {
				limit = Distance(entity->m_vWorldCenter, *request.start) + entity->m_fWorldRadius;
			}
		}
	}

private:
	struct Candidate {
		f32 distance;
		CEntity* entity;
		bool operator<(const Candidate& other) const { return distance > other.distance; }
	};

	void Collect(const TraceRequest& request, CEntity& entity) {
		if ((entity.m_nSurface & 0xFF & request.contentMask) || (entity.dwFlags & EF_NOT_COUNTED) ||
		    !(entity.m_dwType & request.filter.typeMask) || &entity == request.filter.ignored) {
			return;
		}
		const BBox& box = *entity.GetWorldBoxCached();
		if (BBoxOverlaps(box, request.sweepBounds) && (!request.isRay || BBoxIntersectsCentredSegment(box, request.segment))) {
			m_Candidates.push_back({Distance(entity.m_vWorldCenter, *request.start) - entity.m_fWorldRadius, &entity});
			std::push_heap(m_Candidates.begin(), m_Candidates.end());
		}
	}

	std::vector<Candidate> m_Candidates;
};

// A creature's parts: one box that is smaller than its body.
struct Zones {
	explicit Zones(CMonster& creature) {
		set.m_pOwner = &creature;
		set.m_pZones = list;
		set.m_nZones = 2;
		list[1].nType = HZT_TORSO;
		list[1].pGeoms = &geom;
		list[1].nGeoms = 1;
		geom.LocalBox = {{-40, 0, -40}, {40, 50, 40}};
		creature.m_pHitZones = &set;
		Follow();
	}
	// Without a model there is no tag that would take them along.
	void Follow() {
		const QVec3& place = set.m_pOwner->origin;
		geom.mOffset = MatrixTranslation(place.x, place.y, place.z);
		set.m_nFrame = -1;
	}
	~Zones() {
		set.m_pOwner->GetMonster()->m_pHitZones = nullptr;
		set.m_pZones = nullptr;
		set.m_nZones = 0;
	}
	CHitZoneSet set;
	THitZone list[2];
	THitZoneGeom geom;
};

i32 Pick(i32 count) {
	return i32(u32(Random()) % u32(count));
}
f32 Between(f32 a, f32 b) {
	return a + (b - a) * RandomShare();
}
QVec3 AnyPlace() {
	return {Between(40000, 60000), Between(0, 2500), Between(-5000, 5000)};
}

void Look(const CEntity* self);

// Looks about before and after each step.
class Walker : public CEntity {
public:
	Walker() { m_dwType = ET_SCRIPTEDACTOR; }
	bool Move() override {
		Look(this);
		origin += QVec3{Between(-200, 200), 0, Between(-200, 200)};
		Look(this);
		return true;
	}
};

// Entities of many kinds on both sides of a door.
struct Crowd : CrateGame {
	static constexpr i32 SIZE = 200;

	static std::string MakeLevel() {
		std::string text = "room shed\nvolume 50000 -1000 -50000  70000 20000 50000\nportal 1 yard shed  50000 1000 0\n"
						   "box 50000 -1000 -50000  70000 0 50000\nbox 47000 0 -1000  47500 4000 2000\n";
		for (i32 i = 0; i < 8; i++) {
			text += "object lift" + std::to_string(i) + " " + std::to_string(80 + i) + "\nat " + std::to_string(44000 + 1500 * i) +
			        " 600 0  10 " + std::to_string(i * 35) +
			        " 0\nbounds -500 -100 -200  500 300 200\n"
			        "animation default frames 61 rate 30 loop\nkey 0  0 0 0\nkey 30  0 900 0\nkey last  0 0 0\n";
		}
		return text;
	}

	Crowd() : CrateGame(SURFACES, MakeLevel(), {{"models/board.mif", "bounds -900 -20 -200  900 60 200\nanimation default\n"}}) {
		ResName name;
		name.Set("board.mif");
		board = gm->pCM->RegisterModel(&name);
		for (i32 i = 0; i < SIZE; i++) {
			AddAny(i);
		}
		for (i32 i = 0; i < 8; i++) {
			CEntity* lift = g_pEM->Create(i % 2 ? ET_DOOR : ET_ANIMOBJECT);
			lift->m_pModel = host.world->FindLevelModel(80 + i);
			lift->nModel = lift->m_pModel->GetId();
			lift->m_dwState |= ESB_LEVEL_MODEL;
			lift->m_pModel->GetTransform(&lift->origin, &lift->angles);
			Link(*lift);
		}
	}
	void Link(CEntity& entity) {
		entity.room = entity.origin.x < 50000 ? 0 : 1;
		g_pEM->LinkToRooms(&entity);
		g_pEM->WakeEntity(&entity, 1000000);
	}
	void AddAny(i32 number) {
		static constexpr u32 TYPES[] = {ET_TRIGGER, ET_ACTOR, ET_PLAYER, ET_DOOR, ET_PROJECTILE, ET_SWITCH, ET_TECHNICS, ET_CUSTOM};
		if (number % 10 == 0) {
			CPhysic* crate = Add(AnyPlace() + QVec3{0, 300, 0}, Between(200, 600));
			g_pEM->UnlinkFromRoomLists(crate);
			Link(*crate);
			return;
		}
		CEntity* entity = g_pEM->Create(number % 10 == 1 ? ET_SCRIPTEDACTOR : TYPES[Pick(8)]);
		if (number % 10 == 1) {
			Walker* walker = new Walker;
			walker->dwNumber = walker->dwSelfNumber = entity->dwNumber;
			delete g_pEM->ReplaceEntity(entity->dwNumber, walker);
			entity = walker;
		}
		// Some have the same place and size.
		const f32 width = Pick(4) ? Between(100, 600) : 300;
		entity->localBox = {{-width, 0, -width}, {width, 1000, width}};
		entity->origin = Pick(8) ? AnyPlace() : QVec3{49000, 0, 1000};
		entity->angles = {Between(-60, 60), Between(0, 360), 0};
		entity->m_nSurface = Pick(4) ? 0 : Pick(32);
		if (CMonster* creature = entity->GetMonster()) {
			zones.push_back(std::make_unique<Zones>(*creature));
		} else if (Pick(2)) {
			entity->nModel = board;
			entity->m_pModel = gm->pWorld->GetModel(board);
		}
		Link(*entity);
	}
	void ChangeAny() {
		CEntity* entity = g_pEM->GetEntityAt(Pick(SIZE));
		if (!entity || (entity->m_dwType & ET_ODEPHYSIC)) {
			return;
		}
		const QVec3 place = AnyPlace();
		switch (Pick(8)) {
		case 0: entity->SetOrigin(entity->origin + QVec3{Between(-400, 400), 0, Between(-400, 400)}); break;
		case 1: entity->SetPosition(place, {0, Between(0, 360), 0}, place.x < 50000 ? 0 : 1); break;
		case 2: entity->SetLocalBox({{-Between(50, 500), 0, -200}, {300, Between(50, 1500), Between(50, 500)}}); break;
		case 3: entity->SetEuler({Between(-30, 30), Between(0, 360), 0}); break;
		case 4: entity->SetFlags(Pick(2), EF_HIDDEN); break;
		case 5: entity->SetFlags(Pick(2), EF_NOT_SOLID); break;
		case 6: entity->m_Link = g_pEM->GetEntityAt(0)->GetRef(); break;
		case 7:
			if (!entity->GetMonster())
				entity->Delete();
			break;
		}
		for (const auto& creature : zones) {
			creature->Follow();
		}
	}

	i32 board;
	std::vector<std::unique_ptr<Zones>> zones;
};

bool IsSame(const TraceResult& a, const TraceResult& b) {
	return a.startSolid == b.startSolid && a.allSolid == b.allSolid && a.fraction == b.fraction && a.end == b.end && a.normal == b.normal &&
	       a.surface == b.surface && a.entity == b.entity && a.zone == b.zone && a.part == b.part;
}

i32 s_nSweeps, s_nHits, s_nDifferent;

// Traces both ways.
void Compare(TraceRequest& request) {
	static PlainSweep plain;
	TraceResult expected{}, found{};
	TraceRequest same = request;
	request.result = &found;
	same.result = &expected;
	SweepTraceOverlap(request);
	plain.Run(same);
	s_nSweeps++;
	s_nHits += found.entity != NO_ENTITY;
	s_nDifferent += !IsSame(found, expected);
}

constexpr BBox BODIES[] = {{}, {{-20, -20, -20}, {20, 20, 20}}, {{-1, 0, -1}, {1, 1700, 1}}, {{-300, 0, -300}, {300, 1700, 300}}};

// Several traces from one place to another.
void Look(const CEntity* self) {
	const QVec3 eye = self ? self->origin + QVec3{0, 1500, 0} : AnyPlace(), target = AnyPlace();
	for (i32 i = 0; i < 4; i++) {
		const QVec3 end = target + QVec3{Between(-300, 300), Between(-300, 300), Between(-300, 300)};
		TraceRequest request;
		request.start = &eye;
		request.end = &end;
		request.box = &BODIES[Pick(4)];
		request.contentMask = Pick(2) ? 0 : 1 << Pick(5);
		request.kind = Pick(6);
		request.filter.ignored = self;
		request.filter.typeMask = Pick(4) ? u32(ET_ANY) : u32(Random());
		Compare(request);
	}
}

// Traces from all sides to places round the middle of the yard.
void LookFromAllSides() {
	s_nSweeps = s_nHits = s_nDifferent = 0;
	for (i32 i = 0; i < 4000; i++) {
		const f32 turn = Between(0, 6.28f);
		const QVec3 start = {std::cos(turn) * 8000, Between(0, 1000), std::sin(turn) * 8000};
		const QVec3 end = QVec3{Between(-2000, 2000), Between(0, 1000), Between(-2000, 2000)} * 2 - start;
		TraceRequest request;
		request.start = &start;
		request.end = &end;
		request.box = &BODIES[i % 4];
		Compare(request);
	}
	CHECK(s_nHits > 100);
	CHECK(s_nDifferent == 0);
}

} // namespace

TEST_CASE("traces find what the plainest sweep finds") {
	Crowd crowd;
	s_nSweeps = s_nHits = s_nDifferent = 0;
	for (i32 frame = 0; frame < 100; frame++) {
		for (i32 i = 0; i < 20; i++) {
			crowd.ChangeAny();
			Look(nullptr);
		}
		crowd.Frame(16);
	}
	CHECK(s_nHits > 5000);
	CHECK(s_nDifferent == 0);
}

TEST_CASE("a tall body is stopped by leaning boards as ever") {
	CrateGame game(CrateGame::SURFACES, "", {{"models/leaning.mif", "bounds -900 -20 -200  900 60 200\nanimation default\n"}});
	ResName name;
	name.Set("leaning.mif");
	CEntity* board = g_pEM->Create(ET_CUSTOM);
	board->nModel = gm->pCM->RegisterModel(&name);
	board->m_pModel = gm->pWorld->GetModel(board->nModel);
	board->origin = {0, 1000, 0};
	board->angles = {50, 30, 0};
	board->localBox = {{-900, -900, -900}, {900, 900, 900}};
	board->room = 0;
	g_pEM->LinkToRooms(board);
	LookFromAllSides();
}

TEST_CASE("of several at the same place the same one is hit as ever") {
	CrateGame game;
	for (i32 i = 0; i < 100; i++) {
		CEntity* entity = g_pEM->Create(ET_CUSTOM);
		entity->origin = {f32(i % 5) * 1500 - 3000, 0, f32(i / 5 % 5) * 1500 - 3000};
		entity->localBox = {{-300, 0, -300}, {300, 1000, 300}};
		entity->room = 0;
		g_pEM->LinkToRooms(entity);
	}
	LookFromAllSides();
}

TEST_CASE("an entity that has moved since its box was last computed is found at its new place") {
	CrateGame game;
	CEntity* entities[3];
	for (i32 i = 0; i < 3; i++) {
		entities[i] = g_pEM->Create(ET_CUSTOM);
		entities[i]->origin = {f32(i) * 3000, 0, 0};
		entities[i]->room = 0;
		g_pEM->LinkToRooms(entities[i]);
		entities[i]->SetLocalBox({{-300, 0, -300}, {300, 1000, 300}});
	}
	const QVec3 start = {4500, 500, -2000}, end = {4500, 500, 2000};
	TraceResult result{};
	const auto trace = [&] { g_pEM->Trace(&result, nullptr, ET_ANY, &start, &end, &BODIES[0], 0); };
	trace();
	CHECK(result.entity == NO_ENTITY);
	entities[1]->DropWorldBox();
	entities[1]->origin.x = 4500;
	trace();
	CHECK(result.entity == entities[1]->dwNumber);
}
