// "movetopointexact GAIT MANNER LAST_GAIT MARKER" or "... (X Y Z) 1": goes exactly there.
//
// The last steps lead straight from the end of the path to the target: "forward", "back" or sideways ("strafe"), turned like the
// marker.
#pragma once

#include "game/ai/behaviours/move/move_to_point.h"

class CTAIBMoveToPointExact : public CTAIBMoveToPoint {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override;
	void Archive(CMedia& media) override;
	bool ChangeGoal() override;

private:
	// Files hold the numbers.
	enum Manner : u32 { FORWARD, BACK, STRAFE };

	void BeginLastSteps();
	void TurnForSteps(const QVec3& place);
	bool StepOn();

	bool m_bHasTarget = false;
	bool m_bFixedPoint = false;
	bool m_bLastSteps = false;
	bool m_bGoesRound = false; // a parked vehicle, or to a place beside the target
	Manner m_eManner = FORWARD;
	ETravelGait m_eLastGait = TG_AUTO; // that keeps the gait
	// How it was when the last steps began; files hold it, and nothing uses it.
	TNavNode* m_pStartNode = nullptr;
	f32 m_fStartDistance = std::numeric_limits<f32>::max();
	f32 m_fStartYaw = 0;
	f32 m_fStartTime = 0;
	QVec3 m_vStartOffset;
};
