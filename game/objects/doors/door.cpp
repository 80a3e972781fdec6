#include "game/objects/doors/door.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "engine/world.h"
#include "game/ai/ai_manager.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/ai_timer.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/level_text.h"
#include "game/core/profile_section.h"
#include "game/core/text/tokenizer.h"
#include "game/effects/sound_channels.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/objects/solid_object.h"
#include "game/physics/shadows/common_shadow.h"

const EventTable<CDoor> CDoor::s_Events = {
	{ET_OpenDoor, &CDoor::EH_OpenDoor}, {ET_LockDoor, &CDoor::EH_LockDoor}, {ET_ForceUpdateGeom, &CDoor::EH_ForceUpdateGeom},
	{ET_Hide, &CDoor::EH_Hide},         {ET_SetAnim, &CDoor::EH_SetAnim},   {ET_Delete, &CDoor::EH_Delete},
};

CDoor::CDoor() {
	m_dwType = ET_DOOR;
	g_pEM->AddEntityToLists(this, RLB_SHOOTABLE | RLB_PVS);
}

CDoor::~CDoor() {
	ForgetDoorLinks(dwNumber);
	DeleteSolidShadow(m_pShadow, m_Contact);
}

// --- Settings

static bool IsDoorName(const char* name) {
	return EqualNoCase(std::string_view(name, strnlen(name, 4)), "door");
}

void CDoor::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	static constexpr u32 SETTLING_TIME = 1500;
	static constexpr f32 RADIUS_FACTOR = 1.7f;
	m_pModel = object;
	CEntity::ReadPropertiesFromScript(settings, object);
	if (!IsDoorName(GetPrintName())) {
		gm->Warning(0, "Entity '%s' from room '%s' must have name like 'door*',\nbecause this is entity of type door", GetPrintName(),
		            GetRoomName());
	}
	if (settings->FindKeyword("locked", true)) {
		m_dwState |= ESB_LOCKED;
	}
	if (settings->FindKeyword("opened", true)) {
		m_dwState |= ESB_OPENED;
	}
	if (settings->FindKeyword("onlyplayer_use_this_flag_accurately", true)) {
		m_dwState |= ESB_PLAYERS_ONLY;
	}
	settings->ReadSetting("forcedtriggeredtimedelta", m_nForcedTriggeredTimeDelta);
	ReadPortals(*settings);
	if (m_pModel) {
		BBox bounds;
		if (HasLevelModel()) {
			m_pModel->GetBounds(1, &bounds);
			origin = BBoxCenter(bounds);
		} else {
			bounds = *GetWorldBox();
		}
		m_vCentre = BBoxCenter(bounds);
		m_fWorldRadius = RADIUS_FACTOR * Distance(bounds.min, bounds.max);
	}
	if (room >= 0 && room < MAX_ROOMS) {
		g_pEM->m_Rooms[room].AddRef(true);
	}
	FollowWithGeom(SETTLING_TIME);
	PhysicQueueGeomSync(m_Contact, this);
	ReadSolidShadow(*this, m_pShadow, *settings, "door");
}

void CDoor::ReadPortals(CScript& settings) {
	std::fill(std::begin(m_aPortals), std::end(m_aPortals), -1);
	m_nPortals = 0;
	for (bool found = settings.FindKeyword("portalctl", true); found && m_nPortals < MOST_PORTALS;
	     found = settings.FindKeyword("portalctl", false)) {
		const i32 id = settings.ReadInt();
		const i32 portal = gm->pWorld->FindPortal(id | LEVEL_MODEL_BIT);
		if (portal == -1) {
			gm->Warning(0, "WARN : CDoor::ReadPropertiesFromScript(%s) : Incorrect model ID for portal %d", GetPrintName(), id);
		} else if (std::find(m_aPortals, m_aPortals + m_nPortals, portal) == m_aPortals + m_nPortals) {
			m_aPortals[m_nPortals++] = portal;
			g_pEM->ResetPortal(portal, IsOpened());
		}
	}
}

// --- Frame

i32 CDoor::Update() {
	static constexpr u32 AFTER_ANIMATION = 500;
	const ProfileSection section("CDoor::Update");
	m_fPassRadius = PASS_RADIUS;
	if (!CEntity::Update()) {
		return 0;
	}
	const QVec3 before = origin;
	FollowModel();
	if (!IsAnimDone()) {
		m_dwGeomSyncUntil = GetGameTime() + AFTER_ANIMATION;
	} else {
		m_bAnimating = false;
	}
	if (origin != before) {
		m_dwState |= ESB_CHANGED_BY_EVENT; // the door of a lift moves with it
	}
	if (m_bAnimating) {
		g_pEM->WakeEntity(this, AFTER_ANIMATION); // it must run even where nobody sees it
	} else if (m_dwState2 & ESB2_CLOSING) {
		m_dwState2 &= ~ESB2_CLOSING; // scripts tell that it is closed when it begins to close, and one still looks through
		ChangePortals(false);
	}
	if (GetGameTime() < m_dwGeomSyncUntil) {
		m_dwState |= ESB_CHANGED_BY_EVENT;
	}
	if (m_dwState & ESB_CHANGED_BY_EVENT) {
		PhysicQueueGeomSync(m_Contact, this);
	}
	return 1;
}

// A model from a file, which a script has given it, moves with the door instead.
void CDoor::FollowModel() {
	if (HasLevelModel()) {
		origin = BBoxCenter(*GetWorldBoxCached());
	}
}

void CDoor::FollowWithGeom(u32 milliseconds) {
	m_dwGeomSyncUntil = GetGameTime() + milliseconds;
	g_pEM->WakeEntity(this, i32(milliseconds));
}

BBox* CDoor::GetWorldBox() {
	return m_pModel ? TakeWorldBox(GetTurnedModelBox(*this)) : CEntity::GetWorldBox();
}

CPhysicShadow* CDoor::GetMover() {
	return m_pShadow;
}

void CDoor::OnPendingAction() {
	CEntity::OnPendingAction();
	FollowModel();
}

void CDoor::OnPhysicTouch() {
	if (WasTouchedByPhysic(m_Contact)) {
		m_dwTouchedUntil = GetGameTime() + m_nForcedTriggeredTimeDelta;
	}
}

// This is exact even for a hinged door, whose world box is much larger.
void CDoor::TraceAgainst(TraceRequest& request) {
	TraceAgainstModelBox(request, this);
}

void CDoor::DebugDraw() {
	CEntity::DebugDraw();
	if (!game_debugentities && !game_drawdynamiccollision) {
		return;
	}
	if (gm->pRender) {
		gm->pRender->DrawSphere(&m_vCentre, 200, 0xFFFFFFFF);
	}
	DrawLevelText(origin, "%d %.2f %s            %s", dwNumber, f64(m_fWorldRadius), IsOpened() ? "O P E N E D" : "C L O S E D",
	              IsLocked() ? "L O C K E D" : "U N L O C K E D");
}

// --- Open and closed

void CDoor::ChangePortals(bool open) {
	for (i32 i = 0; i < m_nPortals; i++) {
		g_pEM->SetPortalOpen(m_aPortals[i], open);
	}
}

void CDoor::RaiseAlarm() {
	static constexpr i32 SOUND_OF_DOOR = 5;
	if (g_pAIManager) {
		g_pAIManager->BroadcastEvent(MakeEvent(ET_AISound, dwNumber, SOUND_OF_DOOR), ET_ACTOR);
	}
}

void CDoor::PlayDoorSound(i32 sound) {
	if (sound != -1) {
		PlaySound(CHAN_AUTO, sound);
	}
}

// A hidden door moves, too, so it must know how it stands when it is shown again.
void CDoor::EH_OpenDoor(CEvent* event) {
	const bool wasOpened = IsOpened(), opens = event->args.GetInt(0);
	SetBits(m_dwState, ESB_OPENED, opens);
	if (opens && !(dwFlags & EF_HIDDEN)) {
		PlayDoorSound(m_nOpenSound);
		RaiseAlarm();
	}
	if (opens == wasOpened) {
		return;
	}
	if (!opens) {
		m_dwState2 |= ESB2_CLOSING;
		g_pEM->WakeEntity(this, 1);
	} else if (m_dwState2 & ESB2_CLOSING) {
		m_dwState2 &= ~ESB2_CLOSING;
	} else {
		ChangePortals(true);
	}
}

void CDoor::EH_LockDoor(CEvent* event) {
	SetBits(m_dwState, ESB_LOCKED, event->args.GetInt(0));
	g_pEM->WakeEntity(this, 1); // somebody may be waiting there
}

// A hidden door keeps its portals open, too.
void CDoor::EH_Hide(CEvent* event) {
	const bool wasHidden = dwFlags & EF_HIDDEN;
	CEntity::EH_Hide(event);
	const bool isHidden = dwFlags & EF_HIDDEN;
	if (isHidden != wasHidden) {
		ChangePortals(isHidden);
	}
}

// So does one that is gone: nobody could open them any more.
void CDoor::EH_Delete(CEvent* event) {
	CEntity::EH_Delete(event);
	if (m_dwState & ESB_DELETED) { // the door of a lift stays
		Send(MakeEvent(ET_Hide, -1, 1));
	}
}

void CDoor::EH_SetAnim(CEvent* event) {
	if (!std::strcmp(event->args.GetString(0), "close")) {
		PlayDoorSound(m_nCloseSound);
	}
	CEntity::EH_SetAnim(event);
	m_bAnimating = true;
	g_pEM->WakeEntity(this, 1); // a script may have told it directly
}

// --- The AI's movers

// A mover that is clearly nearer takes the passage over. But for who has waited while others came through one after the other it is kept free
// until he is through.
bool CDoor::RequestPassage(const CEntity* mover, bool hasWaited) {
	static constexpr f32 CLEARLY = 100;
	static constexpr f32 IN_THE_DOORWAY = 600, ALMOST_THERE = 1500; // who waits farther away lets them through before he comes
	static constexpr f32 GRANT = 0.1f, KEPT_FREE = 4;               // seconds
	if (!mover) {
		return true;
	}
	const auto distanceOf = [this](const CEntity& entity) {
		return std::hypot(entity.origin.x - m_vCentre.x, entity.origin.z - m_vCentre.z);
	};
	const bool isPasser = m_nPasser == mover->GetRef();
	const CEntity* passer = g_fAITime < m_fPassGrantEnd && !isPasser ? m_nPasser.Get() : nullptr;
	if (passer && passer->m_dwType == ET_ACTOR) {
		const f32 way = distanceOf(*passer), ownWay = distanceOf(*mover);
		const bool isKeptFree = m_fPassGrantEnd - g_fAITime > 2 * GRANT;
		if (isKeptFree && Dot(passer->m_vVelocity, m_vCentre - passer->origin) >= 0) {
			return ownWay < ALMOST_THERE;
		}
		if (!isKeptFree && way - ownWay < CLEARLY && (!hasWaited || way < IN_THE_DOORWAY)) {
			return false;
		}
	}
	const f32 end = g_fAITime + (hasWaited ? KEPT_FREE : GRANT);
	m_fPassGrantEnd = isPasser ? std::max(m_fPassGrantEnd, end) : end;
	m_nPasser = mover->GetRef();
	return true;
}

// --- Saves

void CDoor::Archive(CMedia& media) {
	MarkClass(media, "CDoor");
	CEntity::Archive(media);
	m_Contact.Archive(media);
	for (i32& portal : m_aPortals) {
		media.ArchiveUnsigned(portal);
	}
	ArchiveGameTime(media, m_dwGeomSyncUntil);
	ArchiveGameTime(media, m_dwTouchedUntil);
	media.Archive(m_nForcedTriggeredTimeDelta);
	media.Archive(m_nPortals);
	media.Require(m_nPortals >= 0 && m_nPortals <= MOST_PORTALS, "number of a door's portals");
	ArchiveUnsignedIndex(m_nPasser, media);
	media.Archive(m_fPassGrantEnd);
	media.Archive(m_fPassRadius);
	media.Archive(m_vCentre);
	if (media.failed) {
		m_nPortals = 0;
		return;
	}
	if (!media.saving) {
		for (i32 portal : m_aPortals) {
			if (portal >= 0 && portal < gm->pWorld->GetPortalCount()) {
				gm->pWorld->SetPortalState(portal, IsOpened());
			}
		}
		if (room >= 0 && room < MAX_ROOMS) {
			g_pEM->m_Rooms[room].AddRef(false);
		}
		// At its first update it either sleeps again or continues to play. A model from a file may play without end.
		m_bAnimating = HasLevelModel() && !IsAnimDone();
	}
	ArchiveSolidShadow(*this, m_pShadow, media);
}
