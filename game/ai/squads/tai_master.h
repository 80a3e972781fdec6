// The brain of a squad.
#pragma once

#include "game/ai/brain/params/tai_params.h"
#include "game/ai/navigation/graph/node_records.h"

inline constexpr i32 MAX_SQUAD_FRIENDS = 6;
inline constexpr i32 MAX_SQUAD_ENEMIES = 8;

class CTAIMaster {
public:
	// How many of the squad's other members stand at the node or head for it.
	i32 CountFriendsNearNode(i32 friendSlot, const TNavNode& node) const;

	// --- Cover; -1 without a tactic ---
	// The tactic that covers best against the enemies that the squad knows. The score goes from 0 to 100.
	i32 FindNodeTactic(const TNavNode& node, i32* score, u32 tacticMask) const;
	static i32 FindNodeTacticToward(const TNavNode& node, u32 tacticMask, const QVec3& point);

	// How many of the squad's paths still pass each node of the ground graph.
	u8 m_NodeUse[MAX_NODES + 1] = {};
	i32 m_nPoolIndex = -1;
	f32 m_fMorale = 100; // -100 to 100

	// --- Kept values of the facts that decisions read ---
	i32 m_nCurrentFriend = -1; // whom facts about a friend, or an enemy, are about now; -1 nobody
	i32 m_nCurrentEnemy = -1;
	TAIParamBlockRef m_GlobalParamBlock;
	TAIParamBlockRef m_RoleParamBlocks[MAX_SQUAD_FRIENDS];
	TAIParamBlockRef m_EnemyParamBlocks[MAX_SQUAD_ENEMIES];
};

// The master with that number in the pool, while it is in use.
CTAIMaster* GetPooledMaster(i32 index);

// For the loading of a brain: all squads let go of the values that they keep, and take places for new ones.
void ReleaseMasterHandles();
void RebindMasters();
