#include "game/ai/squads/tai_master.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/squads/master_pool.h"
#include "game/ai/tai_debugger.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"

CTAIMaster::CTAIMaster() {
	static constexpr u8 SIDEWAYS = 50;
	std::fill_n(&m_PairDir[0][0], MAX_SQUAD_FRIENDS * MAX_SQUAD_ENEMIES, SIDEWAYS);
	std::fill_n(m_nRoleFriend, MAX_SQUAD_FRIENDS, -1);
	// Further members get their blocks when they come.
	for (i32 slot = 0; slot < std::min(ai_inittaifriends.Int(), MAX_SQUAD_FRIENDS); slot++) {
		m_RoleParamBlocks[slot] = g_MasterPool.m_FriendBlocks.Alloc();
	}
	for (i32 slot = 0; slot < std::min(ai_inittaienemys.Int(), MAX_SQUAD_ENEMIES); slot++) {
		m_EnemyParamBlocks[slot] = g_MasterPool.m_EnemyBlocks.Alloc();
	}
	m_GlobalParamBlock = g_MasterPool.m_GlobalBlocks.Alloc();
	BindAllParamHandles();
}

CTAIMaster::~CTAIMaster() {
	for (i32 slot : m_Friends) {
		m_Friends[slot].m_pActor->DisconnectMaster();
	}
	if (g_pTAIDebugger && g_pTAIDebugger->m_nSelectedMaster == m_nId) {
		g_pTAIDebugger->m_nSelectedMaster = 0;
	}
	if (m_nActiveIndex != -1 && g_pAIManager) { // at the end of a level the list has been deleted already
		g_pAIManager->UnregisterMaster(this);
	}
	g_MasterPool.m_GlobalBlocks.Free(m_GlobalParamBlock);
	for (TAIParamBlockRef& block : m_RoleParamBlocks) {
		g_MasterPool.m_FriendBlocks.Free(block);
	}
	for (TAIParamBlockRef& block : m_EnemyParamBlocks) {
		g_MasterPool.m_EnemyBlocks.Free(block);
	}
}

// --- Monster type

void CTAIMaster::TakeRequestedType() {
	m_dwMasterFlags &= ~MSF_CHANGETYPE;
	if (!g_pAIManager || !g_pAIManager->m_Brain.m_MonsterTypes.Has(m_nRequestedType) || m_nRequestedType == GetMonsterType()) {
		return;
	}
	const TAIMonsterType& type = g_pAIManager->m_Brain.m_MonsterTypes[m_nRequestedType];
	DropTemplate();
	for (i32 slot : m_Friends) {
		m_Friends[slot].m_pActor->m_nMonsterType = m_nRequestedType;
	}
	std::snprintf(m_szTypeName, sizeof(m_szTypeName), "%s", type.name.Text());
	m_fMemoryTime = type.memoryTime;
	std::fill(std::begin(m_Candidates), std::end(m_Candidates), TTemplateCandidateState());
	m_dwMasterFlags |= MSF_DECIDE;
}

// --- Squads among each other

void CTAIMaster::SetParentMaster(const CTAIMaster* parent) {
	const bool isAlive = parent && parent->m_Friends.GetCount() > 0;
	m_nParentActive = isAlive ? parent->m_nActiveIndex : -1;
	m_nParentPoolIndex = isAlive ? parent->m_nPoolIndex : -1;
}

CTAIMaster* CTAIMaster::GetParentMaster() {
	if (m_nParentActive != -1) {
		CTAIMaster* parent = GetPooledMaster(m_nParentPoolIndex);
		if (parent && parent->m_nActiveIndex == m_nParentActive && parent->m_Friends.GetCount() > 0) {
			return parent;
		}
	}
	m_nParentActive = m_nParentPoolIndex = -1;
	return nullptr;
}

void CTAIMaster::ScheduleGroupCheck() {
	static constexpr f32 PERIOD = 3;
	m_fGroupCheckTime = g_fAITime + PERIOD;
}

// --- Decisions

void CTAIMaster::SignalRole(i32 friendSlot, u32 bits) {
	const i32 role = m_Friends[friendSlot].m_nRole;
	if (role != -1) {
		m_dwRoleWords[role] |= bits;
		m_dwMasterFlags |= MSF_DECIDE;
	}
}

void CTAIMaster::SignalAllRoles(u32 bits) {
	for (i32 slot : m_Friends) {
		SignalRole(slot, bits);
	}
}

void CTAIMaster::DropTemplate() {
	m_nTemplate = m_nCondition = -1;
	m_pTemplate = nullptr;
	m_nCandidate = -1;
}

void CTAIMaster::RestartTemplates() {
	m_fEnemyChoiceTime = m_fStatsTime = 0;
	m_dwMasterFlags &= ~MSF_SUSPENDED;
	m_dwMasterFlags |= MSF_DECIDE | MSF_FORGETENEMIES | MSF_RECHOOSE;
	for (TTemplateCandidateState& candidate : m_Candidates) {
		candidate.blockedUntil = candidate.blockedFactor = 0;
	}
}

void CTAIMaster::ChangeMorale(f32 delta, f32 duration) {
	static constexpr f32 LOWEST = -100, HIGHEST = 100;
	static constexpr f32 NEARLY_EQUAL = 0.9f, TOO_WEAK = 0.2f, LEAST_CHANGE = 1;
	m_fMoraleTime = g_fAITime + duration;
	if (delta * m_fMorale < 0) {
		// News against the mood counts for less, and little news for nothing.
		const f32 share = std::fabs(delta) / std::fabs(m_fMorale);
		if (share >= NEARLY_EQUAL) {
			delta *= share;
		} else if (share * share < TOO_WEAK) {
			return;
		} else {
			delta *= share * share;
		}
	} else {
		if (std::fabs(delta) < LEAST_CHANGE) {
			return;
		}
		if (std::fabs(m_fMorale) > std::fabs(delta)) {
			delta = m_fMorale + delta * 0.5f;
		}
	}
	m_fMorale = (m_fMorale + std::clamp(delta, LOWEST, HIGHEST)) * 0.5f;
}
