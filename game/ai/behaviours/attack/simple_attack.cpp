#include "game/ai/behaviours/attack/simple_attack.h"

#include <cstring>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/matrix.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/alarm_types.h"
#include "game/core/bits.h"
#include "game/core/game_cvars.h"
#include "game/core/text/text_tools.h"
#include "game/entities/manager/entity_manager.h"

static constexpr const char* MODES[] = {"enemyattack", "enemyaiming", "markattack", "markaiming", "forwardattack", "nowary"};
static constexpr const char* POSES[] = {"standed", "ducked", "ducktrick", "wallattack"};

// --- Parameters

static void Tell(const char* text) {
	gm->Printf("%s", text);
	gm->Warning(0, "%s", text);
}

void CTAIBSimpleAttack::SetParametrs(const CVarsContainer& words) {
	if (words.count > 1 && !ReadWord(words.GetString(1), MODES, m_nMode)) {
		gm->Printf("SimpleAttack error: mode unknow");
	}
	if (words.count > 2 && !ReadWord(words.GetString(2), POSES, m_nPose)) {
		gm->Printf("SimpleAttack error: {ducked|standed|ducktrick} allowed");
	}
	if (NeedsMarker()) {
		ReadMarker(words.count > 3 ? words.GetString(3) : nullptr);
	} else if (m_nMode == FORWARD_ATTACK && words.count > 3) {
		m_vForwardPoint = words.GetVector(3);
	}
	const i32 last = NeedsMarker() || m_nMode == FORWARD_ATTACK ? 4 : 3;
	if (words.count > last) {
		m_bEasyReload = std::strcmp(words.GetString(last), "easyreload") == 0;
		if (!m_bEasyReload) {
			Tell(MakeText("SimpleAttack error: Undefined parameter %s", words.GetString(last)).text);
		}
	}
}

void CTAIBSimpleAttack::ReadMarker(const char* name) {
	if (name) {
		const CEntity* marker = g_pEM->FindEntityByName(name);
		if (marker) {
			m_Marker = TEntityRef(marker);
		}
		if (!marker && g_developer) {
			Tell(MakeText("Marker entity does not exist %s", name).text);
		}
	}
	if (m_Marker.IsEmpty() && g_developer) {
		Tell("SimpleAttack error: undefined marker");
	}
}

// --- Beginning and end

bool CTAIBSimpleAttack::HasTarget() {
	return m_nMode == FORWARD_ATTACK || (NeedsMarker() ? m_Marker.Get() != nullptr : m_pActor->HasEnemy());
}

bool CTAIBSimpleAttack::Begin() {
	m_MoveForReload.Keep(!(m_pActor->m_dwActorSettings & AIAP_NOMOVEFORRELOAD));
	if (!HasTarget() || (m_nPose == WALL_ATTACK && !BeginWallAttack())) {
		return End(ebrResultError);
	}
	m_pCurrent = m_pActor->GetFrameNode();
	m_vWayAhead = GetWayAhead();
	m_pActor->CountAsStanding();
	if (!m_bEasyReload) {
		m_pActor->AIC_AllowMoveForReload(false);
	}
	return true;
}

void CTAIBSimpleAttack::Stop() {
	m_pActor->AIC_MoveType(EMT_MOVE_WARY);
	CTAIBaseBehavior::Stop();
	if (m_MoveForReload.IsKept()) {
		m_pActor->AIC_AllowMoveForReload(m_MoveForReload.Get());
		m_MoveForReload.Forget();
	}
}

bool CTAIBSimpleAttack::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_deathshock},
	                            {behavior_shellshock},
	                            {behavior_firing},
	                            {behavior_reloading, "2000 10"},
	                            {behavior_repairweapon},
	                            {behavior_fleefromprojectile},
	                            {behavior_pistoluse, LOSE_WEAPON}});
}

bool CTAIBSimpleAttack::SubCondition_CTAIBReloading(u32 permission) {
	return !m_bEasyReload && CTAIBaseBehavior::SubCondition_CTAIBReloading(permission);
}

// --- A frame

void CTAIBSimpleAttack::HoldFire(bool on) {
	u32& flags = m_pActor->m_pAttackBrain->m_dwFlags;
	SetBits(flags, ABF_HOLD_FIRE, on);
}

bool CTAIBSimpleAttack::Evaluate() {
	static constexpr const char* NO_MARKER = "Marker entity not exist";
	if (UpdateSubBehavior()) {
		return true;
	}
	TakePose();
	if (!HasTarget()) {
		if (NeedsMarker()) {
			gm->Printf("%s", NO_MARKER);
		}
		return End(ebrResultError);
	}
	Aim();
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	brain.m_dwFlags = m_bEasyReload ? brain.m_dwFlags & ~ABF_NO_RELOAD : brain.m_dwFlags | ABF_NO_RELOAD;
	brain.m_nAimModeRequest = 1;
	if (m_nPose != WALL_ATTACK) {
		brain.Update();
		return true;
	}
	CEntity* marker = m_Marker.Get();
	if (!marker) {
		gm->Printf("%s", NO_MARKER);
		return End(ebrResultError);
	}
	AimRoundCorner(*marker);
	return FinishWallAttack(brain.Update());
}

// Where something low keeps him from shooting, he stands up.
void CTAIBSimpleAttack::TakePose() {
	if (m_nMode == ENEMY_ATTACK && IsAttackBlockedTooLong()) {
		m_nPose = STANDED;
	}
	m_pActor->CountAsStanding();
	m_pActor->AIC_MoveType(m_nPose == DUCK_TRICK ? EMT_MOVE_DUCKTRICK : m_nPose == WALL_ATTACK ? EMT_MOVE_WALLATTACK : EMT_MOVE_WARY);
	m_pActor->AIC_SetDucked(m_nPose == DUCKED || m_nPose == DUCK_TRICK);
	m_pActor->AIC_StopMove();
}

void CTAIBSimpleAttack::Aim() {
	switch (m_nMode) {
	case ENEMY_ATTACK:
	case ENEMY_AIMING: AimAtEnemy(); break;
	case FORWARD_ATTACK: AimAhead(); break;
	default: AimAtMarker(*m_Marker.Get()); break;
	}
}

void CTAIBSimpleAttack::AimAtEnemy() {
	if (m_nMode == ENEMY_AIMING) {
		m_pActor->m_pAttackBrain->LockTargetPoint();
		FaceEnemy();
		HoldFire(true);
	} else if (m_pActor->AIR_LastEnemyNoDoubt()) {
		HoldFire(false);
		const bool isInSight = m_pActor->AIT_EvalVisibility(m_pActor->AIR_GetEnemyPtr()) > 0;
		if (!isInSight || !IsSprayWeapon(m_pActor->GetCurrentWeaponId())) { // the attack brain sweeps the aim of some weapons itself
			FaceEnemy();
		}
	} else {
		TurnToVisibleAlarm();
	}
}

// The attack brain turns him there.
bool CTAIBSimpleAttack::TurnToPoint(const QVec3& point, bool flag) {
	m_pActor->m_pAttackBrain->SetTargetPoint(point, EntityUid::None);
	HoldFire(true);
	return false;
}

void CTAIBSimpleAttack::AimAtMarker(CEntity& marker) {
	QVec3 point;
	marker.GetCenterOffset(point);
	point += marker.origin;
	if (QMatrix4 eye; m_nMode == MARK_AIMING && marker.GetTagMatrixByName("eye", eye, false)) {
		point = MatrixGetTranslation(eye);
	}
	if (m_nMode == NO_WARY) {
		m_pActor->AIC_MoveType(EMT_MOVE_WALK);
	}
	m_pActor->m_pAttackBrain->SetTargetPoint(point, EntityUid::None);
	HoldFire(m_nMode != MARK_ATTACK);
}

// The way from his gun to the point that the line names, seen from where he looks now.
QVec3 CTAIBSimpleAttack::GetWayAhead() const {
	const QVec3 ahead = AngleForward({0, m_pActor->m_BodyYaw.current, 0}), aside = {-ahead.z, 0, ahead.x};
	return ahead * m_vForwardPoint.x + aside * m_vForwardPoint.z + QVec3{0, m_vForwardPoint.y, 0};
}

// He looks at points near his gun from his middle, which turns him a little. So he aims at one behind them.
void CTAIBSimpleAttack::AimAhead() {
	static constexpr f32 LEAST = 2000;
	const QVec3 way = VectorLength(m_vWayAhead) < LEAST ? Normalized(m_vWayAhead) * LEAST : m_vWayAhead;
	m_pActor->m_pAttackBrain->SetTargetPoint(m_pActor->GetAttackOrigin() + way, EntityUid::None);
	HoldFire(false);
}

// --- From a wall. The marker stands there and looks away from it.

bool CTAIBSimpleAttack::BeginWallAttack() {
	const CEntity* marker = m_Marker.Get();
	if (!marker) {
		return false;
	}
	HoldFire(true);
	m_nWallStep = WALL_TURNS;
	m_nWeaponBefore = u32(m_pActor->GetCurrentWeaponId());
	m_pActor->CMonster::SetAttackType(EAT_GRENADE);
	m_pActor->AIC_SetLegsYaw(WrapDegrees(VectorYaw(m_pActor->origin - marker->origin)), 0);
	return true;
}

void CTAIBSimpleAttack::AimRoundCorner(CEntity& marker) {
	static constexpr f32 TURNED = 0.97f;
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	QVec3 wall, forward;
	marker.GetForward(wall);
	brain.m_nAimModeRequest = 2;
	HoldFire(true);
	m_pActor->AIC_SetLegsYaw(WrapDegrees(VectorYaw(wall)), 0);
	LookStraight();
	if (Dot(AngleForward(m_pActor->angles), wall) <= TURNED) {
		return;
	}
	const QVec3 away = Normalized(m_pActor->origin - marker.origin);
	m_pActor->GetForward(forward);
	HoldFire(false);
	const bool isLeft = forward.x * away.z - forward.z * away.x > 0;
	SetBits(m_pActor->m_dwActorControl, AICS_MIRRORAIM, !isLeft);
	brain.m_dwFlags |= ABF_FIRE_AHEAD;
	if (m_nWallStep == WALL_TURNS) {
		m_nWallStep = WALL_READY;
	}
}

bool CTAIBSimpleAttack::FinishWallAttack(bool hasAttacked) {
	switch (m_nWallStep) {
	case WALL_READY: m_nWallStep = hasAttacked ? WALL_ATTACKS : WALL_READY; return true;
	case WALL_ATTACKS: m_nWallStep = WALL_WAITS; return true;
	case WALL_WAITS:
		if (m_pActor->AIR_ProcessAttacking()) {
			return true;
		}
		m_nWallStep = WALL_PUTS_BACK;
		break;
	case WALL_PUTS_BACK: break;
	default: return true;
	}
	m_pActor->CMonster::SetAttackType(EAT_UNDEFINED);
	m_pActor->SetPreferredWeaponID(i32(m_nWeaponBefore));
	return !HasWeaponBack() || End(ebrReady);
}

// He waits for no weapon that can't be used any more.
bool CTAIBSimpleAttack::HasWeaponBack() {
	const i32 weapon = i32(m_nWeaponBefore);
	return !CanUseWeapon(weapon) || m_pActor->GetCurrentWeaponId() == weapon;
}

// --- Debugging and saving

TText CTAIBSimpleAttack::GetDebugInfo() {
	return MakeText("%s\nmode %s", CTAIBaseBehavior::GetDebugInfo().text, m_nMode < std::size(MODES) ? MODES[m_nMode] : "unknow");
}

void CTAIBSimpleAttack::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_nMode);
	media.Archive(m_nPose);
	media.Archive(m_nWeaponBefore);
	media.Archive(m_nWallStep);
	ArchiveUidFirst(m_Marker, media);
	media.Archive(m_vForwardPoint);
	m_MoveForReload.Archive(media, *this);
	media.Archive(m_bEasyReload);
	media.Require(m_nMode < std::size(MODES) && m_nPose < std::size(POSES), "mode of a simple attack");
	if (!media.saving) {
		m_vWayAhead = GetWayAhead(); // for older saves
	}
}
