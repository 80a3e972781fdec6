// Doors that move by themselves: their settings, their saves, and the entities that they open for. Their movement is in
// door_motion.cpp.
#include "game/objects/doors/door_ex.h"

#include <cmath>
#include <cstring>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/resource_handles.h"
#include "game/core/text/tokenizer.h"
#include "game/entities/entity_list.h"
#include "game/entities/event_arguments.h"
#include "game/entities/frame/own_clock.h"
#include "game/entities/manager/archive_each_entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/triggers/trigger.h"
#include "game/scripting/sm_vars.h"

const EventTable<CDoorEx> CDoorEx::s_Events = {
	{ET_OpenDoor, &CDoorEx::EH_OpenDoor},
	{ET_RescanActivators, &CDoorEx::EH_RescanActivators},
	{ET_SMVarChangeNotification, &CDoorEx::EH_SMVarChangeNotification},
	{ET_RemovingFromWorld, &CDoorEx::EH_RemovingFromWorld},
	{ET_Hide, &CDoorEx::EH_Hide},
	{ET_ManualDoor, &CDoorEx::EH_ManualDoor},
	{ET_TriggerParms, &CDoorEx::EH_TriggerParms},
	{ET_FreeDoor, &CDoorEx::EH_FreeDoor},
};

CDoorEx::CDoorEx() {
	m_dwType = ET_DOOREX;
	dwFlags = (dwFlags & ~EF_NO_MODEL_BOX) | EF_CONTROLLED_PWS;
	m_pWorldBox = &m_bbTriggerArea;
}

// --- Settings

void CDoorEx::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	static constexpr u32 SETTLING_TIME = 500;
	CDoor::ReadPropertiesFromScript(settings, object);
	if (m_pModel && HasLevelModel()) {
		m_pModel->GetTransform(&origin, &angles);
	}
	ReadTimesAndArea(*settings);
	m_vInitialOrigin = origin;
	m_aInitialAngles = angles;
	PutDoor(origin, angles);
	if (IsOpened()) {
		m_dwDoorFlags |= DXF_OPENED;
	}
	FindTriggerArea();
	angles = m_aInitialAngles;
	ReadDirection(*settings);
	ReadOwnSounds(*settings);
	FollowWithGeom(SETTLING_TIME);
}

void CDoorEx::ReadTimesAndArea(CScript& settings) {
	settings.ReadSetting("time_before_close", m_fTimeBeforeClose);
	settings.ReadSetting("trigger_area_width", m_fTriggerAreaWidth);
	settings.ReadSetting("trigger_area_length", m_fTriggerAreaLength);
	settings.ReadSetting("action_time", m_fActionTime);
	if (settings.FindKeyword("no_internal_triggering", true)) {
		m_dwDoorFlags &= ~DXF_AREA;
	}
	if (settings.FindKeyword("sm_val_lock_sync", true) && g_pSMVars) {
		TShortString variable;
		g_pSMVars->AddVar(settings.ReadQuoted(variable, '\'').text, dwNumber);
	}
}

// In "+_rotate" and "-_move" the sign fixes the direction.
void CDoorEx::ReadDirection(CScript& settings) {
	if (settings.FindKeyword("open_direction", true)) {
		TShortString word;
		const char* way = settings.ReadString(word).text;
		if (*way == '+' || *way == '-') {
			m_dwDoorFlags &= ~DXF_AWAY;
			m_dwDoorFlags |= *way == '-' ? u32(DXF_NEGATIVE) : 0;
			way++;
		}
		if (!std::strcmp(way, "_move")) {
			m_dwDoorFlags = (m_dwDoorFlags | DXF_SLIDES) & ~DXF_AWAY;
		} else if (!std::strcmp(way, "_rotate")) {
			m_dwDoorFlags |= DXF_TURNS;
		}
	}
	if ((m_dwDoorFlags & DXF_SLIDES) && m_pModel) {
		BBox bounds;
		m_pModel->GetBounds(0x100, &bounds);
		m_fMaxOpen = bounds.max.x - bounds.min.x;
	}
	settings.ReadSetting("max_open_angle", m_fMaxOpen);
	settings.ReadSetting("max_move_size", m_fMaxOpen);
}

void CDoorEx::ReadOwnSounds(CScript& settings) {
	for (const auto& [keyword, sound] : {std::pair{"opening_sound", &m_nOpenSound}, {"closing_sound", &m_nCloseSound}}) {
		if (settings.FindKeyword(keyword, true)) {
			TPathString name;
			*sound = RegisterSound(settings.ReadLongString(name, '\'').text);
		}
	}
}

static bool IsOblique(f32 angle) {
	angle = WrapDegrees(angle);
	angle -= angle > 180 ? 180 : 0;
	angle -= angle > 90 ? 90 : 0;
	return angle > 5 && angle < 85;
}

// The area extends in front of the door and behind it, and is as high as the door.
void CDoorEx::FindTriggerArea() {
	const BBox box = *GetWorldBoxCached();
	const QVec3 size = box.max - box.min;
	const f32 width = m_fTriggerAreaWidth, length = m_fTriggerAreaLength;
	QVec3 margin;
	if (size.y < size.x && size.y < size.z) {
		m_nAxisKind = DST_FLAT;
		margin = {width / 2, 0, width / 2};
	} else {
		QEuler& turn = m_aInitialAngles;
		turn = {WrapDegrees(turn.elevation), WrapDegrees(turn.heading), WrapDegrees(turn.roll)};
		if (IsOblique(turn.elevation) || IsOblique(turn.heading) || IsOblique(turn.roll)) {
			m_nAxisKind = DST_OBLIQUE;
			margin = {width, 0, width};
		} else if (size.x <= size.z) {
			m_nAxisKind = DST_ALONG_Z;
			margin = {width, 0, length};
		} else {
			m_nAxisKind = DST_ALONG_X;
			margin = {length, 0, width};
		}
	}
	m_bbTriggerArea = {box.min - margin, box.max + margin};
}

// --- Frame

i32 CDoorEx::Update() {
	m_fPassRadius = PASS_RADIUS;
	if (!CEntity::Update()) {
		return 0;
	}
	const bool isLed = (dwFlags & EF_HIDDEN) || (m_dwDoorFlags & DXF_MANUAL);
	if (!isLed && (m_dwState & ESB_TRIGGERED)) {
		if (m_dwDoorFlags & (DXF_OPENED | DXF_MOVING)) {
			m_dwLastTrigger = m_nLocalClockBase;
		} else if (!IsLocked()) {
			StartOpening(nullptr);
		}
	}
	OpenForArea();
	const f32 wait = m_fTimeBeforeClose + (m_dwDoorFlags & DXF_MANUAL ? 100000000.0f : 0.0f);
	if (IsDueToClose() && f32(m_nLocalClockBase - m_dwLastTrigger) > wait) {
		StartClosing();
	}
	if (IsMoving()) {
		Step();
	} else if ((m_dwDoorFlags & DXF_OPENED) && m_fOffset == 0) {
		// It begins open, but the level has it closed, because soldiers' ways are checked against that.
		m_fOffset = GetOpenOffset();
		PutAtOffset();
	}
	StayAwake();
	if (GetGameTime() < m_dwGeomSyncUntil) {
		m_dwState |= ESB_CHANGED_BY_EVENT;
	}
	if (m_dwState & ESB_CHANGED_BY_EVENT) {
		PutDoor(origin, angles);
		PhysicQueueGeomSync(m_Contact, this);
	}
	return 1;
}

void CDoorEx::DebugDraw() {
	CDoor::DebugDraw();
	if ((m_dwDoorFlags & DXF_AREA) && gm->pRender) {
		const u32 colour = m_nAxisKind == DST_FLAT ? 0xFFFFFFFF : m_nAxisKind == DST_OBLIQUE ? 0xFF7F7F7F : 0xFF00FF00;
		gm->pRender->DrawBox(&m_bbTriggerArea, colour, nullptr, false);
	}
}

// --- Who stands there

// Some time after their fall, bodies no longer keep a door open.
bool CDoorEx::Counts(const CEntity& entity) const {
	return (entity.m_dwType & m_dwActivatorTypes) && !(entity.m_dwState2 & ESB2_DOOR_FREED);
}

void CDoorEx::OnEnter(CEntity* other) {
	if (!Counts(*other) || (m_dwDoorFlags & DXF_MANUAL) || !(m_dwDoorFlags & DXF_AREA)) {
		return;
	}
	SetTriggeredFlag(true);
	if (const TEntityRef listed = GetListed(*other); !m_aActivators.Has(listed)) {
		m_aActivators.Add(listed);
	}
	if (m_dwDoorFlags & DXF_REVERSED) {
		return;
	}
	if (m_dwDoorFlags & DXF_CLOSING) {
		OnEnterClosing(*other);
	} else if (!(m_dwDoorFlags & (DXF_OPENED | DXF_OPENING))) {
		m_dwDoorFlags |= DXF_MAY_CHOOSE;
		if (!IsLocked()) {
			StartOpening(other);
		}
		UpdateCrewed();
	}
}

// The leaf opens again, unless it is moving away from him.
void CDoorEx::OnEnterClosing(const CEntity& other) {
	if (!(m_dwDoorFlags & DXF_AWAY) || !SwingsToward(other) || (!IsLocked() && IsInTheWay(other))) {
		Reverse();
	}
}

void CDoorEx::OnLeave(CEntity* other) {
	if (!(m_dwDoorFlags & DXF_MANUAL)) {
		OnGone(GetListed(*other));
		if (!m_aActivators.IsEmpty() && !(m_dwDoorFlags & (DXF_OPENED | DXF_MOVING)) && !IsLocked()) {
			StartOpening(nullptr);
		}
	}
}

void CDoorEx::OnGone(const TEntityRef& entity) {
	if (!m_aActivators.Remove(entity)) {
		return;
	}
	if (m_aActivators.IsEmpty()) {
		UpdateOwnClock(*this);
		SetTriggeredFlag(false);
		m_dwLastTrigger = m_nLocalClockBase;
		StayAwake();
	}
	UpdateCrewed();
}

void CDoorEx::SetTriggered(CEntity* by, bool triggered) {
	if ((dwFlags & EF_HIDDEN) || (m_dwDoorFlags & DXF_MANUAL)) {
		return;
	}
	SetTriggeredFlag(triggered);
	if (IsLocked() || !triggered) {
		UpdateCrewed();
	} else if (m_dwDoorFlags & DXF_CLOSING) {
		Reverse();
	} else if (!(m_dwDoorFlags & DXF_OPENED)) {
		const bool isTrigger = by && by->m_dwType == ET_TRIGGER;
		StartOpening(isTrigger ? static_cast<CTrigger*>(by)->FindActivatorOfType(m_dwActivatorTypes) : nullptr);
	} else {
		UpdateCrewed();
	}
}

// The first one in the trigger area, whether the door has noticed him or not.
CEntity* CDoorEx::FindInArea() {
	static constexpr QVec3 MARGIN = {10, 10, 10};
	TEntityList inside;
	FindPresent({m_bbTriggerArea.min - MARGIN, m_bbTriggerArea.max + MARGIN}, m_dwActivatorTypes, inside);
	for (CEntity* entity : inside) {
		if (Counts(*entity)) {
			return entity;
		}
	}
	return nullptr;
}

// For testing levels: doors check their areas themselves.
void CDoorEx::OpenForArea() {
	const bool isClosed = !(m_dwDoorFlags & (DXF_OPENED | DXF_MOVING));
	if (game_door_alwaysopen && !(dwFlags & EF_HIDDEN) && (m_dwDoorFlags & DXF_AREA) && isClosed && !IsLocked() && FindInArea()) {
		StartOpening(nullptr);
	}
}

void CDoorEx::ScanActivators() {
	m_aActivators.Clear();
	TEntityList inside;
	FindPresent(m_bbTriggerArea, m_dwActivatorTypes, inside);
	for (CEntity* entity : inside) {
		OnEnter(entity);
	}
	SetTriggeredFlag(!m_aActivators.IsEmpty());
	StayAwake(); // it has to close when nobody is left
}

// --- Events

void CDoorEx::EH_OpenDoor(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (IsLocked()) {
		return;
	}
	const u32 choosesItself = m_dwDoorFlags & DXF_AWAY;
	if (args.count > 1) {
		m_dwDoorFlags &= ~DXF_AWAY;
		if (EqualNoCase(args.GetString(1), "left")) {
			m_dwDoorFlags |= DXF_NEGATIVE;
		} else if (EqualNoCase(args.GetString(1), "right")) {
			m_dwDoorFlags &= ~DXF_NEGATIVE;
		}
	}
	if (args.count > 2) {
		m_fDurationFactor = args.GetFloat(2);
	}
	if (!args.GetInt(0)) {
		if (m_dwDoorFlags & DXF_MANUAL) {
			Reverse();
		}
		StartClosing();
	} else if (m_dwDoorFlags & DXF_CLOSING) {
		Reverse();
	} else {
		StartOpening(nullptr);
	}
	m_dwDoorFlags |= choosesItself;
}

void CDoorEx::EH_RescanActivators(CEvent* event) {
	if (event->args.count == 0) {
		if (!(m_dwDoorFlags & DXF_MANUAL)) {
			ScanActivators();
		}
	} else if (!(dwFlags & EF_HIDDEN)) {
		ReviewOne(*event, m_bbTriggerArea);
	}
	UpdateCrewed();
}

void CDoorEx::EH_SMVarChangeNotification(CEvent* event) {
	TShortString name;
	name.Set(event->args.GetString(0));
	i32 locked = 0;
	if (g_pSMVars && g_pSMVars->FindVarN(name.text, locked)) {
		SetBits(m_dwState, ESB_LOCKED, locked);
	}
	OpenForArea();
	g_pEM->WakeEntity(this, 1); // somebody may be waiting there
}

void CDoorEx::EH_Hide(CEvent* event) {
	CDoor::ProcessEvent(event, true);
	ScanActivators();
}

void CDoorEx::EH_ManualDoor(CEvent* event) {
	if (event->args.GetInt(0)) {
		m_dwDoorFlags = (m_dwDoorFlags | DXF_MANUAL) & ~DXF_AWAY;
	} else {
		m_dwDoorFlags = (m_dwDoorFlags | DXF_AWAY) & ~DXF_MANUAL;
		Send(NewEvent(ET_RescanActivators));
	}
}

void CDoorEx::EH_TriggerParms(CEvent* event) {
	if (event->args.count < 2) {
		gm->Warning(0, "CDoorEx::EH_TriggerParms params count inconsistent");
		return;
	}
	CVarsContainer keywords;
	keywords.Tokenize(event->args.GetString(1));
	m_dwActivatorTypes = g_pEM->GetTypeMaskFromList(&keywords);
}

// The body has waited long enough already, so the door needn't wait as it does for somebody who has just left.
void CDoorEx::EH_FreeDoor(CEvent* event) {
	const TMoment lastTrigger = m_dwLastTrigger;
	RemoveOne(*event);
	m_dwLastTrigger = lastTrigger;
}

// --- Saves

void CDoorEx::Archive(CMedia& media) {
	CDoor::Archive(media);
	media.Archive(m_dwActivatorTypes);
	media.ArchiveUnsigned(m_nOpenSound);
	media.ArchiveUnsigned(m_nCloseSound);
	media.ArchiveSigned(m_dwDoorFlags);
	char stand = char(m_nAxisKind);
	media.Archive(stand);
	m_nAxisKind = u8(stand);
	media.Archive(m_fActionTime);
	media.Archive(m_fTimeBeforeClose);
	media.Archive(m_fMaxOpen);
	ArchiveGameTime(media, m_dwActionStart);
	ArchiveGameTime(media, m_dwLastTrigger);
	media.Archive(m_fTriggerAreaWidth);
	media.Archive(m_fTriggerAreaLength);
	media.Archive(m_vInitialOrigin);
	media.Archive(m_aInitialAngles);
	media.Archive(m_fSpare);
	media.Archive(m_bbTriggerArea);
	media.Archive(m_fOffset);
	media.Archive(m_fReverseFraction);
	media.Archive(m_fReverseOffset);
	ArchiveGameTime(media, m_dwReverseTime);
	media.Archive(m_nReverseCount);
	media.Archive(m_nReverseFrame);
	m_aActivators.Archive(media);
	if (media.saving || media.failed) {
		return;
	}
	if (m_pModel) {
		m_pModel->SetTransform(&origin, &angles);
	}
}

void CDoorEx::ArchivePaces(CMedia& media) {
	ArchiveEachEntity<CDoorEx>(media, "DoorPaces", ET_DOOREX, [&media](CDoorEx& door) { media.Archive(door.m_fDurationFactor); });
}
