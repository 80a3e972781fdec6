// Worn items of soldiers: how they are hit, wear out, fall off and stay with the dead.
#include "tests/physics/ragdolls/ragdoll_game.h"

#include <cstring>

#include "engine/model.h"
#include "game/core/attach_slots.h"
#include "game/core/events/event.h"
#include "game/core/means_of_death.h"
#include "game/creatures/hit_zones.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/objects/base/physic_pool.h"

namespace {

constexpr i32 HELMET_SLOT = eAttSlotFirstForOther;
constexpr u32 HELMET = 1u << HELMET_SLOT, PACK = HELMET << 1;

struct WearGame : RagdollGame {
	explicit WearGame(const char* helmet, const char* pack = "nonphysic { dontdrop }")
		: RagdollGame(std::string("items\n{\nhelmet \"models/mifs/objects/helmet.mif\" ") + helmet +
	                  "\npack \"models/mifs/objects/pack.mif\" " + pack + "\n}\nitem_groups\n{\n}\n"),
		  soldier(AddSoldier()) {
		soldier->ParseAttachedItems();
		zones = soldier->m_pHitZones;
		REQUIRE(zones);
	}
	i32 FindZone(i32 slot) const {
		for (i32 i = 0; i < zones->m_nZones; i++) {
			if (zones->m_pZones[i].nSlot == slot) {
				return i;
			}
		}
		return -1;
	}
	// A shot from ahead.
	void Hit(f32 damage, i32 mod, i32 zone) {
		EventPtr event = NewEvent(ET_InflictDamage);
		event->args.AddInt(NO_ENTITY);
		event->args.AddInt(NO_ENTITY);
		event->args.AddFloat(damage);
		event->args.AddInt(mod);
		event->args.AddVector({-50000, 0, 0});
		event->args.AddVector(soldier->origin + QVec3{5000, 1700, 0});
		event->args.AddVector(soldier->origin + QVec3{100, 1700, 0});
		event->args.AddInt(zone);
		zones->ResolveHit(event.get());
	}
	// The object of the pool that shows the helmet in the world.
	CPhysic* FindDropped(const char* model) const {
		for (CEntity* entity : g_pEM->m_Entities) {
			CPhysic* object = CPhysic::From(entity);
			if (object && !object->IsRemoved() && object->m_dwType == ET_PHYSICITEM && std::strstr(object->m_pModel->GetName(), model)) {
				return object;
			}
		}
		return nullptr;
	}

	CActor* soldier;
	CHitZoneSet* zones;
};

} // namespace

TEST_CASE("a shot tells the parts of a soldier apart") {
	WearGame game("nonphysic { }");
	const struct {
		f32 height, side;
		i32 type;
	} cases[] = {{1680, 0, HZT_HEAD},      {1530, 0, HZT_HEAD},        {1400, 0, HZT_NECK},
	             {700, 100, HZT_LEFT_LEG}, {700, -100, HZT_RIGHT_LEG}, {1330, 180, HZT_LEFT_ARM}};
	for (const auto& c : cases) {
		CAPTURE(c.height);
		CAPTURE(c.side);
		const QVec3 start = RagdollGame::PLACE + QVec3{3000, c.height, c.side}, end = start - QVec3{6000, 0, 0};
		const BBox point;
		TraceResult hit{};
		TraceRequest request;
		request.result = &hit;
		request.start = &start;
		request.end = &end;
		request.box = &point;
		request.kind = TRK_SHOT;
		SweepTraceOverlap(request);
		REQUIRE(hit.entity == game.soldier->dwNumber);
		REQUIRE(hit.zone > 0);
		CHECK(game.zones->m_pZones[hit.zone].nType == c.type);
	}
}

TEST_CASE("a helmet wears down, and flies off when its strength is gone") {
	SUBCASE("a weak one") {
		WearGame game("item { armor overforce:25 }");
		const i32 zone = game.FindZone(HELMET_SLOT);
		REQUIRE(zone > 0);
		CHECK((game.soldier->dwAttachedItems & HELMET));
		game.Hit(30, MOD_MP40, zone);
		CHECK_FALSE((game.soldier->dwAttachedItems & HELMET));
		CPhysic* helmet = game.FindDropped("helmet");
		REQUIRE(helmet);
		CHECK(Distance(helmet->origin, RagdollGame::PLACE + QVec3{0, 1780, 0}) < 300);
		game.Run(100);
		CHECK(helmet->m_vVelocity.x < -100);
	}
	SUBCASE("a strong one") {
		WearGame game("item { armor overforce:50 }");
		const i32 zone = game.FindZone(HELMET_SLOT);
		game.Hit(30, MOD_MP40, zone);
		CHECK((game.soldier->dwAttachedItems & HELMET));
		CHECK(game.zones->m_pZones[zone].pItem->fStrength == 20);
		// It stays whole, but a hit in the head takes it along.
		game.Hit(1, MOD_MP40 | i32(MODF_HEADSHOT), 1);
		CHECK_FALSE((game.soldier->dwAttachedItems & HELMET));
	}
	SUBCASE("one that a blast takes") {
		WearGame game("item { armor overforce:5000 }");
		game.Hit(1, MOD_GRENADE_M39 | i32(MODF_NODISMEMBER), -1);
		CHECK_FALSE((game.soldier->dwAttachedItems & HELMET));
	}
	SUBCASE("one that never falls") {
		WearGame game("hidearmor { armor dontdrop overforce:25 }");
		game.Hit(30, MOD_MP40, game.FindZone(HELMET_SLOT));
		CHECK(game.FindDropped("helmet") == nullptr);
	}
}

TEST_CASE("a soldier's items stay on his body, fall beside it or are tied to it") {
	struct {
		const char* mode;
		bool isDrawn, isObject, isTied;
	} cases[] = {
		{"nonphysic { }", true, false, false},  {"hide { }", false, false, false},     {"item { }", false, true, false},
		{"jointeditem { }", false, true, true}, {"composite { }", true, false, false}, {"hidearmor { }", true, false, false},
	};
	for (const auto& c : cases) {
		CAPTURE(std::string(c.mode));
		WearGame game("nonphysic { }", c.mode);
		CRagdollPhysic* body = game.soldier->m_pRagdoll;
		REQUIRE(game.soldier->ReplaceWithRagdoll());
		g_pEM->UnlinkFromRoomLists(game.soldier);
		CHECK(bool(body->dwAttachedItems & PACK) == c.isDrawn);
		CHECK((body->dwAttachedItems & HELMET));
		CHECK(body->m_pHitZones);
		CPhysic* pack = game.FindDropped("pack");
		CHECK((pack != nullptr) == c.isObject);
		if (pack) {
			CHECK(bool(physics::dBodyGetAttachedTo(pack->m_pBody)) == c.isTied);
			CHECK(Distance(pack->origin, RagdollGame::PLACE + QVec3{-150, 1300, 0}) < 300);
		}
	}
}

TEST_CASE("a worn thing with a body of its own falls in the shape that its model names") {
	WearGame game("nonphysic { }", "simple { }");
	CPhysic* pack = CPhysic::From(game.soldier->GetVehicle());
	REQUIRE(pack);
	REQUIRE(game.soldier->ReplaceWithRagdoll());
	CHECK_FALSE(game.soldier->GetVehicle());
	CHECK(Distance(pack->origin, RagdollGame::PLACE + QVec3{-150, 1300, 0}) < 300);
	const QVec3 size = pack->localBox.max - pack->localBox.min;
	CHECK(size.x + size.y + size.z < 600);
}
