// How a gun fights without a player: whom it sees and remembers, and what its brain tells it to do.
//
// When a soldier drives it, it uses his enemy and his judgement. A target from a script has priority over both.
#include <cmath>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/render.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/level_text.h"
#include "game/core/random.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/physic_shadow.h"
#include "game/physics/systems/physic_system_parts.h"
#include "game/weapons/weapon_manager.h"

void CTechnics::RunCrew() {
	static constexpr u32 NEVER_TURNS = 2;
	if (Has(TEF_FORCED_TARGET)) {
		if (CEntity* target = m_iForcedTargetEnt.Get()) {
			m_pAttackBrain->SetTargetPoint(BBoxCenter(*target->GetWorldBoxCached()), target->m_nUID);
		} else {
			SetTechFlag(TEF_FORCED_TARGET, false);
			m_iForcedTargetEnt = {};
		}
	}
	m_AICmd.buttons = 0;
	m_pAttackBrain->m_nAimModeRequest = NEVER_TURNS;
	if (!g_bAIPaused) {
		m_pAttackBrain->Update();
	}
}

void CTechnics::EH_ForceTarget(CEvent* event) {
	if (event->args.count == 0) {
		SetTechFlag(TEF_FORCED_TARGET, false);
		return;
	}
	if (!m_pAttackBrain) {
		return;
	}
	const char* name = event->args.GetString(0);
	if (const CEntity* target = g_pEM->FindEntityByName(name)) {
		SetTechFlag(TEF_FORCED_TARGET, true);
		m_iForcedTargetEnt = target->GetRef();
	} else {
		gm->Warning(0x10, "CMonster::EH_ForceTarget(%s) - mark <%s> not found", GetPrintName(), name);
	}
}

// --- What the brain commands

void CTechnics::AIC_RequestAttack(i32 mode) {
	static constexpr u32 BUTTONS[] = {UB_FIRE, UB_MODE, UB_KNIFE};
	if (mode >= 1 && mode <= 3 && CanFireWeapon(mode)) {
		m_AICmd.buttons |= BUTTONS[mode - 1];
	}
}

// These keys change the mode of a weapon in a soldier's hands.
void CTechnics::AIC_RequestAttackIfReady(i32 mode) {
	static constexpr u32 FIRST_MODE = 0x40;
	if (mode >= 1 && mode <= 3 && IsCurrentWeaponChangeReady()) {
		m_AICmd.buttons |= FIRST_MODE << (mode - 1);
	}
}

void CTechnics::AIC_AimAtPoint(const QVec3& point, i32 turnMode, bool flag) {
	static constexpr u32 SHORTEST = 6000;
	static constexpr i32 RANGE = 7000;
	m_vLookPoint = point;
	m_uLookUntil = GetGameTime() + SHORTEST + u32(Random() % RANGE);
}

void CTechnics::AIC_SelectWeaponById(i32 weapon) {
	if (g_pWeaponMgr) {
		SelectWeapon(g_pWeaponMgr->GetWeaponSlot(weapon));
	}
}

// --- The enemy

static CMonster* GetSoldier(CMonster* driver) {
	return driver && driver->m_dwType == ET_ACTOR ? driver : nullptr;
}

static bool IsHiddenFromAI(const CEntity* entity) {
	return ai_hidedbgent && entity == GetDebugEntity();
}

CEntity* CTechnics::AIR_GetEnemyPtr() {
	if (Has(TEF_FORCED_TARGET)) {
		CEntity* target = m_iForcedTargetEnt.Get();
		if (!target) {
			if (g_developer) {
				gm->Printf("CTechnics::AIR_GetEnemyPtr() - m_iForcedTargetEnt=%d is bad", m_iForcedTargetEnt.GetIndex());
			}
			return nullptr;
		}
		if (target->m_dwType & (ET_ACTOR | ET_PLAYER)) {
			return target;
		}
	}
	if (CMonster* soldier = GetSoldier(GetDriver())) {
		return soldier->AIR_GetEnemyPtr();
	}
	CEntity* enemy = m_Enemy.Get();
	const CMonster* creature = enemy && (enemy->m_dwType & ET_MONSTER) ? enemy->GetMonster() : nullptr;
	if (!creature || IsHiddenFromAI(enemy) || (enemy->m_dwState & ESB_DYING) || !IsEnemyParty(i32(creature->m_nParty), i32(m_nParty))) {
		m_Enemy = {};
		return nullptr;
	}
	return enemy;
}

TMoment CTechnics::GetEnemyIndex() {
	CMonster* driver = GetDriver();
	return driver ? driver->GetEnemyIndex() : NEVER;
}

bool CTechnics::AIR_LastEnemyActual() {
	CMonster* soldier = GetSoldier(GetDriver());
	return soldier ? soldier->AIR_LastEnemyActual() : AIR_GetEnemyPtr() != nullptr;
}

bool CTechnics::AIR_LastEnemyTrue() {
	CMonster* soldier = GetSoldier(GetDriver());
	return soldier ? soldier->AIR_LastEnemyTrue() : AIR_GetEnemyPtr() != nullptr;
}

bool CTechnics::AIR_LastEnemyNoDoubt() {
	CMonster* soldier = GetSoldier(GetDriver());
	return soldier ? soldier->AIR_LastEnemyNoDoubt() : AIR_GetEnemyPtr() != nullptr;
}

QVec3& CTechnics::AIR_LastEnemyPos() {
	CEntity* enemy = AIR_GetEnemyPtr();
	if (CMonster* soldier = GetSoldier(GetDriver()); soldier && soldier->AIR_GetEnemyPtr() == enemy) {
		return soldier->AIR_LastEnemyPos();
	}
	return enemy ? enemy->origin : CMonster::AIR_LastEnemyPos();
}

// --- Sight

// Bullets harm neither guns nor vehicles. So who sees the man in one fights him, unless it hides him.
bool ShowsItsDriver(const CEntity& target) {
	return target.m_dwType == ET_TECHNICS && (target.m_dwState & ESB_CREWED) &&
	       !(static_cast<const CTechnics&>(target).m_dwMonsterFlags & MNF_HIDES_CREW);
}

// While a gun remembers an enemy it looks at nobody else as closely, and so keeps him.
i32 CTechnics::LookAt(CEntity& target, i32& visible, i32& flags) {
	static constexpr i32 WHOLE_BODY = 0x13; // base, head and torso
	visible = flags = 0;
	const f32 distance = Distance(origin, target.origin), far = m_fVisibilityDistance1, near = m_fVisibilityDistance2;
	if (distance >= far || !CanAimAt(target.origin) || ShowsItsDriver(target)) {
		return 0;
	}
	f32 share = 1;
	visible = WHOLE_BODY;
	flags = 1;
	if (!GetDriver() && (m_Enemy.uid == EntityUid::None || IsRemembered(target))) {
		TVisibilityResult result;
		share = EvaluateVisibility(&target, result);
		visible = i32(result.dwVisible);
		flags = i32(result.dwFlags);
	}
	return i32(distance <= near ? share : share * (1 - (distance - near) / (far - near)));
}

i32 CTechnics::GetSeenEntityInfo(CEntity* target, i32& visible, i32& flags) {
	if (!target) {
		return CMonster::GetSeenEntityInfo(target, visible, flags);
	}
	if (m_iVisFrame == g_nAIFrame && IsRemembered(*target)) {
		visible = m_iVisOut1;
		flags = m_iVisOut2;
		return m_uEnemyVis;
	}
	const i32 visibility = LookAt(*target, visible, flags);
	if (IsRemembered(*target)) {
		m_uEnemyVis = visibility;
		m_iVisOut1 = visible;
		m_iVisOut2 = flags;
		m_iVisFrame = g_nAIFrame;
	}
	return visibility;
}

i32 CTechnics::AIT_EvalVisibility(CEntity* target) {
	i32 visible, flags;
	return GetSeenEntityInfo(target, visible, flags);
}

void CTechnics::RememberEnemy(CMonster& enemy, i32 visibility, i32 visible, i32 flags) {
	m_Enemy = enemy.GetRef();
	m_uEnemyVis = visibility;
	m_iVisOut1 = visible;
	m_iVisOut2 = flags;
	m_iVisFrame = g_nAIFrame;
	m_fEnemyTime = g_fAITime;
}

void CTechnics::TakeEnemyOf(CMonster& soldier) {
	CEntity* enemy = soldier.AIR_GetEnemyPtr();
	CMonster* creature = enemy ? enemy->GetMonster() : nullptr;
	if (!creature) {
		m_Enemy = {};
		return;
	}
	i32 visible, flags;
	const i32 visibility = soldier.GetSeenEntityInfo(enemy, visible, flags);
	RememberEnemy(*creature, visibility, visible, flags);
	m_fEnemyTime = soldier.AIR_LastEnemyTime();
}

void CTechnics::DetectEnemy(CMonster* other) {
	static constexpr i32 LEAST_VISIBILITY = 11;
	static constexpr f32 MUCH_NEARER = 0.5f;
	if (IsHiddenFromAI(other)) {
		return;
	}
	if (CMonster* soldier = GetSoldier(GetDriver())) {
		TakeEnemyOf(*soldier);
		return;
	}
	i32 visible = 0, flags = 0;
	const i32 visibility = other->m_dwState & ESB_DYING ? 0 : GetSeenEntityInfo(other, visible, flags);
	if (visibility < LEAST_VISIBILITY) {
		if (IsRemembered(*other)) {
			m_Enemy = {};
		}
		return;
	}
	const CEntity* enemy = AIR_GetEnemyPtr();
	if (!enemy || (enemy != other && Distance(origin, other->origin) < Distance(origin, enemy->origin) * MUCH_NEARER)) {
		RememberEnemy(*other, visibility, visible, flags);
	}
}

// --- What the barrel can reach

bool CTechnics::IsPointInTopLimit(const QVec3& point) {
	static constexpr f32 MARGIN = 2, ALL_ROUND = 359;
	if (m_fLRMaxAbs + 2 * MARGIN - m_fLRMinAbs > ALL_ROUND) {
		return true;
	}
	const f32 yaw = VectorYaw(point - GetAttackOrigin()) - m_fAimYawOffset;
	return IsAngleBetween(yaw, m_fLRMinAbs - MARGIN, m_fLRMaxAbs + MARGIN);
}

bool CTechnics::IsAimPitchInLimits(const QVec3& point) {
	static constexpr f32 MARGIN = 20, ALL_ROUND = 359;
	if (m_fUDMaxAbs + 2 * MARGIN - m_fUDMinAbs > ALL_ROUND) {
		return true;
	}
	const f32 pitch = VectorPitch(point - GetAttackOrigin());
	return IsAngleBetween(pitch, m_fUDMinAbs - MARGIN, m_fUDMaxAbs + MARGIN);
}

f32 CTechnics::GetPitchFactor(const QVec3& point) {
	static constexpr f32 STEEP = 45, STEEPEST = 44;
	const f32 pitch = std::fabs(VectorPitch(point - GetAttackOrigin()));
	return 1 - (pitch >= STEEP ? STEEPEST : pitch) / STEEP;
}

// --- For developers

void CTechnics::DebugDraw() {
	static constexpr u32 WHITE = 0xFFFFFFFF, RED = 0xFFFF0000, GREEN = 0xFF00FF80;
	static constexpr f32 BEFORE_ENEMY = 1000, AIM_LENGTH = 2000, SPOT = 200;
	CMonster::DebugDraw();
	if (!gm->pRender) {
		return;
	}
	if (game_debugentities) {
		if (const CEntity* enemy = AIR_GetEnemyPtr()) {
			const QVec3 eye = GetEyePosition();
			gm->pRender->DrawLine(&eye, &enemy->origin, WHITE);
			DrawLevelText(enemy->origin + Normalized(eye - enemy->origin) * BEFORE_ENEMY, "%d", m_uEnemyVis);
		}
		const QVec3 start = GetAttackOrigin(), end = start + m_vFireDir * AIM_LENGTH;
		gm->pRender->DrawLine(&start, &end, WHITE);
		gm->pRender->DrawSphere(&m_vLookPoint, SPOT, WHITE);
		gm->pRender->DrawSphere(&start, SPOT, RED);
	}
	if (game_drawdynamiccollision) {
		DrawBoxEdges(*GetLocalBox(), PhysicMakeFrame(origin, angles), GREEN);
		gm->pRender->DrawSphere(&origin, 50, WHITE);
	}
}
