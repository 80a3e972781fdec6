// How actors find new enemies.
//
// In each frame the AI tells one actor who might be in sight. When the actor sees somebody for the first time, it sets a
// time at which it will react. If he is still in sight then, he becomes an enemy, and the actor's friends are told at once.
#include <algorithm>

#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_cvars.h"
#include "game/core/random.h"
#include "game/entities/manager/entity_manager.h"

TDetectedEnemy* CActor::FindDetected(i32 entity, bool orFree) {
	TDetectedEnemy* free = nullptr;
	for (TDetectedEnemy& record : m_EnemyDetector) {
		if (record.nEntity == entity) {
			return &record;
		}
		if (!free && record.nEntity == NO_ENTITY) {
			free = &record;
		}
	}
	return orFree ? free : nullptr;
}

void CActor::DetectEnemy(CMonster* other) {
	if (!m_pMaster || !(m_dwActorSettings & AIAP_ENEMYDETECTOR)) {
		std::fill(std::begin(m_EnemyDetector), std::end(m_EnemyDetector), TDetectedEnemy());
		return;
	}
	if (other->m_nUID == m_nEnemyUID) {
		return; // he is watched already
	}
	TDetectedEnemy* record = FindDetected(other->dwNumber, false);
	const bool isIgnored = other->IsScriptDriven() || (ai_hidedbgent && other == GetDebugEntity());
	const i32 visibility = isIgnored ? 0 : AIT_EvalVisibility(other);
	if (visibility < 1 || visibility < GetVisibilityThreshold()) {
		if (record) {
			*record = {};
		}
		return;
	}
	TellFriends(*other, visibility);
	const bool isScripted = IsScriptedType();
	if (!record) {
		if (TDetectedEnemy* free = FindDetected(NO_ENTITY, false)) {
			*free = {GetDetectionTime(), other->dwNumber};
			return;
		}
		if (!isScripted) {
			return;
		}
	} else if (isScripted) {
		record->fTime = 0;
	} else if (record->fTime >= g_fAITime) {
		return;
	}
	TakeForEnemy(*other, visibility);
}

// An alarmed or fighting actor reacts faster.
f32 CActor::GetDetectionTime() {
	static constexpr f32 CALM = 0.9f, ALERT = 0.5f, SPREAD = 0.25f;
	const bool isCalm = !AIR_HasAlarm() && !AIR_GetEnemyPtr();
	return g_fAITime + (isCalm ? CALM : ALERT) * RandomAround(m_fReactionTime, SPREAD);
}

void CActor::TakeForEnemy(CMonster& enemy, i32 visibility) {
	m_pMaster->AddEnemy(m_nMasterSlot, &enemy, visibility);
	m_dwActorState |= AISS_ENEMYDETECTED;
	if (enemy.m_dwType == ET_PLAYER) {
		g_pAIManager->SetRelaxMusic(false, nullptr, 0);
	}
}

// --- Among friends

void CActor::TellFriends(const CMonster& enemy, i32 visibility) {
	if (EventPtr event = NewEvent(ET_EnemyDetected)) {
		event->args.AddInt(dwNumber);
		event->args.AddInt(enemy.dwNumber);
		event->args.AddInt(visibility);
		g_pAIManager->BroadcastEventToFriends(std::move(event), ET_ACTOR, *this);
	}
}

// Only friends in the same room, or near enough, can hear the call.
bool CActor::IsInCallDistance(const CEntity& reporter, const CEntity& enemy) const {
	static constexpr f32 CALL_DISTANCE = 7000;
	return reporter.room == room || Distance(reporter.origin, origin) <= CALL_DISTANCE || Distance(enemy.origin, origin) <= CALL_DISTANCE;
}

// An actor reports an enemy in every frame in which he sees him. A squad that sees the enemy itself needs no report, and a
// squad whose list of enemies is full ignores reports of new ones. One report of each enemy is enough in a frame, and one
// report of a stranger; the next stranger is reported in the next frame.
bool CActor::WouldIgnoreReport(const CVarsContainer& args) {
	const CEntity* reporter = g_pEM->GetEntityAt(args.GetInt(0));
	CEntity* target = g_pEM->GetEntityAt(args.GetInt(1));
	const CMonster* enemy = target ? target->GetMonster() : nullptr;
	if (!m_pMaster || !reporter || !enemy || !IsInCallDistance(*reporter, *enemy)) {
		return true;
	}
	i32 slot = m_pMaster->FindEnemyByUID(enemy->m_nUID);
	if (slot == -1) {
		if (!m_pMaster->MakeRoomForEnemy()) {
			return true;
		}
		slot = MAX_SQUAD_ENEMIES;
	} else if (m_pMaster->m_Enemies[slot].m_nState == AES_TRUE && !m_pMaster->m_Enemies[slot].m_bIndirect) {
		return true;
	}
	if (m_nReportFrame != g_nAIFrame) {
		m_nReportFrame = g_nAIFrame;
		m_dwReportedEnemies = 0;
	}
	const u32 bit = 1u << slot;
	const bool isKnown = m_dwReportedEnemies & bit;
	m_dwReportedEnemies |= bit;
	return isKnown;
}
