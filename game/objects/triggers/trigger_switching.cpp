// Who is inside a trigger, what switches it, and what it then does.
#include <cmath>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "game/clients/player_messages.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/core/resource_handles.h"
#include "game/creatures/damage_event.h"
#include "game/effects/effects_manager.h"
#include "game/entities/entity_list.h"
#include "game/entities/event_arguments.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/triggers/trigger.h"
#include "game/scripting/lua/lua_script.h"
#include "game/scripting/sm_vars.h"

static constexpr i32 AFTER_CHANGE = 1000; // milliseconds for which it runs after somebody has come or gone
static constexpr i32 FOR_EVER = 100000000;

const EventTable<CTrigger> CTrigger::s_Events = {
	{ET_TriggerParms, &CTrigger::EH_TriggerParms},
	{ET_RescanActivators, &CTrigger::EH_RescanActivators},
	{ET_InflictDamage, &CTrigger::EH_InflictDamage},
	{ET_AddToTriggerList, &CTrigger::EH_AddToTriggerList},
	{ET_RemovingFromWorld, &CTrigger::EH_RemovingFromWorld},
	{ET_ManualControl, &CTrigger::EH_ManualControl},
	{ET_Active, &CTrigger::EH_Active},
	{ET_DamageActivators, &CTrigger::EH_DamageActivators},
	{ET_SMVarChangeNotification, &CTrigger::EH_SMVarChangeNotification},
	{ET_Hide, &CTrigger::EH_Hide},
	{ET_Owner, &CTrigger::EH_Owner},
	{ET_UniqueActivators, &CTrigger::EH_UniqueActivators},
	{ET_DeleteEntityInBox, &CTrigger::EH_DeleteEntityInBox},
	{ET_Delete, &CTrigger::EH_Delete},
	{ET_SetPosition, &CTrigger::EH_Place},
	{ET_Teleport, &CTrigger::EH_Place},
};

// The entity that the argument names by index or by name. An index whose entity is gone still names somebody, who never comes.
static TEntityRef FindEntity(const CEventVar& who) {
	if (who.type != EVT_INTEGER && who.type != EVT_FLOAT) {
		return TEntityRef(g_pEM->FindEntityByName(who.GetString()));
	}
	return TEntityRef::At(who.GetInt());
}

// --- Who is inside

bool CTrigger::Counts(const CEntity& entity) const {
	return (entity.m_dwType & m_dwActivators) && !(entity.m_dwState & (ESB_DYING | ESB_DELETED)) && IsUniqueActivator(GetListed(entity));
}

// Who goes keeps the music, until he comes into the area of another one.
void CTrigger::AddActivator(CEntity& entity) {
	m_aActivators.Add(GetListed(entity));
	if (m_nTriggerType == TRT_AUDIO_CTRL && entity.m_pClientRecord) {
		SendTrack(entity);
	}
}

void CTrigger::OnEnter(CEntity* other) {
	if (!(other->m_dwType & m_dwActivators)) {
		return;
	}
	g_pEM->WakeEntity(this, AFTER_CHANGE);
	if (!IsNewActivator(*other)) {
		return;
	}
	m_LastActivator = GetListed(*other);
	AddActivator(*other);
	UpdateActivation();
	UpdateUseMessage(true);
}

void CTrigger::OnLeave(CEntity* other) {
	if (!(other->m_dwType & m_dwActivators)) {
		return;
	}
	g_pEM->WakeEntity(this, AFTER_CHANGE);
	OnGone(GetListed(*other));
}

// A hidden trigger can't switch. It keeps its list, to see when it is shown again that they have gone.
void CTrigger::OnGone(const TEntityRef& entity) {
	if (!(dwFlags & EF_HIDDEN) && m_aActivators.Remove(entity)) {
		UpdateActivation();
		SendUseMessage(entity, false);
	}
}

// What appears in a trigger doesn't switch it while others are in it. Otherwise a script that switches the trigger off and places
// something there would begin anew, without end.
void CTrigger::OnAppear(CEntity& newcomer) {
	if (m_aActivators.IsEmpty()) {
		OnEnter(&newcomer);
	} else if (IsNewActivator(newcomer)) {
		AddActivator(newcomer);
		SetBits(m_dwState, ESB_CREWED, HasPlayerActivator());
		UpdateUseMessage(true);
	}
}

void CTrigger::EH_RescanActivators(CEvent* event) {
	if (dwFlags & EF_HIDDEN) {
		return; // it counts everybody when it is shown
	}
	const BBox area = *GetWorldBoxCached();
	if (event->args.count > 0) {
		ReviewOne(*event, area);
		return;
	}
	if (m_nTriggerType == TRT_EFFECT) {
		ForgetAbsent(area); // it begins only for those who walk in
		return;
	}
	if (m_nTriggerType == TRT_DAMAGE || m_nTriggerType == TRT_MULTIDAMAGE) {
		UpdateActivation();
		return;
	}
	const bool wasOccupied = !m_aActivators.IsEmpty();
	UpdateUseMessage(false); // not all of them may be there
	m_aActivators.Clear();
	TEntityList inside;
	FindPresent(area, m_dwActivators, inside);
	for (CEntity* entity : inside) {
		if (IsNewActivator(*entity)) {
			m_LastActivator = GetListed(*entity);
			AddActivator(*entity);
		}
	}
	if (!m_aActivators.IsEmpty()) {
		g_pEM->WakeEntity(this, AFTER_CHANGE);
		UpdateActivation();
		UpdateUseMessage(true);
	} else if (wasOccupied) {
		UpdateActivation();
	}
}

// --- On and off

void CTrigger::UpdateActivation() {
	static constexpr f64 GONE_AFTER = 1.5;
	const bool occupied = !m_aActivators.IsEmpty();
	const bool spent = m_fHealth <= 0;
	SetBits(m_dwState, ESB_CREWED, HasPlayerActivator());
	switch (m_nTriggerType) {
	case TRT_ONCE:
		if (occupied != bool(m_dwSwitchState & 1)) {
			Activate(occupied);
		}
		break;
	case TRT_MULTI:
	case TRT_EFFECT: Activate(occupied); break;
	case TRT_TOGGLE: Toggle(); break;
	case TRT_DAMAGE:
	case TRT_MULTIDAMAGE:
		if (spent) {
			Activate(true);
			m_fResetTime = GetGameMoment() + (m_nTriggerType == TRT_DAMAGE ? GONE_AFTER : f64(m_fPeriod));
			g_pEM->WakeEntity(this, AFTER_CHANGE);
		}
		break;
	case TRT_HEAVYDAMAGE:
		if (spent) {
			Activate(true);
		}
		break;
	case TRT_MANUALDELAY: Activate(false); break;
	default: break;
	}
}

// Toggles only once for all entities that are inside together.
void CTrigger::Toggle() {
	if (m_aActivators.IsEmpty()) {
		m_bToggled = false;
		m_dwSwitchState = 0;
	} else if (m_dwSwitchState & 1) {
		m_bToggled = false;
	} else {
		m_dwSwitchState |= 1;
		m_bToggled = true;
		m_dwState ^= ESB_ACTIVE;
	}
}

void CTrigger::Activate(bool on) {
	if ((dwFlags & EF_HIDDEN) || (m_dwState & ESB_DELETED) || IsActive() == on) {
		return;
	}
	// This must come first, because the variable of a light tells the trigger to switch as well.
	SetBits(m_dwState, ESB_ACTIVE, on);
	UpdateUseMessage(!on);
	if (on && m_nTriggerType == TRT_EFFECT) {
		if (m_nCastOrigin == TCO_LINE) {
			BeginLine();
		}
		m_nLastCastTime = GetGameTime(); // or the next update would cast it a second time at once
		CastEffect();
	}
	SetLightVariable(on);
	SwitchControlled(on);
	CLuaScript::OnActivate(dwNumber, m_LastActivator.GetIndex(), on);
}

void CTrigger::ForgetGoneControlled() {
	const auto controlled = m_aControlled;
	for (const TEntityRef& ref : controlled) {
		const CEntity* entity = ref.Get();
		if (!entity || (entity->m_dwState & ESB_DELETED)) {
			m_aControlled.Remove(ref);
		}
	}
}

// A controlled entity may change the list, or delete another one.
void CTrigger::SwitchControlled(bool on) {
	ForgetGoneControlled();
	const auto controlled = m_aControlled;
	for (const TEntityRef& ref : controlled) {
		CEntity* entity = ref.Get();
		if (entity && !(entity->m_dwState & ESB_DELETED)) {
			entity->SetTriggered(this, on);
		}
	}
}

void CTrigger::SetLightVariable(bool on) {
	if (m_nTriggerType == TRT_LIGHT && g_pSMVars && !m_sSMVarName.IsEmpty()) {
		g_pSMVars->SetVar(m_sSMVarName.text, on ? "1" : "0");
	}
}

// A spent trigger either disappears or recovers.
void CTrigger::UpdateReset() {
	if (GetGameMoment() <= m_fResetTime) {
		return;
	}
	if (m_nTriggerType == TRT_DAMAGE) {
		Delete();
	} else {
		m_fHealth = m_fDamageAmount;
		Activate(false);
	}
}

void CTrigger::EH_Active(CEvent* event) {
	g_pEM->WakeEntity(this, AFTER_CHANGE);
	if (TakeActivator(event->args.count > 1 ? FindEntity(event->args.Get(1)) : TEntityRef())) {
		Activate(event->args.GetInt(0));
	}
}

// False for somebody who may not switch it.
bool CTrigger::TakeActivator(const TEntityRef& entity) {
	if (!IsUniqueActivator(entity)) {
		return false;
	}
	m_LastActivator = entity;
	return true;
}

void CTrigger::EH_ManualControl(CEvent* event) {
	const bool on = event->args.GetInt(1), toggles = m_nTriggerType == TRT_MANUAL || m_nTriggerType == TRT_LIGHT;
	m_bUserControl = true;
	if ((!toggles && m_nTriggerType != TRT_MANUALDELAY) || !TakeActivator(FindEntity(event->args.Get(0)))) {
		return;
	}
	if (!toggles) {
		Activate(on);
	} else if (on) {
		Activate(!IsActive());
	}
}

bool CTrigger::IsUserControl() {
	return std::exchange(m_bUserControl, false);
}

void CTrigger::EH_SMVarChangeNotification(CEvent* event) {
	TShortString name;
	name.Set(event->args.GetString(0));
	i32 value = 0;
	if (m_nTriggerType == TRT_LIGHT && g_pSMVars && g_pSMVars->FindVarN(name.text, value)) {
		Activate(value);
	}
}

// --- Hit points

void CTrigger::EH_InflictDamage(CEvent* event) {
	const CVarsContainer& args = event->args;
	const bool heavy = m_nTriggerType == TRT_HEAVYDAMAGE;
	if (!heavy && m_nTriggerType != TRT_DAMAGE && m_nTriggerType != TRT_HAZARDOUS && m_nTriggerType != TRT_MULTIDAMAGE) {
		return;
	}
	if (!TakeActivator(TEntityRef(g_pEM->GetEntityAt(args.GetInt(args.GetInt(1) == NO_ENTITY ? 0 : 1))))) {
		return;
	}
	const f32 damage = args.GetFloat(2);
	if (!heavy || (damage >= m_fDamageAmount && m_fHealth > 0)) {
		m_fHealth -= damage;
	}
	CLuaScript::OnDamage(dwNumber, m_LastActivator.GetIndex(), -1, u32(args.GetInt(3)), damage);
	UpdateActivation();
}

// --- Harm to those inside

void CTrigger::EH_DamageActivators(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (HasArguments(*this, *event, 3, "ET_DamageActivators")) {
		DamageActivators(args.GetVector(2) * args.GetFloat(1), args.GetFloat(0));
	}
}

// A hidden trigger keeps its list of activators, but doesn't harm them.
void CTrigger::HarmActivators() {
	static constexpr f32 PUSH = 1000;
	if (m_aActivators.IsEmpty() || (dwFlags & EF_HIDDEN)) {
		return;
	}
	const f32 damage = m_fDamageAmount * (1 + 0.5f * RandomSpan());
	const f32 pushX = PUSH * RandomSpan();
	DamageActivators({pushX, 0, PUSH * RandomSpan()}, damage);
}

void CTrigger::DamageActivators(const QVec3& push, f32 damage) {
	if (m_aActivators.IsEmpty() || !IsUniqueActivator(m_LastActivator)) {
		return;
	}
	const EventPtr hit = NewDamage(dwNumber, NO_ENTITY, damage, MOD_HAZARDOUS_ENVIRONMENT, push);
	if (!hit) {
		return;
	}
	const BBox area = *GetWorldBoxCached();
	for (const TEntityRef& ref : m_aActivators) {
		CEntity* entity = ref.Get();
		const bool spared = entity && g_gamemode && ((entity->m_dwState & ESB_DYING) || (entity->dwFlags & EF_TELEPORTED));
		const bool hasGone = entity && (dwFlags & EF_HIDDEN) && !entity->IsPresentIn(area); // a hidden trigger doesn't notice that
		if (entity && !spared && !hasGone) {
			entity->Post(hit->Clone());
		}
	}
}

// --- Effects

// A line of effects runs against the trigger's direction, through the centre of its box.
static QVec3 GetLineWay(const BBox& box, const QEuler& angles) {
	const QVec3 extent = box.max - box.min;
	return AngleForward(angles) * std::hypot(extent.x, extent.z);
}

void CTrigger::BeginLine() {
	const BBox& box = *GetWorldBoxCached();
	m_vLineStart = BBoxCenter(box) + GetLineWay(box, angles) * 0.5f;
	m_fResetTime = GetGameMoment();
}

QVec3 CTrigger::GetCastPoint() {
	const BBox& box = *GetWorldBoxCached();
	const QVec3 extent = box.max - box.min;
	switch (m_nCastOrigin) {
	case TCO_RANDOM: {
		const f32 x = RandomShare(), y = RandomShare(), z = RandomShare();
		return box.min + QVec3{extent.x * x, extent.y * y, extent.z * z};
	}
	case TCO_ORIGIN: return origin;
	case TCO_CENTER: return BBoxCenter(box);
	case TCO_LINE:
		return m_nCastTime > 0 ? m_vLineStart - GetLineWay(box, angles) * f32((GetGameMoment() - m_fResetTime) / m_nCastTime)
		                       : m_vLineStart;
	default: return box.min;
	}
}

void CTrigger::CastEffect() {
	if (m_nEffectId != -1 && g_pEffMgr) {
		const QVec3 point = GetCastPoint();
		g_pEffMgr->CreateEffect(m_nEffectId, this, point, AngleForward(angles) * m_fWorldRadius, 0);
	}
}

void CTrigger::UpdateEffectCast() {
	if (m_nCastOrigin == TCO_LINE && m_nCastTime < GetGameMoment() - m_fResetTime) {
		Activate(false);
		return;
	}
	const TMoment now = GetGameTime();
	if (m_nLastCastTime == TMoment() || f32(now - m_nLastCastTime) >= m_fPeriod * 1000) {
		m_nLastCastTime = now;
		CastEffect();
	}
}

// --- What players are told

static bool IsUsedByHand(i32 type) {
	return type == TRT_MANUAL || type == TRT_MANUALDELAY;
}

// Whether the player inside knows that he can use it.
bool CTrigger::TellsUseTo(const TEntityRef& player) {
	return IsUsedByHand(m_nTriggerType) && !IsActive() && !(dwFlags & EF_HIDDEN) && m_aActivators.Has(player);
}

// Tells a player that he can use it, or no longer, unless another one beside it tells him the same.
void CTrigger::SendUseMessage(const TEntityRef& who, bool show) {
	const CEntity* player = who.Get();
	if (!player || !player->m_pClientRecord || !IsUsedByHand(m_nTriggerType) || m_nMessage == -1 || (show && IsActive())) {
		return; // one that is never used mustn't take away what the player is told about another one
	}
	for (CEntity* entity = g_pEM->m_pTypeHead[LowestSetBit(ET_TRIGGER)]; entity && !show; entity = entity->m_pTypeNext) {
		CTrigger* other = static_cast<CTrigger*>(entity);
		if (other != this && other->m_nMessage == m_nMessage && other->TellsUseTo(who)) {
			return;
		}
	}
	gm->SendUniClientFX(player->GetClientNum(), ClientFXRecord(EFX_TECHNICS_USE_MSG, show).SetInfo(m_nMessage));
}

void CTrigger::OnPendingAction() {
	CEntity::OnPendingAction();
	UpdateUseMessage(true);
}

// Only those inside can use it, so the others aren't told.
void CTrigger::UpdateUseMessage(bool show) {
	for (const TEntityRef& player : m_aActivators) {
		SendUseMessage(player, show);
	}
}

void CTrigger::SendTrack(const CEntity& player) const {
	const ClientFXRecord track = ClientFXRecord(EFX_AUDIOCTRL, 2).SetInfo(0).SetText(m_sTrackName.text);
	gm->SendUniClientFX(player.GetClientNum(), track);
	if (!g_gamemode) {
		g_pEM->KeepLasting({LFX_MUSIC, {}, 0, track}); // for a loaded game
	}
}

// --- Links and lists

void CTrigger::EH_AddToTriggerList(CEvent* event) {
	const i32 index = event->args.GetInt(0);
	ForgetGoneControlled(); // they leave their places to others
	if (m_aControlled.GetCount() == MOST_CONTROLLED) {
		DebugPrintf("%s: can't add entity %d to trigger ( no room )", GetPrintName(), index);
		gm->Error(0, "%s: can't add entity %d to trigger %s", GetPrintName(), index, GetPrintName());
		return;
	}
	const CEntity* entity = g_pEM->GetEntityAt(index);
	if (!entity) {
		gm->Error(0, "%s: Can't find controlled entity %d", GetPrintName(), index);
		return;
	}
	m_aControlled.Add(entity->GetRef());
	if (entity->m_dwType == ET_DOOR && !(entity->m_dwState & ESB_PLAYERS_ONLY) && !(m_dwActivators & ET_ACTOR)) {
		gm->Warning(0x10, "%s: Full pipiska 100cm: door trigger has not activated by Monsters", GetPrintName());
	}
}

void CTrigger::EH_UniqueActivators(CEvent* event) {
	m_aUniqueActivators.Clear();
	for (i32 i = 1; i < event->args.count; i++) {
		if (const TEntityRef entity = FindEntity(event->args.Get(i)); !entity.IsEmpty()) {
			m_aUniqueActivators.Add(entity);
		}
	}
}

void CTrigger::EH_DeleteEntityInBox(CEvent* event) {
	u32 types = 0;
	for (i32 i = 1; i < event->args.count; i++) {
		TShortString keyword;
		keyword.Set(event->args.GetString(i));
		types |= g_pEM->GetTypeMaskByName(keyword.text);
	}
	g_pEM->PostEventInBox(*GetWorldBoxCached(), types, NewEvent(ET_Delete), EF_HIDDEN);
}

// --- Hiding, following an owner, and deleting

void CTrigger::EH_Hide(CEvent* event) {
	CEntity::EH_Hide(event);
	if (dwFlags & EF_HIDDEN) {
		g_pEM->WakeEntity(this, FOR_EVER);
		UpdateUseMessage(false);
	} else {
		Send(NewEvent(ET_RescanActivators));
	}
}

void CTrigger::EH_Place(CEvent* event) {
	CEntity::ProcessEvent(event, true);
	CheckInside();
}

void CTrigger::EH_Owner(CEvent* event) {
	if (event->args.count >= 2) {
		m_Followed = FindEntity(event->args.Get(1));
		g_pEM->WakeEntity(this, FOR_EVER);
	}
}

// A trigger that belongs to the level or to another entity isn't deleted, only hidden.
void CTrigger::EH_Delete(CEvent* event) {
	UpdateUseMessage(false);
	if (m_Owner.Get() || HasLevelModel()) {
		SendHide(true);
	} else {
		CEntity::EH_Delete(event);
	}
}
