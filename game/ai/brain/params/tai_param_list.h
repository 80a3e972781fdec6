// The facts about a squad that its decisions can weigh.
//
// One more fact takes:
// - its row at the end of the list; never move one, because brain files name a fact by its place
// - the function that measures it, with the same name, in the file of this folder that fits the subject
#pragma once

#include "engine/types.h"

// What a fact refers to: the whole squad, or each friend or enemy that the squad knows.
enum class TAIParamScope : u8 { Squad, Role, Enemy };

// The name, the number of possible arguments (0 allows any, but then no value is stored), how many seconds a value is
// valid, and what it refers to.
#define FOR_EACH_TAI_PARAM(X) \
	/* The brain itself */ \
	X(Digit, 101, 9000, Squad) \
	X(Random, 0, 0, Squad) \
	X(RelativeTemplateSuccess, 0, 0, Squad) \
	X(AbsoluteTemplateSuccess, 0, 0, Squad) \
	X(AbsoluteTemplateCounter, 0, 0, Squad) \
	X(RelativeTemplateCounter, 0, 0, Squad) \
	X(TemplateCounterRelativeOther, 0, 0, Squad) \
	X(IsCurrentTemplate, 0, 0, Squad) \
	X(TemplateTime, 0, 0, Squad) \
	/* Ammunition of the friends, by weapon type */ \
	X(AvgAmmoFilling, 10, 0.5f, Squad) \
	X(MaxAmmoFilling, 10, 0.5f, Squad) \
	X(MinAmmoFilling, 10, 0.5f, Squad) \
	X(AvgClipAmmoFilling, 10, 0.5f, Squad) \
	X(MaxClipAmmoFilling, 10, 0.5f, Squad) \
	X(MinClipAmmoFilling, 10, 0.5f, Squad) \
	X(AvgAmmo, 10, 0.5f, Squad) \
	X(MaxAmmo, 10, 0.5f, Squad) \
	X(MinAmmo, 10, 0.5f, Squad) \
	/* The two sides */ \
	X(CountOfEnemy, 1, 0.1f, Squad) \
	X(RadiusEnemyGroup, 1, 0.1f, Squad) \
	X(WeaponCountForEnemy, 10, 1, Squad) \
	X(CountOfFriend, 1, 0.1f, Squad) \
	X(RadiusFriendGroup, 1, 0.1f, Squad) \
	X(WeaponCountForFriend, 10, 1, Squad) \
	X(CountOfPartyMembers, 4, 0.3f, Squad) \
	X(PartyMembersInvolved, 4, 0.3f, Squad) \
	X(PartyMembersAroundEnemys, 4, 0.3f, Squad) \
	/* Distances between the sides */ \
	X(AvgDist, 1, 0.1f, Squad) \
	X(MaxAvgDistToFriend, 1, 0.2f, Squad) \
	X(MinAvgDistToFriend, 1, 0.2f, Squad) \
	X(AvgMaxDistToFriend, 1, 0.2f, Squad) \
	X(MaxMaxDistToFriend, 1, 0.2f, Squad) \
	X(MinMaxDistToFriend, 1, 0.2f, Squad) \
	X(AvgMinDistToFriend, 1, 0.2f, Squad) \
	X(MaxMinDistToFriend, 1, 0.2f, Squad) \
	X(MinMinDistToFriend, 1, 0.2f, Squad) \
	X(MaxAvgDistToEnemy, 1, 0.2f, Squad) \
	X(MinAvgDistToEnemy, 1, 0.2f, Squad) \
	X(AvgMaxDistToEnemy, 1, 0.2f, Squad) \
	X(MaxMaxDistToEnemy, 1, 0.2f, Squad) \
	X(MinMaxDistToEnemy, 1, 0.2f, Squad) \
	X(AvgMinDistToEnemy, 1, 0.2f, Squad) \
	X(MaxMinDistToEnemy, 1, 0.2f, Squad) \
	X(MinMinDistToEnemy, 1, 0.2f, Squad) \
	/* Who sees whom: F the friends, E the enemies */ \
	X(AvgFVis, 1, 0.2f, Squad) \
	X(MaxFVis, 1, 0.2f, Squad) \
	X(MinFVis, 1, 0.2f, Squad) \
	X(AvgEVis, 1, 0.2f, Squad) \
	X(MaxEVis, 1, 0.2f, Squad) \
	X(MinEVis, 1, 0.2f, Squad) \
	/* Healths */ \
	X(SumEnemyHealths, 1, 0.1f, Squad) \
	X(AvgEnemyHealths, 1, 0.1f, Squad) \
	X(MaxEnemyHealths, 1, 0.1f, Squad) \
	X(MinEnemyHealths, 1, 0.1f, Squad) \
	X(SumFriendHealths, 1, 0.1f, Squad) \
	X(AvgFriendHealths, 1, 0.1f, Squad) \
	X(MaxFriendHealths, 1, 0.1f, Squad) \
	X(MinFriendHealths, 1, 0.1f, Squad) \
	/* One friend: health, weapons */ \
	X(RoleHealth, 1, 0.1f, Role) \
	X(RoleArmour, 1, 0.1f, Role) \
	X(RoleWeapon, 10, 0.1f, Role) \
	X(RoleAmmo, 10, 0.1f, Role) \
	X(RoleAmmoFilling, 10, 0.1f, Role) \
	X(RoleClipAmmo, 10, 0.1f, Role) \
	X(RoleClipAmmoFilling, 10, 0.1f, Role) \
	X(RoleCurrentAmmo, 0, 0, Role) \
	X(RoleCurrentAmmoFilling, 0, 0, Role) \
	X(RoleCurrentClipAmmo, 0, 0, Role) \
	X(RoleCurrentClipAmmoFilling, 0, 0, Role) \
	X(RoleCanStopHere, 1, 0.1f, Role) \
	/* One friend: distances, sight, cover */ \
	X(RoleAvgDist, 1, 0.5f, Role) \
	X(RoleMaxDist, 1, 0.5f, Role) \
	X(RoleMinDist, 1, 0.5f, Role) \
	X(RoleAvgFVis, 1, 0.5f, Role) \
	X(RoleMaxFVis, 1, 0.5f, Role) \
	X(RoleMinFVis, 1, 0.5f, Role) \
	/* One friend and an enemy leader, by criterion */ \
	X(RoleFVisEnemyLeader, 25, 0.5f, Role) \
	X(RoleEVisEnemyLeader, 25, 0.5f, Role) \
	X(RoleDistToEnemyLeader, 25, 0.5f, Role) \
	X(RoleECoverEnemyLeader, 25, 0.5f, Role) \
	X(RoleFCoverEnemyLeader, 25, 0.5f, Role) \
	X(RoleDirEnemyLeader, 25, 0.5f, Role) \
	X(RoleAvgEVis, 1, 0.5f, Role) \
	X(RoleMaxEVis, 1, 0.5f, Role) \
	X(RoleMinEVis, 1, 0.5f, Role) \
	X(RoleAvgDistToFriend, 1, 0.1f, Role) \
	X(RoleMaxDistToFriend, 1, 0.1f, Role) \
	X(RoleMinDistToFriend, 1, 0.1f, Role) \
	/* One friend and the enemies with a weapon type */ \
	X(RoleAvgDistToEnemyWithWeapon, 10, 0.5f, Role) \
	X(RoleAvgFVisEnemyWithWeapon, 10, 0.5f, Role) \
	X(RoleAvgEVisEnemyWithWeapon, 10, 0.5f, Role) \
	X(RoleAvgECoverEnemyWithWeapon, 10, 0.5f, Role) \
	X(RoleAvgDirEnemyWithWeapon, 10, 0.5f, Role) \
	X(RoleDistToGroupCenter, 1, 0.5f, Role) \
	X(RoleCurrentBehavior, 0, 0.5f, Role) \
	X(RoleAvgFCover, 1, 0.5f, Role) \
	X(RoleMaxFCover, 1, 0.5f, Role) \
	X(RoleMinFCover, 1, 0.5f, Role) \
	X(RoleAvgDirEnemy, 1, 0.5f, Role) \
	X(RoleMaxDirEnemy, 1, 0.5f, Role) \
	X(RoleMinDirEnemy, 1, 0.5f, Role) \
	X(RoleIsLeader, 25, 0.1f, Role) \
	X(RoleEnemyTime, 0, 0, Role) \
	X(RoleDistToBase, 1, 0.5f, Role) \
	X(RoleDistToPrevMember, 1, 0.1f, Role) \
	X(RoleDistToNextMember, 1, 0.1f, Role) \
	/* The nodes around one friend, by radius */ \
	X(RoleSafers, 4, 0.5f, Role) \
	X(RoleAttackSafers, 4, 0.5f, Role) \
	X(RoleCampCount, 4, 0.5f, Role) \
	X(RoleDoorCount, 4, 0.5f, Role) \
	X(RoleDuckCount, 4, 0.5f, Role) \
	X(RoleFleeCount, 4, 0.5f, Role) \
	X(RoleRoomRadius, 1, 0.5f, Role) \
	X(RoleEstimateEnemyShotable, 1, 0.1f, Role) \
	X(RoleEstimateAttackRange, 1, 0.1f, Role) \
	X(RoleIsWounded, 0, 0, Role) \
	X(RoleHearEnemyReload, 0, 0, Role) \
	X(RolePossibleReloading, 0, 0, Role) \
	/* One enemy */ \
	X(EnemyWeapon, 10, 0.5f, Enemy) \
	X(EnemyRoleDist, 0, 0, Enemy) \
	X(EnemyAvgDist, 1, 0.5f, Enemy) \
	X(EnemyMaxDist, 1, 0.5f, Enemy) \
	X(EnemyMinDist, 1, 0.5f, Enemy) \
	X(EnemyRoleFVis, 0, 0, Enemy) \
	X(EnemyRoleEVis, 0, 0, Enemy) \
	X(EnemyHealths, 1, 0.5f, Enemy) \
	X(EnemyDistToGroupCenter, 1, 0.5f, Enemy) \
	X(EnemyAvgFVis, 1, 0.5f, Enemy) \
	X(EnemyMaxFVis, 1, 0.5f, Enemy) \
	X(EnemyMinFVis, 1, 0.5f, Enemy) \
	X(EnemyAvgEVis, 1, 0.5f, Enemy) \
	X(EnemyMaxEVis, 1, 0.5f, Enemy) \
	X(EnemyMinEVis, 1, 0.5f, Enemy) \
	X(EnemyRoleDir, 0, 0, Enemy) \
	X(EnemyRoleOrientation, 0, 0, Enemy) \
	X(EnemyAvgDir, 1, 0.5f, Enemy) \
	X(EnemyMaxDir, 1, 0.5f, Enemy) \
	X(EnemyMinDir, 1, 0.5f, Enemy) \
	X(EnemyRoleECover, 0, 0, Enemy) \
	X(EnemyRoleFCover, 0, 0, Enemy) \
	X(EnemyAvgECover, 1, 0.5f, Enemy) \
	X(EnemyMaxECover, 1, 0.5f, Enemy) \
	X(EnemyMinECover, 1, 0.5f, Enemy) \
	X(EnemyRoleIsCurrent, 0, 0, Enemy) \
	X(EnemyTime, 1, 0.5f, Enemy) \
	X(EnemyState, 6, 0.5f, Enemy) \
	X(EnemyIsLeader, 25, 0.1f, Enemy) \
	X(EnemyRoleReachment, 0, 0, Enemy) \
	X(EnemyRoleBoundReachment, 0, 0, Enemy) \
	X(EnemyRolePathNodesCount, 0, 0, Enemy) \
	X(EnemyRoleOnNode, 0, 0, Enemy) \
	X(EnemyRoleIsPlayer, 1, 1, Enemy) \
	X(EnemyDistToBase, 1, 0, Role) \
	/* One enemy and a friend leader, by criterion */ \
	X(EnemyFVisFriendLeader, 25, 0.5f, Enemy) \
	X(EnemyEVisFriendLeader, 25, 0.5f, Enemy) \
	X(EnemyDistToFriendLeader, 25, 0.5f, Enemy) \
	X(EnemyECoverFriendLeader, 25, 0.5f, Enemy) \
	X(EnemyFCoverFriendLeader, 25, 0.5f, Enemy) \
	X(EnemyDirFriendLeader, 25, 0.5f, Enemy) \
	/* The nodes around one enemy, by radius */ \
	X(EnemySafers, 4, 0.5f, Enemy) \
	X(EnemyAttackSafers, 4, 0.5f, Enemy) \
	X(EnemyCampCount, 4, 0.5f, Enemy) \
	X(EnemyDoorCount, 4, 0.5f, Enemy) \
	X(EnemyDuckCount, 4, 0.5f, Enemy) \
	X(EnemyFleeCount, 4, 0.5f, Enemy) \
	X(EnemyRoomRadius, 1, 0.5f, Enemy) \
	/* All enemies, by state */ \
	X(RelativeEnemyState, 6, 0.1f, Squad) \
	X(AbsoluteEnemyState, 6, 0.1f, Squad) \
	X(AvgEnemyTime, 1, 0.1f, Squad) \
	X(MaxEnemyTime, 1, 0.1f, Squad) \
	X(MinEnemyTime, 1, 0.1f, Squad) \
	/* Alarms */ \
	X(AlarmCount, 1, 0.1f, Squad) \
	X(AlarmTypeCount, 9, 0.1f, Squad) \
	X(AvgAlarmTime, 1, 0.1f, Squad) \
	X(MaxAlarmTime, 1, 0.1f, Squad) \
	X(MinAlarmTime, 1, 0.1f, Squad) \
	X(AvgAlarmDistance, 1, 0.1f, Squad) \
	X(MaxAlarmDistance, 1, 0.1f, Squad) \
	X(MinAlarmDistance, 1, 0.1f, Squad) \
	X(AvgAlarmTypeTime, 9, 0.1f, Squad) \
	X(MaxAlarmTypeTime, 9, 0.1f, Squad) \
	X(MinAlarmTypeTime, 9, 0.1f, Squad) \
	X(AvgAlarmTypeDistance, 9, 0.1f, Squad) \
	X(MaxAlarmTypeDistance, 9, 0.1f, Squad) \
	X(MinAlarmTypeDistance, 9, 0.1f, Squad) \
	/* Leaders, by criterion */ \
	X(HealthsFriendLeader, 25, 0.2f, Squad) \
	X(AvgDistToFriendLeader, 25, 0.2f, Squad) \
	X(MaxDistToFriendLeader, 25, 0.2f, Squad) \
	X(MinDistToFriendLeader, 25, 0.2f, Squad) \
	X(AvgEVisFriendLeader, 25, 0.2f, Squad) \
	X(MaxEVisFriendLeader, 25, 0.2f, Squad) \
	X(MinEVisFriendLeader, 25, 0.2f, Squad) \
	X(AvgFCoverFriendLeader, 25, 0.2f, Squad) \
	X(MaxFCoverFriendLeader, 25, 0.2f, Squad) \
	X(MinFCoverFriendLeader, 25, 0.2f, Squad) \
	X(HealthsEnemyLeader, 25, 0.2f, Squad) \
	X(AvgDistToEnemyLeader, 25, 0.2f, Squad) \
	X(MaxDistToEnemyLeader, 25, 0.2f, Squad) \
	X(MinDistToEnemyLeader, 25, 0.2f, Squad) \
	X(AvgFVisEnemyLeader, 25, 0.2f, Squad) \
	X(MaxFVisEnemyLeader, 25, 0.2f, Squad) \
	X(MinFVisEnemyLeader, 25, 0.2f, Squad) \
	X(AvgECoverEnemyLider, 25, 0.2f, Squad) \
	X(MaxECoverEnemyLider, 25, 0.2f, Squad) \
	X(MinECoverEnemyLider, 25, 0.2f, Squad) \
	X(TimeEnemyLeader, 25, 0.2f, Squad) \
	X(StateEnemyLeader, 150, 0.2f, Squad) \
	/* The nodes around leaders, by criterion and radius */ \
	X(SafersForEnemyLeader, 100, 0.5f, Squad) \
	X(AttackSafersForEnemyLeader, 100, 0.5f, Squad) \
	X(CampCountForEnemyLeader, 100, 0.5f, Squad) \
	X(DoorCountForEnemyLeader, 100, 0.5f, Squad) \
	X(DuckCountForEnemyLeader, 100, 0.5f, Squad) \
	X(FleeCountForEnemyLeader, 100, 0.5f, Squad) \
	X(SafersForFriendLeader, 100, 0.5f, Squad) \
	X(AttackSafersForFriendLeader, 100, 0.5f, Squad) \
	X(CampCountForFriendLeader, 100, 0.5f, Squad) \
	X(DoorCountForFriendLeader, 100, 0.5f, Squad) \
	X(DuckCountForFriendLeader, 100, 0.5f, Squad) \
	X(FleeCountForFriendLeader, 100, 0.5f, Squad) \
	/* The nodes around the squad, by radius */ \
	X(RoomRadiusForGC, 1, 0.5f, Squad) \
	X(SafersForGC, 4, 0.5f, Squad) \
	X(AttackSafersForGC, 4, 0.5f, Squad) \
	X(CampCountForGC, 4, 0.5f, Squad) \
	X(DoorCountForGC, 4, 0.5f, Squad) \
	X(DuckCountForGC, 4, 0.5f, Squad) \
	X(FleeCountForGC, 4, 0.5f, Squad) \
	/* The squad and its neighbours */ \
	X(Morale, 1, 0.5f, Squad) \
	X(DistToNearestMaster, 1, 0.1f, Squad) \
	X(AvgDistToBase, 1, 0.2f, Squad) \
	X(MaxDistToBase, 1, 0.2f, Squad) \
	X(MinDistToBase, 1, 0.2f, Squad) \
	X(NearestMasterInvolved, 1, 0.2f, Squad) \
	X(AvgEnemyDistToBase, 1, 0.2f, Squad) \
	X(MaxEnemyDistToBase, 1, 0.2f, Squad) \
	X(MinEnemyDistToBase, 1, 0.2f, Squad) \
	/* Variables and types of the brain */ \
	X(Variable, 32, 9000, Squad) \
	X(NormalVariable, 32, 9000, Squad) \
	X(IsCurrentMonsterType, 0, 0, Squad) \
	X(MonsterType, 0, 0, Squad) \
	/* Items around one friend */ \
	X(RoleItemsCountAround, 36, 1, Role) \
	X(RoleDetectItemsAroundCount, 4, 1, Role) \
	X(RoleUserTimerDelta, 0, 0, Role) \
	/* Capture the flag */ \
	X(CTFRoleDistToDropedOwnFlag, 1, 1, Role) \
	X(CTFRoleDistToDropedEnemyFlag, 1, 1, Role) \
	X(CTFBotPurpose, 0, 0, Squad) \
	X(CTFRoleHasFlag, 0, 0, Role) \
	X(CTFEnemyHasFlag, 0, 0, Enemy) \
	X(CTFFoeFlagOnBase, 0, 0, Squad) \
	X(CTFOwnFlagOnBase, 0, 0, Squad) \
	X(CTFHasEnemyWhoIsFlagCarrier, 1, 0.5f, Squad) \
	X(CTFOwnFlagOnGround, 0, 0, Squad) \
	X(CTFRoleDistToFriendFlagCarrier, 1, 0.5f, Role) \
	X(CTFRoleDistToEnemyFlagCarrier, 1, 0.5f, Role) \
	X(CTFRoleDistToEnemyBase, 1, 0.5f, Role) \
	X(CTFRolePathLengthToEnemyBase, 1, 1, Role) \
	X(CTFRolePathLengthToEnemyFlagCarrier, 1, 1, Role)

#define TAI_PARAM_ID(name, ...) param_##name,
enum ETAIParam : i32 { FOR_EACH_TAI_PARAM(TAI_PARAM_ID) TAI_PARAM_COUNT };
#undef TAI_PARAM_ID
