// A ragdoll from its description: a body for each bone with shapes, in the frame where the entity stands. One limb may
// carry the shapes of another, which then has no body of its own.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/quaternion.h"
#include "engine/model.h"
#include "engine/world.h"
#include "game/core/tagged_memory.h"
#include "game/core/units.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/files/physic_loader_cache.h"
#include "game/physics/files/physic_system_script.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/objects/physic_build.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/systems/physic_primitive.h"
#include "game/physics/systems/physic_system.h"
#include "game/physics/systems/physic_system_parts.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/stepper.h"

using namespace physics;

// --- What the names of bones say

enum RagdollSpace : i32 { RSP_TRUNK, RSP_LEFT_LEG, RSP_RIGHT_LEG, RSP_LEFT_ARM, RSP_RIGHT_ARM, RSP_COUNT };

i32 CRagdollPhysic::GetLimbSpace(const char* bone) {
	static constexpr struct {
		const char* part;
		RagdollSpace space;
	} ROWS[] = {
		{"L_Clavicle", RSP_LEFT_ARM},  {"L_UpperArm", RSP_LEFT_ARM},  {"L_ForeArm", RSP_LEFT_ARM},  {"L_Hand", RSP_LEFT_ARM},
		{"R_Clavicle", RSP_RIGHT_ARM}, {"R_UpperArm", RSP_RIGHT_ARM}, {"R_ForeArm", RSP_RIGHT_ARM}, {"R_Hand", RSP_RIGHT_ARM},
		{"L_Thigh", RSP_LEFT_LEG},     {"L_Calf", RSP_LEFT_LEG},      {"L_Foot", RSP_LEFT_LEG},     {"R_Thigh", RSP_RIGHT_LEG},
		{"R_Calf", RSP_RIGHT_LEG},     {"R_Foot", RSP_RIGHT_LEG},
	};
	for (const auto& row : ROWS) {
		if (std::strstr(bone, row.part)) {
			return row.space;
		}
	}
	return RSP_TRUNK;
}

// --- For creatures

void CRagdollPhysic::Init(const char* description, CEntity* creature) {
	nModel = creature->nModel;
	m_pModel = gm->pWorld->GetModel(nModel);
	if (m_nUID == EntityUid::None) {
		dwNumber = creature->dwNumber; // it isn't in the table itself, and saves find it through its creature
	}
	LoadRagdollInfo(description, false, true, creature);
	m_LinkedEntity = creature->GetRef();
	m_dwPhysicFlags |= EPHF_HIDDEN;
	if (creature->m_dwType == ET_PLAYER) {
		m_dwRagdollFlags |= RDF_REUSED;
	}
	InitTagArray();
}

// --- Shapes

// The turn is that of a capsule that takes the place of a box; it leads from the capsule to the shape.
dxGeom* CRagdollPhysic::MakeShape(PhysicGeomRecord& out, const PhysicCompositeObject& shape, dxSpace* space, dMass& mass, QMatrix3& turn) {
	QVec3 sizes = PhysicGetShapeSizes(shape, "ragdoll", m_pszInfoName ? m_pszInfoName : "");
	out.kind = shape.kind;
	turn = IDENTITY_MATRIX3;
	f32 radius, length;
	QQuaternion toSide;
	const f32 sides[3] = {sizes.x, sizes.y, sizes.z};
	if (shape.kind == PSH_BOX && !shape.noncapsulable && PhysicFitCapsuleToBox(sides, radius, length, toSide)) {
		out.kind = PSH_CAPSULE_FROM_BOX;
		sizes = {length, radius, 0};
		turn = QuaternionToMatrix(toSide);
	}
	const u32 form = out.kind == PSH_CAPSULE_FROM_BOX ? u32(PSH_CAPSULE) : out.kind;
	dxGeom* geom = PhysicCreateShape(space, form, sizes, mass);
	if (!geom) {
		out.kind = PSH_NONE;
		return nullptr;
	}
	dMassAdjust(&mass, shape.mass);
	out.localBox = PhysicGetShapeBox(form, sizes);
	if (!shape.name.IsEmpty()) {
		AssignOwnedText(out.attachment, shape.name.text, TAG_LEVEL);
	}
	dGeomSetData(geom, static_cast<CPhysicBase*>(this));
	return geom;
}

// The body stands as its shape does.
void CRagdollPhysic::BuildSingleShapeLimb(RagdollLimb& limb, const PhysicCompositeObject& shape, const QMatrix4& place, dxSpace* space) {
	dMass mass;
	QMatrix3 turn;
	PhysicGeomRecord& record = *limb.pGeoms;
	dxGeom* geom = MakeShape(record, shape, space, mass, turn);
	const QMatrix3 toBone = Matrix3Multiply(turn, AxesFromAngles(shape.angles));
	const QMatrix3 axes = Matrix3Multiply(toBone, Matrix3FromMatrix4(place));
	limb.vOffset = MatrixTransformPoint(place, shape.position);
	limb.vAngles = Matrix3ToAngles(axes);
	PhysicPlaceBody(limb.pBody, ToPhysic(limb.vOffset), axes);
	if (!geom) {
		return;
	}
	if (record.kind != PSH_BOX) {
		const QQuaternion q = MatrixToQuaternion(toBone);
		const f32 back[4] = {-q.x, -q.y, -q.z, q.w};
		std::copy_n(back, 4, record.localRotation);
	}
	record.geom = geom;
	if (shape.disabled) {
		dGeomDisable(geom);
	}
	dGeomSetBody(geom, limb.pBody);
	dBodySetMass(limb.pBody, &mass);
}

// The shapes hang in transforms on a body that stands as the bone does.
void CRagdollPhysic::BuildMultiShapeLimb(RagdollLimb& limb, const PhysicSystemBody& record, const QMatrix4& place, dxSpace* space) {
	dMass total;
	dMassSetZero(&total);
	for (i32 i = 0; i < limb.nGeoms; i++) {
		const PhysicCompositeObject& shape = *record.contents.objects[i];
		dMass mass;
		QMatrix3 turn;
		dxGeom* geom = MakeShape(limb.pGeoms[i], shape, nullptr, mass, turn);
		if (!geom) {
			continue;
		}
		dxGeom* transform = dCreateGeomTransform(space);
		dGeomTransformSetCleanup(transform, 1);
		dGeomTransformSetGeom(transform, geom);
		dGeomSetData(transform, static_cast<CPhysicBase*>(this));
		if (shape.disabled) {
			dGeomDisable(transform);
		}
		limb.pGeoms[i].geom = transform;
		PhysicPlaceShape(geom, mass, ToPhysic(shape.position), Matrix3Multiply(turn, AxesFromAngles(shape.angles)));
		dMassAdd(&total, &mass);
	}
	const QMatrix3 axes = Matrix3FromMatrix4(place);
	limb.vOffset = MatrixGetTranslation(place);
	limb.vAngles = Matrix3ToAngles(axes);
	PhysicPlaceBody(limb.pBody, ToPhysic(limb.vOffset), axes);
	for (i32 i = 0; i < limb.nGeoms; i++) {
		if (limb.pGeoms[i].geom) {
			dGeomSetBody(limb.pGeoms[i].geom, limb.pBody);
		}
	}
	dBodySetMass(limb.pBody, &total);
}

// --- Limbs

void CRagdollPhysic::MakeSpaces(bool standalone) {
	m_pSpace = dSimpleSpaceCreate(standalone ? nullptr : LinkToRoom());
	dSpaceSetCleanup(m_pSpace, 1);
	dGeomSetData(m_pSpace, static_cast<CPhysicBase*>(this));
	dSpaceSetUserClassFirst(m_pSpace);
	dGeomSetCategoryBits(m_pSpace, ECLB_GEOM_RAGDOLL);
	if (!game_physic_walk_on_ragdolls) {
		dGeomSetCollideBits(m_pSpace, ECLB_GEOM_PHYSIC | ECLB_GEOM_STATIC | ECLB_GEOM_RAGDOLL | ECLB_GEOM_TECHNIC | ECLB_GEOM_ITEMS);
	}
	static_assert(std::size(decltype(m_pLimbSpaces){}) == RSP_COUNT);
	for (dxSpace*& space : m_pLimbSpaces) {
		space = dSimpleSpaceCreate(m_pSpace);
		dSpaceSetCleanup(space, 1);
		dGeomSetData(space, static_cast<CPhysicBase*>(this));
		dSpaceSetUserClassWhole(space);
	}
}

void CRagdollPhysic::FindBone(RagdollLimb& limb, const char* name) {
	if (!m_pModel) {
		return;
	}
	limb.nBone = m_pModel->FindTag(name);
	if (limb.nBone == -1) {
		gm->Error(1, "Unknow bone name %s", name);
	}
}

void CRagdollPhysic::BuildLimb(i32 index, const PhysicSystemBody& record, const QMatrix4& frame, bool enabled) {
	RagdollLimb& limb = m_pLimbs[index];
	limb.nParent = record.parent;
	const i32 shapes = record.contents.objectCount;
	limb.pGeoms = shapes > 0 ? PhysicGeomRecord::NewArray(shapes) : nullptr;
	if (!limb.pGeoms) {
		return;
	}
	limb.nGeoms = shapes;
	limb.pBody = dBodyCreate(g_pPhysicThread->m_pWorld);
	dBodySetData(limb.pBody, static_cast<CPhysicBase*>(this));
	dBodySetFiniteRotationMode(limb.pBody, 1);
	const char* name = record.name.text;
	dxSpace* space = m_pLimbSpaces[GetLimbSpace(name)];
	const QMatrix4 place = MatrixMultiply(PhysicMakeFrame(record.position, record.angles), frame);
	if (shapes == 1) {
		BuildSingleShapeLimb(limb, *record.contents.objects[0], place, space);
	} else {
		BuildMultiShapeLimb(limb, record, place, space);
	}
	dMass mass;
	dBodyGetMass(limb.pBody, &mass);
	dMassAdjust(&mass, record.contents.mass);
	dBodySetMass(limb.pBody, &mass);
	if (!enabled) {
		dBodyDisable(limb.pBody);
	}
	dBodySetName(limb.pBody, name);
	dBodySetAutoDisable(limb.pBody, "ragdoll");
	if (record.parent == -1) {
		limb.vOffset = record.contents.modelOffset;
	}
	FindBone(limb, name);
	if (std::strstr(name, "Spine2")) {
		m_nSpineLimb = index;
	} else if (std::strstr(name, "Head")) {
		m_nHeadLimb = index;
	}
}

// Walks from limb to limb must come to an end.
void CRagdollPhysic::CheckParents(const PhysicSystemScript& description) {
	for (i32 i = 0; i < m_nLimbs; i++) {
		i32 steps = 0, above = m_pLimbs[i].nParent;
		while (above >= 0 && above < m_nLimbs && above != i && steps <= m_nLimbs) {
			above = m_pLimbs[above].nParent;
			steps++;
		}
		if (above != -1) {
			gm->Error(1, "Ragdoll %s: bad parent %d of bone %s", m_pszInfoName, m_pLimbs[i].nParent, description.bodies[i].name.text);
			m_pLimbs[i].nParent = -1;
		}
	}
}

// False for a bone that has no shape anywhere.
bool CRagdollPhysic::FindCarriers(const PhysicSystemScript& description) {
	for (i32 i = 0; i < m_nLimbs; i++) {
		const PhysicSystemBody& record = description.bodies[i];
		if (record.isbody) {
			m_nSpineLimb = i;
		}
		if (record.ishead) {
			m_nHeadLimb = i;
		}
		RagdollLimb& limb = m_pLimbs[i];
		if (limb.pBody) {
			continue;
		}
		i32 carrier = -1;
		const PhysicGeomRecord* shape = FindShapeByName(record.name.text, &carrier);
		if (!shape) {
			gm->Error(1, "Bone without any geoms");
			return false;
		}
		limb.pGeoms = const_cast<PhysicGeomRecord*>(shape);
		limb.nGeoms = 1;
		limb.pCarrierBody = m_pLimbs[carrier].pBody;
		FindBone(limb, record.name.text);
	}
	return true;
}

// The limbs keep their proportions, and weigh the root of the ragdoll's mass together.
void CRagdollPhysic::ScaleMasses(f32 newMass) {
	f32 sum = 0;
	ForEachBody([&](dxBody* body) {
		dBodySetActiveGeom(body, m_pSpace, 0);
		sum += dBodyGetMassValue(body);
	});
	m_fMass = newMass;
	ForEachBody([&](dxBody* body) {
		dMass mass;
		dBodyGetMass(body, &mass);
		dMassAdjust(&mass, mass.mass * std::sqrt(newMass) / sum);
		dBodySetMass(body, &mass);
	});
}

// --- Joints

// A bone that another body carries needs none to that body.
static bool NeedsJoint(const RagdollLimb& a, const RagdollLimb& b) {
	const dxBody *first = a.GetBody(), *second = b.GetBody();
	return (a.pBody || b.pBody || (first && second)) && first != second;
}

bool CRagdollPhysic::MakeJoints(const PhysicSystemScript& description, const QMatrix4& frame) {
	for (i32 i = 0; i < description.jointCount; i++) {
		const PhysicJointDesc& desc = description.joints[i].desc;
		if (desc.body1 < 0 || desc.body1 >= m_nLimbs) {
			gm->Error(1, "Unknow body1 index %d", desc.body1);
			return false;
		}
		if (desc.body2 < 0 || desc.body2 >= m_nLimbs) {
			gm->Error(1, "Unknow body2 index %d", desc.body2);
			return false;
		}
		PhysicJointBuild build;
		CPhysicSystem::TransformJointDesc(build, desc, frame);
		RagdollLimb& first = m_pLimbs[desc.body1];
		if (first.nParent == desc.body2) {
			QMatrix4 joint = PhysicMakeFrame(build.desc.anchor, first.vAngles);
			MatrixInverse(joint);
			first.vOffset = MatrixTransformPoint(joint, first.vOffset);
		}
		if (NeedsJoint(first, m_pLimbs[desc.body2])) {
			CPhysicSystem::CopyJointParams(g_pPhysicThread->m_pWorld, build, this, nullptr);
		}
	}
	return true;
}

// --- The whole

void CRagdollPhysic::LoadRagdollInfo(const char* name, bool enabled, bool standalone, CEntity* creature) {
	static constexpr f32 USUAL_DAMAGE_MASS = 50;
	if (m_nLimbs > 0) {
		gm->Error(2, "Attempt to double load ragdoll info %s", name ? name : m_pszInfoName);
		return;
	}
	if (name) {
		AssignOwnedText(m_pszInfoName, name, TAG_LEVEL);
	}
	const bool canLoad = m_pszInfoName && g_pPhysicLoaderCache && g_pPhysicThread && g_pPhysicThread->m_pWorld;
	const PhysicSystemScript* description = canLoad ? g_pPhysicLoaderCache->LoadRagdollSystem(m_pszInfoName) : nullptr;
	if (!description || description->bodyCount <= 0) {
		return;
	}
	const i32 count = std::min(description->bodyCount, MOST_LIMBS);
	m_pLimbs = MakeArray<RagdollLimb>(TAG_LEVEL, count);
	if (!m_pLimbs) {
		return;
	}
	m_nLimbs = count;
	m_fMass = 0;
	QMatrix4 frame;
	description->GetZeroMatrix(frame);
	MatrixInverse(frame);
	MatrixMultiplyInPlace(frame, PhysicMakeFrame(origin, angles));
	MakeSpaces(standalone);
	for (i32 i = 0; i < count; i++) {
		BuildLimb(i, description->bodies[i], frame, enabled);
	}
	CheckParents(*description);
	if (!FindCarriers(*description)) {
		return;
	}
	m_pBody = m_pLimbs[0].pBody;
	if (!m_pBody) {
		gm->Error(1, "Master bone not are zero index %s", m_pszInfoName);
	}
	for (i32 i = 0; i < count; i++) {
		const i32 parent = m_pLimbs[i].nParent;
		if (m_pLimbs[i].pBody && parent != -1 && m_pLimbs[parent].pCarrierBody == m_pLimbs[i].pBody) {
			gm->Error(2, "Ragdoll load error: Parent body aliased to his child, in ragdoll %s", m_pszInfoName);
		}
	}
	ScaleMasses(description->mass);
	if (!MakeJoints(*description, frame)) {
		return;
	}
	localBox = PhysicGetLocalBox(origin, dGeomComputeAABB(m_pSpace));
	DropWorldBox();
	if (count > game_physic_autofake_body_limit.Int()) {
		m_dwPhysicFlags |= EPHF_HIDEONSLEEP;
	}
	s_nLastPart = u32(m_nUID);
	if (CMonster* monster = creature ? creature->GetMonster() : nullptr) {
		monster->OnRagdollLoaded(*description, this);
		m_fDamageMass = creature->m_fMass;
	}
	dGeomUpdateCollideMask(m_pSpace);
	if (m_fDamageMass < 0) {
		m_fDamageMass = USUAL_DAMAGE_MASS;
	}
	SetPhysicSurface(SURFACE);
}
