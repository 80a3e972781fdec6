#include "game/objects/items/item.h"

#include <cstdlib>
#include <cstring>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/number_text.h"
#include "engine/render.h"
#include "engine/skip_bits.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "engine/world.h"
#include "game/ai/ai_manager.h"
#include "game/clients/player_messages.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/resource_handles.h"
#include "game/core/text/tokenizer.h"
#include "game/effects/sound_channels.h"
#include "game/entities/entity_list.h"
#include "game/entities/entity_pool.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/items/item_helpers.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/weapon_manager.h"

static constexpr i32 MOST_ITEMS = 251;
static EntityPool<CItem, MOST_ITEMS> s_Pool;

const EventTable<CItem> CItem::s_Events = {
	{ET_ItemParms, &CItem::EH_ItemParms},   {ET_PickupSound, &CItem::EH_PickupSound},
	{ET_StopAction, &CItem::EH_StopAction}, {ET_Respawn, &CItem::EH_Respawn},
	{ET_Blink, &CItem::EH_Blink},           {ET_Hide, &CItem::EH_Place},
	{ET_SetPosition, &CItem::EH_Place},     {ET_Teleport, &CItem::EH_Place},
	{ET_BoundBox, &CItem::EH_BoundBox},
};

CItem::CItem() : m_nSingleWeaponId(EWI_TOTAL) {
	m_dwType = ET_ITEM;
	dwFlags |= EF_NO_MODEL_BOX;
	m_dwState |= ESB_ACTIVE | ESB_BLINKING_ITEM;
	m_pWorldBox = &m_WorldPickBox;
	g_pEM->AddEntityToLists(this, RLB_PVS);
}

CItem::~CItem() {
	if (g_pAIManager) {
		g_pAIManager->UnregisterItem(this);
	}
}

void* CItem::operator new(size_t size) noexcept {
	void* memory = s_Pool.Take();
	if (!memory) {
		gm->Warning(0, "No more than %d items can exist at a time", MOST_ITEMS);
	}
	return memory;
}

void CItem::operator delete(void* memory) {
	s_Pool.Give(memory);
}

void CItem::InitPool() {
	s_Pool.Relink();
}

// --- Settings

void CItem::EH_ItemParms(CEvent* event) {
	const CVarsContainer& args = event->args;
	const i32 previousType = m_nItemType;
	ReadType(event);
	if (m_nItemType != previousType) {
		m_nEntryCount = 0; // the model describes another kind of crate
	}
	if (IsCrate()) {
		m_dwState &= ~ESB_BLINKING_ITEM;
		AddEntry(event);
	} else if (m_nItemType == AIT_SPECIAL && g_gamemode) {
		if (m_nRespawnInterval < 0 && !strcmp(args.GetString(4), "powerup")) {
			m_nRespawnInterval = game_cfg_mp_respawn_interval_powerup.Int();
		}
		if (args.count > 5 && m_PowerUpName.IsEmpty()) {
			SetText(m_PowerUpName, args.GetString(5));
		}
	}
}

void CItem::EH_PickupSound(CEvent* event) {
	m_nPickupSound = RegisterSound(event->args.GetString(1));
}

void CItem::EH_Blink(CEvent* event) {
	SetBits(m_dwState, ESB_BLINKING_ITEM, event->args.GetInt(1));
}

// A second box makes the item solid. It is then surrounded by the box for picking it up.
void CItem::EH_BoundBox(CEvent* event) {
	const CVarsContainer& args = event->args;
	CEntity::EH_BoundBox(event);
	m_LocalPickBox = *GetLocalBox();
	m_WorldPickBox = *GetWorldBoxCached();
	if (args.count > 4) {
		m_bPickBoxMode = true;
		dwFlags &= ~EF_NO_MODEL_BOX;
		m_LocalPickBox = {args.GetVector(3), args.GetVector(4)};
		m_WorldPickBox = BBoxMoved(m_LocalPickBox, origin);
	}
}

void CItem::ReadInterval(CScript& settings) {
	const struct {
		const char* word;
		i32 interval;
	} types[] = {
		{"health", game_cfg_mp_respawn_interval_health.Int()},
		{"weapon", game_cfg_mp_respawn_interval_weapon.Int()},
		{"ammo", game_cfg_mp_respawn_interval_ammo.Int()},
		{"powerup", game_cfg_mp_respawn_interval_powerup.Int()},
	};
	if (settings.FindKeyword("item_type", true)) {
		TShortString word;
		settings.ReadString(word, true);
		bool isKnown = false;
		for (const auto& type : types) {
			if (!strcmp(type.word, word.text)) {
				m_nRespawnInterval = type.interval;
				isKnown = true;
			}
		}
		if (!isKnown) {
			gm->Warning(0, "Invalid item_type! %s", word.text);
		}
		// Searches from here on, because the type itself is the same word.
		if (!strcmp(word.text, "powerup") && settings.FindKeyword("powerup", false)) {
			settings.ReadString(m_PowerUpName, true);
		}
	}
	if (settings.FindKeyword("respawn_interval", true)) {
		m_nRespawnInterval = FloatToInt(settings.ReadFloat() * 1000.0f);
	}
}

void CItem::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	CEntity::ReadPropertiesFromScript(settings, object);
	bool isOff = false;
	if (settings->FindKeyword("switched", true)) {
		TShortString word;
		settings->ReadString(word);
		isOff = !strcmp(word.text, "off");
		m_nActivationTime = GetGameTime();
	}
	ReadInterval(*settings);
	RegisterAtAI();
	if (isOff && m_nRespawnInterval > 0) {
		m_dwState &= ~ESB_ACTIVE;
		m_nPickedTime = GetGameTime();
		Show(false);
	} else {
		Respawn();
	}
	if (m_bPickBoxMode) {
		BecomeSolid();
	}
	ParseAttachedItems();
}

void CItem::RunInitServer(const TShortString& modelName) {
	CEntity::RunInitServer(modelName);
	RegisterAtAI();
}

void CItem::RegisterAtAI() {
	if (g_pAIManager) {
		g_pAIManager->UnregisterItem(this);
		m_nAIIndex = g_pAIManager->RegisterItem(this);
	}
}

void CItem::SetOrigin(const QVec3& position) {
	CEntity::SetOrigin(position);
	m_bPendingPlacement |= m_bPickBoxMode;
}

// Shots can then hit it too, whatever its settings say.
void CItem::BecomeSolid() {
	SetFlags(false, EF_NOT_SOLID);
	if (room >= 0 && room < g_pEM->m_nRooms) {
		g_pEM->m_Rooms[room].AddRef(false);
	}
	m_bPendingPlacement = true;
	SetPhysicSurface(m_nSurface & ~LETS_SHOTS_PASS);
}

// --- What hangs on it

bool CItem::HasAttachment(i32 slot) {
	const char* item = m_pModel->GetSlotItem(GetItemSlotName(slot));
	if (!item || !*item) {
		return false;
	}
	if (g_pWeaponMgr) {
		g_pWeaponMgr->PrecacheWeapon(item);
	}
	const i32 model = GetItemsTableEntryModel(item);
	if (model == -1) {
		gm->Warning(0, "'CItem::ParseAttachedItems' note for the '%s' \n not exist in the itemstable for this level", item);
		return false;
	}
	IModel* attached = gm->pWorld->GetModel(model);
	if (attached && attached->FindTag("attach") == -1) {
		gm->Error(2, "Attached item model '%s', have not tag 'attach'", attached->GetName());
	}
	return true;
}

void CItem::ParseAttachedItems() {
	m_dwFullMask = 0;
	for (i32 slot = 0; m_pModel && slot < eAttSlotTotal; slot++) {
		m_dwFullMask |= HasAttachment(slot) ? 1u << slot : 0;
	}
	m_dwAvailableMask = dwAttachedItems = m_nRespawnInterval > 0 ? m_dwFullMask : 0;
	const bool isWeapon = m_nItemType == AIT_WEAPON || m_nItemType == AIT_INFINITY_WEAPON;
	if (isWeapon && m_nSubType != EWI_TOTAL && g_pWeaponMgr) {
		g_pWeaponMgr->PrecacheWeaponModels(m_nSubType);
	}
}

// --- Offering, taking and returning

// Offers the item to everybody in the pick-up box until somebody takes it.
void CItem::Offer() {
	m_WorldPickBox = BBoxMoved(m_LocalPickBox, origin);
	if (IsCrate()) {
		Serve();
		return;
	}
	TEntityList list;
	g_pEM->GetEntitiesInBox(AddPlayerReach(m_WorldPickBox), ET_MONSTER, 0, &list);
	for (CEntity* entity : list) {
		if (entity->IsPresentIn(m_WorldPickBox) && entity->GetRef() != m_nGroundEntity && entity->TryPickUp(this, true)) {
			return;
		}
	}
}

void CItem::OnPickedUp(CEntity* by) {
	static constexpr u32 REMOVAL_DELAY = 2000;
	m_nLastActivator = TEntityRef(by);
	const bool isFlag = m_nItemType == AIT_FLAG;
	const bool stays = IsCrate() || m_nItemType == AIT_BASE || (isFlag && m_nRespawnInterval < 0);
	if (!stays) {
		m_dwState = (m_dwState & ~ESB_ACTIVE) | ESB_PICKED;
		Show(false);
		if (m_nPickupSound != -1) {
			by->PlaySound(isFlag ? CHAN_BODY : CHAN_ITEM, m_nPickupSound);
		}
		if (!isFlag) {
			m_nPickedTime = GetGameTime();
			if (m_nRespawnInterval < 0) {
				m_dwState |= ESB_DYING;
				m_nRemovalTime = GetGameTime() + REMOVAL_DELAY;
			}
		}
	}
	// The item is for the next player. Offered now, it would go to the same one again and again.
	if (g_gamemode && m_nItemType == AIT_WEAPON) {
		const char* weaponStay = g_pEM->GetServerConfigVar("weapon_stay");
		if (weaponStay && ParseInt(weaponStay) != 0) {
			MakeAvailable();
		}
	}
	CLuaScript::OnPickup(dwNumber, by->dwNumber, m_PowerUpName.text);
}

void CItem::Respawn() {
	MakeAvailable();
	Offer();
}

void CItem::MakeAvailable() {
	m_dwState = (m_dwState | ESB_ACTIVE) & ~(ESB_PICKED | ESB_DYING);
	SetHidden(false);
	Show(true);
	UpdateAnimStates(true);
	SetAnim(HasAnimations() && m_pModel->FindAnimation("not_picked") != -1 ? "not_picked" : "default", 0);
	SetValue(m_nInitialValue);
	m_nActivationTime = GetGameTime();
}

// Who stands where a script shows it or puts it can't walk into it. A scene that shows everything again doesn't bring back what somebody
// has taken.
void CItem::EH_Place(CEvent* event) {
	CEntity::ProcessEvent(event, true);
	if (dwFlags & EF_HIDDEN) {
		return;
	}
	if (IsActive()) {
		Offer();
		CallNextUser();
	} else {
		Show(false);
	}
}

void CItem::Show(bool show) {
	HideInPlace(!show);
	if (m_bPickBoxMode) {
		PhysicQueueGeomSync(m_Contact, this);
	}
}

bool CItem::HasAnimations() const {
	return m_pModel && m_pModel->GetPartCount(0) > 1;
}

void CItem::SetValue(i32 value) {
	if (m_nEntryCount == 0) {
		m_nValue = value;
	}
}

// --- Frame

i32 CItem::Update() {
	if (!CEntity::Update()) {
		return 0;
	}
	m_WorldPickBox = BBoxMoved(m_LocalPickBox, origin);
	if (IsCrate()) {
		UpdateCrate();
	}
	if ((m_dwState & ESB_DYING) && GetGameTime() >= m_nRemovalTime) {
		Delete();
	}
	if (IsActive()) {
		AdvanceModel();
		PlaceModel();
	} else if (m_nItemType != AIT_FLAG && m_nRespawnInterval > 0 && IsIntervalOver() && (dwRenderFlags & ERF_DRAWN)) {
		Respawn(); // unless a script has hidden it
	}
	return 1;
}

void CItem::PlaceModel() {
	if (m_bPendingPlacement && m_pModel) {
		m_bPendingPlacement = false;
		PhysicQueueGeomSync(m_Contact, this);
		UpdateModelAxes();
	}
}

BBox* CItem::GetWorldBox() {
	if (!m_bPickBoxMode || !m_pModel) {
		return CEntity::GetWorldBox();
	}
	BBox own;
	m_pModel->GetBounds(0x100, &own);
	UpdateModelAxes();
	BBox box = EMPTY_BOX;
	for (i32 corner = 0; corner < 8; corner++) {
		const f32 x = corner & 1 ? own.max.x : own.min.x;
		const f32 y = corner & 2 ? own.max.y : own.min.y;
		const f32 z = corner & 4 ? own.max.z : own.min.z;
		BBoxAddPoint(box, m_vModelOrigin + x * m_mModelAxes[0] + y * m_mModelAxes[1] + z * m_mModelAxes[2]);
	}
	return TakeWorldBox(box);
}

void CItem::DebugDraw() {
	static constexpr u32 GREY = 0x80808080;
	CEntity::DebugDraw();
	if (gm->pRender) {
		gm->pRender->DrawBox(&m_WorldPickBox, GREY, nullptr, false);
	}
}

// --- Saves

void CItem::Archive(CMedia& media) {
	MarkClass(media, "CItem");
	CEntity::Archive(media);
	ArchiveGameTime(media, m_nPickedTime);
	ArchiveGameTime(media, m_nActivationTime);
	media.ArchiveUnsigned(m_nRespawnInterval);
	ArchiveGameTime(media, m_nRemovalTime);
	media.ArchiveUnsigned(m_nItemType);
	media.ArchiveUnsigned(m_nValue);
	media.Archive(m_bFlag);
	media.ArchiveUnsigned(m_nInitialValue);
	for (i32 i = 0; i < 3; i++) { // once for each of the kinds
		media.ArchiveUnsigned(m_nSubType);
	}
	media.ArchiveUnsigned(m_nPickupSound);
	ArchiveIndex(m_nLastActivator, media);
	media.ArchiveUnsigned(m_nAIIndex);
	ArchiveRef(m_User, media);
	media.Archive(m_dwAvailableMask);
	media.ArchiveUnsigned(m_nEntryCount);
	media.Require(m_nEntryCount >= 0 && m_nEntryCount <= MOST_ENTRIES, "number of a crate's entries");
	media.ArchiveUnsigned(m_nBoxState);
	media.Archive(m_PowerUpName);
	for (i32 i = 0; i < MOST_ENTRIES; i++) {
		media.ArchiveUnsigned(m_aEntrySubType[i]);
		media.ArchiveUnsigned(m_aEntryAmount[i]);
		media.Archive(m_aEntryUnlimited[i]);
	}
	media.ArchiveSigned(m_dwFullMask);
	m_Contact.Archive(media);
	media.Archive(m_bPickBoxMode);
	media.Archive(m_WorldPickBox);
	media.Archive(m_LocalPickBox);
	media.Archive(m_bPendingPlacement);
	media.ArchiveUnsigned(m_nSingleWeaponId);
	if (!media.saving && m_bPickBoxMode && !media.failed) {
		PhysicQueueGeomSync(m_Contact, this);
		m_bPendingPlacement = true;
	}
}
