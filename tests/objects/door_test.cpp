#include "game/objects/doors/door_ex.h"

#include "engine/math/angles.h"
#include "engine/world.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "tests/objects/placed_game.h"

namespace {

// A leaf of 1000 x 2000 whose hinge stands in the opening of the portal.
const std::string HINGED = "object door_a 10\nat 50000 1000 -500  0 90 -90\nbounds 0 -30 -1000  1000 30 1000\nown_geometry\nproperties\n"
						   "\tentity_type doorex\n\tportalctl 1\n";

struct HingedDoor : PlacedGame {
	CDoorEx* door = Find<CDoorEx>("door_a");
	CEntity* actor = AddMover();

	explicit HingedDoor(const std::string& settings = "\topen_direction +_rotate\n") : PlacedGame(HINGED + settings + "end\n") {
		Run(1600); // until it has settled
		door->m_aActivators.Clear();
	}
	i32 Portal() const { return em.m_pPortalCounters[0]; }
	// By how much the leaf has turned.
	f32 Turned() const {
		const QVec3 now = AxesFromAngles(door->angles).rows[0], closed = AxesFromAngles(door->m_aInitialAngles).rows[0];
		return f32(std::acos(std::clamp(Dot(now, closed), -1.0f, 1.0f)) * DEGREES_PER_RADIAN);
	}
	void CheckShut() const {
		CHECK(Portal() == 0);
		CHECK_FALSE(gm->pWorld->IsPortalOpen(0));
		CHECK(door->origin == door->m_vInitialOrigin);
		CHECK(Turned() < 0.01f);
		CHECK_FALSE(door->IsOpened());
	}
};

} // namespace

TEST_CASE("a hinged door opens for somebody who comes, and closes a second after he has gone") {
	HingedDoor game;
	CDoorEx& door = *game.door;
	const QVec3 origin = door.origin;
	const QEuler angles = door.angles;
	const BBox closed = *door.GetWorldBoxCached();
	CHECK(closed.max.y - closed.min.y == doctest::Approx(2000).epsilon(0.001)); // upright
	CHECK(closed.max.z - closed.min.z == doctest::Approx(1000).epsilon(0.001));

	door.OnEnter(game.actor);
	CHECK(game.Portal() == 1);
	CHECK_FALSE(door.IsPassable());
	game.Frame(125);
	CHECK(game.Turned() == doctest::Approx(45).epsilon(0.01));
	CHECK(gm->pWorld->IsPortalOpen(0));
	game.Frame(125);
	CHECK_FALSE(door.IsOpened());
	game.Frame(1);
	CHECK(door.IsOpened());
	CHECK(door.IsPassable());
	CHECK(game.Turned() == doctest::Approx(90));
	const BBox opened = *door.GetWorldBox();
	CHECK(opened.max.x - opened.min.x == doctest::Approx(1000).epsilon(0.001));
	game.Run(3000);
	CHECK(door.IsPassable());

	game.door->OnLeave(game.actor);
	game.Frame(1000);
	CHECK_FALSE(door.IsMoving());
	game.Frame(1);
	CHECK(door.IsMoving());
	CHECK(game.Portal() == 1);
	game.Run(300);
	game.CheckShut();
	CHECK(door.origin == origin);
	CHECK(door.angles.heading == angles.heading);
	CHECK(door.angles.roll == angles.roll);
}

TEST_CASE("whatever happens to a door while it moves, its portals are counted correctly in the end") {
	HingedDoor game;
	CDoorEx& door = *game.door;
	door.OnEnter(game.actor);
	game.Frame(300);
	door.OnLeave(game.actor);
	game.Run(1020);
	game.Frame(100);
	REQUIRE((door.m_dwDoorFlags & DXF_CLOSING));

	SUBCASE("somebody comes while it closes") {
		door.OnEnter(game.actor);
		CHECK((door.m_dwDoorFlags & DXF_OPENING));
		game.Run(300);
		CHECK(door.IsPassable());
		door.OnLeave(game.actor);
	}
	SUBCASE("it is told to open") {
		game.Tell(&door, ET_OpenDoor, 1);
		game.Run(300);
		CHECK(door.IsPassable());
	}
	SUBCASE("it is hidden, and shown again") {
		game.Tell(&door, ET_Hide, -1, 1);
		CHECK(game.Portal() == 2);
		game.Run(2000);
		CHECK(game.Portal() == 1);
		game.Tell(&door, ET_Hide, -1, 0);
	}
	SUBCASE("it is saved and loaded") {
		REQUIRE(game.host.Save("closing") == "");
		game.Run(100);
		REQUIRE(game.host.Load("closing") == "");
		game.door = game.Find<CDoorEx>("door_a");
		CHECK(game.Portal() == 1);
		CHECK(game.door->IsMoving());
	}
	game.Run(3000);
	game.CheckShut();
}

TEST_CASE("a door turns back even in the moment in which it begins to close or to open") {
	HingedDoor game;
	CDoorEx& door = *game.door;
	game.Tell(&door, ET_OpenDoor, 1);
	game.Run(300);
	game.Tell(&door, ET_OpenDoor, 0);
	REQUIRE(door.IsMoving());
	SUBCASE("before its first step") {}
	SUBCASE("after it") {
		game.Frame(0);
	}
	game.Tell(&door, ET_OpenDoor, 1);
	for (i32 i = 0; i < 10; i++) {
		game.Frame(30);
		CHECK(game.Turned() == doctest::Approx(90));
	}
	CHECK(door.IsPassable());
	game.Tell(&door, ET_ManualDoor, 1);
	game.Tell(&door, ET_OpenDoor, 0);
	game.Run(300);
	game.CheckShut();
	game.Tell(&door, ET_OpenDoor, 1);
	game.Tell(&door, ET_OpenDoor, 0);
	game.Run(300);
	game.CheckShut();
}

TEST_CASE("a door opens away from somebody who comes, or in the direction that an event gives") {
	HingedDoor game("\topen_direction _rotate\n");
	CDoorEx& door = *game.door;
	f32 ends[2];
	for (i32 side : {0, 1}) {
		game.actor->SetOrigin({side ? 51000.0f : 49000.0f, 0, -1000}); // so far only a swinging arm has reached the door's area
		game.actor->SetFlags(false, EF_HIDDEN);                        // it sleeps
		door.OnEnter(game.actor);
		game.Frame(300);
		BBox box = *door.GetWorldBox();
		ends[side] = (box.min.x + box.max.x) / 2 - 50000;
		game.actor->SetOrigin({0, 0, 40000});
		door.OnLeave(game.actor);
		game.Run(1600);
		CHECK_FALSE(door.IsOpened());
	}
	CHECK(ends[0] > 400);
	CHECK(ends[1] < -400);

	game.Tell(&door, ET_OpenDoor, 1, "LEFT", 2.0f);
	game.Frame(250);
	CHECK(game.Turned() == doctest::Approx(45).epsilon(0.01)); // twice as slow
	CHECK(door.m_fOffset < 0);
}

TEST_CASE("a door that begins open stands open, until the last one has gone") {
	HingedDoor game("\topen_direction +_rotate\n\topened\n");
	CHECK(game.Turned() == doctest::Approx(90));
	CHECK(game.Portal() == 1);
	game.door->OnEnter(game.actor);
	game.Frame(1);
	SUBCASE("who walks away") {
		game.door->OnLeave(game.actor);
	}
	SUBCASE("whom a script deletes there") {
		game.Tell(game.door, ET_RemovingFromWorld, game.actor->dwNumber);
	}
	SUBCASE("who has returned to life elsewhere") {
		game.actor->RescanTriggers();
	}
	game.Run(2000);
	game.CheckShut();
}

TEST_CASE("a locked door waits for its variable, then opens for whoever is waiting") {
	HingedDoor game("\topen_direction +_rotate\n\tsm_val_lock_sync 'alarm'\n");
	game.Tell(game.door, ET_LockDoor, 1);
	CEntity* impatient = game.AddMover();
	game.door->OnEnter(game.actor);
	game.door->OnEnter(impatient);
	game.Run(500);
	CHECK_FALSE(game.door->IsMoving());
	game.door->OnLeave(impatient);
	CHECK(game.door->IsTriggered());
	game.Tell(game.door, ET_LockDoor, 0);
	game.Frame();
	CHECK(game.door->IsMoving());
}

TEST_CASE("a door that animations move holds its portal as long as scripts call it open") {
	PlacedGame game("object Doors 10\nat 50000 1000 0\nbounds -50 -1000 -500  50 1000 500\nproperties\n\tentity_type door\n"
	                "\tportalctl 1\n\tportalctl 1\n\tportalctl 77\nend\n"
	                "object hatch 11\nat 0 1000 0\nbounds -50 -1000 -500  50 1000 500\nproperties\n\tentity_type door\nend\n");
	CDoor* door = game.Find<CDoor>("Doors");
	CHECK(door->m_nPortals == 1);
	CHECK(game.Printed("Incorrect model ID for portal 77"));
	CHECK(game.Printed("Entity 'hatch' from room 'hall' must have name like 'door*'"));
	CHECK_FALSE(game.Printed("'Doors' from room"));
	const i32& counter = game.em.m_pPortalCounters[0];
	CHECK(counter == 0);
	for (i32 opens : {1, 1, 0}) {
		game.Tell(door, ET_OpenDoor, opens);
		game.Run(20);
		CHECK(counter == opens);
	}
	for (i32 hides : {1, 1, 0, 0}) {
		game.Tell(door, ET_Hide, -1, hides);
		CHECK(counter == hides);
	}
	// What scripts tell it meanwhile counts when it is shown again.
	game.Tell(door, ET_Hide, -1, 1);
	game.Tell(door, ET_OpenDoor, 1);
	game.Tell(door, ET_Hide, -1, 0);
	CHECK(counter == 1);
}

TEST_CASE("an animation that a script starts at an unseen door is played to its end") {
	SUBCASE("led by hand, and let go") {
		HingedDoor game;
		game.player->room = 1; // behind the portal
		game.Tell(game.door, ET_ManualDoor, 1);
		game.Tell(game.door, ET_OpenDoor, 1);
		game.Run(5000);
		CHECK(game.door->IsPassable());
		game.Tell(game.door, ET_ManualDoor, 0);
		game.Run(1500);
		game.CheckShut();
	}
	SUBCASE("animated") {
		PlacedGame game("object door_c 10\nat 0 1000 0\nbounds -50 -1000 -500  50 1000 500\nanimation default\n"
		                "animation open frames 11\nkey 0 0 0 0\nkey last 500 0 0 0 30 0\nproperties\n\tentity_type door\n"
		                "\tportalctl 1\nend\n");
		CDoor* door = game.Find<CDoor>("door_c");
		game.player->room = 1;
		game.Run(4000);
		game.Tell(door, ET_SetAnim, "open");
		game.Run(2000);
		CHECK(door->origin.x == doctest::Approx(500));
	}
}

TEST_CASE("a body stays in the area, however often the door checks that, until it frees the door") {
	HingedDoor game;
	CRagdollPhysic* body = static_cast<CRagdollPhysic*>(game.AddMover(ET_RAGDOLL));
	body->SetFlags(false, EF_HIDDEN);
	body->SetLocalBox({{-100, -100, -100}, {100, 100, 100}});
	body->SetOrigin({50000, 1000, -500});
	game.door->OnEnter(body);
	for (i32 i = 0; i < 3; i++) {
		game.Tell(game.door, ET_RescanActivators);
		CHECK(game.door->m_aActivators.Has(body->GetRef()));
	}
	game.Run(1500);
	REQUIRE(game.door->IsPassable());
	game.Tell(game.door, ET_FreeDoor, body->dwNumber);
	game.Frame(1);
	CHECK(game.door->IsMoving()); // at once
}
