// The AI frame, which comes before the entities: the clock, the marks at nodes, and every squad. Then one actor looks
// around, and one squad looks for others. The rest is done by the actors in their own updates.
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/ai_defence.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/squads/tai_master.h"
#include "game/ai/tai_debugger.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/creatures/monster.h"
#include "game/editors/navigation/node_editor.h"
#include "game/entities/manager/entity_manager.h"

void CAIManager::Update() {
	UpdateAITimer();
	if (g_pNodeEditor) {
		g_pNodeEditor->AnalyzeStep();
	}
	// Without a navigation graph the AI has nothing to do.
	if (!g_pGroundNodes || !g_pGroundNodes->loaded) {
		return;
	}
	g_pGroundNodes->ExpireOccupation();
	if (ai_disable) {
		return;
	}
	m_nMasterWork = 0;
	UpdateAllMasters();
	if (!g_bAIPaused) {
		ScanMonsters();
		UpdateNextMasterGroup();
	}
	if (g_pTAIDebugger) {
		g_pTAIDebugger->Update();
	}
	BeginAIDefenceFrame();
	UpdateRelaxMusic();
}

// --- Perception

void CAIManager::LookAround(CMonster& monster) {
	if (monster.m_dwType == ET_PLAYER) {
		return;
	}
	for (i32 slot : m_Monsters) {
		CMonster& other = *m_Monsters[slot];
		if (&other == &monster) {
			continue;
		}
		monster.ComeOutOf(other);
		if (!(other.m_dwMonsterFlags & MNF_SPY) && IsEnemyParty(i32(monster.m_nParty), i32(other.m_nParty)) &&
		    Distance(monster.origin, other.origin) <= monster.m_fVisibilityDistance1) {
			monster.DetectEnemy(&other);
		}
	}
	if (monster.m_dwType == ET_ACTOR) {
		for (i32 slot : m_Projectiles) {
			monster.NoticeProjectile(m_Projectiles[slot]);
		}
	}
}

// A dead creature belongs to the ragdoll that has taken its place in the entity table; the others see to their own end.
static bool IsCorpseOver(CMonster& monster) {
	const CEntity* inTable = g_pEM->GetEntityAt(monster.dwNumber);
	return inTable && inTable != &monster && g_fAITime > monster.GetCorpseTimer();
}

// Goes on in the list up to the next living actor. Vehicles on the way look around, too.
void CAIManager::ScanMonsters() {
	const i32 start = m_nMonsterCursor == -1 ? m_Monsters.GetFirst() : m_nMonsterCursor;
	m_nMonsterCursor = start;
	for (i32 left = m_Monsters.GetCount(); left > 0 && m_nMonsterCursor != -1; left--) {
		const i32 slot = m_nMonsterCursor;
		CMonster* monster = m_Monsters[slot];
		if (!monster->IsDying()) {
			const bool isActor = monster->m_dwType == ET_ACTOR;
			LookAround(*monster);
			m_nMonsterCursor = m_Monsters.GetNext(slot);
			if (isActor) {
				return;
			}
		} else if (IsCorpseOver(*monster)) {
			monster->DetachFromRagdoll();
			UnregisterMonster(monster); // moves the cursor on
			delete monster;
			if (slot == start && m_nMonsterCursor == -1) {
				return;
			}
		} else {
			m_nMonsterCursor = m_Monsters.GetNext(slot);
		}
		if (m_nMonsterCursor == -1) {
			m_nMonsterCursor = m_Monsters.GetFirst();
		}
	}
}

// --- Squads among each other

void CAIManager::UpdateNextMasterGroup() {
	for (i32 left = m_Masters.GetCount(); left > 0; left--) {
		const i32 slot = m_nMasterCursor == -1 ? m_Masters.GetFirst() : m_nMasterCursor;
		m_nMasterCursor = slot;
		const bool hasFriends = m_Masters[slot]->m_Friends.GetCount() > 0;
		if (hasFriends) {
			UpdateMasterGroup(*m_Masters[slot]);
		}
		m_nMasterCursor = m_Masters.GetNext(slot);
		if (hasFriends) {
			return;
		}
	}
}

// --- Music

void CAIManager::UpdateRelaxMusic() {
	static constexpr f32 NEVER_AGAIN = 1e9f;
	if (m_bRelaxMusic && g_fAITime > m_fRelaxMusicTime) {
		m_fRelaxMusicTime = g_fAITime + NEVER_AGAIN;
		g_pEM->SetTrackOnClient(m_RelaxMusicName.text, true);
	}
}
