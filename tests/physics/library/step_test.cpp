#include <doctest/doctest.h>

#include <algorithm>
#include <cfenv>
#include <cmath>
#include <ctime>
#include <string>
#include <vector>

#include "game/physics/library/joints/joint_amotor.h"
#include "game/physics/library/joints/joint_ball.h"
#include "game/physics/library/joints/joint_fixed.h"
#include "game/physics/library/joints/joint_hinge.h"
#include "game/physics/library/joints/joint_motion.h"
#include "game/physics/library/joints/joint_null.h"
#include "game/physics/library/joints/joint_point.h"
#include "game/physics/library/joints/joint_universal.h"
#include "game/physics/library/library_random.h"
#include "game/physics/library/rotation.h"
#include "game/physics/library/step/island.h"
#include "tests/physics/library/heap_watch.h"
#include "tests/physics/library/step_world.h"

using namespace physics;

TEST_CASE("a free body falls as it should") {
	StepWorld w;
	w.quick = true;
	dxBody* body = dBodyCreate(w.world);
	for (int i = 0; i < 100; i++)
		w.Step();
	CHECK(std::fabs(body->lvel[1] + 9.800f) < 0.001f);
	CHECK(std::fabs(body->pos[1] + 4.949f) < 0.001f);
	CHECK(dWorldGetEnabledBodyCount(w.world) == 1);
}

TEST_CASE("a free body that tumbles keeps its angular momentum") {
	StepWorld w;
	w.quick = true;
	dWorldSetGravity(w.world, 0, 0, 0);
	w.world->slow_damping = 0;
	dxBody* body = dBodyCreate(w.world);
	dMass mass;
	dMassSetBoxTotal(&mass, 1, 1, 2, 3);
	dBodySetMass(body, &mass);
	dBodySetAngularVel(body, 1, 5, 2);
	dBodySetLinearVel(body, 10, 0, 0); // or it falls asleep
	const auto momentum = [&] {
		dVector3 spin, inner;
		dMultiply1_331(spin, body->R, body->avel);
		dMultiply0_331(inner, mass.I, spin);
		return std::sqrt(inner[0] * inner[0] + inner[1] * inner[1] + inner[2] * inner[2]);
	};
	const dReal before = momentum();
	for (int i = 0; i < 1000; i++)
		w.Step();
	CHECK(momentum() == doctest::Approx(before).epsilon(0.05));
}

TEST_CASE("a body falls asleep only where something holds it up") {
	for (bool quick : {true, false}) {
		CAPTURE(quick);
		StepWorld w;
		w.quick = quick;
		w.AddFloor();
		dxBody* resting = w.AddBox(1, 0, 0.5f, 0);
		int steps = 0;
		while (dBodyIsEnabled(resting) && steps < 200) {
			w.Step();
			steps++;
		}
		CHECK(steps >= 71);
		CHECK(steps <= 80);
		for (int i = 0; i < 4; i++) {
			CHECK(resting->lvel[i] == 0);
			CHECK(resting->avel[i] == 0);
		}

		dWorldSetGravity(w.world, 0, 0, 0);
		dxBody* floating = w.AddBox(1, 5, 5, 5);
		for (int i = 0; i < 500; i++)
			w.Step();
		CHECK(dBodyIsEnabled(floating));
		// A joint to the world holds it.
		dJointAttach(dJointCreateNull(w.world, nullptr), floating, nullptr);
		for (int i = 0; i < 10; i++)
			w.Step();
		CHECK_FALSE(dBodyIsEnabled(floating));
	}
	// Nor does it hang in the air when its ground drops away just as it falls asleep.
	for (int rest = 50; rest < 62; rest++) {
		CAPTURE(rest);
		StepWorld w;
		dxGeom* floor = dCreatePlane(w.space, 0, 1, 0, 0);
		dxBody* lower = w.AddBox(1, 0, 0.5f, 0);
		w.AddBox(1, 0, 1.5f, 0);
		dxBody* upper = w.AddBox(1, 0, 2.5f, 0);
		for (int i = 0; i < 100; i++)
			w.Step();
		dBodyEnable(lower);
		for (int i = 0; i < rest; i++)
			w.Step();
		dGeomDestroy(floor);
		dBodyEnable(lower);
		for (int i = 0; i < 100; i++)
			w.Step();
		CHECK(upper->pos[1] < 0);
	}
}

TEST_CASE("a motion joint closes the same share of the distance in every step") {
	StepWorld w;
	dWorldSetGravity(w.world, 0, 0, 0);
	dxBody* body = dBodyCreate(w.world);
	dxJoint* joint = dJointCreateMotion(w.world, nullptr);
	dJointAttach(joint, body, nullptr);
	dJointMotionSetTargetFromBody(joint);
	dJointSetCommonParam(joint, dParamERP, 0.4f);
	dBodySetPosition(body, 0, 1, 0);
	for (int i = 0; i < 10; i++)
		w.Step();
	CHECK(body->pos[1] > 0.0055f);
	CHECK(body->pos[1] < 0.0070f);
	// Behind a goal that a game moves on every two and a half steps, it goes evenly.
	dBodySetPosition(body, 0, 0, 0);
	for (int step = 0, frame = 1; frame < 20; frame++) {
		const dVector4 goal = {0, 0.25f * static_cast<dReal>(frame), 0, 0};
		dJointSetFixedOffset(joint, goal);
		dJointMotionSetSteps(joint, 2.5f * static_cast<dReal>(frame) - static_cast<dReal>(step));
		for (; 2 * (step + 1) <= 5 * frame; step++) {
			w.Step();
			if (frame > 10)
				CHECK(body->lvel[1] == doctest::Approx(10).epsilon(0.02));
		}
	}
	// So does a point joint.
	dJointDestroy(joint);
	dBodySetPosition(body, 0, 0.5f, 0);
	dBodySetLinearVel(body, 0, 0, 0);
	dxJoint* rope = dJointCreatePoint(w.world, nullptr);
	dJointAttach(rope, body, nullptr);
	dJointSetPointAnchorAndTarget(rope, body->pos);
	dJointSetCommonParam(rope, dParamERP, 1);
	const dVector4 goal = {0, 1.5f, 0, 0};
	dJointSetPointAnchor(rope, goal, 10);
	for (int i = 0; i < 5; i++)
		w.Step();
	CHECK(body->pos[1] == doctest::Approx(1).epsilon(0.01));
}

static float DeepestContact(dxGeom* a, dxGeom* b) {
	dContactGeom found[8];
	float deepest = 0;
	const int count = dCollide(a, b, 8, found, sizeof found[0]);
	for (int i = 0; i < count; i++)
		deepest = std::max(deepest, found[i].depth);
	return deepest;
}

TEST_CASE("a heap of boxes comes to rest without sinking together, and without a call to the heap") {
	constexpr float SIZE = 0.5f;
	for (bool quick : {true, false}) {
		CAPTURE(quick);
		StepWorld w;
		w.quick = quick;
		w.AddFloor();
		dRandSetSeed(1);
		auto random = [](float most) { return most * dRandInt(1000) / 1000; };
		std::vector<dxBody*> boxes;
		for (int i = 0; i < 60; i++) {
			boxes.push_back(w.AddBox(SIZE, random(1.5f), 0.5f + i * 0.35f, random(1.5f)));
			dQuaternion q;
			dQFromAxisAndAngle(q, random(1), random(1), random(1), random(6));
			dBodySetQuaternion(boxes[i], q);
		}
		std::feclearexcept(FE_ALL_EXCEPT);
		w.Step();
		const std::clock_t start = std::clock();
		int heapCalls = 0, steps = 1;
		for (; steps < 2000 && dWorldHasEnabledBodies(w.world); steps++) {
			HeapWatch heap;
			w.Step();
			heapCalls += heap.Calls();
		}
		MESSAGE(std::string(quick ? "quick" : "fast"), " stepper: asleep after ", steps, " steps, ",
		        1e6 * (std::clock() - start) / CLOCKS_PER_SEC / steps, " us each with collisions");
		CHECK(heapCalls == 0);
		// The game watches for these.
		CHECK(std::fetestexcept(FE_INVALID | FE_DIVBYZERO) == 0);
		for (; steps < 2000; steps++)
			w.Step();
		CHECK_FALSE(dWorldHasEnabledBodies(w.world));

		float deepest = 0;
		dxGeom* floor = dCreatePlane(nullptr, 0, 1, 0, 0);
		for (dxBody* body : boxes) {
			for (float value : {body->pos[0], body->pos[1], body->pos[2], body->q[0], body->R[0]})
				REQUIRE(std::isfinite(value));
			deepest = std::max(deepest, DeepestContact(floor, body->geom));
			for (dxBody* other : boxes)
				deepest = std::max(deepest, DeepestContact(body->geom, other->geom));
		}
		CHECK(deepest < 0.02f * SIZE);
		dGeomDestroy(floor);
	}
}

TEST_CASE("contacts that are solved together do the same as one after the other") {
	std::vector<float> speeds[2];
	for (bool together : {true, false}) {
		StepWorld w;
		w.AddFloor();
		dRandSetSeed(3);
		std::vector<dxBody*> boxes;
		for (int i = 0; i < 27; i++) {
			boxes.push_back(w.AddBox(0.5f, i % 3 * 0.49f, 0.24f + i / 9 * 0.49f, i / 3 % 3 * 0.49f, 1.0f + i % 4));
			dBodySetLinearVel(boxes[i], i % 5 - 2.0f, -1, i % 7 - 3.0f);
		}
		// A contact whose forces are requested is solved separately.
		dJointFeedback feedback;
		w.Collide(0.01f);
		for (dxJoint* joint = w.world->firstjoint; joint && !together; joint = joint->next)
			dJointSetFeedback(joint, &feedback);
		w.Solve(0.01f);
		for (dxBody* body : boxes)
			for (int i = 0; i < 3; i++) {
				speeds[together].push_back(body->lvel[i]);
				speeds[together].push_back(body->avel[i]);
			}
		w.EmptyContacts();
	}
	for (size_t i = 0; i < speeds[0].size(); i++)
		CHECK(speeds[0][i] == doctest::Approx(speeds[1][i]).epsilon(0.001));
}

TEST_CASE("a body moves the same to the last digit, whatever moves elsewhere") {
	std::vector<float> places[2];
	for (bool alone : {true, false}) {
		StepWorld w;
		w.AddFloor();
		for (int i = 1; i < 40 && !alone; i++)
			dBodySetLinearVel(w.AddBox(0.5f, i * 2.0f, 0.3f, 0), 1, i % 2 == 0 ? -5 : 0, 0); // every second one hits the floor hard
		dxBody* box = w.AddBox(0.5f, 0, 0.3f, 0);
		dBodySetAngularVel(box, 1, 0, 2);
		for (int i = 0; i < 50; i++) {
			w.Step();
			places[alone].insert(places[alone].end(), box->pos, box->pos + 3);
		}
	}
	CHECK(places[0] == places[1]);
}

TEST_CASE("joints that are prepared together do the same as one after the other") {
	using Creator = dxJoint* (*)(dxWorld*, dxJointGroup*);
	constexpr Creator CREATORS[] = {dJointCreateBall, dJointCreateHinge, dJointCreateUniversal, dJointCreateFixed, dJointCreateAMotor};
	std::vector<float> speeds[2];
	for (bool together : {true, false}) {
		StepWorld w;
		dRandSetSeed(3);
		dJointFeedback feedback;
		std::vector<dxBody*> chain;
		for (int i = 0; i < 21; i++) {
			chain.push_back(w.AddBox(0.3f, i * 0.4f, 5, 0, 1.0f + i % 3));
			dBodySetAngularVel(chain[i], i % 5 - 2.0f, i % 3 - 1.0f, i % 7 - 3.0f);
			dxJoint* joint = CREATORS[i % 5](w.world, nullptr);
			dJointAttach(joint, chain[i], i == 0 ? nullptr : chain[i - 1]);
			const float x = i * 0.4f - 0.2f;
			switch (dJointGetType(joint)) {
			case dJointTypeBall: dJointSetBallAnchor(joint, x, 5, 0); break;
			case dJointTypeHinge:
				dJointSetHingeAnchor(joint, x, 5, 0);
				dJointSetHingeAxis(joint, 0, 0, 1);
				dJointSetHingeLimits(joint, 0.02f, 0.01f);
				break;
			case dJointTypeUniversal:
				dJointSetUniversalAnchor(joint, x, 5, 0);
				dJointSetUniversalAxis1(joint, 0, 1, 0);
				dJointSetUniversalAxis2(joint, 0, 0, 1);
				dJointSetUniversalLimits1(joint, 0.01f, 0.02f);
				dJointSetUniversalParam(joint, dParamFMax + dParamGroup, 2);
				break;
			case dJointTypeFixed: dJointSetFixed(joint); break;
			default:
				dJointSetAMotorNumAxes(joint, 3);
				dJointSetAMotorAxis(joint, 0, 1, 1, 0, 0);
				dJointSetAMotorAxis(joint, 2, 2, 0, 0, 1);
				dJointSetAMotorMode(joint, dAMotorEuler);
				for (int axis = 0; axis < 3; axis++)
					dJointSetAMotorParam(joint, dParamFMax + axis * dParamGroup, 0.5f + 2 * axis);
			}
			// A joint whose forces are requested is solved separately.
			if (!together)
				dJointSetFeedback(joint, &feedback);
		}
		for (int i = 0; i < 5; i++)
			w.Step();
		for (dxBody* body : chain)
			for (int i = 0; i < 3; i++) {
				speeds[together].push_back(body->lvel[i]);
				speeds[together].push_back(body->avel[i]);
			}
	}
	for (size_t i = 0; i < speeds[0].size(); i++)
		CHECK(speeds[0][i] == doctest::Approx(speeds[1][i]).epsilon(0.001));
}

TEST_CASE("a box slides as fast as its friction lets it") {
	for (bool quick : {true, false})
		for (float mu : {0.1f, 0.3f, 0.8f}) {
			CAPTURE(quick);
			CAPTURE(mu);
			StepWorld w;
			w.quick = quick;
			w.surface.mu = mu;
			w.world->slow_damping = 0;
			w.AddFloor();
			// A slope of 30 degrees.
			dWorldSetGravity(w.world, 4.9f, -8.487f, 0);
			dxBody* box = w.AddBox(0.5f, 0, 0.25f, 0);
			for (int i = 0; i < 100; i++)
				w.Step();
			CHECK(box->lvel[0] == doctest::Approx(std::max(0.0f, 4.9f - mu * 8.487f)).epsilon(0.02));
		}
}

TEST_CASE("a light box carries one of a hundred times its mass") {
	for (float aside : {0.0f, 0.02f, -0.03f}) {
		CAPTURE(aside);
		StepWorld w;
		w.AddFloor();
		w.AddBox(0.5f, 0, 0.25f, 0, 1);
		dxBody* heavy = w.AddBox(0.5f, aside, 0.755f, aside / 2, 100);
		for (int i = 0; i < 600; i++)
			w.Step();
		CHECK(heavy->pos[1] > 0.72f);
		CHECK_FALSE(dBodyIsEnabled(heavy));
	}
}

TEST_CASE("a box that bounces loses energy, however it falls") {
	for (bool quick : {true, false})
		for (float tilt : {0.0f, 0.2f, 0.5f}) {
			CAPTURE(quick);
			CAPTURE(tilt);
			StepWorld w;
			w.quick = quick;
			w.surface.mode |= dContactBounce;
			w.surface.bounce = 0.8f;
			w.world->slow_damping = 0;
			w.AddFloor();
			dxBody* box = w.AddBox(0.5f, 0, 1.5f, 0);
			dBodySetDamping(box, 0, 0);
			dQuaternion q;
			dQFromAxisAndAngle(q, 0, 0, 1, tilt);
			dBodySetQuaternion(box, q);
			float most = 0, top = 0;
			for (int i = 0; i < 150; i++) {
				w.Step();
				most = std::max(most, 9.8f * box->pos[1] + dLengthSquared3(box->lvel) / 2 + dLengthSquared3(box->avel) / 48);
				top = i > 60 ? std::max(top, box->pos[1] - 0.25f) : 0;
			}
			CHECK(most < 9.8f * 1.5f);
			if (tilt == 0)
				CHECK(top == doctest::Approx(0.8 * 0.8 * 1.25).epsilon(0.02));
		}
}

// Bodies in a row, each joined to the next by a ball joint.
static std::vector<dxBody*> MakeChain(StepWorld& w, int count) {
	std::vector<dxBody*> bodies;
	for (int i = 0; i < count; i++) {
		bodies.push_back(dBodyCreate(w.world));
		dBodySetPosition(bodies[i], static_cast<float>(i), 0, 0);
		if (i == 0)
			continue;
		dxJoint* joint = dJointCreateBall(w.world, nullptr);
		dJointAttach(joint, bodies[i - 1], bodies[i]);
		dJointSetBallAnchor(joint, i - 0.5f, 0, 0);
	}
	return bodies;
}

TEST_CASE("a moving body wakes the next two of its chain, and the others hold like the world") {
	for (bool quick : {true, false}) {
		CAPTURE(quick);
		StepWorld w;
		w.quick = quick;
		dWorldSetGravity(w.world, 0, 0, 0);
		std::vector<dxBody*> chain = MakeChain(w, 4);
		for (int i = 1; i < 4; i++)
			dBodyDisable(chain[i]);
		dBodySetLinearVel(chain[0], 0, 1, 0);
		dxJoint* last = dConnectingJoint(chain[2], chain[3]);
		w.Step();
		CHECK(dBodyIsEnabled(chain[1]));
		CHECK(dBodyIsEnabled(chain[2]));
		CHECK_FALSE(dBodyIsEnabled(chain[3]));
		CHECK(last->stamp == w.world->step_count);
		CHECK(chain[3]->lvel[1] == 0);
		CHECK(dWorldGetEnabledBodyCount(w.world) == 3);
	}
	StepWorld w;
	CHECK(dWorldGetAutoEnableDepthSF1(w.world) == 2);
	dWorldSetAutoEnableDepthSF1(w.world, -5);
	CHECK(dWorldGetAutoEnableDepthSF1(w.world) == 0);
	std::vector<dxBody*> chain = MakeChain(w, 2);
	dBodyDisable(chain[1]);
	w.Step();
	CHECK_FALSE(dBodyIsEnabled(chain[1]));
	dWorldSetAutoEnableDepthSF1(w.world, 2);
}

TEST_CASE("a chain hangs together with either stepper and either solver of the fast one") {
	static constexpr int LINKS = 20;
	for (int kind = 0; kind < 3; kind++) {
		CAPTURE(kind);
		StepWorld w;
		w.quick = kind == 0;
		dSetStepFastFlag(kind == 2);
		std::vector<dxBody*> chain = MakeChain(w, LINKS);
		dxJoint* hook = dJointCreateBall(w.world, nullptr);
		dJointAttach(hook, nullptr, chain[0]);
		dJointSetBallAnchor(hook, -0.5f, 0, 0);
		float lowest = 0;
		for (int i = 0; i < 300; i++) {
			w.Step();
			lowest = std::min(lowest, chain[LINKS - 1]->pos[1]);
		}
		dSetStepFastFlag(0);
		CHECK(lowest < 2 - LINKS);
		float widest = 0;
		for (int i = 1; i < LINKS; i++) {
			dVector3 end1, end2;
			dxJoint* joint = dConnectingJoint(chain[i - 1], chain[i]);
			dJointGetBallAnchor(joint, end1);
			dJointGetBallAnchor2(joint, end2);
			for (int k = 0; k < 3; k++)
				widest = std::max(widest, std::fabs(end1[k] - end2[k]));
		}
		CHECK(widest < 0.05f);
	}
}

TEST_CASE("the state of a body after a step") {
	StepWorld w;
	dWorldSetGravity(w.world, 0, 0, 0);
	SUBCASE("the forces, when the game wants them") {
		dxBody* body = dBodyCreate(w.world);
		dBodyCreateForceStorage(body);
		for (bool quick : {true, false}) {
			w.quick = quick;
			dBodyAddForce(body, 5, 0, 0);
			dBodyAddTorque(body, 0, 0, 3);
			w.Step();
			CHECK(dBodyGetStoredForce(body)[0] == doctest::Approx(quick ? 5 : 0.05));
			CHECK(dBodyGetStoredTorque(body)[2] == doctest::Approx(0.03));
			CHECK(body->facc[0] == 0);
			CHECK(body->tacc[2] == 0);
		}
	}
	SUBCASE("speeds within the limits, except for bodies that lock nodes") {
		dxBody* body = dBodyCreate(w.world);
		dBodySetLinearVel(body, 100, 0, 0);
		dBodySetAngularVel(body, 0, 100, 0);
		w.Step();
		CHECK(body->lvel[0] == doctest::Approx(55));
		CHECK(body->avel[1] == doctest::Approx(30));
		dBodySetLockNode(body);
		dBodySetLinearVel(body, 100, 0, 0);
		w.Step();
		CHECK(body->lvel[0] > 99);
	}
	SUBCASE("a fast spin that doesn't grow") {
		w.quick = true;
		dxBody* stick = dBodyCreate(w.world);
		dMass mass;
		dMassSetBoxTotal(&mass, 1, 0.1f, 0.1f, 2);
		dBodySetMass(stick, &mass);
		dBodySetAngularVel(stick, 40, 0, 40);
		for (int i = 0; i < 60; i++)
			w.Step();
		CHECK(dLength3(stick->avel) < 57);
		CHECK(dLength3(stick->avel) > 30);
	}
	SUBCASE("its place on the carrier, when it is attached") {
		dxBody* carrier = dBodyCreate(w.world);
		dxBody* rider = dBodyCreate(w.world);
		dBodySetPosition(rider, 1, 0, 0);
		dBodyAttach(rider, carrier, 100);
		dBodySetAngularVel(carrier, 0, 0, 1);
		dBodySetLinearVel(carrier, 0, 0, 2);
		for (int i = 0; i < 100; i++)
			w.Step();
		const float angle = 2 * std::atan2(carrier->q[3], carrier->q[0]);
		CHECK(angle > 0.8f);
		CHECK(rider->pos[0] == doctest::Approx(std::cos(angle)));
		CHECK(rider->pos[1] == doctest::Approx(std::sin(angle)));
		CHECK(rider->pos[2] == doctest::Approx(carrier->pos[2]));
		CHECK(rider->R[0] == doctest::Approx(carrier->R[0]));
	}
	SUBCASE("its pose, when it is outside of the region") {
		dxBody* body = w.AddBox(1, 100, 0, 0);
		dBodySetLinearVel(body, 1, 0, 0);
		const dVector3 centre = {};
		dWorldSetTempDisableRegion(w.world, centre, 10, 1000);
		w.Step();
		CHECK(dBodyIsTempDisabled(body));
		CHECK(body->pos[0] == 100);
		dWorldClearTempDisableRegion(w.world);
		w.Step();
		CHECK_FALSE(dBodyIsTempDisabled(body));
		CHECK(body->pos[0] > 100);
	}
}
