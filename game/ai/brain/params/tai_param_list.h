// The facts about a squad that its decisions can weigh.
//
// One more fact takes:
// - its row at the end of the list; never move one, because brain files name a fact by its place
// - perhaps a function in measures.h that measures it
#pragma once

#include "engine/types.h"

// What a fact refers to: the whole squad, or each friend or enemy that the squad knows.
enum class TAIParamScope : u8 { Squad, Role, Enemy };

// The name, the number of possible arguments (0 allows any, but then no value is stored), how many seconds a value is valid, what
// it refers to, and how it is measured, from the squad ("master") and the argument. Squads don't count how often they used a template,
// nor how well it went, and don't play for flags: such facts are 0.
#define FOR_EACH_TAI_PARAM(X) \
	/* The brain itself */ \
	X(Digit, 101, 9000, Squad, argument) \
	X(Random, 0, 0, Squad, Random() % 101) \
	X(RelativeTemplateSuccess, 0, 0, Squad, 0) \
	X(AbsoluteTemplateSuccess, 0, 0, Squad, 0) \
	X(AbsoluteTemplateCounter, 0, 0, Squad, 0) \
	X(RelativeTemplateCounter, 0, 0, Squad, 0) \
	X(TemplateCounterRelativeOther, 0, 0, Squad, 0) \
	X(IsCurrentTemplate, 0, 0, Squad, GetCurrentTemplateShare(master, i32(argument))) \
	X(TemplateTime, 0, 0, Squad, master.m_pTemplate ? g_fAITime - master.m_fTemplateStartTime : 0) \
	/* Ammunition of the friends, by weapon type */ \
	X(AvgAmmoFilling, 10, 0.5f, Squad, AverageOfWeapon(master, argument, &CActor::AIR_WeaponAmmoFilling)) \
	X(MaxAmmoFilling, 10, 0.5f, Squad, HighestOfWeapon(master, argument, &CActor::AIR_WeaponAmmoFilling)) \
	X(MinAmmoFilling, 10, 0.5f, Squad, LowestOfWeapon(master, argument, &CActor::AIR_WeaponAmmoFilling)) \
	X(AvgClipAmmoFilling, 10, 0.5f, Squad, AverageOfWeapon(master, argument, &CActor::AIR_WeaponClipFilling)) \
	X(MaxClipAmmoFilling, 10, 0.5f, Squad, HighestOfWeapon(master, argument, &CActor::AIR_WeaponClipFilling)) \
	X(MinClipAmmoFilling, 10, 0.5f, Squad, LowestOfWeapon(master, argument, &CActor::AIR_WeaponClipFilling)) \
	X(AvgAmmo, 10, 0.5f, Squad, AverageOfWeapon(master, argument, &CActor::AIR_WeaponAmmo)) \
	X(MaxAmmo, 10, 0.5f, Squad, HighestOfWeapon(master, argument, &CActor::AIR_WeaponAmmo)) \
	X(MinAmmo, 10, 0.5f, Squad, LowestOfWeapon(master, argument, &CActor::AIR_WeaponAmmo)) \
	/* The two sides */ \
	X(CountOfEnemy, 1, 0.1f, Squad, master.m_Enemies.GetCount()) \
	X(RadiusEnemyGroup, 1, 0.1f, Squad, GetEnemyCenter(master).radius) \
	X(WeaponCountForEnemy, 10, 1, Squad, GetSum(master.m_Enemies, HasWeapon(argument))) \
	X(CountOfFriend, 1, 0.1f, Squad, master.m_Friends.GetCount()) \
	X(RadiusFriendGroup, 1, 0.1f, Squad, GetFriendCenter(master).radius) \
	X(WeaponCountForFriend, 10, 1, Squad, GetSum(master.m_Friends, CanUseWeapon(argument))) \
	X(CountOfPartyMembers, 4, 0.3f, Squad, CountPartyNearby(master, argument)) \
	X(PartyMembersInvolved, 4, 0.3f, Squad, CountPartyInvolved(master, argument)) \
	X(PartyMembersAroundEnemys, 4, 0.3f, Squad, CountPartyAroundEnemies(master, argument)) \
	/* Distances between the sides */ \
	X(AvgDist, 1, 0.1f, Squad, master.m_fAvgPairDist) \
	X(MaxAvgDistToFriend, 1, 0.2f, Squad, GetHighest(master.m_Friends, &CTAIFriend::m_fAvgDist)) \
	X(MinAvgDistToFriend, 1, 0.2f, Squad, GetLowest(master.m_Friends, &CTAIFriend::m_fAvgDist)) \
	X(AvgMaxDistToFriend, 1, 0.2f, Squad, GetAverage(master.m_Friends, &CTAIFriend::m_fMaxDist)) \
	X(MaxMaxDistToFriend, 1, 0.2f, Squad, GetHighest(master.m_Friends, &CTAIFriend::m_fMaxDist)) \
	X(MinMaxDistToFriend, 1, 0.2f, Squad, GetLowest(master.m_Friends, &CTAIFriend::m_fMaxDist)) \
	X(AvgMinDistToFriend, 1, 0.2f, Squad, GetAverage(master.m_Friends, &CTAIFriend::m_fMinDist)) \
	X(MaxMinDistToFriend, 1, 0.2f, Squad, GetHighest(master.m_Friends, &CTAIFriend::m_fMinDist)) \
	X(MinMinDistToFriend, 1, 0.2f, Squad, GetLowest(master.m_Friends, &CTAIFriend::m_fMinDist)) \
	X(MaxAvgDistToEnemy, 1, 0.2f, Squad, GetHighest(master.m_Enemies, &CTAIEnemy::m_fAvgDist)) \
	X(MinAvgDistToEnemy, 1, 0.2f, Squad, GetLowest(master.m_Enemies, &CTAIEnemy::m_fAvgDist)) \
	X(AvgMaxDistToEnemy, 1, 0.2f, Squad, GetAverage(master.m_Enemies, &CTAIEnemy::m_fMaxDist)) \
	X(MaxMaxDistToEnemy, 1, 0.2f, Squad, GetHighest(master.m_Enemies, &CTAIEnemy::m_fMaxDist)) \
	X(MinMaxDistToEnemy, 1, 0.2f, Squad, GetLowest(master.m_Enemies, &CTAIEnemy::m_fMaxDist)) \
	X(AvgMinDistToEnemy, 1, 0.2f, Squad, GetAverage(master.m_Enemies, &CTAIEnemy::m_fMinDist)) \
	X(MaxMinDistToEnemy, 1, 0.2f, Squad, GetHighest(master.m_Enemies, &CTAIEnemy::m_fMinDist)) \
	X(MinMinDistToEnemy, 1, 0.2f, Squad, GetLowest(master.m_Enemies, &CTAIEnemy::m_fMinDist)) \
	/* Who sees whom: F the friends, E the enemies */ \
	X(AvgFVis, 1, 0.2f, Squad, GetAverage(master.m_Enemies, &CTAIEnemy::m_nAvgFVis)) \
	X(MaxFVis, 1, 0.2f, Squad, GetHighest(master.m_Enemies, &CTAIEnemy::m_nAvgFVis)) \
	X(MinFVis, 1, 0.2f, Squad, GetLowest(master.m_Enemies, &CTAIEnemy::m_nAvgFVis)) \
	X(AvgEVis, 1, 0.2f, Squad, GetAverage(master.m_Friends, &CTAIFriend::m_nAvgEVis)) \
	X(MaxEVis, 1, 0.2f, Squad, GetHighest(master.m_Friends, &CTAIFriend::m_nAvgEVis)) \
	X(MinEVis, 1, 0.2f, Squad, GetLowest(master.m_Friends, &CTAIFriend::m_nAvgEVis)) \
	/* Healths */ \
	X(SumEnemyHealths, 1, 0.1f, Squad, GetSum(master.m_Enemies, &CTAIEnemy::m_nHealthEstimate)) \
	X(AvgEnemyHealths, 1, 0.1f, Squad, GetAverage(master.m_Enemies, &CTAIEnemy::m_nHealthEstimate)) \
	X(MaxEnemyHealths, 1, 0.1f, Squad, GetHighest(master.m_Enemies, &CTAIEnemy::m_nHealthEstimate)) \
	X(MinEnemyHealths, 1, 0.1f, Squad, GetLowest(master.m_Enemies, &CTAIEnemy::m_nHealthEstimate)) \
	X(SumFriendHealths, 1, 0.1f, Squad, GetSum(master.m_Friends, FriendHealth)) \
	X(AvgFriendHealths, 1, 0.1f, Squad, GetAverage(master.m_Friends, FriendHealth)) \
	X(MaxFriendHealths, 1, 0.1f, Squad, GetHighest(master.m_Friends, FriendHealth)) \
	X(MinFriendHealths, 1, 0.1f, Squad, GetLowest(master.m_Friends, FriendHealth)) \
	/* One friend: health, weapons */ \
	X(RoleHealth, 1, 0.1f, Role, GetHealthPercent(GetActor(master))) \
	X(RoleArmour, 1, 0.1f, Role, 100) \
	X(RoleWeapon, 10, 0.1f, Role, YesOrNo(GetActor(master).AIR_WeaponUsable(i32(argument)))) \
	X(RoleAmmo, 10, 0.1f, Role, GetActor(master).AIR_WeaponAmmo(i32(argument))) \
	X(RoleAmmoFilling, 10, 0.1f, Role, GetActor(master).AIR_WeaponAmmoFilling(i32(argument))) \
	X(RoleClipAmmo, 10, 0.1f, Role, GetActor(master).AIR_WeaponClipAmmo(i32(argument))) \
	X(RoleClipAmmoFilling, 10, 0.1f, Role, GetActor(master).AIR_WeaponClipFilling(i32(argument))) \
	X(RoleCurrentAmmo, 0, 0, Role, OfWeaponInHand(master, &CActor::AIR_WeaponAmmo)) \
	X(RoleCurrentAmmoFilling, 0, 0, Role, OfWeaponInHand(master, &CActor::AIR_WeaponAmmoFilling)) \
	X(RoleCurrentClipAmmo, 0, 0, Role, OfWeaponInHand(master, &CActor::AIR_WeaponClipAmmo)) \
	X(RoleCurrentClipAmmoFilling, 0, 0, Role, OfWeaponInHand(master, &CActor::AIR_WeaponClipFilling)) \
	X(RoleCanStopHere, 1, 0.1f, Role, YesOrNo(GetActor(master).AIR_CanStopOnCurrentNode())) \
	/* One friend: distances, sight, cover */ \
	X(RoleAvgDist, 1, 0.5f, Role, GetFriend(master).m_fAvgDist) \
	X(RoleMaxDist, 1, 0.5f, Role, GetFriend(master).m_fMaxDist) \
	X(RoleMinDist, 1, 0.5f, Role, GetFriend(master).m_fMinDist) \
	X(RoleAvgFVis, 1, 0.5f, Role, GetAverage(master.m_Enemies, ToEnemies(master, Pair::FVis))) \
	X(RoleMaxFVis, 1, 0.5f, Role, GetHighest(master.m_Enemies, ToEnemies(master, Pair::FVis))) \
	X(RoleMinFVis, 1, 0.5f, Role, GetLowest(master.m_Enemies, ToEnemies(master, Pair::FVis))) \
	/* One friend and an enemy leader, by criterion */ \
	X(RoleFVisEnemyLeader, 25, 0.5f, Role, ToEnemyLeader(master, argument, Pair::FVis)) \
	X(RoleEVisEnemyLeader, 25, 0.5f, Role, ToEnemyLeader(master, argument, Pair::EVis)) \
	X(RoleDistToEnemyLeader, 25, 0.5f, Role, ToEnemyLeader(master, argument, Pair::Dist)) \
	X(RoleECoverEnemyLeader, 25, 0.5f, Role, ToEnemyLeader(master, argument, Pair::ECover)) \
	X(RoleFCoverEnemyLeader, 25, 0.5f, Role, ToEnemyLeader(master, argument, Pair::FCover)) \
	X(RoleDirEnemyLeader, 25, 0.5f, Role, ToEnemyLeader(master, argument, Pair::Dir)) \
	X(RoleAvgEVis, 1, 0.5f, Role, GetFriend(master).m_nAvgEVis) \
	X(RoleMaxEVis, 1, 0.5f, Role, GetFriend(master).m_nMaxEVis) \
	X(RoleMinEVis, 1, 0.5f, Role, GetFriend(master).m_nMinEVis) \
	X(RoleAvgDistToFriend, 1, 0.1f, Role, GetAverageOf(master.m_Friends, ToMember(master), IsOther(master))) \
	X(RoleMaxDistToFriend, 1, 0.1f, Role, GetHighest(master.m_Friends, ToMember(master), IsOther(master))) \
	X(RoleMinDistToFriend, 1, 0.1f, Role, GetLowest(master.m_Friends, ToMember(master), IsOther(master))) \
	/* One friend and the enemies with a weapon type */ \
	X(RoleAvgDistToEnemyWithWeapon, 10, 0.5f, Role, AverageWithWeapon(master, argument, Pair::Dist)) \
	X(RoleAvgFVisEnemyWithWeapon, 10, 0.5f, Role, AverageWithWeapon(master, argument, Pair::FVis)) \
	X(RoleAvgEVisEnemyWithWeapon, 10, 0.5f, Role, AverageWithWeapon(master, argument, Pair::EVis)) \
	X(RoleAvgECoverEnemyWithWeapon, 10, 0.5f, Role, AverageWithWeapon(master, argument, Pair::ECover)) \
	X(RoleAvgDirEnemyWithWeapon, 10, 0.5f, Role, AverageWithWeapon(master, argument, Pair::Dir)) \
	X(RoleDistToGroupCenter, 1, 0.5f, Role, VectorLength(GetFriendCenter(master).pos - GetActor(master).origin)) \
	X(RoleCurrentBehavior, 0, 0.5f, Role, YesOrNo(RunsBehavior(GetActor(master), i32(argument)))) \
	X(RoleAvgFCover, 1, 0.5f, Role, GetFriend(master).m_nAvgFCover) \
	X(RoleMaxFCover, 1, 0.5f, Role, GetFriend(master).m_nMaxFCover) \
	X(RoleMinFCover, 1, 0.5f, Role, GetFriend(master).m_nMinFCover) \
	X(RoleAvgDirEnemy, 1, 0.5f, Role, GetFriend(master).m_nAvgDir) \
	X(RoleMaxDirEnemy, 1, 0.5f, Role, GetFriend(master).m_nMaxDir) \
	X(RoleMinDirEnemy, 1, 0.5f, Role, GetFriend(master).m_nMinDir) \
	X(RoleIsLeader, 25, 0.1f, Role, YesOrNo(GetLeader(master, i32(argument)) == master.m_nCurrentFriend)) \
	X(RoleEnemyTime, 0, 0, Role, g_fAITime - GetActor(master).AIR_LastEnemyTime()) \
	X(RoleDistToBase, 1, 0.5f, Role, GetFriend(master).GetDistToBase(master)) \
	X(RoleDistToPrevMember, 1, 0.1f, Role, GetDistTo(master, master.GetPrevFriendActor(master.m_nCurrentFriend))) \
	X(RoleDistToNextMember, 1, 0.1f, Role, GetDistTo(master, master.GetNextFriendActor(master.m_nCurrentFriend))) \
	/* The nodes around one friend, by radius */ \
	X(RoleSafers, 4, 0.5f, Role, GetFriendNodes(master, master.m_nCurrentFriend).bands[argument].safers) \
	X(RoleAttackSafers, 4, 0.5f, Role, GetFriendNodes(master, master.m_nCurrentFriend).bands[argument].attackSafers) \
	X(RoleCampCount, 4, 0.5f, Role, GetFriendNodes(master, master.m_nCurrentFriend).bands[argument].camps) \
	X(RoleDoorCount, 4, 0.5f, Role, GetFriendNodes(master, master.m_nCurrentFriend).bands[argument].doors) \
	X(RoleDuckCount, 4, 0.5f, Role, GetFriendNodes(master, master.m_nCurrentFriend).bands[argument].ducks) \
	X(RoleFleeCount, 4, 0.5f, Role, GetFriendNodes(master, master.m_nCurrentFriend).bands[argument].flees) \
	X(RoleRoomRadius, 1, 0.5f, Role, GetFriendNodes(master, master.m_nCurrentFriend).roomRadius) \
	X(RoleEstimateEnemyShotable, 1, 0.1f, Role, GetActor(master).AIR_EstimateEnemyShotable()) \
	X(RoleEstimateAttackRange, 1, 0.1f, Role, GetActor(master).AIR_EstimateAttackRange()) \
	X(RoleIsWounded, 0, 0, Role, YesOrNo(GetActor(master).m_nMoveType == EMT_MOVE_WOUNDED)) \
	X(RoleHearEnemyReload, 0, 0, Role, YesOrNo(GetActor(master).m_dwActorState& AISS_RELOADALARM)) \
	X(RolePossibleReloading, 0, 0, Role, YesOrNo(GetActor(master).AIR_IsAttackBusy())) \
	/* One enemy */ \
	X(EnemyWeapon, 10, 0.5f, Enemy, YesOrNo(GetEnemy(master).m_nWeaponType == i32(argument))) \
	X(EnemyRoleDist, 0, 0, Enemy, OfCurrentPair(master, Pair::Dist)) \
	X(EnemyAvgDist, 1, 0.5f, Enemy, GetEnemy(master).m_fAvgDist) \
	X(EnemyMaxDist, 1, 0.5f, Enemy, GetEnemy(master).m_fMaxDist) \
	X(EnemyMinDist, 1, 0.5f, Enemy, GetEnemy(master).m_fMinDist) \
	X(EnemyRoleFVis, 0, 0, Enemy, OfCurrentPair(master, Pair::FVis)) \
	X(EnemyRoleEVis, 0, 0, Enemy, OfCurrentPair(master, Pair::EVis)) \
	X(EnemyHealths, 1, 0.5f, Enemy, GetEnemy(master).m_nHealthEstimate) \
	X(EnemyDistToGroupCenter, 1, 0.5f, Enemy, VectorLength(GetEnemyCenter(master).pos - GetEnemy(master).m_vPos)) \
	X(EnemyAvgFVis, 1, 0.5f, Enemy, GetEnemy(master).m_nAvgFVis) \
	X(EnemyMaxFVis, 1, 0.5f, Enemy, GetEnemy(master).m_nMaxFVis) \
	X(EnemyMinFVis, 1, 0.5f, Enemy, GetEnemy(master).m_nMinFVis) \
	X(EnemyAvgEVis, 1, 0.5f, Enemy, GetAverage(master.m_Friends, ToFriends(master, Pair::EVis))) \
	X(EnemyMaxEVis, 1, 0.5f, Enemy, GetHighest(master.m_Friends, ToFriends(master, Pair::EVis))) \
	X(EnemyMinEVis, 1, 0.5f, Enemy, GetLowest(master.m_Friends, ToFriends(master, Pair::EVis))) \
	X(EnemyRoleDir, 0, 0, Enemy, OfCurrentPair(master, Pair::Dir)) \
	X(EnemyRoleOrientation, 0, 0, Enemy, OfCurrentPair(master, Pair::Orientation)) \
	X(EnemyAvgDir, 1, 0.5f, Enemy, GetEnemy(master).m_nAvgDir) \
	X(EnemyMaxDir, 1, 0.5f, Enemy, GetEnemy(master).m_nMaxDir) \
	X(EnemyMinDir, 1, 0.5f, Enemy, GetEnemy(master).m_nMinDir) \
	X(EnemyRoleECover, 0, 0, Enemy, OfCurrentPair(master, Pair::ECover)) \
	X(EnemyRoleFCover, 0, 0, Enemy, OfCurrentPair(master, Pair::FCover)) \
	X(EnemyAvgECover, 1, 0.5f, Enemy, GetEnemy(master).m_nAvgECover) \
	X(EnemyMaxECover, 1, 0.5f, Enemy, GetEnemy(master).m_nMaxECover) \
	X(EnemyMinECover, 1, 0.5f, Enemy, GetEnemy(master).m_nMinECover) \
	X(EnemyRoleIsCurrent, 0, 0, Enemy, OfCurrentPair(master, Pair::IsHisEnemy)) \
	X(EnemyTime, 1, 0.5f, Enemy, g_fAITime - GetEnemy(master).m_fLastSeen) \
	X(EnemyState, 6, 0.5f, Enemy, YesOrNo(GetEnemy(master).m_nState == i32(argument))) \
	X(EnemyIsLeader, 25, 0.1f, Enemy, YesOrNo(GetLeader(master, i32(argument)) == master.m_nCurrentEnemy)) \
	X(EnemyRoleReachment, 0, 0, Enemy, OfWayToEnemy(master, GetReachPercent)) \
	X(EnemyRoleBoundReachment, 0, 0, Enemy, OfWayToEnemy(master, [](const TEnemyReachment& way) { return way.m_flBoundPercent; })) \
	X(EnemyRolePathNodesCount, 0, 0, Enemy, OfWayToEnemy(master, [](const TEnemyReachment& way) { return f32(way.m_shFullCount); })) \
	X(EnemyRoleOnNode, 0, 0, Enemy, OfWayToEnemy(master, [](const TEnemyReachment& way) { return YesOrNo(way.wFlags & REACHES_ENEMY); })) \
	X(EnemyRoleIsPlayer, 1, 1, Enemy, YesOrNo(g_pEM->GetEntityOfType(GetEnemy(master).m_Entity, ET_PLAYER))) \
	X(EnemyDistToBase, 1, 0, Role, master.m_nCurrentEnemy < 0 ? 0 : GetEnemy(master).GetDistToBase(master)) \
	/* One enemy and a friend leader, by criterion */ \
	X(EnemyFVisFriendLeader, 25, 0.5f, Enemy, ToFriendLeader(master, argument, Pair::FVis)) \
	X(EnemyEVisFriendLeader, 25, 0.5f, Enemy, ToFriendLeader(master, argument, Pair::EVis)) \
	X(EnemyDistToFriendLeader, 25, 0.5f, Enemy, ToFriendLeader(master, argument, Pair::Dist)) \
	X(EnemyECoverFriendLeader, 25, 0.5f, Enemy, ToFriendLeader(master, argument, Pair::ECover)) \
	X(EnemyFCoverFriendLeader, 25, 0.5f, Enemy, ToFriendLeader(master, argument, Pair::FCover)) \
	X(EnemyDirFriendLeader, 25, 0.5f, Enemy, ToFriendLeader(master, argument, Pair::Dir)) \
	/* The nodes around one enemy, by radius */ \
	X(EnemySafers, 4, 0.5f, Enemy, GetEnemyNodes(master, master.m_nCurrentEnemy).bands[argument].safers) \
	X(EnemyAttackSafers, 4, 0.5f, Enemy, GetEnemyNodes(master, master.m_nCurrentEnemy).bands[argument].attackSafers) \
	X(EnemyCampCount, 4, 0.5f, Enemy, GetEnemyNodes(master, master.m_nCurrentEnemy).bands[argument].camps) \
	X(EnemyDoorCount, 4, 0.5f, Enemy, GetEnemyNodes(master, master.m_nCurrentEnemy).bands[argument].doors) \
	X(EnemyDuckCount, 4, 0.5f, Enemy, GetEnemyNodes(master, master.m_nCurrentEnemy).bands[argument].ducks) \
	X(EnemyFleeCount, 4, 0.5f, Enemy, GetEnemyNodes(master, master.m_nCurrentEnemy).bands[argument].flees) \
	X(EnemyRoomRadius, 1, 0.5f, Enemy, GetEnemyNodes(master, master.m_nCurrentEnemy).roomRadius) \
	/* All enemies, by state */ \
	X(RelativeEnemyState, 6, 0.1f, Squad, GetAverage(master.m_Enemies, PercentInState(argument))) \
	X(AbsoluteEnemyState, 6, 0.1f, Squad, GetSum(master.m_Enemies, IsInState(argument))) \
	X(AvgEnemyTime, 1, 0.1f, Squad, GetAverage(master.m_Enemies, TimeUnseen)) \
	X(MaxEnemyTime, 1, 0.1f, Squad, GetHighest(master.m_Enemies, TimeUnseen)) \
	X(MinEnemyTime, 1, 0.1f, Squad, GetLowest(master.m_Enemies, TimeUnseen)) \
	/* Alarms */ \
	X(AlarmCount, 1, 0.1f, Squad, master.m_Alarms.GetCount()) \
	X(AlarmTypeCount, 9, 0.1f, Squad, GetSum(master.m_Alarms, OfType(argument))) \
	X(AvgAlarmTime, 1, 0.1f, Squad, GetAverage(master.m_Alarms, TimeLeft)) \
	X(MaxAlarmTime, 1, 0.1f, Squad, GetHighest(master.m_Alarms, TimeLeft)) \
	X(MinAlarmTime, 1, 0.1f, Squad, GetLowest(master.m_Alarms, TimeLeft)) \
	X(AvgAlarmDistance, 1, 0.1f, Squad, GetAverage(master.m_Alarms, &TAIAlarm::m_fValue)) \
	X(MaxAlarmDistance, 1, 0.1f, Squad, GetHighest(master.m_Alarms, &TAIAlarm::m_fValue)) \
	X(MinAlarmDistance, 1, 0.1f, Squad, GetLowest(master.m_Alarms, &TAIAlarm::m_fValue)) \
	X(AvgAlarmTypeTime, 9, 0.1f, Squad, GetAverageOf(master.m_Alarms, TimeLeft, OfType(argument))) \
	X(MaxAlarmTypeTime, 9, 0.1f, Squad, GetHighest(master.m_Alarms, TimeLeft, OfType(argument))) \
	X(MinAlarmTypeTime, 9, 0.1f, Squad, GetLowest(master.m_Alarms, TimeLeft, OfType(argument))) \
	X(AvgAlarmTypeDistance, 9, 0.1f, Squad, GetAverageOf(master.m_Alarms, &TAIAlarm::m_fValue, OfType(argument))) \
	X(MaxAlarmTypeDistance, 9, 0.1f, Squad, GetHighest(master.m_Alarms, &TAIAlarm::m_fValue, OfType(argument))) \
	X(MinAlarmTypeDistance, 9, 0.1f, Squad, GetLowest(master.m_Alarms, &TAIAlarm::m_fValue, OfType(argument))) \
	/* Leaders, by criterion */ \
	X(HealthsFriendLeader, 25, 0.2f, Squad, OfFriendLeader(master, argument, FriendHealth)) \
	X(AvgDistToFriendLeader, 25, 0.2f, Squad, OfFriendLeader(master, argument, &CTAIFriend::m_fAvgDist)) \
	X(MaxDistToFriendLeader, 25, 0.2f, Squad, OfFriendLeader(master, argument, &CTAIFriend::m_fMaxDist)) \
	X(MinDistToFriendLeader, 25, 0.2f, Squad, OfFriendLeader(master, argument, &CTAIFriend::m_fMinDist)) \
	X(AvgEVisFriendLeader, 25, 0.2f, Squad, OfFriendLeader(master, argument, &CTAIFriend::m_nAvgEVis)) \
	X(MaxEVisFriendLeader, 25, 0.2f, Squad, OfFriendLeader(master, argument, &CTAIFriend::m_nMaxEVis)) \
	X(MinEVisFriendLeader, 25, 0.2f, Squad, OfFriendLeader(master, argument, &CTAIFriend::m_nMinEVis)) \
	X(AvgFCoverFriendLeader, 25, 0.2f, Squad, OfFriendLeader(master, argument, &CTAIFriend::m_nAvgFCover)) \
	X(MaxFCoverFriendLeader, 25, 0.2f, Squad, OfFriendLeader(master, argument, &CTAIFriend::m_nMaxFCover)) \
	X(MinFCoverFriendLeader, 25, 0.2f, Squad, OfFriendLeader(master, argument, &CTAIFriend::m_nMinFCover)) \
	X(HealthsEnemyLeader, 25, 0.2f, Squad, OfEnemyLeader(master, argument, KnownHealth)) \
	X(AvgDistToEnemyLeader, 25, 0.2f, Squad, OfEnemyLeader(master, argument, &CTAIEnemy::m_fAvgDist)) \
	X(MaxDistToEnemyLeader, 25, 0.2f, Squad, OfEnemyLeader(master, argument, &CTAIEnemy::m_fMaxDist)) \
	X(MinDistToEnemyLeader, 25, 0.2f, Squad, OfEnemyLeader(master, argument, &CTAIEnemy::m_fMinDist)) \
	X(AvgFVisEnemyLeader, 25, 0.2f, Squad, OfEnemyLeader(master, argument, &CTAIEnemy::m_nAvgFVis)) \
	X(MaxFVisEnemyLeader, 25, 0.2f, Squad, OfEnemyLeader(master, argument, &CTAIEnemy::m_nMaxFVis)) \
	X(MinFVisEnemyLeader, 25, 0.2f, Squad, OfEnemyLeader(master, argument, &CTAIEnemy::m_nMinFVis)) \
	X(AvgECoverEnemyLider, 25, 0.2f, Squad, OfEnemyLeader(master, argument, &CTAIEnemy::m_nAvgECover)) \
	X(MaxECoverEnemyLider, 25, 0.2f, Squad, OfEnemyLeader(master, argument, &CTAIEnemy::m_nMaxECover)) \
	X(MinECoverEnemyLider, 25, 0.2f, Squad, OfEnemyLeader(master, argument, &CTAIEnemy::m_nMinECover)) \
	X(TimeEnemyLeader, 25, 0.2f, Squad, OfEnemyLeader(master, argument, TimeUnseen)) \
	X(StateEnemyLeader, 150, 0.2f, Squad, OfEnemyLeader(master, argument, PercentInState(GetSecondNumber(argument)))) \
	/* The nodes around leaders, by criterion and radius */ \
	X(SafersForEnemyLeader, 100, 0.5f, Squad, AroundEnemyLeader(master, argument, &TNodeStats::Band::safers)) \
	X(AttackSafersForEnemyLeader, 100, 0.5f, Squad, AroundEnemyLeader(master, argument, &TNodeStats::Band::attackSafers)) \
	X(CampCountForEnemyLeader, 100, 0.5f, Squad, AroundEnemyLeader(master, argument, &TNodeStats::Band::camps)) \
	X(DoorCountForEnemyLeader, 100, 0.5f, Squad, AroundEnemyLeader(master, argument, &TNodeStats::Band::doors)) \
	X(DuckCountForEnemyLeader, 100, 0.5f, Squad, AroundEnemyLeader(master, argument, &TNodeStats::Band::ducks)) \
	X(FleeCountForEnemyLeader, 100, 0.5f, Squad, AroundEnemyLeader(master, argument, &TNodeStats::Band::flees)) \
	X(SafersForFriendLeader, 100, 0.5f, Squad, AroundFriendLeader(master, argument, &TNodeStats::Band::safers)) \
	X(AttackSafersForFriendLeader, 100, 0.5f, Squad, AroundFriendLeader(master, argument, &TNodeStats::Band::attackSafers)) \
	X(CampCountForFriendLeader, 100, 0.5f, Squad, AroundFriendLeader(master, argument, &TNodeStats::Band::camps)) \
	X(DoorCountForFriendLeader, 100, 0.5f, Squad, AroundFriendLeader(master, argument, &TNodeStats::Band::doors)) \
	X(DuckCountForFriendLeader, 100, 0.5f, Squad, AroundFriendLeader(master, argument, &TNodeStats::Band::ducks)) \
	X(FleeCountForFriendLeader, 100, 0.5f, Squad, AroundFriendLeader(master, argument, &TNodeStats::Band::flees)) \
	/* The nodes around the squad, by radius */ \
	X(RoomRadiusForGC, 1, 0.5f, Squad, GetGroupNodes(master).roomRadius) \
	X(SafersForGC, 4, 0.5f, Squad, GetGroupNodes(master).bands[argument].safers) \
	X(AttackSafersForGC, 4, 0.5f, Squad, GetGroupNodes(master).bands[argument].attackSafers) \
	X(CampCountForGC, 4, 0.5f, Squad, GetGroupNodes(master).bands[argument].camps) \
	X(DoorCountForGC, 4, 0.5f, Squad, GetGroupNodes(master).bands[argument].doors) \
	X(DuckCountForGC, 4, 0.5f, Squad, GetGroupNodes(master).bands[argument].ducks) \
	X(FleeCountForGC, 4, 0.5f, Squad, GetGroupNodes(master).bands[argument].flees) \
	/* The squad and its neighbours */ \
	X(Morale, 1, 0.5f, Squad, master.m_fMorale) \
	X(DistToNearestMaster, 1, 0.1f, Squad, master.m_fNearestMasterDist) \
	X(AvgDistToBase, 1, 0.2f, Squad, GetAverage(master.m_Friends, ToBase<CTAIFriend>(master))) \
	X(MaxDistToBase, 1, 0.2f, Squad, GetHighest(master.m_Friends, ToBase<CTAIFriend>(master))) \
	X(MinDistToBase, 1, 0.2f, Squad, GetLowest(master.m_Friends, ToBase<CTAIFriend>(master))) \
	X(NearestMasterInvolved, 1, 0.2f, Squad, GetShareOfNeighbours(master)) \
	X(AvgEnemyDistToBase, 1, 0.2f, Squad, GetAverage(master.m_Enemies, ToBase<CTAIEnemy>(master))) \
	X(MaxEnemyDistToBase, 1, 0.2f, Squad, GetHighest(master.m_Enemies, ToBase<CTAIEnemy>(master))) \
	X(MinEnemyDistToBase, 1, 0.2f, Squad, GetLowest(master.m_Enemies, ToBase<CTAIEnemy>(master))) \
	/* Variables and types of the brain */ \
	X(Variable, 32, 9000, Squad, GetSquadVariable(master, g_pAIManager->m_Brain.m_Variables[i32(argument)])) \
	X(NormalVariable, 32, 9000, Squad, GetNormalVariable(master, i32(argument))) \
	X(IsCurrentMonsterType, 0, 0, Squad, YesOrNo(master.GetMonsterType() == i32(argument))) \
	X(MonsterType, 0, 0, Squad, master.GetMonsterType()) \
	/* Items around one friend */ \
	X(RoleItemsCountAround, 36, 1, Role, CountItemsOfKind(master, argument)) \
	X(RoleDetectItemsAroundCount, 4, 1, Role, CountItems(master, argument)) \
	X(RoleUserTimerDelta, 0, 0, Role, g_fAITime - GetFriend(master).m_fVariantMark) \
	/* Capture the flag */ \
	X(CTFRoleDistToDropedOwnFlag, 1, 1, Role, 0) \
	X(CTFRoleDistToDropedEnemyFlag, 1, 1, Role, 0) \
	X(CTFBotPurpose, 0, 0, Squad, 0) \
	X(CTFRoleHasFlag, 0, 0, Role, 0) \
	X(CTFEnemyHasFlag, 0, 0, Enemy, 0) \
	X(CTFFoeFlagOnBase, 0, 0, Squad, 0) \
	X(CTFOwnFlagOnBase, 0, 0, Squad, 0) \
	X(CTFHasEnemyWhoIsFlagCarrier, 1, 0.5f, Squad, 0) \
	X(CTFOwnFlagOnGround, 0, 0, Squad, 0) \
	X(CTFRoleDistToFriendFlagCarrier, 1, 0.5f, Role, 0) \
	X(CTFRoleDistToEnemyFlagCarrier, 1, 0.5f, Role, 0) \
	X(CTFRoleDistToEnemyBase, 1, 0.5f, Role, 0) \
	X(CTFRolePathLengthToEnemyBase, 1, 1, Role, 0) \
	X(CTFRolePathLengthToEnemyFlagCarrier, 1, 1, Role, 0)

#define TAI_PARAM_ID(name, ...) param_##name,
enum ETAIParam : i32 { FOR_EACH_TAI_PARAM(TAI_PARAM_ID) TAI_PARAM_COUNT };
#undef TAI_PARAM_ID
