// What a squad knows of its enemies.
#include "game/ai/squads/tai_master.h"

i32 CTAIMaster::FindEnemyByUID(EntityUid uid) const {
	for (i32 slot : m_Enemies) {
		if (m_Enemies[slot].m_Entity.uid == uid) {
			return slot;
		}
	}
	return -1;
}

i32 CTAIMaster::AddEnemy(i32 friendSlot, CMonster* enemy, i32 value) { return -1; }
i32 CTAIMaster::AddEnemyIndirect(i32 friendSlot, CMonster* enemy, i32 value) { return -1; }
void CTAIMaster::UpdateEnemy(i32 friendSlot, i32 enemySlot, i32 value) {}
void CTAIMaster::SetEnemyState(i32 friendSlot, i32 enemySlot, i32 state, f32 time) {}
void CTAIMaster::MarkAttacker(i32 friendSlot, CEntity* attacker) {}
void CTAIMaster::InvalidateEnemy(EntityUid uid) {}
void CTAIMaster::DeleteEnemy(i32 slot) {}
void CTAIMaster::OnMonsterUnregistered(CMonster* monster) {}
void CTAIMaster::OnEnemiesChanged() {}
void CTAIMaster::ShareEnemies(const CTAIMaster& source) {}
