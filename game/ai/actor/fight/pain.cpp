// The effects of a hit on an actor apart from the wound: his squad is told, and he shows pain.
//
// He flinches where he was hit. After a heavy hit, or several hits in a row, more can happen: he continues wounded, loses
// his weapon, holds the wound, or falls. The kinds of pain are tried in this order, and only the first one that applies is
// shown.
#include <algorithm>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/actor/pain_config.h"
#include "game/ai/ai_manager.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_cvars.h"
#include "game/core/game_clock.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/creatures/hit_zones.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/weapon_ids.h"

// m_nShellShockKind
enum PainKind : i32 { PAIN_NONE, PAIN_THROWN_DOWN, PAIN_FALLS, PAIN_DAZED, PAIN_SIGNIFICANT, PAIN_LOSES_WEAPON };

// m_nPainWobbleKind
enum WobbleKind : i32 { WOBBLE_NONE, WOBBLE_HIT, WOBBLE_KNIFE };

struct CActor::Harm {
	explicit Harm(const CEvent& event)
		: args(event.args), flags(args.GetInt(3)), mod(flags & ~i32(MODF_MASK)), attacker(g_pEM->GetEntityAt(args.GetInt(1))),
		  creature(attacker && (attacker->m_dwType & ET_MONSTER) ? attacker->GetMonster() : nullptr) {}

	bool IsFromPlayer() const { return creature && creature->m_dwType == ET_PLAYER; }
	bool IsFromFriendOf(u32 party) const { return creature && IsFriendParty(i32(creature->m_nParty), i32(party)); }

	const CVarsContainer& args;
	const i32 flags, mod;
	CEntity* const attacker;
	CMonster* const creature;
	const THitZone* zone = nullptr;
};

// --- The squad

void CActor::TellSquadOfHarm(const Harm& harm) {
	static constexpr f32 CLOSE = 3500;
	static constexpr i32 NEARLY_SEEN = 99;
	static constexpr u32 HURT = 0x1000;
	if (ai_disable || !m_pMaster || harm.attacker == this) {
		return;
	}
	if (CMonster* attacker = harm.creature; attacker && IsEnemyParty(i32(m_nParty), i32(attacker->m_nParty))) {
		QVec3 position;
		attacker->GetAttackStartPosition(position);
		RaiseAlarm(position, eatDamage, attacker, 0);
		if (Distance(attacker->origin, origin) < CLOSE) {
			m_pMaster->AddEnemyIndirect(m_nMasterSlot, attacker, NEARLY_SEEN);
		}
		m_pMaster->MarkAttacker(m_nMasterSlot, attacker);
		if (EventPtr sound = NewEvent(ET_AISound)) {
			sound->args.AddInt(attacker->dwNumber);
			sound->args.AddInt(eatOtherDamage);
			sound->args.AddInt(dwNumber);
			g_pAIManager->BroadcastEventToFriends(std::move(sound), ET_ACTOR, *this);
		}
	}
	m_pMaster->SignalRole(m_nMasterSlot, HURT);
}

bool CActor::IsFriendlyFire(const Harm& harm) const {
	if (!harm.creature || harm.mod == MOD_QUIT) { // who is ordered to die counts as his own attacker
		return false;
	}
	const bool isFriend = harm.IsFromFriendOf(m_nParty);
	const bool isHimself = harm.attacker == harm.creature; // and not a vehicle that stands for him
	return (isFriend && harm.mod == MOD_MELEE) ||
	       (isFriend && (m_dwActorSettings & AIAP_NOFRIENDLYFIRE) && harm.creature != this && isHimself && harm.mod != MOD_CRUSH) ||
	       (harm.creature->m_nParty == EAP_PLAYER && IsFriendParty(i32(m_nParty), EAP_PLAYER));
}

// --- The hit

void CActor::EH_InflictDamage(CEvent* event) {
	static constexpr u32 SPARED_BY_BIG_GUN = MNF_IGNORES_PHYSIC | MNF_IGNORES_BIGGUN_DAMAGE;
	Harm harm(*event);
	const bool isBigGun = harm.mod == MOD_BIGGUN || harm.mod == MOD_BALL_LIGHTNING;
	if ((m_dwActorState & AISS_DEAD) || m_nAIIndex == -1 || (isBigGun && (m_dwMonsterFlags & SPARED_BY_BIG_GUN))) {
		return;
	}
	TellSquadOfHarm(harm);
	if (m_pHitZones) {
		harm.zone = m_pHitZones->ResolveHit(event);
	}
	if (harm.zone) {
		Flinch(harm);
		if (harm.zone->Shelters(harm.mod)) {
			return;
		}
	}
	if (IsFriendlyFire(harm)) {
		return;
	}
	m_dwActorState |= AISS_DAMAGED;
	const f32 before = m_fHealth;
	CMonster::EH_InflictDamage(event);
	m_fPainLevel += before - m_fHealth;
	if (m_fHealth > 0) {
		TakeCriticalHit(before - m_fHealth);
		if (!IsOnFire()) { // a burning actor has other worries
			ShowPain(harm);
		}
	}
}

void CActor::SetWounded(bool on) {
	static constexpr f32 LEGS = 0.5f, BODY = 0.7f; // how fast the wounded turn
	if (on == (m_nWishedMoveType == EMT_MOVE_WOUNDED)) {
		return;
	}
	m_LegsYaw.speed *= on ? LEGS : 1 / LEGS;
	m_BodyYaw.speed *= on ? BODY : 1 / BODY;
	m_AimPitch.speed *= on ? BODY : 1 / BODY;
	m_fOwnSpeedEstimate = 0;
	m_nWishedMoveType = on ? EMT_MOVE_WOUNDED : EMT_MOVE_WALK;
}

// Who has been healed, or has returned to life, has more health than a critical hit leaves.
void CActor::EndWound() {
	const auto [hitShare, healthShare] = m_CriticalDamage;
	if (m_fHealth >= std::max(1 - hitShare, healthShare) * GetMaxHealth()) {
		SetWounded(false);
	}
}

void CActor::TakeCriticalHit(f32 damage) {
	const auto [hitShare, healthShare] = m_CriticalDamage;
	const f32 most = GetMaxHealth();
	const bool isHeavy = m_fHealth <= most && damage > hitShare * most;
	const bool isWeak = m_fHealth < healthShare * most;
	if (!isHeavy && (!isWeak || m_nMoveType == EMT_MOVE_WOUNDED)) {
		return;
	}
	if (m_nPainCount >= 1 && !(m_dwMonsterFlags & MNF_DUCKED)) {
		m_nPainIndex = 1 + RandomBelow(m_nPainCount);
		m_dwActorControl |= AICS_PAIN;
	}
	if (m_dwAnimAvailability & AIAA_HASWOUNDED) {
		SetWounded(true);
	}
}

// --- The flinch: for a moment another animation comes through

static i32 FindNumberedAnimation(IModel* model, const char* name, i32 count) {
	char text[64];
	FormatText(text, sizeof text, "%s%d", name, 1 + RandomBelow(count));
	return model ? model->FindAnimation(text) : -1;
}

// Neither the ducked nor the lying have animations for it.
bool CActor::CanShowPain() {
	return !(m_dwMonsterFlags & MNF_DUCKED) && !IsHitZoneBoxLow();
}

void CActor::StartWobble(i32 kind, i32 part) {
	m_nPainWobbleAnim = FindNumberedAnimation(m_pModel, GetPainAnimName(part), GetPainAnimCount(part));
	m_nPainWobbleKind = kind;
	m_fPainWobbleStart = f32(GetGameMoment());
	m_nPainWobbleAnimSet = part;
}

void CActor::Flinch(const Harm& harm) {
	const bool isKnife = IsMeleeMod(harm.mod) && harm.IsFromPlayer();
	const i32 kind = isKnife ? WOBBLE_KNIFE : WOBBLE_HIT;
	const i32 part = isKnife ? (Random() & 1 ? HZT_NECK : HZT_TORSO) : harm.zone->nType;
	const bool isAmongFriends = harm.IsFromFriendOf(m_nParty) && harm.IsFromFriendOf(EAP_PLAYER);
	if (isAmongFriends || !*GetPainAnimName(part) || GetPainAnimCount(part) < 1 || m_pRagdollForBackUp ||
	    !(m_dwAnimAvailability & AIAA_HASPAINPARTS2) || (m_dwActorSettings & AIAP_DISABLEPAIN) || !CanShowPain() ||
	    m_fClimbTimeout > g_fAITime) {
		return;
	}
	const QVec3 toShooter = Normalized(harm.args.GetVector(5) - harm.args.GetVector(6));
	if (Dot(toShooter, AngleForward({0, m_LegsYaw.current, 0})) <= 0) {
		return; // was hit from behind
	}
	if (m_nPainWobbleAnim == -1) {
		StartWobble(kind, part);
		if (m_nPainWobbleAnim == -1) {
			m_nPainWobbleKind = WOBBLE_NONE;
		}
		return;
	}
	if (m_nPainWobbleAnimSet != part) {
		return;
	}
	const f32 duration = (m_nPainWobbleKind == WOBBLE_KNIFE ? ai_knifepainduration : ai_painduration).Float();
	const f32 elapsed = f32(GetGameMoment()) - m_fPainWobbleStart;
	const bool isOther = kind != m_nPainWobbleKind;
	if (elapsed > duration || (isKnife && isOther)) {
		StartWobble(kind, part);
	} else if (!(kind == WOBBLE_HIT && isOther) && elapsed > duration / 2) {
		m_fPainWobbleStart += 2 * elapsed - duration; // to the same height on the rising half of its wave
		m_nPainWobbleKind = kind;
	}
}

// --- The heavier pains

void CActor::ShowPainOfBlast() {
	const bool isHeavy = m_fPainLevel > m_fShellShockThreshold;
	if (!(m_dwAnimAvailability & AIAA_HASSHELLSHOCK)) {
		if (isHeavy) {
			AIC_ShellShock(PAIN_FALLS);
		}
	} else if (isHeavy) {
		AIC_ShellShock(PAIN_THROWN_DOWN);
	} else if (m_nShellShockKind != PAIN_THROWN_DOWN) {
		AIC_ShellShock(PAIN_DAZED);
	}
}

void CActor::ShowPain(const Harm& harm) {
	const bool mayFall = m_nShellShockKind == PAIN_NONE || m_nShellShockKind == PAIN_DAZED;
	if (IsExplosionMod(harm.mod)) {
		ShowPainOfBlast();
		return;
	}
	if (IsFlameMod(harm.mod)) {
		return;
	}
	const bool isSignificant = 100 * RandomShare() < m_fSignificantPainChance;
	const bool losesWeapon = 100 * RandomShare() < m_fLoseWeaponChance;
	if (IsMeleeMod(harm.mod) && !(harm.flags & (MODF_HANDSHOT | MODF_LEGSSHOT))) {
		if (!harm.IsFromPlayer() && mayFall) {
			AIC_ShellShock(PAIN_FALLS);
		}
		return;
	}
	if ((losesWeapon && LoseWeaponOfPain(harm)) || ShowSignificantPain(harm, isSignificant) ||
	    (isSignificant && !(m_dwActorState & AISS_INPAIN)) || g_fAITime <= m_fShellShockAllowedTime) {
		return;
	}
	if (m_fPainLevel > m_fPainThreshold) {
		m_dwActorState |= AISS_INPAIN;
	}
	if (m_fPainLevel > m_fShellShockThreshold && mayFall) {
		AIC_ShellShock(PAIN_FALLS);
	}
}

// A hit in the hand: he goes on with his pistol.
bool CActor::LoseWeaponOfPain(const Harm& harm) {
	const i32 weapon = GetCurrentWeaponId();
	const bool isRifle = (weapon >= EWI_K98 && weapon <= EWI_B41) || weapon == EWI_MP40;
	if ((m_dwActorSettings & AIAP_DISABLELOSEWEAPON) || !(harm.flags & MODF_HANDSHOT) || !CanShowPain() ||
	    !(m_dwAnimAvailability & AIAA_HASPISTOLCHANGE) || !isRifle || !FindWeaponByType(EWT_PISTOL)) {
		return false;
	}
	AIC_ShellShock(PAIN_LOSES_WEAPON);
	return true;
}

// He holds the place that hurts.
bool CActor::ShowSignificantPain(const Harm& harm, bool isLikely) {
	const char* name = harm.zone ? GetPainTableRow(harm.zone->nType) : "";
	const i32 count = harm.zone ? GetSignificantPainAnimCount(harm.zone->nType) : 0;
	if (count < 1 || !*name || (!isLikely && g_fAITime > m_fShellShockAllowedTime) || !(m_dwAnimAvailability & AIAA_HASPAINPARTS) ||
	    (m_dwActorSettings & AIAP_DISABLESIGNPAIN) || !CanShowPain() || (m_dwActorState & AISS_INPAIN) ||
	    m_fPainLevel <= m_fPainThreshold) {
		return false;
	}
	if (m_nShellShockKind >= PAIN_NONE && m_nShellShockKind <= PAIN_DAZED) {
		m_fPainLevel = 0;
		AIC_ShellShock(PAIN_SIGNIFICANT);
		m_nSignificantPainAnim = FindNumberedAnimation(m_pModel, name, count);
	}
	return true;
}

// --- Shock waves

void CActor::EH_InflictShockWave(CEvent* event) {
	static constexpr f32 SPREAD = 4;
	if (m_dwMonsterFlags & MNF_LYING) {
		return;
	}
	if (event->args.count > 0) {
		m_fShellShockTime = event->args.GetFloat(0) + SPREAD * RandomShare();
	}
	if (m_nShellShockKind == PAIN_NONE || m_nShellShockKind == PAIN_DAZED) {
		AIC_ShellShock(PAIN_DAZED);
	} else if (m_nShellShockKind == PAIN_FALLS) {
		AIC_ShellShock(PAIN_THROWN_DOWN);
	}
}

f32 CActor::GetShellShockTime() {
	return m_fShellShockTime > 0 ? m_fShellShockTime : GetRandomShellShockTime();
}
