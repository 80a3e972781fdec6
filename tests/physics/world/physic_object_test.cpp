#include "engine/client_effects.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/physics/forces/telekinetic_storm.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_ids.h"
#include "game/scripting/lua/lua_script.h"
#include "tests/physics/world/crate.h"

using namespace physics;

// --- Following the body

TEST_CASE("an object follows its body, and once more after that sleeps") {
	CrateGame game;
	CPhysic* crate = game.Add({0, 2000, 0});
	game.Run(200);
	CHECK(crate->origin.y < 1950);
	CHECK(crate->m_vVelocity.y < 0);
	i32 frames = 0;
	while (crate->IsEnabled() && frames++ < 1000) {
		game.Frame(16);
	}
	// The body fell asleep in the physics frame, which the entity hasn't seen yet.
	CHECK((crate->m_dwPhysicFlags & EPHF_ENABLED));
	game.Frame(16);
	CHECK_FALSE((crate->m_dwPhysicFlags & EPHF_ENABLED));
	CHECK_FALSE((crate->m_dwPhysicFlags & EPHF_MOVED));
	CHECK(crate->origin.y == doctest::Approx(ToGame(dBodyGetPosition(crate->m_pBody)[1])));
	CHECK_FALSE(crate->Move());
	CHECK(crate->m_vVelocity.y == 0);
}

TEST_CASE("objects that came to rest before the game started are found in their places") {
	CrateGame game(CrateGame::SURFACES, "room loft\nvolume -50000 20000 -50000  50000 30000 50000\nportal 1 yard loft  0 20000 0\n");
	CPhysic* crate = game.Add({0, 20500, 0});
	crate->room = 1;
	g_pEM->LinkToRooms(crate);
	crate->GetWorldBox();
	game.Thread().Start(true);
	CHECK(crate->origin.y < 300);
	CHECK(crate->room == 0);
	TraceResult hit{};
	const QVec3 side = {2000, 0, 0};
	g_pEM->TraceEx(&hit, nullptr, crate->origin - side, crate->origin + side, {}, ET_ANY, 0, false);
	CHECK(hit.entity == crate->dwNumber);
	game.Run(1500);
	CHECK_FALSE(game.IsGone(TEntityRef(crate)));
}

TEST_CASE("objects asleep on a crate fall when the crate is deleted or hidden") {
	for (const bool hides : {false, true}) {
		CAPTURE(hides);
		CrateGame game;
		CPhysic* below = game.Add({0, 250, 0});
		CPhysic* above = game.Add({0, 750, 0});
		game.Run(4000);
		REQUIRE_FALSE(above->IsEnabled());
		if (hides) {
			game.Set(below, "hide 1");
		} else {
			below->Delete();
		}
		game.Run(4000);
		CHECK(above->origin.y < 300);
		if (hides) {
			CHECK(below->origin.y > 240); // it waits there to be shown again
		}
	}
}

TEST_CASE("objects asleep on a part of the level fall when it's deleted or hidden") {
	const struct {
		std::string type, event;
	} cases[] = {
		{"custom", "hide 1"}, {"breakable\n\tsolid", "hide 1"}, {"breakable\n\tsolid", "delete"}, {"doorex", "hide 1"},
		{"doorex", "delete"},
	};
	for (const auto& entry : cases) {
		CAPTURE(entry.type);
		CAPTURE(entry.event);
		CrateGame game(PhysicGame::SURFACES, "object door_plank 20\nat 0 1000 0\nbounds -500 -100 -500  500 100 500\n"
		                                     "properties\n\tentity_type " +
		                                         entry.type + "\nend\n");
		CPhysic* crate = game.Add({0, 1360, 0});
		game.Run(4000);
		REQUIRE_FALSE(crate->IsEnabled());
		REQUIRE(crate->origin.y > 1300);
		game.Set(g_pEM->FindEntityByName("door_plank"), entry.event.c_str());
		game.Run(4000);
		CHECK(crate->origin.y < 300);
	}
}

TEST_CASE("what is put halfway into the ground rises without a leap") {
	CrateGame game;
	const CPhysic* crate = game.Add({0, 0, 0});
	f32 highest = 0;
	for (i32 i = 0; i < 200; i++) {
		game.Frame(16);
		highest = std::max(highest, crate->origin.y);
	}
	CHECK(crate->origin.y > 240);
	CHECK(highest < 600);
}

TEST_CASE("any number of crates in one place doesn't end the game") {
	CrateGame game;
	for (i32 i = 0; i < 1000; i++) {
		game.Add({0, 250, 0});
	}
	game.Frame(16);
	CHECK(game.game.Printed("Too many things touch near ("));
}

TEST_CASE("an object that leaves its room's box is deleted") {
	CrateGame game;
	CPhysic* crate = game.Add({0, 2000, 0});
	const TEntityRef ref = crate->GetRef();
	SUBCASE("not when it may") {
		crate->m_dwPhysicFlags |= EPHF_NOROOMCHECK;
	}
	SUBCASE("usually") {}
	const bool stays = crate->m_dwPhysicFlags & EPHF_NOROOMCHECK;
	dBodySetPosition(crate->m_pBody, 0, 2, 500);
	game.Run(1100);
	CHECK(game.IsGone(ref) == !stays);
}

TEST_CASE("pulls are as strong as the thing is heavy, up to a limit") {
	const struct { f32 distance, speed; } cases[] = {{3000, 8}, {1000, 4}};
	for (const auto& entry : cases) {
		CAPTURE(entry.distance);
		CrateGame game;
		CPhysic* crate = game.Add({0, 5000, 0}, 500, 2);
		dWorldSetGravity(game.Thread().m_pWorld, 0, 0, 0);
		dBodySetDamping(crate->m_pBody, 0, 0);
		game.Thread().SetQuickStepParams(100, 20, 1.3f);
		game.Thread().StepCount(1);
		EventPtr event = NewEvent(ET_PullPhysics);
		event->args.AddVector(crate->origin + QVec3{entry.distance, 0, 0});
		event->args.AddInt(PhysicBodyToId(crate->m_pBody));
		crate->Post(std::move(event));
		game.Frame(16);
		CHECK(dBodyGetLinearVel(crate->m_pBody)[0] == doctest::Approx(entry.speed));
	}
}

TEST_CASE("pulling somebody else's body does nothing") {
	CrateGame game;
	CPhysic *crate = game.Add({0, 5000, 0}), *other = game.Add({3000, 5000, 0});
	EventPtr event = NewEvent(ET_PullPhysics);
	event->args.AddVector({9000, 5000, 0});
	event->args.AddInt(PhysicBodyToId(other->m_pBody));
	crate->Post(std::move(event));
	game.Frame(40);
	CHECK(crate->m_pPullBody == nullptr);
	CHECK(dBodyGetLinearVel(other->m_pBody)[0] == 0);
}

TEST_CASE("a storm lifts objects, carries them, and drops them") {
	// The storm throws to either side by chance, and beyond its edge it doesn't lift.
	SeedRandom(1);
	CrateGame game;
	CPhysic* crate = game.Add({1000, 250, 0});
	CTelekineticStorm storm(crate);
	storm.m_vOrigin = {0, 500, 0};
	const u32 bits = dGeomGetCollideBits(crate->GetGeom());
	const u32 before = crate->BeginCarry(&storm);
	CHECK(before == bits);
	CHECK(dGeomGetCollideBits(crate->GetGeom()) == (bits & ~(ECLB_GEOM_STATIC | ECLB_GEOM_PLAYER)));
	CHECK(crate->IsRecentlyThrown());
	CHECK((crate->dwRenderFlags & ERF_CARRIED));
	game.Run(32);
	// Ten metres a second, whatever its mass.
	CHECK(dBodyGetLinearVel(crate->m_pBody)[1] == doctest::Approx(10).epsilon(0.05));
	crate->EndCarry(&storm, before);
	CHECK(dGeomGetCollideBits(crate->GetGeom()) == bits);
	CHECK(crate->m_pStorm == nullptr);
	game.Run(320);
	CHECK(dBodyGetLinearVel(crate->m_pBody)[1] < 8);
	game.Run(800);
	CHECK_FALSE(crate->IsRecentlyThrown());
}

// --- Damage and fire

TEST_CASE("a crate holds as much as it has, and goes a second after its end") {
	CrateGame game;
	CPhysic* crate = game.Add({0, 250, 0});
	const TEntityRef ref = crate->GetRef();
	crate->SetName("crate", false);
	crate->m_dwScriptCallbacks = SCB_DAMAGE | SCB_DESTROY;
	REQUIRE(g_pLuaScript->DoString("calls = ''\n"
	                               "function OnDamage_crate(who, by, _, kind, damage)\n"
	                               "  calls = calls .. 'damage ' .. damage .. ' '\nend\n"
	                               "function OnDestroy_crate(who, by, kind)\n"
	                               "  calls = calls .. 'destroy ' .. who .. ' ' .. by .. ' ' .. kind\nend") == LS_DONE);
	const auto takeCalls = [] {
		const std::string calls = g_pLuaScript->GetGlobal("calls").ToString();
		g_pLuaScript->DoString("calls = ''");
		return calls;
	};
	CPhysic* attacker = game.Add({5000, 250, 0});
	game.Set(crate, "physichealths 10");
	game.Frame(16);
	game.Damage(crate, 4, MOD_MELEE);
	game.Damage(crate, 6, MOD_MELEE);
	CHECK(crate->m_fHealth == 0);
	CHECK_FALSE((crate->m_dwPhysicFlags & EPHF_DESTROYED));
	game.Damage(crate, 0, MOD_MELEE);
	CHECK_FALSE((crate->m_dwPhysicFlags & EPHF_DESTROYED));
	CHECK(takeCalls() == "damage 4 damage 6 damage 0 ");
	game.Damage(crate, 1, MOD_MELEE, attacker->dwNumber);
	CHECK((crate->m_dwPhysicFlags & EPHF_DESTROYED));
	CHECK(takeCalls() == "damage 1 destroy " + std::to_string(crate->dwNumber) + " " + std::to_string(attacker->dwNumber) + " " +
	                         std::to_string(MOD_MELEE));
	game.Frame(1);
	game.Frame(1);
	CHECK((crate->m_dwState & ESB_DELETED));
	game.Run(1000, 10);
	CHECK_FALSE(game.IsGone(ref));
	game.Run(10, 5);
	CHECK(game.IsGone(ref));
}

TEST_CASE("an object that burns to death is deleted when the fire is out") {
	CrateGame game;
	REQUIRE(game.host.ConnectClient(0, "Ann") == "");
	CPhysic* crate = game.Add({0, 250, 0});
	const TEntityRef ref = crate->GetRef();
	game.Set(crate, "physichealths 10");
	game.Set(crate, "physicflamesettings 1000");
	game.Frame(16);
	SUBCASE("") {
		game.Damage(crate, 20, MOD_ACTIVE_FLAME);
		game.Run(450);
		CHECK_FALSE((crate->m_dwPhysicFlags & EPHF_DESTROYED));
		game.Run(1100);
		CHECK((crate->m_dwPhysicFlags & EPHF_DESTROYED));
		game.Run(1100);
		CHECK(game.IsGone(ref));
	}
	SUBCASE("or when it is hit again") {
		game.Damage(crate, 20, MOD_ACTIVE_FLAME);
		game.Damage(crate, 1, MOD_PASSIVE_FLAME);
		CHECK_FALSE((crate->m_dwPhysicFlags & EPHF_DESTROYED));
		game.Damage(crate, 1, MOD_MELEE);
		CHECK((crate->m_dwPhysicFlags & EPHF_DESTROYED));
	}
	SUBCASE("and the first effect takes one end away") {
		crate->m_nFirstEffect = 3;
		crate->m_nFirstBurnTime = 300;
		game.Damage(crate, 20, MOD_MELEE);
		CHECK_FALSE((crate->m_dwPhysicFlags & EPHF_DESTROYED));
		game.Run(400);
		CHECK((crate->m_dwPhysicFlags & EPHF_DESTROYED));
	}
}

TEST_CASE("an extinguisher only takes fire and explosions, and flies once it is shot") {
	CrateGame game;
	CPhysic* crate = game.Add({0, 260, 0});
	const TEntityRef ref = crate->GetRef();
	bool explodes = false;
	SUBCASE("until it is empty") {}
	SUBCASE("until it explodes") {
		explodes = true;
	}
	game.Set(crate, "physichealths 10");
	game.Set(crate, explodes ? "extinguisher 25 2000 1000 100 101" : "extinguisher 25 2000 1000 100 0");
	game.Frame(16);
	game.Damage(crate, 100, MOD_LUGER);
	CHECK(crate->m_fHealth == 10);
	game.Damage(crate, 1, MOD_ROCKET_SPLASH);
	CHECK(crate->m_fHealth == 9);

	EventPtr push = NewEvent(ET_PushPhysics);
	push->args.AddInt(0);
	push->args.AddFloat(0);
	push->args.AddVector(crate->origin - QVec3{250, 0, 0});
	push->args.AddVector(crate->origin - QVec3{2000, -1500, 0}); // from above, as somebody who stands shoots
	push->args.AddInt(PhysicGeomToId(crate->GetGeom()));
	crate->Send(std::move(push));
	CHECK(game.Effects(EFX_STEAM).size() == 1);
	game.Run(200);
	CHECK(dBodyGetLinearVel(crate->m_pBody)[0] > 1);
	game.Run(1850);
	CHECK(game.Effects(EFX_STOP_ENTITY_EFFECT).size() == 1);
	CHECK(bool(crate->m_dwPhysicFlags & EPHF_DESTRUCTIBLE) == explodes);
	game.Run(1200);
	CHECK(game.IsGone(ref) == explodes);
}

// --- Pushes

TEST_CASE("which objects are pushed, and how far") {
	const struct {
		const char* setting;
		i32 flags;
		f32 speed;
	} cases[] = {
		{nullptr, 0, 3},
		{"kickmass 2 0.5", PPF_SPLASH, 6},
		{"kickmass 2 0.5", PPF_BULLET, 1.5f},
		{"kickmass 2 0.5", 0, 3},
		{"onlyforcedpush", PPF_BULLET, 0},
		{"onlyforcedpush", PPF_BULLET | PPF_FORCED, 3},
		{"physiccontroldestruction 1", 0, 3}, // the keyword itself is argument 0, which reads as off
	};
	for (const auto& entry : cases) {
		CAPTURE(entry.setting);
		CAPTURE(entry.flags);
		CrateGame game;
		CPhysic* crate = game.Add({0, 5000, 0});
		dBodySetDamping(crate->m_pBody, 0, 0);
		if (entry.setting) {
			game.Set(crate, entry.setting);
		}
		game.Push(crate, 300, entry.flags);
		game.Thread().StepCount(1);
		game.Frame(16);
		CHECK(dBodyGetLinearVel(crate->m_pBody)[0] == doctest::Approx(entry.speed).epsilon(0.01));
	}
}

TEST_CASE("pushes wear the limit of gradual objects down") {
	CrateGame game;
	CPhysic* crate = game.Add({0, 5000, 0});
	game.Set(crate, "jointoverforce 100 gradual");
	game.Push(crate, 60, 0);
	CHECK(crate->m_fOverForce == 40);
	crate->nLoopSound = 5;
	game.Push(crate, 60, 0);
	CHECK(crate->m_fOverForce == 40);
	CHECK(crate->nLoopSound == -1);
}

// --- Impact effects

static constexpr const char* LOUD = "surfaces { }\n"
									"contact_types { { name \"loud\" mu 1 sound_name \"waves/hit.wav\" } }\n"
									"pairs { }\n";

static void Hit(CPhysic* crate, f32 depth, i32 flags = PHF_EFFECT) {
	const f32 point[4] = {1, 2, 3, 0}, normal[4] = {0, 1, 0, 0};
	crate->ApplyHit(flags, 0, depth, nullptr, point, normal, SURFACE_WOOD, SURFACE_BETON, nullptr);
}

TEST_CASE("the hardest hit sounds, and then none for a while") {
	CrateGame game(LOUD);
	CPhysic* crate = game.Add({0, 9000, 0});
	dWorldSetGravity(game.Thread().m_pWorld, 0, 0, 0);
	game.Frame(16);
	Hit(crate, 0.010f);
	Hit(crate, 0.031f, PHF_EFFECT | PHF_SECOND);
	Hit(crate, 0.020f);
	game.Frame(16);
	std::vector<ClientFXRecord> sent = game.Effects(EFX_PHYSIC_SURFACES_CONTACT);
	REQUIRE(sent.size() == 1);
	CHECK(sent[0].info == 127);
	CHECK(sent[0].origin == QVec3{1000, 2000, 3000});
	CHECK(sent[0].auxpos == QVec3{0, -1, 0});
	CHECK(sent[0].entity == (SURFACE_BETON << 16 | SURFACE_WOOD));
	CHECK((crate->m_dwPhysicFlags2 & EPHF2_HARDCONTACT));

	game.Run(480);
	Hit(crate, 0.060f);
	game.Frame(10);
	CHECK(game.Effects(EFX_PHYSIC_SURFACES_CONTACT).size() == 1);
	game.Run(48);
	Hit(crate, 0.060f);
	game.Frame(16);
	sent = game.Effects(EFX_PHYSIC_SURFACES_CONTACT);
	REQUIRE(sent.size() == 2);
	CHECK(sent[1].info == 254);
	game.Run(600);
	Hit(crate, 0.001f);
	game.Frame(16);
	CHECK(game.Effects(EFX_PHYSIC_SURFACES_CONTACT).size() == 2);
}

TEST_CASE("an object that scrapes along becomes silent after two seconds") {
	CrateGame game(LOUD);
	CPhysic* crate = game.Add({0, 9000, 0});
	dWorldSetGravity(game.Thread().m_pWorld, 0, 0, 0);
	for (i32 i = 0; i < 600; i++) {
		Hit(crate, 0.05f);
		game.Frame(10);
	}
	// One each half second, up to the two seconds.
	CHECK(game.Effects(EFX_PHYSIC_SURFACES_CONTACT).size() == 4);
}

// --- Settings

TEST_CASE("settings that are wrong are reported and change nothing") {
	CrateGame game;
	CPhysic* crate = game.Add({0, 250, 0});
	const struct {
		const char* line;
		const char* message;
	} cases[] = {
		{"mass", "Incorrect arguments count in physic setting 'Mass'"},
		{"physichealths", "Incorrect arguments count in physic setting 'PhysicHealths'"},
		{"physichealths -1", "There is negativ argument number 1 in physic setting 'PhysicHealths'"},
		{"moveablephysic", "Incorrect arguments count in Physic setting 'MoveablePhysic', model 'unknow'"},
		{"moveablephysic perhaps", "Incorrect arguments [on|off] allowed in Physic setting 'MoveablePhysic', model 'unknow'"},
		{"shootableentity maybe", "Incorrect arguments [on|off] allowed in Physic setting 'ShootableEntity', model 'unknow'"},
		{"detachtimer -5", "There is negativ argument number 1 in physic setting 'DetachTimer'"},
		{"kickmass 1", "Incorrect arguments count in physic setting 'KickMass'"},
		{"firsteffect smoke 1 2", "Incorrect arguments count in physic setting 'FirstEffect'"},
		{"fulllocknode perhaps", "Incorrect argument 'perhaps' in physic setting 'FullLockNode'"},
	};
	const u32 flags = crate->m_dwPhysicFlags;
	for (const auto& entry : cases) {
		CAPTURE(entry.line);
		game.Set(crate, entry.line);
		CHECK(game.host.recorder.Has(LogKind::Error, entry.message));
	}
	CHECK(crate->m_dwPhysicFlags == flags);
	CHECK(crate->m_fDamageMass == -1);
	CHECK(crate->m_nDetachSpread == -1);
}

TEST_CASE("which objects block the ways of others") {
	CrateGame game;
	const struct {
		const char* setting;
		f32 mass;
		bool free, inConstruction, full;
	} cases[] = {
		{"moveablephysic on nomove", 1, false, true, false},
		{"moveablephysic off", 1, true, false, false},
		{"mass 1", 600, true, true, true},
		{"fulllocknode off", 600, true, true, false},
		{"fulllocknode on", 1, true, true, true},
	};
	for (const auto& entry : cases) {
		CAPTURE(entry.setting);
		CPhysic* crate = game.Add({0, 250, 0});
		crate->m_fMass = entry.mass;
		game.Set(crate, entry.setting);
		crate->PostInitialize();
		CHECK(bool(crate->m_dwPhysicFlags & EPHF_FACTOCCUPYNODE) == entry.free);
		CHECK(bool(crate->m_dwPhysicFlags & EPHF_OCCUPYNODEINCONSTRUCTION) == entry.inConstruction);
		REQUIRE(crate->m_pNodeLocker);
		CHECK(crate->m_pNodeLocker->m_bMode == entry.full);
	}
}

TEST_CASE("flat things block ways as high as a step, and below") {
	CrateGame game;
	CPhysic* crate = game.Add({0, 5000, 0});
	crate->localBox = {{-100, -5, -100}, {100, 5, 100}};
	crate->GetWorldBox();
	BBox box;
	crate->GetBounds(box);
	CHECK(box.max.y == 5395);
	CHECK(box.min.y == 3495);
}

TEST_CASE("parts are named after the whole") {
	CrateGame game;
	CPhysic* crate = game.Add({0, 250, 0});
	crate->SetName("table", "leg");
	CHECK(crate->GetPrintName() == std::string("table_leg"));
	CHECK(crate->GetPartName() == std::string("leg"));
	crate->SetName("bench", false);
	CHECK(crate->GetPartName() == nullptr);
	crate->SetName(std::string(120, 'x').c_str(), "much_too_long");
	CHECK(crate->GetPartName() == std::string("much_t"));
	CHECK(game.host.recorder.Has(LogKind::Error, "Subname unconsistent"));
}
