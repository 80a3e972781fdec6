#include "game/ai/behaviours/attack/contact_stay_attack.h"

#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/physics/shadows/physic_shadow.h"
#include "game/weapons/weapon.h"

static constexpr u32 NO_ATTACK = ABF_HOLD_FIRE | ABF_DISABLED;

bool CTAIBContactStayAttack::Begin() {
	m_bNoMove = true;
	m_vEnemyBody = m_vKickPlace = m_pActor->origin;
	m_pActor->m_pAttackBrain->m_nMeleeZoneType = BP_TORSO;
	UpdateAttack(0);
	return CTAIBStayAttack::Begin();
}

bool CTAIBContactStayAttack::Evaluate() {
	m_pActor->StartDelay3();
	return CTAIBStayAttack::Evaluate();
}

void CTAIBContactStayAttack::Stop() {
	CTAIBStayAttack::Stop();
	m_pActor->m_pAttackBrain->m_dwFlags &= ~NO_ATTACK;
}

bool CTAIBContactStayAttack::CheckSubBehaviors() {
	return StartByRules(
		*this,
		{{behavior_deathshock}, {behavior_climb, ClimbLine}, {behavior_shellshock}, {behavior_fleefromprojectile}, {behavior_firing}});
}

bool CTAIBContactStayAttack::SuppressAutoReload() {
	static constexpr f32 NEAR = 4000;
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	return m_pActor->m_EnemyMemory.m_nEnemyMemoryState != EMS_NONE &&
	       (!weapon || weapon->GetWeaponType() == EWT_MELEE || m_pActor->AIR_DistToEnemy() < NEAR);
}

void CTAIBContactStayAttack::SetMoveType(i32 type) {
	m_pActor->AIC_MoveType(EMT_MOVE_RERUN);
}

// --- A frame

void CTAIBContactStayAttack::Face(const QVec3& point) {
	TurnTo(point);
	m_pActor->AIC_SetAimPitch(0);
}

void CTAIBContactStayAttack::ProcessStay() {
	if (LeaveBadPlace()) {
		return;
	}
	m_pActor->AIC_StandUp();
	m_pActor->AIC_StopMove();
	if (g_fAITime > m_flNextAction) {
		m_nState = CHOOSE;
	}
	UpdateMovement();
	u32& requests = m_pActor->m_pAttackBrain->m_dwFlags;
	CEntity* enemy = KnowsEnemyPlace() && IsEnemyLow() ? m_pActor->AIR_GetEnemyPtr() : nullptr;
	if (!enemy) {
		FaceEnemyOrLookPoint();
		requests &= ~NO_ATTACK;
		StopPointApproach();
	} else if (FindMeleePosition(*enemy)) {
		Face(m_vEnemyBody);
		requests &= ~NO_ATTACK;
		GoToKick();
	} else {
		QVec3 head;
		enemy->GetOrigin(head, BP_HEAD);
		Face(head);
		requests |= ABF_HOLD_FIRE;
	}
}

// He doesn't strike on the way.
void CTAIBContactStayAttack::GoToKick() {
	static constexpr f32 THERE = 450;
	if (LevelDistance(m_pActor->origin, m_vKickPlace) <= THERE) {
		if (IsPointApproached()) {
			Halt(); // otherwise he would run on past him
		}
		StopPointApproach();
		return;
	}
	const f32 farDistance = m_flFarDistance, arriveRadius = m_flArriveRadius;
	m_flFarDistance = 400;
	m_flArriveRadius = 300;
	m_pActor->ClearDelay3();
	m_pActor->StartDelay2();
	CPhysicShadow* body = m_pActor->GetMover();
	if (body && body->m_nMoveMode == MSJM_EXACT) {
		SteerToPoint(m_vKickPlace);
		LookStraight();
	}
	if (!ApplyMoveDirection(m_vKickPlace, true) || (body && body->m_nMoveMode == MSJM_XZFIXING)) {
		Face(m_vEnemyBody);
	} else {
		m_pActor->m_pAttackBrain->m_dwFlags |= NO_ATTACK;
	}
	m_flFarDistance = farDistance;
	m_flArriveRadius = arriveRadius;
}

// --- Beside a creature on the ground: first at its centre, then at its chest, then at its head

bool CTAIBContactStayAttack::FindMeleePosition(CEntity& enemy) {
	static constexpr f32 ASIDE = 1200;
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	const bool isFiring = weapon && weapon->IsFiring();
	const QVec3& here = m_pActor->origin;
	for (i32 attempt = 0; attempt < 3; attempt++) {
		const i32 zone = attempt < 2 ? BP_TORSO : BP_HEAD;
		QVec3 body, other;
		enemy.GetOrigin(body, zone);
		enemy.GetOrigin(other, zone == BP_TORSO ? BP_HEAD : BP_TORSO);
		m_vEnemyBody = attempt == 0 ? (body + other) * 0.5f : body;
		const QVec3 along = other - m_vEnemyBody;
		const QVec3 side = Normalized({-along.z, 0, along.x}) * ASIDE;
		const QVec3 places[] = {m_vEnemyBody + side, m_vEnemyBody - side};
		const bool isFirstNearer = LevelDistance(here, places[0]) <= LevelDistance(here, places[1]);
		const bool isFree[] = {(!isFiring || isFirstNearer) && IsKickPositionFree(places[0]),
		                       (!isFiring || !isFirstNearer) && IsKickPositionFree(places[1])};
		if (isFree[0] || isFree[1]) {
			const bool isFirst = isFree[0] && (!isFree[1] || Distance(here, places[0]) <= Distance(here, places[1]));
			m_vKickPlace = places[isFirst ? 0 : 1];
			brain.m_nMeleeZoneType = u32(zone);
			return true;
		}
	}
	brain.m_nMeleeZoneType = BP_UNDEFINED;
	return false;
}

bool CTAIBContactStayAttack::IsKickPositionFree(const QVec3& place) {
	static constexpr u32 IN_THE_WAY = ET_AIVISABLE | ET_DESTRUCTIBLE;
	static constexpr f32 ROOM = 200, MOST_OF_THE_WAY = 0.9f;
	CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	const CMonster* fighters[] = {m_pActor, enemy ? enemy->GetMonster() : nullptr};
	return !(g_pAIManager && g_pAIManager->FindMonsterNear(fighters, 2, place, ROOM)) &&
	       CanWalkStraight(place, IN_THE_WAY, MOST_OF_THE_WAY);
}

// --- Debugging and saving

void CTAIBContactStayAttack::DebugDraw(bool drawPath) {
	static constexpr u32 WHITE = 0xFFFFFFFF, RED = 0xFFFF0000;
	CTAIBStayAttack::DebugDraw(drawPath);
	if (gm->pRender) {
		gm->pRender->DrawSphere(&m_vEnemyBody, 300, RED);
		gm->pRender->DrawSphere(&m_vKickPlace, 300, WHITE);
		gm->pRender->DrawSphere(&m_vKickPlace, 270, WHITE);
	}
}

void CTAIBContactStayAttack::Archive(CMedia& media) {
	CTAIBStayAttack::Archive(media);
	media.Archive(m_vEnemyBody);
	media.Archive(m_vKickPlace);
}
