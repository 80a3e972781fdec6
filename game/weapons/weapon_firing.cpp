// The shots of a standard weapon: what a volley uses up and causes, and the values of each bullet.
#include <algorithm>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/number_text.h"
#include "game/ai/ai_manager.h"
#include "game/core/alarm_types.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/random.h"
#include "game/creatures/player/emotion_types.h"
#include "game/creatures/player/player.h"
#include "game/effects/sound_cache.h"
#include "game/effects/sound_channels.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/standard_weapon.h"
#include "game/weapons/weapon_manager.h"

static bool RollPercent(f32 chance) {
	return f32(Random() % 100) < chance;
}

TMoment CWeaponStd::GetTimeIn(f32 seconds) {
	return GetGameTime() + FloatToInt(seconds * 1000);
}

// --- A volley

// A frame may be longer than the time between two shots. The shots that it missed are then fired together.
//
// Shots can only leave at the end of a frame. How much they are early, or later than at 60 frames a second, counts for the next ones:
// so a weapon fires as often on a slow server.
i32 CWeaponStd::CountShots(const TShotInfo& info) {
	constexpr f64 USUAL_DELAY = 1.0 / 60;
	const f64 now = GetGameMoment(), period = f64(info.m_fChargeTime) + info.m_fShotTime;
	const i32 due = m_fAttackStartTime != 0 && period > 0 ? FloatToInt((now - m_fAttackStartTime) / period + 0.5) : 0;
	const f64 lastDue = due > 0 ? m_fAttackStartTime + due * period : now;
	m_fAttackStartTime = std::clamp(now, lastDue, lastDue + USUAL_DELAY);
	return due > 1 ? i32(std::min(i64(info.m_nAmmoPerShot) + due - 1, i64(GetMostShots()))) : info.m_nAmmoPerShot;
}

static bool IsSniperPlayer(CMonster* owner) {
	return owner->m_dwType == ET_PLAYER && static_cast<CPlayer*>(owner)->m_EmotionSystem.IsEmotionActive(EET_SNIPER);
}

void CWeaponStd::Fire(i32 mode) {
	if (mode != EWM_PRIMARY && mode != EWM_SECONDARY) {
		return;
	}
	const TShotInfo& info = m_ShotInfo[mode];
	const i32 clip = GetAmmoCount(mode);
	const i32 count = std::min(CountShots(info), clip);
	const i32 left = IsSniperPlayer(m_pOwner) ? clip : clip - count;
	if (info.m_nWaitForFireRequest != 0) {
		m_bFreshPress = false;
	}
	if (count <= 0) {
		return;
	}
	OnVolley(count);
	if (m_bAINoise) {
		ReportNoise(eatShots);
	}
	KickView(info);
	StartShotCycle(mode);
	m_nQuickRefireTime = NEVER;
	m_bReleasedDuringRecharge = false;
	ShakeCamera(info);
	DoFire(mode, count);
	SetClipAmmoForMode(left, mode);
	EndVolley();
}

void CWeaponStd::StartShotCycle(i32 mode) {
	const f32 shotTime = m_ShotInfo[mode].m_fShotTime;
	PlayAnimation(GetAnimationName(m_nFireMode == EWM_PRIMARY ? EWST_FIRING : EWST_FIRING_ALT));
	m_fNextActionTime = GetGameMoment() + shotTime;
	m_nNextActionTimeMs = GetTimeIn(shotTime);
	m_dwState = EWST_RECHARGING;
}

void CWeaponStd::EndVolley() {
	m_bActionFinished = true;
	m_bForcedFire = false;
}

void CWeaponStd::ReportNoise(i32 alarm) {
	if (g_pAIManager) {
		g_pAIManager->BroadcastEvent(MakeEvent(ET_AISound, m_pOwner->dwNumber, alarm), ET_ACTOR);
	}
}

// The random part of the recoil grows during the first seconds of a burst, and can go in either direction.
void CWeaponStd::KickView(const TShotInfo& info) {
	const f32 burst = f32(GetGameMoment() - m_fBurstStartTime);
	const auto getShare = [&](f32 fullTime) { return fullTime > 0 ? std::min(burst / fullTime, 1.0f) : 1.0f; };
	const f32 pitchShare = getShare(info.m_fRandomKickPitchTime) * (Random() & 1 ? 1.0f : -1.0f);
	const f32 yawShare = getShare(info.m_fRandomKickYawTime) * (Random() & 1 ? 1.0f : -1.0f);
	m_pOwner->Post(MakeEvent(ET_KickAngle, -(info.m_fKickPitch + pitchShare * info.m_fRandomKickPitch),
	                         info.m_fKickYaw + yawShare * info.m_fRandomKickYaw, info.m_fMaxKickPitch, info.m_fMaxKickYaw,
	                         info.m_fKickPitchIncSpeed, info.m_fKickYawIncSpeed, info.m_fKickPitchDecSpeed, info.m_fKickYawDecSpeed,
	                         info.m_fKickPitchDecAccel, info.m_fKickYawDecAccel));
}

void CWeaponStd::ShakeCamera(const TShotInfo& info) {
	if (info.m_fRockForce > 0) {
		m_pOwner->SendToClient(ClientFXRecord(EFX_EARTHQUAKE2, m_pOwner->dwNumber).SetOrigin({info.m_fRockTime, info.m_fRockForce, 0}));
	}
}

// --- Its bullets

bool CWeaponStd::RollJam() {
	const f64 now = GetGameMoment();
	if (m_fJamChance == 0 || now <= m_fNextJamCheck) {
		return false;
	}
	if (RandomPart() < m_fJamChance) {
		m_dwState = EWST_JAMMED;
		m_fNextActionTime = now + m_fJamTime;
		return true;
	}
	m_fNextJamCheck = now + m_fJamIntervalMin + RandomPart() * (m_fJamIntervalMax - m_fJamIntervalMin);
	return false;
}

void CWeaponStd::DoFire(i32 mode, i32 count) {
	if (RollJam()) {
		return;
	}
	QVec3 start;
	m_pOwner->GetShotOrigin(start);
	for (i32 i = 0; i < count; i++) {
		AddShot(m_ShotInfo[mode], start);
		GrowSpread(m_ShotInfo[mode]);
	}
	if (m_bScriptShotCallback) {
		CLuaScript::OnShoting(m_pOwner->dwNumber, GetWeaponId(), m_fDamage);
	}
	ShowWeaponFire(*m_pOwner, GetWeaponId());
	if (g_gamemode && m_pOwner->m_dwType == ET_PLAYER && (static_cast<CPlayer*>(m_pOwner)->m_dwPlayerFlags & PLF_VYRN_DAMAGE)) {
		m_pOwner->PlaySound(CHAN_AUTO, g_WeaponSoundCache.Precache("waves/players/SFX/vyrndamage"));
	}
}

i32 CWeaponStd::RollRicochets() {
	if (RandomPart() <= 0.4f) {
		return 0;
	}
	return RandomPart() > 0.8f ? 2 : 1;
}

void CWeaponStd::GrowSpread(const TShotInfo& info) {
	const f32 growth = info.m_fSpreadIncSpeed + info.m_fSpreadIncAccel * f32(GetGameMoment() - m_fBurstStartTime);
	m_fCurrentSpread = std::min(m_fCurrentSpread + growth, info.m_fMaxSpread * m_fSpreadMultiplier);
	m_fSpreadVelocity = 0;
}

// Whether it is time for a roll that happens only every few seconds.
static bool IsRollDue(TMoment& time, TMoment next) {
	if (GetGameTime() <= time) {
		return false;
	}
	time = next;
	return true;
}

void CWeaponStd::AddShot(const TShotInfo& info, const QVec3& start) {
	TShotValues shot;
	shot.ricochets = GetMeansOfDeath() == MOD_B41 ? 0 : RollRicochets();
	shot.flags = GetShotFlags();
	f32 spread = GetSpread();
	if (m_pOwner->m_dwType & (ET_ACTOR | ET_TECHNICS)) {
		RollHitChance(info, spread, shot.flags);
	}
	if (IsRollDue(m_nShotInCenterTime, GetTimeIn(info.m_fShotInCenterTimeout)) && RollPercent(info.m_fShotInCenterChance)) {
		spread = 0;
	}
	shot.damage = m_fDamage;
	if (info.m_fCriticalShotTime > 0.001f && IsRollDue(m_nCriticalShotTime, GetTimeIn(info.m_fCriticalShotTime)) &&
	    RollPercent(info.m_fCriticalShotChance)) {
		shot.damage *= info.m_fCriticalShotDamageMultiplier;
	}
	if (m_bAccurateShot) {
		spread = 0;
		m_bAccurateShot = false;
	}
	if (m_pOwner->HasSecondGun()) {
		shot.damage *= game_cfg_actor_secondary_gun_damage_multiplier.Float();
	}
	shot.horizontalSpread = shot.verticalSpread = spread;
	shot.force = info.m_fBulletKick;
	shot.hitEffect = GetHitEffect();
	shot.ricochetEffect = GetRicochetEffect();
	shot.range = m_fMaxDist;
	shot.meansOfDeath = GetMeansOfDeath();
	shot.size = info.m_fShotBoxSize;
	shot.passChance = info.m_fShotThrough;
	shot.splashDamage = GetSplashDamage();
	shot.splashRadius = GetSplashRadius();

	QVec3 direction;
	m_pOwner->GetShotDirection(direction);
	TLeadShot lead;
	lead.Init(m_pOwner, start, direction, shot, m_CameraKickInfo.m_fKickFreq > 0 ? &m_CameraKickInfo : nullptr);
	AddLeadShot(lead);
}

// --- Whether the AI hits

// In per cent. Decreases with the distance, and increases from the moment in which the enemy was noticed.
i32 CWeaponStd::GetTargetChance(const TShotInfo& info, const CEntity& target) {
	const f32 near = info.m_fNoSpreadBulletDistanceMin, span = info.m_fNoSpreadBulletDistanceMax - near;
	const f32 way = span > 1 ? std::min((Distance(target.origin, m_pOwner->origin) - near) / span, 1.0f) : 0.0f;
	const i32 chance =
		FloatToInt(info.m_fNoSpreadMinDistanceChance + way * (info.m_fNoSpreadMaxDistanceChance - info.m_fNoSpreadMinDistanceChance));
	return FloatToInt(f32(chance) * GetNoticeShare(info));
}

// How much of the time that the owner needs to aim at a noticed enemy has passed: 0 to 1.
f32 CWeaponStd::GetNoticeShare(const TShotInfo& info) {
	const TMoment noticed = m_pOwner->GetEnemyIndex();
	const f32 riseTime = info.m_fChanceRiseTime * 1000;
	const f32 passed = f32(GetGameTime() - noticed);
	return noticed != NEVER && passed < riseTime ? passed / riseTime : 1.0f;
}

i32 CWeaponStd::GetGlobalHitChance() {
	const u32 party = m_pOwner->m_nParty;
	const i32 weapon = GetWeaponId();
	return party < EAP_COUNT && weapon < EWI_TOTAL ? FloatToInt(g_pWeaponMgr->m_HitChances[party][weapon]) : 100;
}

// A bullet that is to miss is turned aside from the creature it would hit, wherever it is aimed.
void CWeaponStd::RollHitChance(const TShotInfo& info, f32& spread, u32& flags) {
	if (const CEntity* target = m_nTarget.Get()) {
		const i32 chance = FloatToInt(f32(GetTargetChance(info, *target)) * m_pOwner->GetHitChanceFactor());
		if (chance > Random() % 100) {
			spread = 0;
		} else {
			flags |= ESF_NEAR_MISS;
		}
	}
	if (info.m_nIgnoreSpreadBullet > 0 && Random() % info.m_nIgnoreSpreadBullet == 0) {
		spread = 0;
	}
	if (Random() % 100 < 100 - GetGlobalHitChance()) {
		flags |= ESF_NEAR_MISS;
	}
}
