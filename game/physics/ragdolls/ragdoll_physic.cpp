// A ragdoll from its making to its end, questions about its limbs, and the effects of hits and events. In its other files,
// _load makes it from a description, _release lets it fall, _update is its frame, _pose is how others see it, and _archive
// saves it.
#include "game/physics/ragdolls/ragdoll_physic.h"

#include <strings.h>

#include <algorithm>
#include <cctype>
#include <cstring>

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "engine/model.h"
#include "game/core/game_clock.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/tokenizer.h"
#include "game/core/units.h"
#include "game/creatures/hit_zones.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/objects/base/physic_link_pool.h"
#include "game/physics/objects/physic_build.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_ids.h"
#include "game/physics/world/physic_rotation.h"
#include "game/physics/world/stepper.h"

using namespace physics;

constexpr EventTable<CRagdollPhysic> CRagdollPhysic::s_Events = {
	{ET_LoadPhysicFile, &CRagdollPhysic::EH_LoadPhysicFile},
	{ET_PushPhysics, &CRagdollPhysic::EH_PushPhysics},
	{ET_RoomEnabled, &CRagdollPhysic::EH_RoomEnabled},
	{ET_SetAnim, &CRagdollPhysic::EH_SetAnim},
	{ET_Hide, &CRagdollPhysic::EH_Hide},
	{ET_InflictDamage, &CRagdollPhysic::EH_InflictDamage},
};

// --- Life

CRagdollPhysic::CRagdollPhysic() {
	m_dwType = ET_RAGDOLL;
	m_dwPhysicFlags = (m_dwPhysicFlags & ~EPHF_ENABLED) | EPHF_TOUCHSCANNERS;
	dwFlags |= EF_EXTRA_CLIENT_DATA | EF_TWO_CHANNELS;
	SetPhysicSurface(SURFACE);
}

CRagdollPhysic::~CRagdollPhysic() {
	DeleteLimbs();
	if (m_pSpace) {
		dGeomDestroy(m_pSpace);
	}
	TaggedDelete(m_pszInfoName);
	if (m_pMonster && !(m_dwRagdollFlags & RDF_LINKED)) {
		m_pMonster->PrepareRemoval();
		delete m_pMonster;
	}
	if (m_pImpulses) {
		CPhysicLink::Delete(m_pImpulses, true);
	}
	// A ragdoll that has never been in the world leaves no gap behind.
	if (g_pEM && !(m_dwPhysicFlags & EPHF_HIDDEN)) {
		RescanTriggers();
		if (m_dwRagdollFlags & RDF_REMOVED) {
			WakeAround(*GetWorldBoxCached());
		}
	}
	DeleteObject(m_pHitZones);
}

// A limb without a body of its own looks at another's shapes.
void CRagdollPhysic::DeleteLimbs() {
	for (i32 i = 0; i < m_nLimbs; i++) {
		RagdollLimb& limb = m_pLimbs[i];
		if (limb.pBody) {
			PhysicGeomRecord::DeleteArray(limb.pGeoms, limb.nGeoms);
			dBodyDestroy(limb.pBody);
		}
	}
	TaggedDelete(m_pLimbs);
	m_pLimbs = nullptr;
	m_nLimbs = 0;
	m_pBody = nullptr;
}

void CRagdollPhysic::PrepareDelete() {
	CPhysic::PrepareDelete();
	m_dwRagdollFlags &= ~RDF_REMOVED;
}

void CRagdollPhysic::Destroy() {
	if (m_dwRagdollFlags & RDF_REUSED) {
		Deactivate();
	} else {
		CPhysic::Destroy();
	}
}

void CRagdollPhysic::LeaveRoomSpace() {
	dxSpace* space = m_pSpace ? dGeomGetSpace(m_pSpace) : nullptr;
	if (space) {
		dSpaceRemove(space, m_pSpace);
	}
}

void CRagdollPhysic::Deactivate() {
	if (m_dwPhysicFlags & EPHF_HIDDEN) {
		return;
	}
	ForEachBody([](dxBody* body) {
		dBodyDisable(body);
		dBodyDetach(body);
		if (dxGeom* geom = dBodyGetActiveGeom(body)) {
			dGeomEnable(geom);
		}
	});
	LeaveTriggers();
	UnlinkFromRoom();
	LeaveRoomSpace();
	g_pEM->UnlinkFromRoomLists(this);
	room = -1;
	m_dwState |= ESB_DYING;
	m_dwPhysicFlags = (m_dwPhysicFlags & ~EPHF_ENABLED) | EPHF_HIDDEN;
	dwFlags = (dwFlags & ~(EF_FILTERED | EF_FX_CODE_MASK)) | EF_HIDDEN;
	gm->WriteEventMessage(2, dwNumber, ENTITY_FX_CODE_ENDED, -1, 0);
	gm->Multicast(2, &origin);
	g_pEM->SleepEntity(this);
}

void CRagdollPhysic::ReleaseLink(i32 fromRoom) {
	if (fromRoom >= 0) {
		LeaveRoomSpace();
	}
	m_pMonster = nullptr;
}

void CRagdollPhysic::ClearLink(const CMonster* creature) {
	if (m_pMonster == creature) {
		m_pMonster = nullptr;
	}
	m_LinkedEntity = {};
}

// A dead creature has given its place, and with it its reference, to the ragdoll.
CEntity* CRagdollPhysic::GetTableEntity() {
	CEntity* owner = m_LinkedEntity.Get();
	return owner ? owner : this;
}

void CRagdollPhysic::OnRoomChange(i32 oldRoom, i32 newRoom) {
	PhysicChangeRoom(*this, oldRoom, newRoom);
}

// --- Bodies

dxGeom* CRagdollPhysic::GetGeom() {
	return m_pSpace;
}

bool CRagdollPhysic::SelectBody(i32 limb) {
	if (limb < 0 || limb >= m_nLimbs) {
		return false;
	}
	m_pBody = m_pLimbs[limb].pBody;
	return true;
}

bool CRagdollPhysic::EnablePhysic() {
	bool awake = false;
	ForEachBody([&awake](dxBody* body) { awake |= dBodyEnable(body) != 0; });
	if (awake && !(m_dwPhysicFlags & EPHF_ENABLED)) {
		m_dwFirstContact = m_dwLastContact = NEVER;
		m_dwPhysicFlags |= EPHF_ENABLED;
	}
	return awake;
}

void CRagdollPhysic::DisablePhysic() {
	ForEachBody(dBodyDisable);
	if (m_dwPhysicFlags & EPHF_ENABLED) {
		if (m_dwPhysicFlags & EPHF_HIDEONSLEEP) {
			Hide(true);
		}
		m_dwPhysicFlags &= ~EPHF_ENABLED;
	}
}

bool CRagdollPhysic::IsEnabled() {
	bool awake = false;
	ForEachBody([&awake](const dxBody* body) { awake |= dBodyIsEnabled(body); });
	return awake;
}

void CRagdollPhysic::Hide(bool markFake) {
	if (markFake) {
		m_dwPhysicFlags |= EPHF_FAKE;
	}
	ForEachBody(dBodyFreeze);
}

bool CRagdollPhysic::Unhide() {
	ForEachBody(dBodyUnfreeze);
	return CPhysic::Unhide();
}

// The limb and everything attached to it don't collide until they are free. Otherwise the arm of a man who falls in a
// doorway would be torn out of the wall.
void CRagdollPhysic::TempDisable(dxGeom* geom) {
	i32 root, shape;
	if (!g_pPhysicThread || !FindLimbOfGeom(geom, root, shape)) {
		return;
	}
	dxWorld* world = g_pPhysicThread->m_pWorld;
	const RagdollLimb& limb = m_pLimbs[root];
	for (i32 i = 0; i < limb.nGeoms; i++) {
		if (!dGeomIsTempDisabled(limb.pGeoms[i].geom)) {
			dGeomSetTempDisabled(limb.pGeoms[i].geom, world, nullptr);
		}
	}
	// Each limb further down waits for the nearest one above it that has a shape. The parents have no rings (CheckParents).
	for (i32 i = 0; i < m_nLimbs; i++) {
		dxGeom* partner = nullptr;
		i32 above = m_pLimbs[i].nParent;
		for (; above != -1; above = m_pLimbs[above].nParent) {
			if (!partner && m_pLimbs[above].nGeoms > 0) {
				partner = m_pLimbs[above].pGeoms->geom;
			}
			if (above == root) {
				break;
			}
		}
		for (i32 k = 0; above != -1 && k < m_pLimbs[i].nGeoms; k++) {
			// A bone that its own limb carries has that one's shape.
			if (m_pLimbs[i].pGeoms[k].geom != partner) {
				dGeomSetTempDisabled(m_pLimbs[i].pGeoms[k].geom, world, partner);
			}
		}
	}
}

// --- Limbs

dxBody* CRagdollPhysic::FindLimb(i32 bone) const {
	for (i32 i = 0; m_pModel && i < m_nLimbs; i++) {
		if (m_pLimbs[i].nBone == bone) {
			return m_pLimbs[i].GetBody();
		}
	}
	return nullptr;
}

void CRagdollPhysic::GetLimbPosition(QVec3& out) const {
	dxBody* head = GetLimbBone(m_nHeadLimb);
	out = head ? ToGame(VectorToGame(dBodyGetPosition(head))) : origin;
}

bool CRagdollPhysic::FindLimbOfGeom(const dxGeom* geom, i32& limb, i32& shape) const {
	for (limb = 0; geom && limb < m_nLimbs; limb++) {
		for (shape = 0; shape < m_pLimbs[limb].nGeoms; shape++) {
			const PhysicGeomRecord& record = m_pLimbs[limb].pGeoms[shape];
			if (record.geom == geom && (!m_pLimbs[limb].pBody || !record.attachment)) {
				return true;
			}
		}
	}
	return false;
}

const PhysicGeomRecord* CRagdollPhysic::FindShapeByName(const char* name, i32* limb) const {
	for (i32 i = 0; i < m_nLimbs; i++) {
		for (i32 k = 0; m_pLimbs[i].pBody && k < m_pLimbs[i].nGeoms; k++) {
			const PhysicGeomRecord& shape = m_pLimbs[i].pGeoms[k];
			if (shape.attachment && !std::strcmp(shape.attachment, name)) {
				*limb = i;
				return &shape;
			}
		}
	}
	return nullptr;
}

dxBody* CRagdollPhysic::GetBodyByName(const char* name) {
	if (!name || !*name) {
		return m_pBody;
	}
	for (i32 i = 0; m_pModel && i < m_nLimbs; i++) {
		const char* bone = m_pModel->GetTagName(m_pLimbs[i].nBone);
		if (bone && strcasestr(bone, name)) {
			return m_pLimbs[i].GetBody();
		}
	}
	return nullptr;
}

dxBody* CRagdollPhysic::GetBodyById(i32 geom) {
	i32 limb, shape;
	return FindLimbOfGeom(PhysicFindGeom(m_pSpace, geom), limb, shape) ? m_pLimbs[limb].GetBody() : nullptr;
}

// --- Hits and pushes

bool CRagdollPhysic::ApplyHit(i32 flags, i32 frame, f32 depth, CPhysicBase* other, const f32 position[4], const f32 normal[4], i32 surface1,
                              i32 surface2, dxBody* otherBody) {
	// A man isn't hurt by his own limbs.
	if (m_pMonster && !(m_pMonster->m_dwState & ESB_DYING) && other != this) {
		m_pMonster->m_Contact.ApplyHit(flags, frame, depth, other, position, normal, surface1, surface2, otherBody);
	}
	return CPhysic::ApplyHit(flags, frame, depth, other, position, normal, surface1, surface2, otherBody);
}

// Whoever dies beside barrels that explode would fly 70 metres high, or out of the level.
f32 CRagdollPhysic::LimitPush(f32 force) const {
	static constexpr f32 FASTEST = 8; // metres a second
	if (!g_pPhysicThread) {
		return force;
	}
	const f32 step = 1 / f32(g_pPhysicThread->m_nUpdatesPerSecond);
	f32 left = 0;
	QVec3 momentum; // with that of earlier pushes
	ForEachBody([&](dxBody* body) {
		const f32 mass = dBodyGetMassValue(body);
		left += FASTEST * mass;
		momentum += VectorToGame(dBodyGetLinearVel(body)) * mass + VectorToGame(dBodyGetForce(body)) * step;
	});
	return std::min(force, std::max(left - VectorLength(momentum), 0.0f) / step);
}

void CRagdollPhysic::PushLimbsFrom(const QVec3& point, f32 strength) {
	const f32 share = m_nLimbs > 0 ? LimitPush(strength * game_physic_ragdoll_pushfactor.Float()) / f32(m_nLimbs) : 0;
	const QVec3 source = ToPhysic(point);
	ForEachBody([&](dxBody* body) {
		const QVec3 force = Normalized(VectorToGame(dBodyGetPosition(body)) - source) * share;
		dBodyAddForce(body, force.x, force.y, force.z);
	});
}

void CRagdollPhysic::EH_PushPhysics(CEvent* event) {
	enum PushMode : i32 { CHOOSE_BODY = 3 };
	enum BloodFlags : i32 { PLAIN = 0x1, FROM_ATTACKER = 0x8, THIRD = 0x20 };
	const CVarsContainer& args = event->args;
	dxBody* struck = args.count > 4 && args.GetInt(4) ? GetBodyById(args.GetInt(4)) : nullptr;
	if (game_physic_push_mode.Int() == CHOOSE_BODY) {
		if (g_pPhysicThread) {
			g_pPhysicThread->m_pWatchedBody = struck ? struck : m_pBody;
		}
		return;
	}
	if (!g_pPhysicThread || g_pPhysicThread->m_nPendingSteps == 0 || (m_dwPhysicFlags & (EPHF_HIDDEN | EPHF_FAKE))) {
		return;
	}
	const f32 strength = args.GetFloat(1);
	const QVec3 hit = args.GetVector(2), source = args.GetVector(3);
	if (!struck) {
		if (EnablePhysic()) {
			PushLimbsFrom(source, strength);
		}
		return;
	}
	const QVec3 direction = Normalized(hit - source);
	if (EnablePhysic()) {
		const QVec3 force = direction * strength, at = ToPhysic(hit);
		dBodyAddForceAtPos(struck, force.x, force.y, force.z, at.x, at.y, at.z);
	}
	const i32 blood = args.count > 5 ? args.GetInt(5) : 0;
	if (blood & PLAIN) {
		Bleed(direction, hit, 1, NO_ENTITY);
	} else if (blood & FROM_ATTACKER) {
		Bleed(direction, hit, 2, args.GetInt(0));
	} else if (blood & THIRD) {
		Bleed(direction, hit, 3, NO_ENTITY);
	}
}

void CRagdollPhysic::EH_InflictDamage(CEvent* event) {
	const THitZone* zone = m_pHitZones ? m_pHitZones->ResolveHit(event) : nullptr;
	if (!zone || !zone->Shelters(event->args.GetInt(3) & ~MODF_MASK)) {
		CPhysic::EH_InflictDamage(event);
	}
}

// --- Other events

void CRagdollPhysic::EH_LoadPhysicFile(CEvent* event) {
	if (event->args.count < 2) {
		gm->Error(1, "Incorrect arguments count in Physic setting 'LoadPhysicFile'");
	} else if (m_dwPhysicFlags & EPHF_SCRIPTCREATED) {
		LoadRagdollInfo(event->args.GetString(1), false, true, nullptr);
	}
}

// Players see the room for the first time.
void CRagdollPhysic::EH_RoomEnabled(CEvent* event) {
	m_fSendAllUntil = f32(GetGameMoment()) + 1;
}

void CRagdollPhysic::EH_SetAnim(CEvent* event) {
	if (m_pModel) {
		UpdateAnimStates(true);
		SetAnim(event->args.GetString(0), 0);
	}
}

void CRagdollPhysic::EH_Hide(CEvent* event) {
	CPhysic::EH_Hide(event);
	m_dwSendMask = RSM_ANGLES;
	if (event->args.GetInt(1) == 0) {
		Send(NewEvent(ET_EnablePhysic));
	}
}

// --- Splinters

CRagdollPhysic* CRagdollPhysic::GetNextRagdoll() const {
	CEntity* next = m_NextRagdoll.Get();
	return next && next->m_dwType == ET_RAGDOLL && next != this ? static_cast<CRagdollPhysic*>(next) : nullptr;
}

CRagdollPhysic* CRagdollPhysic::AppendToChain(i32 depth) {
	static constexpr i32 DEEPEST = 8;
	CRagdollPhysic* last = this;
	for (; CRagdollPhysic* next = last->GetNextRagdoll(); depth++) {
		if (depth > DEEPEST) {
			return nullptr;
		}
		last = next;
	}
	CEntity* piece = depth > DEEPEST ? nullptr : g_pEM->Create(ET_RAGDOLL);
	if (piece) {
		last->m_NextRagdoll = piece->GetRef();
	}
	return static_cast<CRagdollPhysic*>(piece);
}

// It takes no part in anything while its creature lives.
void CRagdollPhysic::LoadModel(const char* model) {
	m_dwPhysicFlags |= EPHF_HIDDEN;
	dwFlags |= EF_NOT_SOLID;
	const auto turn = [] { return RandomShare() * 359.999f; };
	angles = {turn(), turn(), turn()};
	MarkFromMap();
	const std::string text = "model '" + std::string(model) + "'";
	CScript settings(text);
	CPhysic::ReadPropertiesFromScript(&settings, nullptr);
}

void CRagdollPhysic::RemoveChain() {
	CRagdollPhysic* piece = this;
	while (piece) {
		CRagdollPhysic* next = piece->GetNextRagdoll();
		piece->CEntity::Delete();
		piece->m_NextRagdoll = {};
		piece = next;
	}
}
