// How a player dies and returns, what remains of him in the level, and what he takes to the next one.
#include <algorithm>

#include "engine/game_import.h"
#include "game/ai/ai_manager.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/hit_zones.h"
#include "game/creatures/player/player.h"
#include "game/entities/event_arguments.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/limits.h"
#include "game/weapons/weapon.h"

// --- From level to level

// The possessions of a player who has left. Only in single player, and only if the client wants it.
struct TCarriedState {
	bool isFilled = false;
	i32 ammo[AMMO_TOTAL];
	u32 weapons;
	i32 clips[EWI_TOTAL];
	i32 currentWeapon;
	f32 armor, maxHealth;
	TEmotionStatus emotions;
	f32 skills[RPG_TOTAL];
};
static TCarriedState s_Carried;

void CPlayer::ForgetCarriedState() {
	s_Carried.isFilled = false;
}

void CPlayer::LeaveCarriedState() {
	if (!m_bPlaysAlone) {
		return;
	}
	TCarriedState& state = s_Carried;
	state.isFilled = true;
	std::copy(std::begin(m_nAmmo), std::end(m_nAmmo), state.ammo);
	state.weapons = m_dwWeaponMask;
	for (i32 id = 0; id < EWI_TOTAL; id++) {
		CWeapon* weapon = GetWeapon(id);
		state.clips[id] = weapon ? weapon->GetAmmo() : 0;
	}
	state.currentWeapon = m_nCurrentWeapon;
	state.armor = m_fArmor;
	state.maxHealth = m_fMaxHealth;
	state.emotions = m_EmotionStatus;
	std::copy(std::begin(m_RPGStats.m_Values), std::end(m_RPGStats.m_Values), state.skills);
}

// False when there is nothing to take back.
bool CPlayer::TakeCarriedState() {
	const TCarriedState& state = s_Carried;
	if (!state.isFilled || g_gamemode || !g_stickyclient) {
		return false;
	}
	std::copy(std::begin(state.ammo), std::end(state.ammo), m_nAmmo);
	const auto takeWeapon = [&](i32 id) {
		AddWeapon(id);
		if (CWeapon* weapon = GetWeapon(id)) {
			weapon->SetClipAmmo(state.clips[id]);
		}
	};
	const u32 held = state.currentWeapon < EWI_TOTAL ? state.weapons & (1u << state.currentWeapon) : 0;
	for (i32 id = 0; id < EWI_TOTAL; id++) {
		if ((state.weapons & ~held) & (1u << id)) {
			takeWeapon(id);
		}
	}
	if (held) {
		takeWeapon(state.currentWeapon); // the last one comes into his hand
	}
	m_fArmor = state.armor;
	m_fHealth = m_fMaxHealth = state.maxHealth;
	m_EmotionStatus = state.emotions;
	std::copy(std::begin(state.skills), std::end(state.skills), m_RPGStats.m_Values);
	SendCrosshair(state.currentWeapon);
	return true;
}

// --- Life

void CPlayer::BeginAnew() {
	m_nParty = EAP_PLAYER;
	m_fArmor = 0;
	for (i32 type = 0; type < AMMO_TOTAL; type++) {
		m_nAmmo[type] = CLimits::GetDefAmmo(type);
	}
	m_dwWeaponMask = 0;
	for (CWeapon* weapon : m_pWeapons) {
		if (weapon) {
			weapon->ResetRuntimeState();
		}
	}
	std::fill(std::begin(m_nSlotWeapon), std::end(m_nSlotWeapon), EWI_TOTAL);
	std::fill(std::begin(m_GameItems), std::end(m_GameItems), u8(0));
	m_nCurrentWeapon = EWI_TOTAL;
	m_fHealth = GetPlayerMaxHealth();
	if (g_gamemode) {
		SetMaxHitPoints(m_fHealth);
	}
}

void CPlayer::Revive() {
	if (!m_nSpectatorTarget.IsEmpty()) {
		return;
	}
	CMonster::Revive();
	m_fFlameDamageLimit = game_cfg_player_fire_absorbed_damage.Float();
	if (g_pAIManager && m_nAIIndex == -1) {
		g_pAIManager->RegisterMonster(this);
		// Otherwise soldiers who knew him before his death would see him at once, however far away he returns.
		// At once, because his level may send soldiers to him now.
		for (i32 slot : g_pAIManager->m_Monsters) {
			if (CTAIMaster* squad = g_pAIManager->m_Monsters[slot]->GetMaster()) {
				squad->InvalidateEnemy(m_nUID);
			}
		}
	}
	m_EmotionSystem.Reset();
	CLuaScript::OnPlayerBirth(*this);
	const bool isCarried = TakeCarriedState();
	if (!isCarried) {
		BeginAnew();
	}
	CLuaScript::OnStartEmotionSystem(*this);
	m_nWantedWeaponSlot = GetCurrentWeaponSlot();
	nLoopSound = -1;
	SetFlags(false, EF_NOT_COUNTED);
	if (m_pShadow) {
		m_pShadow->CreatePhysic(this);
		m_pShadow->SetMoveMode(MSJM_GROUND_MOVING);
		m_pShadow->EnablePhysic();
		m_pShadow->SetPosition(this, origin, {}); // wakes the body, which may be above the ground
	}
	m_vVelocity = {};
	for (i32 grenade : {EWI_GRENADE_STUN, EWI_MOLOTOV, EWI_GRENADE_M39}) {
		if (!(m_dwWeaponMask & (1u << grenade))) {
			AddWeapon(grenade);
		}
	}
	m_nQuickGrenadeId = EWI_GRENADE_M39;
	CLuaScript::OnCreateEntity(dwNumber, ET_PLAYER);
	dwFlags &= ~EF_NO_RENDER;
	if (g_gamemode) {
		PrecacheAttachments();
	}
	for (i32 skill = 0; skill < RPG_TOTAL; skill++) {
		m_RPGStats.Set(skill, m_RPGStats.Get(skill));
	}
	if (isCarried) {
		m_fHealth = m_fMaxHealth; // another difficulty has another limit
	}
	if (m_pHitZones) {
		m_pHitZones->m_nFrame = -1;
	}
	PreUpdate();
	m_SpawnBox = *GetWorldBox();
	m_nShownFrame = -1;
}

// --- Death

void CPlayer::MarkDead() {
	UnregisterFromAI();
	CMonster::MarkDead();
	Dismount();
	nLoopSound = -1;
	m_nVehicle = {};
	if (m_pShadow) {
		m_pShadow->DisablePhysic();
	}
}

void CPlayer::OnDeath(CEntity* killer, i32 mod) {
	MarkDead();
	RescanTriggers(); // dead players stay where they are until they play again, but no longer keep triggers on
	if (g_pStatisManager) {
		g_pStatisManager->StopFor(this);
	}
	if (!m_pClientRecord) {
		gm->Error(1, "CPlayer::OnDeath : player is not a client! (empty body)");
	}
	m_nDeathTime = GetGameTime();
	dwFlags |= EF_NO_RENDER;
	DropWeaponsOnDeath();
	m_EmotionSystem.EndAllEmotions();
	const bool hasPlayed = GetPlainMod(mod) != MOD_STILL_SUICIDE; // who has just joined watches, and leaves no body behind
	if (g_gamemode && hasPlayed) {
		LeaveRagdoll();
	}
}

void CPlayer::EH_Die(CEvent* event) {
	MarkDead();
	DropWeaponsOnDeath();
	Delete();
}

// --- The bodies that he leaves behind, in multiplayer games

// An entry without a ragdoll is never free.
bool CPlayer::IsRagdollFree(i32 index) const {
	const CEntity* ragdoll = m_pRagdolls[index].Get();
	return ragdoll && static_cast<const CRagdollPhysic*>(ragdoll)->IsParked();
}

CRagdollPhysic* CPlayer::GetRagdoll() {
	if (m_nNextRagdoll < m_nRagdolls && !IsRagdollFree(m_nNextRagdoll)) {
		m_nNextRagdoll = 0;
		while (m_nNextRagdoll < m_nRagdolls && !IsRagdollFree(m_nNextRagdoll)) {
			m_nNextRagdoll++;
		}
	}
	if (m_nNextRagdoll >= m_nRagdolls) {
		m_nNextRagdoll = 0;
		return nullptr;
	}
	return static_cast<CRagdollPhysic*>(m_pRagdolls[m_nNextRagdoll].Get());
}

// Removes the next body, so that the next death finds a free ragdoll.
void CPlayer::LeaveRagdoll() {
	CRagdollPhysic* ragdoll = GetRagdoll();
	if (!ragdoll) {
		return;
	}
	ragdoll->CreateForPlayer(this);
	CEntity* oldest = m_pRagdolls[(m_nNextRagdoll + 1) % m_nRagdolls].Get();
	if (oldest && !static_cast<CRagdollPhysic*>(oldest)->IsParked()) {
		static_cast<CRagdollPhysic*>(oldest)->Deactivate();
	}
	m_nLastRagdoll = m_nNextRagdoll;
	GetRagdoll();
}

void CPlayer::FreeRagdolls() {
	for (i32 i = 0; i < m_nRagdolls; i++) {
		if (CEntity* ragdoll = m_pRagdolls[i].Get()) {
			static_cast<CRagdollPhysic*>(ragdoll)->Deactivate();
			ragdoll->Delete(); // nobody else would use it again
		}
	}
	TaggedDelete(m_pRagdolls);
	m_pRagdolls = nullptr;
	m_nRagdolls = m_nNextRagdoll = m_nLastRagdoll = 0;
}

void CPlayer::EH_LoadPhysicFile(CEvent* event) {
	if (!HasLeastArguments(*event, 2, 1, "Player", "LoadPhysicFile")) {
		return;
	}
	if (!g_gamemode) {
		return;
	}
	FreeRagdolls();
	// The memory of the physics holds some 2,000 ragdolls, and the game ends when it runs out.
	static constexpr i32 MOST_OF_ALL_PLAYERS = 1024;
	const i32 count = std::min(game_cfg_mp_max_player_ragdolls.Int(), MOST_OF_ALL_PLAYERS / std::max(sv_maxclients.Int(), 1));
	if (count < 2) {
		return;
	}
	m_pRagdolls = MakeArray<TEntityRef>(TAG_LEVEL, count);
	m_nRagdolls = m_pRagdolls ? count : 0;
	for (i32 i = 0; i < m_nRagdolls; i++) {
		CEntity* entity = g_pEM->Create(ET_RAGDOLL);
		if (entity) {
			m_pRagdolls[i] = TEntityRef(entity);
			static_cast<CRagdollPhysic*>(entity)->Init(event->args.GetString(1), this);
		}
	}
}
