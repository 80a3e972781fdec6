// The rigid-body library beside the packaged ODE: the time of one solver step on the same scenes with the same number of
// iterations. The collision detection isn't counted; both sides have it done before the step.
#include <chrono>
#include <cstdio>
#include <functional>

#include "game/physics/engine/joint_ball.h"
#include "game/physics/engine/memory.h"
#include "tests/physics/engine/step_world.h"

// ODE last: its macros must not reach our headers.
#include <ode/ode.h>

namespace {

constexpr int WARM_UP = 100;
constexpr int STEPS = 400;
constexpr int ITERATIONS = 20;
constexpr float STEP = 0.01f;

struct Scene {
	const char* name;
	int boxes, awake, links;
};

constexpr Scene SCENES[] = {
	{"pile of 200 boxes", 200, 200, 0},
	{"chain of 50 ball joints", 0, 0, 50},
	{"500 bodies, 480 of them asleep", 500, 20, 0},
	{"20 awake bodies alone", 20, 20, 0},
};

// The scene is the same for both libraries: a pile whose layers stand a bit aside of one another, or boxes far apart of
// which the last ones sleep; or a chain that swings from its first link.
template <class Library> void Build(Library& library, const Scene& scene) {
	const bool pile = scene.boxes == scene.awake && scene.boxes > 100;
	for (int i = 0; i < scene.boxes; i++) {
		const int layer = pile ? i / 25 : 0;
		const float spacing = pile ? 0.52f : 2.0f;
		const float x = (pile ? i % 5 : i % 25) * spacing + (layer % 2) * 0.1f;
		const float z = (pile ? i / 5 % 5 : i / 25) * spacing + (layer % 3) * 0.07f;
		library.AddBody(x, 0.25f + layer * 0.5f, z, i < scene.awake);
	}
	for (int i = 0; i < scene.links; i++)
		library.AddLink(static_cast<float>(i));
}

template <class Library> double MeasureStep(const Scene& scene) {
	using Clock = std::chrono::steady_clock;
	Library library;
	Build(library, scene);
	Clock::duration total{};
	for (int i = 0; i < WARM_UP + STEPS; i++) {
		library.Prepare();
		const Clock::time_point start = Clock::now();
		library.Solve();
		if (i >= WARM_UP)
			total += Clock::now() - start;
		library.Finish();
	}
	return std::chrono::duration<double, std::micro>(total).count() / STEPS;
}

template <bool QUICK> struct Ours {
	StepWorld w;
	physics::dxBody* before = nullptr;

	Ours() {
		w.quick = QUICK;
		w.AddFloor();
		physics::dWorldSetQuickStepNumIterations(w.world, ITERATIONS);
		// Nothing may fall asleep while it is measured.
		physics::dWorldSetAutoDisableParams(w.world, {0, 1, 1, 1, 1, 1, 1}, nullptr);
	}
	void AddBody(float x, float y, float z, bool awake) {
		physics::dxBody* body = w.AddBox(0.5f, x, y, z);
		if (!awake)
			physics::dBodyDisable(body);
	}
	void AddLink(float x) {
		physics::dxBody* body = physics::dBodyCreate(w.world);
		physics::dBodySetPosition(body, x + 0.5f, 100, 0);
		physics::dxJoint* joint = physics::dJointCreateBall(w.world, nullptr);
		physics::dJointAttach(joint, body, before);
		physics::dJointSetBallAnchor(joint, x, 100, 0);
		before = body;
	}
	void Prepare() { w.Collide(STEP); }
	void Solve() { w.Solve(STEP); }
	void Finish() { w.EmptyContacts(); }
};

struct Ode {
	dWorldID world = dWorldCreate();
	dSpaceID space = dHashSpaceCreate(nullptr);
	dJointGroupID contacts = dJointGroupCreate(0);
	dBodyID before = nullptr;

	Ode() {
		dWorldSetGravity(world, 0, -9.8, 0);
		dWorldSetERP(world, 0.9);
		dWorldSetCFM(world, 1e-10);
		dWorldSetContactSurfaceLayer(world, 0.001);
		dWorldSetQuickStepNumIterations(world, ITERATIONS);
		dCreatePlane(space, 0, 1, 0, 0);
	}
	~Ode() {
		dJointGroupDestroy(contacts);
		dSpaceDestroy(space);
		dWorldDestroy(world);
	}
	void AddBody(float x, float y, float z, bool awake) {
		dBodyID body = dBodyCreate(world);
		dMass mass;
		dMassSetBoxTotal(&mass, 1, 0.5, 0.5, 0.5);
		dBodySetMass(body, &mass);
		dBodySetPosition(body, x, y, z);
		dGeomSetBody(dCreateBox(space, 0.5, 0.5, 0.5), body);
		if (!awake)
			dBodyDisable(body);
	}
	void AddLink(float x) {
		dBodyID body = dBodyCreate(world);
		dBodySetPosition(body, x + 0.5, 100, 0);
		dJointID joint = dJointCreateBall(world, nullptr);
		dJointAttach(joint, body, before);
		dJointSetBallAnchor(joint, x, 100, 0);
		before = body;
	}
	void Prepare() { dSpaceCollide(space, this, Touch); }
	void Solve() { dWorldQuickStep(world, STEP); }
	void Finish() { dJointGroupEmpty(contacts); }

	static void Touch(void* data, dGeomID geom1, dGeomID geom2) {
		auto* self = static_cast<Ode*>(data);
		dBodyID body1 = dGeomGetBody(geom1), body2 = dGeomGetBody(geom2);
		if ((!body1 || !dBodyIsEnabled(body1)) && (!body2 || !dBodyIsEnabled(body2)))
			return;
		dContact contact[8] = {};
		const int count = dCollide(geom1, geom2, 8, &contact[0].geom, sizeof contact[0]);
		for (int i = 0; i < count; i++) {
			contact[i].surface.mode = dContactSoftERP | dContactApprox1;
			contact[i].surface.mu = 0.8;
			contact[i].surface.soft_erp = 0.3;
			dJointAttach(dJointCreateContact(self->world, self->contacts, &contact[i]), body1, body2);
		}
	}
};

} // namespace

int main() {
	dInitODE2(0);
	dAllocateODEDataForThread(dAllocateMaskAll);
	std::printf("%-32s %14s %14s %14s\n", "microseconds per solver step", "quick stepper", "fast stepper",
		"ODE quickstep");
	for (const Scene& scene : SCENES) {
		const double quick = MeasureStep<Ours<true>>(scene);
		const double fast = MeasureStep<Ours<false>>(scene);
		std::printf("%-32s %14.1f %14.1f %14.1f\n", scene.name, quick, fast, MeasureStep<Ode>(scene));
	}
}
