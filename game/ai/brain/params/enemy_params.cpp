// The squad's current enemy, alone or as its current friend stands to it.
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/brain/params/member_values.h"
#include "game/ai/brain/params/squad_surroundings.h"
#include "game/ai/brain/params/tai_param_handlers.h"
#include "game/core/ai_timer.h"
#include "game/entities/manager/entity_manager.h"

static CTAIEnemy& GetEnemy(CTAIMaster& master) {
	return master.m_Enemies[master.m_nCurrentEnemy];
}

static f32 YesOrNo(bool answer) {
	return answer ? 100 : 0;
}

namespace TAIParams {
// --- What is known of it ---

f32 EnemyHealths(CTAIMaster& master, u32) {
	return f32(GetEnemy(master).m_nHealthEstimate);
}
f32 EnemyWeapon(CTAIMaster& master, u32 type) {
	return YesOrNo(GetEnemy(master).m_nWeaponType == i32(type));
}
f32 EnemyTime(CTAIMaster& master, u32) {
	return g_fAITime - GetEnemy(master).m_fLastSeen;
}
f32 EnemyState(CTAIMaster& master, u32 state) {
	return YesOrNo(GetEnemy(master).m_nState == i32(state));
}
f32 EnemyRoleIsPlayer(CTAIMaster& master, u32) {
	return YesOrNo(g_pEM->GetEntityOfType(GetEnemy(master).m_Entity, ET_PLAYER));
}

// --- How it stands to all friends ---

f32 EnemyAvgDist(CTAIMaster& master, u32) {
	return GetEnemy(master).m_fAvgDist;
}
f32 EnemyMaxDist(CTAIMaster& master, u32) {
	return GetEnemy(master).m_fMaxDist;
}
f32 EnemyMinDist(CTAIMaster& master, u32) {
	return GetEnemy(master).m_fMinDist;
}
f32 EnemyAvgFVis(CTAIMaster& master, u32) {
	return f32(GetEnemy(master).m_nAvgFVis);
}
f32 EnemyMaxFVis(CTAIMaster& master, u32) {
	return f32(GetEnemy(master).m_nMaxFVis);
}
f32 EnemyMinFVis(CTAIMaster& master, u32) {
	return f32(GetEnemy(master).m_nMinFVis);
}
f32 EnemyAvgECover(CTAIMaster& master, u32) {
	return f32(GetEnemy(master).m_nAvgECover);
}
f32 EnemyMaxECover(CTAIMaster& master, u32) {
	return f32(GetEnemy(master).m_nMaxECover);
}
f32 EnemyMinECover(CTAIMaster& master, u32) {
	return f32(GetEnemy(master).m_nMinECover);
}
f32 EnemyAvgDir(CTAIMaster& master, u32) {
	return f32(GetEnemy(master).m_nAvgDir);
}
f32 EnemyMaxDir(CTAIMaster& master, u32) {
	return f32(GetEnemy(master).m_nMaxDir);
}
f32 EnemyMinDir(CTAIMaster& master, u32) {
	return f32(GetEnemy(master).m_nMinDir);
}
f32 EnemyDistToGroupCenter(CTAIMaster& master, u32) {
	return VectorLength(GetEnemyCenter(master).pos - GetEnemy(master).m_vPos);
}
} // namespace TAIParams

static auto EVisOf(CTAIMaster& master) {
	return [&enemy = GetEnemy(master)](i32 slot) { return enemy.m_EVis[slot]; };
}

namespace TAIParams {
f32 EnemyAvgEVis(CTAIMaster& master, u32) {
	return GetAverage(master.m_Friends, EVisOf(master));
}
f32 EnemyMaxEVis(CTAIMaster& master, u32) {
	return GetHighest(master.m_Friends, EVisOf(master));
}
f32 EnemyMinEVis(CTAIMaster& master, u32) {
	return GetLowest(master.m_Friends, EVisOf(master));
}
} // namespace TAIParams

// --- How it stands to the current friend. Without one there is nothing to measure ---

using PairMeasure = f32 (*)(CTAIMaster& master, CTAIFriend& member, CTAIEnemy& enemy);

static f32 Measure(CTAIMaster& master, PairMeasure measure) {
	return master.m_nCurrentFriend < 0 ? 0 : measure(master, master.m_Friends[master.m_nCurrentFriend], GetEnemy(master));
}

// Uses the way there, which is searched again when the last result is old.
static f32 MeasureReach(CTAIMaster& master, f32 (*measure)(const TEnemyReachment& reach)) {
	if (master.m_nCurrentFriend < 0) {
		return 0;
	}
	CTAIFriend& member = master.m_Friends[master.m_nCurrentFriend];
	member.UpdateReachment(master, master.m_nCurrentEnemy);
	return measure(member.m_Reach[master.m_nCurrentEnemy]);
}

static constexpr u16 REACHES_ENEMY = 0x1, ENDS_AT_ONCE = 0x2;

namespace TAIParams {
f32 EnemyRoleDist(CTAIMaster& master, u32) {
	return Measure(
		master, [](CTAIMaster& squad, CTAIFriend&, CTAIEnemy&) { return squad.m_PairDist[squad.m_nCurrentFriend][squad.m_nCurrentEnemy]; });
}
f32 EnemyRoleDir(CTAIMaster& master, u32) {
	return Measure(master, [](CTAIMaster& squad, CTAIFriend&, CTAIEnemy&) {
		return f32(squad.m_PairDir[squad.m_nCurrentFriend][squad.m_nCurrentEnemy]);
	});
}
f32 EnemyRoleOrientation(CTAIMaster& master, u32) {
	return Measure(master, [](CTAIMaster& squad, CTAIFriend&, CTAIEnemy&) {
		return f32(squad.m_PairOrientation[squad.m_nCurrentFriend][squad.m_nCurrentEnemy]);
	});
}
f32 EnemyRoleFVis(CTAIMaster& master, u32) {
	return Measure(master,
	               [](CTAIMaster& squad, CTAIFriend& member, CTAIEnemy&) { return f32(member.m_FVis[squad.m_nCurrentEnemy].value); });
}
f32 EnemyRoleFCover(CTAIMaster& master, u32) {
	return Measure(master, [](CTAIMaster& squad, CTAIFriend& member, CTAIEnemy&) { return f32(member.m_FCover[squad.m_nCurrentEnemy]); });
}
f32 EnemyRoleEVis(CTAIMaster& master, u32) {
	return Measure(master, [](CTAIMaster& squad, CTAIFriend&, CTAIEnemy& enemy) { return f32(enemy.m_EVis[squad.m_nCurrentFriend]); });
}
f32 EnemyRoleECover(CTAIMaster& master, u32) {
	return Measure(master, [](CTAIMaster& squad, CTAIFriend&, CTAIEnemy& enemy) { return f32(enemy.m_ECover[squad.m_nCurrentFriend]); });
}
f32 EnemyRoleIsCurrent(CTAIMaster& master, u32) {
	return Measure(master, [](CTAIMaster&, CTAIFriend& member, CTAIEnemy& enemy) {
		return YesOrNo(member.m_pActor->m_nEnemyUID == enemy.m_Entity.uid);
	});
}

f32 EnemyRoleReachment(CTAIMaster& master, u32) {
	static constexpr f32 ALL_BUT_THERE = 99;
	return MeasureReach(master, [](const TEnemyReachment& reach) {
		if (!(reach.wFlags & ENDS_AT_ONCE)) {
			return reach.m_flPercent;
		}
		return reach.wFlags & REACHES_ENEMY ? 100 : ALL_BUT_THERE;
	});
}
f32 EnemyRoleBoundReachment(CTAIMaster& master, u32) {
	return MeasureReach(master, [](const TEnemyReachment& reach) { return reach.m_flBoundPercent; });
}
f32 EnemyRolePathNodesCount(CTAIMaster& master, u32) {
	return MeasureReach(master, [](const TEnemyReachment& reach) { return f32(reach.m_shFullCount); });
}
f32 EnemyRoleOnNode(CTAIMaster& master, u32) {
	return MeasureReach(master, [](const TEnemyReachment& reach) { return YesOrNo(reach.wFlags & REACHES_ENEMY); });
}

// For a given friend no value can be stored, so the enemy's own record stores it.
f32 EnemyDistToBase(CTAIMaster& master, u32) {
	return master.m_nCurrentEnemy < 0 ? 0 : GetEnemy(master).GetDistToBase(master);
}
} // namespace TAIParams

// --- The nodes around it, by distance class ---

static const TNodeStats& GetNodes(CTAIMaster& master) {
	return GetEnemyNodes(master, master.m_nCurrentEnemy);
}

namespace TAIParams {
f32 EnemySafers(CTAIMaster& master, u32 band) {
	return GetNodes(master).bands[band].safers;
}
f32 EnemyAttackSafers(CTAIMaster& master, u32 band) {
	return GetNodes(master).bands[band].attackSafers;
}
f32 EnemyCampCount(CTAIMaster& master, u32 band) {
	return GetNodes(master).bands[band].camps;
}
f32 EnemyDoorCount(CTAIMaster& master, u32 band) {
	return GetNodes(master).bands[band].doors;
}
f32 EnemyDuckCount(CTAIMaster& master, u32 band) {
	return GetNodes(master).bands[band].ducks;
}
f32 EnemyFleeCount(CTAIMaster& master, u32 band) {
	return GetNodes(master).bands[band].flees;
}
f32 EnemyRoomRadius(CTAIMaster& master, u32) {
	return GetNodes(master).roomRadius;
}
} // namespace TAIParams
