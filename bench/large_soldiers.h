// Soldiers for the large level, and covers along its ways.
#pragma once

#include <string>
#include <vector>

#include "bench/large_level.h"
#include "game/ai/actor/actor.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/entities/manager/entity_manager.h"

namespace large_level {

// The lines of the level file for a soldier. There is one in each room, row by row.
inline std::string MakeSoldier(i32 number, i32 side, const char* party) {
	const i32 x = number % side * ROOM + 4375, z = number / side * ROOM + 3000;
	return "object soldier" + std::to_string(number) + " " + std::to_string(number + 7) + "\nat " + std::to_string(x) + " 20 " +
	       std::to_string(z) + "\nproperties\nentity_type monster\nmodel 'models/mifs/characters/soldier.mif'\ninitserver\n{\nside " +
	       party + "\nmonstertype soldier\n}\nend\n";
}

// Wakes all soldiers of the running level, and returns them.
inline std::vector<CActor*> WakeSoldiers() {
	std::vector<CActor*> actors;
	for (CEntity* entity : g_pEM->m_Entities) {
		if (entity->m_dwType == ET_ACTOR) {
			actors.push_back(static_cast<CActor*>(entity));
		}
	}
	for (CActor* actor : actors) {
		actor->AIC_WakeUp();
	}
	return actors;
}

// At every fourth node, in all four directions.
inline void AddCovers(CNodeStorage& ground) {
	static constexpr i32 DISTANCE = 4, DIRECTIONS = 4;
	static constexpr QVec3 AROUND[DIRECTIONS] = {{1, 0, 0}, {0, 0, 1}, {-1, 0, 0}, {0, 0, -1}};
	if (!ground.AllocateTactics((ground.nodeCount / DISTANCE + 1) * DIRECTIONS)) {
		return;
	}
	TNavTactic* next = ground.tactics;
	for (i32 i = 0; i < ground.nodeCount; i += DISTANCE) {
		TNavNode& node = ground.nodes[i];
		node.flags |= NNF_COVER;
		node.tactics = next;
		node.tacticCount = DIRECTIONS;
		for (const QVec3& direction : AROUND) {
			next->dir = direction;
			next++->flags = NTF_DUCK_SAFER | NTF_ANGLE_90;
		}
	}
}

} // namespace large_level
