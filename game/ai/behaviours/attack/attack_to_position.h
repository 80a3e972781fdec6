// "attacktoposition GAIT TARGET [NAME or PLACE] [DISTANCE] [exact|noturn|noturn&exact]": goes somewhere, and fights on the way.
//
// The target is the enemy ("movetoenemy"), an entity ("movetomarker", "movetomarkerexact", "movetomarkerstrafe") or a place or node
// ("movetoposition"). After each stretch of the distance he stops and fights, if he sees his enemy. The last steps lead exactly to the
// target, unless that moves.
#pragma once

#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/entities/entity_ref.h"

class CTAIBAttackToPosition : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override;
	void Archive(CMedia& media) override;
	QVec3* GetPlaceToSave() override { return &m_vAnchor; }
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBDistanceStayAttack(u32 permission) override;
	bool MayFightAt(const QVec3& place) const override;
	void RestoreAfterSubBehavior() override;
	void FillEventInfo() override;
	TText GetDebugInfo() override;
	bool ChangeGoal() override;
	bool FindNewPath(bool skipPassedNode) override;

private:
	// Files hold the numbers of both.
	enum Target : u32 {
		NOWHERE,
		ENEMY,
		MARKER,
		MARKER_EXACT,
		MARKER_STRAFE, // looks where the marker looks
		POSITION
	};
	enum Phase : u32 { MOVE_TO_POINT, EXACT_MOVE, STAY_ATTACK };

	void ReadTarget(const CVarsContainer& words);
	void ReadMarker(const CVarsContainer& words, Target target);
	void ReadPosition(const CVarsContainer& words);
	void Cry();
	void ApplyMoveMode();
	i32 GetAutomaticGait() const;
	bool UpdateTarget();
	bool SetPhase(Phase phase);
	bool UpdatePhase();
	bool MoveToPoint();
	bool FollowPath(bool* isArrived);
	bool IsTargetNearerThanLastNode() const;
	bool IsOnEasyLink() const;
	bool UpdateFacing();
	bool LookLikeMarker();
	bool IsPrecise() const { return m_bExact || m_eTargetMode == MARKER_EXACT; }
	bool IsNearEnough(const QVec3& place) const;
	bool MoveExactly();
	bool IsShooterInView();
	bool IsSurprised() const;

	static constexpr f32 USUAL_DISTANCE = 7000;

	TEntityRef m_Marker;
	QVec3 m_vAnchor; // start of this part of the way
	f32 m_fMaxDistance = USUAL_DISTANCE;
	TKept<bool> m_NoEscapePrj;
	bool m_bMovingTarget = false;
	f32 m_fStayAttackTime = -1e20f; // when he last stopped to fight, or had an enemy there
	QVec3 m_vTarget;
	Target m_eTargetMode = ENEMY;
	ETravelGait m_eMoveMode = TG_AUTO;
	Phase m_ePhase = MOVE_TO_POINT;
	bool m_bExact = false;
	bool m_bNoTurn = false; // to the enemy while he moves
};
