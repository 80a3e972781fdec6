// How players are hurt, in addition to the rules for all creatures: who is spared, and what the player feels.
#include <bit>
#include <cstdlib>

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/parties.h"
#include "game/core/random.h"
#include "game/creatures/hit_zones.h"
#include "game/creatures/player/player.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/ai_projectile_info.h"

static i32 GetPlainMod(const CEvent& event) {
	return GetPlainMod(event.args.GetInt(3));
}

// If the attacker is a projectile, this is the entity that fired it, and if it is a vehicle, its driver.
static CEntity* FindAttacker(const CEvent& event) {
	CEntity* attacker = g_pEM->GetEntityAt(event.args.GetInt(1));
	CEntity* owner = attacker ? attacker->m_nGroundEntity.Get() : nullptr;
	CEntity* shooter = owner && !attacker->IsCreature() ? owner : attacker;
	CMonster* driver = shooter && shooter->m_dwType == ET_TECHNICS ? static_cast<CTechnics*>(shooter)->GetDriver() : nullptr;
	return driver ? driver : shooter;
}

// The team of a player, or of who has thrown a grenade and has left.
static i32 GetTeam(CEntity& attacker) {
	const CAIProjectileInfo* thrown = attacker.GetProjectileInfo();
	return attacker.m_dwType == ET_PLAYER ? attacker.GetMonster()->m_nTeam : thrown ? thrown->m_nTeam : 0;
}

static bool IsFriendlyFireOn() {
	const char* value = g_pEM->GetServerConfigVar("friendly_fire");
	return value && std::atof(value) != 0;
}

// Minor hits don't wake a stunned player.
static bool IsSmallHit(i32 mod) {
	switch (mod) {
	case MOD_HAZARDOUS_ENVIRONMENT:
	case MOD_ACTIVE_FLAME:
	case MOD_MELEE:
	case MOD_KNIFE:
	case MOD_GRENADE_M39:
	case MOD_WALTER:
	case MOD_LUGER:
	case MOD_COLT:
	case MOD_K98:
	case MOD_SVT40:
	case MOD_B41:
	case MOD_M1918:
	case MOD_MP40:
	case MOD_STG44:
	case MOD_FG42:
	case MOD_PPSH:
	case MOD_MG42:
	case MOD_BIGGUN:
	case MOD_FLAK:
	case MOD_ROCKET:
	case MOD_ROCKET_SPLASH:
	case MOD_BALL_LIGHTNING:
	case MOD_FLAMETHROWER: return true;
	default: return false;
	}
}

// Whether the rules of the game protect him.
bool CPlayer::IsHarmless(const CEvent& event) {
	if (g_pEM->IsMissionEnding()) {
		return true;
	}
	if (!g_gamemode) {
		if (game_godmode || g_pEM->IsCutsceneCameraActive()) {
			return true;
		}
	} else if (!IsFriendlyFireOn()) {
		CEntity* attacker = FindAttacker(event);
		if (attacker && attacker != this && m_nTeam > 0 && GetTeam(*attacker) == m_nTeam) {
			return true;
		}
	}
	return HasPlayerFlag(PLF_SHELL_SHOCKED) && IsSmallHit(GetPlainMod(event)) &&
	       m_fHealth < game_cfg_min_shellshock_ignore_health.Float() &&
	       event.args.GetFloat(2) < game_cfg_min_shellshock_no_ignore_damage.Float();
}

// Whether the items that he wears absorb the whole hit.
bool CPlayer::IsSheltered(CEvent& event) {
	const THitZone* zone = m_pHitZones ? m_pHitZones->ResolveHit(&event) : nullptr;
	return zone && zone->Shelters(GetPlainMod(event));
}

void CPlayer::EH_InflictDamage(CEvent* event) {
	if (IsHarmless(*event) || IsSheltered(*event)) {
		return;
	}
	const i32 mod = GetPlainMod(*event);
	const bool wasAlive = m_fHealth >= 1, wasBurning = IsOnFire();
	const f32 before = m_fHealth, damage = event->args.GetFloat(2);
	CMonster::EH_InflictDamage(event);
	const f32 lost = before - m_fHealth;

	CEntity* attacker = g_pEM->GetEntityAt(event->args.GetInt(1));
	const CMonster* enemy = attacker ? attacker->GetMonster() : nullptr;
	if (damage > 0 && enemy && IsEnemyParty(i32(m_nParty), i32(enemy->m_nParty))) {
		m_EmotionSystem.ProcessEmotionEvent(ESE_DAMAGE_ACCEPTED);
	}
	if (IsFlameMod(mod)) {
		m_EmotionSystem.OnFireDamage(lost);
	}
	if (IsBlastMod(mod)) {
		m_EmotionSystem.OnExplodeDamage(lost);
	}
	if (m_fHealth <= 0) {
		if (wasAlive && mod != MOD_FORCED_DEATH) {
			gm->pConsole->SetVariableString("game_endmessage", "SYS_gameover");
		}
		return;
	}
	if (!(m_dwMonsterFlags & MNF_EMOTION_GOD_MODE) && !(m_dwState & ESB_INVULNERABLE)) {
		FeelDamage(*event, wasBurning);
	}
}

void CPlayer::FeelDamage(const CEvent& event, bool wasBurning) {
	static constexpr i32 CHECK_AFTER = 1000;
	static constexpr u8 HEAVY = 3, LIGHT = 1;
	const CVarsContainer& args = event.args;
	const i32 mod = GetPlainMod(event);
	const TMoment now = GetGameTime();
	const QVec3 push = args.GetVector(4);
	// The clients read a float there.
	const ClientFXRecord hint = ClientFXRecord(EFX_PLAYER_DAMAGE).SetEntity(std::bit_cast<i32>(VectorYaw(push)));
	SendToClient(hint);
	if (!wasBurning && IsOnFire()) {
		if (m_nBurnCheckTime == NEVER) {
			SendEffect(ENTITY_FX_BURNS, -1);
		}
		m_nBurnCheckTime = now + CHECK_AFTER;
	}
	const bool mayShock = m_nShellShockTime < now && IsExplosionMod(mod) && !g_gamemode;
	if (mayShock && !HasPlayerFlag(PLF_SHELL_SHOCKED)) {
		const bool isThrown = VectorLength(push) > f32(game_cfg_shellshocklevel.Int());
		if (isThrown) {
			StartShellShock(push);
			if (!HasPlayerFlag(PLF_MOUNT_BLOCKED) || (m_dwState & ESB_DYING)) {
				Dismount();
			}
		}
		RenewShellShock(isThrown, false);
	}
	if (args.count > 6 && (args.GetInt(3) & MODF_HEADSHOT)) {
		SendToClient(hint);
		HeadshotBlood(push, args.GetVector(6), IsHeavyHitMod(mod) ? HEAVY : LIGHT, NO_ENTITY);
	}
}

// Blurs the view, and prevents another shock for a while.
void CPlayer::RenewShellShock(bool hasStarted, bool forAll) {
	const i32 pause = game_player_shellshock_timeout.Int(), spread = pause / 3;
	m_nShellShockTime = GetGameTime() + pause + RandomBetween(-spread, spread);
	const ClientFXRecord effect = ClientFXRecord(EFX_BLUR, dwNumber).SetInfo(hasStarted);
	if (forAll) {
		gm->SendClientFX(effect);
	} else {
		SendToClient(effect);
	}
}

void CPlayer::EH_InflictShockWave(CEvent* event) {
	if (g_gamemode || event->args.count < 1 || HasPlayerFlag(PLF_SHELL_SHOCKED)) {
		return;
	}
	const QVec3 blow = event->args.GetVector(0);
	const bool isThrown = VectorLength(blow) > f32(game_cfg_shellshocklevel.Int());
	if (isThrown) {
		StartShellShock(blow);
		if (!HasPlayerFlag(PLF_MOUNT_BLOCKED) || (m_dwState & ESB_DYING)) {
			Dismount();
		}
	}
	RenewShellShock(isThrown, true);
}
