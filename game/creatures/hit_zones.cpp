// The present state of a creature's hit zones, and how hits wear out and knock off what it wears.
#include "game/creatures/hit_zones.h"
#include "game/creatures/damage_event.h"

#include <algorithm>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "game/core/ai_cvars.h"
#include "game/core/archive_owned.h"
#include "game/core/events/event.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/monster.h"
#include "game/effects/effects_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/items/items_table.h"
#include "game/physics/objects/base/physic.h"
#include "game/weapons/shots/hit_events.h"

static constexpr i32 NO_SLOT = eAttSlotTotal;

CHitZoneSet::CHitZoneSet() {}

CHitZoneSet::~CHitZoneSet() {
	DeleteZones();
}

void CHitZoneSet::DeleteZones() {
	for (i32 i = 0; m_pZones && i < m_nZones; i++) {
		TaggedDelete(m_pZones[i].pGeoms);
		TaggedDelete(m_pZones[i].pItem);
	}
	TaggedDelete(m_pZones);
	m_pZones = nullptr;
	m_nZones = 0;
}

static bool IsWorn(const THitZone& zone) {
	return zone.nType == HZT_PHYSIC_ITEM || zone.nType == HZT_ITEM;
}

static bool HasSlot(const CEntity* owner, i32 slot) {
	return slot >= 0 && slot < NO_SLOT && (owner->dwAttachedItems & 1u << slot);
}

bool CHitZoneSet::IsShown(const THitZone& zone) const {
	return zone.nType != HZT_EMPTY && (!IsWorn(zone) || HasSlot(m_pOwner, zone.nSlot));
}

void CHitZoneSet::AttachItemToZone(CPhysic* item) {
	THitZone* end = m_pZones + m_nZones;
	THitZone* zone = std::find_if(m_pZones, end,
	                              [item](const THitZone& any) { return any.nType == HZT_PHYSIC_ITEM && any.nSlot == item->m_nAttachSlot; });
	if (zone != end) {
		zone->Physic = item->GetRef();
	}
}

// --- Places

bool CHitZoneSet::IsStale() {
	return m_nZones > 0 && m_nFrame != i32(g_pEM->m_nFrameCounter);
}

void CHitZoneSet::UpdateZone(THitZone& zone) {
	QMatrix4 tag = IDENTITY_MATRIX;
	m_pOwner->GetTagMatrix(zone.nTag, tag, false);
	zone.vCentre = {};
	zone.Bounds = EMPTY_BOX;
	for (i32 i = 0; i < zone.nGeoms; i++) {
		THitZoneGeom& geom = zone.pGeoms[i];
		const QMatrix4 place = MatrixMultiply(geom.mOffset, tag);
		std::copy_n(Matrix3FromMatrix4(place).rows, 3, geom.mRotation);
		geom.vPosition = MatrixGetTranslation(place);
		zone.vCentre += geom.vPosition;
		BBox box = geom.LocalBox;
		BBoxAddBox(zone.Bounds, BBoxTransform(box, place));
	}
	if (zone.nGeoms > 0) {
		zone.vCentre = zone.vCentre / f32(zone.nGeoms);
		BBoxAddBox(m_Bounds, zone.Bounds);
	}
}

bool CHitZoneSet::UpdateBounds() {
	const i32 frame = i32(g_pEM->m_nFrameCounter);
	if (m_nFrame == frame) {
		return false;
	}
	m_nFrame = frame;
	if (m_nZones == 0) {
		m_Bounds = BBoxMoved(*m_pOwner->GetLocalBox(), m_pOwner->origin);
		return true;
	}
	m_Bounds = EMPTY_BOX;
	for (i32 i = 0; i < m_nZones; i++) {
		if (IsShown(m_pZones[i])) {
			UpdateZone(m_pZones[i]);
		}
	}
	return true;
}

// --- Questions

// Everything can be damaged except an invisible item that protects nothing.
bool CHitZoneSet::IsZoneDamageable(i32 zone) {
	return zone < 0 || zone >= m_nZones || (m_pZones[zone].dwItemFlags & (ITF_ARMOR | ITF_INVISIBLE)) != ITF_INVISIBLE;
}

u32 CHitZoneSet::GetZoneMask(i32 zone) {
	if (zone < 0 || zone >= m_nZones) {
		return 0;
	}
	switch (m_pZones[zone].nType) {
	case HZT_HEAD: {
		const bool isCreature = m_pOwner && (m_pOwner->m_dwType & ET_MONSTER);
		return isCreature && (static_cast<CMonster*>(m_pOwner)->m_dwMonsterFlags & MNF_IGNORES_HEAD_SHOTS) ? 0 : u32(MODF_HEADSHOT);
	}
	case HZT_RIGHT_ARM:
	case HZT_LEFT_ARM: return u32(MODF_HANDSHOT);
	case HZT_RIGHT_LEG:
	case HZT_LEFT_LEG: return u32(MODF_LEGSSHOT);
	default: return 0;
	}
}

i32 CHitZoneSet::GetZoneBodyRegion(i32 zone) {
	if (zone < 0 || zone >= m_nZones) {
		return 0;
	}
	switch (m_pZones[zone].nType) {
	case HZT_TORSO: return 2;
	case HZT_RIGHT_ARM:
	case HZT_LEFT_ARM:
	case HZT_NECK: return 1;
	default: return 0;
	}
}

void CHitZoneSet::SetZoneItemGuard(i32 zone, i32 slot) {
	if (zone >= 0 && zone < m_nZones && m_pZones[zone].pItem) {
		m_pZones[zone].pItem->nGuardSlot = slot;
	}
}

// --- Damage to what is worn

void CHitZoneSet::DetachZoneItem(i32 index, const CVarsContainer& damage) {
	enum : i32 { OWN_PUSH = 4 };
	THitZone& zone = m_pZones[index];
	CEntity* dropped = m_pOwner->DropAttachedItem(zone.nSlot);
	if (!dropped) {
		return;
	}
	PostPhysicPush(*dropped, damage.GetInt(1), VectorLength(damage.GetVector(4)), damage.GetVector(6), damage.GetVector(5), 0, OWN_PUSH);
	if (zone.pItem && zone.pItem->nEffect != -1 && (zone.dwItemFlags & ITF_EFFECT)) {
		if (EventPtr crush = NewDamage(NO_ENTITY, damage.GetInt(1), -1, MOD_CRUSH)) {
			dropped->Post(std::move(crush));
		}
	}
	if (zone.nSlot != eAttSlotSecondGun) {
		TaggedDelete(zone.pItem);
		zone.pItem = nullptr;
	}
}

// A shot to the head knocks off the hat, however strong the hat is.
bool CHitZoneSet::KnockOffHeadgear(i32 index, const CVarsContainer& damage) {
	IModel* model = m_pOwner->m_pModel;
	const THitZone& zone = m_pZones[index];
	if (!model || !IsWorn(zone)) {
		return true;
	}
	i32 head = model->FindTag("Bip01_Head");
	if (head == -1) {
		head = model->FindTag("Bip02_Head");
	}
	if (head == -1) {
		if (g_developer) {
			gm->Printf("%s: Warning: Can't find 'Bip01_Head' or 'Bip02_Head' tag in model '%s'", m_pOwner->GetPrintName(),
			           model->GetName());
		}
		return false;
	}
	if (model->GetParentBone(zone.nTag) == head && !(zone.dwItemFlags & ITF_INVISIBLE)) {
		DetachZoneItem(index, damage);
	}
	return true;
}

void CHitZoneSet::WearDown(i32 index, const CVarsContainer& damage, bool isBlast) {
	static constexpr f32 DESTROYED = -1;
	THitZone& zone = m_pZones[index];
	THitZoneItem* item = zone.pItem;
	if (!item || !IsWorn(zone) || !IsZoneDamageable(index)) {
		return;
	}
	const bool isOpen = item->nEffect == -1 && !HasSlot(m_pOwner, item->nGuardSlot);
	const bool endsOwner = item->nEffect != -1 && g_pEffMgr && g_pEffMgr->GetEffectDamage(item->nEffect) >= m_pOwner->GetHealth();
	if (!isOpen && !endsOwner) {
		return;
	}
	const f32 left = item->fStrength - damage.GetFloat(2);
	item->fStrength = left <= 0 ? DESTROYED : left;
	if (item->fStrength >= 0 && !isBlast) {
		return;
	}
	if (zone.dwItemFlags & ITF_INVISIBLE) {
		zone.dwItemFlags &= ~u32(ITF_ARMOR); // it no longer protects, but stays visible
	} else if (!(zone.dwItemFlags & ITF_ONLYWOUNDED)) {
		zone.dwItemFlags &= ~u32(ITF_ARMOR);
		DetachZoneItem(index, damage);
	}
}

bool THitZone::Shelters(i32 mod) const {
	return (dwItemFlags & ITF_THINHAT) || ((dwItemFlags & ITF_ARMOR) && !IsPiercingMod(mod));
}

const THitZone* CHitZoneSet::ResolveHit(CEvent* event) {
	const CVarsContainer& damage = event->args;
	WearDownItems(damage);
	const i32 zone = damage.count > 7 ? damage.GetInt(7) : -1;
	return zone >= 0 && zone < m_nZones ? &m_pZones[zone] : nullptr;
}

void CHitZoneSet::WearDownItems(const CVarsContainer& damage) {
	static constexpr i32 ITEM_DAMAGED = 0x20000, ZONE_BITS = 0xFFFF;
	const i32 mod = damage.GetInt(3);
	const bool isBlast = IsBlastMod(GetPlainMod(mod)), isHeadShot = mod & MODF_HEADSHOT;
	if (damage.count <= 7 && !isBlast) {
		return;
	}
	const auto wearDown = [&](i32 zone) {
		if (isHeadShot && !isBlast) {
			return KnockOffHeadgear(zone, damage);
		}
		WearDown(zone, damage, isBlast);
		return true;
	};
	if (isBlast || isHeadShot) {
		for (i32 i = 0; i < m_nZones && wearDown(i); i++) {
		}
		return;
	}
	const bool struckItem = damage.count > 8 && (damage.GetInt(8) & ITEM_DAMAGED);
	const i32 zone = struckItem ? damage.GetInt(8) & ZONE_BITS : damage.GetInt(7);
	if (zone >= 0 && zone < m_nZones) {
		wearDown(zone);
	}
}

// --- Debug drawing

static struct {
	EntityUid owner = EntityUid::None;
	i32 zone = -1;
} s_Marked;

void CHitZoneSet::MarkZone(i32 zone) const {
	s_Marked = {m_pOwner->m_nUID, zone};
}

void CHitZoneSet::DebugDraw() {
	static constexpr u32 COLOURS[] = {0,          0xFFFF0000, 0xFF80FF00, 0xFF80FF00, 0xFFFFFF00,
	                                  0xFFFFFF00, 0xFF0000FF, 0xFFA00000, 0xFF0000FF, 0xFF00FF80};
	static constexpr u32 UNWORN = 0x40FFFFFF, MARKED = 0xFFFFFFFF;
	if (m_nZones == 0 || !ai_drawhitboxes || !gm->pRender) {
		return;
	}
	UpdateBounds();
	for (i32 i = 0; i < m_nZones; i++) {
		const THitZone& zone = m_pZones[i];
		const bool isMarked = s_Marked.owner == m_pOwner->m_nUID && s_Marked.zone == i;
		const u32 colour = isMarked ? MARKED : IsShown(zone) ? COLOURS[zone.nType] : COLOURS[zone.nType] & UNWORN;
		for (i32 k = 0; zone.nType != HZT_EMPTY && k < zone.nGeoms; k++) {
			const THitZoneGeom& geom = zone.pGeoms[k];
			const Placement place = {geom.vPosition, Matrix3ToAngles({{geom.mRotation[0], geom.mRotation[1], geom.mRotation[2]}})};
			gm->pRender->DrawBox(&geom.LocalBox, colour, &place, false);
		}
	}
}

// --- Saving

static void ArchiveGeom(THitZoneGeom& geom, CMedia& media) {
	media.Archive(geom.LocalBox);
	media.ArchiveMatrix4x4(geom.mOffset);
	media.Archive(geom.mRotation);
	media.Archive(geom.vPosition);
}

// In saves the guard shares a number with the material, whose lowest byte is always free.
static void ArchiveItem(THitZoneItem& item, CMedia& media) {
	static constexpr i32 GUARD = 0xFF;
	i32 surface = item.nSurface | (item.nGuardSlot == NO_SLOT ? 0 : item.nGuardSlot + 1);
	media.Archive(item.fStrength);
	ArchiveEffectId(media, item.nEffect);
	media.Archive(surface);
	if (!media.saving) {
		const i32 guard = surface & GUARD;
		item.nGuardSlot = guard == 0 || guard > NO_SLOT ? NO_SLOT : guard - 1;
		item.nSurface = surface & ~GUARD;
	}
}

static void ArchiveZone(THitZone& zone, CMedia& media) {
	static constexpr u32 MOST_BOXES = 1024;
	u32 count = u32(zone.nGeoms);
	media.Archive(count);
	if (!media.saving && media.Require(count <= MOST_BOXES, "number of a hit zone's boxes")) {
		zone.pGeoms = MakeArray<THitZoneGeom>(TAG_LEVEL, i32(count));
		zone.nGeoms = zone.pGeoms ? i32(count) : 0;
	}
	for (i32 i = 0; i < zone.nGeoms; i++) {
		ArchiveGeom(zone.pGeoms[i], media);
	}
	if (ArchiveOwned(media, zone.pItem, "worn item of a hit zone")) {
		ArchiveItem(*zone.pItem, media);
	}
	media.ArchiveUnsigned(zone.nTag);
	media.ArchiveUnsigned(zone.nType);
	media.Require(zone.nType >= HZT_EMPTY && zone.nType <= HZT_ITEM, "kind of a hit zone");
	media.Archive(zone.vCentre);
	media.Archive(zone.Bounds);
	media.Archive(zone.dwItemFlags);
	media.Archive(zone.nSlot);
	media.Require(zone.nSlot >= 0 && zone.nSlot <= NO_SLOT, "item slot of a hit zone");
	CPhysic* physic = CPhysic::From(zone.Physic.Get());
	CPhysic::ArchivePtr(physic, media);
	zone.Physic = TEntityRef(physic);
}

void CHitZoneSet::Archive(CMedia& media) {
	static constexpr u32 MOST_ZONES = 2048;
	media.ArchiveUnsigned(m_nFrame);
	u32 count = u32(m_nZones);
	media.Archive(count);
	if (!media.saving) {
		DeleteZones();
		if (media.Require(count <= MOST_ZONES, "number of hit zones")) {
			m_pZones = MakeArray<THitZone>(TAG_LEVEL, i32(count));
			m_nZones = m_pZones ? i32(count) : 0;
		}
	}
	for (i32 i = 0; i < m_nZones && !media.failed; i++) {
		ArchiveZone(m_pZones[i], media);
	}
	media.ArchiveUnsigned(m_nHatZone);
	media.ArchiveRaw(m_aNamedZones, sizeof m_aNamedZones);
	media.Archive(m_Bounds);
}

void CHitZoneSet::ArchiveOwned(CMedia& media, CHitZoneSet*& zones, CEntity& owner) {
	bool exists = zones;
	media.Archive(exists);
	if (!media.saving) {
		DeleteObject(zones);
		zones = exists && !media.failed ? MakeObject<CHitZoneSet>(TAG_LEVEL) : nullptr;
		if (zones) {
			zones->m_pOwner = &owner;
		}
	}
	if (exists && media.Require(zones, "memory for hit zones")) {
		zones->Archive(media);
	}
}
