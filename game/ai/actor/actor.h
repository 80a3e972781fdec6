// The character that the AI drives.
#pragma once

#include "game/ai/actor/turn_angle.h"
#include "game/creatures/monster.h"

class CBehavior;
class CTAIMaster;

enum ActorSettings : u32 {
	AIAP_ALLOWDUCK = 0x1,
	AIAP_ALLOWJUMP = 0x2,
	AIAP_NOPREFERREDWEAPON = 0x4000,
	AIAP_NOCLIMB = 0x8000000
};

enum EMoveType : i32 {
	EMT_MOVE_WALK = 3,
	EMT_MOVE_ALTERNATIVE = 11 // with two guns
};

class CActor : public CMonster {
public:
	CActor();

	void TraceAgainst(TraceRequest& request) override;
	BBox GetTraceBounds() override;
	// Whether the actor stands higher than its hit zones' box: some traces pass it then.
	bool IsHitZoneBoxLow();
	bool AIR_CanDuck() const;

	// --- Behaviours ---
	// Starts the behaviour of that type, or with -1 the one that the line's first word names; the rest of the line
	// are its parameters. -1 without a line takes the postponed behaviour. False when it doesn't start now.
	bool AIT_SetBehavior(i32 type, const char* line);
	void AIT_EndBehavior();

	// --- Fights ---
	// The projectile, of those that it has noticed, that threatens it most; -1 without any.
	i32 AIR_CheckDangerestProjectile();
	bool AIR_IsAttackBlockedBySomeThings();
	// The way through the rooms to where the enemy was last.
	f32 AIR_DistToEnemy();
	bool AIR_ProcessAttacking();
	bool AIR_ProcessReloading();
	// Forgets the alarm, and its squad does, too.
	void ClearAlarm();

	// --- Movement ---
	// Where the legs shall turn to, in degrees. The speed is for a new turn only.
	void AIC_SetLegsYaw(f32 yaw, f32 velocity);

	// --- For level scripts ---
	bool Damaged() { return IsDamaged(); }
	void Turn(const char* mode, i32 relative, f32 angle);
	// Whether the actor waits for the orders of the scripts.
	void SetDummy(bool on);

	// --- Nodes and their tactics, as this actor may use them; -1 without a tactic ---
	// Whether somebody else holds the node or has barred it. The enemy's place counts as free.
	bool AIR_IsNodeOccupied(const TNavNode& node) const;
	// The one that covers best against the enemies that the squad knows; the score may be null.
	i32 AIR_FindNodeTactic(const TNavNode& node, i32* score, u32 tacticMask) const;
	i32 AIR_FindNodeTacticToward(const TNavNode& node, const QVec3& point, u32 tacticMask) const;
	// How much other actors' nodes count for longer; 0 not at all.
	f32 GetOccupiedNodeFactor() const { return m_PathfinderSettings[1]; }

	// --- Weapons ---
	// The weapon to be used when there is a choice; EWI_TOTAL for none. Some actors have no preference.
	void SetPreferredWeaponID(i32 weapon);
	void AIC_PreferredWeapon(const char* name) { SetPreferredWeaponID(FindWeaponId(name)); }

	CBehavior* m_pRootBehavior = nullptr;
	TTurnAngle m_LegsYaw;
	i32 m_nMonsterType = -1; // of the AI's brain
	u32 m_dwActorSettings = 0;
	i32 m_nPreferredWeapon = EWI_TOTAL;
	i32 m_nMoveType = EMT_MOVE_WALK;
	i32 m_nWishedMoveType = EMT_MOVE_WALK;
	i32 m_nEnemyIndex = -1;              // in the entity table
	CTAIMaster* m_pMaster = nullptr;     // of the actor's squad
	i32 m_nMasterSlot = -1;              // in it
	f32 m_fYawRotateLimit[2] = {60, 60}; // how far the aim goes up and down, in degrees
	f32 m_PathfinderSettings[2] = {180, 1};
};
