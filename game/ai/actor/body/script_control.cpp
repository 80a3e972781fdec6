// Events by which level scripts and cut scenes take an actor over: they turn it, dress it, let it act and shoot, put it on a
// vehicle or a rope, set it on fire, or lay it down as a corpse.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "game/ai/actor/actor.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/random.h"
#include "game/core/tagged_memory.h"
#include "game/editors/entities/entity_editor.h"
#include "game/effects/flame.h"
#include "game/entities/event_arguments.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/items/item_helpers.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/scripted_weapon.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_manager.h"

static constexpr i32 ITEM_SLOTS = 32;

// The index of the first value: lines of text begin with the event's name, but scripts send only the values.
static i32 GetFirstValue(const CVarsContainer& args, i32 values) {
	return args.count > values ? 1 : 0;
}

// --- Taking over, and turning

void CActor::EH_ScriptTurnScripted(CEvent* event) {
	if (event->args.count < 2) {
		gm->Error(1, "Incorrect arguments count in Actor setting 'ScriptTurnScripted'");
		return;
	}
	const char* value = event->args.GetString(1);
	if (!std::strcmp(value, "on")) {
		m_dwActorState |= AISS_SCRIPTDRIVEN;
		if (m_pMaster) {
			m_pMaster->ForgetActor(this);
		}
		UpdateAnimStates(true);
		StopForScript();
		m_dwMonsterFlags |= MNF_BUILT_IN_WEAPON;
		if (!g_pEntityEditor) {
			AIC_WakeUp();
		}
	} else if (!std::strcmp(value, "off")) {
		m_dwMonsterFlags &= ~MNF_BUILT_IN_WEAPON;
		m_dwActorState &= ~AISS_SCRIPTDRIVEN;
		if (!m_pMaster && !(m_dwActorState & AISS_DEAD)) {
			CreateMaster(nullptr);
		}
	} else {
		gm->Error(1, "Incorrect parameter in Actor setting 'ScriptTurnScripted'");
	}
}

// Angles that are almost 0 are 0.
static f32 FoldAngle(f32 angle) {
	static constexpr f32 ALMOST = 0.0001f;
	angle = std::fmod(angle, 360.0f);
	return angle < -ALMOST ? angle + 360 : angle < ALMOST ? 0 : angle;
}

void CActor::EH_ScriptActorTurn(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (!HasArguments(*this, *event, 3, "ET_ScriptActorTurn")) {
		return;
	}
	const char* mode = args.GetString(0);
	const bool isRelative = args.GetInt(1) != 0;
	const f32 angle = args.GetFloat(2);
	const auto from = [&](f32 current) { return FoldAngle(isRelative ? angle + current : angle); };
	if (!std::strcmp(mode, "top")) {
		AIC_SetBodyYaw(from(m_BodyYaw.current));
	} else if (!std::strcmp(mode, "legs")) {
		AIC_SetLegsYaw(from(m_LegsYaw.current), 0);
	} else if (!std::strcmp(mode, "yaw")) {
		AIC_SetAimPitch(FoldAngle(angle));
	} else {
		gm->Printf("CActor::EH_ScriptActorTurn : invalid turn mode '%s'", mode);
	}
}

// Arguments: the entity to look at, the speed, and the limits of yaw and pitch.
void CActor::EH_AimAt(CEvent* event) {
	TLookLimits look = m_pLookLimits ? *m_pLookLimits : TLookLimits();
	look.Target = TEntityRef(g_pEM->FindEntityByName(event->args.GetString(0)));
	look.Read(event->args, 1);
	AIC_SetLookLimits(look);
}

// --- Animations and moves

void CActor::EH_SetAnim(CEvent* event) {
	if (HasArguments(*this, *event, 1, "ET_SetAnim")) {
		AIC_ForcePlayAnimationLO(event->args.GetString(0), true);
		AIC_ForcePlayAnimationHI(event->args.GetString(0), true);
	}
}

void CActor::EH_SetUpperAnim(CEvent* event) {
	if (HasArguments(*this, *event, 1, "ET_SetUpperAnim")) {
		AIC_ForcePlayAnimationHI(event->args.GetString(0), true);
	}
}

void CActor::EH_SetLowerAnim(CEvent* event) {
	if (HasArguments(*this, *event, 1, "ET_SetLowerAnim")) {
		AIC_ForcePlayAnimationLO(event->args.GetString(0), true);
	}
}

void CActor::EH_SetCustomMode(CEvent* event) {
	if (event->args.count > 0) {
		SetWounded(false);
		m_nWishedMoveType = event->args.GetInt(0) ? EMT_MOVE_CUSTOMIZE : EMT_MOVE_WALK;
	}
}

// The modes in which it follows an entity.
struct FollowMode {
	const char* word;
	i32 mode;
	bool hasSpeed; // otherwise the head turns at once
};
static constexpr FollowMode FOLLOW_MODES[] = {
	{"movetoentity", MSJM_MOVEDBYENTITY, true},
	{"rope", MSJM_MOVEDBYENTITY, true},
	{"passenger", MSJM_PASSENGER, false},
	{"aimingpassenger", MSJM_AIMINGPASSENGER, false},
	{"turningpassenger", MSJM_TURNINGPASSENGER, false},
};

static constexpr f32 AT_ONCE = -1; // instead of a speed

void CActor::EH_SetMoveMode(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (!m_pShadow) {
		return;
	}
	const char* word = args.GetString(0);
	CEventVar place = args.count > 1 ? args.Get(1) : CEventVar();
	place.DetectType();
	const bool isPoint = place.type == EVT_VECTOR;
	CEntity* entity = place.type == EVT_STRING ? g_pEM->FindEntityByName(place.GetString()) : nullptr;
	const auto reportMissing = [&] {
		gm->Warning(0x10, "CActor::EH_SetMoveMode(%s) '%s' entity is not exist", GetPrintName(), place.GetString());
	};
	if (args.count > 2) {
		if (!std::strcmp(args.GetString(2), "collide")) {
			m_pShadow->SetCollide(true);
		} else if (!std::strcmp(args.GetString(2), "notcollide")) {
			m_pShadow->SetCollide(false);
		}
	}
	for (const FollowMode& mode : FOLLOW_MODES) {
		if (std::strcmp(word, mode.word)) {
			continue;
		}
		const bool isRope = !std::strcmp(word, "rope");
		if (!entity) {
			reportMissing();
		} else if (isRope && !(m_dwAnimAvailability & AIAA_HASROPE)) {
			gm->Warning(0x10, "CActor::EH_SetMoveMode(%s) actor can't move on rope - there is no corresponded animations", GetPrintName());
		} else {
			if (isRope) {
				SetWounded(false);
				m_nWishedMoveType = EMT_MOVE_ROPEDOWN;
			}
			m_pShadow->SetMoveModeWithEntity(mode.mode, entity, mode.hasSpeed ? m_fMoveToEntitySpeed : AT_ONCE);
		}
		return;
	}
	if (!std::strcmp(word, "normal")) {
		m_pShadow->SetMoveMode(MSJM_GROUND_MOVING);
		m_pShadow->SetCollide(true);
		if (m_nWishedMoveType == EMT_MOVE_ROPEDOWN) {
			m_nWishedMoveType = EMT_MOVE_WALK;
		}
	} else if (!std::strcmp(word, "xzfixing")) {
		if (!entity && !isPoint) {
			reportMissing();
			return;
		}
		m_pShadow->SetMoveModeToPoint(MSJM_XZFIXING, entity ? entity->origin : place.GetVector(), AT_ONCE);
	} else if (!std::strcmp(word, "spectator")) {
		m_pShadow->SetMoveMode(MSJM_FREE_MOVING);
	} else {
		gm->Printf("CActor::EH_SetMoveMode : Unknown moving mode '%s'", word);
	}
}

// --- What it wears

// The bit of the item that the event names; 0, with a complaint, when the model has no such item.
static u32 FindItem(const CActor& actor, const CEvent& event, const char* action) {
	const char* item = event.args.GetString(0);
	const i32 slot = actor.m_pModel ? FindModelItemSlot(actor.m_pModel, item) : ITEM_SLOTS;
	if (slot == ITEM_SLOTS) {
		gm->Printf("Unknown item %s to %s", item, action);
		return 0;
	}
	return 1u << slot;
}

void CActor::EH_AttachItem(CEvent* event) {
	dwAttachedItems |= FindItem(*this, *event, "attach");
}

void CActor::EH_DetachItem(CEvent* event) {
	dwAttachedItems &= ~FindItem(*this, *event, "detach");
}

void CActor::EH_AttachSlotOnly(CEvent* event) {
	dwAttachedItems = 0;
	for (i32 i = 0; i < event->args.count; i++) {
		dwAttachedItems |= 1u << (u32(event->args.GetInt(i)) % ITEM_SLOTS);
	}
}

void CActor::EH_DropAttachedItem(CEvent* event) {
	if (event->args.count > 0) {
		if (const i32 slot = event->args.GetInt(0); slot >= 0 && slot < ITEM_SLOTS) {
			DropAttachedItem(slot);
		}
		return;
	}
	for (i32 slot = 0; slot < ITEM_SLOTS; slot++) {
		DropAttachedItem(slot);
	}
}

// --- Its own weapons

void CActor::EH_ScriptActorSelectWeapon(CEvent* event) {
	const char* name = event->args.GetString(GetFirstValue(event->args, 1));
	const i32 weapon = FindWeaponId(name);
	if (weapon == EWI_TOTAL || !GetWeapon(weapon)) {
		gm->Printf("CActor::EH_ScriptActorSelectWeapon : actor has no weapon '%s'", name);
	} else if (!IsCurrentWeaponSwitching()) {
		gm->Printf("CActor::EH_ScriptActorSelectWeapon : can't select weapon '%s'", name);
	} else {
		AIC_SelectWeaponById(weapon);
	}
}

void CActor::EH_ScriptActorAttack(CEvent* event) {
	const i32 mode = event->args.GetInt(GetFirstValue(event->args, 1));
	if (CanFireWeapon(mode) && !(m_dwActorControl & AICS_REQUESTS)) {
		AIC_RequestAttack(mode);
	}
}

void CActor::EH_ScriptWeaponVisible(CEvent* event) {
	if (HasArguments(*this, *event, 1, "ET_ScriptWeaponVisible")) {
		SetMonsterFlag(MNF_BUILT_IN_WEAPON, event->args.GetInt(0) == 0);
	}
}

void CActor::EH_DropWeapon(CEvent* event) {
	DropWeapon();
}

void CActor::EH_ActorWeaponProfile(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (args.count < 2) {
		gm->Error(1, "Incorrect arguments count in CActor::EH_ActorWeaponProfile");
		return;
	}
	const char* name = args.GetString(0);
	const i32 id = g_pWeaponMgr->GetWeaponIdByName(name);
	if (id < 0 || id >= EWI_TOTAL) {
		gm->Warning(0, "CActor::WeaponProfile, weapon (%s) can not be profiled.", name);
	} else if (CWeapon* weapon = GetWeapon(id)) {
		weapon->LoadAltAnimations(args.GetString(1));
	} else {
		gm->Warning(0, "CActor::WeaponProfile, weapon (%s) can not be profiled, this weapon not exist by actor %s", name, GetPrintName());
	}
}

// --- The weapon that fires when a script says so

void CActor::EH_TakeWeapon(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (!m_pScriptedWeapon) {
		return;
	}
	const i32 first = GetFirstValue(args, 3);
	const i32 weapon = g_pWeaponMgr->GetWeaponIdByName(args.GetString(first));
	m_pScriptedWeapon->m_fHorizontalSpread = args.GetFloat(first + 1);
	m_pScriptedWeapon->m_fVerticalSpread = args.GetFloat(first + 2);
	if (weapon < 0 || weapon >= EWI_TOTAL) {
		dwFlags &= ~EF_SHOWN_WEAPON_MASK;
	} else if (weapon == 0) {
		m_pScriptedWeapon->m_nWeapon = EWI_TOTAL;
	} else if (weapon != m_pScriptedWeapon->m_nWeapon) {
		dwFlags = (dwFlags & ~EF_SHOWN_WEAPON_MASK) | u32(weapon + 1);
		m_pScriptedWeapon->m_nWeapon = weapon;
	}
}

// For how long, how often, and in which fire mode.
void CActor::EH_ActorShoot(CEvent* event) {
	static constexpr u32 SHOT_FLAGS[] = {0xE1, 0x71, 0x61};
	const CVarsContainer& args = event->args;
	const i32 first = GetFirstValue(args, 3);
	auto& [end, nextStep, period] = m_fScriptedWeaponWindow;
	end = g_fAITime + args.GetFloat(first);
	nextStep = g_fAITime;
	period = args.GetFloat(first + 1);
	const i32 mode = args.GetInt(first + 2);
	if (m_pScriptedWeapon && mode >= 0 && mode < i32(std::size(SHOT_FLAGS))) {
		m_pScriptedWeapon->m_dwShotFlags = SHOT_FLAGS[mode];
	}
}

void CActor::EH_BlockWpnAimToMe(CEvent* event) {
	m_dwActorSettingsEx &= ~AIAPX_BLOCKWPNAIMTOME;
	if (event->args.count > 0 && event->args.GetInt(0)) {
		m_dwActorSettingsEx |= AIAPX_BLOCKWPNAIMTOME;
	}
}

void CActor::EH_ReloadDistance(CEvent* event) {
	if (event->args.count > 0) {
		m_fReloadDistance = event->args.GetFloat(0);
	}
}

// --- Voice, fire, pushes and death

void CActor::EH_DisableMonsterSounds(CEvent* event) {
	m_fCryMuteTime = g_fAITime + event->args.GetFloat(0);
}

void CActor::EH_Flame(CEvent* event) {
	static constexpr f32 DAMAGE = 10; // a second
	if (IsOnFire()) {
		return;
	}
	const i32 given = event->args.count > 0 ? event->args.GetInt(0) : 0;
	const i32 duration = given > 0 ? given : game_flame_ragdoll_time.Int();
	SendEffect(ENTITY_FX_BURNS, -1);
	m_nBurnEndTime = GetGameTime() + duration;
	if (CFlame* flame = FindFlameOnEntity(this)) {
		flame->Prolong(duration);
	} else {
		CFlame::Ignite(this, game_flame_ragdoll_time.Int(), DAMAGE);
	}
}

void CActor::EH_PushPhysics(CEvent* event) {
	if (!(m_dwActorSettingsEx & AIAPX_NOPUSHOFDAMAGE)) {
		CMonster::EH_PushPhysics(event);
	}
}

// Turns him into a corpse, with or without his weapons.
void CActor::EH_ScriptTurnCorpse(CEvent* event) {
	static constexpr BBox CORPSE = {{-400, 0, -400}, {400, 400, 400}};
	AIT_EndBehavior();
	if (m_pMaster) {
		m_pMaster->ForgetActor(this);
	}
	m_Owner = {};
	SetFlags(true, EF_NOT_SOLID);
	m_fHealth = 100;
	UnregisterFromAI();
	if (event->args.GetInt(0)) {
		DropWeaponsOnDeath();
	}
	m_DuckedBox = CORPSE;
	SetLocalBox(CORPSE);
	m_dwActorState = (m_dwActorState & ~AISS_SCRIPTDRIVEN) | AISS_DEAD | AISS_CORPSE;
	dwFlags &= ~EF_FX_CODE_MASK;
	SendEffect(ENTITY_FX_CODE_ENDED, -1);
}
