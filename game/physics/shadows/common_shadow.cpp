// Each frame a motion joint drags the body to where the entity is: so it pushes things aside and doesn't pass through.
#include "game/physics/shadows/common_shadow.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/stream/media.h"
#include "game/core/game_clock.h"
#include "game/core/units.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/doors/door_ex.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/library/joints/joint_fixed.h"
#include "game/physics/library/joints/joint_motion.h"
#include "game/physics/library/rotation.h"
#include "game/physics/objects/base/physic_flags.h"
#include "game/physics/objects/physic_build.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/systems/physic_system_parts.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_rotation.h"
#include "game/physics/world/stepper.h"

using namespace physics;

CCommonShadow::CCommonShadow() : m_mOffset(IDENTITY_MATRIX) {
	m_nShadowKind = PSK_COMMON;
	m_nMoveMode = MSJM_FREE_MOVING;
}

CCommonShadow::~CCommonShadow() {
	DestroyPhysic();
}

void CCommonShadow::SetEntity(CEntity* entity) {
	if (!m_pEntity) {
		m_pEntity = entity;
	}
}

// --- Where the entity is

static CPhysicGeom* GetContact(CEntity* entity) {
	return static_cast<CPhysicGeom*>(entity->GetContactObject());
}

static QMatrix4 GetPlace(CEntity& entity) {
	if (!entity.m_pModel) {
		return PhysicMakeFrame(entity.origin, entity.angles);
	}
	entity.UpdateModelAxes();
	QMatrix4 place = Matrix4FromMatrix3({{entity.m_mModelAxes[0], entity.m_mModelAxes[1], entity.m_mModelAxes[2]}});
	MatrixSetTranslation(place, entity.m_vModelOrigin);
	return place;
}

static BBox GetBounds(CEntity& entity) {
	static constexpr i32 OWN_FRAME = 0x100;
	BBox bounds = *entity.GetLocalBox();
	if (entity.m_pModel) {
		entity.m_pModel->GetBounds(OWN_FRAME, &bounds);
	}
	return bounds;
}

// The place of the box, which has its centre in the middle.
static QMatrix4 GetBoxPlace(CEntity& entity) {
	QMatrix4 place = GetPlace(entity);
	MatrixSetTranslation(place, MatrixTransformPoint(place, BBoxCenter(GetBounds(entity))));
	return place;
}

static QVec3 GetSize(CEntity& entity) {
	static constexpr f32 THINNEST = 1; // a box without volume has no mass
	const BBox bounds = GetBounds(entity);
	const QVec3 size = bounds.max - bounds.min;
	return ToPhysic({std::max(size.x, THINNEST), std::max(size.y, THINNEST), std::max(size.z, THINNEST)});
}

static dxSpace* GetRoomSpace(const CEntity& entity) {
	if (entity.room < 0 || entity.room >= MAX_ROOMS) {
		return nullptr;
	}
	g_pEM->m_Rooms[entity.room].AddRef(false);
	return g_pEM->m_Rooms[entity.room].m_pSpace;
}

static void SetBodyPose(dxBody* body, const QMatrix4& place) {
	PhysicPlaceBody(body, ToPhysic(MatrixGetTranslation(place)), Matrix3FromMatrix4(place));
}

static void SetGeomPose(dxGeom* geom, const QMatrix4& place) {
	dMatrix3 R;
	RotationToPhysic(Matrix3FromMatrix4(place), R);
	const QVec3 position = ToPhysic(MatrixGetTranslation(place));
	dGeomSetRotation(geom, R);
	dGeomSetPosition(geom, position.x, position.y, position.z);
}

// --- Building

void CCommonShadow::OptimizeLinked() {
	if (!g_pPhysicThread || !g_pPhysicThread->m_pWorld) {
		return;
	}
	std::vector<std::vector<CCommonShadow*>> groups(MAX_ENTITIES); // by index of the root, which is the first entry
	const auto getShadow = [](CEntity* entity) {
		CPhysicShadow* shadow = entity->GetMover();
		return shadow && shadow->m_nShadowKind == PSK_COMMON ? static_cast<CCommonShadow*>(shadow) : nullptr;
	};
	for (CEntity* entity : g_pEM->m_Entities) {
		CCommonShadow* shadow = getShadow(entity);
		if (!shadow || !shadow->m_pEntity || shadow->m_dwBuild != NOTHING) {
			continue;
		}
		CEntity* root = entity->UpdateOwnerChain();
		std::vector<CCommonShadow*>& group = groups[size_t(root->dwNumber)];
		if (root == entity) {
			group.insert(group.begin(), shadow);
		} else {
			group.push_back(shadow);
		}
	}
	for (const std::vector<CCommonShadow*>& group : groups) {
		if (group.size() == 1) {
			group[0]->BuildSingle();
		} else if (!group.empty()) {
			group[0]->BuildGroup(group.data() + 1, i32(group.size()) - 1);
		}
	}
}

void CCommonShadow::MakeBody() {
	static constexpr dVector4 WEIGHTLESS = {};
	m_pBody = dBodyCreate(g_pPhysicThread->m_pWorld);
	dBodySetData(m_pBody, m_pEntity->GetPhysicObject());
	dBodySetDamping(m_pBody, 0, 0);
	dBodySetGravity(m_pBody, WEIGHTLESS);
}

void CCommonShadow::MakeJoint() {
	m_pJoint = dJointCreateMotion(g_pPhysicThread->m_pWorld, nullptr);
	dJointAttach(m_pJoint, m_pBody, nullptr);
	dJointMotionSetTargetFromBody(m_pJoint);
	ApplyTemplate();
}

void CCommonShadow::SetSingleMass() {
	const QVec3 size = GetSize(*m_pEntity);
	dMass mass;
	dMassSetBox(&mass, 1, size.x, size.y, size.z);
	dMassAdjust(&mass, std::sqrt(m_Template.mass));
	dBodySetMass(m_pBody, &mass);
}

static void ShowGeom(dxGeom* geom, const CEntity& entity) {
	if (entity.dwFlags & EF_NOT_COUNTED) {
		dGeomDisable(geom);
	} else {
		dGeomEnable(geom);
	}
}

void CCommonShadow::BuildSingle() {
	m_dwBuild = SINGLE;
	MakeBody();
	const QVec3 size = GetSize(*m_pEntity);
	dxGeom* geom = dCreateBox(GetRoomSpace(*m_pEntity), size.x, size.y, size.z);
	GetContact(m_pEntity)->m_pGeom = geom;
	dGeomSetData(geom, m_pEntity->GetPhysicObject());
	PhysicSetGeomCollideBits(geom, m_pEntity, ECLB_GEOM_STATIC);
	dGeomSetBody(geom, m_pBody);
	dBodySetActiveGeom(m_pBody, geom, 0);
	SetSingleMass();
	ShowGeom(geom, *m_pEntity);
	SetBodyPose(m_pBody, GetBoxPlace(*m_pEntity));
	MakeJoint();
}

// The box is in a transform on the body. Its offset follows when all masses are known.
void CCommonShadow::AddBox(dxSpace* space, dMass& total) {
	const QVec3 size = GetSize(*m_pEntity);
	dxGeom* box = dCreateBox(nullptr, size.x, size.y, size.z);
	dxGeom* transform = dCreateGeomTransform(space);
	dGeomTransformSetCleanup(transform, 1);
	dGeomTransformSetGeom(transform, box);
	for (dxGeom* geom : {box, transform}) {
		dGeomSetData(geom, m_pEntity->GetPhysicObject());
	}
	GetContact(m_pEntity)->m_pGeom = transform;

	const QMatrix4 place = GetBoxPlace(*m_pEntity);
	const QVec3 centre = ToPhysic(MatrixGetTranslation(place));
	dMatrix3 R;
	RotationToPhysic(Matrix3FromMatrix4(place), R);
	dMass mass;
	dMassSetBox(&mass, 1, size.x, size.y, size.z);
	dMassAdjust(&mass, std::sqrt(m_Template.mass));
	dMassRotate(&mass, R);
	dMassTranslate(&mass, centre.x, centre.y, centre.z);
	dMassAdd(&total, &mass);
}

void CCommonShadow::PlaceBox(const QMatrix4& fromWorld) {
	dxGeom* transform = GetContact(m_pEntity)->m_pGeom;
	SetGeomPose(dGeomTransformGetGeom(transform), MatrixMultiply(GetBoxPlace(*m_pEntity), fromWorld));
	ShowGeom(transform, *m_pEntity);
}

void CCommonShadow::BuildGroup(CCommonShadow* const* members, i32 count) {
	m_dwBuild = ROOT;
	MakeBody();
	m_pSpace = dSimpleSpaceCreate(GetRoomSpace(*m_pEntity));
	dSpaceSetCleanup(m_pSpace, 1);
	dGeomSetData(m_pSpace, m_pEntity->GetPhysicObject());
	PhysicSetGeomCollideBits(m_pSpace, m_pEntity, ECLB_GEOM_STATIC);
	dBodySetActiveGeom(m_pBody, m_pSpace, 0);

	dMass mass;
	dMassSetZero(&mass);
	AddBox(m_pSpace, mass);
	for (i32 i = 0; i < count; i++) {
		members[i]->m_dwBuild = MEMBER;
		members[i]->AddBox(m_pSpace, mass);
	}
	const QVec3 centre = {mass.c[0], mass.c[1], mass.c[2]};
	QMatrix4 place = GetPlace(*m_pEntity);
	MatrixSetTranslation(place, ToGame(centre));
	QMatrix4 fromWorld = place;
	MatrixInverse(fromWorld);
	m_mOffset = place;
	QMatrix4 own = GetPlace(*m_pEntity);
	MatrixInverse(own);
	m_mOffset = MatrixMultiply(place, own); // the body's place as the entity sees it

	PlaceBox(fromWorld);
	for (i32 i = 0; i < count; i++) {
		members[i]->PlaceBox(fromWorld);
	}
	SetBodyPose(m_pBody, place);
	for (dxGeom* geom = m_pSpace->first; geom; geom = geom->next) {
		dGeomSetBody(geom, m_pBody);
	}
	dGeomUpdateCollideMask(m_pSpace);
	// The inertia was summed up in the world, and the body wants it in its own frame.
	dMassTranslate(&mass, -centre.x, -centre.y, -centre.z);
	dMatrix3 back;
	RotationToPhysic(Matrix3FromMatrix4(fromWorld), back);
	dMassRotate(&mass, back);
	dBodySetMass(m_pBody, &mass);
	MakeJoint();
}

// --- Tuning

void CCommonShadow::SetTemplate(const char* name) {
	CFollowingShadow::SetTemplate(name);
	if (m_pEntity && m_pJoint) {
		ApplyTemplate();
	}
}

void CCommonShadow::ApplyTemplate() {
	if (!(m_dwBuild & OWNS_BODY)) {
		return;
	}
	const auto limit = [](f32 force) { return force < 0 ? 1e30f : force; };
	dJointSetMotionParam(m_pJoint, dParamERP, m_Template.angularerp);
	dJointSetMotionParam(m_pJoint, dParamCFM, m_Template.angularcfm);
	dJointSetMotionParam(m_pJoint, dParamFMax, limit(m_Template.angularfmax));
	dJointSetCommonParam(m_pJoint, dParamERP, m_Template.linearerp);
	dJointSetCommonParam(m_pJoint, dParamCFM, m_Template.linearcfm);
	dJointSetCommonParam(m_pJoint, dParamFMax, limit(m_Template.linearfmax));
	if (m_dwBuild == SINGLE) {
		SetSingleMass();
	}
}

// --- The frame

// Whether there is anybody, or any loose thing.
static bool WakeNeighbours(const f32* aabb) {
	static constexpr QVec3 REACH = {100, 100, 100};
	const BBox box = {ToGame({aabb[0], aabb[1], aabb[2]}) - REACH, ToGame({aabb[4], aabb[5], aabb[6]}) + REACH};
	return g_pEM->PostEventInBox(box, ET_ODEPHYSIC | ET_MONSTER, NewEvent(ET_EnablePhysic), EF_HIDDEN);
}

// A script can put it elsewhere, or start another animation, which begins metres away. Dragged there, the body would sweep along
// whoever stands between, and throw who lands on it out of the level.
static bool IsJump(const QVec3& way) {
	static constexpr f32 FASTEST = 30, SHORTEST_FRAME = 0.016f; // metres a second
	return VectorLength(way) > FASTEST * std::max(g_pSysTimer->df, SHORTEST_FRAME);
}

// Soldiers walk through a leaf that closes: it would throw them aside. It arrives later than the door that players see.
static bool IsLeafPassable(CDoorEx& door, const dxBody& leaf) {
	static constexpr f32 ARRIVED = 0.2f; // metres a second
	static constexpr u32 NEXT_LOOK = 500;
	if (door.m_dwDoorFlags & (DXF_OPENED | DXF_OPENING)) {
		return door.m_dwDoorFlags & DXF_OPENED;
	}
	const bool isComing = VectorLength(VectorToGame(leaf.lvel)) > ARRIVED;
	if (isComing) {
		door.FollowWithGeom(NEXT_LOOK);
	}
	return isComing;
}

void CCommonShadow::Update(CEntity* entity, CPhysicGeom* contact) {
	if (m_pEntity && m_dwBuild == NOTHING) {
		BuildSingle(); // the entity has come after the level's beginning
	}
	dxGeom* geom = contact->m_pGeom;
	if (geom) {
		ShowGeom(geom, *entity);
	}
	if (!geom || !m_pJoint || !(m_dwBuild & OWNS_BODY)) {
		return;
	}
	if (game_physic_shadow_update) {
		SetTemplate(m_sTemplateName.text);
	}
	const QMatrix4 target = m_dwBuild == SINGLE ? GetBoxPlace(*entity) : MatrixMultiply(m_mOffset, GetPlace(*entity));
	if (WakeNeighbours(dGeomGetAABBPtr(m_dwBuild == SINGLE ? geom : m_pSpace))) {
		// If it stopped as soon as nobody sees it, it would catch up by leaps later, and throw off what lies on it.
		g_pEM->WakeEntity(entity, 100);
	}
	const QVec3 position = ToPhysic(MatrixGetTranslation(target));
	// The body itself may be far from its goal, held up by what is in its way.
	const dReal* before = static_cast<dxJointMotion*>(m_pJoint)->target_pos;
	if (IsJump(position - QVec3{before[0], before[1], before[2]})) {
		SetBodyPose(m_pBody, target);
		dBodySetLinearVel(m_pBody, 0, 0, 0);
	}
	const dVector4 offset = {position.x, position.y, position.z, 0};
	dMatrix3 R;
	dQuaternion q;
	RotationToPhysic(Matrix3FromMatrix4(target), R);
	dQfromR(q, R);
	dJointSetFixedOffset(m_pJoint, offset);
	dJointSetFixedQuaternionRel(m_pJoint, q);
	dJointMotionSetSteps(m_pJoint, g_pPhysicThread->GetFrameSteps());
	dBodyEnable(m_pBody);
	if (entity->m_dwType == ET_DOOREX) {
		const bool isPassable = IsLeafPassable(*static_cast<CDoorEx*>(entity), *m_pBody);
		dGeomSetCategoryBits(geom, isPassable ? ECLB_GEOM_OPENDOOR : ECLB_GEOM_STATIC);
		dGeomUpdateCollideMask(geom);
	}
}

// --- The end

// The members that share the root's body lose their boxes.
void CCommonShadow::ReleaseMembers() {
	for (dxGeom* geom = m_pSpace->first; geom; geom = geom->next) {
		CEntity* member = PhysicUserDataGetEntity(static_cast<CPhysicBase*>(dGeomGetData(geom)));
		CPhysicGeom* contact = member ? GetContact(member) : nullptr;
		if (contact && contact->m_pGeom == geom) {
			contact->m_pGeom = nullptr;
		}
	}
}

void CCommonShadow::DestroyPhysic() {
	if (!m_pEntity) {
		return;
	}
	CPhysicGeom* contact = GetContact(m_pEntity);
	if (m_pJoint) {
		dJointDestroy(m_pJoint);
	}
	if (m_pBody) {
		dBodyDestroy(m_pBody);
	}
	if (m_pSpace) {
		ReleaseMembers();
		dGeomDestroy(m_pSpace);
	} else if (contact && contact->m_pGeom) {
		dGeomDestroy(contact->m_pGeom); // a member's box leaves the group
	}
	if (contact) {
		contact->m_pGeom = nullptr;
	}
	m_pEntity = nullptr;
	m_pBody = nullptr;
	m_pJoint = nullptr;
	m_pSpace = nullptr;
	m_dwBuild = NOTHING;
}

// --- Debug drawing

void CCommonShadow::DebugDraw() {
	static constexpr u32 SINGLE_AWAKE = 0x88888888, SINGLE_ASLEEP = 0xFFFF0000;
	static constexpr u32 GROUP_AWAKE = 0xFF55FFFF, ROOT_ASLEEP = 0xFF00FF00, MEMBER_ASLEEP = 0xFF0000FF, FAINT = 0x50000000;
	dxGeom* geom = m_pEntity ? GetContact(m_pEntity)->m_pGeom : nullptr;
	dxBody* body = geom ? dGeomGetBody(geom) : nullptr;
	if (!body) {
		return;
	}
	const bool isAwake = dBodyIsEnabled(body);
	u32 colour = m_dwBuild == SINGLE ? (isAwake ? SINGLE_AWAKE : SINGLE_ASLEEP)
	             : isAwake           ? GROUP_AWAKE
	             : m_dwBuild == ROOT ? ROOT_ASLEEP
	                                 : MEMBER_ASLEEP;
	if (!dGeomIsEnabled(geom)) {
		colour = (colour & 0xFFFFFF) | FAINT;
	}
	QMatrix4 place = Matrix4FromMatrix3(RotationToGame(dBodyGetRotation(body)));
	MatrixSetTranslation(place, ToGame(VectorToGame(dBodyGetPosition(body))));
	if (geom->type == dGeomTransformClass) {
		const dxGeom* box = dGeomTransformGetGeom(geom);
		QMatrix4 inner = Matrix4FromMatrix3(RotationToGame(box->R));
		MatrixSetTranslation(inner, ToGame(VectorToGame(box->pos)));
		place = MatrixMultiply(inner, place);
	}
	const QVec3 half = ToGame(GetSize(*m_pEntity)) * 0.5f;
	DrawBoxEdges({-half, half}, place, colour);
}

// --- Saving

void CCommonShadow::Archive(CMedia& media) {
	media.Mark("CCommonShadow");
	CPhysicShadow::Archive(media);
	g_pEM->ArchiveEntityPtr(m_pEntity, media);
	ArchiveTemplate(media);
	i32 build = i32(m_dwBuild);
	media.Archive(build);
	m_dwBuild = u32(build);
	PhysicArchiveSpacePtr(m_pSpace, media);
	media.ArchiveMatrix4x4(m_mOffset);
	if (media.saving) {
		return;
	}
	const bool ownsBody = m_pBody && m_pJoint && dJointGetType(m_pJoint) == dJointTypeMotion;
	media.Require(m_dwBuild <= ROOT && (!(m_dwBuild & OWNS_BODY) || ownsBody) && (m_dwBuild != ROOT || m_pSpace), "shadow of a door");
	// Whether it lifts comes from the surfaces file.
	CommonShadowValues named;
	if (g_pPhysicThread && g_pPhysicThread->m_pSurfaces) {
		g_pPhysicThread->m_pSurfaces->FindCommonShadowTemplate(m_sTemplateName.text, named);
	}
	m_Template.lift = named.lift;
}
