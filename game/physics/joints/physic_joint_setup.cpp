// How a joint entity comes to its joint: its settings, and the joining of its objects when all are there.
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/model.h"
#include "engine/text.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/tokenizer.h"
#include "game/core/units.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/joints/physic_joint.h"
#include "game/physics/joints/physic_joint_frame.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/library/mass.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/systems/physic_system.h"
#include "game/physics/world/physic_rotation.h"
#include "game/physics/world/stepper.h"

using namespace physics;

static constexpr i32 BAD_LINK = 0x10; // category of warnings

// --- Settings

void CPhysicJoint::TakeModelPlace() {
	if (m_pModel) {
		UpdateModelAxes();
		PutAt(m_vModelOrigin, Matrix3ToAngles({{m_mModelAxes[0], m_mModelAxes[1], m_mModelAxes[2]}}), localBox);
	}
}

void CPhysicJoint::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = object;
	if (object && (object->GetId() & LEVEL_MODEL_BIT) && object->GetPartCount(1)) {
		g_pEM->AddEntityToLists(this, RLB_PVS);
	}
	CEntity::ReadPropertiesFromScript(settings, object);
	TakeModelPlace();

	m_dwState |= ESB_ACTIVE;
	m_dwState &= ~ESB_LOCKED;
	char word[128];
	if (settings->FindKeyword("switched", true)) {
		settings->GetToken(word);
		if (std::string_view(word) == "off") {
			m_dwState &= ~ESB_ACTIVE;
		}
	}
	if (settings->FindKeyword("hardfix", true)) {
		m_dwState |= ESB_LOCKED;
	}
	ReadJointType(*settings);
	m_Desc.anchor = origin;
	m_Desc.axis1 = angles;
	ReadParameters(*settings);
}

void CPhysicJoint::ReadJointType(CScript& settings) {
	static constexpr struct {
		const char* word;
		PhysicJointType type;
		PhysicJointType followingModel;
	} TYPES[] = {
		{"ball", PJT_BALL, PJT_POINT},      {"hinge", PJT_HINGE, PJT_HINGE},
		{"slider", PJT_SLIDER, PJT_FARKOP}, {"universal", PJT_UNIVERSAL, PJT_UNIVERSAL},
		{"hinge2", PJT_HINGE2, PJT_HINGE2}, {"fixed", PJT_FIXED, PJT_MOTION},
	};
	if (!settings.FindKeyword("jointtype", true)) {
		return;
	}
	char word[128];
	settings.GetToken(word);
	for (const auto& row : TYPES) {
		if (std::string_view(word) == row.word) {
			m_Desc.type = FollowsModel() ? row.followingModel : row.type;
			return;
		}
	}
	gm->Error(2, "Invalid joint type %s", word);
}

static void ReadPartName(CScript& settings, const char* keyword, char*& out) {
	if (settings.FindKeyword(keyword, true)) {
		TShortString name;
		AssignOwnedText(out, settings.ReadQuoted(name, '\'').text, TAG_LEVEL);
	}
}

// Read in this order, whatever the order of the settings, so that a value for the stops overrides the general one.
void CPhysicJoint::ReadParameters(CScript& settings) {
	const auto read = [&settings](const char* keyword, f32& value, f32* other = nullptr) {
		if (settings.ReadSetting(keyword, value) && other) {
			*other = value;
		}
	};
	read("cfm", m_Desc.cfm, &m_Desc.stop_cfm);
	read("erp", m_Desc.erp, &m_Desc.stop_erp);
	read("stop_cfm", m_Desc.stop_cfm);
	read("stop_erp", m_Desc.stop_erp);
	read("friction", m_Desc.force);
	ReadPartName(settings, "ragdollbody1", m_pszPart1);
	ReadPartName(settings, "ragdollbody2", m_pszPart2);

	const i32 type = m_Desc.type;
	if (type == PJT_HINGE || type == PJT_UNIVERSAL || type == PJT_HINGE2) {
		read("low", m_Desc.lostop1);
		read("high", m_Desc.histop1);
	}
	if (type == PJT_UNIVERSAL || type == PJT_HINGE2) {
		// Turns with the joint, as the first axis does. If both had one direction, the joint would throw its objects about.
		QVec3 axis = {0, 0, 1};
		if (settings.FindKeyword("axis_aux", true)) {
			settings.ReadVector(axis);
		}
		m_Desc.axis2 = VectorToAngles(RotateVector(axis, AxesFromAngles(angles)));
	}
	if (type == PJT_UNIVERSAL) {
		read("low_aux", m_Desc.lostop2);
		read("high_aux", m_Desc.histop2);
	}
	if (type == PJT_SLIDER) {
		read("low_slider", m_Desc.lostop1);
		read("high_slider", m_Desc.histop1);
	}
	if (type == PJT_HINGE2) {
		read("suspension_cfm", m_Desc.susp_cfm);
		read("suspension_erp", m_Desc.susp_erp);
	}
}

// --- The joint

bool CPhysicJoint::HasLinks() {
	const i32 uid = i32(m_nUID);
	const char* model = GetModelNameOr("<unknown name>");
	if (m_Desc.body1 == -1) {
		gm->Warning(BAD_LINK, "Joint without links %d[%d] '%s:%s'", uid, dwNumber, GetRoomName(), model);
		return false;
	}
	if (m_Desc.body2 == -1 && m_pszPart2) {
		gm->Warning(BAD_LINK, "Joint %d[%d] '%s:%s' has body part name 2 '%s', but has no jointed body", uid, dwNumber, GetRoomName(),
		            model, m_pszPart2);
		return false;
	}
	return true;
}

// A model can take along one object, not two.
void CPhysicJoint::ChooseType() {
	if (m_Desc.body2 == -1) {
		if (m_Desc.type == PJT_HINGE2) {
			gm->Error(2, "Error. Hinge2 connected to one body.");
		}
		return;
	}
	switch (m_Desc.type) {
	case PJT_MOTION: m_Desc.type = PJT_FIXED; break;
	case PJT_POINT: m_Desc.type = PJT_BALL; break;
	case PJT_FARKOP: m_Desc.type = PJT_SLIDER; break;
	}
}

// A light limb that holds a whole body at some distance from itself would spin faster and faster, and throw it about. So it turns as
// heavily as if it reached to the joint.
static void SteadyLimb(dxBody* limb, const QVec3& anchor) {
	const QVec3 way = anchor - VectorToGame(dBodyGetPosition(limb));
	dMass mass;
	dBodyGetMass(limb, &mass);
	for (i32 axis : {0, 5, 10}) {
		mass.I[axis] += mass.mass * VectorLengthSquared(way);
	}
	dBodySetMass(limb, &mass);
}

void CPhysicJoint::MakeJoint() {
	if (!g_pPhysicThread || !g_pPhysicThread->m_pWorld) {
		return;
	}
	PhysicJointBuild build;
	CPhysicSystem::TransformJointDesc(build, m_Desc, IDENTITY_MATRIX);
	build.part1 = m_pszPart1;
	build.part2 = m_pszPart2;
	m_pJoint = CPhysicSystem::CopyJointParams(g_pPhysicThread->m_pWorld, build, nullptr, &m_pSecondJoint);
	for (dxJoint* joint : {m_pJoint, m_pSecondJoint}) {
		if (joint) {
			dJointSetData(joint, static_cast<CPhysicBase*>(this));
		}
	}
	for (i32 side = 0; m_pJoint && side < 2; side++) {
		dxBody* body = dJointGetBody(m_pJoint, side);
		const CPhysic* owner = CPhysic::GetOwner(body);
		if (owner && owner->m_dwType == ET_RAGDOLL) {
			SteadyLimb(body, ToPhysic(m_Desc.anchor));
		}
	}
}

// From now on the body keeps its present place relative to the model.
void CPhysicJoint::KeepBodyPlace() {
	dxBody* body = dJointGetBody(m_pJoint, 0);
	if (!body) {
		body = dJointGetBody(m_pJoint, 1);
	}
	m_pFrame = MakeObject<PhysicJointFrame>(TAG_LEVEL);
	if (!m_pFrame || !body) {
		return;
	}
	dMatrix3 R;
	RotationToPhysic(AxesFromAngles(angles), R);
	const QVec3 anchor = ToPhysic(m_Desc.anchor);
	const dReal* place = dBodyGetPosition(body);
	const dVector3 way = {place[0] - anchor.x, place[1] - anchor.y, place[2] - anchor.z, 0};
	dMultiply1_331(m_pFrame->position, R, way);
	dMultiply1_333(m_pFrame->rotation, R, dBodyGetRotation(body));
	dCopy4(m_pFrame->targetPosition, place);
	dCopy12(m_pFrame->targetRotation, dBodyGetRotation(body));
}

void CPhysicJoint::PostInitialize() {
	CEntity::PostInitialize();
	if (HasLinks()) {
		ChooseType();
		MakeJoint();
	}
	if (!m_pJoint) {
		CEntity::Delete();
		return;
	}
	if (m_Desc.type == PJT_MOTION) {
		KeepBodyPlace();
	}
	if (!(m_dwState & ESB_ACTIVE)) {
		dJointDisable(m_pJoint);
		if (m_pSecondJoint) {
			dJointDisable(m_pSecondJoint);
		}
	}
	LinkToPhysic(m_Desc.body1);
	LinkToPhysic(m_Desc.body2);
}
