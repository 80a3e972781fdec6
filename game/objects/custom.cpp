#include "game/objects/custom.h"

#include <algorithm>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/render.h"
#include "engine/skip_bits.h"
#include "engine/stream/media.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/level_text.h"
#include "game/core/text/tokenizer.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/solid_object.h"
#include "game/physics/shadows/common_shadow.h"
#include "game/scripting/lua/lua_script.h"

const EventTable<CCustom> CCustom::s_Events = {
	{ET_Active, &CCustom::EH_Active},
	{ET_WalkingOn, &CCustom::EH_WalkingOn},
	{ET_WalkingOff, &CCustom::EH_WalkingOff},
	{ET_SetScriptCam, &CCustom::EH_SetScriptCam},
	{ET_LockUnlockNodes, &CCustom::EH_LockUnlockNodes},
	{ET_ForceUpdateGeom, &CCustom::EH_ForceUpdateGeom},
	{ET_InflictDamage, &CCustom::EH_InflictDamage},
	{ET_Delete, &CCustom::EH_Delete},
};

CCustom::CCustom() {
	m_dwType = ET_CUSTOM;
	g_pEM->AddEntityToLists(this, RLB_SHOOTABLE | RLB_PVS);
}

CCustom::~CCustom() {
	DeleteSolidShadow(m_pShadow, m_Contact);
}

// --- Settings

// The level object itself is the model.
void CCustom::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = object;
	CEntity::ReadPropertiesFromScript(settings, object);
	if (settings->FindKeyword("ladder", true)) {
		g_pEM->AddEntityToLists(this, RLB_LADDER);
		SetPhysicSurface(m_nSurface | LETS_SIGHT_PASS | LETS_SHOTS_PASS);
	}
	m_bbLastBox = *GetWorldBoxCached();
	if (!m_pModel) {
		origin = BBoxCenter(m_bbLastBox);
	} else if (HasLevelModel()) { // entities share a model from a file, so that has no place of its own
		m_pModel->GetTransform(&origin, nullptr);
	}
	if (room >= 0 && room < MAX_ROOMS) {
		g_pEM->m_Rooms[room].AddRef(true);
	}
	PhysicQueueGeomSync(m_Contact, this);
	ReadSolidShadow(*this, m_pShadow, *settings, "");
	CheckSize();
	if (settings->FindKeyword("fly_node_locker", true)) {
		m_bFlyNodeLocker = true;
		m_NodeLock.Lock(*this, NSK_FLY);
	}
}

void CCustom::CheckSize() {
	BBox bounds = {};
	if (m_pModel) {
		m_pModel->GetBounds(0x100, &bounds);
	}
	if (Distance(bounds.min, bounds.max) < 1 && !(dwFlags & EF_NOT_SOLID)) {
		gm->Warning(0, "Entity '%s' from room '%s' too small by size and has SOLID flag", GetPrintName(), GetRoomName());
	}
}

// --- Frame

// Even the smallest turn counts, and so does a model that grows.
bool CCustom::HasMoved(const BBox& box, const QVec3& place, const QEuler& before) {
	static constexpr f32 SMALLEST = 0.0001f;
	const QVec3 turned = {angles.elevation - before.elevation, angles.heading - before.heading, angles.roll - before.roll};
	const auto squared = [](const QVec3& way) { return VectorLengthSquared(way); };
	f32 change = squared(place - origin) + VectorLength(turned);
	if (change < SMALLEST) {
		change = squared(box.min - m_bbLastBox.min);
	}
	if (change < SMALLEST) {
		change = squared(box.max - m_bbLastBox.max);
	}
	return change > 0;
}

bool CCustom::Move() {
	const BBox box = *GetWorldBoxCached();
	const QEuler before = angles;
	QVec3 place = origin;
	if (m_pModel) {
		if (HasLevelModel()) {
			m_pModel->GetTransform(&place, nullptr);
		}
		UpdateModelAxes();
		QMatrix3 axes;
		std::copy_n(m_mModelAxes, 3, axes.rows);
		angles = Matrix3ToAngles(axes);
	}
	const bool moved = HasMoved(box, place, before);
	const bool isAnimating = !IsAnimDone() && (m_dwState & ESB_LEVEL_MODEL);
	if (GetGameTime() < m_dwGeomSyncUntil || moved || isAnimating) {
		m_dwState |= ESB_CHANGED_BY_EVENT;
	}
	if (m_dwState & ESB_CHANGED_BY_EVENT) {
		PhysicQueueGeomSync(m_Contact, this);
		if (m_bFlyNodeLocker) {
			m_NodeLock.Lock(*this, NSK_FLY);
		}
	}
	m_bbLastBox = box;
	origin = place;
	return moved;
}

i32 CCustom::Update() {
	if (m_nScriptCamRequest != -1) {
		g_pEM->SetCutsceneCamera(m_nScriptCamRequest ? dwNumber : NO_ENTITY);
		m_nScriptCamRequest = -1;
	}
	OnPhysicTouch(); // an object that is hit runs, but only one that moves gets its geom updated
	return CEntity::Update();
}

BBox* CCustom::GetWorldBox() {
	return m_pModel ? TakeWorldBox(GetTurnedModelBox(*this)) : CEntity::GetWorldBox();
}

CPhysicShadow* CCustom::GetMover() {
	return m_pShadow;
}

void CCustom::OnPhysicTouch() {
	if (WasTouchedByPhysic(m_Contact)) {
		m_dwTouchedUntil = GetGameTime() + m_nTouchDuration;
	}
}

void CCustom::DebugDraw() {
	CEntity::DebugDraw();
	if (game_debugentities && (m_dwListMask & RLB_LADDER)) {
		DrawLevelText(origin, "LADDER");
	}
	if (game_drawpushers && !(dwFlags & EF_NOT_COUNTED) && gm->pRender) {
		gm->pRender->DrawBox(GetWorldBoxCached(), 0xFFFF0000, nullptr, false);
	}
}

// --- Events

void CCustom::EH_Active(CEvent* event) {
	SetBits(m_dwState, ESB_ACTIVE, event->args.GetInt(0));
}

void CCustom::EH_WalkingOn(CEvent* event) {
	m_nWalkers++;
	m_dwState |= ESB_CREWED;
}

void CCustom::EH_WalkingOff(CEvent* event) {
	m_nWalkers -= m_nWalkers > 0;
	if (m_nWalkers == 0) {
		m_dwState &= ~ESB_CREWED;
	}
}

void CCustom::EH_SetScriptCam(CEvent* event) {
	m_nScriptCamRequest = event->args.GetInt(0);
	g_pEM->WakeEntity(this, 1); // the next update carries it out
}

void CCustom::EH_ForceUpdateGeom(CEvent* event) {
	static constexpr i32 SYNC_TIME = 100;
	m_dwGeomSyncUntil = GetGameTime() + SYNC_TIME;
	g_pEM->WakeEntity(this, SYNC_TIME);
}

void CCustom::EH_InflictDamage(CEvent* event) {
	static constexpr u32 KIND_OF_DAMAGE = 0x88FFFFFF;
	const CVarsContainer& args = event->args;
	const CEntity* attacker = g_pEM->GetEntityAt(args.GetInt(1));
	CLuaScript::OnDamage(dwNumber, attacker ? attacker->dwNumber : -1, -1, u32(args.GetInt(3)) & KIND_OF_DAMAGE, args.GetFloat(2));
}

// --- Saves

void CCustom::Archive(CMedia& media) {
	MarkClass(media, "CCustom");
	CEntity::Archive(media);
	m_Contact.Archive(media);
	media.Archive(m_bbLastBox);
	media.Archive(m_nWalkers);
	ArchiveGameTime(media, m_dwGeomSyncUntil);
	ArchiveGameTime(media, m_dwTouchedUntil);
	media.Archive(m_nTouchDuration);
	media.ArchiveUnsigned(m_nScriptCamRequest);
	media.Archive(m_bFlyNodeLocker);
	media.Mark("<linklocker>");
	m_NodeLock.Archive(media);
	ArchiveSolidShadow(*this, m_pShadow, media);
}
