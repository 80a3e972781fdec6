#include <doctest/doctest.h>

#include "game/physics/library/constructions/construction.h"
#include "tests/console/asking.h"
#include "tests/physics/world/crate.h"

using PhysicConsole = Asking<CrateGame>;

TEST_CASE("the values of rest, joints and constructions are shown and set") {
	PhysicConsole console;
	CHECK(console.Answers("physic_autodisable steps 20", "steps = 20\n"));
	CHECK(console.Answers("physic_autodisable", "Usage: physic_autodisable [help|"));
	CHECK(console.Answers("physic_autodisable", "template name default\nsteps = 20\n"));
	CHECK(console.Answers("physic_autodisable lvel1 0.5 ragdoll", "lvel1 = 0.5"));
	CHECK_FALSE(console.Answers("physic_autodisable", "lvel1 = 0.5"));
	CHECK(console.Ask(-1, "physic_autodisable steps 3 sand") == "Cant find autodisable template sand\n");

	CHECK(
		console.Answers("physic_motion_parameters 500 0.25 0.125 0.75", "fmax 500.000000\nerp 0.250000\ncfm 0.125000\nangle_erp 0.750000"));
	const physics::dMotionParams* motion = physics::dWorldGetMotionParams(console.Thread().m_pWorld);
	CHECK(motion->fmax == 500);
	CHECK(motion->cfm == 0.125f);

	f32 before[3], after[3];
	physics::dGetConstructionSettings(&before[0], &before[1], &before[2]);
	console.Ask(-1, "physic_construction_settings 0.5");
	physics::dGetConstructionSettings(&after[0], &after[1], &after[2]);
	CHECK(after[0] == 0.5f);
	CHECK(after[1] == before[1]);
	physics::dSetConstructionSettings(before[0], before[1], before[2]);
}

TEST_CASE("a kept state of the physics neither doubles the objects nor meets other ones") {
	PhysicConsole console;
	CPhysic* crate = console.Add({0, 5000, 0});
	CPhysic* twin = console.Add({3000, 5000, 0});
	console.Run(100);
	CHECK(console.Answers("physic_serialize load2", "save2"));
	CHECK(console.Ask(-1, "physic_serialize save1") == "");
	const i32 count = physics::g_pPhysicsRegistry->count;
	CHECK(console.Answers("physic_serialize load1", "Can't load into a world"));
	CHECK(physics::g_pPhysicsRegistry->count == count);
	CHECK(console.Answers("physic_serialize load2", "save2"));

	CHECK(console.Ask(-1, "physic_serialize save2") == "");
	CHECK(console.Ask(-1, "physic_serialize load2") == "");
	CHECK(crate->m_pBody->userdata == crate->GetPhysicObject());
	console.Run(3000);
	CHECK(crate->origin.y == doctest::Approx(250).epsilon(0.02));
	CHECK(crate->origin.y == doctest::Approx(twin->origin.y).epsilon(0.01));

	console.Ask(-1, "physic_serialize save2");
	console.Add({0, 8000, 0});
	CHECK(console.Answers("physic_serialize load2", "save2"));
	CHECK(console.Ask(-1, "physic_serialize free") == "");
	CHECK(console.Answers("physic_serialize", "Usage: physic_serialize save|load|free|dump"));
}
