// The squad's current friend.
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/brain/params/leader_criteria.h"
#include "game/ai/brain/params/member_values.h"
#include "game/ai/brain/params/squad_surroundings.h"
#include "game/ai/brain/params/tai_param_handlers.h"
#include "game/core/ai_timer.h"
#include "game/core/way_distance.h"

static CTAIFriend& GetFriend(CTAIMaster& master) {
	return master.m_Friends[master.m_nCurrentFriend];
}

static CActor& GetActor(CTAIMaster& master) {
	return *GetFriend(master).m_pActor;
}

static f32 YesOrNo(bool answer) {
	return answer ? 100 : 0;
}

namespace TAIParams {
// --- How it is ---

f32 RoleHealth(CTAIMaster& master, u32) {
	return GetHealthPercent(GetActor(master));
}
f32 RoleArmour(CTAIMaster& master, u32) {
	return 100;
} // whatever it wears
f32 RoleIsWounded(CTAIMaster& master, u32) {
	return YesOrNo(GetActor(master).m_nMoveType == EMT_MOVE_WOUNDED);
}
f32 RoleCanStopHere(CTAIMaster& master, u32) {
	return YesOrNo(GetActor(master).AIR_CanStopOnCurrentNode());
}
f32 RoleCurrentBehavior(CTAIMaster& master, u32 type) {
	const CBehavior* behavior = GetActor(master).m_pRootBehavior;
	return YesOrNo(behavior && behavior->GetType() == i32(type));
}

// --- How it stands to the enemies ---

f32 RoleAvgDist(CTAIMaster& master, u32) {
	return GetFriend(master).m_fAvgDist;
}
f32 RoleMaxDist(CTAIMaster& master, u32) {
	return GetFriend(master).m_fMaxDist;
}
f32 RoleMinDist(CTAIMaster& master, u32) {
	return GetFriend(master).m_fMinDist;
}
f32 RoleAvgEVis(CTAIMaster& master, u32) {
	return f32(GetFriend(master).m_nAvgEVis);
}
f32 RoleMaxEVis(CTAIMaster& master, u32) {
	return f32(GetFriend(master).m_nMaxEVis);
}
f32 RoleMinEVis(CTAIMaster& master, u32) {
	return f32(GetFriend(master).m_nMinEVis);
}
f32 RoleAvgFCover(CTAIMaster& master, u32) {
	return f32(GetFriend(master).m_nAvgFCover);
}
f32 RoleMaxFCover(CTAIMaster& master, u32) {
	return f32(GetFriend(master).m_nMaxFCover);
}
f32 RoleMinFCover(CTAIMaster& master, u32) {
	return f32(GetFriend(master).m_nMinFCover);
}
f32 RoleAvgDirEnemy(CTAIMaster& master, u32) {
	return f32(GetFriend(master).m_nAvgDir);
}
f32 RoleMaxDirEnemy(CTAIMaster& master, u32) {
	return f32(GetFriend(master).m_nMaxDir);
}
f32 RoleMinDirEnemy(CTAIMaster& master, u32) {
	return f32(GetFriend(master).m_nMinDir);
}
f32 RoleEnemyTime(CTAIMaster& master, u32) {
	return g_fAITime - GetActor(master).AIR_LastEnemyTime();
}
f32 RoleEstimateEnemyShotable(CTAIMaster& master, u32) {
	return f32(GetActor(master).AIR_EstimateEnemyShotable());
}
f32 RoleEstimateAttackRange(CTAIMaster& master, u32) {
	return GetActor(master).AIR_EstimateAttackRange();
}
f32 RoleHearEnemyReload(CTAIMaster& master, u32) {
	return YesOrNo(GetActor(master).m_dwActorState & AISS_RELOADALARM);
}
f32 RolePossibleReloading(CTAIMaster& master, u32) {
	return YesOrNo(GetActor(master).AIR_IsAttackBusy());
}
} // namespace TAIParams

// --- How it stands to one enemy, or to some ---

using PairMeasure = f32 (*)(CTAIMaster& master, i32 enemy);

static f32 Dist(CTAIMaster& master, i32 enemy) {
	return master.m_PairDist[master.m_nCurrentFriend][enemy];
}
static f32 Dir(CTAIMaster& master, i32 enemy) {
	return master.m_PairDir[master.m_nCurrentFriend][enemy];
}
static f32 FVis(CTAIMaster& master, i32 enemy) {
	return f32(GetFriend(master).m_FVis[enemy].value);
}
static f32 FCover(CTAIMaster& master, i32 enemy) {
	return GetFriend(master).m_FCover[enemy];
}
static f32 EVis(CTAIMaster& master, i32 enemy) {
	return master.m_Enemies[enemy].m_EVis[master.m_nCurrentFriend];
}
static f32 ECover(CTAIMaster& master, i32 enemy) {
	return master.m_Enemies[enemy].m_ECover[master.m_nCurrentFriend];
}

static auto ToEnemy(CTAIMaster& master, PairMeasure measure) {
	return [&master, measure](i32 enemy) { return measure(master, enemy); };
}

static f32 MeasureLeader(CTAIMaster& master, u32 criterion, PairMeasure measure) {
	const i32 leader = FindLeaderForFriend(master, i32(criterion));
	return master.m_Enemies.IsUsed(leader) ? measure(master, leader) : 0;
}

static f32 AverageWithWeapon(CTAIMaster& master, u32 type, PairMeasure measure) {
	return GetAverageOf(master.m_Enemies, ToEnemy(master, measure),
	                    [=](const CTAIEnemy& enemy) { return enemy.m_nWeaponType == i32(type); });
}

namespace TAIParams {
f32 RoleAvgFVis(CTAIMaster& master, u32) {
	return GetAverage(master.m_Enemies, ToEnemy(master, FVis));
}
f32 RoleMaxFVis(CTAIMaster& master, u32) {
	return GetHighest(master.m_Enemies, ToEnemy(master, FVis));
}
f32 RoleMinFVis(CTAIMaster& master, u32) {
	return GetLowest(master.m_Enemies, ToEnemy(master, FVis));
}

f32 RoleFVisEnemyLeader(CTAIMaster& master, u32 criterion) {
	return MeasureLeader(master, criterion, FVis);
}
f32 RoleEVisEnemyLeader(CTAIMaster& master, u32 criterion) {
	return MeasureLeader(master, criterion, EVis);
}
f32 RoleDistToEnemyLeader(CTAIMaster& master, u32 criterion) {
	return MeasureLeader(master, criterion, Dist);
}
f32 RoleECoverEnemyLeader(CTAIMaster& master, u32 criterion) {
	return MeasureLeader(master, criterion, ECover);
}
f32 RoleFCoverEnemyLeader(CTAIMaster& master, u32 criterion) {
	return MeasureLeader(master, criterion, FCover);
}
f32 RoleDirEnemyLeader(CTAIMaster& master, u32 criterion) {
	return MeasureLeader(master, criterion, Dir);
}

f32 RoleAvgDistToEnemyWithWeapon(CTAIMaster& master, u32 type) {
	return AverageWithWeapon(master, type, Dist);
}
f32 RoleAvgFVisEnemyWithWeapon(CTAIMaster& master, u32 type) {
	return AverageWithWeapon(master, type, FVis);
}
f32 RoleAvgEVisEnemyWithWeapon(CTAIMaster& master, u32 type) {
	return AverageWithWeapon(master, type, EVis);
}
f32 RoleAvgECoverEnemyWithWeapon(CTAIMaster& master, u32 type) {
	return AverageWithWeapon(master, type, ECover);
}
f32 RoleAvgDirEnemyWithWeapon(CTAIMaster& master, u32 type) {
	return AverageWithWeapon(master, type, Dir);
}
} // namespace TAIParams

// --- How it stands to the squad ---

static f32 GetDistTo(CTAIMaster& master, const CActor* other) {
	const CActor& actor = GetActor(master);
	return other ? GetWayDistance(actor.origin, actor.room, other->origin, other->room) : 0;
}

static auto ToFriend(CTAIMaster& master) {
	return [&master](const CTAIFriend& other) { return GetDistTo(master, other.m_pActor); };
}
static auto IsOther(const CTAIMaster& master) {
	return [current = master.m_nCurrentFriend](i32 slot) { return slot != current; };
}

namespace TAIParams {
f32 RoleAvgDistToFriend(CTAIMaster& master, u32) {
	return GetAverageOf(master.m_Friends, ToFriend(master), IsOther(master));
}
f32 RoleMaxDistToFriend(CTAIMaster& master, u32) {
	return GetHighestOf(master.m_Friends, ToFriend(master), IsOther(master));
}
f32 RoleMinDistToFriend(CTAIMaster& master, u32) {
	return GetLowestOf(master.m_Friends, ToFriend(master), IsOther(master));
}
f32 RoleDistToPrevMember(CTAIMaster& master, u32) {
	return GetDistTo(master, master.GetPrevFriendActor(master.m_nCurrentFriend));
}
f32 RoleDistToNextMember(CTAIMaster& master, u32) {
	return GetDistTo(master, master.GetNextFriendActor(master.m_nCurrentFriend));
}
f32 RoleDistToGroupCenter(CTAIMaster& master, u32) {
	return VectorLength(GetFriendCenter(master).pos - GetActor(master).origin);
}
f32 RoleDistToBase(CTAIMaster& master, u32) {
	return GetFriend(master).GetDistToBase(master);
}
f32 RoleIsLeader(CTAIMaster& master, u32 criterion) {
	return YesOrNo(GetLeader(master, i32(criterion)) == master.m_nCurrentFriend);
}
f32 RoleUserTimerDelta(CTAIMaster& master, u32) {
	return g_fAITime - GetFriend(master).m_fVariantMark;
}
} // namespace TAIParams

// --- The nodes around it, by distance class ---

static const TNodeStats& GetNodes(CTAIMaster& master) {
	return GetFriendNodes(master, master.m_nCurrentFriend);
}

namespace TAIParams {
f32 RoleSafers(CTAIMaster& master, u32 band) {
	return GetNodes(master).bands[band].safers;
}
f32 RoleAttackSafers(CTAIMaster& master, u32 band) {
	return GetNodes(master).bands[band].attackSafers;
}
f32 RoleCampCount(CTAIMaster& master, u32 band) {
	return GetNodes(master).bands[band].camps;
}
f32 RoleDoorCount(CTAIMaster& master, u32 band) {
	return GetNodes(master).bands[band].doors;
}
f32 RoleDuckCount(CTAIMaster& master, u32 band) {
	return GetNodes(master).bands[band].ducks;
}
f32 RoleFleeCount(CTAIMaster& master, u32 band) {
	return GetNodes(master).bands[band].flees;
}
f32 RoleRoomRadius(CTAIMaster& master, u32) {
	return GetNodes(master).roomRadius;
}
} // namespace TAIParams
