// Library joints from descriptions.
#include <cmath>

#include "engine/math/angles.h"
#include "game/core/tagged_memory.h"
#include "game/core/units.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/library/joints/joint_amotor.h"
#include "game/physics/library/joints/joint_ball.h"
#include "game/physics/library/joints/joint_farkop.h"
#include "game/physics/library/joints/joint_fixed.h"
#include "game/physics/library/joints/joint_forcevelocity.h"
#include "game/physics/library/joints/joint_hinge.h"
#include "game/physics/library/joints/joint_hinge2.h"
#include "game/physics/library/joints/joint_motion.h"
#include "game/physics/library/joints/joint_point.h"
#include "game/physics/library/joints/joint_slider.h"
#include "game/physics/library/joints/joint_universal.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/systems/physic_system.h"

using namespace physics;

// --- Into the world

namespace {

// Which parts of a description each type uses.
struct JointGeometry {
	bool anchor;
	bool axis1;
	bool axis2;
};

} // namespace

static constexpr JointGeometry GEOMETRY[] = {
	{},
	{true, false, false}, // PJT_BALL
	{true, true, false},  // PJT_HINGE
	{false, true, false}, // PJT_SLIDER
	{true, true, true},   // PJT_UNIVERSAL
	{true, true, true},   // PJT_HINGE2
	{false, true, false}, // PJT_FIXED
	{true, true, true},   // PJT_BALL_STOPS
	{false, true, false}, // PJT_MOTION
	{true, false, false}, // PJT_POINT
	{true, true, false},  // PJT_FARKOP
};
static_assert(std::size(GEOMETRY) == PJT_COUNT);

void CPhysicSystem::TransformJointDesc(PhysicJointBuild& out, const PhysicJointDesc& desc, const QMatrix4& frame) {
	static constexpr f32 SAME_DIRECTION = 0.999f;
	out.desc = desc;
	out.direction1 = out.direction2 = {};
	if (desc.type <= PJT_NONE || desc.type >= PJT_COUNT) {
		return;
	}
	const JointGeometry& used = GEOMETRY[desc.type];
	if (used.anchor) {
		out.desc.anchor = MatrixTransformPoint(frame, desc.anchor);
	}
	if (used.axis1) {
		out.direction1 = Normalized(MatrixRotateVector(frame, AngleForward(desc.axis1)));
	}
	if (used.axis2) {
		out.direction2 = Normalized(MatrixRotateVector(frame, AngleForward(desc.axis2)));
		// If both axes had one direction, as in a new joint of the editor, the joint would throw its objects about.
		if (std::abs(Dot(out.direction1, out.direction2)) > SAME_DIRECTION) {
			out.direction2 = Normalized(MatrixRotateVector(frame, AngleSideVector(desc.axis1)));
		}
	}
}

// --- Building

static f32 ToRadians(f32 degrees) {
	return degrees * 3.1415927f * 0.0055555557f;
}

namespace {

class JointBuilder {
public:
	JointBuilder(dxWorld* world, const PhysicJointBuild& build, dxBody* body1, dxBody* body2)
		: world(world), build(build), desc(build.desc), axis1(build.direction1), axis2(build.direction2), anchor(ToPhysic(desc.anchor)),
		  body1(body1), body2(body2) {}

	void Make();

	dxJoint* joint = nullptr;
	dxJoint* stops = nullptr; // the motor that stops a ball joint
	dxJoint* second = nullptr;

private:
	using Setter = void (*)(dxJoint* joint, i32 parameter, dReal value);

	dxJoint* Attach(dxJoint* made) {
		dJointAttach(made, body1, body2);
		return made;
	}
	void SetSoftness(dxJoint* to, Setter set, i32 axes, bool hasFudge = true);
	dxJoint* MakeFriction(const QVec3& first, const QVec3& last, i32 lastBody);
	void MakeBall();
	void MakeHinge();
	void MakeSlider();
	void MakeUniversal();
	void MakeHinge2();
	void MakeBallStops();
	void MakeMotion();
	void MakePoint();
	void MakeFarkop();

	dxWorld* world;
	const PhysicJointBuild& build;
	const PhysicJointDesc& desc;
	const QVec3& axis1;
	const QVec3& axis2;
	QVec3 anchor; // metres
	dxBody* body1;
	dxBody* body2;
};

} // namespace

// How hard the joint and its stops are, the same for each of its axes.
void JointBuilder::SetSoftness(dxJoint* to, Setter set, i32 axes, bool hasFudge) {
	const struct {
		const f32& value;
		i32 parameter;
	} rows[] = {
		{desc.cfm, dParamCFM},
		{desc.stop_cfm, dParamStopCFM},
		{desc.stop_erp, dParamStopERP},
		{desc.fudge, dParamFudgeFactor},
	};
	for (const auto& row : rows) {
		if (!IsSet(row.value) || (row.parameter == dParamFudgeFactor && !hasFudge)) {
			continue;
		}
		for (i32 axis = 0; axis < axes; axis++) {
			set(to, row.parameter + axis * dParamGroup, row.value);
		}
	}
}

// A motor that wants all rotation to stop, if the joint has friction.
dxJoint* JointBuilder::MakeFriction(const QVec3& first, const QVec3& last, i32 lastBody) {
	if (!IsSet(desc.force)) {
		return nullptr;
	}
	dxJoint* motor = Attach(dJointCreateAMotor(world, nullptr));
	dJointSetAMotorNumAxes(motor, 3);
	dJointSetAMotorAxis(motor, 0, 1, first.x, first.y, first.z);
	dJointSetAMotorAxis(motor, 2, lastBody, last.x, last.y, last.z);
	for (i32 axis = 0; axis < 3; axis++) {
		dJointSetAMotorParam(motor, dParamVel + axis * dParamGroup, 0);
		dJointSetAMotorParam(motor, dParamFMax + axis * dParamGroup, desc.force);
	}
	dJointSetAMotorMode(motor, dAMotorEuler);
	return motor;
}

void JointBuilder::MakeBall() {
	joint = Attach(dJointCreateBall(world, nullptr));
	dJointSetBallAnchor(joint, anchor.x, anchor.y, anchor.z);
	second = MakeFriction({1, 0, 0}, {0, 1, 0}, 1);
}

void JointBuilder::MakeHinge() {
	static constexpr f32 FRICTION = 0.0001f; // files give the friction of hinges in units that are this much smaller
	joint = Attach(dJointCreateHinge(world, nullptr));
	dJointSetHingeAnchor(joint, anchor.x, anchor.y, anchor.z);
	dJointSetHingeAxis(joint, axis1.x, axis1.y, axis1.z);
	dJointSetHingeLimits(joint, ToRadians(desc.histop1), ToRadians(desc.lostop1));
	if (IsSet(desc.force)) {
		second = Attach(dJointCreateAMotor(world, nullptr));
		dJointSetAMotorNumAxes(second, 1);
		dJointSetAMotorAxis(second, 0, 1, axis1.x, axis1.y, axis1.z);
		dJointSetAMotorParam(second, dParamVel, 0);
		dJointSetAMotorParam(second, dParamFMax, desc.force * FRICTION);
		dJointSetAMotorMode(second, dAMotorUser);
	}
	SetSoftness(joint, dJointSetHingeParam, 1);
	if (build.rest1) {
		dJointSetHingeExtra(joint, build.rest1);
	}
}

// The stops are lengths, in metres.
void JointBuilder::MakeSlider() {
	joint = Attach(dJointCreateSlider(world, nullptr));
	dJointSetSliderAxis(joint, axis1.x, axis1.y, axis1.z);
	if (IsSet(desc.force)) {
		second = Attach(dJointCreateSlider(world, nullptr));
		dJointSetSliderAxis(second, axis1.x, axis1.y, axis1.z);
		dJointSetSliderParam(second, dParamVel, 0);
		dJointSetSliderParam(second, dParamFMax, desc.force);
	}
	if (IsSet(desc.lostop1)) {
		dJointSetSliderParam(joint, dParamLoStop, -desc.lostop1);
	}
	if (IsSet(desc.histop1)) {
		dJointSetSliderParam(joint, dParamHiStop, desc.histop1);
	}
	SetSoftness(joint, dJointSetSliderParam, 1);
	if (build.rest1) {
		dJointSetSliderExtra(joint, build.rest1);
	}
}

void JointBuilder::MakeUniversal() {
	joint = Attach(dJointCreateUniversal(world, nullptr));
	dJointSetUniversalAnchor(joint, anchor.x, anchor.y, anchor.z);
	dJointSetUniversalAxis1(joint, axis1.x, axis1.y, axis1.z);
	dJointSetUniversalAxis2(joint, axis2.x, axis2.y, axis2.z);
	dJointSetUniversalLimits1(joint, ToRadians(desc.histop1), ToRadians(desc.lostop1));
	dJointSetUniversalLimits2(joint, ToRadians(desc.histop2), ToRadians(desc.lostop2));
	second = MakeFriction(axis1, axis2, 2);
	SetSoftness(joint, dJointSetUniversalParam, 2);
	if (build.rest1) {
		dJointSetUniversalExtra1(joint, build.rest1);
	}
	if (build.rest2) {
		dJointSetUniversalExtra2(joint, build.rest2);
	}
}

void JointBuilder::MakeHinge2() {
	joint = Attach(dJointCreateHinge2(world, nullptr));
	dJointSetHinge2Anchor(joint, anchor.x, anchor.y, anchor.z);
	dJointSetHinge2Axis1(joint, axis1.x, axis1.y, axis1.z);
	dJointSetHinge2Axis2(joint, axis2.x, axis2.y, axis2.z);
	if (IsSet(desc.lostop1)) {
		dJointSetHinge2Param(joint, dParamLoStop, -ToRadians(desc.lostop1));
	}
	if (IsSet(desc.histop1)) {
		dJointSetHinge2Param(joint, dParamHiStop, ToRadians(desc.histop1));
	}
	SetSoftness(joint, dJointSetHinge2Param, 2, false);
	if (IsSet(desc.susp_erp)) {
		dJointSetHinge2Param(joint, dParamSuspensionERP, desc.susp_erp);
	}
	if (IsSet(desc.susp_cfm)) {
		dJointSetHinge2Param(joint, dParamSuspensionCFM, desc.susp_cfm);
	}
}

// The motor's second axis is perpendicular to the two given axes. Its stops are the third pair.
void JointBuilder::MakeBallStops() {
	joint = Attach(dJointCreateBall(world, nullptr));
	dJointSetBallAnchor(joint, anchor.x, anchor.y, anchor.z);
	stops = Attach(dJointCreateAMotor(world, nullptr));
	dJointSetAMotorNumAxes(stops, 3);
	dJointSetAMotorAxis(stops, 0, 1, axis1.x, axis1.y, axis1.z);
	dJointSetAMotorAxis(stops, 2, 2, axis2.x, axis2.y, axis2.z);
	const f32 low[3] = {desc.lostop1, desc.lostop3, desc.lostop2};
	const f32 high[3] = {desc.histop1, desc.histop3, desc.histop2};
	for (i32 axis = 0; axis < 3; axis++) {
		dJointSetAMotorParam(stops, dParamLoStop + axis * dParamGroup, -ToRadians(low[axis]));
		dJointSetAMotorParam(stops, dParamHiStop + axis * dParamGroup, ToRadians(high[axis]));
	}
	SetSoftness(stops, dJointSetAMotorParam, 3);
	dJointSetAMotorMode(stops, dAMotorEuler);
}

void JointBuilder::MakeMotion() {
	static constexpr f32 SPEED_ERP = 0.6f;
	joint = Attach(dJointCreateMotion(world, nullptr));
	dJointMotionSetTargetFromBody(joint);
	dJointSetNoCollide(joint);
	second = Attach(dJointCreateForcevelocity(world, nullptr));
	dJointSetCommonParam(second, dParamERP, SPEED_ERP);
}

void JointBuilder::MakePoint() {
	joint = Attach(dJointCreatePoint(world, nullptr));
	const dVector4 point = {anchor.x, anchor.y, anchor.z, 0};
	dJointSetPointAnchorAndTarget(joint, point);
}

void JointBuilder::MakeFarkop() {
	joint = Attach(dJointCreateFarkop(world, nullptr));
	const dVector4 point = {anchor.x, anchor.y, anchor.z, 0};
	const dVector4 line = {axis1.x, axis1.y, axis1.z, 0};
	dJointSetFarkopAnchorAndTarget(joint, point);
	dJointSetFarkopAxis(joint, line);
}

void JointBuilder::Make() {
	switch (desc.type) {
	case PJT_BALL: MakeBall(); break;
	case PJT_HINGE: MakeHinge(); break;
	case PJT_SLIDER: MakeSlider(); break;
	case PJT_UNIVERSAL: MakeUniversal(); break;
	case PJT_HINGE2: MakeHinge2(); break;
	case PJT_FIXED:
		joint = Attach(dJointCreateFixed(world, nullptr));
		dJointSetFixed(joint);
		break;
	case PJT_BALL_STOPS: MakeBallStops(); break;
	case PJT_MOTION: MakeMotion(); break;
	case PJT_POINT: MakePoint(); break;
	case PJT_FARKOP: MakeFarkop(); break;
	default: return;
	}
	dJointSetWakeOnDetach(joint);
	const struct {
		const f32& value;
		i32 parameter;
	} common[] = {
		{desc.cfm, dParamCFM},
		{desc.erp, dParamERP},
		{desc.force, dParamFMax},
	};
	for (const auto& row : common) {
		if (IsSet(row.value)) {
			dJointSetCommonParam(joint, row.parameter, row.value);
		}
	}
}

// --- Bodies

static dxBody* FindBody(i32 entity, const char* part) {
	CPhysic* found = CPhysic::From(g_pEM->GetEntityAt(entity));
	return found ? found->GetBodyByName(part ? part : "") : nullptr;
}

static void GiveToRagdoll(CRagdollPhysic& ragdoll, dxJoint* joint) {
	if (!joint) {
		return;
	}
	if (auto* node = MakeObject<PhysicJointListNode>(TAG_LEVEL, PhysicJointListNode{joint, ragdoll.m_pLibraryJoints})) {
		ragdoll.m_pLibraryJoints = node;
	}
}

dxJoint* CPhysicSystem::CopyJointParams(dxWorld* world, const PhysicJointBuild& build, CRagdollPhysic* ragdoll, dxJoint** second) {
	const PhysicJointDesc& desc = build.desc;
	dxBody* body1 = ragdoll ? ragdoll->GetLimbBone(desc.body1) : FindBody(desc.body1, build.part1);
	dxBody* body2 = ragdoll ? ragdoll->GetLimbBone(desc.body2) : FindBody(desc.body2, build.part2);
	if (!body1) {
		std::swap(body1, body2);
	}
	// Two parts of one construction have one body, which can't be held to itself.
	if (!body1 || body1 == body2) {
		return nullptr;
	}
	JointBuilder builder(world, build, body1, body2);
	builder.Make();
	if (ragdoll) {
		GiveToRagdoll(*ragdoll, builder.joint);
		GiveToRagdoll(*ragdoll, builder.stops);
		GiveToRagdoll(*ragdoll, builder.second);
	}
	if (second && builder.second) {
		*second = builder.second;
	}
	return builder.joint;
}
