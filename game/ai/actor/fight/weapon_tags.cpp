// Where an actor's shots begin, and in which direction they go.
//
// A shot leaves the muzzle of the weapon in his hands. Its place is computed from the tags of both models when it is first
// needed in a frame. If the animation doesn't hold the weapon in the direction in which the actor aims, the aim counts.
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/world.h"
#include "game/ai/actor/actor.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/ai_cvars.h"
#include "game/weapons/shots/weapon_traces.h"
#include "game/weapons/weapon_manager.h"

static f32 GetDegreesBetween(const QVec3& a, const QVec3& b) {
	return f32(std::acos(CosineBetween(a, b)) * DEGREES_PER_RADIAN);
}

static bool HasFireTags(i32 weapon) {
	return (weapon >= EWI_WALTER && weapon <= EWI_PHENIX && weapon != EWI_BALLLIGHTNING) || weapon == EWI_BIGGUN ||
	       weapon == EWI_BIGGUN_GRENADE;
}

static bool IsMeleeWeapon(i32 weapon) {
	return weapon == EWI_MELEE || weapon == EWI_BLUDGEON || weapon == EWI_BUTTOFWEAPON;
}

QMatrix4 CActor::GetTagMatrix(i32 tag) {
	QMatrix4 matrix;
	return CEntity::GetTagMatrix(tag, matrix, false) ? matrix : IDENTITY_MATRIX;
}

// --- The muzzle

// Finds the place of the weapon in the world. False when a model doesn't have the necessary tags.
bool CActor::FindMuzzle(QMatrix4& out) {
	const i32 weapon = GetAnimWeaponId();
	IModel* model = g_pWeaponMgr ? gm->pWorld->GetModel(g_pWeaponMgr->GetModelIndex(weapon)) : nullptr;
	if (!model || !m_pModel) {
		return false;
	}
	QMatrix4 fire, grip, hand;
	const i32 fireTag = model->FindTag("tag_fire1"), gripTag = model->FindTag("tag_weapon1");
	i32 handTag = m_pModel->FindTag(g_pWeaponMgr->GetWeaponTagName(weapon));
	if (handTag == -1) {
		handTag = m_pModel->FindTag(g_pWeaponMgr->GetWeaponTagName(EWI_NONE));
	}
	if (fireTag == -1 || gripTag == -1 || !model->GetTagMatrix(fireTag, &fire, true) || !model->GetTagMatrix(gripTag, &grip, true) ||
	    !CEntity::GetTagMatrix(handTag, hand, false)) {
		return false;
	}
	MatrixInverse(grip);
	out = MatrixMultiply(MatrixMultiply(fire, grip), hand);
	return true;
}

// Whether a wall or a door's leaf is between his middle and the muzzle beside it.
static bool IsBehindWall(const QVec3& muzzle, const QVec3& middle, const CActor& actor) {
	TraceResult hit{};
	WeaponTraceLineA(hit, &actor, ET_MONSTER, middle, muzzle, {});
	return hit.startSolid || hit.fraction < 1;
}

// Moves the muzzle back to beside the actor's middle, so that a shot can't begin behind a near wall or enemy.
bool CActor::TakeMuzzle() {
	static constexpr f32 MARGIN = 1.5f; // factor for the width
	static constexpr f32 NEAR = 2000; // he aims at the parts of such an enemy from his middle (IsNearMuzzle): from beside it he would miss
	QMatrix4 muzzle;
	if (AIR_ProcessReloading() || !HasFireTags(GetAnimWeaponId()) || !FindMuzzle(muzzle)) {
		return false;
	}
	const QVec3 direction = Normalized(MatrixRotateVector(muzzle, {1, 0, 0}));
	if (GetDegreesBetween(m_vPrevFireDir, direction) > ai_wpndirfix_anglelimit.Float()) {
		m_fAimSwingUntil = g_fAITime + ai_wpndirfix_difftime.Float();
	}
	m_vPrevFireDir = direction;
	GetForward(m_vAimDir);
	if (GetDegreesBetween(direction, m_vAimDir) < ai_erroraiminganglelimit.Float()) {
		m_vAimDir = direction;
	}
	const QVec3 start = MatrixGetTranslation(muzzle), beside = Horizontal(start - origin);
	m_vAttackStart = start - m_vAimDir * Dot(beside, m_vAimDir);
	const BBox body = BBoxScaleHorizontal(BBoxMoved(*GetLocalBox(), origin), MARGIN);
	QVec3 middle;
	CMonster::GetAttackStartPosition(middle);
	const CEntity* enemy = AIR_GetEnemyPtr();
	const bool isNear = enemy && Distance(origin, enemy->origin) < NEAR && !IsAtWall(); // there a wall covers his middle
	if (isNear || !BBoxContainsPoint(body, m_vAttackStart) || IsBehindWall(m_vAttackStart, middle, *this)) {
		m_vAttackStart = middle;
	}
	return true;
}

// A grenade flies round the corner at which the actor stands with his back.
void CActor::AimRoundCorner() {
	static constexpr f32 TURN = 15, ASIDE = 800, UPWARDS = 0.4f;
	const f32 side = m_dwActorControl & AICS_MIRRORAIM ? 1.0f : -1.0f;
	const QVec3 back = -AngleForward({angles.elevation, angles.heading + side * TURN, angles.roll});
	m_vAimDir = Normalized(back + QVec3{0, UPWARDS, 0});
	CMonster::GetAttackStartPosition(m_vAttackStart);
	m_vAttackStart += AngleSideVector(angles) * (side * ASIDE);
}

void CActor::UpdateWeaponTags() {
	if (IsThrowingAtWall()) {
		AimRoundCorner();
	} else if (!TakeMuzzle()) {
		GetForward(m_vAimDir);
		if (IsMeleeWeapon(m_nCurrentWeapon)) {
			GetMeleeOrigin(m_vAttackStart);
		} else {
			CMonster::GetAttackStartPosition(m_vAttackStart);
		}
	}
	QVec3 forward;
	GetAimForward(forward);
	m_fAimErrorAngle = GetDegreesBetween(m_vAimDir, forward);
	m_dwFrameCache |= AFC_AIM_DIR | AFC_ATTACK_START;
}

// --- What shots and strikes ask

void CActor::GetAimDirection(QVec3& out) {
	if (!(m_dwFrameCache & AFC_AIM_DIR)) {
		UpdateWeaponTags();
	}
	out = m_vAimDir;
}

void CActor::GetAttackStartPosition(QVec3& out) {
	if (!(m_dwFrameCache & AFC_ATTACK_START)) {
		UpdateWeaponTags();
	}
	out = m_vAttackStart;
}

// On the run he holds his weapon to the side on which the enemy is.
bool CActor::FiresAside() {
	return IsMoving() && (m_nMoveType == EMT_MOVE_RUSH || m_nMoveType == EMT_MOVE_RUSHNOHACK) && m_nMoveSector > 1;
}

// At a wall he turns his back to the enemy, and his weapon points behind him. There, with two guns and to the side it points past the
// enemy. The shot is still directed at him if the way is free: at his head when only that shows over his cover.
void CActor::GetShotDirection(QVec3& out) {
	static constexpr f32 BEHIND = 0.95f, FREE_SHARE = 0.5f;
	GetAimDirection(out);
	const bool isFree = HasSecondGun() || FiresAside();
	if (IsAtWall() && !isFree) {
		out = -out;
	}
	CEntity* enemy = IsAtWall() || isFree ? AIR_GetEnemyPtr() : nullptr;
	if (!enemy) {
		return;
	}
	QVec3 start;
	GetAttackStartPosition(start);
	const QVec3 toFeet = enemy->origin - start; // far below a near muzzle
	if (!isFree && CosineBetween(Horizontal(toFeet), Horizontal(out)) < BEHIND) {
		return;
	}
	for (const i32 part : {BP_TORSO, BP_HEAD}) {
		QVec3 target;
		ForwardToTargetOrigin(target, enemy, part, 1);
		const TraceResult way = NavTrace(start, target, {}, 0);
		if (!way.startSolid && way.fraction >= FREE_SHARE) {
			out = Normalized(target - start);
		}
		if (way.fraction >= 1) {
			return;
		}
	}
}

static bool IsLowTarget(CEntity* enemy) {
	CMonster* creature = enemy ? enemy->GetMonster() : nullptr;
	return creature && creature->IsBodyLow();
}

void CActor::GetMeleeDirection(QVec3& out) {
	if (IsLowTarget(AIR_GetEnemyPtr())) {
		out = AngleForward(angles);
	} else {
		GetAimDirection(out);
	}
}

void CActor::GetMeleeOrigin(QVec3& out) {
	out = origin;
	out.y += IsLowTarget(AIR_GetEnemyPtr()) ? m_fMeleeHeightLow : m_fMeleeHeight;
}
