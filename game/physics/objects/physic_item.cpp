#include "game/physics/objects/physic_item.h"

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "game/ai/ai_manager.h"
#include "game/core/level_text.h"
#include "game/core/resource_handles.h"
#include "game/effects/sound_channels.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/world/physic_cvars.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/weapon_ids.h"
#include "game/weapons/weapon_manager.h"

static constexpr i32 COMPAS_HEALTH = 5, COMPAS_HEALTH_GONE = 8;

const EventTable<CPhysicItem> CPhysicItem::s_Events = {
	{ET_ItemParms, &CPhysicItem::EH_ItemParms},
	{ET_PickupSound, &CPhysicItem::EH_PickupSound},
	{ET_BoundBox, &CPhysicItem::EH_BoundBox},
	{ET_AlwaysBlink, &CPhysicItem::EH_AlwaysBlink},
};

CPhysicItem::CPhysicItem() : m_WorldPickupBox(localBox), m_fMaxHitPoints(m_fHealth) {
	m_dwType = ET_PHYSICITEM;
	m_dwState |= ESB_ACTIVE;
	m_pWorldBox = &m_WorldPickupBox;
}

CPhysicItem::~CPhysicItem() {
	LeaveAI();
}

// --- Settings

void CPhysicItem::EH_PickupSound(CEvent* event) {
	m_nPickupSound = RegisterSound(event->args.GetString(1));
}

void CPhysicItem::EH_BoundBox(CEvent* event) {
	m_LocalPickupBox = {event->args.GetVector(1), event->args.GetVector(2)};
}

void CPhysicItem::EH_AlwaysBlink(CEvent* event) {
	dwRenderFlags |= ERF_ALWAYS_BLINKING;
	m_ItemInfo.m_bSecondFlag = true;
}

void CPhysicItem::LoadModel(const char* path) {
	CPhysicItemBase::LoadModel(path);
	m_ItemInfo.m_nValue = m_ItemInfo.m_nInitialValue;
}

// --- In and out of the world

void CPhysicItem::ShowInCompas(i32 kind) {
	if (m_ItemInfo.m_nItemType == AIT_HEALTH) {
		g_pEM->UpdateCompasData(origin.x, origin.y, origin.z, m_nUID, dwNumber, kind);
	}
}

void CPhysicItem::LeaveAI() {
	if (g_pAIManager && m_ItemInfo.m_nAIIndex != -1) {
		g_pAIManager->UnregisterItem(this);
	}
	m_ItemInfo.m_nAIIndex = -1;
}

void CPhysicItem::Place(const QVec3& position, const QVec3 rotation[3], i32 newRoom) {
	CPhysicItemBase::Place(position, rotation, newRoom);
	m_dwState = (m_dwState & ~ESB_PICKED) | ESB_ACTIVE | ESB_BLINKING_ITEM;
	m_dwPlaceTime = m_nLocalClockBase;
	m_fHealth = m_fMaxHitPoints;
	m_WorldPickupBox = BBoxMoved(m_LocalPickupBox, origin);
	ShowInCompas(COMPAS_HEALTH);
	const bool isWeapon = m_ItemInfo.m_nItemType == AIT_WEAPON;
	if (isWeapon && g_pAIManager) {
		m_ItemInfo.m_nAIIndex = g_pAIManager->RegisterItem(this);
	}
	if ((isWeapon || m_ItemInfo.m_nItemType == AIT_INFINITY_WEAPON) && m_ItemInfo.m_nSubType != EWI_TOTAL && g_pWeaponMgr) {
		g_pWeaponMgr->PrecacheWeaponModels(m_ItemInfo.m_nSubType);
	}
}

void CPhysicItem::ReturnToPool() {
	if (!IsRemoved()) {
		ShowInCompas(COMPAS_HEALTH_GONE);
		LeaveAI();
		CPhysicItemBase::ReturnToPool();
		m_dwState &= ~ESB_ACTIVE; // so that nobody can take it a second time
		m_ItemInfo.m_nValue = m_ItemInfo.m_nInitialValue;
		m_nUID = EntityUid(g_pEM->m_nNextUID++); // what follows it, or is led by a script with it, doesn't pass to the next one
	}
}

void CPhysicItem::OnPickedUp(CEntity* by) {
	if (m_nPickupSound != -1) {
		PlaySound(CHAN_ITEM, m_nPickupSound);
	}
	CLuaScript::OnPickup(dwNumber, by->dwNumber, "");
	Destroy();
}

i32 CPhysicItem::Update() {
	if (!IsHidden()) {
		EndJumpSince(m_dwPlaceTime);
	}
	const i32 result = CPhysicItemBase::Update();
	m_WorldPickupBox = BBoxMoved(m_LocalPickupBox, origin);
	return result;
}

// --- Boxes

BBox* CPhysicItem::GetWorldBox() {
	const BBox& box = *GetLocalBox();
	const f32 growth = game_physic_item_trace_grow.Float();
	return TakeWorldBox(BBoxMoved({box.min * growth, box.max * growth}, origin));
}

// Players who look for an item needn't aim exactly.
void CPhysicItem::TraceAgainst(TraceRequest& request) {
	TraceParts(request, request.kind == TRK_ITEM_SEARCH ? game_physic_item_trace_grow.Float() : 1);
}

// --- Saving and debugging

void CPhysicItem::Archive(CMedia& media) {
	CPhysicItemBase::Archive(media);
	m_ItemInfo.Archive(media);
	media.ArchiveUnsigned(m_nPickupSound);
	ArchiveGameTime(media, m_dwPlaceTime);
	media.Archive(m_WorldPickupBox);
	media.Archive(m_LocalPickupBox);
	media.Archive(m_fMaxHitPoints);
}

void CPhysicItem::DebugDraw() {
	static constexpr u32 PALE = 0x50F0F0F0;
	if (!gm->pRender || (IsHidden() && !game_physic_draw_hidden)) {
		return;
	}
	CPhysicItemBase::DebugDraw();
	gm->pRender->DrawBox(&m_WorldPickupBox, PALE, nullptr, false);
	const QVec3 above = origin + QVec3{0, 600, 0};
	const CAIItemInfo& info = m_ItemInfo;
	if (info.m_nItemType == AIT_HEALTH) {
		DrawLevelText(above, "%d", info.m_nValue);
	} else if (info.m_nItemType == AIT_WEAPON || info.m_nItemType == AIT_AMMO) {
		const bool isWeapon = info.m_nItemType == AIT_WEAPON;
		const i32 ammo = isWeapon && g_pWeaponMgr ? g_pWeaponMgr->GetWeaponAmmoType(info.m_nSubType, 0) : info.m_nSubType;
		DrawLevelText(above, "%d %d", ammo, info.m_nValue);
	}
}
