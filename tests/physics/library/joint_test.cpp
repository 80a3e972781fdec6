#include <doctest/doctest.h>

#include <cmath>
#include <vector>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/game_hooks.h"
#include "game/physics/library/joints/joint_amotor.h"
#include "game/physics/library/joints/joint_ball.h"
#include "game/physics/library/joints/joint_contact.h"
#include "game/physics/library/joints/joint_farkop.h"
#include "game/physics/library/joints/joint_fixed.h"
#include "game/physics/library/joints/joint_forcevelocity.h"
#include "game/physics/library/joints/joint_group.h"
#include "game/physics/library/joints/joint_hinge.h"
#include "game/physics/library/joints/joint_hinge2.h"
#include "game/physics/library/joints/joint_motion.h"
#include "game/physics/library/joints/joint_null.h"
#include "game/physics/library/joints/joint_point.h"
#include "game/physics/library/joints/joint_slider.h"
#include "game/physics/library/joints/joint_universal.h"
#include "game/physics/library/joints/joint_velocity.h"
#include "game/physics/library/rotation.h"
#include "tests/physics/library/joint_rows.h"
#include "tests/physics/library/physics_world.h"

using namespace physics;

namespace {

struct JointWorld : PhysicsWorld {
	dxBody* a = Body(0, 0, 0);
	dxBody* b = Body(1, 0, 0);

	dxBody* Body(float x, float y, float z) {
		dxBody* body = dBodyCreate(world);
		dBodySetPosition(body, x, y, z);
		return body;
	}
	template <class Create>
	dxJoint* Join(Create* create, dxBody* first, dxBody* second) {
		dxJoint* joint = create(world, nullptr);
		dJointAttach(joint, first, second);
		return joint;
	}
};

void Turn(dxBody* body, float x, float y, float z, float angle) {
	dQuaternion q;
	dQFromAxisAndAngle(q, x, y, z, angle);
	dBodySetQuaternion(body, q);
}

} // namespace

TEST_CASE("a joint attached to the second body only answers its bodies as they were given") {
	JointWorld w;
	dxJoint* joint = w.Join(dJointCreateBall, nullptr, w.b);
	CHECK(dJointGetBody(joint, 0) == nullptr);
	CHECK(dJointGetBody(joint, 1) == w.b);
	CHECK(dJointGetBody(joint, 2) == nullptr);
	dJointAttach(joint, w.a, w.b);
	CHECK(dJointGetBody(joint, 0) == w.a);
	CHECK(dBodyGetNumJoints(w.b) == 1);
	dJointDestroy(joint);
	CHECK(dBodyGetNumJoints(w.a) + dBodyGetNumJoints(w.b) == 0);
	CHECK(w.world->nj == 0);
	dWorldCheck(w.world);
}

TEST_CASE("a joint keeps the world's ERP and CFM of its creation") {
	JointWorld w;
	dWorldSetERP(w.world, 0.5f);
	dWorldSetCFM(w.world, 0.25f);
	dxJoint* joint = w.Join(dJointCreateBall, w.a, w.b);
	dJointSetBallAnchor(joint, 0.5f, 0, 0);
	dxJoint* upright = w.Join(dJointCreateVelocity, w.a, nullptr);
	dJointVelocitySetTargetFromBody(upright);
	dWorldSetERP(w.world, 0.1f);
	dWorldSetCFM(w.world, 0);
	dBodySetPosition(w.b, 2, 0, 0);
	JointRows rows(joint);
	CHECK(rows.c[0] == doctest::Approx(100 * 0.5 * 1));
	CHECK(rows.cfm[0] == 0.25f);
	// Only the lock on a creature's orientation follows the world.
	Turn(w.a, 0, 0, 1, 0.02f);
	CHECK(JointRows(upright).c[2] == doctest::Approx(-100 * 0.1 * 0.01).epsilon(0.001));

	dJointSetCommonParam(joint, dParamFMax, -5);
	CHECK(joint->force_limit == 5);
	dJointSetCommonParam(joint, dParamStopERP, 1);
	CHECK(joint->erp == 0.5f);
}

TEST_CASE("joints mark the bodies that don't collide, and their neighbours") {
	JointWorld w;
	dxBody* c = w.Body(2, 0, 0);
	dxJoint* hinge = w.Join(dJointCreateHinge, w.a, w.b);
	dxJoint* holder = dJointCreateMotion(w.world, nullptr);
	dJointSetNoCollide(holder);
	dJointAttach(holder, w.a, nullptr);
	CHECK(w.a->Has(dBODY_NO_COLLIDE));
	CHECK(w.b->Has(dBODY_NEAR_NO_COLLIDE));
	CHECK_FALSE(c->Has(dBODY_NEAR_NO_COLLIDE | dBODY_HAS_JOINT));

	dJointDisable(holder);
	CHECK_FALSE(w.a->Has(dBODY_NO_COLLIDE));
	CHECK_FALSE(w.b->Has(dBODY_NEAR_NO_COLLIDE));
	dJointEnable(holder);
	CHECK(w.b->Has(dBODY_NEAR_NO_COLLIDE));
	dJointDisable(hinge);
	CHECK_FALSE(w.b->Has(dBODY_NEAR_NO_COLLIDE));
	CHECK(dBodiesShareNonContactJoint(w.a, w.b));
	dJointEnable(hinge);
	dJointDestroy(holder);
	CHECK_FALSE(w.a->Has(dBODY_NO_COLLIDE));
	CHECK_FALSE(w.b->Has(dBODY_NEAR_NO_COLLIDE));

	dJointDestroy(hinge);
	CHECK(w.a->Has(dBODY_HAS_JOINT));
	CHECK_FALSE(dBodiesShareNonContactJoint(w.a, w.b));
	// Two sides keep apart only those bodies that have had a joint.
	w.a->flags |= dBODY_SIDE_TAGGED;
	dBodySetCollideSide(w.b);
	dBodySetCollideSide(c);
	CHECK(dBodiesShareNonContactJoint(w.a, w.b));
	CHECK_FALSE(dBodiesShareNonContactJoint(w.a, c));
}

TEST_CASE("letting go wakes a sleeping body where the joint says so, and the game is told first") {
	static int told;
	told = 0;
	dGameHooks hooks;
	hooks.jointDestroyed = [](dxJoint* joint) { told += dJointGetBody(joint, 0) != nullptr; };
	dSetGameHooks(hooks);
	JointWorld w;
	dxJoint* joint = w.Join(dJointCreateBall, w.a, w.b);
	dJointSetWakeOnDetach(joint);
	dBodyDisable(w.a);
	dJointDestroy(joint);
	CHECK(dBodyIsEnabled(w.a));
	CHECK(told == 1);

	dxJointGroup* group = dJointGroupCreate(0);
	dContact contact = {};
	for (int i = 0; i < 100; i++)
		dJointAttach(i % 2 ? dJointCreateContactRaw(w.world, group, contact) : dJointCreateBall(w.world, group), w.a, w.b);
	const int registered = g_pPhysicsRegistry->count;
	dJointDestroy(dBodyGetJoint(w.a, 0));
	CHECK(w.world->nj == 100);
	dJointGroupEmpty(group);
	CHECK(w.world->nj == 0);
	CHECK(dBodyGetNumJoints(w.a) == 0);
	CHECK(g_pPhysicsRegistry->count == registered - 50);
	CHECK(told == 1);
	dJointGroupDestroy(group);
	dSetGameHooks({});
}

TEST_CASE("a limit motor takes its parameters by the library's own numbers") {
	JointWorld w;
	dxJoint* hinge = w.Join(dJointCreateHinge, w.a, w.b);
	const struct {
		int parameter;
		float value, read;
	} cases[] = {{0, 3, 3}, {1, -3, -3}, {2, 4, 4}, {3, 5, 5}, {3, -1, 5},  {4, 0.5f, 0.5f}, {4, 2, 0.5f},
	             {5, 6, 6}, {6, 7, 7},   {7, 8, 0}, {8, 9, 9}, {9, 10, 10}, {10, 11, 0}};
	for (const auto& c : cases) {
		CAPTURE(c.parameter);
		dJointSetHingeParam(hinge, c.parameter, c.value);
		CHECK(dJointGetHingeParam(hinge, c.parameter) == c.read);
	}
	dJointSetHingeParam(hinge, dParamFMax, 0);
	// The low stop is above the high one: the joint has none.
	CHECK(JointRows(hinge).info.m == 5);
}

TEST_CASE("a stop gives way to where the joint was built, and follows it back") {
	dxJointLimitMotor limot;
	limot.Set(dParamLoStop, -1);
	limot.Set(dParamHiStop, 1);
	CHECK_FALSE(limot.TestRotationalLimit(1));
	CHECK_FALSE(limot.TestRotationalLimit(-1));
	CHECK(limot.TestRotationalLimit(-1.1f));
	CHECK(limot.limit == 1);
	CHECK(limot.limit_err == doctest::Approx(-0.1));

	CHECK(limot.RelaxTo(1.5f));
	const struct {
		float angle, stop;
		bool atLimit;
	} way[] = {{1.5f, 1.8f, false},   {1.3f, 1.6f, false}, {1.5f, 1.6f, false}, {1.7f, 1.6f, true},
	           {1.05f, 1.35f, false}, {0.9f, 1, false},    {1.1f, 1, true}};
	for (const auto& c : way) {
		CAPTURE(c.angle);
		CHECK(limot.TestRotationalLimit(c.angle) == c.atLimit);
		CHECK(limot.histop_eff == doctest::Approx(c.stop));
	}
}

TEST_CASE("a motor without speed pushes into the stop that it stands at") {
	JointWorld w;
	dxJoint* hinge = w.Join(dJointCreateHinge, w.a, w.b);
	dJointSetHingeAxis(hinge, 0, 0, 1);
	dJointSetHingeParam(hinge, dParamFMax, 7);
	for (float angle : {0.5f, -0.5f}) {
		CAPTURE(angle);
		dJointSetHingeLimits(hinge, angle > 0 ? 0.1f : 2, angle > 0 ? 2 : 0.1f);
		Turn(w.a, 0, 0, 1, angle);
		CHECK(dJointGetHingeAngle(hinge) == doctest::Approx(angle));
		dSet4(w.a->tacc, 0, 0, 0);
		dSet4(w.b->tacc, 0, 0, 0);
		dBodyDisable(w.b);
		JointRows rows(hinge);
		CHECK(rows.info.m == 6);
		CHECK(w.a->tacc[2] == doctest::Approx(angle > 0 ? 7 : -7));
		CHECK(w.b->tacc[2] == 0);
	}
}

TEST_CASE("hinge, slider and universal measure from where they were set") {
	JointWorld w;
	dxJoint* slider = w.Join(dJointCreateSlider, w.a, w.b);
	dJointSetSliderAxis(slider, 0, 2, 0);
	dBodySetPosition(w.a, 0, 3, 0);
	CHECK(dJointGetSliderPosition(slider) == doctest::Approx(3));
	dBodySetLinearVel(w.a, 5, 4, 0);
	CHECK(dJointGetSliderPositionRate(slider) == doctest::Approx(4));
	dJointSetSliderParam(slider, dParamHiStop, 2);
	CHECK(JointRows(slider).info.m == 6);
	dJointDestroy(slider);

	dxJoint* universal = w.Join(dJointCreateUniversal, w.a, w.b);
	dJointSetUniversalAxis1(universal, 1, 0, 0);
	dJointSetUniversalAxis2(universal, 0, 1, 0);
	Turn(w.a, 1, 0, 0, 0.4f);
	CHECK(dJointGetUniversalAngle1(universal) == doctest::Approx(0.4));
	CHECK(dJointGetUniversalAngle2(universal) == doctest::Approx(0).epsilon(0.001));
	Turn(w.a, 1, 0, 0, 0);
	Turn(w.b, 0, 1, 0, -0.3f);
	CHECK(dJointGetUniversalAngle2(universal) == doctest::Approx(0.3));
	// Relaxed, neither axis is at its stop.
	dJointSetUniversalLimits1(universal, 0.1f, 0.1f);
	dJointSetUniversalLimits2(universal, 0.1f, 0.1f);
	CHECK(JointRows(universal).info.m == 5);
	dJointUniversalRelaxLimits(universal, 255);
	CHECK(JointRows(universal).info.m == 4);
}

TEST_CASE("an angular motor tells its axes apart and clamps their numbers") {
	JointWorld w;
	dxJoint* motor = w.Join(dJointCreateAMotor, w.a, w.b);
	dJointSetAMotorNumAxes(motor, 2);
	dJointSetAMotorAngle(motor, 3, 1.5f);
	CHECK(dJointGetAMotorAngle(motor, 2) == 1.5f);
	CHECK(dJointGetAMotorAngle(motor, 5) == 1.5f);
	// Both axes are given for the first body, while the second lies on its side.
	Turn(w.b, 0, 0, 1, dPi / 2);
	dJointSetAMotorAxis(motor, 0, 1, 1, 0, 0);
	dJointSetAMotorAxis(motor, 2, 1, 0, 1, 0);
	dJointSetAMotorMode(motor, dAMotorEuler);
	for (int i = 0; i < 3; i++)
		dJointSetAMotorParam(motor, dParamFMax + i * dParamGroup, 4);
	JointRows rows(motor);
	REQUIRE(rows.info.m == 3);
	dVector3 across;
	dCross3(across, reinterpret_cast<dReal*>(&rows.J[0][1]), reinterpret_cast<dReal*>(&rows.J[1][1]));
	CHECK(std::fabs(dDot3(across, reinterpret_cast<dReal*>(&rows.J[2][1]))) == doctest::Approx(1));

	Turn(w.a, 1, 0, 0, 0.5f);
	JointRows turned(motor);
	CHECK(dJointGetAMotorAngle(motor, 0) == doctest::Approx(0.5));
	dJointSetAMotorParam(motor, dParamHiStop, 0.2f);
	dJointAMotorRelaxLimits(motor, 1);
	CHECK(JointRows(motor).hi[0] == 4);
}

TEST_CASE("joints that drive one body") {
	JointWorld w;
	dWorldSetERP(w.world, 0.5f);
	dBodySetPosition(w.a, 1, 2, 3);
	const dVector4 point = {1, 7, 5, 0};

	SUBCASE("motion") {
		dxJoint* motion = w.Join(dJointCreateMotion, w.a, nullptr);
		CHECK(JointRows(motion).c[4] == 0);
		dJointMotionSetTargetFromBody(motion);
		CHECK(JointRows(motion).info.nub == 6);
		dJointSetMotionParam(motion, dParamFMax, -2);
		CHECK(JointRows(motion).info.nub == 3);
		CHECK(JointRows(motion).hi[3] == 2);
		CHECK(JointRows(motion).hi[0] == dInfinite);
		dJointSetCommonParam(motion, dParamFMax, 3);
		CHECK(JointRows(motion).info.nub == 0);
		Turn(w.a, 0, 0, 1, 0.02f);
		CHECK(JointRows(motion).c[5] == doctest::Approx(-100 * 0.5 * 0.01).epsilon(0.001));
	}
	SUBCASE("point") {
		dxJoint* pull = w.Join(dJointCreatePoint, w.a, nullptr);
		dJointSetPointAnchor(pull, point);
		JointRows rows(pull);
		CHECK(rows.info.m == 3);
		CHECK(rows.info.nub == 0);
		CHECK(rows.c[1] == doctest::Approx(50 * 5));
		CHECK(rows.J[0][1][1] == 0);
		dJointSetPointAnchorAndTarget(pull, point);
		CHECK(JointRows(pull).c[1] == 0);
		CHECK(JointRows(pull).J[0][1][1] == 2);
	}
	SUBCASE("tow bar") {
		dxJoint* tow = w.Join(dJointCreateFarkop, w.a, nullptr);
		dJointSetFarkopAnchor(tow, point);
		CHECK(JointRows(tow).c[0] == 0);
		CHECK(JointRows(tow).c[1] == doctest::Approx(50 * 2));
		const dVector4 axis = {0, 0, 3, 0};
		dJointSetFarkopAxis(tow, axis);
		JointRows rows(tow);
		CHECK(std::fabs(rows.c[0]) + std::fabs(rows.c[1]) == doctest::Approx(50 * 5));
	}
	SUBCASE("force and velocity") {
		dxJoint* push = w.Join(dJointCreateForcevelocity, w.a, nullptr);
		const dVector4 fast = {0, 0, 3, 0}, slow = {1e-6f, 0, 0, 0};
		dJointSetForcevelocityVector(push, fast);
		CHECK(JointRows(push).info.nub == 1);
		CHECK(JointRows(push).J[0][0][2] == 1);
		CHECK(JointRows(push).c[0] == 3);
		dJointSetForcevelocityVector(push, slow);
		CHECK(JointRows(push).J[0][0][0] == 1e-6f);
	}
}

TEST_CASE("the velocity joint's modes") {
	JointWorld w;
	dWorldSetERP(w.world, 0.5f);
	dxJoint* joint = w.Join(dJointCreateVelocity, w.a, nullptr);
	CHECK_FALSE((joint->flags & dJOINT_MARKSBODIES));
	dBodySetPosition(w.a, 1, 2, 3);
	dBodySetLinearVel(w.a, 0, 1, 2);
	const dVector4 target = {5, 2, 6, 0}, x = {1, 0, 0, 0}, z = {0, 0, 1, 0};
	// The way to the target is (4, 0, 3), five metres long.
	const struct {
		unsigned mode;
		int rows;
		float c[3];
	} cases[] = {
		{0, 0, {}},
		{1, 3, {(10 * 5 / 8.0623f + 0) / 2, (10 * 2 / 8.0623f + 1) / 2, (10 * 6 / 8.0623f + 2) / 2}}, // half way to the new speed
		{2, 3, {50 * 4, 0, 50 * 3}},
		{3, 2, {(7 + 0) / 2.0f, (8 + 2) / 2.0f}},
		{4, 2, {8, 6}},
		{5, 3, {8, 0, 6}},
		{6, 2, {50 * 4, 50 * 3}},
		{7, 2, {(7 + 0) / 2.0f, 50 * 3}},
		{8, 0, {}},
	};
	dJointVelocitySetTargetFromBody(joint);
	CHECK(joint->erp == 1);
	dJointSetVelocityERP(joint, 0.5f);
	dJointSetVelocityTargets(joint, x, 7, z, 8);
	dJointSetVelocityTarget(joint, target, 10);
	dJointSetCommonParam(joint, dParamFMax, 30);
	for (const auto& c : cases) {
		CAPTURE(c.mode);
		dJointSetVelocityMode(joint, c.mode);
		JointRows rows(joint);
		REQUIRE(rows.info.m == 3 + c.rows);
		CHECK(rows.info.nub == 3);
		for (int i = 0; i < c.rows; i++) {
			CHECK(rows.c[3 + i] == doctest::Approx(c.c[i]).epsilon(0.001));
			CHECK(rows.hi[3 + i] == 30);
		}
	}
	dJointSetVelocityMode(joint, 7);
	dJointSetCommonParam(joint, dParamFMax, dInfinite);
	CHECK(JointRows(joint).info.nub == 5);
	dJointSetVelocityActive(joint, 0);
	CHECK(JointRows(joint).info.m == 3);
	dJointSetVelocityActive(joint, 1);
	dJointSetVelocityDirection(joint, x, 1, target);
	CHECK(static_cast<dxJointVelocity*>(joint)->dir2[2] == 1);
	// On a rising line the speed upwards drives the body on, but not beyond the speed that is wanted.
	const dVector4 uphill = {0.8f, 0.6f, 0, 0};
	dJointSetVelocityDirection(joint, uphill, 2.6f, target);
	CHECK(JointRows(joint).c[3] == doctest::Approx((2.6f + 0.6f) / 2));
	dJointSetVelocityDirection(joint, uphill, 1, target);
	CHECK(JointRows(joint).c[3] == doctest::Approx(0.8f * 0.8f));
	// Even at the target there is a direction.
	dJointSetVelocityMode(joint, 4);
	dJointSetVelocityTarget(joint, w.a->pos, 9);
	CHECK(JointRows(joint).c[3] == 9);
	CHECK(JointRows(joint).c[4] == 0);
}

TEST_CASE("contacts hold with the friction that the surface asks for") {
	JointWorld w;
	dWorldSetContactSurfaceLayer(w.world, 0.01f);
	dxJointGroup* group = dJointGroupCreate(0);
	dContact contact = {};
	contact.geom.pos[1] = -1;
	contact.geom.normal[1] = 1;
	contact.geom.depth = 0.03f;
	contact.surface.mode = dContactSoftERP | dContactApprox1;
	contact.surface.soft_erp = 0.5f;
	contact.surface.mu = 0.7f;
	auto rowsOf = [&](dxBody* first, dxBody* second) {
		dxJoint* joint = dJointCreateContactRaw(w.world, group, contact);
		dJointAttach(joint, first, second);
		return JointRows(joint);
	};
	JointRows rows = rowsOf(w.a, nullptr);
	CHECK(rows.info.m == 3);
	CHECK(rows.c[0] == doctest::Approx(100 * 0.5 * 0.02));
	CHECK(rows.lo[0] == 0);
	CHECK(rows.findex[1] == 0);
	CHECK(rows.hi[2] == 0.7f);
	CHECK(rows.J[0][0][1] == 1);
	CHECK(rowsOf(nullptr, w.a).J[0][0][1] == -1);

	contact.surface.mode = dContactMu2 | dContactBounce;
	contact.surface.mu = -1;
	contact.surface.mu2 = 0.2f;
	contact.surface.bounce = 0.5f;
	dBodySetLinearVel(w.a, 0, -10, 0);
	JointRows one = rowsOf(w.a, w.b);
	CHECK(one.info.m == 2);
	CHECK(one.hi[1] == 0.2f);
	CHECK(one.findex[1] == -1);
	CHECK(one.c[0] == doctest::Approx(5));
	dJointGroupDestroy(group);
}

TEST_CASE("a joint moves to another body with all that it holds") {
	JointWorld w;
	Turn(w.a, 1, 2, 0, 0.7f);
	Turn(w.b, 0, 1, 3, 1.1f);
	std::vector<dxJoint*> joints;
	joints.push_back(w.Join(dJointCreateBall, w.a, w.b));
	dJointSetBallAnchor(joints.back(), 0.5f, 1, 0);
	joints.push_back(w.Join(dJointCreateHinge, w.a, w.b));
	dJointSetHingeAnchor(joints.back(), 0.5f, 1, 0);
	dJointSetHingeAxis(joints.back(), 1, 1, 0);
	joints.push_back(w.Join(dJointCreateHinge2, w.a, w.b));
	dJointSetHinge2Anchor(joints.back(), 0.5f, 1, 0);
	dJointSetHinge2Axis1(joints.back(), 0, 1, 0);
	dJointSetHinge2Axis2(joints.back(), 0, 0, 1);
	joints.push_back(w.Join(dJointCreateFixed, w.a, w.b));
	dJointSetFixed(joints.back());
	joints.push_back(w.Join(dJointCreateFixed, w.a, nullptr));
	dJointSetFixed(joints.back());
	joints.push_back(w.Join(dJointCreateMotion, w.a, nullptr));
	dJointMotionSetTargetFromBody(joints.back());
	joints.push_back(w.Join(dJointCreateForcevelocity, w.a, nullptr));

	// A new body elsewhere takes over the old one's place in each joint, twice over.
	for (int round = 0; round < 2; round++) {
		dxBody* old = dJointGetBody(joints[0], 0);
		dxBody* taker = w.Body(3, -2, 1 + round);
		Turn(taker, 1, round, 1, 2);
		for (dxJoint* joint : joints) {
			CAPTURE(round);
			CAPTURE(joint->GetName());
			CHECK(joint->type->rebind(joint, taker, 0) == 0);
			const int side = joint->type->rebind(joint, old, 0);
			CHECK(side == 1);
			CHECK(joint->type->rebind(joint, old, 0) == -1);
			CHECK(joint->type->rebind(joint, taker, side) == -1);
			CHECK(dJointGetBody(joint, 0) == taker);
			CHECK_FALSE(joint->IsHeld());
			// Nothing pulls, as nothing pulled before.
			JointRows rows(joint);
			for (int i = 0; i < rows.info.m; i++)
				CHECK(std::fabs(rows.c[i]) < 0.002f);
		}
		CHECK(std::fabs(dJointGetHingeAngle(joints[1])) < 0.0001f);
	}
	for (auto* create :
	     {dJointCreateSlider, dJointCreateUniversal, dJointCreateNull, dJointCreatePoint, dJointCreateFarkop, dJointCreateVelocity}) {
		dxJoint* joint = w.Join(create, w.a, nullptr);
		CHECK(joint->type->rebind(joint, w.a, 0) == -1);
		CHECK_FALSE(joint->IsHeld());
	}
}
