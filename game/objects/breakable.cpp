#include "game/objects/breakable.h"

#include <algorithm>
#include <cstring>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/number_text.h"
#include "engine/stream/media.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/level_text.h"
#include "game/core/means_of_death.h"
#include "game/core/resource_handles.h"
#include "game/core/text/tokenizer.h"
#include "game/core/units.h"
#include "game/creatures/damage_event.h"
#include "game/effects/effects_manager.h"
#include "game/effects/sound_channels.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/hit_effect.h"
#include "game/physics/world/physic_cvars.h"
#include "game/scripting/lua/lua_script.h"

const EventTable<CBreakable> CBreakable::s_Events = {
	{ET_InflictDamage, &CBreakable::EH_InflictDamage},
	{ET_CrashGlass, &CBreakable::EH_CrashGlass},
	{ET_Hide, &CBreakable::EH_Hide},
};

CBreakable::CBreakable() : m_nLastHitEffectTime(GetGameTime()) {
	m_dwType = ET_BREAKABLE;
	m_fHealth = 50;
	m_dwState |= ESB_SHOOTABLE;
}

// --- Settings

// The level object itself is the model.
void CBreakable::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = object;
	m_dwBreakFlags = 0;
	m_nDisappearSound = -1;
	dwFlags |= EF_NOT_SOLID;
	CEntity::ReadPropertiesFromScript(settings, object);
	if (settings->FindKeyword("disappear", true)) {
		m_dwBreakFlags |= BRF_DISAPPEAR;
	}
	if (settings->FindKeyword("altmode1", true)) {
		m_dwBreakFlags |= BRF_ALTMODE1;
	}
	settings->ReadSetting("damage_amount", m_fHealth);
	if (settings->FindKeyword("disapp_sound", true)) {
		char sound[260];
		settings->GetToken(sound, true);
		m_nDisappearSound = RegisterSound(sound);
	}
	if (!(dwFlags & EF_NO_MODEL_ANIMATION)) {
		UpdateAnimStates(true);
		SetAnim("default", 0);
	}
	ReadHitEffect(*this, *settings, m_nHitEffectId,
	              "ERROR ! Error reading effect id for\nbreakable object '%s'.\nFound unrecognized token '%s'");
	if (m_dwBreakFlags & BRF_DISAPPEAR) {
		ReadGlass(*settings, object);
	}
	if (HasLevelModel()) { // any other stands where a script has put it
		PutAt(BBoxCenter(*GetWorldBoxCached()), angles, *GetLocalBox());
	}
	if (!(dwFlags & EF_NOT_SOLID)) {
		if (room >= 0 && room < g_pEM->m_nRooms) {
			g_pEM->m_Rooms[room].AddRef(false);
		}
		PhysicQueueGeomSync(m_Contact, this); // must happen even where nobody sees it
		if (m_pModel && m_pModel->GetParent()) {
			g_pEM->AddEntityToLists(this, RLB_PVS); // its body moves with that object
		}
	}
}

void CBreakable::ReadGlass(CScript& settings, const IModel* object) {
	static constexpr i32 GLASS_SURFACE = 0xa01;
	const bool isNamedGlass = object && !strncmp(const_cast<IModel*>(object)->GetName(), "#glass", 6);
	if (!settings.FindKeyword("splinters", true) && !isNamedGlass) {
		return;
	}
	m_dwBreakFlags |= BRF_SPLINTERS;
	SetPhysicSurface(GLASS_SURFACE);
	m_nShotsLimit = settings.FindKeyword("shots_limit", true) ? settings.ReadInt() : GetShotsOfArea();
}

// The area of a pane is that of its two longer sides. An object without a single thinnest side isn't a pane.
i32 CBreakable::GetShotsOfArea() const {
	static constexpr f32 AREA_OF_SHOT = 480000;
	static constexpr i32 FEWEST = 2, MOST = 8;
	f32 area = 0;
	if (m_pModel) {
		BBox box;
		m_pModel->GetBounds(0x100, &box);
		const QVec3 size = box.max - box.min;
		if (size.x < size.y && size.x < size.z) {
			area = size.y * size.z;
		} else if (size.y < size.x && size.y < size.z) {
			area = size.x * size.z;
		} else if (size.z < size.x && size.z < size.y) {
			area = size.x * size.y;
		}
	}
	return std::clamp(FloatToInt(area / AREA_OF_SHOT), FEWEST, MOST);
}

// Fast objects would miss a thin pane.
BBox* CBreakable::GetWorldBox() {
	static constexpr f32 THINNEST = 10, GROWTH = 30;
	BBox box = *CEntity::GetWorldBox();
	const QVec3 size = box.max - box.min;
	if (std::min({size.x, size.y, size.z}) < THINNEST) {
		box.max += QVec3{GROWTH, GROWTH, GROWTH};
		return TakeWorldBox(box);
	}
	return &m_WorldBox;
}

// --- What hits it

// Reduces the hit points. Bullets only make holes in glass.
void CBreakable::TakeHit(f32 damage, i32 meansOfDeath) {
	if (damage < 0) {
		m_fHealth = -1;
	} else if (IsGlass() && IsBulletMod(meansOfDeath)) {
		m_nShotsLimit = meansOfDeath == MOD_FLAK ? 0 : m_nShotsLimit - 1;
		if (m_nShotsLimit <= 0) {
			m_fHealth = -1;
		}
	} else {
		m_fHealth -= damage;
	}
}

void CBreakable::EH_InflictDamage(CEvent* event) {
	if ((dwFlags & EF_NOT_SOLID) || m_fHealth <= 0) {
		return;
	}
	const CVarsContainer& args = event->args;
	const i32 meansOfDeath = args.GetInt(3) & ~MODF_MASK;
	TakeHit(args.GetFloat(2), meansOfDeath);
	if (m_fHealth <= 0) {
		StayAwake();
		static constexpr u32 WANTS_DEATH = SCB_MOUNTCHECK; // "death" and "mountcheck" share a bit
		if (m_dwScriptCallbacks & WANTS_DEATH) {
			const CEntity* attacker = g_pEM->GetEntityAt(args.GetInt(1));
			CLuaScript::OnDead(dwNumber, attacker ? attacker->dwNumber : dwNumber, 0);
		}
	}
	if (IsGlass() && (IsBulletMod(meansOfDeath) || m_fHealth <= 0)) {
		SendGlassHit(args.GetVector(5), args.GetVector(6));
	}
	const QVec3& point = args.GetVector(6);
	CastHitEffect(*this, m_nHitEffectId, m_nLastHitEffectTime, point, point == QVec3() ? origin : point);
}

void CBreakable::EH_CrashGlass(CEvent* event) {
	if (m_fHealth > 0) {
		m_fHealth = 0;
		StayAwake();
		if (IsGlass()) {
			SendGlassHit(event->args.GetVector(0), event->args.GetVector(1));
		}
	}
}

// A scene that shows everything again doesn't bring back what has disappeared.
void CBreakable::EH_Hide(CEvent* event) {
	CEntity::EH_Hide(event);
	if (m_nBreakStage == BST_BROKEN && (m_dwBreakFlags & BRF_DISAPPEAR)) {
		SetHidden(true);
	}
}

void CBreakable::SendGlassHit(const QVec3& from, const QVec3& at) {
	gm->SendClientFX(ClientFXRecord(EFX_GLASS_HIT, dwNumber).SetInfo(m_fHealth <= 0).SetOrigin(from).SetAuxpos(at));
}

// Hits are recorded after the frame pass that reads them, so those of the last frame count, too.
void CBreakable::ApplyPhysicHit() {
	if (i32(g_pEM->m_nFrameCounter) - m_Contact.m_nHitFrame >= 2) {
		return; // who struck it then may be gone
	}
	const CEntity* striker = PhysicUserDataGetEntity(m_Contact.m_pHitOther);
	if (!striker) {
		return;
	}
	const QVec3 point = {m_Contact.m_vHitPoint[0], m_Contact.m_vHitPoint[1], m_Contact.m_vHitPoint[2]};
	const f32 damage = m_Contact.m_fHitStrength * game_physic_breakable_damage_factor.Float();
	if (EventPtr event = NewDamage(NO_ENTITY, striker->dwNumber, damage, MOD_CRUSH, {}, striker->origin, ToGame(point))) {
		Post(std::move(event));
	}
}

void CBreakable::SetTriggered(CEntity* by, bool triggered) {
	SetBits(m_dwState, ESB_TRIGGERED, triggered);
	if (triggered) {
		StayAwake();
	}
}

// --- Breaking

// This must work even where nobody sees it, because a broken object no longer blocks anybody.
void CBreakable::StayAwake() {
	static constexpr i32 UNTIL_NEXT_UPDATE = 1000;
	if (m_nBreakStage != BST_BROKEN) {
		g_pEM->WakeEntity(this, UNTIL_NEXT_UPDATE);
	}
}

i32 CBreakable::Update() {
	gm->ProfileBegin("CBreakable::Update");
	if (!(dwFlags & EF_NOT_SOLID)) {
		m_dwState |= ESB_CHANGED_BY_EVENT;
	}
	CEntity::Update();
	if (m_pModel && m_pModel->GetParent()) {
		origin = BBoxCenter(*GetWorldBoxCached()); // like the pane of a lift, it is heard where it breaks
	}
	if (m_nBreakStage != BST_INTACT) {
		GoOnBreaking();
	} else if (m_fHealth <= 0 || IsTriggered()) {
		Break();
	}
	if (m_dwState & ESB_CHANGED_BY_EVENT) {
		PhysicQueueGeomSync(m_Contact, this);
	}
	gm->ProfileEnd();
	return 1;
}

void CBreakable::Break() {
	static constexpr u32 SPLINTER_TIME = 10000;
	if (m_dwBreakFlags & BRF_ALTMODE1) {
		SetTexBits(1);
	}
	if (IsGlass()) {
		SendEffect(ENTITY_FX_SPLINTERS, -1);
	}
	if (m_nDisappearSound != -1) {
		PlaySound(CHAN_AUTO, m_nDisappearSound);
	}
	nLoopSound = -1;
	if (!(m_dwBreakFlags & BRF_DISAPPEAR)) {
		SetAnim("break", 0);
		m_nBreakStage = BST_BREAKING;
	} else if (!IsGlass()) {
		SetHidden(true);
		m_dwState |= ESB_CHANGED_BY_EVENT;
		m_nBreakStage = BST_BROKEN;
	} else {
		BecomePassable();
		m_nBreakStage = BST_SPLINTERING;
		m_nSplinterEndTime = GetGameTime() + SPLINTER_TIME;
	}
	g_pEM->WakeEntity(this, SPLINTER_TIME);
}

void CBreakable::GoOnBreaking() {
	StayAwake();
	if (m_nBreakStage == BST_BREAKING) {
		if (!HasLevelModel()) {
			AdvanceModel(); // the host does this for models of the level
		}
		if (IsAnimDone() || (dwFlags & EF_NO_MODEL_ANIMATION)) {
			m_nBreakStage = BST_BROKEN;
		}
	} else if (m_nBreakStage == BST_SPLINTERING) {
		if (GetGameTime() > m_nSplinterEndTime) {
			SetHidden(true);
			m_dwState |= ESB_CHANGED_BY_EVENT;
			m_nBreakStage = BST_BROKEN;
		}
	} else {
		BecomePassable();
		dwFlags |= EF_EVENTS_ONLY;
	}
}

void CBreakable::BecomePassable() {
	if (!(dwFlags & EF_NOT_SOLID)) {
		SetFlags(true, EF_NOT_SOLID);
	}
	m_dwState |= ESB_CHANGED_BY_EVENT;
}

void CBreakable::DebugDraw() {
	static constexpr f32 DEPTH = 200;
	CEntity::DebugDraw();
	if (game_debugentities) {
		DrawLevelText(origin - QVec3{0, DEPTH, 0}, "%d %f", m_nShotsLimit, m_fHealth);
	}
}

void CBreakable::Archive(CMedia& media) {
	MarkClass(media, "CBreakable");
	CEntity::Archive(media);
	m_Contact.Archive(media);
	media.ArchiveUnsigned(m_nBreakStage);
	media.Archive(m_dwBreakFlags);
	media.ArchiveUnsigned(m_nDisappearSound);
	ArchiveGameTime(media, m_nSplinterEndTime, true);
	ArchiveEffectId(media, m_nHitEffectId);
	media.ArchiveUnsigned(m_nShotsLimit);
	ArchiveGameTime(media, m_nLastHitEffectTime);
	if (!media.saving && !(m_dwState & ESB_DELETED)) {
		PhysicQueueGeomSync(m_Contact, this);
	}
}
