// How a ragdoll is let go: it takes the creature's place and looks, its limbs go where the skeleton has its bones, the
// joints' limits give way to that pose, and the pushes of the creature's last moment take effect.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/quaternion.h"
#include "engine/model.h"
#include "engine/skip_bits.h"
#include "engine/world.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/level_trace.h"
#include "game/core/text/tokenizer.h"
#include "game/core/units.h"
#include "game/creatures/hit_zones.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/library/joints/joint_amotor.h"
#include "game/physics/library/joints/joint_hinge.h"
#include "game/physics/library/joints/joint_universal.h"
#include "game/physics/objects/physic_build.h"
#include "game/physics/ragdolls/ragdoll_impulse.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/systems/physic_system_parts.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_ids.h"
#include "game/physics/world/physic_rotation.h"
#include "game/physics/world/stepper.h"

using namespace physics;

// The place of each limb's bone in the skeleton. Only valid while a ragdoll is being placed.
static QMatrix4 s_Bones[CRagdollPhysic::MOST_LIMBS];

// --- What the ragdoll takes over from its creature

void CRagdollPhysic::TakeChannels(const CMonster& creature) {
	const i32 count = creature.dwFlags & EF_TWO_CHANNELS ? 2 : 1;
	for (i32 i = 0; i < count; i++) {
		channels[i] = creature.channels[i];
		m_PushedChannels[i] = creature.m_PushedChannels[i];
	}
}

void CRagdollPhysic::TakeAppearance(CMonster& creature) {
	m_dwState = (m_dwState & ~ESB_NO_BLOOD) | (creature.m_dwState & ESB_NO_BLOOD);
	m_dwFirstContact = m_dwLastContact = NEVER;
	if (nModel != creature.nModel) {
		ReleaseModel();
		nModel = creature.nModel;
		m_pModel = gm->pWorld->GetModel(nModel);
	}
	dwRenderFlags = creature.dwRenderFlags;
	localBox = creature.localBox;
	TakeChannels(creature);
	// The head and chest look where they looked.
	ClaimModel();
	if (m_pModel && creature.nBoneController[0] >= 0) {
		QEuler look;
		creature.GetOrientationAngles(look);
		const QQuaternion q = AnglesToQuaternion(look);
		const f32 turn[4] = {q.x, q.y, q.z, q.w};
		m_pModel->SetBoneController(creature.nBoneController[0], turn);
	}
	PutAt(creature.origin, creature.angles, localBox);
	m_vProbePoint = creature.m_vProbePoint;
	m_dwState &= ~ESB_ROOM_NOT_TRACKED;
}

void CRagdollPhysic::TakeBelongings() {
	m_pMonster->PassAttachmentsToRagdoll(this);
	std::swap(m_pHitZones, m_pMonster->m_pHitZones);
	if (m_pHitZones) {
		m_pHitZones->m_pOwner = this;
	}
}

void CRagdollPhysic::CatchFireFrom(CMonster& creature) {
	if (!creature.IsOnFire()) {
		return;
	}
	Post(MakeEvent(ET_Flame, game_flame_ragdoll_time.Int(), 1));
}

void CRagdollPhysic::PlayDefault() {
	UpdateAnimStates(true);
	if (m_pModel) {
		SetAnim("default", 0);
		SetAnim("default", 1);
	}
}

void CRagdollPhysic::EndRelease() {
	m_dwSendMask = RSM_BONES | RSM_ANGLES;
	dwFlags |= EF_TELEPORTED;
	nLoopSound = -1;
}

static void DestroyShadow(CMonster& creature) {
	if (creature.m_pShadow) {
		creature.m_pShadow->DestroyPhysic();
	}
}

// The body begins at rest, but on the platform that carried him.
static QVec3 GetRideSpeed(const CMonster& creature) {
	return creature.m_pShadow ? creature.m_pShadow->m_vLiftSpeed : QVec3{};
}

// --- The three releases

void CRagdollPhysic::CreateFromActor(CMonster* creature, bool dying, bool reuse) {
	if (reuse) {
		LeaveRoomSpace();
	} else {
		m_dwPhysicFlags &= ~EPHF_HIDDEN;
	}
	const bool isPlain = g_pPhysicThread && g_pPhysicThread->m_pSurfaces &&
	                     g_pPhysicThread->m_pSurfaces->GetSurfaceEffect(creature->m_nSurface >> 8) == SURFACE_MONSTER;
	if (!isPlain) {
		SetPhysicSurface(creature->m_nSurface);
	}
	dwNumber = dwSelfNumber = creature->dwNumber;
	nClient = creature->nClient;
	TakeAppearance(*creature);
	m_pMonster = creature;
	m_dwRagdollFlags = dying ? m_dwRagdollFlags & ~(RDF_LINKED | RDF_BLOOD_POOL) : m_dwRagdollFlags | RDF_LINKED | RDF_BLOOD_POOL;
	if (!reuse) {
		room = creature->room;
		LinkToRoom();
	}
	if (dying) {
		m_dwPhysicFlags &= ~EPHF_NOROOMCHECK;
		m_dwState &= ~ESB_NO_RELINK;
		g_pEM->LinkToRooms(this);
		g_pEM->AddEntityToLists(this, RLB_RAGDOLL);
		m_dwRagdollFlags |= RDF_CANDIDATE;
		TouchTriggersStatic();
	} else {
		m_dwPhysicFlags |= EPHF_NOROOMCHECK;
		m_dwState |= ESB_NO_RELINK;
	}
	const BBox standing = *creature->GetWorldBoxCached(); // a dead one moves to its body
	PoseFromSkeleton(GetRideSpeed(*creature));
	ApplyImpulses(standing);
	if (dying) {
		DestroyShadow(*creature);
	}
	if (CRagdollPhysic* chain = GetNextRagdoll()) {
		chain->RemoveChain();
		m_NextRagdoll = {};
	}
	CatchFireFrom(*creature);
	EndRelease();
	if (dying) {
		m_dwState &= ~ESB_CHANNELS_PUSHED;
		PlayDefault();
		g_pEM->WakeEntity(this, 1000);
	}
	m_dwRagdollFlags &= ~RDF_REUSED;
}

void CRagdollPhysic::CreateForPlayer(CMonster* player) {
	dwFlags &= ~EF_HIDDEN;
	m_dwPhysicFlags &= ~(EPHF_HIDDEN | EPHF_NOROOMCHECK);
	m_dwState &= ~(ESB_NO_RELINK | ESB_DYING);
	dwSelfNumber = dwNumber;
	TakeAppearance(*player);
	m_pMonster = g_gamemode ? player : nullptr;
	m_dwRagdollFlags &= ~(RDF_LINKED | RDF_BLOOD_POOL);
	room = player->room;
	LinkToRoom();
	g_pEM->LinkToRooms(this);
	g_pEM->AddEntityToLists(this, RLB_RAGDOLL);
	TouchTriggersStatic();
	PoseFromSkeleton(GetRideSpeed(*player));
	ApplyImpulses(*player->GetWorldBoxCached());
	CatchFireFrom(*player);
	EndRelease();
	PlayDefault();
	m_dwRagdollFlags |= RDF_REUSED;
	dwFlags |= EF_FILTERED;
	g_pEM->WakeEntity(this, 1000);
}

void CRagdollPhysic::CreateForMonster() {
	CMonster& creature = *m_pMonster;
	m_dwState &= ~ESB_NO_RELINK;
	m_dwPhysicFlags &= ~EPHF_NOROOMCHECK;
	m_dwFirstContact = m_dwLastContact = NEVER;
	const bool isRising = creature.m_nRagdollBlend != 0 && creature.m_fRagdollBlend >= 0;
	DestroyShadow(creature);
	g_pEM->AddEntityToLists(this, RLB_RAGDOLL);
	m_dwRagdollFlags |= RDF_CANDIDATE;
	TouchTriggersStatic();
	room = creature.room;
	TakeChannels(creature);

	// The present pose of the skeleton: half way up, or like the limbs.
	if (m_pModel) {
		channels[0].poseMode = isRising ? 3 : 2;
		channels[0].origin = origin;
		m_dwState &= ~ESB_CHANNELS_PUSHED;
		UpdateAnimStates(false);
		TurnBones(*m_pModel);
		m_pModel->SetTransform(&creature.origin, &creature.angles);
		m_pModel->Update(false);
		ReadModelBones();
	}
	m_dwRagdollFlags &= ~(RDF_LINKED | RDF_BLOOD_POOL);
	TakeBelongings();
	if (isRising) {
		PutAt(creature.origin, creature.angles, localBox);
		m_dwState |= ESB_ROOM_NOT_TRACKED;
		PlaceLimbs({});
	}
	if (m_pModel) {
		SetAnim("default", 0);
		SetAnim("default", 1);
	}
	channels[0].poseMode = 1;
	if (isRising) {
		LeaveRoomSpace();
		Activate();
	} else {
		EnablePhysic();
	}
	EndRelease();
	g_pEM->WakeEntity(this, 1000);
}

// --- Splinters

// They begin around the point, each towards a corner of its own. A blast that waits on all of them would throw these light
// pieces out of the level.
void CRagdollPhysic::ReleaseChain(const QVec3& point, CMonster& creature) {
	static constexpr QVec3 CORNERS[] = {{1, 1, 1}, {-1, 1, 1}, {-1, 1, -1}, {1, 1, -1}, {1, -1, 1}, {-1, -1, 1}, {-1, -1, -1}, {1, -1, -1}};
	ClearImpulses();
	i32 i = 0;
	for (CRagdollPhysic *piece = this, *next; piece; piece = next, i++) {
		next = piece->GetNextRagdoll();
		piece->m_NextRagdoll = {};
		if (creature.m_dwType == ET_PLAYER && piece->m_pModel) {
			creature.Post(MakeEvent(ET_Splinter, "", piece->m_pModel->GetName())); // he returns, and has as many the next time
		}
		piece->m_dwState = (piece->m_dwState & ~ESB_NO_BLOOD) | (creature.m_dwState & ESB_NO_BLOOD);
		if (piece->FlyOff(point, CORNERS[i % std::size(CORNERS)], creature)) {
			continue;
		}
		if (g_developer) {
			gm->DPrintf("FAILED START SPLINTER %d (in collision)", piece->dwNumber);
		}
		piece->Destroy();
	}
}

bool CRagdollPhysic::FlyOff(const QVec3& point, const QVec3& corner, CMonster& creature) {
	static constexpr f32 GAP = 10, PUSH = 600;
	const QVec3 half = (localBox.max - localBox.min) * 0.5f + QVec3{GAP, GAP, GAP};
	const QVec3 place = point + QVec3{corner.x * half.x, corner.y * half.y, corner.z * half.z} - BBoxCenter(localBox);
	TraceResult hit = TraceLevel(point, place, 0, localBox);
	room = hit.room >= 0 ? hit.room : creature.room;
	g_pEM->Trace(&hit, this, ET_OBSTACLES, &place, &place, &localBox, 0);
	if (IsTraceHit(hit)) {
		return false;
	}
	m_dwPhysicFlags &= ~EPHF_HIDDEN;
	dwFlags &= ~EF_NOT_SOLID;
	PutAt(place, angles, localBox);
	LinkToRoom();
	g_pEM->LinkToRooms(this);
	g_pEM->AddEntityToLists(this, RLB_RAGDOLL);
	m_dwRagdollFlags |= RDF_CANDIDATE;
	PoseFromSkeleton({});
	PushLimbsFrom(point, PUSH);
	EndRelease();
	m_dwState &= ~ESB_CHANNELS_PUSHED;
	PlayDefault();
	g_pEM->WakeEntity(this, 1000);
	return true;
}

// --- Pose

// Without a creature the pose comes from the ragdoll's own model.
void CRagdollPhysic::ReadBones() {
	std::fill_n(s_Bones, m_nLimbs, PhysicMakeFrame(origin, angles));
	if (CEntity* creature = m_pMonster) {
		for (i32 i = 0; i < m_nLimbs; i++) {
			creature->GetTagMatrix(m_pLimbs[i].nBone, s_Bones[i], false);
		}
	} else if (m_pModel) {
		ClaimModel();
		m_pModel->SetTransform(&origin, &angles);
		m_pModel->Update(false);
		ReadModelBones();
	}
}

void CRagdollPhysic::ReadModelBones() {
	for (i32 i = 0; i < m_nLimbs; i++) {
		m_pModel->GetBoneMatrices(&m_pLimbs[i].nBone, 1, &s_Bones[i]);
	}
}

void CRagdollPhysic::PlaceLimbs(const QVec3& velocity) {
	for (i32 i = 0; i < m_nLimbs; i++) {
		const RagdollLimb& limb = m_pLimbs[i];
		if (!limb.pBody) {
			continue;
		}
		QMatrix4 place = s_Bones[i];
		if (limb.IsSingleCapsule()) {
			const f32* back = limb.pGeoms->localRotation;
			const QMatrix3 toBone = QuaternionToMatrix({-back[0], -back[1], -back[2], back[3]});
			place = MatrixMultiply(Matrix4FromMatrix3(toBone), place);
		}
		PhysicPlaceBody(limb.pBody, ToPhysic(MatrixTransformPoint(place, limb.vOffset)), Matrix3FromMatrix4(place));
		const QVec3 speed = ToPhysic(velocity);
		dBodySetLinearVel(limb.pBody, speed.x, speed.y, speed.z);
		dBodySetAngularVel(limb.pBody, 0, 0, 0);
	}
}

void CRagdollPhysic::PoseFromSkeleton(const QVec3& velocity) {
	ReadBones();
	if (m_pMonster && m_pMonster->m_dwType == ET_PLAYER) {
		m_pMonster = nullptr; // the creature continues without it, and keeps its items
	}
	PlaceLimbs(velocity);
	if (m_pMonster && !(m_dwRagdollFlags & RDF_LINKED)) {
		TakeBelongings();
	}
	Activate();
}

// Creatures bend their limbs farther than the joints allow. So the stops give way, because otherwise the body would fly apart.
void CRagdollPhysic::Activate() {
	static constexpr u32 ALL = 0xFF;
	FreeLimbs();
	for (const PhysicJointListNode* node = m_pLibraryJoints; node; node = node->next) {
		switch (dJointGetType(node->joint)) {
		case dJointTypeAMotor: dJointAMotorRelaxLimits(node->joint, ALL); break;
		case dJointTypeUniversal: dJointUniversalRelaxLimits(node->joint, ALL); break;
		case dJointTypeHinge: dJointHingeRelaxLimits(node->joint, ALL); break;
		default: break;
		}
	}
	if (!m_pSpace) {
		return;
	}
	dGeomComputeAABB(m_pSpace);
	if (!(m_dwPhysicFlags & EPHF_HIDDEN)) {
		// One of many limbs has frozen when it last came to rest.
		m_dwPhysicFlags &= ~EPHF_FAKE;
		ForEachBody(dBodyUnfreeze);
		EnablePhysic();
		PutIntoRoomSpace(m_pSpace);
	}
	SyncFromBodies();
	m_nBonesFrame = -1;
}

// --- Limbs behind a wall

static QVec3 GetCentre(dxBody* body) {
	return ToGame(VectorToGame(dBodyGetPosition(body)));
}

static TraceResult TraceBetween(dxBody* from, dxBody* to) {
	return TraceLevel(GetCentre(from), GetCentre(to), LETS_PHYSICS_PASS);
}

// Whether a solid is between the two limbs, or one of them is inside it. An edge over which the body bends doesn't count: there
// the line between the limbs enters and leaves the solid through sides that meet.
static bool ArePartedBySolid(dxBody* limb, dxBody* other) {
	const TraceResult way = TraceBetween(limb, other);
	if (way.fraction >= 1 && !way.startSolid) {
		return false;
	}
	const TraceResult back = TraceBetween(other, limb);
	return way.startSolid || back.startSolid ? way.startSolid != back.startSolid : Dot(way.normal, back.normal) < -0.5f;
}

static void PutBefore(dxBody* limb, dxBody* other) {
	static constexpr f32 CLEARANCE = 60;
	const TraceResult hit = TraceBetween(other, limb);
	if (hit.startSolid || hit.fraction >= 1) {
		return;
	}
	const QVec3 centre = GetCentre(limb);
	const QVec3 place = ToPhysic(centre + hit.normal * (Dot(hit.end - centre, hit.normal) + CLEARANCE));
	dBodySetPosition(limb, place.x, place.y, place.z);
	dBodySetLinearVel(limb, 0, 0, 0);
}

// The arms of a soldier who stands at a thin wall may reach through it. The body would then hang from them. So they are moved back
// to the side where the heaviest connected part of the body is.
void CRagdollPhysic::FreeLimbs() {
	static constexpr i32 MOST = 64;
	const i32 count = std::min(m_nLimbs, MOST);
	i32 part[MOST]; // by its first limb
	f32 mass[MOST] = {};
	i32 heaviest = 0;
	bool isWhole = true;
	const auto hangsOnOther = [&](i32 limb) { return m_pLimbs[limb].nParent >= 0 && m_pLimbs[limb].nParent < limb; };
	const auto getNeighbour = [&](i32 limb) -> dxBody* {
		return m_pLimbs[limb].pBody && hangsOnOther(limb) ? m_pLimbs[m_pLimbs[limb].nParent].GetBody() : nullptr;
	};
	for (i32 i = 0; i < count; i++) {
		dxBody* neighbour = getNeighbour(i);
		const bool isParted = neighbour && ArePartedBySolid(neighbour, m_pLimbs[i].pBody);
		isWhole = isWhole && !isParted;
		part[i] = hangsOnOther(i) && !isParted ? part[m_pLimbs[i].nParent] : i;
		mass[part[i]] += m_pLimbs[i].pBody ? dBodyGetMassValue(m_pLimbs[i].pBody) : 0;
		if (mass[part[i]] > mass[heaviest]) {
			heaviest = part[i];
		}
	}
	if (isWhole) {
		return;
	}
	// First towards the root, then away from it.
	for (i32 i = count - 1; i > 0; i--) {
		const i32 parent = m_pLimbs[i].nParent;
		if (getNeighbour(i) && part[i] == heaviest && part[parent] != heaviest) {
			PutBefore(getNeighbour(i), m_pLimbs[i].pBody);
			part[parent] = heaviest;
		}
	}
	for (i32 i = 1; i < count; i++) {
		if (getNeighbour(i) && part[i] != heaviest) {
			PutBefore(m_pLimbs[i].pBody, getNeighbour(i));
			part[i] = heaviest;
		}
	}
}

// --- Pushes that wait

void CRagdollPhysic::AddImpulse(const QVec3& start, const QVec3& end, f32 length, f32 strength, bool directed) {
	i32 left = MAX_ENTITIES;
	for (CRagdollPhysic* piece = this; piece && left-- > 0; piece = piece->GetNextRagdoll()) {
		PushImpulse(piece->m_pImpulses, {start, end, length, strength, directed});
	}
}

void CRagdollPhysic::ClearImpulses() {
	i32 left = MAX_ENTITIES;
	for (CRagdollPhysic* piece = this; piece && left-- > 0; piece = piece->GetNextRagdoll()) {
		if (piece->m_pImpulses) {
			CPhysicLink::Delete(piece->m_pImpulses, true);
			piece->m_pImpulses = nullptr;
		}
	}
}

// The body that a line meets, or null.
static dxBody* FindBodyOnLine(CRagdollPhysic& ragdoll, const QVec3& start, const QVec3& end) {
	const BBox point;
	TraceResult result = FreshTraceResult(end);
	TraceRequest request{&result, &start, &end, &point};
	request.sweepBounds = BBoxSweep(start, end, point);
	request.segment = SegmentToCentreExtent(start, end);
	request.isRay = true;
	ragdoll.TraceAgainst(request);
	return IsTraceHit(result) ? ragdoll.GetBodyById(result.part) : nullptr;
}

i32 CRagdollPhysic::ApplyImpulses(const BBox& box) {
	static constexpr f32 HEAD = 0.85f, CHEST = 0.4f; // parts of the height
	i32 count = 0;
	for (CPhysicLink* link = m_pImpulses; link; link = link->next, count++) {
		const RagdollImpulse& impulse = link->As<RagdollImpulse>();
		if (!impulse.directed) {
			PushLimbsFrom(impulse.start, impulse.strength);
			continue;
		}
		const QVec3 direction = Normalized(impulse.end - impulse.start);
		dxBody* body = FindBodyOnLine(*this, impulse.start, impulse.start + direction * impulse.length);
		if (!body) {
			const f32 height = (impulse.end.y - box.min.y) / (box.max.y - box.min.y);
			body = height > HEAD ? GetLimbBone(m_nHeadLimb) : height > CHEST ? GetLimbBone(m_nSpineLimb) : nullptr;
		}
		if (body) {
			const QVec3 force = direction * LimitPush(impulse.strength);
			dBodyAddForce(body, force.x, force.y, force.z);
		}
	}
	if (m_pImpulses) {
		CPhysicLink::Delete(m_pImpulses, true);
		m_pImpulses = nullptr;
	}
	return count;
}

// --- Corpses of the level

void CRagdollPhysic::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	CPhysic::ReadPropertiesFromScript(settings, object);
	m_dwState &= ~ESB_CHANNELS_PUSHED;
	UpdateAnimStates(true);
	if (m_dwPhysicFlags & EPHF_HIDDEN) {
		Send(MakeEvent(ET_Hide, -1, 1));
	}
	if (m_pModel) {
		static constexpr const char* LOOKING[] = {"Bip01_Spine2", "Bip01_Head"};
		for (i32 i = 0; i < 2; i++) {
			SetControllerTag(i, m_pModel->FindTag(LOOKING[i]));
			m_pModel->SetBoneController(nBoneController[i], nullptr);
		}
		TShortString animation;
		animation.Set("default");
		if (settings->FindKeyword("forced_anim", true)) {
			settings->ReadQuoted(animation, '\'');
		}
		SetAnim(animation.text, 0);
		SetAnim(animation.text, 1);
	}
	if (m_nLimbs > 0) {
		const bool isFake = m_dwPhysicFlags & EPHF_FAKE;
		LinkToRoom();
		PoseFromSkeleton({});
		if (isFake) {
			DisablePhysic();
			Hide(true);
		}
		m_dwSendMask = RSM_BONES | RSM_ANGLES;
	}
	InitTagArray();
}
