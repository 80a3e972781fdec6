#include "game/physics/joints/physic_joint.h"

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/model.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/core/game_cvars.h"
#include "game/core/level_text.h"
#include "game/core/tagged_memory.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/joints/physic_joint_frame.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/stepper.h"

using namespace physics;

constexpr EventTable<CPhysicJoint> CPhysicJoint::s_Events = {
	{ET_AddToTriggerList, &CPhysicJoint::EH_AddToTriggerList},
	{ET_Delete, &CPhysicJoint::EH_Delete},
	{ET_Active, &CPhysicJoint::EH_Active},
	{ET_Loopsound, &CPhysicJoint::EH_Loopsound},
	{ET_CastEffect, &CPhysicJoint::EH_CastEffect},
	{ET_PlaySound, &CPhysicJoint::EH_PlaySound},
};

CPhysicJoint::CPhysicJoint() : CPhysicBase(PBF_STATIC) {
	m_nKind = POK_JOINT;
	CPhysicBase::m_pOwner = this;
	m_dwType = ET_PHYSICJOINT;
	dwFlags |= EF_HIDDEN | EF_NO_CLIENT;
}

CPhysicJoint::~CPhysicJoint() {
	if (m_pModel) {
		m_pModel->SetSkin(nullptr);
	}
	TaggedDelete(m_pszPart1);
	TaggedDelete(m_pszPart2);
	DeleteObject(m_pFrame);
	DestroyJoints();
}

// The library reports each joint, and then finds that it no longer belongs to the entity.
void CPhysicJoint::DestroyJoints() {
	for (dxJoint** member : {&m_pSecondJoint, &m_pJoint}) {
		if (dxJoint* joint = std::exchange(*member, nullptr)) {
			dJointDestroy(joint);
		}
	}
}

void CPhysicJoint::Delete() {
	CEntity::Delete();
	WakeBodies(); // one that hung at rest falls
	DestroyJoints();
}

void CPhysicJoint::OnJointDestroyed(dxJoint* joint) {
	if (joint == m_pJoint) {
		m_pJoint = nullptr;
		CEntity::Delete();
	} else if (joint == m_pSecondJoint) {
		m_pSecondJoint = nullptr;
	}
}

const char* CPhysicJoint::GetModelNameOr(const char* other) const {
	return m_pModel ? m_pModel->GetName() : other;
}

// --- The objects that it joins

static CPhysic* GetPhysic(i32 index) {
	return CPhysic::From(g_pEM->GetEntityAt(index));
}

CEntity* CPhysicJoint::GetFirstLinked() const {
	CEntity* first = g_pEM->GetEntityAt(m_Desc.body1);
	return first ? first : g_pEM->GetEntityAt(m_Desc.body2);
}

i32 CPhysicJoint::GetLinkSide(const CPhysic& part) const {
	const bool holds =
		m_pJoint && part.m_pBody && (dJointGetBody(m_pJoint, 0) == part.m_pBody || dJointGetBody(m_pJoint, 1) == part.m_pBody);
	const char* name = part.GetPartName();
	if (!holds || !name) {
		return 0;
	}
	if (m_Desc.body1 == part.dwNumber && m_pszPart1 && EqualNoCase(m_pszPart1, name)) {
		return 1;
	}
	return m_Desc.body2 == part.dwNumber && m_pszPart2 && EqualNoCase(m_pszPart2, name) ? 2 : 0;
}

void CPhysicJoint::LinkToPhysic(i32 entity) {
	if (CPhysic* physic = GetPhysic(entity)) {
		physic->AddJointHandler(this, m_dwState & ESB_LOCKED);
	}
}

// --- Events

void CPhysicJoint::EH_AddToTriggerList(CEvent* event) {
	const i32 entity = event->args.GetInt(0), side = event->args.GetInt(1);
	if (!GetPhysic(entity)) {
		gm->Error(2, "Error: Non-physic %d object or NULL is linked to joint", entity);
		return;
	}
	if (side != 1 && side != 2) {
		gm->Printf("Error: bad link mode for joint %d '%s'", dwNumber, GetModelNameOr("<nomodel>"));
		return;
	}
	i32& body = side == 1 ? m_Desc.body1 : m_Desc.body2;
	if (body != -1) {
		gm->Error(2, "Error: Greater two objects is linked to joint %d '%s' (body%d)", dwNumber, GetModelNameOr("<nomodel>"), side);
		return;
	}
	body = entity;
}

void CPhysicJoint::EH_Active(CEvent* event) {
	if (!m_pJoint) {
		return;
	}
	const bool on = event->args.GetInt(0);
	if (on) {
		m_dwState |= ESB_ACTIVE;
	} else {
		m_dwState &= ~ESB_ACTIVE;
		m_nSwitchOffFrame = i32(g_pEM->m_nFrameCounter);
	}
	for (dxJoint* joint : {m_pJoint, m_pSecondJoint}) {
		if (joint) {
			on ? dJointEnable(joint) : dJointDisable(joint);
		}
	}
	WakeBodies();
}

void CPhysicJoint::EH_Loopsound(CEvent* event) {
	CEntity* linked = GetFirstLinked();
	if (linked) {
		linked->Post(MakeEvent(ET_Loopsound, -1, event->args.GetString(1)));
	}
}

void CPhysicJoint::EH_CastEffect(CEvent* event) {
	for (i32 body : {m_Desc.body1, m_Desc.body2}) {
		if (CEntity* linked = g_pEM->GetEntityAt(body)) {
			linked->Post(event->Clone());
		}
	}
}

void CPhysicJoint::EH_PlaySound(CEvent* event) {
	if (CEntity* linked = GetFirstLinked()) {
		linked->Post(event->Clone());
	}
}

// --- Saving

template <size_t count>
static void ArchiveFloats(f32 (&values)[count], CMedia& media) {
	for (f32& value : values) {
		media.Archive(value);
	}
}

void CPhysicJoint::Archive(CMedia& media) {
	media.Mark("CPhysicJoint");
	CEntity::Archive(media);
	media.Archive(m_Desc.axis1);
	media.Archive(m_Desc.axis2);
	media.ArchiveUnsigned(m_Desc.type);
	for (f32 PhysicJointDesc::*value :
	     {&PhysicJointDesc::cfm, &PhysicJointDesc::erp, &PhysicJointDesc::force, &PhysicJointDesc::fudge, &PhysicJointDesc::histop1,
	      &PhysicJointDesc::histop2, &PhysicJointDesc::histop3, &PhysicJointDesc::lostop1, &PhysicJointDesc::lostop2,
	      &PhysicJointDesc::lostop3, &PhysicJointDesc::stop_cfm, &PhysicJointDesc::stop_erp, &PhysicJointDesc::susp_cfm,
	      &PhysicJointDesc::susp_erp}) {
		media.Archive(m_Desc.*value);
	}
	media.ArchiveUnsigned(m_Desc.body1);
	media.ArchiveUnsigned(m_Desc.body2);
	media.Archive(m_Desc.anchor);
	PhysicArchiveJointPtr(m_pJoint, media);
	PhysicArchiveJointPtr(m_pSecondJoint, media);
	media.ArchiveBuffer(TAG_LEVEL, m_pszPart1);
	media.ArchiveBuffer(TAG_LEVEL, m_pszPart2);

	bool hasFrame = m_pFrame;
	media.Archive(hasFrame);
	if (hasFrame && !m_pFrame) {
		m_pFrame = MakeObject<PhysicJointFrame>(TAG_LEVEL);
	}
	if (hasFrame) {
		PhysicJointFrame lost;
		PhysicJointFrame& frame = m_pFrame ? *m_pFrame : lost;
		ArchiveFloats(frame.rotation, media);
		ArchiveFloats(frame.position, media);
		ArchiveFloats(frame.targetRotation, media);
		ArchiveFloats(frame.targetPosition, media);
	}
	media.ArchiveUnsigned(m_nSwitchOffFrame);
}

// --- Display

static void DrawDirection(const QVec3& from, const QVec3& way, u32 colour) {
	const QVec3 end = from + way;
	gm->pRender->DrawLine(&from, &end, colour);
}

void CPhysicJoint::DebugDraw() {
	static constexpr u32 RED = 0xFFFF0000, GREEN = 0xFF00FF00, BLUE = 0xFF0000FF, MAGENTA = 0xFFFF00FF, WHITE = 0xFFFFFFFF;
	if (!gm->pRender) {
		return;
	}
	if (game_physic_draw_common) {
		if (game_drawentitytype) {
			DrawLevelText(origin + QVec3{0, 500, 0}, "%d %s %s", dwNumber, GetPrintName(), g_pEM->GetTypeKeyword(m_dwType));
		} else {
			DrawLevelText(origin + QVec3{0, 500, 0}, "%d %s", dwNumber, GetPrintName());
		}
	}
	if (!m_pJoint) {
		return;
	}
	if (m_Desc.type == PJT_MOTION) {
		QVec3 forward, up, side;
		AngleVectors(angles, &forward, &up, &side);
		DrawDirection(origin, forward * 100, RED);
		DrawDirection(origin, side * 100, GREEN);
		DrawDirection(origin, up * 100, BLUE);
		gm->pRender->DrawSphere(&origin, 30, WHITE);
		DrawDirection(origin, m_vVelocity, MAGENTA);
	} else {
		DrawDirection(origin, AngleForward(m_Desc.axis1) * 1000, RED);
		DrawDirection(origin, AngleForward(m_Desc.axis2) * 1000, GREEN);
		gm->pRender->DrawSphere(&m_Desc.anchor, 30, WHITE);
	}
	const CEntity* linked = GetFirstLinked();
	if (linked && (m_Desc.type == PJT_FIXED || m_Desc.type == PJT_MOTION)) {
		gm->pRender->DrawSphere(&linked->origin, 40, GREEN);
		gm->pRender->DrawLine(&origin, &linked->origin, GREEN);
	}
	DrawLevelText(origin + QVec3{0, 100, 0}, "joint %s", m_dwState & ESB_ACTIVE ? "ACTIVE" : "DISABLED");
}
