#include "game/physics/objects/physic_item_base.h"

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/stream/media.h"
#include "game/ai/navigation/obstacles/link_locker.h"
#include "game/core/game_clock.h"
#include "game/entities/entity_settings.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/objects/fast_items.h"
#include "game/physics/objects/physic_build.h"

using namespace physics;

const EventTable<CPhysicItemBase> CPhysicItemBase::s_Events = {
	{ET_DeleteTimer, &CPhysicItemBase::EH_DeleteTimer},
};

CPhysicItemBase::CPhysicItemBase() {}

void CPhysicItemBase::LoadModel(const char* path) {
	m_dwPhysicFlags |= EPHF_HIDDEN;
	ReadModelSetting(*this, path);
	// Objects thrown by hand can hit creatures.
	if (m_nPoolType < FIRST_GRENADE_POOL || m_nPoolType > POOL_MOLOTOV) {
		BecomeItem();
	}
	m_dwDeleteTimer = NEVER;
}

// --- Into the world

// The shapes of a hidden object aren't in any space.
dxSpace* CPhysicItemBase::LinkToRoom() {
	return IsPooled() ? nullptr : CCompositePhysic::LinkToRoom();
}

void CPhysicItemBase::TakeFromPool() {
	CPhysic::LinkToRoom();
	if (m_pSpace) {
		PutIntoRoomSpace(m_pSpace);
	}
	BeginLife();
	m_nLocalClockBase = GetGameTime();
	m_nFrozenLocalTime = 0;
	m_dwState |= ESB_ROOM_NOT_TRACKED;
	dwFlags = (dwFlags & ~EF_HIDDEN) | EF_TELEPORTED;
	m_dwState2 &= ~ESB2_JUMP_TAKEN;
	g_pEM->LinkToRooms(this);
	g_pEM->WakeEntity(this, 1000);
}

void CPhysicItemBase::Place(const QVec3& position, const QVec3 rotation[3], i32 newRoom) {
	const QMatrix3 axes = {{rotation[0], rotation[1], rotation[2]}};
	room = newRoom;
	PutAt(position, Matrix3ToAngles(axes), localBox);
	TakeFromPool();
	const bool isBeside = m_dwPhysicFlags & EPHF_MODELOFFSET;
	PutBody(isBeside ? position - RotateVector(m_vModelOffset, axes) : position, rotation);
	if (m_pSpace) {
		dGeomComputeAABB(m_pSpace);
		PutAt(position, angles, PhysicGetLocalBox(position, dGeomGetAABBPtr(m_pSpace)));
	}
	GetWorldBox();
	RescanTriggers();
}

void CPhysicItemBase::SetTransform(const QVec3& position, const QVec3 rotation[3], i32 newRoom) {
	if (IsPooled() && IsHidden()) {
		Place(position, rotation, newRoom);
	} else {
		CCompositePhysic::SetTransform(position, rotation, newRoom);
	}
}

void CPhysicItemBase::EndJumpSince(TMoment placeTime) {
	static constexpr u32 JUMP_TIME = 50;
	if (GetGameTime() - placeTime > JUMP_TIME) {
		dwFlags &= ~EF_TELEPORTED;
	}
}

void CPhysicItemBase::OnBodyStep(dxBody* body, f32 step) {
	CCompositePhysic::OnBodyStep(body, step);
	if (!m_pStorm && m_pSpace) { // storms take things through walls
		WatchFastItem(body, m_pSpace, step);
	}
}

// --- Out of the world

void CPhysicItemBase::ReturnToPool() {
	if (IsRemoved()) {
		return;
	}
	const BBox place = *GetWorldBoxCached();
	LeaveTriggers();
	if (m_pBody) {
		dBodyDisable(m_pBody);
		dBodyDetach(m_pBody);
	}
	if (m_pSpace) {
		dGeomEnable(m_pSpace);
		if (dxSpace* roomSpace = dGeomGetSpace(m_pSpace)) {
			dSpaceRemove(roomSpace, m_pSpace);
		}
	}
	if (m_pNodeLocker) {
		m_pNodeLocker->Unlock();
	}
	UnlinkFromRoom();
	g_pEM->UnlinkFromRoomLists(this);
	room = -1;
	m_dwState |= ESB_DYING;
	m_dwPhysicFlags = (m_dwPhysicFlags & ~EPHF_ENABLED) | EPHF_HIDDEN;
	dwFlags = (dwFlags & ~EF_FX_CODE_MASK) | EF_HIDDEN;
	// SendEffect can't be used, because it ignores hidden entities.
	gm->WriteEventMessage(2, dwNumber, ENTITY_FX_CODE_ENDED, -1, 0);
	gm->Multicast(2, &origin);
	g_pEM->SleepEntity(this);
	m_dwDeleteTimer = NEVER;
	WakeAround(place);
	// What a scene has hidden is seen again when it comes back.
	dwFlags &= ~(EF_NOT_SOLID | EF_NO_RENDER);
	dwRenderFlags |= ERF_DRAWN;
	if (m_pBody) {
		dBodyUnfreeze(m_pBody);
	}
	if (CPhysicPool* pool = GetPhysicPool()) {
		pool->GiveBack(m_nPoolType, m_nPoolSlot);
	}
	// A script may have done anything to what it made or named: linked it, marked it in the players' display, given it a sound.
	// So that one goes for good, and the pool makes another when it needs it.
	if (m_pszName || (m_dwState & ESB_FROM_SCRIPT)) {
		SetName(nullptr, false);
		m_Link = {};
		CEntity::Delete();
	}
}

void CPhysicItemBase::Destroy() {
	if (IsPooled()) {
		ReturnToPool();
	} else {
		CCompositePhysic::Destroy();
	}
}

void CPhysicItemBase::EH_DeleteTimer(CEvent* event) {
	if (event->args.count == 0) {
		gm->Error(1, "Incorrect arguments count in Entity setting 'DeleteTimer'");
	} else {
		m_dwDeleteTimer = GetGameTime() + event->args.GetInt(0);
	}
}

i32 CPhysicItemBase::Update() {
	if (m_dwDeleteTimer < GetGameTime() && PostToSelf(ET_Delete)) {
		m_dwDeleteTimer = NEVER;
	}
	return CCompositePhysic::Update();
}

void CPhysicItemBase::Archive(CMedia& media) {
	CCompositePhysic::Archive(media);
	media.ArchiveUnsigned(m_nPoolType);
	media.ArchiveUnsigned(m_nPoolSlot);
	ArchiveGameTime(media, m_dwDeleteTimer);
}
