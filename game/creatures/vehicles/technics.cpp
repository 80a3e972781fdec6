#include "game/creatures/vehicles/technics.h"

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/model.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/core/game_clock.h"
#include "game/core/tagged_memory.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/shadows/technic_shadow.h"
#include "game/physics/systems/physic_system_parts.h"
#include "game/physics/world/physic_ids.h"
#include "game/weapons/weapon.h"

CTechnics::CTechnics() {
	static constexpr u32 SEEN_POINTS = 0x13; // bits of VISIBILITY_POINTS
	m_dwType = ET_TECHNICS;
	dwFlags |= EF_TWO_CHANNELS | EF_NO_MODEL_BOX;
	m_dwMonsterFlags |= MNF_NO_FLAMETHROWER_SCATTER | MNF_BUILT_IN_WEAPON;
	m_nParty = EAP_NEUTRAL;
	m_fVisibilityDistance1 = 50000;
	m_fVisibilityDistance2 = 10000;
	m_vWeaponOffset = {0, 1000, 0};
	m_dwVisibilityPoints = SEEN_POINTS;
	m_pAttackBrain = MakeObject<CAttackBrain>(TAG_LEVEL, this);
	UpdateAbsoluteBounds();
	g_pEM->AddEntityToLists(this, RLB_SHOOTABLE);
}

CTechnics::~CTechnics() {
	DeleteObject(m_pTechnicShadow);
}

CPhysicShadow* CTechnics::GetMover() {
	return m_pTechnicShadow;
}

void CTechnics::TraceAgainst(TraceRequest& request) {
	const bool hasShapes = !m_PhysicFile.IsEmpty();
	if (!m_pTechnicShadow || !DoesTraceMeetBox(request, hasShapes ? m_pTechnicShadow->m_Bounds : *GetWorldBoxCached())) {
		return;
	}
	if (!hasShapes) {
		const QMatrix3 turn = Matrix3FromMatrix4(PhysicMakeFrame(origin, angles));
		MergeTraceResult(request, TracePlacedPart(request, origin, turn.rows, *GetLocalBox()), this);
		return;
	}
	for (i32 i = 0; i < m_pTechnicShadow->m_nGeoms; i++) {
		const TTechnicGeom& part = m_pTechnicShadow->m_pGeoms[i];
		TraceResult hit = TracePlacedPart(request, part.vPosition, part.mRotation, part.LocalBox);
		hit.part = PhysicGeomToId(part.hGeom);
		MergeTraceResult(request, hit, this);
	}
}

// --- Boxes and bounds

static bool IsEmptyBox(const BBox& box) {
	return box.min.x > box.max.x;
}

BBox* CTechnics::GetLocalBox() {
	return m_PhysicFile.IsEmpty() && !IsEmptyBox(m_LocalBox) ? &m_LocalBox : &localBox;
}

BBox* CTechnics::GetWorldBox() {
	const bool isKnown = !IsEmptyBox(m_LocalBox);
	BBox box = isKnown ? m_LocalBox : localBox;
	if (m_pTechnicShadow && !m_PhysicFile.IsEmpty()) {
		box = m_pTechnicShadow->m_Bounds;
	} else {
		BBoxTransform(box, PhysicMakeFrame(origin, angles));
	}
	if (isKnown) {
		localBox = BBoxMoved(box, -origin);
	}
	return TakeWorldBox(box);
}

// Call this when the body or a bone has turned.
void CTechnics::UpdateShape() {
	if (m_pTechnicShadow && !(IsDestroyed() && m_iDestroyedModel != -1)) {
		m_pTechnicShadow->UpdateBones();
	}
	GetWorldBox();
}

void CTechnics::UpdateAbsoluteBounds() {
	m_fLRMaxAbs = m_fLRMax + angles.heading;
	m_fLRMinAbs = m_fLRMin + angles.heading;
	m_fUDMaxAbs = m_fUDMax + angles.elevation;
	m_fUDMinAbs = m_fUDMin + angles.elevation;
}

void CTechnics::SetEuler(const QEuler& euler) {
	angles = euler;
	UpdateAbsoluteBounds();
}

// --- Frame

i32 CTechnics::Update() {
	DropLostDriver();
	m_nContactFrame = 0; // objects that bump into it do no damage
	if (!CMonster::Update()) {
		return 0;
	}
	if (GetGameTime() > m_uLookUntil) {
		LookAhead();
	}
	if (CMonster* driver = GetDriver()) {
		UpdateCrewed(*driver);
	} else {
		UpdateOwn();
	}
	AnimateWeapon();
	AdvanceModel();
	UpdateLocalTimers();
	UpdateBodyTurn();
	EnableTouched();
	if (m_eTechKind == ETK_VEHICLE) {
		UpdateObstruction();
	}
	return 1;
}

// Soldiers plan their ways round a parked vehicle.
void CTechnics::UpdateObstruction() {
	const bool isSolid = !(dwFlags & EF_NOT_COUNTED);
	if (isSolid && IsParked()) {
		OccupyNodes();
		LockLinks();
	} else if (isSolid) {
		FreeWay();
	} else {
		m_LinkLocker.Unlock();
	}
}

void CTechnics::FreeWay() {
	if (!Has(TEF_TOUCHES)) { // otherwise it takes its locks along
		m_LinkLocker.Unlock();
	}
}

bool CTechnics::IsParked() const {
	static constexpr f32 STANDS = 100;
	const CEntity* carrier = m_Link.Get();
	return VectorLength((carrier ? carrier : this)->m_vVelocity) < STANDS;
}

void CTechnics::DropLostDriver() {
	if (m_iDriverEnt.IsEmpty()) {
		return;
	}
	CMonster* driver = GetDriver();
	if (!driver || driver->IsDead() || (driver->m_dwState & ESB_DYING) || !driver->IsPassenger(dwNumber)) {
		Dismount();
	}
}

void CTechnics::LookAhead() {
	static constexpr f32 FAR = 100000;
	m_vLookPoint = origin + AngleForward({angles.elevation + m_fAimPitchOffset, angles.heading + m_fAimYawOffset, angles.roll}) * FAR;
}

// Updates a weapon that nobody is using.
static void Idle(CWeapon* weapon) {
	if (weapon) {
		weapon->OnInput(0, 0);
	}
}

void CTechnics::UpdateOwn() {
	if (!IsDestroyed() && m_pAttackBrain && m_uSide != EAP_NEUTRAL) {
		RunCrew();
		Drive(nullptr);
	} else {
		Idle(GetCurrentWeapon());
	}
	UpdateBoneControllers();
	UpdateFireDirection(); // what it is linked to may have turned it, and players get on from behind
	UpdateShape();
}

void CTechnics::UpdateCrewed(CMonster& driver) {
	if (m_pAttackBrain && driver.m_dwType == ET_ACTOR && !IsDestroyed()) {
		RunCrew();
		Drive(nullptr);
	} else if (driver.m_dwType != ET_PLAYER) {
		Idle(GetCurrentWeapon()); // for a player's gun, a frame without a command would be a released trigger
	}
}

// The barrel kicks repeatedly as long as it fires.
void CTechnics::AnimateWeapon() {
	if (IsDestroyed() || !m_pModel) {
		return;
	}
	CWeapon* weapon = GetCurrentWeapon();
	const bool shoots = weapon && weapon->IsFiring() && !Has(TEF_NO_SHOOT_ANIMATION);
	const char* animation = shoots ? "shoot" : "default";
	if (i32(channels[0].animation) != m_pModel->FindAnimation(animation) || (shoots && channels[0].finished)) {
		SetAnim(animation, 0);
		SetAnim(animation, 1);
	}
}

// --- What a moving vehicle touches

void CTechnics::EnableTouched() {
	static constexpr QVec3 MARGIN = {250, 250, 250};
	static constexpr u32 WOKEN = ET_ODEPHYSIC | ET_ACTOR | ET_PLAYER;
	if (!Has(TEF_TOUCHES) || IsParked()) {
		return;
	}
	const BBox& box = *GetWorldBoxCached();
	g_pEM->PostEventInBox({box.min - MARGIN, box.max + MARGIN}, WOKEN, NewEvent(ET_EnablePhysic), EF_HIDDEN);
}

void CTechnics::LockLinks() {
	static constexpr QVec3 MARGIN = {100, 100, 100};
	m_LinkLocker.Lock(*GetWorldBoxCached(), MARGIN);
}

// It is moved by an entity that it is linked to, or by a driver.
bool CTechnics::Move() {
	if (!Has(TEF_TOUCHES)) {
		return false;
	}
	const BBox box = *GetWorldBoxCached();
	TouchTriggers(IsEmptyBox(m_PreviousBox) ? box : m_PreviousBox, box);
	m_PreviousBox = box;
	LockLinks();
	return true;
}
