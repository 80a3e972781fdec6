// The shouts of an actor to its friends, if any of them can hear it.
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/core/parties.h"
#include "game/effects/monster_sounds.h"

// Looked for every three seconds.
bool CActor::IsFriendNear() {
	static constexpr f32 PERIOD = 3, EARSHOT = 20000;
	if (m_fFriendNearCheckTime <= g_fAITime && g_pAIManager) {
		m_fFriendNearCheckTime = g_fAITime + PERIOD;
		m_dwActorState &= ~AISS_FRIENDNEAR;
		for (i32 slot : g_pAIManager->m_Monsters) {
			const CMonster* other = g_pAIManager->m_Monsters[slot];
			if (other != this && IsFriendParty(i32(m_nParty), i32(other->m_nParty)) && Distance(other->origin, origin) < EARSHOT) {
				m_dwActorState |= AISS_FRIENDNEAR;
				break;
			}
		}
	}
	return m_dwActorState & AISS_FRIENDNEAR;
}

// The conditions for each cry, and the minimum time since the last one.
static constexpr struct {
	i32 type;
	bool needsFriend, needsEnemy;
	f32 pause;
} CRIES[] = {
	{MST_URA, true, true, 0},
	{MST_SEE_GRENADE, true, false, 0},
	{MST_THROW_GRENADE, false, true, 0},
	{MST_SEE_ENEMY, true, false, 5},
	{MST_ENEMY_LOST, false, false, 7},
	{MST_ENEMY_WAS_DIE, false, false, 4},
	{MST_HOLD_POSITION, true, false, 0},
	{MST_MELEE, false, true, 0},
	{MST_GO, true, true, 0},
};

void CActor::PlayAICry(i32 type, i32 index) {
	if (g_fAITime < m_fCryMuteTime) {
		return;
	}
	for (const auto& cry : CRIES) {
		if (cry.type != type) {
			continue;
		}
		if ((cry.needsFriend && !IsFriendNear()) || (cry.needsEnemy && !HasEnemy())) {
			return;
		}
		if (cry.pause > 0) {
			if (g_fAITime <= m_fLastCryTime + cry.pause) {
				return;
			}
			m_fLastCryTime = g_fAITime;
		}
	}
	PlayBodySound(type, 0);
}
