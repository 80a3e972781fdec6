// What a creature does when an event or a line of its settings reaches it.
#include "game/creatures/monster.h"

bool CMonster::ProcessEvent(CEvent* event, bool keep) {
	return CEntity::ProcessEvent(event, keep);
}

void CMonster::ClearAllQueues() {}
void CMonster::OnCustomEvent(CEvent* event) {}
void CMonster::UnregisterFromAI() {}
void CMonster::UpdateLocalTimers() {}
