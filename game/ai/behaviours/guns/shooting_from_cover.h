// "shotingfromcover MARKER [ducked|standed]": holds the place behind a marker, which faces the direction that the cover
// protects.
//
// He rises to shoot at enemies from that direction, and ducks again after a while. If an enemy is too near or comes from
// the side, he leaves the cover, and returns afterwards.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBShotingFromCover : public CTAIBaseBehavior {
public:
	CTAIBShotingFromCover();
	bool SubCondition_CTAIBDistanceStayAttack(u32 permission) override { return m_nState == OUT_COVER_ATTACK; }
	bool SubCondition_CTAIBSimpleAttack(u32 permission) override { return m_nState == STAY_FROM_COVER; }
	bool SubCondition_CTAIBMoveToPointExact(u32 permission) override { return m_nState == BACK_TO_COVER; }
	void Stop() override;
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	TText GetDebugInfo() override { return ""; }
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	void RestoreAfterSubBehavior() override;

private:
	// Files hold the numbers of both.
	enum State : u32 {
		COVER_DOWN,
		STAY_FROM_COVER, // and shoots
		STAY_WAR_FREE,   // nobody is there
		OUT_COVER_ATTACK,
		BACK_TO_COVER,
		CHECK_ALARM
	};
	enum PoseRow : u32 { WATCHES, HIDES, POSE_ROWS };

	void ChangeState(State state);
	void LeaveTo(State state); // if his present action allows it
	void PlayPose(PoseRow row);
	void FaceAhead();

	void HideDown(i32 alarm, bool seesAlarm);
	void Fight(i32 alarm);
	void KeepWatch(bool seesAlarm);
	void LookAtAlarm();

	bool IsUncovered(const QVec3& point) const;
	bool SeesUncoveredEnemy() const;
	bool IsFarFromCover() const;

	QEuler m_CoverAngles; // without a marker he keeps his own place
	QVec3 m_vCoverPoint;
	f32 m_fSectorHalf = 45; // degrees to either side that are covered
	f32 m_fLeash = 1000;    // farther away he comes back
	State m_nState = STAY_FROM_COVER;
	f32 m_fDuckStart = 0; // AI times
	f32 m_fAlarmSeen = 0;
	f32 m_fStayStart = 0;
	bool m_bDucked = false;
	QVec3 m_vAlarmPoint; // that he saw last
	u32 m_nPose = 0;     // column of the poses: standing, ducked
	PoseRow m_nPoseRow = POSE_ROWS;
};
