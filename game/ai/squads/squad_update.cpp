// A squad's frame: wishes for other monster types, sleep, the picture of the fight, signals, a decision when something asks for
// one, and an enemy for each friend.
#include <algorithm>
#include <utility>

#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/behavior_results.h"
#include "game/ai/squads/master_pool.h"
#include "game/ai/squads/tai_master.h"
#include "game/ai/tai_debugger.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"

// --- Whose turn it is to think

// Searching ways to enemies is expensive, and when enemies are first seen all squads need them at once. After this many
// searches in a frame, the remaining squads wait for the next frames. No squad gets a second turn before all have had one.
static constexpr i32 MOST_SEARCHES = 32;
static i32 g_nSearches;    // number in this frame
static i32 g_nFirstInTurn; // squads before this place in the pool have had their turn

void CountSquadSearch() {
	g_nSearches++;
}

static bool TakeTurn(i32 place) {
	if (place >= g_nFirstInTurn && g_nSearches < MOST_SEARCHES) {
		return true;
	}
	if (place >= g_nFirstInTurn && g_MasterPool.m_nFirstWaiting == -1) {
		g_MasterPool.m_nFirstWaiting = place;
	}
	return false;
}

void UpdateAllMasters() {
	g_nSearches = 0;
	g_nFirstInTurn = std::max(std::exchange(g_MasterPool.m_nFirstWaiting, -1), 0);
	g_MasterPool.ForEach([](CTAIMaster& master) {
		if (master.m_Friends.GetCount() > 0) {
			if (g_pTAIDebugger && g_pTAIDebugger->m_nSelectedMaster == master.m_nId) {
				g_pTAIDebugger->ShowMaster(master);
			}
			master.Update();
		} else {
			g_MasterPool.FreeMaster(&master);
		}
	});
}

// --- A squad's frame

void CTAIMaster::Update() {
	if (m_dwMasterFlags & MSF_FRIENDTYPE) {
		GrantFriendTypes();
	}
	if (m_dwMasterFlags & MSF_CHANGETYPE) {
		TakeRequestedType();
	}
	if ((m_dwMasterFlags & MSF_SUSPENDED) || m_nActiveIndex == -1 || TrySleep()) {
		return;
	}
	const u32 outer = m_dwMasterFlags & MSF_UPDATING;
	m_dwMasterFlags |= MSF_UPDATING;
	UpdateAwake();
	m_dwMasterFlags = (m_dwMasterFlags & ~MSF_UPDATING) | outer;
}

// One among others leaves them for a squad of his own; one alone takes his squad along.
void CTAIMaster::GrantFriendTypes() {
	m_dwMasterFlags &= ~MSF_FRIENDTYPE;
	for (i32 slot : m_Friends) {
		CActor& actor = *m_Friends[slot].m_pActor;
		const i32 type = std::exchange(m_Friends[slot].m_nRequestedType, -1);
		if (type == -1) {
			continue;
		}
		if (m_Friends.GetCount() > 1) {
			actor.m_nMonsterType = type;
			ForgetActor(&actor);
			if (!(actor.m_dwState & ESB_DYING)) {
				actor.CreateMaster(this);
			}
		} else if (type != actor.m_nMonsterType) {
			m_nRequestedType = type;
			m_dwMasterFlags |= MSF_CHANGETYPE;
		}
	}
}

bool CTAIMaster::TrySleep() {
	const u32 wishes = m_dwMasterFlags & (MSF_SLEEPOK | MSF_SLEEPFORCED);
	m_dwMasterFlags &= ~wishes;
	const bool maySleep = !m_pTemplate || (m_pTemplate->flags & TAITemplate::MaySleep) || (wishes & MSF_SLEEPFORCED);
	if (!wishes || !maySleep) {
		return false;
	}
	for (i32 slot : m_Friends) {
		m_Friends[slot].m_pActor->AIC_Sleep();
	}
	g_pAIManager->UnregisterMaster(this);
	return true;
}

void CTAIMaster::UpdateAwake() {
	static constexpr f32 MORALE_PERIOD = 3, CHOICE_PERIOD = 2;
	if (g_bAIPaused) {
		return;
	}
	g_pAIManager->m_nMasterWork += m_Enemies.GetCount();
	if (m_pTemplate && g_fAITime > m_fMoraleTime) {
		ChangeMorale(m_pTemplate->moraleChange, MORALE_PERIOD);
	}
	if ((m_dwMasterFlags & MSF_REFRESHSTATS) || g_fAITime > m_fStatsTime) {
		RefreshStats();
	}
	if (m_dwMasterFlags & (MSF_SLEEPOK | MSF_SLEEPFORCED)) {
		return;
	}
	// Scripts alone command the squads of the last type.
	const bool isScripted = GetMonsterType() == g_pAIManager->m_Brain.GetScriptedType();
	if (!isScripted) {
		SignalTimesOver();
		ApplyAllSignalOps();
	}
	if (!TakeTurn(m_nPoolIndex)) {
		return;
	}
	if (!isScripted && (m_dwMasterFlags & MSF_DECIDE)) {
		Decide();
	}
	if ((m_dwMasterFlags & MSF_CHOOSEENEMIES) || g_fAITime > m_fEnemyChoiceTime) {
		ChooseEnemies();
		m_dwMasterFlags &= ~MSF_CHOOSEENEMIES;
		m_fEnemyChoiceTime = g_fAITime + CHOICE_PERIOD + RandomShare();
	}
}

// The random share of the period makes squads that began in one frame drift apart.
void CTAIMaster::RefreshStats() {
	static constexpr f32 PERIOD = 0.1f;
	UpdateEnemyStats();
	UpdateFriendStats();
	m_fStatsTime = g_fAITime + PERIOD + PERIOD * RandomShare();
	m_dwMasterFlags &= ~MSF_REFRESHSTATS;
	for (i32 slot : m_Alarms) {
		if (m_Alarms[slot].m_fEndTime < g_fAITime) {
			m_Alarms.Release(slot);
		}
	}
}

void CTAIMaster::SignalTimesOver() {
	if (g_fAITime > m_fStepEndTime) {
		SignalAllRoles(ebrStateTimeout);
		// Without a template, friends may have no role that could be signalled.
		m_dwMasterFlags |= m_pTemplate ? 0u : u32(MSF_DECIDE);
		return;
	}
	for (i32 slot : m_Friends) {
		if (m_Friends[slot].m_fVariantTime < g_fAITime) {
			SignalRole(slot, ebrStateTimeout);
		}
	}
}

// --- Whom to fight

f32 CTAIMaster::RateEnemy(const CTAIFriend& member) {
	const bool hasRole = m_pTemplate && m_pTemplate->roles.Has(member.m_nRole);
	return hasRole ? m_pTemplate->roles[member.m_nRole].enemyPreference.GetValue(*this) : RateEnemyDefault();
}

// Who has died out of sight is still remembered, but whoever lives comes first.
void CTAIMaster::ChooseEnemies() {
	static constexpr f32 GONE = -0.5f;
	for (i32 slot : m_Friends) {
		i32 best = -1;
		f32 bestValue = -1;
		m_nCurrentFriend = slot;
		for (i32 enemy : m_Enemies) {
			if (m_nForcedTarget != EntityUid::None && m_Enemies[enemy].m_Entity.uid == m_nForcedTarget) {
				best = enemy;
				break;
			}
			m_nCurrentEnemy = enemy;
			const f32 value = m_Enemies[enemy].GetCreature() ? RateEnemy(m_Friends[slot]) : GONE;
			if (value > bestValue) {
				best = enemy;
				bestValue = value;
			}
		}
		m_nCurrentFriend = m_nCurrentEnemy = -1;
		if (best != -1) {
			m_Friends[slot].m_pActor->SetEnemy(&m_Enemies[best], best);
		}
	}
}
