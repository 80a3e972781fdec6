#include "game/physics/shadows/monster_shadow.h"

#include <algorithm>
#include <cfloat>

#include "engine/math/angles.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/units.h"
#include "game/creatures/monster.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/joints/joint_velocity.h"
#include "game/physics/library/rotation.h"
#include "game/physics/objects/base/physic_flags.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_rotation.h"
#include "game/physics/world/stepper.h"

using namespace physics;

// How steep the ground may be, in degrees.
static constexpr f64 PLAYER_SLOPE = 50, ACTOR_SLOPE = 80;

static f32 CosineOf(f64 degrees) {
	return f32(std::cos(degrees * RADIANS_PER_DEGREE));
}

static CPhysicGeom* GetContact(CEntity* entity) {
	return static_cast<CPhysicGeom*>(entity->GetContactObject());
}

CMonsterShadow::CMonsterShadow() : m_fMaxSlopeCos(CosineOf(PLAYER_SLOPE)), m_vLastGroundOrigin{0, -FLT_MAX, 0} {
	m_nShadowKind = PSK_MONSTER;
	SetTemplate("common");
}

CMonsterShadow::~CMonsterShadow() {
	DestroyPhysic();
}

void CMonsterShadow::SetTemplate(const char* name) {
	m_sTemplateName.Set(name);
	CopyTemplate();
}

void CMonsterShadow::CopyTemplate() {
	if (g_pPhysicThread && g_pPhysicThread->m_pSurfaces) {
		g_pPhysicThread->m_pSurfaces->FindShadowTemplate(m_sTemplateName.text, m_Template);
	} else {
		m_Template = {};
	}
}

// --- Building the body

void CMonsterShadow::CreatePhysic(CEntity* entity) {
	if (m_pEntity || !entity || !g_pPhysicThread || !g_pPhysicThread->m_pWorld) {
		return;
	}
	m_pEntity = entity;
	UpdateCapsule(true);
	m_vOrigin = entity->origin;
	m_vVelocity = {};
	if (!m_pBody) {
		BuildBody();
	}
	if (m_dwState & SHS_PHYSIC) {
		GetContact(entity)->m_pGeom = m_pGeom;
	}
	dBodyCreateForceStorage(m_pBody);
	m_dwState &= ~SHS_JUMPING;
	m_fLastSpeed = -FLT_MAX;
	CopyTemplate();
}

void CMonsterShadow::BuildBody() {
	m_pBody = dBodyCreate(g_pPhysicThread->m_pWorld);
	dBodySetDamping(m_pBody, m_Template.dumpangfactor, m_Template.dumplinfactor);
	dBodySetName(m_pBody, m_pEntity->GetPrintName());
	const bool isPlayer = m_pEntity->m_dwType == ET_PLAYER;
	m_bBodyActorFlag = !isPlayer;
	m_fMaxSlopeCos = CosineOf(isPlayer ? PLAYER_SLOPE : ACTOR_SLOPE);
	if (isPlayer) {
		dBodySetAutoDisable(m_pBody, "player");
		dBodySetCollideSide(m_pBody);
		dBodySetActorBodyFlag(m_pBody);
	} else {
		dBodySetActorFlag(m_pBody);
	}
	const dVector3 gravity = {0, ToPhysic(m_Template.gravity), 0};
	dBodySetGravity(m_pBody, gravity);

	m_pGeom = dCreateCCylinder(nullptr, 1, 1);
	m_dwCollideMask = ChooseCollideMask();
	dGeomSetCategoryBits(m_pGeom, isPlayer ? ECLB_GEOM_PLAYER : ECLB_GEOM_ACTOR);
	dGeomSetCollideBits(m_pGeom, m_dwCollideMask);
	dGeomSetBody(m_pGeom, m_pBody);
	dBodySetActiveGeom(m_pBody, m_pGeom, 0);
	dBodySetData(m_pBody, GetContact(m_pEntity));
	dGeomSetData(m_pGeom, GetContact(m_pEntity));
	dGeomEnableContactCallback(m_pGeom, m_fMaxSlopeCos);
	UpdateCapsule(true);

	// Turns the capsule upright, because capsules lie along their z axis.
	dMatrix3 upright;
	dRFromAxisAndAngle(upright, 1, 0, 0, dPi / 2);
	dBodySetFiniteRotationMode(m_pBody, 1);
	PlaceBody(m_vOrigin + m_vOffset);
	dBodySetRotation(m_pBody, upright);
	BuildJoint();
	dBodyDisable(m_pBody);
	dGeomDisable(m_pGeom);
}

// The joint keeps the body in the rotation that it has now.
void CMonsterShadow::BuildJoint() {
	m_pJoint = dJointCreateVelocity(g_pPhysicThread->m_pWorld, nullptr);
	dJointAttach(m_pJoint, m_pBody, nullptr);
	dJointVelocitySetTargetFromBody(m_pJoint);
	dJointSetVelocityERP(m_pJoint, m_Template.jointvelerp);
	dJointSetCommonParam(m_pJoint, dParamFMax, m_Template.jointvelfmax);
	dJointSetCommonParam(m_pJoint, dParamCFM, m_Template.jointvelcfm);
}

u32 CMonsterShadow::ChooseCollideMask() const {
	const CMonster* monster = m_pEntity->GetMonster();
	const u32 flags = monster ? monster->m_dwMonsterFlags : 0;
	u32 passed = 0;
	if (flags & MNF_IGNORES_PHYSIC) {
		passed |= ECLB_GEOM_PHYSIC;
	}
	if (flags & MNF_IGNORES_CREATURES) {
		passed |= ECLB_GEOM_ACTOR | ECLB_GEOM_TECHNIC | ECLB_GEOM_PLAYER;
	}
	if (!game_physic_walk_on_ragdolls) {
		passed |= ECLB_GEOM_RAGDOLL | ECLB_GEOM_ITEMS;
	}
	if (m_pEntity->m_dwType == ET_ACTOR) {
		passed |= ECLB_GEOM_ACTOR | ECLB_GEOM_OPENDOOR;
	}
	return ECLB_GEOM_ALL & ~passed;
}

void CMonsterShadow::UpdateCapsule(bool setMass) {
	const BBox& box = *m_pEntity->GetLocalBox();
	const f32 width = box.max.x - box.min.x, depth = box.max.z - box.min.z;
	f32 radius = std::sqrt(width * width + depth * depth) * 0.5f + m_Template.sphereaddradius;
	if (m_dwState & SHS_ENLARGED) {
		radius *= game_physic_actor_enlarge_capsule.Float();
	}
	// The middles of the two half spheres.
	f32 bottom = box.min.y + radius, top = box.max.y - radius;
	if (top <= bottom) {
		bottom = -10;
		top = 10;
	}
	const f32 length = top - bottom;
	m_vOffset = {0, length * 0.5f + radius, 0};
	if (!m_pBody) {
		return;
	}
	if (setMass) {
		dMass mass;
		dMassSetCappedCylinder(&mass, 1, 3, ToPhysic(radius), ToPhysic(length));
		dMassAdjust(&mass, std::sqrt(m_Template.mass));
		dBodySetMass(m_pBody, &mass);
	}
	dGeomCCylinderSetParams(m_pGeom, ToPhysic(radius), ToPhysic(length));
}

void CMonsterShadow::DestroyPhysic() {
	if (!m_pEntity) {
		return;
	}
	if (m_pJoint) {
		dJointDestroy(m_pJoint);
	}
	if (m_pGeom) {
		dGeomDestroy(m_pGeom);
	}
	if (m_pBody) {
		dBodyDestroy(m_pBody);
	}
	GetContact(m_pEntity)->m_pGeom = nullptr;
	m_pBody = nullptr;
	m_pJoint = nullptr;
	m_pGeom = nullptr;
	m_pEntity = nullptr;
}

// --- Placing the body

QVec3 CMonsterShadow::GetBodyPosition() const {
	return ToGame(VectorToGame(dBodyGetPosition(m_pBody)));
}

void CMonsterShadow::PlaceBody(const QVec3& position) {
	dBodySetPosition(m_pBody, ToPhysic(position.x), ToPhysic(position.y), ToPhysic(position.z));
}

void CMonsterShadow::SetPosition(CEntity* entity, const QVec3& origin, const QVec3& velocity) {
	if (!m_pEntity) {
		return;
	}
	m_vOrigin = origin;
	m_vLastGroundOrigin.y = std::min(m_vLastGroundOrigin.y, origin.y); // whom a script takes down from a tower doesn't fall
	m_vVelocity = velocity;
	m_nPlacedTime = GetGameTime();
	m_dwContacts &= ~SHC_ON_LIFT; // which would keep it at its own height
	m_vLiftSpeed = {};
	PlaceBody(origin + m_vOffset);
	dCopy4(m_vLastBodyPos, dBodyGetPosition(m_pBody)); // nobody has pushed it there
	dBodySetLinearVel(m_pBody, ToPhysic(velocity.x), ToPhysic(velocity.y), ToPhysic(velocity.z));
	if (m_dwState & SHS_PHYSIC) {
		dBodyEnable(m_pBody); // there may be no ground
	}
}

void CMonsterShadow::AddVelocity(const QVec3& change) {
	static constexpr f32 TAKES_OFF = 2000;
	if (!m_pBody || m_nMoveMode != MSJM_GROUND_MOVING) {
		return;
	}
	const QVec3 velocity = VectorToGame(dBodyGetLinearVel(m_pBody)) + ToPhysic(change);
	dBodyEnable(m_pBody);
	dBodySetLinearVel(m_pBody, velocity.x, velocity.y, velocity.z);
	m_dwState |= SHS_FLIES;
	if (change.y > TAKES_OFF) {
		m_nJumpTime = GetGameTime(); // or a lift would hold it
	}
}

// --- Switches

void CMonsterShadow::EnablePhysic() {
	if (m_pEntity && !(m_dwState & SHS_PHYSIC)) {
		GetContact(m_pEntity)->m_pGeom = m_pGeom;
		m_nPlacedTime = GetGameTime();
		dBodyEnable(m_pBody); // there may be no ground
	}
	m_dwState |= SHS_PHYSIC;
}

// A landing that hasn't been judged is forgotten, or it would hurt a player when he returns to life.
void CMonsterShadow::DisablePhysic() {
	m_dwState &= ~SHS_PHYSIC;
	m_dwPrevContacts = 0;
	m_nLandTime = NEVER;
	if (m_pBody) {
		dBodyDisable(m_pBody); // nothing would stop it
	}
	if (m_pGeom) {
		dGeomSetCollideBits(m_pGeom, ECLB_GEOM_STATIC); // a soldier who sleeps on a lift rides along, but nobody runs against him
	}
}

void CMonsterShadow::SetCollide(bool on) {
	SetBits(m_dwState, SHS_COLLIDES, on);
}

void CMonsterShadow::SetMoveFlag(bool duck) {
	SetBits(m_dwState, SHS_DUCK_REQUEST, duck);
}
