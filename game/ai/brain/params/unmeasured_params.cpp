// Facts that nobody measures yet: each reads as 0. Who builds one takes it from this list.
#include "game/ai/brain/params/tai_param_handlers.h"

// An X-macro table: the list names the facts once, and whoever expands it hands in a macro X that
// turns each name into code. The order and the indentation mean nothing, so a new name can go
// anywhere. Each line but the last must end in a backslash, or the list stops there and the rest
// is read as stray code. A name may stand here once only, since a second X of it would define the
// same function again. The spelling must be that of the declaration in TAIParams, even for
// AvgECoverEnemyLider.
#define FOR_EACH_UNMEASURED(X) \
	X(RelativeTemplateSuccess) \
	X(AbsoluteTemplateSuccess) \
	X(AbsoluteTemplateCounter) X(RelativeTemplateCounter) \
		X(TemplateCounterRelativeOther) X(IsCurrentTemplate) X(TemplateTime) X(AvgAmmoFilling) X(MaxAmmoFilling) \
			X(MinAmmoFilling) X(AvgClipAmmoFilling) X(MaxClipAmmoFilling) X(MinClipAmmoFilling) X(AvgAmmo) X(MaxAmmo) \
				X(MinAmmo) X(CountOfEnemy) X(RadiusEnemyGroup) X(WeaponCountForEnemy) X(CountOfFriend) X(RadiusFriendGroup) \
					X(WeaponCountForFriend) X(CountOfPartyMembers) X(PartyMembersInvolved) X(PartyMembersAroundEnemys) X(AvgDist) \
						X(MaxAvgDistToFriend) X(MinAvgDistToFriend) X(AvgMaxDistToFriend) X(MaxMaxDistToFriend) X(MinMaxDistToFriend) \
							X(AvgMinDistToFriend) X(MaxMinDistToFriend) X(MinMinDistToFriend) X(MaxAvgDistToEnemy) X(MinAvgDistToEnemy) \
								X(AvgMaxDistToEnemy) X(MaxMaxDistToEnemy) X(MinMaxDistToEnemy) X(AvgMinDistToEnemy) X(MaxMinDistToEnemy) \
									X(MinMinDistToEnemy) X(AvgFVis) X(MaxFVis) X(MinFVis) X(AvgEVis) X(MaxEVis) X(MinEVis) X(SumEnemyHealths) \
										X(AvgEnemyHealths) X(MaxEnemyHealths) X(MinEnemyHealths) X(SumFriendHealths) X(AvgFriendHealths) \
											X(MaxFriendHealths) X(MinFriendHealths) X(RoleHealth) X(RoleArmour) X(RoleWeapon) X(RoleAmmo) \
												X(RoleAmmoFilling) X(RoleClipAmmo) X(RoleClipAmmoFilling) X(RoleCurrentAmmo) X(RoleCurrentAmmoFilling) \
													X(RoleCurrentClipAmmo) X(RoleCurrentClipAmmoFilling) X(RoleCanStopHere) X(RoleAvgDist) X(RoleMaxDist) \
														X(RoleMinDist) X(RoleAvgFVis) X(RoleMaxFVis) X(RoleMinFVis) X(RoleFVisEnemyLeader) X(RoleEVisEnemyLeader) \
															X(RoleDistToEnemyLeader) X(RoleECoverEnemyLeader) X(RoleFCoverEnemyLeader) X(RoleDirEnemyLeader) \
																X(RoleAvgEVis) X(RoleMaxEVis) X(RoleMinEVis) X(RoleAvgDistToFriend) X(RoleMaxDistToFriend) \
																	X(RoleMinDistToFriend) X(RoleAvgDistToEnemyWithWeapon) X(RoleAvgFVisEnemyWithWeapon) \
																		X(RoleAvgEVisEnemyWithWeapon) X(RoleAvgECoverEnemyWithWeapon) X(RoleAvgDirEnemyWithWeapon) \
																			X(RoleDistToGroupCenter) X(RoleCurrentBehavior) X(RoleAvgFCover) X(RoleMaxFCover) X(RoleMinFCover) \
																				X(RoleAvgDirEnemy) X(RoleMaxDirEnemy) X(RoleMinDirEnemy) X(RoleIsLeader) X(RoleEnemyTime) X(RoleDistToBase) \
																					X(RoleDistToPrevMember) X(RoleDistToNextMember) X(RoleSafers) X(RoleAttackSafers) X(RoleCampCount) \
																						X(RoleDoorCount) X(RoleDuckCount) X(RoleFleeCount) X(RoleRoomRadius) X(RoleEstimateEnemyShotable) \
																							X(RoleEstimateAttackRange) X(RoleIsWounded) X(RoleHearEnemyReload) X(RolePossibleReloading) X(EnemyWeapon) \
																								X(EnemyRoleDist) X(EnemyAvgDist) X(EnemyMaxDist) X(EnemyMinDist) X(EnemyRoleFVis) X(EnemyRoleEVis) \
																									X(EnemyHealths) X(EnemyDistToGroupCenter) X(EnemyAvgFVis) X(EnemyMaxFVis) X(EnemyMinFVis) X(EnemyAvgEVis) \
																										X(EnemyMaxEVis) X(EnemyMinEVis) X(EnemyRoleDir) X(EnemyRoleOrientation) X(EnemyAvgDir) X(EnemyMaxDir) \
																											X(EnemyMinDir) X(EnemyRoleECover) X(EnemyRoleFCover) X(EnemyAvgECover) X(EnemyMaxECover) X(EnemyMinECover) \
																												X(EnemyRoleIsCurrent) X(EnemyTime) X(EnemyState) X(EnemyIsLeader) X(EnemyRoleReachment) \
																													X(EnemyRoleBoundReachment) X(EnemyRolePathNodesCount) X(EnemyRoleOnNode) X(EnemyRoleIsPlayer) \
																														X(EnemyDistToBase) X(EnemyFVisFriendLeader) X(EnemyEVisFriendLeader) X(EnemyDistToFriendLeader) \
																															X(EnemyECoverFriendLeader) X(EnemyFCoverFriendLeader) X(EnemyDirFriendLeader) X(EnemySafers) \
																																X(EnemyAttackSafers) X(EnemyCampCount) X(EnemyDoorCount) X(EnemyDuckCount) X(EnemyFleeCount) \
																																	X(EnemyRoomRadius) X(RelativeEnemyState) X(AbsoluteEnemyState) X(AvgEnemyTime) X(MaxEnemyTime) X(MinEnemyTime) \
																																		X(AlarmCount) X(AlarmTypeCount) X(AvgAlarmTime) X(MaxAlarmTime) X(MinAlarmTime) X(AvgAlarmDistance) \
																																			X(MaxAlarmDistance) X(MinAlarmDistance) X(AvgAlarmTypeTime) X(MaxAlarmTypeTime) X(MinAlarmTypeTime) \
																																				X(AvgAlarmTypeDistance) X(MaxAlarmTypeDistance) X(MinAlarmTypeDistance) X(HealthsFriendLeader) \
																																					X(AvgDistToFriendLeader) X(MaxDistToFriendLeader) X(MinDistToFriendLeader) X(AvgEVisFriendLeader) \
																																						X(MaxEVisFriendLeader) X(MinEVisFriendLeader) X(AvgFCoverFriendLeader) X(MaxFCoverFriendLeader) \
																																							X(MinFCoverFriendLeader) X(HealthsEnemyLeader) X(AvgDistToEnemyLeader) X(MaxDistToEnemyLeader) \
																																								X(MinDistToEnemyLeader) X(AvgFVisEnemyLeader) X(MaxFVisEnemyLeader) X(MinFVisEnemyLeader) \
																																									X(AvgECoverEnemyLider) X(MaxECoverEnemyLider) X(MinECoverEnemyLider) X(TimeEnemyLeader) X(StateEnemyLeader) \
																																										X(SafersForEnemyLeader) X(AttackSafersForEnemyLeader) X(CampCountForEnemyLeader) X(DoorCountForEnemyLeader) \
																																											X(DuckCountForEnemyLeader) X(FleeCountForEnemyLeader) X(SafersForFriendLeader) X(AttackSafersForFriendLeader) \
																																												X(CampCountForFriendLeader) X(DoorCountForFriendLeader) X(DuckCountForFriendLeader) \
																																													X(FleeCountForFriendLeader) X(RoomRadiusForGC) X(SafersForGC) X(AttackSafersForGC) X(CampCountForGC) \
																																														X(DoorCountForGC) X(DuckCountForGC) X(FleeCountForGC) X(DistToNearestMaster) X(AvgDistToBase) X(MaxDistToBase) \
																																															X(MinDistToBase) X(NearestMasterInvolved) X(AvgEnemyDistToBase) X(MaxEnemyDistToBase) X(MinEnemyDistToBase) \
																																																X(Variable) X(NormalVariable) X(IsCurrentMonsterType) X(MonsterType) X(RoleItemsCountAround) \
																																																	X(RoleDetectItemsAroundCount) X(RoleUserTimerDelta)

// Turns one name into a whole function that ignores both its parameters: UNMEASURED(MaxAmmo)
// becomes f32 TAIParams::MaxAmmo(CTAIMaster& master, u32 argument) { return 0; }. The signature
// must match the declarations in TAIParams, so a change there has to be repeated here. The 0 is a
// real value to its readers, not a mark for something unknown. Where an expression passes it on
// unchanged, an Average of 80 and such a fact gives 40, a Minimum of the two gives 0, and a
// Maximum stays 80. Code that must tell an unmeasured fact from a measured 0 can't do so from the
// result.
#define UNMEASURED(name) \
	f32 TAIParams::name(CTAIMaster& master, u32 argument) { return 0; }
// Expands the list with UNMEASURED as its X, which defines one function for each name. No
// semicolon follows, because each piece already ends with the closing brace of a function body. To
// measure a fact for real, write its function in another source file and delete its X entry above
// in the same change: with both in place the program has two definitions of one function and
// doesn't link, and with neither, whatever refers to the function finds no definition. The
// declaration in TAIParams stays as it is in either case, so the code that refers to the fact
// needs no change.
FOR_EACH_UNMEASURED(UNMEASURED)
