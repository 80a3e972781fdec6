// "waitonposition [POSE] [MARKER] [MODE] [RETURN_DELAY] [HOLD_RADIUS] [SEARCH_TIME] [noalarm] [RUSH_TIMEOUT]": keeps a
// post.
//
// He faces the direction of the marker, and turns towards alarms. He fights enemies whom he sees, looks for them
// afterwards, and returns. The pose is "standed" or "ducked". With the mode "stay" he never leaves his place; with
// "nofindenemy" he fights, but doesn't search for anybody.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"
#include "game/entities/entity_ref.h"

class CTAIBWaitOnPosition : public CTAIBaseBehavior {
public:
	bool SubCondition_CTAIBDistanceStayAttack(u32 permission) override;
	bool SubCondition_CTAIBFindEnemy(u32 permission) override;
	bool SubCondition_CTAIBSimpleAttack(u32 permission) override;
	bool SubCondition_CTAIBAttackToPosition(u32 permission) override;
	bool SubCondition_CTAIBHoldPosition(u32 permission) override;
	bool SubCondition_CTAIBSmoking(u32 permission) override;
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	void RestoreAfterSubBehavior() override;
	TText GetDebugInfo() override;

private:
	// Files hold the numbers of both.
	enum State : i32 {
		ON_POSITION,
		HOLD_POSITION,
		BACK_TO_POSITION,
		FORCE_BACK, // too far away
		FIND_ENEMY,
		SMOKING
	};
	enum Mode : i32 { MAY_MOVE = 0x1, MAY_SEARCH = 0x2 };

	void ReadPose(const char* word);
	void ReadMode(const char* word);
	const char* GetMarkerName() const;
	void ChangeState(State state);
	void EndAndChange(i32 reason, State state);
	void UpdateEnemyContact();
	bool HasToReachPost() const;
	void SearchWhoIsLost();
	bool CanStartSmoking();
	void KeepPost();
	void TurnToAlarm();
	void LookForSource(const QVec3& alarm, i32 type);
	bool Fights(bool isAllowed);

	State m_eState = ON_POSITION;
	bool m_bDucked = false;
	bool m_bNoAlarm = false;
	f32 m_fContactTime = 0; // when he last knew an enemy
	f32 m_fReturnDelay = 20;
	f32 m_fAlarmTime = -100;
	f32 m_fLeash = 1000; // farther from the marker he comes back at once
	f32 m_fSearchTime = 300;
	f32 m_fRushTimeout = 20;
	f32 m_fHoldRadius = 20000;
	i32 m_dwMode = MAY_MOVE | MAY_SEARCH;
	TEntityRef m_Marker;
};
