#include <doctest/doctest.h>

#include <vector>

#include "game/physics/library/joints/joint_amotor.h"
#include "game/physics/library/joints/joint_ball.h"
#include "game/physics/library/joints/joint_farkop.h"
#include "game/physics/library/joints/joint_fixed.h"
#include "game/physics/library/joints/joint_forcevelocity.h"
#include "game/physics/library/joints/joint_hinge.h"
#include "game/physics/library/joints/joint_hinge2.h"
#include "game/physics/library/joints/joint_motion.h"
#include "game/physics/library/joints/joint_null.h"
#include "game/physics/library/joints/joint_point.h"
#include "game/physics/library/joints/joint_slider.h"
#include "game/physics/library/joints/joint_universal.h"
#include "game/physics/library/joints/joint_velocity.h"
#include "game/physics/library/library_random.h"
#include "game/physics/library/state/state_stream.h"
#include "tests/physics/library/step_world.h"

using namespace physics;

namespace {

// One pair of bodies for each joint class, all with limits, motors or targets that do something.
void AddJoints(StepWorld& w) {
	int pairs = 0;
	auto join = [&](auto* create) {
		dxBody* first = w.AddBox(0.5f, 0, 5, pairs * 3.0f);
		dxBody* second = w.AddBox(0.5f, 1, 5, pairs * 3.0f);
		pairs++;
		dxJoint* joint = create(w.world, nullptr);
		dJointAttach(joint, first, second);
		return joint;
	};
	const dVector4 point = {3, 4, 5, 0}, push = {1, 1, 0, 0};
	dJointSetBallAnchor(join(dJointCreateBall), 0.5f, 5, 0);
	dxJoint* hinge = join(dJointCreateHinge);
	dJointSetHingeAnchor(hinge, 0.5f, 5, 3);
	dJointSetHingeAxis(hinge, 0, 0, 1);
	dJointSetHingeLimits(hinge, 0.1f, 0.1f);
	dJointSetHingeParam(hinge, dParamFMax, 5);
	dJointSetHingeParam(hinge, dParamVel, 2);
	dxJoint* slider = join(dJointCreateSlider);
	dJointSetSliderAxis(slider, 1, 1, 0);
	dJointSetSliderParam(slider, dParamHiStop, 0.2f);
	dJointSetSliderParam(slider, dParamFMax, 5);
	dJointSetSliderParam(slider, dParamVel, 1);
	dxJoint* universal = join(dJointCreateUniversal);
	dJointSetUniversalAnchor(universal, 0.5f, 5, 9);
	dJointSetUniversalAxis1(universal, 0, 1, 0);
	dJointSetUniversalAxis2(universal, 0, 0, 1);
	dJointSetUniversalParam(universal, dParamFMax + dParamGroup, 3);
	dJointSetUniversalParam(universal, dParamVel + dParamGroup, 3);
	dxJoint* wheel = join(dJointCreateHinge2);
	dJointSetHinge2Anchor(wheel, 1, 5, 12);
	dJointSetHinge2Axis1(wheel, 0, 1, 0);
	dJointSetHinge2Axis2(wheel, 0, 0, 1);
	dJointSetHinge2Param(wheel, dParamSuspensionCFM, 0.1f);
	dJointSetHinge2Param(wheel, dParamFMax + dParamGroup, 3);
	dJointSetHinge2Param(wheel, dParamVel + dParamGroup, 3);
	dxJoint* motor = join(dJointCreateAMotor);
	dJointSetAMotorAxis(motor, 0, 1, 1, 0, 0);
	dJointSetAMotorAxis(motor, 2, 2, 0, 1, 0);
	dJointSetAMotorMode(motor, dAMotorEuler);
	dJointSetAMotorParam(motor, dParamFMax, 1);
	dJointSetAMotorParam(motor, dParamVel, 1);
	dJointSetFixed(join(dJointCreateFixed));
	join(dJointCreateNull);
	dxJoint* motion = join(dJointCreateMotion);
	dJointMotionSetTargetFromBody(motion);
	dJointSetMotionParam(motion, dParamFMax, 10);
	dxJoint* velocity = join(dJointCreateVelocity);
	dJointVelocitySetTargetFromBody(velocity);
	dJointSetVelocityMode(velocity, dVelocityToPointAtSpeed);
	dJointSetVelocityTarget(velocity, point, 2);
	dxJoint* pull = join(dJointCreatePoint);
	dJointSetPointAnchorAndTarget(pull, point);
	dJointSetPointAnchor(pull, push);
	dJointSetCommonParam(pull, dParamFMax, 20);
	dxJoint* tow = join(dJointCreateFarkop);
	dJointSetFarkopAnchorAndTarget(tow, point);
	dJointSetFarkopAxis(tow, push);
	dJointSetForcevelocityVector(join(dJointCreateForcevelocity), push);
}

std::vector<float> Run(StepWorld& w) {
	dRandSetSeed(7);
	for (int i = 0; i < 40; i++)
		w.Step();
	std::vector<float> places;
	for (dxBody* body = w.world->firstbody; body; body = body->next)
		places.insert(places.end(), {body->pos[0], body->pos[1], body->pos[2], body->q[0]});
	return places;
}

} // namespace

TEST_CASE("a loaded world goes on as the saved one did, whatever joints it has") {
	StepWorld w;
	AddJoints(w);
	Run(w);
	const i32 world = dSerializeWorldGetIndex(w.world), space = dSerializeSpaceGetIndex(w.space);
	const i32 contacts = dSerializeJointGroupGetIndex(w.contacts);
	void *plain, *links;
	i32 plainSize, linksSize;
	REQUIRE_MESSAGE(dSerializeSave(&plain, &plainSize, 1), dSerializeGetContext());
	REQUIRE_MESSAGE(dSerializeSave(&links, &linksSize, 2), dSerializeGetContext());
	const std::vector<float> expected = Run(w);
	dWorldDestroy(w.world);
	dClosePhysicsRegistry();
	dInitPhysicsMemory(16 << 20, 4 << 20);
	REQUIRE_MESSAGE(dSerializeLoad(plain, plainSize, 1), dSerializeGetContext());
	REQUIRE_MESSAGE(dSerializeLoad(links, linksSize, 2), dSerializeGetContext());
	dSerializeFree(plain);
	dSerializeFree(links);
	w.world = dSerializeWorldGetPtr(world);
	w.space = dSerializeSpaceGetPtr(space);
	w.contacts = dSerializeJointGroupGetPtr(contacts);
	const std::vector<float> found = Run(w);
	REQUIRE(found.size() == expected.size());
	REQUIRE(found.size() == 2 * 13 * 4);
	for (size_t i = 0; i < found.size(); i++) {
		CAPTURE(i);
		CHECK(found[i] == doctest::Approx(expected[i]).epsilon(1e-4));
	}
}
