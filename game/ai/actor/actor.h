// The character that the AI drives.
#pragma once

#include "game/creatures/monster.h"

class CTAIMaster;

enum ActorSettings : u32 {
	AIAP_ALLOWDUCK = 0x1,
	AIAP_ALLOWJUMP = 0x2,
	AIAP_NOPREFERREDWEAPON = 0x4000,
	AIAP_NOCLIMB = 0x8000000
};

enum EMoveType : i32 {
	EMT_MOVE_WALK = 3,
	EMT_MOVE_ALTERNATIVE = 11    // with two guns
};

class CActor : public CMonster {
public:
	CActor();

	void TraceAgainst(TraceRequest& request) override;
	// Whether the actor stands higher than its hit zones' box: some traces pass it then.
	bool IsHitZoneBoxLow();
	bool AIR_CanDuck() const;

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

	u32 m_dwActorSettings = 0;
	i32 m_nPreferredWeapon = EWI_TOTAL;
	i32 m_nMoveType = EMT_MOVE_WALK;
	i32 m_nWishedMoveType = EMT_MOVE_WALK;
	i32 m_nEnemyIndex = -1;                      // in the entity table
	CTAIMaster* m_pMaster = nullptr;             // of the actor's squad
	i32 m_nMasterSlot = -1;                      // in it
	f32 m_fYawRotateLimit[2] = {60, 60};         // how far the aim goes up and down, in degrees
	f32 m_PathfinderSettings[2] = {180, 1};
};
