// "simpleattack [MODE] [POSE] [MARKER | (AHEAD UP ASIDE)] [easyreload]": stands still and shoots, or only aims.
//
// The target is his enemy, a marker, or a point that lies ahead of him when he begins. At a wall ("wallattack") he throws one grenade
// round the corner, and then the behaviour ends.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"
#include "game/entities/entity_ref.h"

class CTAIBSimpleAttack : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override;
	void Archive(CMedia& media) override;
	QVec3* GetPlaceToSave() override { return &m_vWayAhead; }
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBReloading(u32 permission) override;
	bool TurnToPoint(const QVec3& point, bool flag) override;
	TText GetDebugInfo() override;

private:
	// Files hold the numbers of all three.
	enum Mode : u32 {
		ENEMY_ATTACK,
		ENEMY_AIMING,
		MARK_ATTACK,
		MARK_AIMING,
		FORWARD_ATTACK,
		NO_WARY // relaxed, looks at the marker
	};
	enum Pose : u32 { STANDED, DUCKED, DUCK_TRICK, WALL_ATTACK };
	enum WallStep : u32 {
		WALL_TURNS,
		WALL_READY,
		WALL_ATTACKS,
		WALL_WAITS,
		WALL_PUTS_BACK // the weapon that he had before
	};

	bool NeedsMarker() const { return m_nMode == MARK_ATTACK || m_nMode == MARK_AIMING || m_nMode == NO_WARY; }
	void ReadMarker(const char* name);
	bool HasTarget();
	void TakePose();
	void Aim();
	void AimAtEnemy();
	void AimAtMarker(CEntity& marker);
	QVec3 GetWayAhead() const;
	void AimAhead();
	void HoldFire(bool on);
	bool BeginWallAttack();
	void AimRoundCorner(CEntity& marker);
	bool FinishWallAttack(bool hasAttacked);
	bool HasWeaponBack();

	Mode m_nMode = ENEMY_ATTACK;
	Pose m_nPose = STANDED;
	WallStep m_nWallStep = WALL_TURNS;
	TEntityRef m_Marker;
	QVec3 m_vForwardPoint{500, 0, 0}; // ahead, up and aside of him
	QVec3 m_vWayAhead;                // to this point, in the level's axes
	u32 m_nWeaponBefore = 0;
	TKept<bool> m_MoveForReload;
	bool m_bEasyReload = false; // doesn't look for a place to reload
};
