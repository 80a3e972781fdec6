// What he does at the wall, state by state.
//
// While he hides he looks out now and then (STAY_FROM_WALL, SEE_FROM_WALL). When he sees a target, ChooseAttack takes a way
// that his model and the tactic allow: with his body or only his arm out of cover, or with a step into the open. He returns
// with an animation (RETURN_TO_WALL), or on foot (MOVE_TO_WALL_BY_BEHAVIOR). Before he leaves the wall he plays the pose
// backwards (EXIT).
#include <cmath>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/cover/cover_fight.h"
#include "game/ai/behaviours/cover/wall_safer.h"
#include "game/ai/navigation/graph/node_records.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/random.h"
#include "game/physics/shadows/physic_shadow.h"
#include "game/weapons/weapon.h"

// --- Small things that he does in many states

f32 CTAIBWallSafer::GetStateTime() const {
	return g_fAITime - m_States[m_eState < FINISHED ? m_eState : EXIT].entered;
}

bool CTAIBWallSafer::IsBusy() const {
	return m_pActor->m_dwActorControl & AICS_ATTACKING;
}

// A state without an animation of its own ends the previous one, and so does hiding while he is still busy with an attack.
void CTAIBWallSafer::PlayWallAnimation(State state) {
	const bool isHindered = state == STAY_FROM_WALL && IsBusy();
	m_pActor->AIC_ForceAnimation(state <= RETURN_ARM_TO_WALL && !isHindered ? GetAnimation(state) : -1);
}

// The distance from the wall is measured by a trace, and only when he comes to another one. Right at it nobody can stand up.
void CTAIBWallSafer::FaceTactic(bool isOn) {
	const bool isRising = !m_nPosture && (m_pActor->m_dwMonsterFlags & MNF_DUCKED);
	const i32 tactic = isOn && m_pSaferNode && !isRising ? m_nTactic : -1;
	if (tactic != m_nFacedTactic) {
		m_nFacedTactic = tactic;
		m_pActor->AIC_SetTacticDirection(tactic != -1 ? m_pSaferNode : nullptr, tactic);
	}
}

// Stands with his back to the wall.
void CTAIBWallSafer::StandAtWall() {
	m_pActor->AIC_SetLegsYaw(WrapDegrees(VectorYaw(-GetTactic().dir)), 0);
	m_pActor->AIC_BodyYawToLegs();
	HoldAt(m_pSaferNode->pos);
}

// --- From one state to another

// False only for EXIT, when there is no pose to leave: then he ends at once.
bool CTAIBWallSafer::ChangeState(State state) {
	if (m_eState == EXIT || m_eState == CONTACT) {
		return true;
	}
	LeaveState();
	state = GetWayBack(state);
	if (!TakePosition(state)) {
		return false;
	}
	EnterState(state);
	StateRecord& record = m_States[state < FINISHED ? state : EXIT];
	record.entered = g_fAITime;
	record.count += state < FINISHED;
	m_ePreviousState = m_eState;
	m_eState = state;
	return true;
}

void CTAIBWallSafer::LeaveState() {
	if (m_eState <= RETURN_ARM_TO_WALL || m_eState == HIDE || m_eState == SEE_TO_EXPANSE) {
		StopPointApproach();
	}
	if (m_eState == ATTACK_FROM_WALL || m_eState == ATTACK_ARM_FROM_WALL) {
		m_fCampStart = g_fAITime;
		m_pActor->AIC_CancelAttack();
	}
}

// After an attack he is hidden again at the end of an animation, when the model has it.
CTAIBWallSafer::State CTAIBWallSafer::GetWayBack(State state) const {
	if ((state != STAY_FROM_WALL && state != HIDE) || GetAnimation(RETURN_TO_WALL) == -1) {
		return state;
	}
	switch (m_eState) {
	case ATTACK_FROM_WALL: return RETURN_TO_WALL;
	case ATTACK_ARM_FROM_WALL: return RETURN_ARM_TO_WALL;
	default: return state;
	}
}

bool CTAIBWallSafer::TakePosition(State state) {
	static constexpr u32 POSES = 1u << SEE_FROM_WALL | 1u << ATTACK_FROM_WALL | 1u << ATTACK_ARM_FROM_WALL | 1u << RETURN_TO_WALL |
	                             1u << RETURN_ARM_TO_WALL | 1u << SEE_TO_EXPANSE;
	static constexpr f32 NORMAL_DISTANCE = 10, NORMAL_COSINE = 0.98f;
	if (state <= RETURN_ARM_TO_WALL || state == HIDE || state == SEE_TO_EXPANSE) {
		HoldAt(m_pSaferNode->pos);
		FaceTactic(true);
	} else if (state <= EXIT) {
		FaceTactic(false);
	}
	if (state != EXIT) {
		return true;
	}
	m_pActor->m_nStandAnimOverride = -1;
	return IsBusy() || ((POSES & 1u << m_eState) && !HasPoseOf(NORMAL_DISTANCE, NORMAL_COSINE));
}

void CTAIBWallSafer::EnterState(State state) {
	static constexpr u32 HIDDEN = ABF_HOLD_FIRE, LOOKS = ABF_HOLD_FIRE | ABF_NO_RELOAD, SHOOTS = ABF_NO_RELOAD,
						 THROWS = ABF_NO_RELOAD | ABF_FIRE_AHEAD;
	// How many seconds he plans to stay, and what the attack brain may do. States without a time keep the last one.
	static constexpr struct {
		f32 least, most;
		u32 brainFlags;
	} STATES[STATE_COUNT] = {
		{0, 3, HIDDEN}, // STAY_FROM_WALL
		{2, 5, LOOKS},  // SEE_FROM_WALL
		{2, 5, THROWS}, // THROW_GRENADE
		{2, 5, SHOOTS}, // ATTACK_FROM_WALL
		{2, 5, SHOOTS}, // ATTACK_ARM_FROM_WALL
		{0, 0, LOOKS},  // RETURN_TO_WALL
		{0, 0, LOOKS},  // RETURN_ARM_TO_WALL
		{2, 5, SHOOTS}, // MOVE_FROM_WALL
		{2, 5, SHOOTS}, // MOVE_TO_WALL
		{0, 0, SHOOTS}, // MOVE_TO_WALL_BY_BEHAVIOR
		{2, 5, SHOOTS}, // ATTACK_ON_POSITION
		{0, 3, HIDDEN}, // HIDE
		{2, 5, LOOKS},  // SEE_TO_EXPANSE
		{0, 0, LOOKS},  // EXIT
		{0, 0, LOOKS},  // FINISHED
		{0, 0, LOOKS},  // CONTACT
		{0, 0, LOOKS},  // FLIGHT
	};
	if (STATES[state].most > 0) {
		m_States[state].duration = STATES[state].least + (STATES[state].most - STATES[state].least) * RandomShare();
	}
	u32& flags = m_pActor->m_pAttackBrain->m_dwFlags;
	flags = (flags & ~(ABF_HOLD_FIRE | ABF_NO_RELOAD | ABF_FIRE_AHEAD)) | STATES[state].brainFlags;
	switch (state) {
	case STAY_FROM_WALL:
	case HIDE: EnterHiding(state); break;
	case SEE_FROM_WALL:
	case SEE_TO_EXPANSE:
		m_pActor->AIC_CancelAttack();
		PlayWallAnimation(SEE_FROM_WALL);
		break;
	case THROW_GRENADE:
	case ATTACK_FROM_WALL:
	case ATTACK_ARM_FROM_WALL:
	case MOVE_FROM_WALL: EnterAttack(state); break;
	case RETURN_TO_WALL:
	case RETURN_ARM_TO_WALL:
		m_pActor->m_nStandAnimOverride = GetAnimation(state);
		PlayWallAnimation(state);
		break;
	case ATTACK_ON_POSITION: m_pActor->AIC_StopMove(); break;
	case MOVE_TO_WALL:
	case EXIT: PlayWallAnimation(state); break;
	default: break;
	}
}

void CTAIBWallSafer::EnterHiding(State state) {
	if ((m_dwMode & RANDOM_DUCK) == RANDOM_DUCK) {
		m_nPosture = Random() > RANDOM_MAX / 2;
	}
	if (m_eState == MOVE_TO_WALL_BY_BEHAVIOR || m_eState == SEE_FROM_WALL || state == HIDE) {
		PlayWallAnimation(STAY_FROM_WALL);
	}
	m_pActor->m_nStandAnimOverride = GetAnimation(STAY_FROM_WALL);
}

// Turns towards the enemy. If he is looking out already, he needs no animation for this.
void CTAIBWallSafer::EnterAttack(State state) {
	static constexpr f32 GRENADE_PAUSE = 10;
	ChooseSide(m_pActor->AIR_LastEnemyPos());
	m_bAttackReady = m_bThrowStarted = false;
	if (state == ATTACK_FROM_WALL && (m_eState == SEE_FROM_WALL || m_eState == SEE_TO_EXPANSE)) {
		CWeapon* weapon = m_pActor->GetCurrentWeapon();
		m_pActor->AIC_ForceAnimation(GetAnimation(weapon && weapon->IsAutomaticFire() ? WALL_ATTACKS : WALL_AIMS));
	} else {
		PlayWallAnimation(state);
	}
	if (state == THROW_GRENADE) {
		m_fNextGrenadeTime = g_fAITime + GRENADE_PAUSE * (1 + RandomShare());
	} else if (state == ATTACK_ARM_FROM_WALL) {
		m_bContactPending = false;
	} else if (state == MOVE_FROM_WALL) {
		m_States[STAY_FROM_WALL].entered = g_fAITime;
		m_States[STAY_FROM_WALL].count = 0;
	}
}

// --- A frame of the state. False when he must leave the wall.

bool CTAIBWallSafer::UpdateState() {
	return ReactToProjectile() || (RunState() && CheckExposure());
}

bool CTAIBWallSafer::RunState() {
	switch (m_eState) {
	case STAY_FROM_WALL: return StayFromWall();
	case SEE_FROM_WALL: return SeeFromWall();
	case THROW_GRENADE:
		HoldAt(m_pSaferNode->pos);
		if (static constexpr f32 LONGEST = 10; GetStateTime() > LONGEST) {
			ChooseSide(m_pActor->AIR_LastEnemyPos());
			ChangeState(SEE_FROM_WALL);
		}
		break;
	case ATTACK_FROM_WALL: return AttackFromWall();
	case ATTACK_ARM_FROM_WALL: AttackArmFromWall(); break;
	case RETURN_TO_WALL:
	case RETURN_ARM_TO_WALL:
		if (!m_pActor->AIR_ProcessReloading()) { // a reload would be finished at once
			m_pActor->AIC_CancelAttack();
		}
		m_pActor->m_nStandAnimOverride = GetAnimation(m_eState);
		if (m_pActor->IsAnimDone()) {
			ChangeState(STAY_FROM_WALL);
		}
		break;
	case MOVE_FROM_WALL:
		if (!StepTo(m_vStepOutPoint)) {
			ChangeState(ATTACK_ON_POSITION);
		}
		break;
	case MOVE_TO_WALL:
		if (!StepTo(m_pSaferNode->pos)) {
			m_fCampStart = g_fAITime;
			ChangeState(STAY_FROM_WALL);
		}
		break;
	case ATTACK_ON_POSITION: AttackOnPosition(); break;
	case HIDE: Hide(); break;
	case SEE_TO_EXPANSE: return SeeToExpanse();
	case EXIT:
	case CONTACT:
		m_pActor->AIC_SetLegsYaw(m_pActor->m_LegsYaw.current, 0);
		m_pActor->AIC_BodyYawToLegs();
		PlayWallAnimation(EXIT);
		break;
	default: break;
	}
	return true;
}

// --- Hidden

bool CTAIBWallSafer::StayFromWall() {
	static constexpr f32 TAKES_GUN = 3, SHUNNED = 5;
	StandAtWall();
	if (m_dwMode & WAIT) {
		WaitAtWall();
		return true;
	}
	switch (HearFromHiding()) {
	case Reaction::LEAVE: return false;
	case Reaction::ATTACK: return true;
	case Reaction::NONE: break;
	}
	PlayWallAnimation(STAY_FROM_WALL);
	if (!IsBusy()) {
		if (!m_pActor->IsCurrentWeaponOutOfAmmo()) {
			FightFromHiding();
		} else if (GetStateTime() > TAKES_GUN && !(m_dwMode & NO_EXIT)) {
			return GiveUpPlace(ebrResultError, SHUNNED); // he would hide there for ever
		}
	}
	if (m_eState == STAY_FROM_WALL) {
		m_pActor->m_nStandAnimOverride = GetAnimation(STAY_FROM_WALL);
	}
	return true;
}

// Now and then he looks round the side that is nearer to the marker's direction. When there is no such side, he changes
// sides.
void CTAIBWallSafer::WaitAtWall() {
	static constexpr f32 LEAST_STAY = 5, ASIDE = 0.25f;
	PlayWallAnimation(STAY_FROM_WALL);
	if (ReactToAlarm() || GetStateTime() <= LEAST_STAY + m_States[STAY_FROM_WALL].duration) {
		return;
	}
	CEntity* marker = (m_dwMode & BOTH_SIDES) == BOTH_SIDES ? m_Marker.Get() : nullptr;
	if (marker) {
		QVec3 forward;
		marker->GetForward(forward);
		const QVec3& wall = GetTactic().dir;
		const f32 side = forward.z * wall.x - forward.x * wall.z;
		const bool isOther = m_nSide == RIGHT ? side < ASIDE : side > -ASIDE;
		SetSide(isOther == (m_nSide == RIGHT) ? LEFT : RIGHT);
	}
	ChangeState(SEE_FROM_WALL);
}

bool CTAIBWallSafer::ReloadInTime() {
	static constexpr f32 NEARLY_EMPTY = 0.2f;
	const bool isTime = m_pActor->GetCurrentWeaponAmmoFilling() < NEARLY_EMPTY && m_pActor->IsReadyToFire();
	m_pActor->m_pAttackBrain->m_dwFlags |= isTime ? u32(ABF_RELOAD_EARLY) : 0u;
	return isTime;
}

void CTAIBWallSafer::FightFromHiding() {
	static constexpr f32 CATCHES_BREATH = 0.15f, LOST = 4, LONG_BLIND = 20, THROW_PAUSE = 0.5f;
	const f32 time = GetStateTime(), duration = m_States[STAY_FROM_WALL].duration;
	if (time < CATCHES_BREATH || ReloadInTime()) {
		return;
	}
	const f32 unseen = g_fAITime - m_pActor->AIR_LastEnemyTime();
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	if (time > 1 + duration && (unseen > LOST + duration || g_fAITime - m_States[SEE_FROM_WALL].entered > LONG_BLIND)) {
		ChooseSide(m_pActor->AIR_LastEnemyPos());
		ChangeState(SEE_FROM_WALL);
	} else if (enemy && MayThrow() && time > THROW_PAUSE) {
		if (m_pActor->m_pAttackBrain->IsTypeReady(EAT_GRENADE)) {
			ThrowAt(*enemy);
		}
	} else if (g_fAITime - m_fCampStart > duration && unseen < LOST + duration) {
		ChooseAttack();
	}
}

void CTAIBWallSafer::Hide() {
	StandAtWall();
	PlayWallAnimation(STAY_FROM_WALL);
	if (!m_pActor->AIR_ProcessReloading() && !m_pActor->IsCurrentWeaponOutOfAmmo() && !ReloadInTime() && GetStateTime() > 1) {
		ChooseAttack();
		return;
	}
	m_pActor->m_nStandAnimOverride = GetAnimation(STAY_FROM_WALL);
}

// --- Looking round the edge

bool CTAIBWallSafer::SeeFromWall() {
	static constexpr f32 TAKES_A_LOOK = 0.15f, LEAST_STAY = 1.5f, SETTLED = 0.5f;
	static constexpr i32 PATIENCE = 15;
	StandAtWall();
	const f32 time = GetStateTime();
	if (time < TAKES_A_LOOK || ReactToAlarm()) {
		return true;
	}
	const bool isOver = m_pActor->IsAnimDone();
	if (m_dwMode & WAIT) {
		if (isOver) {
			ChangeState(STAY_FROM_WALL);
		}
		return true;
	}
	const bool isTestDue = g_fAITime >= m_fNextLineTest;
	const LineOfFire line = TestLineOfFire();
	if (m_pActor->AIR_LastEnemyTrue() && line == LINE_CLEAR) {
		ChooseAttack();
	} else if (time > LEAST_STAY && isOver) {
		if (m_pActor->AIR_LastEnemyNoDoubt() && line == LINE_CLEAR) {
			ChooseAttack();
		} else {
			ChangeState(STAY_FROM_WALL);
		}
	}
	return !isTestDue || time <= SETTLED || !IsLineBlocked(line, PATIENCE);
}

bool CTAIBWallSafer::SeeToExpanse() {
	static constexpr f32 LEAST_STAY = 1.5f;
	StandAtWall();
	if (ReactToAlarm()) {
		return true;
	}
	if (!m_pActor->AIR_LastEnemyTrue()) {
		if (GetStateTime() > LEAST_STAY && m_pActor->IsAnimDone()) {
			ChangeState(STAY_FROM_WALL);
		}
		return true;
	}
	if (IsFarSide(m_pActor->AIR_LastEnemyPos())) {
		return End(ebrEnemyIsNear);
	}
	ChooseAttack();
	return true;
}

// --- Attacks

// His animations turn him about, so that he himself faces away from the enemy. True when the reaction to an alarm has ended the
// attack.
bool CTAIBWallSafer::AimFromWall() {
	HoldAt(m_pSaferNode->pos);
	const QVec3& target = m_pActor->AIR_LastEnemyPos();
	QVec3 start;
	m_pActor->GetAttackStartPosition(start);
	const QVec3 facing = IsFarSide(target) ? -GetTactic().dir : start - target;
	m_pActor->AIC_SetLegsYaw(WrapDegrees(VectorYaw(facing)), 0);
	m_pActor->AIC_BodyYawToLegs();
	m_pActor->AIC_AimAtLastEnemyPos();
	return ReactToAlarm();
}

bool CTAIBWallSafer::AttackFromWall() {
	static constexpr f32 LONGEST = 7, LONGEST_AUTOMATIC = 5, SETTLED = 1;
	static constexpr i32 PATIENCE = 10;
	if (AimFromWall()) {
		return true;
	}
	if (!m_pActor->AIR_LastEnemyNoDoubt() && IsEnemyAround()) {
		ReportEnemy(*m_pActor, SURELY_SEEN);
	}
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	const f32 time = GetStateTime(), longest = weapon && weapon->IsAutomaticFire() ? LONGEST_AUTOMATIC : LONGEST;
	if (m_pActor->IsCurrentWeaponOutOfAmmo() || (time > longest && !m_pActor->AIR_ProcessAttacking())) {
		ChangeState(STAY_FROM_WALL);
		return true;
	}
	if (const u32 side = m_nSide; IsFarSide(m_pActor->AIR_LastEnemyPos())) {
		ChooseSide(m_pActor->AIR_LastEnemyPos());
		if (m_nSide != side) {
			ChangeState(ATTACK_FROM_WALL); // again from the other edge
			return true;
		}
	}
	return time <= SETTLED || g_fAITime < m_fNextLineTest || !IsLineBlocked(TestLineOfFire(), PATIENCE);
}

void CTAIBWallSafer::AttackArmFromWall() {
	static constexpr f32 LONGEST = 5, LONGEST_BLIND = 3;
	if (AimFromWall()) {
		return;
	}
	const f32 time = GetStateTime();
	if (m_pActor->IsCurrentWeaponOutOfAmmo() || (time > LONGEST && !m_pActor->AIR_ProcessAttacking()) ||
	    (time > LONGEST_BLIND && !m_pActor->AIR_LastEnemyNoDoubt())) {
		ChangeState(STAY_FROM_WALL);
	}
}

// Sideways, looking to where the enemy is expected. False when he has arrived.
bool CTAIBWallSafer::StepTo(const QVec3& point) {
	static constexpr f32 AHEAD = 2000;
	m_vLookPoint = m_pActor->origin + GetTactic().dir * AHEAD;
	m_dwState |= AIBS_LOOKPOINT | AIBS_FACELOOKPOINT;
	m_pActor->AIC_MoveType(EMT_MOVE_RERUN);
	SteerToPoint(point);
	m_pActor->AIC_BodyYawToLegs();
	return ApplyMoveDirection(point, true);
}

void CTAIBWallSafer::AttackOnPosition() {
	FaceEnemy();
	if (m_pActor->IsCurrentWeaponOutOfAmmo() || IsAttackBlockedTooLong()) {
		ChangeState(MOVE_TO_WALL_BY_BEHAVIOR);
	}
}

bool CTAIBWallSafer::MayThrow() const {
	return (m_dwMode & WALL_THROW) && g_fAITime > m_fNextGrenadeTime && m_ePreviousState != THROW_GRENADE;
}

void CTAIBWallSafer::ThrowAt(const CEntity& enemy) {
	if (m_pActor->m_pAttackBrain->IsTypeEnabled(EAT_GRENADE) && IsInCone(enemy.origin) && IsInThrowSector(enemy.origin)) {
		ChangeState(THROW_GRENADE);
	}
}

// Chooses the next attack from those possible here. After being shot at, he prefers to show only his arm.
void CTAIBWallSafer::ChooseAttack() {
	const CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	if ((m_dwMode & (WALL_THROW | WALL_ATTACK)) == WALL_THROW) {
		const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
		if (enemy && MayThrow() && brain.m_nAttackType != EAT_UNDEFINED && brain.IsTypeReady(brain.m_nAttackType)) {
			ThrowAt(*enemy);
		}
		return;
	}
	const bool isCautious = m_fCautionTime > g_fAITime;
	switch (m_dwMode & (WALL_ATTACK | WALL_ARM_ATTACK)) {
	case 0: ChangeState(MOVE_FROM_WALL); break;
	case WALL_ATTACK: ChangeState(ATTACK_FROM_WALL); break;
	default: ChangeState(isCautious ? ATTACK_ARM_FROM_WALL : ATTACK_FROM_WALL); break;
	}
}
