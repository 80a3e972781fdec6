#include "game/physics/objects/physic_bullet.h"

#include <algorithm>
#include <utility>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/stream/media.h"
#include "game/core/game_clock.h"
#include "game/core/level_text.h"
#include "game/core/units.h"
#include "game/creatures/player/statis_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/objects/physic_build.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_rotation.h"
#include "game/weapons/weapon.h"

using namespace physics;

static constexpr i32 AWAKE_TIME = 500, NO_SHOT = -1;

// Codes in the entity's flags, by which clients draw it.
enum BulletLook : i32 { FX_BULLET = 12, FX_SPLINTER = 13 };

CPhysicBullet::CPhysicBullet() {
	m_dwType = ET_BULLET;
	dwFlags |= EF_HIDDEN | EF_TELEPORTED | EF_NOT_SOLID;
}

void CPhysicBullet::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	const bool noSpaces = std::exchange(s_bNoRoomSpaces, true);
	CSimplePhysic::ReadPropertiesFromScript(settings, object);
	s_bNoRoomSpaces = noSpaces;
	if (m_pBody) {
		dBodySetDamping(m_pBody, 1, 1);
		dBodySetBulletFlag(m_pBody);
		dBodySetAutoDisable(m_pBody, "bullet");
	}
}

// --- Into the field

// The axes of that entity's view, without its roll.
static QMatrix3 GetViewAxes(CEntity& entity) {
	QVec3 forward;
	entity.GetForward(forward);
	return AxesFromAngles(VectorToAngles(forward));
}

void CPhysicBullet::Launch(TLeadShot* shot, CEntity* fieldOwner) {
	PutAt(shot->m_vOrigin, VectorToAngles(shot->m_vDirection), localBox);
	m_fStep = 0;
	m_nShot = shot->m_nShotId;
	m_dwFirstContact = m_dwLastContact = NEVER;

	QVec3 centre;
	g_pStatisManager->GetCenter(centre);
	QMatrix3 toView = GetViewAxes(*fieldOwner);
	Matrix3Transpose(toView);
	m_vFieldOffset = RotateVector(origin - centre, toView);

	dwFlags &= ~EF_HIDDEN;
	g_pEM->WakeEntity(this, AWAKE_TIME);
	if (fieldOwner->GetRef() != shot->m_Owner) {
		g_pStatisManager->PlayCatchSound(this);
	}
	m_nState = FLYING;
	dwFlags = (dwFlags & ~EF_FX_CODE_MASK) | u32(m_bSplinter ? FX_SPLINTER : FX_BULLET) << EF_FX_CODE_SHIFT;
	SendEffect(ENTITY_FX_CODE_CHANGED, -1);
	m_nGroundEntity = fieldOwner->GetRef();
}

// The shot may have ended, and another one may be in its place.
TLeadShot* CPhysicBullet::GetShot() const {
	TLeadShot* shot = CWeapon::FindLeadShot(m_nShot);
	return shot && shot->m_CaughtBullet == GetRef() ? shot : nullptr;
}

// --- In the field

i32 CPhysicBullet::Update() {
	const bool isAlone = g_pEM->GetEntityAt(dwNumber) != this;
	if (m_nState == DROPPED) {
		if (m_dwWakeTime < GetGameTime()) {
			m_dwWakeTime = NEVER;
			EnablePhysic();
		}
		return CSimplePhysic::Update();
	}
	if (m_nState == PARKED) {
		ProcessQueue(isAlone);
		return 0;
	}
	g_pEM->WakeEntity(this, AWAKE_TIME);
	const TMoment now = GetGameTime();
	m_nFrameMs = i32(now - m_dwLastUpdate);
	m_dwLastUpdate = now;
	m_fFrameTime = f32(m_nFrameMs) * 0.001f;
	ProcessQueue(isAlone);
	const QVec3 before = origin;
	if (m_nState == FLYING) {
		Fly();
	}
	if (m_nState == DROPPED) {
		return CSimplePhysic::Update();
	}
	if (m_fFrameTime > 1e-6f) {
		m_vVelocity = (origin - before) / m_fFrameTime;
	}
	return 1;
}

void CPhysicBullet::GoBack() {
	g_pStatisManager->ReleaseCaughtBullet(this);
}

void CPhysicBullet::Fly() {
	static constexpr f32 AT_PLACE = 0.001f, SMOOTHING = 0.4f, SPEED = 20, TURNS_ABOVE = 1, HITS_ABOVE = 0.1f;
	if (!g_pStatisManager->IsOn()) {
		if (g_pStatisManager->HasEnoughEnergy()) {
			GoBack();
		} else {
			Drop();
		}
		return;
	}
	CEntity* shooter = GetShooter();
	QVec3 target;
	g_pStatisManager->GetCenter(target);
	target += shooter ? RotateVector(m_vFieldOffset, GetViewAxes(*shooter)) : m_vFieldOffset;
	const QVec3 way = target - origin;
	const f32 distance = VectorLength(way);
	if (distance > AT_PLACE) {
		const QVec3 direction = way / distance;
		m_fStep += SMOOTHING * (distance - m_fStep);
		m_fStep = std::min(m_fFrameTime * SPEED * m_fStep, distance);
		PutAt(origin, m_fStep > TURNS_ABOVE ? VectorToAngles(direction) : angles, localBox);
		if (m_fStep > HITS_ABOVE && HitAsShot(shooter, m_fStep)) {
			return;
		}
		PutAt(origin + direction * m_fStep, angles, localBox);
	}
	if (shooter && room != shooter->room) {
		room = shooter->room;
		g_pEM->LinkToRooms(this);
	}
}

// On this part of its way it acts like the shot itself. True when that has ended its flight.
bool CPhysicBullet::HitAsShot(CEntity* shooter, f32 step) {
	TLeadShot* shot = GetShot();
	if (!shot || !shooter) {
		return false;
	}
	const f32 range = std::exchange(shot->m_Values.range, step);
	shot->m_vOrigin = origin;
	shot->m_vDirection = AngleForward(angles);
	shot->m_Owner = shooter->GetRef();
	shot->m_Values.flags |= ESF_NO_TRACE; // the bullet already shows it
	if (!CWeapon::TraceLeadShot(*shot)) {
		shot->m_Values.range = range;
		return false;
	}
	g_pStatisManager->AddCaught(-1);
	shot->m_Values.meansOfDeath = 0; // finished
	GoBack();
	return true;
}

// --- Out of the field

void CPhysicBullet::Drop() {
	const u32 timeout = u32(game_physic_bullet_timeout.Int());
	if (room < 0 || room >= MAX_ROOMS) {
		GoBack();
		return;
	}
	LinkToRoom();
	if (m_pGeom) {
		PutIntoRoomSpace(m_pGeom);
	}
	m_dwPhysicFlags = (m_dwPhysicFlags & ~EPHF_HIDDEN) | EPHF_MOVED;
	g_pEM->WakeEntity(this, i32(timeout) + 1000);
	m_dwWakeTime = GetGameTime() + timeout;
	PutBody(origin, AxesFromAngles(angles).rows);
	if (m_pBody) {
		dBodyDisable(m_pBody);
	}
	dwFlags &= ~EF_FX_CODE_MASK;
	SendEffect(ENTITY_FX_CODE_ENDED, -1);
	if (m_pGeom) {
		dGeomComputeAABB(m_pGeom);
	}
	m_nState = DROPPED;
	if (!m_bSplinter) {
		gm->SendClientFX(ClientFXRecord(EFX_BULLET_FLARE, dwNumber).SetInfo(0));
	}
	m_nShot = NO_SHOT;
}

void CPhysicBullet::Release() {
	if (TLeadShot* shot = GetShot()) {
		shot->m_Values.flags &= ~ESF_NO_TRACE;
	}
	ReturnToPool();
}

void CPhysicBullet::ReturnToPool() {
	// SendEffect can't be used, because it ignores hidden entities.
	gm->WriteEventMessage(2, dwNumber, ENTITY_FX_CODE_ENDED, -1, 0);
	gm->Multicast(2, &origin);
	g_pEM->UnlinkFromRoomLists(this);
	dwFlags = (dwFlags & ~EF_FX_CODE_MASK) | EF_NOT_COUNTED;
	m_dwState |= ESB_DYING;
	m_dwPhysicFlags |= EPHF_HIDDEN;
	g_pEM->SleepEntity(this);
	if (m_nState == DROPPED) {
		LeaveTriggers();
		DisablePhysic();
		UnlinkFromRoom();
		if (dxSpace* roomSpace = m_pGeom ? dGeomGetSpace(m_pGeom) : nullptr) {
			dSpaceRemove(roomSpace, m_pGeom);
		}
	}
	room = -1;
	m_nShot = NO_SHOT;
	m_nState = PARKED;
}

// Until the bullet falls, its body is elsewhere, perhaps outside the room.
bool CPhysicBullet::UpdatePhysic() {
	return m_nState == DROPPED && CSimplePhysic::UpdatePhysic();
}

void CPhysicBullet::Destroy() {
	if (m_nState == PARKED) {
		return;
	}
	if (g_pStatisManager) {
		GoBack();
	} else {
		Release();
	}
}

// --- A dropped one

// The model lies along a different axis than the shape.
bool CPhysicBullet::Move() {
	if (IsRemoved() || !m_pGeom || !CPhysic::Move()) {
		return false;
	}
	static const QMatrix3 s_ModelTurn = [] {
		QMatrix3 turn = AxesFromAngles({0, 90, 0});
		Matrix3Transpose(turn);
		return turn;
	}();
	const QMatrix3 rotation = RotationToGame(dGeomGetRotation(m_pGeom));
	std::copy_n(rotation.rows, 3, m_mRotation);
	m_vGeomPos = ToGame(VectorToGame(dGeomGetPosition(m_pGeom)));
	PutAt(m_vGeomPos, Matrix3ToAngles(Matrix3Multiply(s_ModelTurn, rotation)), PhysicGetLocalBox(m_vGeomPos, dGeomGetAABBPtr(m_pGeom)));
	return true;
}

// --- Saving and debugging

static void ArchiveBullet(CMedia& media, CPhysicBullet*& bullet) {
	CEntity* entity = media.saving ? bullet : nullptr;
	g_pEM->ArchiveEntityPtr(entity, media);
	if (!media.saving) {
		bullet = entity && entity->m_dwType == ET_BULLET ? static_cast<CPhysicBullet*>(entity) : nullptr;
	}
}

void CPhysicBullet::Archive(CMedia& media) {
	CSimplePhysic::Archive(media);
	media.Archive(m_nShot);
	media.Archive(m_vFieldOffset);
	media.Archive(m_fStep);
	ArchiveGameTime(media, m_dwWakeTime);
	media.Archive(m_nState);
	ArchiveBullet(media, m_pNext);
	ArchiveBullet(media, m_pPrev);
	ArchiveUid(m_nGroundEntity.uid, media);
	i32 flags = m_bSplinter;
	media.Archive(flags);
	m_bSplinter = flags & 1;
}

void CPhysicBullet::DebugDraw() {
	if (m_nState == DROPPED) {
		CSimplePhysic::DebugDraw();
		return;
	}
	if (m_nState == PARKED || !gm->pRender) {
		CEntity::DebugDraw();
		return;
	}
	PhysicDrawShape(m_nGeomType, m_Box, {origin, angles}, 0xFFFFFFFF);
	if (const TLeadShot* shot = GetShot()) {
		DrawLevelText(origin, "%.2f", f64(shot->m_Values.damage));
	}
}
