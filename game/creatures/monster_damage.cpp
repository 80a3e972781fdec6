// How creatures are hurt. All damage arrives as ET_InflictDamage, from shots, blasts, falls, physics objects and scripts.
// One set of rules decides the effects: armour, health, death, fire, blood, push, and who is told.
//
// Arguments of the event:
// 0 unused            1 attacker           2 damage, -1 kills    3 means of death with its flags
// 4 push              5 start of the shot  6 point of the hit    7 hit zone    8 what the shot has passed
// The last two, or the last four, may be missing.
#include <algorithm>
#include <cmath>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/ai_manager.h"
#include "game/core/ai_timer.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/creatures/damage_event.h"
#include "game/creatures/hit_zones.h"
#include "game/creatures/player/emotion_types.h"
#include "game/creatures/player/player.h"
#include "game/effects/monster_sounds.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/world/physic_cvars.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/limits.h"
#include "game/weapons/weapon_manager.h"

static constexpr f32 ALIVE = 1; // a creature with less health dies
static constexpr f32 DEAD = -1;

// --- Factors

f32 CMonster::GetDamageFactor(i32 mod) {
	static constexpr f32 REDUCED = 0.3f;
	switch (GetPlainMod(mod)) {
	case MOD_FLAMETHROWER: return m_dwMonsterFlags & MNF_HALF_FLAME_DAMAGE ? REDUCED : 1;
	case MOD_MOLOTOV:
	case MOD_GRENADE_M39:
	case MOD_ROCKET:
	case MOD_ROCKET_SPLASH:
	case MOD_BALL_LIGHTNING: return m_dwMonsterFlags & MNF_LYING ? REDUCED : 1;
	default: return 1;
	}
}

// 1 without an AI system, or when the party or the means of death doesn't exist.
static f32 GetPartyFactor(u32 party, i32 mod, const f32 (TAIDifficulty::*factors)[MOD_TOTAL]) {
	const bool isKnown = g_pAIManager && party < EAP_COUNT && mod >= 0 && mod < MOD_TOTAL;
	return isKnown ? (g_pAIManager->m_Difficulty[party].*factors)[mod] : 1;
}

f32 CMonster::GetModDamage(i32 modAndFlags, CEntity* attacker) {
	static constexpr f32 BURNING_PLAYER = 3;
	const i32 mod = GetPlainMod(modAndFlags);
	switch (mod) {
	case MOD_NONE:
	case MOD_QUIT:
	case MOD_SUICIDE:
	case MOD_STILL_SUICIDE:
	case MOD_FALL:
	case MOD_CRUSH:
	case MOD_FORCED_DEATH: return 1;
	default: break;
	}
	f32 factor = 1;
	if (m_dwType == ET_PLAYER) {
		factor = attacker ? attacker->GetDamageTakenCoeff() : (IsFlameMod(mod) ? BURNING_PLAYER : 1) * GetPlayerDamageTakenCoeff();
	} else if (m_dwType == ET_ACTOR && attacker && attacker->m_dwType == ET_PLAYER) {
		factor = GetPlayerDamageCoeff();
	}
	factor *= GetPartyFactor(m_nParty, mod, &TAIDifficulty::fDamageTaken);
	if (attacker && (attacker->m_dwType & ET_MONSTER)) {
		factor *= GetPartyFactor(static_cast<CMonster*>(attacker)->m_nParty, mod, &TAIDifficulty::fDamageDealt);
	}
	return factor;
}

i32 CMonster::GetHitZoneModFlags(const QVec3& point, i32 zone) {
	static constexpr f32 LEGS = 0.15f, HEAD = 0.8f;
	const BBox& box = *GetWorldBoxCached();
	const f32 height = (point.y - box.min.y) / (box.max.y - box.min.y);
	if (height < LEGS) {
		return MODF_LEGSSHOT;
	}
	return height >= HEAD && !(m_dwMonsterFlags & MNF_IGNORES_HEAD_SHOTS) ? MODF_HEADSHOT : 0;
}

bool CMonster::RollPierceChance(i32 mod) {
	return RandomShare() < GetRandomFirePassChance(GetPlainMod(mod));
}

f32 CMonster::GetDamageFactorVal() {
	if (m_fScriptDamageFactorEnd != -1 && g_fAITime >= m_fScriptDamageFactorEnd) {
		return m_fScriptDamageFactor = 1;
	}
	if (m_fScriptDamageFactorRate == 0) {
		return m_fScriptDamageFactor;
	}
	const f32 passed = m_fScriptDamageFactorTime < 0 ? 0 : g_fAITime - m_fScriptDamageFactorTime;
	m_fScriptDamageFactorTime = g_fAITime;
	const f32 factor = m_fScriptDamageFactor + m_fScriptDamageFactorRate * passed;
	if (factor >= 0) {
		m_fScriptDamageFactor = factor;
	}
	return m_fScriptDamageFactor;
}

// --- The steps of one hit

struct CMonster::Hit {
	explicit Hit(CEvent* event)
		: event(event), args(event->args), attacker(g_pEM->GetEntityAt(event->args.GetInt(1))), flags(event->args.GetInt(3)),
		  mod(GetPlainMod(flags)), damage(event->args.GetFloat(2)), push(event->args.GetVector(4)) {}

	CEvent* event;
	const CVarsContainer& args;
	CEntity* attacker; // or null
	i32 flags;         // means of death with its flags
	i32 mod;           // means of death without flags
	f32 damage;
	QVec3 push;
	f32 factor = 1;
	i32 zone = 0; // how the creature rates the zone; 0 for nothing special
	CRagdollPhysic* ragdoll = nullptr;

	bool HasPoints() const { return args.count >= 7; }
	const QVec3& Start() const { return args.GetVector(5); }
	const QVec3& Point() const { return args.GetVector(6); }
};

void CMonster::EH_InflictDamage(CEvent* event) {
	if (m_dwState & ESB_DYING) {
		return;
	}
	Hit hit(event);
	if (!std::isfinite(hit.damage)) {
		gm->Warning(0, "%s: damage of %f hurts nobody", GetPrintName(), hit.damage);
		return;
	}
	if (hit.mod == MOD_FORCED_DEATH && !hit.attacker && GetDeathShockState() != 0) {
		hit.attacker = m_ShockedBy.Get(); // the shock isn't over before it kills
	}
	PushRagdoll(hit);
	if (hit.args.count >= 8) {
		hit.zone = GetHitZoneMask(hit.args.GetInt(7));
	}
	hit.factor = GetDamageFactorVal();
	if (m_fHealth > 0) {
		if (IsPassiveFlameSpent(hit)) {
			return;
		}
		if (IsKilledAtOnce(hit)) {
			m_fHealth = DEAD;
		} else if (!WeighDamage(hit)) {
			return;
		} else if (!(m_dwMonsterFlags & MNF_UNDEAD)) {
			LoseHealth(hit);
		}
		CryOfPain(hit);
		if (m_fHealth < ALIVE) {
			DieOf(hit);
		}
		CatchFire(hit);
		SpillBlood(hit);
		CLuaScript::OnDamage(dwNumber, hit.attacker ? hit.attacker->dwNumber : NO_ENTITY, -1, u32(hit.flags), hit.damage);
	}
	TakePush(hit);
	TellAttacker(hit);
}

// Stores the push for the creature's body, in case this hit kills.
void CMonster::PushRagdoll(Hit& hit) {
	static constexpr f32 UNIT_PUSH = 1000;
	hit.ragdoll = GetRagdoll();
	if (!hit.ragdoll || !hit.HasPoints()) {
		return;
	}
	const f32 distance = Distance(hit.Start(), hit.Point());
	if (distance > 1) {
		const BBox& box = *GetLocalBox();
		const f32 strength = VectorLength(hit.push) / UNIT_PUSH * game_physic_pushforce.Float();
		hit.ragdoll->AddImpulse(hit.Start(), hit.Point(), distance + Distance(box.min, box.max), strength, true);
	}
}

bool CMonster::IsPassiveFlameSpent(const Hit& hit) const {
	return hit.mod == MOD_PASSIVE_FLAME && m_fFrameFlameDamage >= game_cfg_fire_physic_flame_max_damage.Float() * g_pSysTimer->df;
}

// Nothing protects against these, not even being undead or invulnerable.
bool CMonster::IsKilledAtOnce(const Hit& hit) {
	if (hit.damage == -1 || hit.mod == MOD_FORCED_DEATH || hit.mod == MOD_CRUSH) {
		return true;
	}
	return IsOnFire() && !(m_dwMonsterFlags & MNF_UNDEAD) && (IsExplosionMod(hit.mod) || IsMeleeMod(hit.mod));
}

// Computes damage and factor. False when the hit has no effect on the creature.
bool CMonster::WeighDamage(Hit& hit) {
	if (m_fArmorMult != 0) {
		hit.damage /= m_fArmorMult;
	}
	hit.damage *= GetModDamage(hit.mod, hit.attacker);
	if ((m_dwMonsterFlags & MNF_IGNORES_MELEE_DAMAGE) && (hit.mod == MOD_MELEE || hit.mod == MOD_KNIFE)) {
		return false;
	}
	if ((m_dwState & ESB_NO_FLAME_DAMAGE) && (hit.mod == MOD_ACTIVE_FLAME || hit.mod == MOD_PASSIVE_FLAME || hit.mod == MOD_FLAMETHROWER)) {
		return false;
	}
	WeighZone(hit);
	hit.factor *= GetDamageFactor(hit.mod);
	const bool isInvulnerable = (m_dwMonsterFlags & MNF_EMOTION_GOD_MODE) || (m_dwState & ESB_INVULNERABLE);
	const bool isDoom =
		m_dwType == ET_PLAYER && (hit.mod == MOD_SUICIDE || hit.mod == MOD_STILL_SUICIDE || hit.mod == MOD_HAZARDOUS_ENVIRONMENT);
	if (isInvulnerable && !isDoom) {
		hit.factor = 0;
	}
	// Armour doesn't protect arms and legs.
	if ((hit.flags & MODF_HEADSHOT) || !(hit.flags & (MODF_LEGSSHOT | MODF_HANDSHOT))) {
		if (m_fArmor > 0) {
			const f32 absorbed = std::min(m_fArmor, hit.damage * 2 / 3);
			hit.damage -= absorbed;
			m_fArmor = std::max(m_fArmor - absorbed, 0.0f);
		}
	}
	return true;
}

// The factor of a zone replaces that of scripts. It doesn't apply to players of a single-player game.
void CMonster::WeighZone(Hit& hit) {
	static constexpr f32 LIMB_PUSH = 0.25f;
	const auto setFactor = [&](const ConsoleVar& factor) {
		if (m_dwType == ET_ACTOR || g_gamemode) {
			hit.factor = factor.Float();
		}
	};
	if (hit.flags & MODF_HEADSHOT) {
		setFactor(game_damage_headshot_factor);
		hit.push = {};
	} else if (hit.flags & MODF_LEGSSHOT) {
		setFactor(game_damage_legshot_factor);
		hit.push = hit.push * LIMB_PUSH;
	} else if (hit.flags & MODF_HANDSHOT) {
		setFactor(game_damage_handshot_factor);
		hit.push = hit.push * LIMB_PUSH;
	}
}

static bool IsKnockDownWeapon(i32 mod) {
	return (mod >= MOD_WALTER && mod <= MOD_COLT) || (mod >= MOD_MP40 && mod <= MOD_THOMPSON);
}

// An actor who would die of a shot from the front may get a shock first: he falls, and dies a little later.
void CMonster::LoseHealth(const Hit& hit) {
	static constexpr i32 NO_SHOCK = 3; // the creature can't be shocked, or has been already
	const f32 loss = hit.factor * hit.damage;
	if (m_fHealth - loss >= ALIVE) {
		if (IsBurningMod(hit.mod)) {
			m_fFlameDamageLimit -= loss;
		}
		m_fHealth -= loss;
		return;
	}
	const bool canShock = hit.zone != 0 && !(hit.flags & MODF_HEADSHOT) && IsKnockDownWeapon(hit.mod) && hit.HasPoints() &&
	                      Dot(Normalized(hit.Start() - hit.Point()), AngleForward(angles)) > 0;
	const i32 shock = GetDeathShockState();
	if (!canShock || shock == NO_SHOCK) {
		m_fHealth -= loss;
	} else if (shock == 0) {
		Send(MakeEvent(ET_Healths, -1, 100));
		SetDeathShockState(hit.zone);
		m_ShockedBy = TEntityRef(hit.attacker);
	}
}

void CMonster::CryOfPain(const Hit& hit) {
	static constexpr i32 FIRE_INTERVAL = 500, DAMAGE75_INTERVAL = 363;
	const f32 now = f32(GetGameMoment());
	if (now <= m_fNextPainTime || hit.damage * hit.factor <= 0 || (m_dwMonsterFlags & MNF_UNDEAD)) {
		return;
	}
	if (IsFlameMod(hit.mod)) {
		if ((m_dwMonsterFlags & MNF_BURNING) && m_pSoundProfile && m_pSoundProfile->m_Sounds[MST_DAMAGE_FIRE].m_nCount > 0) {
			PlayBodySound(MST_DAMAGE_FIRE, FIRE_INTERVAL);
			m_fNextPainTime = now + 3.5f;
		} else if (m_dwType == ET_PLAYER) {
			PlayBodySound(MST_DAMAGE75, DAMAGE75_INTERVAL);
		}
		return;
	}
	m_fNextPainTime = now + (m_dwType == ET_PLAYER ? 4.5f + 1.5f * RandomShare() : 0.5f);
	const f32 share = m_fHealth / m_fMaxHealth;
	if (hit.mod == MOD_FALL) {
		PlayBodySound(MST_DAMAGE75, DAMAGE75_INTERVAL);
	} else if (share > 0.75f) {
		PlayBodySound(MST_DAMAGE, 491);
	} else if (share > 0.5f) {
		PlayBodySound(MST_DAMAGE75, DAMAGE75_INTERVAL);
	} else if (share > 0.25f) {
		PlayBodySound(MST_DAMAGE50, 482);
	} else if (m_fHealth > ALIVE) {
		PlayBodySound(MST_DAMAGE25, 276);
	}
}

// The killer is whoever sent the deadly object, not the object itself.
static CEntity* FindKiller(CEntity* attacker, CEntity* victim) {
	CEntity* killer = attacker ? attacker : victim;
	CEntity* owner = killer->m_nGroundEntity.Get();
	return owner ? owner : killer;
}

void CMonster::DieOf(Hit& hit) {
	if (!(m_dwMonsterFlags & MNF_NEVER_DISMEMBER) && !(hit.flags & MODF_NODISMEMBER) && (m_dwMonsterFlags & MNF_ALWAYS_DISMEMBER)) {
		hit.flags |= MODF_DISMEMBER;
	}
	m_fHealth = DEAD;
	CEntity* killer = FindKiller(hit.attacker, this);
	CLuaScript::OnDead(dwNumber, killer->dwNumber, hit.mod);
	OnDeath(killer, hit.flags);
	if (IsBurningMod(hit.mod) && hit.ragdoll) {
		hit.ragdoll->Post(hit.event->Clone());
	}
	if (hit.flags & MODF_DISMEMBER) {
		FlyApart(hit);
		return;
	}
	if (!IsFlameMod(hit.mod) && hit.mod != MOD_STILL_SUICIDE) {
		PlayBodySound(MST_DEATH, 0);
	}
	SelectDeathAnimation(hit.args.GetVector(4));
	if (m_pShadow) {
		m_pShadow->SetMoveMode(MSJM_DEAD);
	}
	m_fDeathTime = f32(GetGameMoment());
	m_dwMonsterFlags &= ~MNF_DISMEMBERED;
}

void CMonster::FlyApart(const Hit& hit) {
	SetFlags(true, EF_HIDDEN | EF_NOT_SOLID);
	if (GetSplinterRagdoll()) {
		Post(MakeEvent(ET_PushSplinters, hit.args.GetVector(5)));
	}
	if (m_pShadow) {
		m_pShadow->SetMoveMode(MSJM_GIB);
	}
	m_dwMonsterFlags |= MNF_DISMEMBERED;
	DropWeaponsOnDeath();
}

void CMonster::CatchFire(const Hit& hit) {
	static constexpr i32 ACTOR_FIRE_TIME = 1000;
	if (m_dwMonsterFlags & MNF_UNDEAD) {
		return;
	}
	if (m_fFlameDamageLimit < 0 && IsBurningMod(hit.mod)) {
		const i32 duration = m_dwType == ET_PLAYER ? game_cfg_player_fire_time.Int() : ACTOR_FIRE_TIME;
		m_nBurnEndTime = GetGameTime() + duration;
		SetFireAttacker(hit.attacker);
	}
	if (hit.mod == MOD_PASSIVE_FLAME) {
		m_fFrameFlameDamage += hit.damage;
	}
}

static bool IsBloodless(i32 mod) {
	return (mod >= MOD_NONE && mod <= MOD_CRUSH) || IsFlameMod(mod) || mod == MOD_MELEE || mod == MOD_FORCED_DEATH;
}

static u8 GetBloodKind(i32 mod, bool isHeadShot) {
	enum Kind : u8 { LIGHT, NORMAL, KNIFE, HEAVY };
	switch (mod) {
	case MOD_SVT40: return LIGHT;
	case MOD_KNIFE: return KNIFE;
	case MOD_B41: return NORMAL;
	default: return IsHeavyHitMod(mod) ? HEAVY : isHeadShot ? LIGHT : NORMAL;
	}
}

void CMonster::SpillBlood(const Hit& hit) {
	static constexpr i32 HIDES_BLOOD = 0x30000; // what the shot has passed
	static constexpr f32 HEAD_HEIGHT = 200;
	const bool canBleed = m_dwType == ET_ACTOR || (m_dwType == ET_PLAYER && g_gamemode);
	if (IsBloodless(hit.mod) || !canBleed || (m_dwMonsterFlags & MNF_UNDEAD) || !hit.HasPoints()) {
		return;
	}
	const bool isHeadShot = hit.flags & MODF_HEADSHOT;
	if (hit.args.count >= 9 && !isHeadShot) {
		if ((hit.args.GetInt(8) & HIDES_BLOOD) || (m_pHitZones && !m_pHitZones->IsZoneDamageable(hit.args.GetInt(7)))) {
			return;
		}
	}
	// A head bleeds only when the shot kills.
	if ((isHeadShot || hit.Point().y >= GetWorldBoxCached()->max.y - HEAD_HEIGHT) && m_fHealth >= ALIVE) {
		return;
	}
	Bleed(hit.args.GetVector(4), hit.Point(), GetBloodKind(hit.mod, isHeadShot), hit.args.GetInt(1));
}

void CMonster::TakePush(Hit& hit) {
	static constexpr f32 DUCKED_PUSH = 0.25f, SPEED = 0.1f;
	if (hit.flags & MODF_NOKNOCKBACK) {
		return;
	}
	const f32 share = m_dwMonsterFlags & MNF_DUCKED ? DUCKED_PUSH : 1;
	AddVelocity(hit.push * (share * SPEED));
}

// Players gain energy from the damage that they do to enemies.
void CMonster::TellAttacker(const Hit& hit) {
	if (!hit.attacker || hit.attacker->m_dwType != ET_PLAYER) {
		return;
	}
	CPlayer& player = static_cast<CPlayer&>(*hit.attacker);
	if (!g_gamemode && !IsEnemyParty(i32(m_nParty), i32(player.m_nParty))) {
		return;
	}
	const bool isKnife = hit.mod == MOD_KNIFE;
	i32 notice;
	if (m_fHealth >= 0) {
		notice = isKnife ? ESE_SHOT_MONSTER_DAMAGED_KNIFE : ESE_SHOT_MONSTER_DAMAGED;
	} else if (hit.flags & MODF_HEADSHOT) {
		notice = ESE_MONSTER_KILLED_HEADSHOT;
	} else {
		notice = isKnife ? ESE_MONSTER_KILLED_KNIFE : ESE_MONSTER_KILLED;
	}
	player.m_EmotionSystem.ProcessEmotionEvent(notice);
}

// --- Damage of a fall, which then arrives like all other damage

// The speed is that at which the body meets the ground.
void CMonster::ApplyFallDamage(f32 speed) {
	static constexpr f32 HURTS = 1.5f, HURTS_MUCH = 7;
	const f32 least = game_falldamage_minspeed.Float(), range = game_falldamage_maxspeed.Float() - least;
	const f32 share = range != 0 ? (speed - least) / range : speed > least ? 1.0f : 0.0f;
	const f32 damage = share * game_falldamage.Float() * 100;
	const bool isHurt = damage >= HURTS;
	if (isHurt) {
		PlayBodySound(damage >= HURTS_MUCH ? MST_FALL_FAR : MST_FALL_SHORT, 0);
	}
	if (m_pShadow) {
		PlayBodySound(GetLandingSoundType(m_pShadow->m_nSurface), 0);
	}
	if (isHurt) {
		Send(NewDamage(NO_ENTITY, NO_ENTITY, damage, MOD_FALL));
	}
}
