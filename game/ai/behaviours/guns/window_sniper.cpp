#include "game/ai/behaviours/guns/window_sniper.h"

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/weapon.h"

static constexpr f32 IN_FRONT = 200; // distance beyond a base's line from which he first steps back

// --- Beginning and end

// Uses his rifle, or a submachine gun when he has none. Returns whether he has either, with ammunition.
bool CTAIBWindowSniper::ChooseGun() {
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	brain.m_dwEnabledTypes = brain.IsTypeReady(EAT_RIFLE) ? 1u << EAT_RIFLE : brain.IsTypeReady(EAT_SUBMACHINE) ? 1u << EAT_SUBMACHINE : 0;
	return brain.m_dwEnabledTypes != 0;
}

bool CTAIBWindowSniper::Begin() {
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	if (m_pActor->m_pShadow) {
		m_ShadowSpeed.Keep(m_pActor->m_pShadow->m_Template.updatepositionshiftspeed);
	}
	m_EnabledTypes.Keep(brain.m_dwEnabledTypes);
	m_pActor->dwRenderFlags |= ERF_NO_SHADOW;
	if (!ChooseGun()) {
		return End(ebrResultError);
	}
	TurnToYaw(VectorYaw(m_Bases[0].direction));
	m_pActor->AIC_SetAimPitch(0);
	m_vTarget = GetBase().point;
	m_fStateTime = g_fAITime;
	if (!IsWallBefore(m_vTarget)) {
		PrepareBases(); // otherwise when he is there
	}
	brain.m_nAimModeRequest = 1;
	m_pActor->AIC_MoveType(EMT_MOVE_WARY);
	return true;
}

void CTAIBWindowSniper::Stop() {
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	if (m_EnabledTypes.IsKept()) {
		m_pActor->AIC_ForceAnimation(""); // bent down he could neither stand still nor reload
	}
	m_EnabledTypes.PutBack(brain.m_dwEnabledTypes);
	brain.m_dwFlags &= ~(ABF_NO_RELOAD | ABF_HOLD_FIRE);
	if (CMonsterShadow* body = m_pActor->m_pShadow) {
		body->SetMoveMode(MSJM_GROUND_MOVING);
		m_ShadowSpeed.PutBack(body->m_Template.updatepositionshiftspeed);
		body->m_vShiftTarget = {};
	}
}

// --- States: the beginning of each, and its frames

static constexpr struct {
	const char* name;
	i32 gait, firstGait;
	u32 aimMode, firstAimMode;
} STATES[] = {
	{"Stay", EMT_MOVE_RERUN, EMT_MOVE_WARY, 1, 1},
	{"Hide", EMT_MOVE_DUCKTRICK, EMT_MOVE_DUCKTRICK, 2, 2},
	{"MoveForAttack", EMT_MOVE_RERUN, EMT_MOVE_RERUN, 2, 2},
	{"MoveForHiding", EMT_MOVE_WARY, EMT_MOVE_RERUN, 2, 2},
	{"MoveToBaseLine", EMT_MOVE_RERUN, EMT_MOVE_RERUN, 2, 1},
	{"Wait", EMT_MOVE_WALK, EMT_MOVE_WALK, 1, 1},
};

// He reloads while he hides, and only shoots where he stays.
void CTAIBWindowSniper::TakeSettings(bool isFirst) {
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	const auto& state = STATES[m_nState];
	const bool hides = m_nState == HIDE;
	brain.m_dwFlags = hides ? brain.m_dwFlags & ~ABF_NO_RELOAD : brain.m_dwFlags | ABF_NO_RELOAD;
	if (m_nState != STAY) {
		brain.m_dwFlags |= ABF_HOLD_FIRE;
	}
	brain.m_nAimModeRequest = isFirst ? state.firstAimMode : state.aimMode;
	m_pActor->AIC_MoveType(isFirst ? state.firstGait : state.gait);
	if (hides) {
		m_pActor->m_nReloadPosture = ARP_DUCKED;
	}
	if (isFirst) {
		return;
	}
	m_pActor->AIC_SetDucked(hides);
}

void CTAIBWindowSniper::SetState(State state) {
	m_nState = Redirect(state);
	m_fStateTime = g_fAITime;
	m_flHeldUpFor = 0;
	m_dwState &= ~AIBS_WENTROUND;
	TakeSettings(true);
	if (m_nState == STAY || m_nState == WAIT) {
		m_fNotShootTimer = -1;
	} else if (m_nState == HIDE) {
		TurnTo(GetBase().point);
		m_pActor->AIC_SetAimPitch(0);
	}
}

CTAIBWindowSniper::State CTAIBWindowSniper::Redirect(State state) {
	switch (m_nState) {
	case STAY: return RedirectFromStay(state);
	case HIDE:
	case WAIT: return state == MOVE_FOR_ATTACK ? RedirectToAttack() : state;
	case MOVE_FOR_ATTACK:
	case MOVE_FOR_HIDING: m_pActor->AIC_ForceAnimation(""); return state;
	default: return state;
	}
}

// Behind the opening nobody can see him walk.
CTAIBWindowSniper::State CTAIBWindowSniper::GoBackFirst(const QVec3& from, State next) {
	m_vLinePoint = from + GetBase().GetWayBack();
	m_nNextState = next;
	return MOVE_TO_BASE_LINE;
}

CTAIBWindowSniper::State CTAIBWindowSniper::RedirectFromStay(State state) {
	const TSniperBase& base = GetBase();
	const bool isInFront = base.GetAdvance(m_pActor->origin) > IN_FRONT;
	if (state == MOVE_FOR_HIDING) {
		const State hide = base.HidesAtWindow() ? HIDE : MOVE_FOR_HIDING;
		return isInFront ? GoBackFirst(m_vTarget, hide) : hide;
	}
	if (state == MOVE_FOR_ATTACK && IsBaseLineBlocked(m_vTarget)) {
		return GoBackFirst(m_pActor->origin, isInFront ? MOVE_TO_BASE_LINE : MOVE_FOR_ATTACK);
	}
	return state;
}

CTAIBWindowSniper::State CTAIBWindowSniper::RedirectToAttack() {
	static constexpr f32 FAR = 400;
	const f32 distance = LevelDistance(m_pActor->origin, m_vTarget);
	if (distance > FAR) {
		BendDown();
	} else if (distance < m_flFarDistance) {
		m_fNotShootTimer = -1;
		return MOVE_FOR_ATTACK;
	}
	return GetBase().GetAdvance(m_vTarget) > IN_FRONT ? GoBackFirst(m_vTarget, MOVE_FOR_ATTACK) : MOVE_FOR_ATTACK;
}

// --- A frame. It ends when he has hidden, and has nothing left to shoot with

bool CTAIBWindowSniper::Evaluate() {
	if (UpdateSubBehavior()) {
		return true;
	}
	if (m_nState == HIDE && m_pActor->IsCurrentWeaponOutOfAmmo() && !ChooseGun()) {
		return End(ebrResultError);
	}
	UpdateSwitchOffset();
	UpdateState();
	m_pActor->m_pAttackBrain->Update();
	return true;
}

void CTAIBWindowSniper::UpdateState() {
	TakeSettings(false);
	switch (m_nState) {
	case STAY: Stay(); break;
	case HIDE: Hide(); break;
	case MOVE_FOR_ATTACK: MoveForAttack(); break;
	case MOVE_FOR_HIDING: MoveForHiding(); break;
	case MOVE_TO_BASE_LINE: MoveToBaseLine(); break;
	default: Wait(); break;
	}
}

bool CTAIBWindowSniper::IsSearchDue() {
	static constexpr f32 PAUSE = 0.5f;
	if (g_fAITime <= m_fNextSearchTime) {
		return false;
	}
	m_fNextSearchTime = g_fAITime + PAUSE;
	return true;
}

// Starts waiting for a shot, unless he is waiting already. Returns whether the time is over.
bool CTAIBWindowSniper::HasWaitedFor(f32 least, f32 range) {
	if (m_fNotShootTimer < 0) {
		m_fNotShootTimer = g_fAITime + least + range * RandomShare();
	}
	return m_fNotShootTimer < g_fAITime;
}

// --- At the window

void CTAIBWindowSniper::Stay() {
	static constexpr f32 AIMING = 1;
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	const bool mayFire = g_fAITime - m_fStateTime > AIMING || (weapon && weapon->IsAutomaticFire());
	if (mayFire) {
		m_pActor->m_pAttackBrain->m_dwFlags &= ~ABF_HOLD_FIRE;
	}
	if (m_pActor->IsCurrentWeaponOutOfAmmo() && !(GetBase().HidesAtWindow() && m_pActor->AIR_ProcessAttacking())) {
		SetState(MOVE_FOR_HIDING);
	} else if (m_pActor->AIR_GetEnemyPtr()) {
		FightOn(mayFire);
	} else {
		LookOut();
	}
}

void CTAIBWindowSniper::LookOut() {
	static constexpr f32 AWAY = 250;
	FaceBase();
	if (LevelDistance(m_pActor->origin, GetBase().point) > AWAY) {
		m_vTarget = GetBase().point;
		SetState(MOVE_FOR_ATTACK);
	}
	if (HasWaitedFor(1, 1)) {
		SetState(MOVE_FOR_HIDING);
	}
}

void CTAIBWindowSniper::FightOn(bool mayFire) {
	static constexpr f32 ELSEWHERE = 100;
	m_pActor->AIC_LegsYawToEnemy();
	m_pActor->AIC_BodyYawToEnemy();
	if (mayFire) {
		m_pActor->AIC_AimAtLastEnemyPos();
	} else {
		m_pActor->AIC_SetAimPitch(0);
	}
	if (m_pActor->AIR_LastEnemyTrue() && !(m_pActor->m_pAttackBrain->m_dwFlags & ABF_BLOCKED)) {
		m_fNotShootTimer = -1;
		return;
	}
	const bool hasWaited = HasWaitedFor(2, 3);
	if (!IsSearchDue()) {
		return;
	}
	if (mayFire && FindAttackPosition(m_vTarget, false) && LevelDistance(m_vTarget, m_pActor->origin) > ELSEWHERE) {
		SetState(MOVE_FOR_ATTACK);
	} else if (hasWaited) {
		SetState(MOVE_FOR_HIDING);
	}
}

// --- In hiding. Half a clip is thrown away, so that he loads a full one

void CTAIBWindowSniper::Hide() {
	static constexpr f32 RATHER_FULL = 0.7f;
	const TSniperBase& base = GetBase();
	TurnToYaw(VectorYaw(base.point - base.hidePoint));
	m_pActor->AIC_SetAimPitch(0);
	if (m_pActor->AIR_ProcessReloading() || m_pActor->IsCurrentWeaponOutOfAmmo()) {
		return;
	}
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	if (weapon && m_pActor->IsReadyToFire() && m_pActor->GetCurrentWeaponAmmoFilling() < RATHER_FULL) {
		weapon->SetClipAmmoOrFill(0);
	} else if (!m_pActor->AIR_GetEnemyPtr()) {
		m_nCurBase = 0; // he looks out of this window then
		m_vTarget = GetBase().point;
		SetState(MOVE_FOR_ATTACK);
	} else if (IsSearchDue()) {
		if (FindAttackPosition(m_vTarget, true)) {
			SetState(MOVE_FOR_ATTACK);
		} else if (m_pActor->AIR_LastEnemyTrue()) {
			SetState(STAY); // somebody has come in: no window helps against him
		}
	}
}

// --- On the way

// Goes round a wall, once on each way. Where that doesn't help, because the house is locked, he fights outside for a while.
bool CTAIBWindowSniper::CheckSubBehaviors() {
	const bool isMoving = m_nState == MOVE_FOR_ATTACK || m_nState == MOVE_FOR_HIDING || m_nState == MOVE_TO_BASE_LINE;
	if (!isMoving || !m_Switch.IsEmpty()) {
		return false;
	}
	const bool wentRound = m_dwState & AIBS_WENTROUND;
	m_bCutOff |= IsHeldUp();
	if (!m_bCutOff && (wentRound || !IsWallBefore(GetGoal()))) {
		return false;
	}
	m_bCutOff = false;
	m_dwState ^= AIBS_WENTROUND;
	if (!wentRound) {
		const QVec3& room = GetBase().hidePoint;
		SetSubBehaviorByString(MakeText("attacktoposition rerun movetoposition \"%f %f %f\"", f64(room.x), f64(room.y), f64(room.z)).text);
	} else if (m_pActor->AIR_GetEnemyPtr() && ChooseGun()) {
		SetSubBehaviorByString("distancestayattack 5 5 10000 10");
	} else {
		StayHere();
	}
	return m_pSubBehavior;
}

void CTAIBWindowSniper::OnSubBehaviorStart() {
	StopPointApproach();
	m_pActor->AIC_ForceAnimation("");
	m_pActor->m_pAttackBrain->m_dwFlags &= ~ABF_HOLD_FIRE;
}

void CTAIBWindowSniper::RestoreAfterSubBehavior() {
	m_flHeldUpFor = 0;
	m_bCutOff = m_pSubBehavior->GetType() == behavior_attacktoposition && m_pSubBehavior->m_dwResult != ebrGoalReached;
	if (!m_bCutOff) {
		PrepareBases();
	}
}

void CTAIBWindowSniper::FaceBase() {
	TurnToYaw(VectorYaw(GetBase().direction));
	m_pActor->AIC_SetAimPitch(0);
}

// He steps sideways or backwards then.
void CTAIBWindowSniper::FaceWhileMovingTo(const QVec3& place) {
	FaceBase();
	if (m_pActor->m_nMoveType == EMT_MOVE_WOUNDED) {
		TurnTo(place); // who limps can only go forward
	} else if (const CEntity* enemy = m_pActor->AIR_GetEnemyPtr()) {
		TurnTo(enemy->origin);
	}
	m_eMoveDir = CrabDirection(WrapDegrees(m_pActor->m_LegsYaw.target - m_pActor->AIR_YawToPoint(place)));
}

const QVec3& CTAIBWindowSniper::GetGoal() const {
	return m_nState == MOVE_FOR_HIDING ? GetBase().hidePoint : m_nState == MOVE_TO_BASE_LINE ? m_vLinePoint : m_vTarget;
}

// His body isn't held, so that he comes out of somebody who has arrived with him. But on a train that would leave him behind.
void CTAIBWindowSniper::StayHere() {
	if (m_Switch.IsEmpty()) {
		StopPointApproach();
	}
	Halt();
	SetState(m_nState == MOVE_FOR_HIDING ? HIDE : m_pActor->AIR_GetEnemyPtr() ? STAY : WAIT);
}

// After some seconds his body is simply pulled there.
bool CTAIBWindowSniper::HasArrived(const QVec3& place) {
	static constexpr f32 PATIENCE = 3, NEAR = 500;
	if (g_fAITime - m_fStateTime <= PATIENCE || LevelDistance(m_pActor->origin, place) > NEAR) {
		return !ApplyMoveDirection(place, true);
	}
	HoldAt(place);
	Halt();
	return true;
}

// He bends down where the wall below the opening hides him.
bool CTAIBWindowSniper::IsBentDown() const {
	return m_pActor->m_iForcedAnimIndexHi != -1;
}

void CTAIBWindowSniper::BendDown() {
	m_pActor->AIC_ForcePlayAnimationHI("stay_for_duck_safer", true);
	m_pActor->AIC_ForcePlayAnimationLO("", true);
}

bool CTAIBWindowSniper::CanBendDown(const QVec3& place) {
	return !(m_pActor->m_dwActorControl & AICS_ATTACKING) && IsViewBlocked(place);
}

void CTAIBWindowSniper::RiseNear(const QVec3& place) {
	if (IsNear(place) && !IsViewBlocked(place)) {
		m_pActor->AIC_ForceAnimation("");
	}
}

bool CTAIBWindowSniper::IsNear(const QVec3& place) const {
	static constexpr f32 NEAR = 2000;
	return LevelDistance(m_pActor->origin, place) <= NEAR;
}

void CTAIBWindowSniper::MoveForAttack() {
	const bool hasEnemy = m_pActor->AIR_GetEnemyPtr();
	if (!hasEnemy || CanHitEnemyFrom(m_vTarget)) {
		m_fNotShootTimer = -1;
	} else if (!FindAttackPosition(m_vTarget, true) && HasWaitedFor(2, 3)) {
		SetState(MOVE_FOR_HIDING);
	}
	FaceWhileMovingTo(m_vTarget);
	if (IsBentDown()) {
		RiseNear(m_vTarget);
	}
	if ((!hasEnemy && IsBesideOther(m_vTarget)) || HasArrived(m_vTarget)) {
		StayHere();
	}
	m_pActor->AIC_StandUp();
}

// Several snipers may have the same window and hiding place.
bool CTAIBWindowSniper::IsBesideOther(const QVec3& place) const {
	static constexpr f32 BESIDE = 800;
	return LevelDistance(m_pActor->origin, place) < BESIDE && m_pActor->AIR_IsPlaceTaken(place);
}

void CTAIBWindowSniper::MoveForHiding() {
	const QVec3& place = GetBase().hidePoint;
	if (!IsBentDown() && CanBendDown(place)) {
		BendDown();
	}
	FaceWhileMovingTo(place);
	if (IsBesideOther(place)) {
		StayHere();
	} else if (HasArrived(place)) {
		SetState(HIDE);
	}
}

void CTAIBWindowSniper::MoveToBaseLine() {
	FaceWhileMovingTo(m_vLinePoint);
	if (IsBentDown()) {
		RiseNear(m_vLinePoint);
	} else if (!IsNear(m_vLinePoint) && CanBendDown(m_vLinePoint)) {
		BendDown();
	}
	if (!HasArrived(m_vLinePoint)) {
		return;
	}
	if (m_nNextState == MOVE_TO_BASE_LINE) {
		GoBackFirst(m_vTarget, MOVE_FOR_ATTACK);
	} else if (m_nNextState == HIDE || m_nNextState == MOVE_FOR_ATTACK || m_nNextState == MOVE_FOR_HIDING) {
		SetState(State(m_nNextState));
	}
}

// --- Without an enemy. Who was pushed away, or couldn't get into the house, goes to his window after a while

void CTAIBWindowSniper::Wait() {
	static constexpr f32 AWAY = 1200; // nearer to the window others may stand
	if (m_pActor->AIR_GetEnemyPtr()) {
		SetState(FindAttackPosition(m_vTarget, true) ? MOVE_FOR_ATTACK : MOVE_FOR_HIDING);
		return;
	}
	if (m_Switch.IsEmpty() && HasWaitedFor(5, 5)) {
		const bool isAway = LevelDistance(m_pActor->origin, m_vTarget) > AWAY || IsWallBefore(m_vTarget);
		SetState(isAway ? MOVE_FOR_ATTACK : WAIT);
		return;
	}
	static constexpr u32 SERIOUS = 1u << eatDamage | 1u << eatShots | 1u << eatBoom;
	QVec3 alarm;
	i32 type = eatNone;
	if ((m_pActor->m_dwActorState & AISS_ALARM) && m_pActor->AIR_AlarmInFrame(alarm, type) && (SERIOUS & 1u << type) &&
	    !TurnToPoint(alarm, true) && FindBaseForPoint(m_vTarget, alarm)) {
		SetState(MOVE_FOR_ATTACK);
	}
}

// --- Debugging and saving

TText CTAIBWindowSniper::GetDebugInfo() {
	return MakeText("state: %s next: %s\nNotShootTimer: %.2f StateTime %.2f CurBase: %d", STATES[m_nState].name, STATES[m_nNextState].name,
	                m_fNotShootTimer > 0 ? f64(m_fNotShootTimer - g_fAITime) : 0.0, f64(g_fAITime - m_fStateTime), i32(m_nCurBase));
}

void CTAIBWindowSniper::DebugDraw(bool drawPath) {
	static constexpr u32 YELLOW = 0xFFFFFF80, CYAN = 0xFF00FFFF, WHITE = 0xFFFFFFFF;
	CTAIBaseBehavior::DebugDraw(drawPath);
	if (!gm->pRender) {
		return;
	}
	const auto draw = [](const QVec3& point, f32 radius, u32 colour) { gm->pRender->DrawSphere(&point, radius, colour); };
	const TSniperBase& base = GetBase();
	draw(base.point + base.GetSide() * base.widthPositive, 200, YELLOW);
	draw(base.point - base.GetSide() * base.widthNegative, 200, YELLOW);
	draw(base.hidePoint, 150, CYAN);
	draw(base.point, 180, WHITE);
	draw(base.farPoint, 130, YELLOW);
	const QVec3& goal = GetGoal();
	const QVec3 top = goal + QVec3{0, 1500, 0};
	gm->pRender->DrawLine(&goal, &top, CYAN);
	draw(goal, 300, CYAN);
}

void CTAIBWindowSniper::Archive(CMedia& media) {
	CBehavior::Archive(media);
	media.ArchiveUnsigned(m_nState);
	media.ArchiveUnsigned(m_nNextState);
	m_EnabledTypes.Archive(media, *this, &CMedia::ArchiveSigned);
	media.Archive(m_vTarget);
	media.Archive(m_vLinePoint);
	media.Archive(m_fNotShootTimer);
	media.Archive(m_nCurBase);
	media.Archive(m_nBaseCount);
	media.Archive(m_fStateTime);
	ArchiveUnsignedIndex(m_Switch, media);
	media.Archive(m_vSwitchOrigin);
	m_ShadowSpeed.Archive(media, *this);
	media.Archive(m_fNextSearchTime);
	for (TSniperBase& base : m_Bases) {
		media.Archive(base.widthPositive);
		media.Archive(base.widthNegative);
		for (QVec3* vector : {&base.direction, &base.point, &base.eyeOffset, &base.farPoint, &base.hidePoint}) {
			media.Archive(*vector);
		}
	}
	const auto isState = [](i32 state) { return state >= 0 && state < i32(std::size(STATES)); };
	media.Require(isState(m_nState) && isState(m_nNextState) && m_nCurBase < std::size(m_Bases) && m_nBaseCount <= std::size(m_Bases),
	              "state of a sniper");
}

void CTAIBWindowSniper::ArchiveLater(CMedia& media) {
	CTAIBaseBehavior::ArchiveLater(media);
	ArchiveMovement(media);
}
