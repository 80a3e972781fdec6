// Damage to a gun, and its wreck.
#include <cfloat>
#include <cstring>

#include "engine/game_import.h"
#include "engine/model.h"
#include "engine/resources.h"
#include "engine/world.h"
#include "game/ai/ai_manager.h"
#include "game/core/means_of_death.h"
#include "game/creatures/vehicles/technics.h"
#include "game/effects/effects_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/limits.h"

// Bullets, grenades and fists do no damage; nor does a rocket that only explodes nearby.
static f32 GetDamageShare(i32 meansOfDeath) {
	switch (meansOfDeath) {
	case MOD_SUICIDE:
	case MOD_FALL:
	case MOD_CLAMP:
	case MOD_CRUSH:
	case MOD_METEORITE:
	case MOD_BIGGUN:
	case MOD_ROCKET: return 1;
	case MOD_FLAMETHROWER: return 0.1f;
	default: return 0;
	}
}

void CTechnics::EH_InflictDamage(CEvent* event) {
	const i32 meansOfDeath = event->args.GetInt(3) & ~MODF_MASK;
	const bool isProtected = (m_dwMonsterFlags & MNF_UNDEAD) || m_uSide == EAP_NEUTRAL;
	const f32 damage = event->args.GetFloat(2) * GetDamageShare(meansOfDeath);
	if (GetDamageShare(meansOfDeath) == 0 || (isProtected && meansOfDeath != MOD_CRUSH) || m_fHealth <= 0) {
		return;
	}
	const i32 attacker = event->args.GetInt(1);
	m_fHealth -= damage;
	CLuaScript::OnDamage(dwNumber, attacker, -1, u32(meansOfDeath), damage);
	if (m_fHealth > 0) {
		return;
	}
	m_dwState |= ESB_DYING;
	nLoopSound = -1;
	CLuaScript::OnDead(dwNumber, attacker, -1);
	if (m_iDeathEffect != -1 && g_pEffMgr) {
		g_pEffMgr->CreateEffect(m_iDeathEffect, this);
	}
	if (m_iDestroyedModel != -1) {
		BecomeWreck();
	}
}

// The wreck's model may have settings of its own. Everybody has to leave it.
void CTechnics::BecomeWreck() {
	for (i32 channel = 0; channel < 2; channel++) {
		SetAnim("default", channel);
		channels[channel].frame = 0;
	}
	ReleaseModel();
	nModel = m_iDestroyedModel;
	m_pModel = gm->pWorld->GetModel(nModel);
	m_nTagStamp = -1;
	m_fShownLR = FLT_MAX; // so that its bones are turned again
	InitTagArray();
	RunModelInitServer(this, nModel);
	m_dwState &= ~ESB_CHANNELS_PUSHED;
	UpdateAnimStates(false);
	ThrowOutDriver();
}

// --- Settings

static const char* GetModelName(CTechnics& vehicle) {
	return vehicle.m_pModel ? vehicle.m_pModel->GetName() : "<unknown model>";
}

void CTechnics::EH_DamageModel(CEvent* event) {
	if (event->args.count < 2) {
		gm->Error(0, "Incorrect arguments count in Technic setting 'DamageModel' for model '%s'", ::GetModelName(*this));
		return;
	}
	ResName file;
	file.Set(event->args.GetString(1));
	m_iDestroyedModel = gm->pCM->RegisterModel(&file);
}

void CTechnics::EH_DamageParms(CEvent* event) {
	if (event->args.count < 2) {
		gm->Error(0, "Incorrect arguments count in Technic setting 'DamageParms' for model '%s'", ::GetModelName(*this));
		return;
	}
	const char* name = event->args.GetString(1);
	m_iDeathEffect = g_pEffMgr ? g_pEffMgr->GetEffectId(name) : -1;
	if (m_iDeathEffect == -1) {
		gm->Error(0, "ERROR ! Error reading effect id for destructable object '%s'. Found unrecognized token '%s'", ::GetModelName(*this),
		          name);
	}
}

// --- What it does to others

f32 CTechnics::GetDamageTakenCoeff() {
	const f32 ratio = g_pAIManager && m_nParty < EAP_COUNT ? g_pAIManager->m_Difficulty[m_nParty].fDamageRatio : 1;
	return ratio * GetPlayerDamageTakenCoeff();
}
