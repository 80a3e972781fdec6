// The frame of a physics object: it follows its body one frame late, and once more after that has fallen
// asleep.
#include <utility>

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/text.h"
#include "game/ai/navigation/obstacles/link_locker.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/core/text/tokenizer.h"
#include "game/core/units.h"
#include "game/entities/entity_settings.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/forces/force_field.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/objects/base/physic_extinguisher.h"
#include "game/physics/objects/physic_build.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_ids.h"
#include "game/physics/world/physic_rotation.h"
#include "game/physics/world/stepper.h"

using namespace physics;

static constexpr i32 NO_OBJECTS = 0x1; // bit of game_physic_disable_update
static constexpr u32 FOR_GOOD = 1'000'000'000;

// --- The entity's update

i32 CPhysic::Update() {
	const bool wasHidden = m_dwPhysicFlags & EPHF_HIDDEN;
	m_dwPhysicFlags &= ~EPHF_FIRSTUPDATE;
	if (wasHidden || (game_physic_disable_update.Int() & NO_OBJECTS)) {
		ProcessQueue(g_pEM->GetEntityAt(dwNumber) != this);
		return 0;
	}
	UpdateThrust();
	UpdateBurning();
	const BBox oldBox = *GetWorldBoxCached();
	UpdateCore();
	if (IsRemoved()) {
		return 0;
	}
	if (m_pBody) {
		m_vVelocity = ToGame(VectorToGame(dBodyGetLinearVel(m_pBody)));
	}
	UpdateContactDamage();
	UpdateDetached();
	if (m_dwPhysicFlags & EPHF_ENABLED) {
		g_pEM->WakeEntity(this, 500);
		if (m_dwPhysicFlags & EPHF_TOUCHSCANNERS) {
			TouchTriggers(oldBox, *GetWorldBox());
		}
	}
	if (m_dwState & ESB_DELETED) {
		return 0;
	}
	UpdateNodeLock();
	return 1;
}

void CPhysic::UpdateThrust() {
	PhysicExtinguisher* thruster = m_pExtinguisher;
	if (!thruster || thruster->state != PhysicExtinguisher::THRUSTING) {
		return;
	}
	if (thruster->endTime < GetGameTime()) {
		if (RandomPercent() >= thruster->explodeChance) {
			thruster->state = PhysicExtinguisher::SPENT;
			m_dwPhysicFlags &= ~EPHF_DESTRUCTIBLE;
		} else if (DestroyByDamage()) {
			thruster->state = PhysicExtinguisher::SPENT;
		}
		StopEffect(EFX_STEAM);
		return;
	}
	const QMatrix3 axes = AxesFromAngles(angles);
	thruster->force = RotateVector(thruster->localDirection, axes) * thruster->thrust;
	thruster->point = ToPhysic(RotateVector(thruster->localPoint, axes) + origin);
	g_pEM->WakeEntity(this, 500);
}

void CPhysic::UpdateContactDamage() {
	if (m_pContactDamage && i32(g_pEM->m_nFrameCounter) - m_pContactDamage->frame < 2 && origin.y < m_pContactDamage->height) {
		const f32 damage = 2 * GetHealth();
		if (damage > 0) {
			PostDamage(damage, MOD_CLAMP);
		}
	}
}

// Parts that have broken off a construction are removed after a while, and earlier when there is much to compute.
void CPhysic::UpdateDetached() {
	if (m_dwDetachTime >= GetLocalTime()) {
		return;
	}
	if (m_dwPhysicFlags & EPHF_DESTRUCTIBLE) {
		if (!PostDamage(2 * GetHealth(), MOD_HAZARDOUS_ENVIRONMENT)) {
			return;
		}
	} else {
		const bool isOff = GetGeom() && !dGeomIsEnabled(GetGeom());
		const i32 load = g_pPhysicThread ? g_pPhysicThread->m_nOverloadEstimate : 0;
		if (isOff || RandomBelow(100) < load) {
			Destroy();
		}
	}
	m_dwDetachTime = NEVER;
}

// --- Steps for woken objects as well

void CPhysic::UpdateCore() {
	gm->ProfileBegin("CPhysic::UpdateCore");
	if (m_dwPhysicFlags & EPHF_CONSTRUCTIONPART) {
		PollConstruction();
	}
	SetBits(m_dwState, ESB_CLOCK_HELD, m_pBody && dBodyIsTempDisabled(m_pBody));
	UpdateSleep();
	CEntity::Update();
	if (IsRemoved()) {
		m_dwPhysicFlags2 &= ~EPHF2_INFORCEFIELD;
	} else {
		UpdateForceField();
		const bool pulling = m_fPullEnd > GetGameMoment();
		SetBits(m_dwPhysicFlags2, EPHF2_PULLING, pulling);
		SendImpactEffect();
	}
	gm->ProfileEnd();
}

void CPhysic::UpdateSleep() {
	const TMoment now = GetGameTime();
	const bool awake = IsEnabled();
	const bool wasAwake = m_dwPhysicFlags & EPHF_ENABLED;
	if (!awake) {
		if (wasAwake && (m_dwPhysicFlags & EPHF_HIDEONSLEEP)) {
			Hide(true);
		}
		m_dwPhysicFlags &= ~EPHF_ENABLED;
		m_dwPhysicFlags2 &= ~EPHF2_PUT;
		nLoopSound = -1;
		m_dwSleepTime = {};
		return;
	}
	if (!wasAwake) {
		m_dwFirstContact = m_dwLastContact = NEVER;
		m_dwSleepTime = now + FOR_GOOD;
	}
	if (m_dwSleepTime != TMoment() && m_dwSleepTime < now && PostToSelf(ET_DisablePhysic)) {
		m_dwSleepTime = {};
	}
	m_dwPhysicFlags = (m_dwPhysicFlags & ~EPHF_SLEEPHANDLED) | EPHF_ENABLED;
}

bool CPhysic::NeedsShapeUpdate() {
	const bool isAwake = m_dwPhysicFlags & EPHF_ENABLED;
	const bool isNeeded = isAwake || !(m_dwPhysicFlags & EPHF_SLEEPHANDLED);
	SetBits(m_dwPhysicFlags, EPHF_SLEEPHANDLED, !isAwake);
	return isNeeded;
}

void CPhysic::UpdateForceField() {
	const bool inside = g_pForceField && g_pForceField->Apply(*GetWorldBoxCached());
	SetBits(m_dwPhysicFlags2, EPHF2_INFORCEFIELD, inside);
}

static bool IsStrictlyInside(const QVec3& point, const BBox& box) {
	return point.x > box.min.x && point.y > box.min.y && point.z > box.min.z && point.x < box.max.x && point.y < box.max.y &&
	       point.z < box.max.z;
}

bool CPhysic::UpdatePhysic() {
	m_dwPhysicFlags = (m_dwPhysicFlags & ~EPHF_SLEEPHANDLED) | EPHF_MOVED;
	if (!m_pBody || room < 0 || room >= MAX_ROOMS) {
		return false;
	}
	if (m_dwPhysicFlags & EPHF_HIDDEN) {
		m_dwPhysicFlags &= ~EPHF_ENABLED;
	} else {
		UpdateCore();
		if (room < 0) {
			return false;
		}
	}
	const QVec3 place = ToGame(VectorToGame(dBodyGetPosition(m_pBody)));
	if (!IsStrictlyInside(place, g_pEM->m_Rooms[room].m_RoomBox)) {
		if (g_developer) {
			gm->Printf("Physic entity %d[%d], body %d, is invalid - delete from world (%f %f %f)", i32(m_nUID), dwNumber,
			           PhysicBodyToId(m_pBody), place.x, place.y, place.z);
		}
		Destroy();
		return true;
	}
	if (m_pNodeLocker) {
		if ((m_dwPhysicFlags & EPHF_FACTOCCUPYNODE) && !IsHiddenObject()) {
			LockNodes();
		} else {
			m_pNodeLocker->Unlock();
		}
	}
	return false;
}

bool CPhysic::DestroyIfOutsideRoom() {
	const bool follows = (m_dwPhysicFlags & EPHF_CONSTRUCTIONPART) && !IsMaster();
	if ((m_dwPhysicFlags & EPHF_NOROOMCHECK) || follows || room < 0 || room >= MAX_ROOMS ||
	    (m_pBody && !dBodyConstructionIsIdle(m_pBody)) || IsStrictlyInside(origin, g_pEM->m_Rooms[room].m_RoomBox)) {
		return false;
	}
	Destroy();
	return true;
}

// --- Movement

bool CPhysic::Move() {
	if (m_dwPhysicFlags & EPHF_ENABLED) {
		m_dwPhysicFlags |= EPHF_MOVED;
		return true;
	}
	const bool lastTime = m_dwPhysicFlags & EPHF_MOVED;
	m_dwPhysicFlags &= ~EPHF_MOVED;
	return lastTime;
}

bool CPhysic::IsEnabled() {
	return m_pBody && dBodyIsEnabled(m_pBody);
}

bool CPhysic::EnablePhysic() {
	if (!m_pBody || !dBodyEnable(m_pBody)) {
		return false;
	}
	if (!(m_dwPhysicFlags & EPHF_ENABLED)) {
		m_dwFirstContact = m_dwLastContact = NEVER;
		m_dwPhysicFlags |= EPHF_ENABLED;
	}
	return true;
}

void CPhysic::DisablePhysic() {
	if (m_pBody) {
		dBodyDisable(m_pBody);
	}
	if (m_dwPhysicFlags & EPHF_ENABLED) {
		if (m_dwPhysicFlags & EPHF_HIDEONSLEEP) {
			Hide(true);
		}
		m_dwPhysicFlags &= ~EPHF_ENABLED;
	}
}

void CPhysic::UpdateBounds() {
	m_dwPhysicFlags = (m_dwPhysicFlags & ~EPHF_SLEEPHANDLED) | EPHF_MOVED;
	if (dxGeom* geom = GetGeom()) {
		dGeomComputeAABB(geom);
	}
	Move();
}

// --- In and out of the world

void CPhysic::Hide(bool markFake) {
	if (markFake) {
		m_dwPhysicFlags |= EPHF_FAKE;
	}
	if (m_pBody) {
		dBodyFreeze(m_pBody);
	}
}

bool CPhysic::Unhide() {
	if ((m_dwPhysicFlags & EPHF_CONSTRUCTIONPART) && !IsMaster()) {
		return false;
	}
	dxGeom* geom = GetGeom();
	if (m_dwPhysicFlags & EPHF_HIDDEN) {
		const auto show = [](CPhysic& part) {
			part.m_dwPhysicFlags &= ~EPHF_HIDDEN;
			part.HideInPlace(false);
		};
		show(*this);
		// A construction belongs to the room through the space that contains all its parts.
		dxGeom* whole = IsMaster() && m_pBody ? dBodyGetConstructionParams(m_pBody) : geom;
		if (whole) {
			PutIntoRoomSpace(whole);
		}
		if (IsMaster()) {
			ForEachLinked(show);
		}
	} else {
		m_dwPhysicFlags &= ~EPHF_FAKE;
		if (IsMaster()) {
			ForEachLinked([](CPhysic& part) { part.m_dwPhysicFlags &= ~EPHF_FAKE; });
		}
	}
	if (m_pBody) {
		dBodyUnfreeze(m_pBody);
	}
	m_dwPhysicFlags = (m_dwPhysicFlags & ~EPHF_SLEEPHANDLED) | EPHF_MOVED;
	if (geom) {
		dGeomComputeAABB(geom);
	}
	g_pEM->WakeEntity(this, 0);
	return true;
}

void CPhysic::PutBody(const QVec3& position, const QVec3 rotation[3]) {
	if (!m_pBody) {
		return;
	}
	dBodyEnable(m_pBody);
	PhysicPlaceBody(m_pBody, ToPhysic(position), {{rotation[0], rotation[1], rotation[2]}});
	dBodySetLinearVel(m_pBody, 0, 0, 0);
	dBodySetAngularVel(m_pBody, 0, 0, 0);
}

// --- Scripts can move the entity, and its body has to go along

// A part moves with its whole construction, and a corpse has many bodies. Both stay.
bool CPhysic::CanBePlaced() {
	return IsDetached() && m_dwType != ET_RAGDOLL;
}

bool CPhysic::TakeBodyAlong() {
	if (!m_pBody || !CanBePlaced()) {
		return false;
	}
	static constexpr f32 TEARS = 500; // a joint would hurl it back
	const QMatrix3 axes = AxesFromAngles(angles);
	const bool isBeside = m_dwPhysicFlags & EPHF_MODELOFFSET;
	const QVec3 place = isBeside ? origin - RotateVector(m_vModelOffset, axes) : origin;
	if (Distance(place, ToGame(VectorToGame(dBodyGetPosition(m_pBody)))) > TEARS) {
		BreakJoints();
	}
	if (!(m_dwPhysicFlags & EPHF_HIDDEN)) { // a hidden one gets its room when it is shown
		CPhysic::UpdateRoomSpace();
	}
	PutBody(place, axes.rows);
	m_dwPhysicFlags2 |= EPHF2_PUT;
	if (dxGeom* geom = GetGeom()) {
		dGeomComputeAABB(geom);
	}
	return true;
}

void CPhysic::NotifyPositionJump(i32 frames) {
	dxGeom* geom = GetGeom();
	const BBox before = geom ? PhysicGetLocalBox({}, dGeomGetAABBPtr(geom)) : BBox{};
	if (TakeBodyAlong() && geom) {
		WakeAround(before);
		RescanTriggers();
	}
}

void CPhysic::EH_SetPosition(CEvent* event) {
	if (CanBePlaced()) {
		CEntity::EH_SetPosition(event);
		NotifyPositionJump(0);
	}
}

void CPhysic::EH_Teleport(CEvent* event) {
	if (CanBePlaced()) {
		CEntity::EH_Teleport(event);
	}
}

void CPhysic::FollowLink() {
	if (!m_Link.Get() || !CanBePlaced()) {
		return;
	}
	const BBox before = *GetWorldBoxCached();
	CEntity::FollowLink();
	if (!TakeBodyAlong()) {
		return;
	}
	const BBox& now = *GetWorldBoxCached();
	if (before.min != now.min) {
		WakeAround(before); // what lay on it falls
	}
	if (m_dwPhysicFlags & EPHF_TOUCHSCANNERS) {
		TouchTriggers(before, now);
	}
}

// Everything that came from the settings of its model stays.
void CPhysic::BeginLife() {
	static constexpr u32 OF_A_LIFE =
		EPHF_HIDDEN | EPHF_DESTROYED | EPHF_FIRSTUPDATE | EPHF_IMPACTSENT | EPHF_CONTROLLED | EPHF_FAKE | EPHF_SLEEPHANDLED;
	m_dwState &= ~ESB_DYING;
	DropWorldBox();
	m_dwPhysicFlags = (m_dwPhysicFlags & ~OF_A_LIFE) | EPHF_ENABLED | EPHF_MOVED;
	m_dwPhysicFlags2 &= EPHF2_ACTIVATED | EPHF2_NOVELLIMIT;
	m_dwSleepTime = m_dwNextImpact = m_dwCarryTime = {};
	m_dwDetachTime = m_dwBurnEnd = m_dwLastContact = m_dwFirstContact = NEVER;
	m_nFirstBurnTime = 0;
	m_fStormLift = 1;
	m_fStormSwirl = 0.01f;
	m_fPullEnd = 0;
	m_pPullBody = nullptr;
	m_vVelocity = {};
	m_NextPart = {};
	if (m_pBody && dBodyEnable(m_pBody)) {
		dBodySetForce(m_pBody, 0, 0, 0);
		dBodySetTorque(m_pBody, 0, 0, 0);
	}
}

void CPhysic::SetTransform(const QVec3& position, const QVec3 rotation[3], i32 newRoom) {
	if (m_dwPhysicFlags & EPHF_ROOMUSER) {
		UnlinkFromRoom();
	}
	room = newRoom;
	m_dwFirstContact = m_dwLastContact = NEVER;
	dxGeom* geom = GetGeom();
	if (room >= 0 && room < MAX_ROOMS) {
		g_pEM->m_Rooms[room].AddRef(true);
		m_dwPhysicFlags |= EPHF_ROOMUSER;
		if (geom) {
			PutIntoRoomSpace(geom);
		}
	}
	// Otherwise its first move would lead through the level, from where it was kept.
	PutAt(position, angles, localBox);
	SetFlags(false, EF_HIDDEN);
	m_dwPhysicFlags &= ~EPHF_HIDDEN;
	PutBody(position, rotation);
	if (geom) {
		dGeomComputeAABB(geom);
	}
	g_pEM->WakeEntity(this, 1000);
	m_NextPart = {};
}

void CPhysic::InitModelPhysic(const char* model, i32 slot, const TEntityRef& next) {
	m_NextPart = next;
	m_nAttachSlot = slot;
	m_dwPhysicFlags |= EPHF_HIDDEN;
	const bool roomSpaces = std::exchange(s_bNoRoomSpaces, true);
	ReadModelSetting(*this, model);
	s_bNoRoomSpaces = roomSpaces;
	BecomeItem();
}

// Creatures walk through loose items, unless the console says otherwise.
void CPhysic::BecomeItem() {
	dxGeom* geom = GetGeom();
	if (!geom) {
		return;
	}
	dGeomSetCategoryBits(geom, ECLB_GEOM_ITEMS);
	if (!game_physic_walk_on_ragdolls) {
		dGeomSetCollideBits(geom, ECLB_GEOM_ALL & ~ECLB_GEOM_MONSTER);
	}
	dGeomUpdateCollideMask(geom);
}

// --- Navigation nodes under the object

void CPhysic::GetBounds(BBox& box) {
	static constexpr f32 LEAST_HEIGHT = 400, DEPTH = 1500;
	box = *GetWorldBoxCached();
	if (box.max.y - box.min.y < LEAST_HEIGHT) {
		box.max.y = box.min.y + LEAST_HEIGHT;
	}
	box.min.y -= DEPTH;
}

void CPhysic::LockNodes() {
	const f32 margin = game_physic_locker_extend.Float();
	BBox box;
	GetBounds(box);
	m_pNodeLocker->Lock(box, {margin, margin, margin});
}

void CPhysic::UpdateNodeLock() {
	if (!m_pNodeLocker) {
		return;
	}
	const bool asleep = !(m_dwPhysicFlags & EPHF_ENABLED);
	if (!(m_dwPhysicFlags & EPHF_FACTOCCUPYNODE) || IsHiddenObject()) {
		m_pNodeLocker->Unlock();
	} else if (asleep) {
		if (!m_pNodeLocker->IsLocked()) {
			LockNodes();
		}
	} else if (VectorLength(m_vVelocity) < game_physic_locknode_vel_threshold.Float()) {
		LockNodes();
	} else {
		m_pNodeLocker->Unlock(); // nobody walks around a flying object
	}
}

bool CPhysic::IsBlockingNode() {
	return (m_dwPhysicFlags & EPHF_FACTOCCUPYNODE) && !IsHiddenObject() && m_pNodeLocker &&
	       (!(m_dwPhysicFlags & EPHF_ENABLED) || VectorLength(m_vVelocity) < game_physic_locknode_vel_threshold.Float());
}
