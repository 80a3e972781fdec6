#include "game/ai/behaviours/cover/low_safer.h"

#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/cover/leaving_cover.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"
#include "game/weapons/projectiles/projectile.h"

bool CTAIBLowSafer::Begin() {
	if (!m_pActor->AIR_CanDuck()) {
		return false;
	}
	m_pSaferNode = m_pActor->GetFrameNode();
	const i32 tactic = m_pSaferNode ? m_pActor->AIR_FindNodeTactic(*m_pSaferNode, nullptr, NTF_LOW_SAFER) : -1;
	if (tactic == -1) {
		return End(ebrResultError);
	}
	m_EnabledTypes.Keep(m_pActor->m_pAttackBrain->m_dwEnabledTypes);
	ChooseAttackType(m_pSaferNode->tactics[tactic].flags);
	m_pActor->AIC_Duck();
	m_bLeave = false;
	return true;
}

void CTAIBLowSafer::Stop() {
	m_EnabledTypes.PutBack(m_pActor->m_pAttackBrain->m_dwEnabledTypes);
}

void CTAIBLowSafer::ChooseAttackType(u32 tacticFlags) {
	const bool hasGun = CanUseGunAttack(), hasGrenade = CanUseGrenadeAttack();
	if ((tacticFlags & NTF_SHOOT_ONLY) && hasGun) {
		m_nAttackType = SHOOT;
		ForbidOtherAttacks();
	} else if ((tacticFlags & NTF_GRENADE_ONLY) && hasGrenade) {
		m_nAttackType = GRENADE;
		ForbidOtherAttacks();
	} else if (hasGun || hasGrenade) {
		m_nAttackType = hasGun && hasGrenade ? TOTAL : hasGun ? SHOOT : GRENADE;
	}
}

void CTAIBLowSafer::ForbidOtherAttacks() {
	static constexpr u32 OTHERS[] = {0, 1u << EAT_GRENADE, 1u << EAT_SUBMACHINE}; // indexed by type
	m_pActor->m_pAttackBrain->m_dwEnabledTypes &= ~OTHERS[m_nAttackType];
}

// Others shouldn't come here at once.
bool CTAIBLowSafer::LeaveCover(u32 result, f32 seconds) {
	const i32 tactic = m_pSaferNode ? m_pActor->AIR_FindNodeTactic(*m_pSaferNode, nullptr, NTF_LOW_SAFER) : -1;
	if (tactic != -1) {
		g_pGroundNodes->SetTacticOwner(m_pSaferNode->id, tactic, g_fAITime + seconds);
	}
	return End(result);
}

// --- A frame

bool CTAIBLowSafer::Evaluate() {
	WatchRushFromCover(*this, m_fUnsafeTime, m_bLeave);
	if (UpdateSubBehavior()) {
		return true;
	}
	if (m_bLeave) {
		return false;
	}
	m_pActor->AIC_MoveType(EMT_MOVE_WARY);
	if (!FightOn()) {
		return false;
	}
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	brain.m_dwEnabledTypes = KnowsEnemyPlace() ? brain.m_dwEnabledTypes & ~(1u << EAT_GRENADE) : brain.m_dwEnabledTypes | 1u << EAT_GRENADE;
	brain.Update();
	return true;
}

bool CTAIBLowSafer::FightOn() {
	static constexpr f32 LONG_GONE = 7, RATHER_FULL = 0.7f;
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	brain.m_dwFlags &= ~ABF_NO_RELOAD;
	m_pActor->AIC_Duck();
	brain.m_nAimModeRequest = 1;
	if (!IsCoverGood()) {
		return false;
	}
	LookAtAlarm();
	if (!KnowsEnemyPlace()) {
		if (g_fAITime - m_pActor->AIR_LastEnemyTime() > LONG_GONE) {
			return LeaveCover(ebrEnemyDisappear, ai_holdposition_behdelay.Float());
		}
		if (m_pActor->GetCurrentWeaponAmmoFilling() < RATHER_FULL && m_pActor->IsReadyToFire()) {
			brain.m_dwFlags |= ABF_RELOAD_EARLY;
		}
	}
	return CanHit();
}

bool CTAIBLowSafer::IsCoverGood() {
	static constexpr f32 ROOM = 1000, PATIENCE = 1.5f;
	if (m_pSaferNode && m_pActor->AIR_FindNodeTactic(*m_pSaferNode, nullptr, NTF_LOW_SAFER) != -1) {
		m_fUnsafeTime = -1;
		g_pGroundNodes->OccupyNodes(m_pSaferNode, ROOM, m_pActor, true);
		return true;
	}
	if (m_fUnsafeTime < 0) {
		m_fUnsafeTime = g_fAITime;
	}
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
	return g_fAITime - m_fUnsafeTime <= PATIENCE || End(ebrNodeNotSafe);
}

// Among shots only those of his enemy matter.
void CTAIBLowSafer::LookAtAlarm() {
	static constexpr f32 NEAR = 3000;
	static constexpr u32 INTERESTING = 1u << eatDamage | 1u << eatSteps | 1u << eatShots | 1u << eatBoom | 1u << eatReload;
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	QVec3 alarm;
	i32 type = eatNone;
	if (enemy && !m_pActor->AIR_LastEnemyNoDoubt() && m_pActor->AIR_DistToEnemy() > NEAR && m_pActor->AIR_AlarmInFrame(alarm, type) &&
	    type >= 0 && type < eatAlarmCount && (INTERESTING & 1u << type) && (type != eatShots || m_pActor->GetLinkedEntity() == enemy)) {
		TurnToPoint(alarm, true);
	}
}

// A blocked line may become free again.
bool CTAIBLowSafer::CanHit() {
	if (!(m_pActor->m_pAttackBrain->m_dwFlags & ABF_NO_LINE)) {
		m_fFireLineTime = -1;
		return true;
	}
	if (m_fFireLineTime < 0) {
		m_fFireLineTime = g_fAITime + 1.5f + 1.5f * RandomShare();
	}
	return g_fAITime <= m_fFireLineTime || LeaveCover(ebrOnFireLine, ai_holdposition_behdelay.Float());
}

// --- What he does besides

bool CTAIBLowSafer::CanStop(i32 reason) {
	static constexpr f32 RATHER_FULL = 0.6f, FAR = 7000;
	if (reason == STOP_FOR_COVER) {
		return m_pActor->GetCurrentWeaponAmmoFilling() > RATHER_FULL &&
		       (!m_pActor->AIR_LastEnemyNoDoubt() || m_pActor->AIR_DistToEnemy() > FAR);
	}
	return reason != STOP_TO_FIGHT && reason != STOP_UNUSED;
}

bool CTAIBLowSafer::CheckSubBehaviors() {
	return StartFromLowCover(*this);
}

void CTAIBLowSafer::OnSubBehaviorStart() {
	static constexpr f32 LONGEST = 2;
	m_bLeave = false;
	m_fUnsafeTime = g_fAITime + LONGEST;
}

void CTAIBLowSafer::RestoreAfterSubBehavior() {
	m_bLeave = true;
	ForbidOtherAttacks();
}

// A grenade that still flies fast will pass.
bool CTAIBLowSafer::SubCondition_CTAIBFleeFromProjectile(u32 permission) {
	static constexpr f32 FAST = 5000;
	const i32 index = m_pActor->AIR_CheckDangerestProjectile();
	if (index < 0 || index >= DANGER_RECORD_COUNT) {
		return false;
	}
	const TDangerRecord& danger = m_pActor->m_DangerRecords.records[index];
	if (danger.nKind == EPK_GRENADE1 && VectorLength(danger.vVelocity) >= FAST) {
		m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
		return false;
	}
	LeaveCover(ebrDangerestProjectile, 1);
	return true;
}

bool CTAIBLowSafer::SubCondition_CTAIBAttackToPosition(u32 permission) {
	return ShouldRushFromCover(*this, m_pSaferNode, m_fAttackCheckTime);
}

// --- Debugging and saving

TText CTAIBLowSafer::GetDebugInfo() {
	static constexpr const char* TYPES[] = {"total", "shoot", "grenade"};
	return MakeText("UnsafeTime: %.2f AttackType: %s", m_fUnsafeTime < 0 ? -1.0 : f64(g_fAITime - m_fUnsafeTime),
	                m_nAttackType < std::size(TYPES) ? TYPES[m_nAttackType] : "X3");
}

void CTAIBLowSafer::Archive(CMedia& media) {
	CBehavior::Archive(media);
	media.Archive(m_nAttackType);
	media.Archive(m_fUnsafeTime);
	media.Archive(m_fAttackCheckTime);
	m_EnabledTypes.Archive(media, *this, &CMedia::ArchiveSigned);
	media.Archive(m_bLeave);
	media.Archive(m_fFireLineTime);
	g_pGroundNodes->ArchiveNodeRef(media, m_pSaferNode);
	media.Require(m_nAttackType <= GRENADE, "attacks from low cover");
}

void CTAIBLowSafer::ArchiveLater(CMedia& media) {
	CTAIBaseBehavior::ArchiveLater(media);
	ArchiveMovement(media);
}
