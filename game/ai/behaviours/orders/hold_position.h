// "holdposition [PLACE] [RADIUS] [RUSH_TIMEOUT] [def]": fights from one cover after the other, or from where he stands.
//
// He goes himself nowhere: each state starts the behaviour that does the work, and its end leads to the next state. The place
// is a marker or a node; with "def" he guards it, and waits there for an enemy. The timeout is how long he stays in one cover
// on average, in seconds.
//
//     hold_position.cpp          what he does, state by state
//     hold_position_places.cpp   where: cover, his post, the edge of a wall
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"
#include "game/entities/entity_ref.h"

class CTAIBHoldPosition : public CTAIBaseBehavior {
public:
	CTAIBHoldPosition();
	bool SubCondition_CTAIBDistanceStayAttack(u32 permission) override { return m_eState == DISTANCE_STAY; }
	bool SubCondition_CTAIBAttackToPosition(u32 permission) override { return m_eState == ATTACK_TO_POSITION; }
	bool SubCondition_CTAIBMoveToSaferExact(u32 permission) override;
	bool SubCondition_CTAIBWallSafer(u32 permission) override { return m_eState == WALL_SAFER; }
	bool SubCondition_CTAIBContactMain(u32 permission) override { return m_eState == CONTACT_MAIN && !IsRoping(); }
	bool SubCondition_CTAIBDuckSafer(u32 permission) override { return m_eState == DUCK_SAFER; }
	bool SubCondition_CTAIBLowSafer(u32 permission) override { return m_eState == LOW_SAFER; }
	bool SubCondition_CTAIBPistolUse(u32 permission) override { return m_eState == PISTOL_USE && !IsRoping(); }
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	bool CanStop(i32 reason) override;
	bool MayFightAt(const QVec3& place) const override;
	TText GetDebugInfo() override;
	void Archive(CMedia& media) override;
	f32* GetTimeToSave() override { return &m_fNextMarkerSearch; }
	bool CheckSubBehaviors() override;
	void RestoreAfterSubBehavior() override;
	void OnSubBehaviorStart() override;
	bool ChangeGoal() override;
	// Chooses cover near the marker as m_pMoveGoal.
	virtual bool FindSaferNearMark();

private:
	// Files hold the numbers.
	enum State : u32 {
		NONE,
		MOVE_TO_WALL_SAFER,
		MOVE_TO_DUCK_SAFER,
		MOVE_TO_LOW_SAFER,
		DISTANCE_STAY,
		WALL_SAFER,
		DUCK_SAFER,
		LOW_SAFER,
		CONTACT_MAIN,
		PISTOL_USE,
		ATTACK_TO_POSITION,
		MOVE_TO_WAITING, // these three only with "def"
		STAY_ON_DUCK_SAFER = 13,
		STAY_ON_LOW_SAFER,
		STATE_COUNT
	};

	// To the cover that is m_pMoveGoal.
	static constexpr u32 WAYS = 1u << MOVE_TO_WALL_SAFER | 1u << MOVE_TO_DUCK_SAFER | 1u << MOVE_TO_LOW_SAFER | 1u << MOVE_TO_WAITING;

	bool IsIn(u32 states) const { return states & 1u << m_eState; }
	bool IsRoping() const;
	bool HasAnimations(u32 set) const;
	const char* GetStateName() const;
	void SetState(State state);
	void ReadPlace(const CVarsContainer& words);
	void GetUsableTactics(u32& wanted, u32& refused);
	bool FindSaferInTurn();
	State GetSaferState(u32 tacticFlags) const;
	State ChooseSaferState();
	State ChooseFightState() { return CanContact(false) ? CONTACT_MAIN : DISTANCE_STAY; }
	f32 GetPause(f32 automatic, f32 other, f32 spread);

	void LetEnemyGo();
	void FightFromPlace();
	void FightFromCover();
	void LeaveCoverForContact();
	void FightWithPistol();
	void WaitForEnemy();

	bool HasOnlyBlows() const;
	bool CanContact(bool isStraight);
	bool WantsPistol();
	i32 FindAttackNode();
	bool MayWaitAt(const QVec3& place) const;
	bool HasLeftMarker() const;
	void ReturnToPost();
	bool HasPost() const;
	bool IsAtPost() const;
	void LookOut();
	TText GetWayLine();

	void GoOnAfterWay();
	void GoOnAfterFight();
	void GoOnAfterCover();
	void GoOnAfterWayToWait();

	QVec3 m_vHoldPoint; // his post: the marker, or where he waited when his enemy came
	State m_eState = NONE;
	f32 m_fHoldRadius = 20000; // how far he goes to cover
	bool m_bRushNeeded = false;
	f32 m_fRushTime = -1; // when he should leave his cover, go back to his post, or turn from a noise
	f32 m_fRushTimeout;
	f32 m_fNextSaferTime = 0;
	bool m_bDefend = false;
	bool m_bNoEnemy = false; // while he defends
	TEntityRef m_Marker;
	f32 m_fNextMarkerSearch = 0;
	bool m_bReturns = false; // his way, or the next one, leads to his post
};
