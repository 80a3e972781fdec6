// The rigid-body library compared with the packaged ODE, which calculates with doubles: the time of one solver step on the same scenes,
// with 20 iterations. The fast stepper has its usual 10, as it also moves the bodies in each of them. Collision detection isn't counted:
// both libraries do it before the step.
#include <chrono>
#include <cmath>
#include <cstdio>
#include <functional>
#include <iterator>

#include "game/physics/library/joints/joint_ball.h"
#include "game/physics/library/joints/joint_hinge.h"
#include "game/physics/library/joints/joint_universal.h"
#include "game/physics/library/memory.h"
#include "tests/physics/library/step_world.h"

// ODE last: its macros must not reach our headers.
#include <ode/ode.h>
#undef dCreateCCylinder

namespace {

constexpr int WARM_UP = 100;
constexpr int STEPS = 400;
constexpr int ITERATIONS = 20;
constexpr float STEP = 0.01f;

struct Scene {
	const char* name;
	int boxes, awake, links, ragdolls = 0;
};

constexpr Scene SCENES[] = {
	{"pile of 200 boxes", 200, 200, 0},     {"chain of 50 ball joints", 0, 0, 50},
	{"12 ragdolls on a heap", 0, 0, 0, 12}, {"500 bodies, 480 of them asleep", 500, 20, 0},
	{"20 awake bodies alone", 20, 20, 0},
};

// Joined to its parent at its first end: by a hinge about the first axis, or a universal joint about both.
struct Limb {
	int parent;
	float radius, mass;
	float from[3], to[3];
	float axis1[3], axis2[3];
	bool hinge;
};

constexpr Limb LIMBS[] = {
	{-1, 0.10f, 12, {0, 0.95f, 0}, {0, 1.03f, 0}},
	{0, 0.10f, 10, {0, 1.05f, 0}, {0, 1.20f, 0}, {1, 0, 0}, {0, 0, 1}},
	{1, 0.12f, 16, {0, 1.22f, 0}, {0, 1.45f, 0}, {1, 0, 0}, {0, 0, 1}},
	{2, 0.09f, 5, {0, 1.55f, 0}, {0, 1.75f, 0}, {1, 0, 0}, {0, 0, 1}},
	{2, 0.05f, 2.5f, {-0.20f, 1.40f, 0}, {-0.46f, 1.40f, 0}, {0, 1, 0}, {0, 0, 1}},
	{4, 0.04f, 1.5f, {-0.50f, 1.40f, 0}, {-0.72f, 1.40f, 0}, {0, 1, 0}, {}, true},
	{5, 0.04f, 0.6f, {-0.76f, 1.40f, 0}, {-0.88f, 1.40f, 0}, {0, 1, 0}, {0, 0, 1}},
	{2, 0.05f, 2.5f, {0.20f, 1.40f, 0}, {0.46f, 1.40f, 0}, {0, 1, 0}, {0, 0, 1}},
	{7, 0.04f, 1.5f, {0.50f, 1.40f, 0}, {0.72f, 1.40f, 0}, {0, 1, 0}, {}, true},
	{8, 0.04f, 0.6f, {0.76f, 1.40f, 0}, {0.88f, 1.40f, 0}, {0, 1, 0}, {0, 0, 1}},
	{0, 0.07f, 7, {-0.10f, 0.88f, 0}, {-0.10f, 0.50f, 0}, {1, 0, 0}, {0, 0, 1}},
	{10, 0.05f, 3.5f, {-0.10f, 0.46f, 0}, {-0.10f, 0.12f, 0}, {1, 0, 0}, {}, true},
	{11, 0.04f, 1, {-0.10f, 0.05f, 0}, {-0.10f, 0.05f, 0.2f}, {1, 0, 0}, {}, true},
	{0, 0.07f, 7, {0.10f, 0.88f, 0}, {0.10f, 0.50f, 0}, {1, 0, 0}, {0, 0, 1}},
	{13, 0.05f, 3.5f, {0.10f, 0.46f, 0}, {0.10f, 0.12f, 0}, {1, 0, 0}, {}, true},
	{14, 0.04f, 1, {0.10f, 0.05f, 0}, {0.10f, 0.05f, 0.2f}, {1, 0, 0}, {}, true},
};
// Stops of all axes, in radians.
constexpr float BEND = 0.8f;

// The scene is the same for both libraries: a pile whose layers stand a bit aside of one another, or boxes far apart of
// which the last ones sleep; or a chain that swings from its first link.
template <class Library>
void Build(Library& library, const Scene& scene) {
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
	// The boxes are stacked, each a little aside of the one below.
	for (int i = 0; i < scene.ragdolls; i++) {
		decltype(library.before) bodies[std::size(LIMBS)];
		for (size_t k = 0; k < std::size(LIMBS); k++) {
			const float offset[3] = {i % 3 * 0.2f, i * 1.9f, i % 4 * 0.15f};
			Limb limb = LIMBS[k];
			for (int axis = 0; axis < 3; axis++) {
				limb.from[axis] += offset[axis];
				limb.to[axis] += offset[axis];
			}
			bodies[k] = library.AddLimb(limb, limb.parent < 0 ? nullptr : bodies[limb.parent]);
		}
	}
}

// The capsule's own axis is z.
template <class Real>
void TurnToLimb(const Limb& limb, Real* q) {
	const float x = limb.to[0] - limb.from[0], y = limb.to[1] - limb.from[1], z = limb.to[2] - limb.from[2];
	const float length = std::sqrt(x * x + y * y + z * z);
	q[0] = length + z;
	q[1] = -y;
	q[2] = x;
	q[3] = 0;
}

float Middle(const Limb& limb, int axis) {
	return (limb.from[axis] + limb.to[axis]) / 2;
}

float LengthOf(const Limb& limb) {
	return std::hypot(limb.to[0] - limb.from[0], limb.to[1] - limb.from[1], limb.to[2] - limb.from[2]);
}

template <class Library>
double MeasureStep(const Scene& scene) {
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

template <bool QUICK>
struct Ours {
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
	physics::dxBody* AddLimb(const Limb& limb, physics::dxBody* parent) {
		const float *from = limb.from, *a = limb.axis1, *b = limb.axis2;
		physics::dxBody* body = physics::dBodyCreate(w.world);
		physics::dMass mass;
		physics::dMassSetCappedCylinderTotal(&mass, limb.mass, 3, limb.radius, LengthOf(limb));
		physics::dBodySetMass(body, &mass);
		physics::dBodySetPosition(body, Middle(limb, 0), Middle(limb, 1), Middle(limb, 2));
		physics::dQuaternion q;
		TurnToLimb(limb, q);
		physics::dBodySetQuaternion(body, q);
		physics::dxGeom* geom = physics::dCreateCCylinder(w.space, limb.radius, LengthOf(limb));
		physics::dGeomSetBody(geom, body);
		physics::dBodySetActiveGeom(body, geom, 0);
		if (!parent)
			return body;
		auto create = limb.hinge ? physics::dJointCreateHinge : physics::dJointCreateUniversal;
		physics::dxJoint* joint = create(w.world, nullptr);
		physics::dJointAttach(joint, body, parent);
		if (limb.hinge) {
			physics::dJointSetHingeAnchor(joint, from[0], from[1], from[2]);
			physics::dJointSetHingeAxis(joint, a[0], a[1], a[2]);
			physics::dJointSetHingeLimits(joint, BEND, BEND);
		} else {
			physics::dJointSetUniversalAnchor(joint, from[0], from[1], from[2]);
			physics::dJointSetUniversalAxis1(joint, a[0], a[1], a[2]);
			physics::dJointSetUniversalAxis2(joint, b[0], b[1], b[2]);
			physics::dJointSetUniversalLimits1(joint, BEND, BEND);
			physics::dJointSetUniversalLimits2(joint, BEND, BEND);
		}
		return body;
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
	dBodyID AddLimb(const Limb& limb, dBodyID parent) {
		const float *from = limb.from, *a = limb.axis1, *b = limb.axis2;
		dBodyID body = dBodyCreate(world);
		dMass mass;
		dMassSetCapsuleTotal(&mass, limb.mass, 3, limb.radius, LengthOf(limb));
		dBodySetMass(body, &mass);
		dBodySetPosition(body, Middle(limb, 0), Middle(limb, 1), Middle(limb, 2));
		dQuaternion q;
		TurnToLimb(limb, q);
		dBodySetQuaternion(body, q);
		dGeomSetBody(dCreateCapsule(space, limb.radius, LengthOf(limb)), body);
		if (!parent)
			return body;
		dJointID joint = limb.hinge ? dJointCreateHinge(world, nullptr) : dJointCreateUniversal(world, nullptr);
		dJointAttach(joint, body, parent);
		if (limb.hinge) {
			dJointSetHingeAnchor(joint, from[0], from[1], from[2]);
			dJointSetHingeAxis(joint, a[0], a[1], a[2]);
			dJointSetHingeParam(joint, dParamLoStop, -BEND);
			dJointSetHingeParam(joint, dParamHiStop, BEND);
		} else {
			dJointSetUniversalAnchor(joint, from[0], from[1], from[2]);
			dJointSetUniversalAxis1(joint, a[0], a[1], a[2]);
			dJointSetUniversalAxis2(joint, b[0], b[1], b[2]);
			for (int axis = 0; axis < 2; axis++) {
				dJointSetUniversalParam(joint, dParamLoStop + axis * dParamGroup, -BEND);
				dJointSetUniversalParam(joint, dParamHiStop + axis * dParamGroup, BEND);
			}
		}
		return body;
	}
	void Prepare() { dSpaceCollide(space, this, Touch); }
	void Solve() { dWorldQuickStep(world, STEP); }
	void Finish() { dJointGroupEmpty(contacts); }

	static void Touch(void* data, dGeomID geom1, dGeomID geom2) {
		auto* self = static_cast<Ode*>(data);
		dBodyID body1 = dGeomGetBody(geom1), body2 = dGeomGetBody(geom2);
		if ((!body1 || !dBodyIsEnabled(body1)) && (!body2 || !dBodyIsEnabled(body2)))
			return;
		if (body1 && body2 && dAreConnectedExcluding(body1, body2, dJointTypeContact))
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
	std::printf("%-32s %14s %14s %14s\n", "microseconds per solver step", "quick stepper", "fast stepper", "ODE quickstep");
	for (const Scene& scene : SCENES) {
		const double quick = MeasureStep<Ours<true>>(scene);
		const double fast = MeasureStep<Ours<false>>(scene);
		std::printf("%-32s %14.1f %14.1f %14.1f\n", scene.name, quick, fast, MeasureStep<Ode>(scene));
	}
}
