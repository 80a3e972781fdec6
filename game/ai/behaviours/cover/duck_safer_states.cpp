// What an actor does behind low cover in each state, and when he changes it.
//
// A line from above the cover to the enemy tells whether it makes sense to shoot from there. A soldier who can't shoot for
// a long time gives up the place.
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/cover/cover_fight.h"
#include "game/ai/behaviours/cover/duck_safer.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/bits.h"
#include "game/core/random.h"
#include "game/weapons/weapon.h"

static constexpr f32 EMPTY = 0.001f; // filling of a clip
static constexpr f32 SHUNNED = 3;    // seconds for which a place that was given up stays free
static constexpr f32 BLOCK_STEP = 0.2f, BLOCK_MEMORY = 0.7f;
static constexpr f32 RECENT = 5; // seconds since he saw the enemy
static constexpr u32 THROWING = 1u << EAT_GRENADE;

f32 CTAIBDuckSafer::GetStateTime() const {
	return m_eState < STATE_COUNT ? g_fAITime - m_afStateTime[m_eState] : 0;
}

f32 CTAIBDuckSafer::GetHidingLeft() const {
	return m_fHideUntil - g_fAITime;
}

f32 CTAIBDuckSafer::GetFilling() const {
	return m_pActor->GetCurrentWeaponAmmoFilling();
}

// --- From one state to another

void CTAIBDuckSafer::SetState(State state) {
	u32& requests = m_pActor->m_pAttackBrain->m_dwFlags;
	requests &= ~ABF_HOLD_FIRE;
	switch (m_eState) {
	case DUCK_GUN:
	case FIRE_AND_HIDE:
		if (m_pActor->m_iForcedAnimIndexHi != -1 || m_pActor->m_iForcedAnimIndexLo != -1) {
			m_pActor->AIC_ForceAnimation(-1);
		}
		SetFlag(DSF_FACES_AWAY | DSF_FROM_GRENADE, false);
		break;
	case DUCK_GRENADE:
		SetFlag(DSF_FROM_GRENADE, true);
		requests &= ~ABF_FIRE_AHEAD;
		break;
	case STAND_GUN:
	case STAND_GRENADE: m_pActor->AIC_ForceAnimation(-1); break;
	default: SetFlag(DSF_FROM_GRENADE, false);
	}
	if (state == DUCK_GUN || state == FIRE_AND_HIDE || state == DUCK_GRENADE) {
		m_bAttackTrick = false;
		m_pActor->AIC_MoveType(EMT_MOVE_DUCKTRICK);
		HoldAt(m_pSaferNode->pos);
	}
	if (state == DUCK_GUN || state == FIRE_AND_HIDE) {
		requests |= ABF_HOLD_FIRE;
		m_pActor->AIC_ForceAnimation(m_nAnimTrickPrepare);
		m_pActor->AIC_Duck();
	} else if (state == DUCK_GRENADE) {
		SetFlag(DSF_THROWN, false);
	} else if (state == RELOADING) {
		requests |= ABF_HOLD_FIRE;
	}
	m_afStateTime[state] = g_fAITime;
	m_eState = state;
}

// The point that he shoots at. He doesn't see how high the enemy is now, but his guess is good.
QVec3 CTAIBDuckSafer::GetEnemyPoint() const {
	const QVec3& known = m_pActor->AIR_LastEnemyPos();
	QVec3 origin = known;
	if (CEntity* enemy = m_pActor->AIR_GetEnemyPtr()) {
		enemy->GetOrigin(origin, 1);
	}
	return {known.x, origin.y, known.z};
}

// Traced twice a second.
bool CTAIBDuckSafer::IsTrickLineBlocked() {
	static constexpr f32 KEPT = 0.5f, ABOVE_COVER = 1350, FREE = 0.99f;
	if (g_fAITime < m_fTrickCheckTime) {
		return HasFlag(DSF_LINE_BLOCKED);
	}
	m_fTrickCheckTime = g_fAITime + KEPT;
	bool isBlocked = false;
	if (m_pActor->AIR_GetEnemyPtr()) {
		const TraceResult line = NavTrace(m_pActor->origin + QVec3{0, ABOVE_COVER, 0}, GetEnemyPoint(), {}, SHOT_MASK);
		isBlocked = line.startSolid || line.fraction < FREE;
	}
	SetFlag(DSF_LINE_BLOCKED, isBlocked);
	return isBlocked;
}

// When both make sense, he fights ducked half of the time.
bool CTAIBDuckSafer::PrefersDucked() {
	if (!HasMode(DSM_STAND) || !HasMode(DSM_DUCK)) {
		return !HasMode(DSM_STAND);
	}
	return Random() < 16384 && g_fAITime - m_pActor->AIR_LastEnemyTime() <= RECENT && !IsTrickLineBlocked();
}

// While he still has to hide.
bool CTAIBDuckSafer::CanFireBriefly() {
	static constexpr f32 LEAST_FILLING = 0.3f, LEAST_TIME = 0.5f, FARTHEST = 20000;
	return HasMode(DSM_DUCK) && GetFilling() > LEAST_FILLING && m_pActor->m_nAlarmType != eatBoom && GetHidingLeft() > LEAST_TIME &&
	       !m_pActor->AIR_ProcessReloading() && !m_pActor->AIR_ProcessAttacking() && m_pActor->AIR_DistToEnemy() < FARTHEST &&
	       !IsTrickLineBlocked();
}

// At a place that only allows grenades, he has nothing to do once he has thrown all of them. When he returns, he may use
// his gun there.
bool CTAIBDuckSafer::HasThrownAll() const {
	return !HasMode(DSM_GUN) && !m_pActor->m_pAttackBrain->IsTypeReady(EAT_GRENADE) && !m_pActor->AIR_ProcessAttacking();
}

bool CTAIBDuckSafer::UpdateState() {
	if (HasThrownAll() && !HasFlag(DSF_NO_EXIT)) {
		return GiveUp(ebrResultError, 1);
	}
	switch (m_eState) {
	case DUCK_GUN:
		if (!LeaveDuckGun()) {
			return false;
		}
		break;
	case DUCK_GRENADE: LeaveDuckGrenade(); break;
	case STAND_GUN:
	case STAND_GRENADE: LeaveStanding(); break;
	case HIDE: LeaveHide(); break;
	case FIRE_AND_HIDE: LeaveFireAndHide(); break;
	case RELOADING:
		if (!LeaveReloading()) {
			return false;
		}
		break;
	case TURN_TO_ALARM: LeaveTurning(); break;
	default: break;
	}
	return !IsStanding() || HasFlag(DSF_NO_EXIT) || (CheckLostEnemy() && CheckLineOfFire());
}

// Who has thrown his last grenade, and finds no loaded gun to take, would crouch there for ever.
bool CTAIBDuckSafer::LeaveDuckGun() {
	static constexpr f32 LONG = 7, TAKES_GUN = 3;
	if (WantsToHide()) {
		SetState(HIDE);
	} else if (m_pActor->GetCurrentWeaponType() == EWT_GRENADE && GetStateTime() > TAKES_GUN && !HasFlag(DSF_NO_EXIT)) {
		return GiveUp(ebrResultError, 1);
	} else if (GetFilling() < EMPTY) {
		const bool reloads = (Random() & 1) || IsTrickLineBlocked() || !HasMode(DSM_GRENADE);
		SetState(reloads ? RELOADING : DUCK_GRENADE);
	} else if (GetStateTime() > LONG) {
		const bool throws = HasMode(DSM_GRENADE) && !IsTrickLineBlocked();
		if (throws || HasMode(DSM_STAND)) {
			SetState(throws ? DUCK_GRENADE : STAND_GUN);
			return true;
		}
	}
	if (!m_pActor->AIR_GetEnemyPtr()) {
		if (HasMode(DSM_STAND)) {
			SetState(STAND_GUN);
		}
		return true;
	}
	if (HasFlag(DSF_FACES_AWAY)) {
		SetState(TURN_TO_ALARM);
		return true;
	}
	return CountBlockedLine();
}

bool CTAIBDuckSafer::CountBlockedLine() {
	static constexpr u32 MOST = 4;
	const f32 since = g_fAITime - m_fBlockCountTime;
	if (since <= BLOCK_STEP || !IsTrickLineBlocked()) {
		if (since > BLOCK_MEMORY) {
			m_nFriendBlock = 0;
		}
		return true;
	}
	m_fBlockCountTime = g_fAITime;
	if (++m_nFriendBlock < MOST) {
		return true;
	}
	if (HasMode(DSM_STAND)) {
		SetState(STAND_GUN);
		return true;
	}
	return HasFlag(DSF_NO_EXIT) || GiveUp(ebrOnFireLine, SHUNNED);
}

// His gun may need a reload by now.
void CTAIBDuckSafer::LeaveDuckGrenade() {
	static constexpr f32 NO_ROUND = 0.1f, A_FEW = 0.3f; // per cent of a clip
	static constexpr i32 WEAPONS[EAT_COUNT] = {0, 0, 0, 0, EWT_PISTOL, EWT_RIFLE, 0, EWT_MGUN};
	if (!HasFlag(DSF_THROWN)) {
		return;
	}
	const i32 gun = FindReadyGun(*m_pActor->m_pAttackBrain);
	const f32 filling = gun == EAT_UNDEFINED ? 0 : m_pActor->AIR_WeaponAmmoFilling(WEAPONS[gun]);
	if (WantsToHide()) {
		SetState(HIDE);
	} else if (filling < NO_ROUND) {
		SetState(RELOADING);
	} else if (!HasMode(DSM_GUN)) {
		SetState(TossCoin() && HasMode(DSM_STAND) ? STAND_GRENADE : DUCK_GRENADE);
	} else {
		SetState(HasMode(DSM_STAND) && filling > A_FEW ? STAND_GUN : DUCK_GUN);
	}
}

void CTAIBDuckSafer::LeaveStanding() {
	const bool hides = WantsToHide() && m_pActor->GetCurrentWeaponType() != EWT_GRENADE;
	if (hides || GetFilling() < EMPTY) {
		m_pActor->AIC_CancelAttack();
		SetState(hides ? HIDE : RELOADING);
	}
}

void CTAIBDuckSafer::LeaveHide() {
	static constexpr f32 HALF_FULL = 0.5f;
	if (GetHidingLeft() < 0 && !(m_pActor->m_dwActorControl & AICS_ATTACKING)) {
		SetState(PrefersDucked() ? GetDuckState() : GetStandState());
	} else if (m_pActor->IsReadyToFire() && GetFilling() < HALF_FULL) {
		SetState(RELOADING);
	} else if (CanFireBriefly()) {
		SetState(FIRE_AND_HIDE);
	}
}

void CTAIBDuckSafer::LeaveFireAndHide() {
	static constexpr f32 HALF_FULL = 0.5f, TIME_TO_RELOAD = 1.5f, SOON = 0.5f;
	const f32 filling = GetFilling();
	if (filling < EMPTY || (filling < HALF_FULL && GetHidingLeft() < TIME_TO_RELOAD)) {
		SetState(RELOADING);
	} else if (GetHidingLeft() < SOON || m_pActor->m_nAlarmType == eatBoom) {
		SetState(HIDE);
	} else if (HasFlag(DSF_FACES_AWAY)) {
		SetState(TURN_TO_ALARM);
	}
}

// Without further ammunition he fights on with what is loaded, and leaves when that is used up.
bool CTAIBDuckSafer::LeaveReloading() {
	static constexpr f32 LEAST = 0.2f, FULL = 0.99f;
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	const bool hasStock = weapon && weapon->GetClipAmmo() >= 1;
	const f32 filling = GetFilling();
	if (GetStateTime() < LEAST || m_pActor->AIR_ProcessReloading() || (filling < FULL && hasStock)) {
		return true;
	}
	if (filling >= EMPTY) {
		GoOnAfterReload();
		return true;
	}
	return HasFlag(DSF_NO_EXIT) || GiveUp(ebrResultError, 1);
}

void CTAIBDuckSafer::GoOnAfterReload() {
	static constexpr f32 BETWEEN_GRENADES = 10;
	if (CanFireBriefly()) {
		SetState(FIRE_AND_HIDE);
	} else if (!PrefersDucked()) {
		SetState(GetStandState());
	} else if (!HasMode(DSM_GUN) || !HasMode(DSM_GRENADE)) {
		SetState(HasMode(DSM_GRENADE) ? DUCK_GRENADE : DUCK_GUN);
	} else {
		const bool isRested = !HasMode(DSM_STAND) || g_fAITime - m_afStateTime[DUCK_GRENADE] > BETWEEN_GRENADES;
		SetState(!(Random() & 1) && isRested ? DUCK_GUN : DUCK_GRENADE);
	}
}

void CTAIBDuckSafer::LeaveTurning() {
	static constexpr f32 COSINE_30 = 0.866f;
	QVec3 forward;
	m_pActor->GetForward(forward);
	if (CosineBetween(forward, m_vAlarmPoint - m_pActor->origin) > COSINE_30 || m_pActor->AIR_LastEnemyNoDoubt()) {
		SetState(PrefersDucked() ? GetDuckState() : GetStandState());
	}
}

// --- A standing soldier gives up an enemy who doesn't appear any more, or whom he can't hit

bool CTAIBDuckSafer::CheckLostEnemy() {
	static constexpr f32 NEARLY_EMPTY = 0.3f, A_WHILE = 3;
	const f32 unseen = g_fAITime - m_pActor->AIR_LastEnemyTime();
	if (KnowsEnemyPlace() || (m_pActor->m_dwMonsterFlags & MNF_DUCKED)) {
		m_fLostEnemyTime = -1;
	} else if (GetStateTime() <= A_WHILE) {
		return true;
	} else if (unseen > A_WHILE && GetFilling() < NEARLY_EMPTY && m_pActor->IsReadyToFire()) {
		SetState(RELOADING);
	} else if (unseen > RECENT && m_fLostEnemyTime < -0.5f) {
		m_fLostEnemyTime = g_fAITime + 5 * RandomShare();
	} else if (unseen > RECENT && g_fAITime > m_fLostEnemyTime) {
		return GiveUp(ebrEnemyDisappear, SHUNNED);
	}
	return true;
}

bool CTAIBDuckSafer::CheckLineOfFire() {
	static constexpr f32 NEARLY_EMPTY = 0.15f;
	const f32 since = g_fAITime - m_fBlockCountTime;
	if (!(m_pActor->m_pAttackBrain->m_dwFlags & ABF_NO_LINE)) {
		if (since > BLOCK_MEMORY) {
			m_nFriendBlock = 0;
		}
		return true;
	}
	if (since > BLOCK_STEP) {
		m_fBlockCountTime = g_fAITime;
		m_nFriendBlock++;
	}
	if (m_nFriendBlock > u32(Random() % 5 + 10)) {
		return GiveUp(ebrOnFireLine, SHUNNED);
	}
	if (GetFilling() < NEARLY_EMPTY && m_pActor->IsReadyToFire()) {
		SetState(RELOADING);
	}
	return true;
}

// --- What he does

void CTAIBDuckSafer::PerformState() {
	static constexpr f32 FULL = 0.99f;
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	if (IsStanding()) {
		FightStanding();
	} else {
		m_pActor->AIC_Duck();
		m_pActor->AIC_MoveType(EMT_MOVE_DUCKTRICK);
		switch (m_eState) {
		case DUCK_GUN:
		case FIRE_AND_HIDE: FireOverCover(); break;
		case DUCK_GRENADE: ThrowFromCover(); break;
		case RELOADING:
			brain.m_dwFlags &= ~ABF_NO_RELOAD;
			m_pActor->m_nReloadPosture = ARP_DUCKED;
			if (!m_pActor->AIR_ProcessReloading() && m_pActor->IsReadyToFire() && GetFilling() < FULL) {
				brain.m_dwFlags |= ABF_RELOAD_EARLY;
			}
			AttackWith(brain.m_dwEnabledTypes & ~THROWING);
			break;
		default: brain.m_dwFlags |= ABF_HOLD_FIRE | ABF_NO_RELOAD; AttackWith(brain.m_dwEnabledTypes & ~THROWING);
		}
	}
	FaceAlarm();
}

// He looks along the cover for an enemy whom he has lost. After a throw he needs a moment to take his gun.
void CTAIBDuckSafer::FightStanding() {
	static constexpr f32 TAKES_GUN = 0.8f, COSINE_60 = 0.5f;
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	const bool waits = HasFlag(DSF_FROM_GRENADE) && GetStateTime() < TAKES_GUN;
	SetBits(brain.m_dwFlags, ABF_HOLD_FIRE, waits);
	brain.m_dwFlags |= ABF_NO_RELOAD;
	const QVec3& cover = m_pSaferNode->tactics[m_nTactic].dir;
	QVec3 forward;
	m_pActor->GetForward(forward);
	if (!m_pActor->AIR_LastEnemyNoDoubt() && CosineBetween(forward, cover) < COSINE_60) {
		FaceLike(VectorToAngles(cover));
	} else {
		FaceEnemy();
	}
	m_pActor->AIC_StandUp();
	m_pActor->AIC_MoveType(EMT_MOVE_WARY);
	brain.Update();
}

// High over the enemy, so that it clears the cover. It is over when nothing is left to throw, too.
void CTAIBDuckSafer::ThrowFromCover() {
	static constexpr f32 ABOVE = 1500;
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	brain.m_dwFlags |= ABF_NO_RELOAD | ABF_FIRE_AHEAD;
	if (CEntity* enemy = m_pActor->AIR_GetEnemyPtr()) {
		const QVec3& known = m_pActor->AIR_LastEnemyPos();
		brain.SetTargetPoint({known.x, BBoxCenter(*enemy->GetWorldBoxCached()).y + ABOVE, known.z}, EntityUid::None);
	}
	if (AttackWith(THROWING)) {
		m_bAttackTrick = true;
	} else if (m_bAttackTrick || !brain.IsTypeReady(EAT_GRENADE)) {
		SetFlag(DSF_THROWN, HasFlag(DSF_THROWN) || !m_pActor->AIR_ProcessAttacking());
		brain.m_dwFlags |= ABF_HOLD_FIRE;
	}
}

// First he takes the pose, and then he fires straight ahead. A gun that needs a pull for each shot keeps its own pose between them.
void CTAIBDuckSafer::FireOverCover() {
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	const bool firesOn = weapon && weapon->IsContinuousFire();
	const i32 playing = i32(m_pActor->channels[0].animation);
	brain.m_dwFlags |= ABF_NO_RELOAD;
	m_pActor->m_dwActorControl |= AICS_PRECISEFIRE;
	if (!firesOn && playing == m_nAnimTrick && m_bAttackTrick) {
		m_pActor->m_nStandAnimOverride = m_nAnimStayTrick;
	}
	if (!m_bAttackTrick) {
		brain.m_dwFlags |= ABF_HOLD_FIRE;
		if (m_pActor->IsAnimDone() && playing == m_nAnimTrickPrepare) {
			m_bAttackTrick = true;
			m_pActor->AIC_ForceAnimation(-1);
		}
	}
	if (m_bAttackTrick && m_pActor->AIR_GetEnemyPtr()) {
		brain.m_dwFlags = (brain.m_dwFlags & ~ABF_HOLD_FIRE) | ABF_FIRE_AHEAD;
		brain.SetTargetPoint(GetEnemyPoint(), EntityUid::None);
	} else {
		brain.m_dwFlags &= ~ABF_FIRE_AHEAD;
	}
	if (AttackWith(brain.m_dwEnabledTypes & ~THROWING) && !firesOn) {
		m_pActor->AIC_ForceAnimation(-1);
	}
}

// While he isn't certain of his enemy, he turns towards noises. Towards the enemy he also turns his head.
void CTAIBDuckSafer::FaceAlarm() {
	static constexpr f32 SAME_WAY = 0.9f, COSINE_45 = 0.7f;
	if (m_pActor->AIR_LastEnemyNoDoubt()) {
		SetFlag(DSF_FACES_AWAY | DSF_ALARM_POINT, false);
	}
	LookAt(nullptr);
	if (!HasFlag(DSF_ALARM_POINT)) {
		return;
	}
	if (const CEntity* enemy = m_pActor->AIR_GetEnemyPtr()) {
		const QVec3 toEnemy = enemy->origin - m_pActor->origin;
		QVec3 forward;
		m_pActor->GetForward(forward);
		if (CosineBetween(toEnemy, m_vAlarmPoint - m_pActor->origin) > SAME_WAY) {
			LookAt(enemy);
		}
		if ((m_eState == DUCK_GUN || m_eState == FIRE_AND_HIDE) && CosineBetween(forward, toEnemy) < COSINE_45) {
			SetFlag(DSF_FACES_AWAY, true);
		}
	}
	TurnTo(m_vAlarmPoint);
	m_pActor->AIC_SetAimPitch(m_pActor->AIR_PitchToPoint(m_vAlarmPoint));
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
}
