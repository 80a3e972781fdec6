// The frame of the attack brain: is there something to attack, and does it shoot?
#include "game/ai/behaviours/attack_brain/attack_brain.h"

#include <utility>

#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/behaviours/attack_brain/attack_settings.h"
#include "game/ai/behaviours/behavior_events.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/ai_timer.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/random.h"
#include "game/creatures/monster.h"
#include "game/scripting/lua_machines/lua_sm_event.h"
#include "game/weapons/weapon.h"

enum CAttackBrain::NoFireReason : i32 { NO_TARGET = 1, NO_ATTACK_TYPE, NO_WEAPON_IN_HAND, NO_AIM, REFUSED, NO_FIRE_MODE };

CAttackBrain::CAttackBrain(CMonster* owner) : m_pOwner(owner) {}

void CAttackBrain::SetTargetPoint(const QVec3& point, EntityUid entity) {
	m_vAimPoint = point;
	m_nTargetUid = entity;
	m_dwFlags |= ABF_AIM_VALID | ABF_POINT_SET | ABF_POINT_ONLY;
}

bool CAttackBrain::Update() {
	static constexpr u32 FRAME_FLAGS =
		ABF_AIM_VALID | ABF_FRIEND_IN_LINE | ABF_TARGET_VALID | ABF_RELOAD_WANTED | ABF_BLOCKED | ABF_MUST_TURN;
	m_dwFlags &= ~FRAME_FLAGS;
	TakeTarget();
	if (!EvaluateTarget()) {
		WaitWithoutTarget();
		return false;
	}
	m_dwFlags |= ABF_TARGET_VALID;
	if (!IsShotOver()) {
		m_dwFlags &= ~ABF_FRIEND_BLOCKS;
		ComputeAim();
		AimAtTarget(true);
		return false;
	}

	const TypeChoice choice = ChooseType();
	m_dwFlags &= ~ABF_FRIEND_BLOCKS;
	if (choice == TypeChoice::NONE) {
		return HandleNoFire(NO_ATTACK_TYPE);
	}
	if (choice == TypeChoice::READY && !EnsureFireMode()) {
		return HandleNoFire(NO_FIRE_MODE);
	}
	if (!ComputeAim()) {
		return HandleNoFire(NO_AIM);
	}
	AimAtTarget(choice == TypeChoice::READY);
	if (choice != TypeChoice::READY) {
		return HandleNoFire(NO_WEAPON_IN_HAND);
	}
	m_dwFlags |= ABF_ATTACK_READY;
	if (!CanFire()) {
		return HandleNoFire(REFUSED);
	}
	Fire();
	return true;
}

// --- What to attack

void CAttackBrain::BeginNewAim() {
	m_nAimZone = -1;
	m_fScareEndTime = -1;
	m_dwFlags |= ABF_NEW_AIM;
}

void CAttackBrain::TakeTarget() {
	CEntity* target = HasFlags(ABF_IGNORE_ENEMY) ? nullptr : m_pOwner->AIR_GetEnemyPtr();
	if (m_LastTarget != TEntityRef(target)) {
		BeginNewAim();
		m_nAimZoneType = BP_UNDEFINED; // or a machine gun would go on firing at the former target's place
		m_vLeadOffset = {};
	}
	if (m_pOwner->CanRushAttack()) {
		m_dwFlags |= ABF_FIRE_AHEAD;
	}
	if (!m_pOwner->AIR_LastEnemyTrue()) {
		BeginNewAim();
	}
	m_pTarget = target;
	m_LastTarget = TEntityRef(target);
	if (m_nAimModeRequest != m_nAimMode) {
		m_nAimZone = -1;
	}
	m_nAimMode = m_nAimModeRequest;
}

bool CAttackBrain::EvaluateTarget() {
	static constexpr u32 ALL_ZONES = 0xFF;
	if (HasFlags(ABF_DISABLED) || m_pOwner->IsKnifePainRunning()) {
		return false;
	}
	const auto look = [this] {
		i32 zones = 0, flags = 0;
		const i32 visibility = m_pOwner->GetSeenEntityInfo(m_pTarget, zones, flags);
		m_dwVisibleZones = u32(zones);
		return visibility;
	};
	if (HasFlags(ABF_FIRE_AHEAD)) {
		m_nTargetVisibility = 100;
		return true;
	}
	if (HasFlags(ABF_POINT_SET | ABF_POINT_ONLY)) {
		const bool isSeen = m_pTarget && m_pTarget->m_nUID == m_nTargetUid && m_pOwner->AIR_LastEnemyTrue();
		const i32 visibility = isSeen ? look() : 0;
		m_nTargetVisibility = visibility ? visibility : 100;
		return true;
	}
	if (!m_pTarget || !m_pOwner->CanAttackAfterMove()) {
		return false;
	}
	if (HasFlags(ABF_POINT_SET)) {
		m_dwVisibleZones = ALL_ZONES;
		m_nTargetVisibility = 100;
		return true;
	}
	m_dwVisibleZones = 0;
	m_nTargetVisibility = m_pOwner->AIR_LastEnemyTrue() ? look() : 0;
	ScoreTargetNode();
	return m_dwVisibleZones || m_nTargetNodeScore;
}

// Grenades are good against enemies who hide in a corner, or have hardly moved since they were seen.
void CAttackBrain::ScoreTargetNode() {
	static constexpr f32 FORGOTTEN = 15; // seconds
	static constexpr i32 CORNER_LINKS = 3;
	TNavNode* node = m_pTarget->GetFrameNode();
	if (!node || (node == m_pTargetNode && m_pOwner->AIR_LastEnemyTrue())) {
		return;
	}
	m_pTargetNode = node;
	m_nCoverLink = -1;
	m_pCoverNode = nullptr;
	m_nTargetNodeScore = 0;
	if (!m_pOwner->AIR_LastEnemyActual() && g_fAITime - m_pOwner->AIR_LastEnemyTime() > FORGOTTEN) {
		return;
	}
	const f32 moved = Distance(m_pOwner->AIR_LastEnemyPos(), m_pTarget->origin);
	const f32 range = GetTargetNodeRange();
	if (moved > 3 * range) {
		return;
	}
	if (node->linkCount < CORNER_LINKS) {
		m_nTargetNodeScore = 100;
	} else if (moved < 1.5f * range) {
		m_nTargetNodeScore = 70;
	} else if (node == m_pOwner->AIR_LastEnemyNode()) {
		m_nTargetNodeScore = 100;
	}
}

// The reach of the grenades that it carries.
f32 CAttackBrain::GetTargetNodeRange() const {
	static constexpr f32 USUAL_RANGE = 5000;
	CWeapon* grenade = m_pOwner->GetWeapon(m_aAttackTypes[EAT_GRENADE].m_nWeaponId);
	return grenade ? grenade->GetExplosionRadius() : USUAL_RANGE;
}

// --- Without a shot

// Whether the last shot is finished. A weapon that was lost never reports this.
bool CAttackBrain::IsShotOver() {
	if (HasFlags(ABF_SHOT_IN_PROGRESS)) {
		if (m_pOwner->GetCurrentWeapon() && !m_pOwner->IsCurrentWeaponSpecial()) {
			m_nAimMode = std::min(m_nAimMode, 1u);
			return false;
		}
		m_dwFlags &= ~ABF_SHOT_IN_PROGRESS;
	}
	return true;
}

// It may still change its weapon, or reload.
void CAttackBrain::WaitWithoutTarget() {
	BeginNewAim();
	m_dwFlags &= ~ABF_FRIEND_BLOCKS;
	if (HasFlags(ABF_SHOT_IN_PROGRESS)) {
		if (!IsShotOver()) {
			AimAtTarget(false);
		}
	} else if (!m_pTarget || m_nAttackType != EAT_UNDEFINED) {
		if (ChooseType() == TypeChoice::READY) {
			EnsureFireMode();
		}
	}
	HandleNoFire(NO_TARGET);
}

void CAttackBrain::AimAtTarget(bool stopMove) {
	// Whether the owner follows the point with his weapon.
	bool isTracking = true;
	switch (m_nAttackType) {
	case EAT_RIFLE:
	case EAT_ZOOMRIFLE: isTracking = false; [[fallthrough]];
	case EAT_GRENADE:
		if (stopMove) {
			m_pOwner->AIC_StopMove();
		}
		break;
	case EAT_MELEE:
	case EAT_POWERMELEE:
	case EAT_PISTOL:
	case EAT_FLAMETHROWER:
	case EAT_BUTTOFWEAPON: isTracking = false; break;
	default: break;
	}
	m_pOwner->AIC_AimAtPoint(m_vAimPoint, i32(m_nAimMode), isTracking);
}

// Always false, as no shot was fired.
bool CAttackBrain::HandleNoFire(NoFireReason reason) {
	m_dwFlags &= ~(ABF_POINT_ONLY | ABF_POINT_SET | ABF_ZONE_CHOSEN);
	if (reason != REFUSED) {
		ResetBurst();
	}
	f32 threshold = 0; // reloads when the clip holds no more than this
	if (reason == NO_TARGET) {
		m_dwFlags &= ~ABF_ATTACK_READY;
		threshold = m_pOwner->AIR_LastEnemyActual() ? 0.2f : 0.9f;
	} else if (reason == NO_AIM || reason == REFUSED) {
		threshold = 0.1f;
	}
	if (reason == NO_TARGET || reason == NO_WEAPON_IN_HAND || reason == NO_AIM) {
		m_vLeadOffset = {};
	}
	if (HasFlags(ABF_RELOAD_EARLY)) {
		threshold = 0.5f;
	}
	const bool mayReload = !HasFlags(ABF_NO_RELOAD) && m_nWeaponId != EWI_TOTAL && m_nAttackType != EAT_UNDEFINED;
	if (mayReload && (m_pOwner->GetCurrentWeaponAmmoFilling() <= threshold || m_pOwner->GetCurrentWeaponState() == EWST_OUTOFAMMO)) {
		RequestReload();
	}
	m_dwFlags &= ~(ABF_RELOAD_EARLY | ABF_NO_RELOAD);
	return false;
}

void CAttackBrain::RequestReload() {
	m_dwFlags |= ABF_RELOAD_WANTED;
	if (!(GetCurrentType().m_dwRecordFlags & ARF_MODE_CONFIRMED) || !m_pOwner->IsReadyToFire()) {
		return;
	}
	BeginNewAim();
	m_pOwner->AIC_RequestReload();
	if (m_pOwner->m_dwType == ET_ACTOR) {
		m_pOwner->SendBehaviorEvent({LUA_SCR_EV_START_RELOADING, m_pOwner->dwNumber});
	}
}

// --- The shot

void CAttackBrain::Fire() {
	static constexpr i32 THROW_CRY = 14;
	m_dwFlags &= ~(ABF_POINT_ONLY | ABF_POINT_SET | ABF_ZONE_CHOSEN | ABF_RELOAD_EARLY | ABF_FIRE_AHEAD);
	m_dwFlags |= ABF_SHOT_IN_PROGRESS;
	SetFlags(ABF_MOVED_WHILE_FIRING, m_pOwner->AIR_IsMoved());
	CAttackTypeInfo& type = GetCurrentType();
	m_fNextShotTime = g_fAIMoment + m_fShotDelayScale * type.m_fShotDelay;
	type.OnShot(m_anWeaponModes[type.m_nWeaponId]);
	CWeapon* weapon = m_pOwner->GetCurrentWeapon();
	if (weapon && m_nAimZoneType == BP_SCARE) {
		weapon->m_bAccurateShot = true; // beside the target
	}
	m_pOwner->AIC_RequestAttack(type.GetAttackMode());
	if (m_nAttackType == EAT_GRENADE) {
		m_pOwner->PlayAICry(THROW_CRY, -1);
		g_afPartyGrenadeTime[m_pOwner->m_nParty] = g_fAITime + 4 + 6 * RandomShare();
	}
}

// --- Resetting and saving

void CAttackBrain::Reset() {
	m_nZoneClearShare = 0;
	m_pTargetNode = nullptr;
	m_pCoverNode = nullptr;
	m_nTypeScore = -1;
	m_pTarget = nullptr;
	m_LastTarget = {};
	m_dwVisibleZones = 0;
	m_fNextTypeChoiceTime = 0;
	m_nAimModeRequest = 1;
	m_nAimMode = 1;
	m_nAttackType = EAT_UNDEFINED;
	m_nWeaponId = EWI_TOTAL;
	m_dwFlags = 0;
	m_fNextShotTime = 0;
	m_nTargetVisibility = 0;
	m_nAimZoneType = BP_UNDEFINED;
	m_nTargetNodeScore = 0;
	m_dwEnabledTypes = u32(-1);
	m_nAimZone = -1;
	m_fZoneScore = 0;
}

void CAttackBrain::Archive(CMedia& media) {
	if (g_developer) {
		gm->DPrintf("CAttackBrain::Archive");
	}
	media.Mark("attackbrain");
	CAttackBrainSafer::Archive(media);
	media.Archive(m_nAimZoneType);
	media.ArchiveSigned(m_dwVisibleZones);
	media.Archive(m_vAimPoint);
	media.Archive(m_vAimMidPoint);
	media.Archive(m_vAimEndPoint);
	media.ArchiveSigned(m_dwFlags);
	ArchiveGameSeconds(media, m_fNextShotTime);
	media.Archive(m_fFlameLingerTime);
	media.Archive(m_fNextTypeChoiceTime);
	media.ArchiveSigned(m_dwEnabledTypes);
	media.Archive(m_fZoneScore);
	for (i32* value : {&m_nAimZone, &m_nTypeScore, &m_nTargetVisibility, &m_nZoneClearShare, &m_nTargetNodeScore}) {
		media.ArchiveUnsigned(*value);
	}
	media.Archive(m_nAimMode);
	media.ArchiveUnsigned(m_nAttackType);
	media.ArchiveUnsigned(m_nWeaponId);
	media.ArchiveUnsigned(m_nCoverLink);
	g_pGroundNodes->ArchiveNodeRef(media, m_pCoverNode);
	g_pGroundNodes->ArchiveNodeRef(media, m_pTargetNode);
	if (!media.saving) {
		m_nAimModeRequest = m_nAimMode;
	}
	media.Forget([this] { m_pTarget = nullptr; }); // the next frame takes it again
	media.Archive(m_fScareSpeed);
	media.Archive(m_fScareEndTime);
	media.Archive(m_vScarePoint);
	i32 uid = i32(m_nTargetUid);
	media.Archive(uid);
	m_nTargetUid = EntityUid(uid);
	media.Archive(m_fBurstToggleTime);
	media.Archive(m_nMeleeZoneType);
	media.Require(m_nAttackType >= 0 && m_nAttackType <= EAT_UNDEFINED && m_nWeaponId >= 0 && m_nWeaponId <= EWI_TOTAL &&
	                  m_nAimZone >= -1 && m_nAimZone < BP_UNDEFINED,
	              "choice of an attack brain");
}

void CAttackBrain::ArchiveLater(CMedia& media) {
	media.Archive(m_nAimModeRequest);
}
