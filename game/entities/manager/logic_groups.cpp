#include "engine/game_import.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

void CEntityManager::ResetLogicGroups() {
	for (i32 i = 0; i < MAX_ENTITIES; i++) {
		m_LogicGroups.members[i].next = i + 1 < MAX_ENTITIES ? i + 1 : -1;
	}
	m_LogicGroups.freeHead = 0;
	m_LogicGroups.groupCount = 0;
}

i32 CEntityManager::FindLogicGroup(i32 magic) {
	for (i32 i = 0; i < m_LogicGroups.groupCount; i++) {
		if (m_LogicGroups.groups[i].magic == magic) {
			return i;
		}
	}
	return -1;
}

void CEntityManager::SetLogicGroupMember(i32 magic, i32 entity) {
	TLogicGroups& all = m_LogicGroups;
	if (all.freeHead == -1) {
		gm->Error(2, "Out of logic group members or groups were not initialized");
		return;
	}
	i32 group = FindLogicGroup(magic);
	if (group == -1) {
		if (all.groupCount == i32(std::size(all.groups))) {
			gm->Error(2, "Out of logical rooms (%d used)", all.groupCount);
			return;
		}
		group = all.groupCount++;
		all.groups[group] = {magic, -1};
	}
	const i32 taken = all.freeHead;
	TLogicGroupMember& member = all.members[taken];
	all.freeHead = member.next;
	member = {entity, all.groups[group].firstMember};
	all.groups[group].firstMember = taken;
}

i32 CEntityManager::IsGroupAlive(i32 magic) {
	const i32 group = FindLogicGroup(magic);
	if (group == -1) {
		gm->Printf("Group (magic = %d) does not exist. Can't check alive members", magic);
		return 0;
	}
	i32 alive = 0;
	for (i32 i = m_LogicGroups.groups[group].firstMember; i != -1; i = m_LogicGroups.members[i].next) {
		CEntity* entity = GetEntityAt(m_LogicGroups.members[i].entity);
		alive += entity && !entity->IsDying();
	}
	return alive;
}

void CEntityManager::ForgetLogicGroupMember(i32 entity) {
	for (i32 group = 0; group < m_LogicGroups.groupCount; group++) {
		for (i32 i = m_LogicGroups.groups[group].firstMember; i != -1; i = m_LogicGroups.members[i].next) {
			if (m_LogicGroups.members[i].entity == entity) {
				m_LogicGroups.members[i].entity = NO_ENTITY;
			}
		}
	}
}
