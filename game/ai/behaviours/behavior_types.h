// The kinds of behaviour that an actor can run.
//
// The place in the list is the kind's type id. Saved games and scripts use that number, while brain files and command lines
// use the name. So add new kinds at the end, and never rename one. behavior.h tells what else a new kind takes.
#pragma once

#include "engine/types.h"

// The name, the class, and how many of the kind find a place in its pool.
#define FOR_EACH_BEHAVIOR_TYPE(X) \
	X(walktoneartp, CTAIBWalkToNearTP, 1) \
	X(walktoawaytp, CTAIBWalkToAwayTP, 1) \
	X(walktoclosetp, CTAIBWalkToCloseTP, 1) \
	X(skulk, CTAIBSkulk, 1) \
	X(directattack, CTAIBDirectAttack, 10) \
	X(firefromtp, CTAIBFireFromTP, 30) \
	X(idle, CTAIBIdle, 10) \
	X(distancestayattack, CTAIBDistanceStayAttack, 30) \
	X(fallback, CTAIBFallBack, 20) \
	X(movetopoint, CTAIBMoveToPoint, 20) \
	X(hidetosafer, CTAIBHideToSafer, 1) \
	X(rush, CTAIBRush, 30) \
	X(findenemy, CTAIBFindEnemy, 20) \
	X(camp, CTAIBCamp, 1) \
	X(withdrawal, CTAIBWithdrawal, 1) \
	X(bypass, CTAIBBypass, 1) \
	X(contactattack, CTAIBContactAttack, 30) \
	X(backmove, CTAIBBackMove, 10) \
	X(simpleattack, CTAIBSimpleAttack, 30) \
	X(simplemove, CTAIBSimpleMove, 1) \
	X(contactstayattack, CTAIBContactStayAttack, 30) \
	X(fleetofriend, CTAIBFleeToFriend, 1) \
	X(traveling, CTAIBTraveling, 1) \
	X(kamikadzing, CTAIBKamikadzing, 1) \
	X(sleep, CTAIBSleep, 1) \
	X(none, CTAIBNone, 30) \
	X(movetopointexact, CTAIBMoveToPointExact, 30) \
	X(activatelight, CTAIBActivateLight, 1) \
	X(looktomark, CTAIBLookToMark, 20) \
	X(debug, CTAIBDebug, 1) \
	X(fleefromprojectile, CTAIBFleeFromProjectile, 30) \
	X(attacktoposition, CTAIBAttackToPosition, 80) \
	X(reloading, CTAIBReloading, 30) \
	X(holdposition, CTAIBHoldPosition, 30) \
	X(waitonposition, CTAIBWaitOnPosition, 70) \
	X(movetosaferexact, CTAIBMoveToSaferExact, 30) \
	X(wallsafer, CTAIBWallSafer, 30) \
	X(stationaryweapon, CTAIBStationaryWeapon, 20) \
	X(script, CTAIBScript, 30) \
	X(checkalarm, CTAIBCheckAlarm, 1) \
	X(repairweapon, CTAIBRepairWeapon, 20) \
	X(shotingfromcover, CTAIBShotingFromCover, 20) \
	X(firing, CTAIBFiring, 30) \
	X(shellshock, CTAIBShellShock, 30) \
	X(composite, CTAIBComposite, 50) \
	X(throwgrenade, CTAIBThrowGrenade, 30) \
	X(defence, CTAIBDefence, 100) \
	X(offence, CTAIBOffence, 30) \
	X(mechanic, CTAIBMechanic, 30) \
	X(universal, CTAIBUniversal, 100) \
	X(contactmain, CTAIBContactMain, 30) \
	X(crazy, CTAIBCrazy, 30) \
	X(flamethrowermain, CTAIBFlameThrowerMain, 10) \
	X(telekineticmain, CTAIBTelekineticMain, 10) \
	X(climb, CTAIBClimb, 10) \
	X(ducksafer, CTAIBDuckSafer, 30) \
	X(lowsafer, CTAIBLowSafer, 30) \
	X(deathshock, CTAIBDeathShock, 30) \
	X(altstayattack, CTAIBAltStayAttack, 30) \
	X(pistoluse, CTAIBPistolUse, 30) \
	X(finditems, CTAIBFindItems, 30) \
	X(twogunstayattack, CTAIBTwoGunStayAttack, 30) \
	X(tracedoor, CTAIBTraceDoor, 30) \
	X(smoking, CTAIBSmoking, 30) \
	X(follow, CTAIBFollow, 30) \
	X(windowsniper, CTAIBWindowSniper, 30) \
	X(tankmover, CTAIBTankMover, 3)

#define BEHAVIOR_TYPE_ID(name, ...) behavior_##name,
enum EBehaviorType : i32 { FOR_EACH_BEHAVIOR_TYPE(BEHAVIOR_TYPE_ID) BEHAVIOR_TYPE_COUNT };
#undef BEHAVIOR_TYPE_ID

// The type id of a name, which must match exactly; -1 for none.
i32 FindBehaviorType(const char* name);
// Null for an id that is none.
const char* GetBehaviorTypeName(i32 type);
