// The movement of doors that move by themselves.
//
// The offset runs from 0, closed, to m_fMaxOpen or -m_fMaxOpen. It is measured in the frame of the closed door: degrees
// around the third axis, or units along the first. A door that turns back takes the time for the distance that it has
// moved.
#include <algorithm>
#include <cmath>

#include "engine/math/angles.h"
#include "engine/model.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/entities/frame/own_clock.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/doors/door_ex.h"

void CDoorEx::StartOpening(const CEntity* from) {
	if (m_dwDoorFlags & (DXF_OPENING | DXF_OPENED)) {
		return;
	}
	UpdateOwnClock(*this);
	m_fOffset = 0;
	m_dwActionStart = m_nLocalClockBase;
	m_dwState |= ESB_ACTIVE;
	m_dwDoorFlags = (m_dwDoorFlags & ~DXF_CLOSING) | DXF_OPENING;
	if (!(m_dwDoorFlags & DXF_SLIDES) && (m_dwDoorFlags & DXF_AWAY) && (m_dwDoorFlags & DXF_MAY_CHOOSE)) {
		ChooseDirection(from);
	}
	ChangePortals(true);
	PlayDoorSound(m_nOpenSound);
	StayAwake();
}

void CDoorEx::StartClosing() {
	if ((m_dwDoorFlags & DXF_CLOSING) || !(m_dwDoorFlags & DXF_OPENED)) {
		return;
	}
	UpdateOwnClock(*this);
	m_fDurationFactor = 1;
	m_dwActionStart = m_nLocalClockBase;
	m_dwState |= ESB_ACTIVE;
	m_dwDoorFlags = (m_dwDoorFlags & ~DXF_OPENING) | DXF_CLOSING;
	m_fOffset = GetOpenOffset();
	PlayDoorSound(m_nCloseSound);
	StayAwake();
}

bool CDoorEx::IsDueToClose() const {
	return (m_dwDoorFlags & DXF_OPENED) && !IsMoving() && m_dwLastTrigger != TMoment() && m_aActivators.IsEmpty();
}

// It must move even where nobody sees it. Otherwise people elsewhere would wait for ever in front of a half open door.
void CDoorEx::StayAwake() {
	static constexpr i32 WHILE_BUSY = 1000;
	if (IsMoving() || (IsDueToClose() && !(m_dwDoorFlags & DXF_MANUAL))) {
		g_pEM->WakeEntity(this, WHILE_BUSY);
	}
}

void CDoorEx::Step() {
	static constexpr u32 AFTER_MOVE = 500;
	const i64 elapsed = m_nLocalClockBase - m_dwActionStart;
	const f32 open = GetOpenOffset();
	const bool opens = m_dwDoorFlags & DXF_OPENING;
	const f32 to = opens ? open : 0;
	f32 from = opens ? 0 : open;
	f32 duration = m_fActionTime * m_fDurationFactor;
	if (m_dwDoorFlags & DXF_REVERSED) {
		from = m_fReverseOffset;
		duration = std::fabs((to - from) / m_fMaxOpen * m_fActionTime);
	}
	// Without a duration, a sliding door jumps to its end and a turning one stays where it was.
	const f32 share = duration != 0 ? std::min(std::fabs(f32(elapsed) / duration), 1.0f) : f32(bool(m_dwDoorFlags & DXF_SLIDES));
	m_fOffset = from + (to - from) * share;
	PutAtOffset();
	m_dwGeomSyncUntil = GetGameTime() + AFTER_MOVE;
	m_dwState |= ESB_CHANGED_BY_EVENT;

	if (f32(elapsed) > duration) {
		const bool opensAgain = !opens && !m_aActivators.IsEmpty() && !(m_dwDoorFlags & DXF_MANUAL);
		FinishMove();
		if (opensAgain) {
			StartOpening(nullptr);
		}
	}
}

void CDoorEx::PutAtOffset() {
	const QMatrix3 closed = AxesFromAngles(m_aInitialAngles);
	QVec3 place = origin;
	QEuler turn = angles;
	if (m_dwDoorFlags & DXF_TURNS) {
		turn = Matrix3ToAngles(Matrix3Multiply(AxesFromAngles({m_fOffset, 0, 0}), closed));
	}
	if (m_dwDoorFlags & DXF_SLIDES) {
		place = m_vInitialOrigin + m_fOffset * closed.rows[0];
	}
	PutDoor(place, turn);
}

void CDoorEx::FinishMove() {
	m_dwActionStart = {};
	m_dwState &= ~(ESB_ACTIVE | ESB_TRIGGERED);
	if (m_dwDoorFlags & DXF_OPENING) {
		m_dwState |= ESB_OPENED;
		m_dwDoorFlags |= DXF_OPENED;
		m_dwLastTrigger = m_nLocalClockBase;
		OnOpened();
	} else {
		m_dwState &= ~ESB_OPENED;
		m_dwDoorFlags &= ~DXF_OPENED;
		m_dwLastTrigger = {};
		OnClosed();
		PutDoor(m_vInitialOrigin, m_aInitialAngles);
	}
	m_dwDoorFlags = (m_dwDoorFlags & ~(DXF_MOVING | DXF_REVERSED)) | DXF_MAY_CHOOSE;
	m_nReverseCount = 0;
	m_dwReverseTime = {};
}

// A move that has only just begun turns back, too. Otherwise the door would shut before somebody whose trigger opens it.
void CDoorEx::Reverse() {
	if (!IsMoving() || m_fMaxOpen == 0) {
		return;
	}
	UpdateOwnClock(*this);
	m_fReverseFraction = std::fabs(m_fOffset / m_fMaxOpen);
	m_fReverseOffset = m_fOffset;
	m_dwReverseTime = m_nLocalClockBase;
	m_nReverseCount++;
	m_dwDoorFlags = ((m_dwDoorFlags & ~DXF_MAY_CHOOSE) ^ DXF_MOVING) | DXF_REVERSED;
	m_dwActionStart = m_nLocalClockBase;
	m_nReverseFrame = g_pEM->m_nFrameCounter;
	StayAwake();
}

// Moves the model at once, so that everybody who uses it in this frame sees the same place.
void CDoorEx::PutDoor(const QVec3& place, const QEuler& turn) {
	const QVec3 before = origin;
	origin = m_vModelOrigin = place;
	angles = turn;
	if (m_pModel) {
		m_pModel->SetTransform(&origin, &angles);
	}
	const QMatrix3 axes = AxesFromAngles(angles);
	std::copy_n(axes.rows, 3, m_mModelAxes);
	m_dwState |= ESB_MODEL_AXES_VALID;
	DropWorldBox();
	if (m_nListRoom >= 0) {
		g_pEM->m_Rooms[m_nListRoom].TestEntityBox(this, before);
	}
}

// --- Which way it opens

void CDoorEx::ChooseDirection(const CEntity* from) {
	if (!from) {
		from = FindInArea();
	}
	if (from) {
		SetBits(m_dwDoorFlags, DXF_NEGATIVE, LocalSide(*from) > 0);
	}
}

// How far the entity is in front of the closed leaf; below 0 behind it.
f32 CDoorEx::LocalSide(const CEntity& entity) const {
	return Dot(entity.origin - origin, AxesFromAngles(m_aInitialAngles).rows[1]);
}

static bool IsBetween(f32 first, f32 angle, f32 last) {
	return first <= last ? first <= angle && angle <= last : angle >= first || angle <= last;
}

// Whether the closing leaf still has to pass the place where the entity stands.
bool CDoorEx::IsInTheWay(const CEntity& entity) const {
	const f32 bearing = WrapDegrees(VectorYaw(entity.origin - origin));
	const f32 now = WrapDegrees(angles.heading), closed = WrapDegrees(m_aInitialAngles.heading);
	return m_dwDoorFlags & DXF_NEGATIVE ? IsBetween(now, bearing, closed) : IsBetween(closed, bearing, now);
}
