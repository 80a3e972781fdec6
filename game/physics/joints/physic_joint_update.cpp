// A joint entity that follows its model takes its object along.
#include "engine/math/angles.h"
#include "engine/model.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/units.h"
#include "game/physics/joints/physic_joint.h"
#include "game/physics/joints/physic_joint_frame.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/joints/joint_farkop.h"
#include "game/physics/library/joints/joint_fixed.h"
#include "game/physics/library/joints/joint_forcevelocity.h"
#include "game/physics/library/joints/joint_motion.h"
#include "game/physics/library/joints/joint_point.h"
#include "game/physics/library/rotation.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/world/physic_rotation.h"
#include "game/physics/world/stepper.h"

using namespace physics;

bool CPhysicJoint::FollowsModel() const {
	return m_pModel && HasLevelModel() && m_pModel->GetPartCount(1) > 0;
}

i32 CPhysicJoint::Update() {
	ProcessQueue(false);
	if (!m_pJoint || !FollowsModel()) {
		return 0;
	}
	const TMoment now = GetGameTime();
	m_nFrameMs = i32(now - m_dwLastUpdate);
	m_dwLastUpdate = now;
	m_fFrameTime = f32(m_nFrameMs) * 0.001f;
	FollowModel();
	return 1;
}

void CPhysicJoint::FollowModel() {
	static constexpr f32 LEAST_MOVE = 0.1f, SHORTEST_FRAME = 0.000001f;
	const QVec3 oldOrigin = origin;
	const QEuler oldAngles = angles;
	TakeModelPlace();
	const QVec3 way = origin - oldOrigin;
	const QVec3 turn = {angles.elevation - oldAngles.elevation, angles.heading - oldAngles.heading, angles.roll - oldAngles.roll};
	if (m_fFrameTime > SHORTEST_FRAME) {
		m_vVelocity = m_vVelocity * 0.6f + way / m_fFrameTime * 0.4f;
	}
	SetBits(m_dwState, ESB_ANIM_DONE, channels[0].finished);

	const QVec3 place = ToPhysic(origin);
	const dVector4 anchor = {place.x, place.y, place.z, 0};
	switch (m_Desc.type) {
	case PJT_MOTION: MoveBody(); break;
	case PJT_POINT: dJointSetPointAnchor(m_pJoint, anchor, i32(g_pPhysicThread->GetFrameSteps())); break;
	case PJT_FARKOP: dJointSetFarkopAnchor(m_pJoint, anchor, i32(g_pPhysicThread->GetFrameSteps())); break;
	default: return;
	}
	if (dJointIsEnabled(m_pJoint) && (VectorLength(way) > LEAST_MOVE || VectorLength(turn) > LEAST_MOVE)) {
		WakeBodies();
	}
}

void CPhysicJoint::MoveBody() {
	static constexpr f32 FOLLOW_ERP = 0.3f;
	if (!m_pFrame) {
		return;
	}
	dMatrix3 R;
	RotationToPhysic(AxesFromAngles(angles), R);
	const QVec3 place = ToPhysic(origin);
	dMultiply0_331(m_pFrame->targetPosition, R, m_pFrame->position);
	m_pFrame->targetPosition[0] += place.x;
	m_pFrame->targetPosition[1] += place.y;
	m_pFrame->targetPosition[2] += place.z;
	dMultiply0_333(m_pFrame->targetRotation, R, m_pFrame->rotation);
	dQuaternion q;
	dQfromR(q, m_pFrame->targetRotation);

	if (m_pSecondJoint) {
		const QVec3 speed = ToPhysic(m_vVelocity);
		const dVector4 velocity = {speed.x, speed.y, speed.z, 0};
		dJointSetForcevelocityVector(m_pSecondJoint, velocity);
	}
	m_nSwitchOffFrame = -1;
	if (m_dwState & ESB_ACTIVE) {
		dJointSetFixedOffset(m_pJoint, m_pFrame->targetPosition);
		dJointSetFixedQuaternionRel(m_pJoint, q);
		dJointSetCommonParam(m_pJoint, dParamERP, FOLLOW_ERP);
		dJointMotionSetSteps(m_pJoint, g_pPhysicThread->GetFrameSteps());
	}
}

// All limbs of a corpse must wake, because one among sleeping ones falls asleep again.
void CPhysicJoint::WakeBodies() {
	for (i32 side = 0; m_pJoint && side < 2; side++) {
		dxBody* body = dJointGetBody(m_pJoint, side);
		if (CPhysic* owner = CPhysic::GetOwner(body)) {
			owner->EnablePhysic();
		} else if (body) {
			dBodyEnable(body);
		}
	}
}
